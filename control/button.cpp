/*
 * Draws a button from its label, its icons or the state parts of its solid, and connects it to a
 * bound member. A press goes out through OnAction, which flips a bool member or calls a method.
 * The member's value comes back through UpdateFromBoundValue, which runs after a toggle and on
 * hover updates, and ends in IsSelected or in a new set of icons. Draw first looks for a part of
 * the solid that fits the state and builds text and icon if there is none. The parts found are
 * kept until Clean or SetSolid clears m_AreStateTreesKnown. Old chunks are turned into the present
 * fields while they are read.
 */
#include "control/button.h"

#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "core/commands/cmd_block.h"
#include "plug/file/bitmap.h"
#include "plug/font/font.h"
#include "plug/geometry/solid.h"
#include "plug/sound/sound.h"
#include "system/archive_nod.h"
#include "system/fid.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CControlButton) = {
    .ClassId = 0x07007000,
    .Factory = MwNew<CControlButton>,
    .Members = {
        FIELD(DisplayType, SET(SetDisplayType)),
        NODE(ActionSound, CPlugSound),
        VALUE(CFuncEnum*, Icons, GET(GetIcons), SET(SetIcons)),
        FIELD(Label, SET(SetLabel)),
        NODE(ActionScript, CMwCmdBlockMain),
        FIELD(SubIconIndexOff),
        FIELD(SubIconIndexOn),
        VALUE(CFastString, IconId, GET(GetIconIdText), SET(SetIconIdText)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldStyle(archive); DoFields(archive, it.ActionScript))},
        {0x001, kReadOnly, STORES(it.ActionScript)},
        {0x002, kReadOnly, STORES(it.Label)},
        {0x003, kReadOnly, RUNS(it.ReadOldIcons(archive))},
        {0x004, kReadOnly, RUNS(
            CMwNodRef<CFuncEnum> icons;
            DoFields(archive, icons);
            it.SetIcons(icons.Get()))},
        {0x005, kSaved, STORES(it.Label, it.DisplayType, it.ActionScript)},
        {0x006, kReadOnly, RUNS(it.ArchiveIcons(archive))},
        {0x007, kReadOnly, RUNS(
            it.ArchiveIcons(archive);
            DoFields(archive, it.SubIconIndexOff);
            it.SubIconIndexOn = it.SubIconIndexOff)},
        {0x008, kSaved, STORES(it.ActionSound)},
        {0x009, kReadOnly, STORES(it.ClipLength)},
        {0x00A, kReadOnly, STORES(it.TextMode)},
        {0x00B, kSaved, RUNS(it.ArchiveIcons(archive); DoFields(archive, it.SubIconIndexOff, it.SubIconIndexOn))},
        {0x00C, kSaved, STORES(it.IconId)},
        {0x07008000, kReadOnly, RUNS(
            it.MakeStyleUnique();
            CControlStyle& style = it.GetStyleOrDefault();
            DoFields(archive, OldNod(), style.ButtonIconWidth);
            style.ButtonIconHeight = style.ButtonIconWidth)},
        {0x07008001, kReadOnly, STORES(OldNods<4>())},
    },
};
// clang-format on

CControlButton::CControlButton() = default;
CControlButton::~CControlButton() = default;

void CControlButton::OnCreate()
{
    // Without this default a new button would have an empty label, and Draw would show "No" on it.
    Label = u"Button";
    CControlText::OnCreate();
}

void CControlButton::ReadOldStyle(CClassicArchive& archive)
{
    // The values go into the button's style, so it needs a style of its own first. Otherwise
    // reading one button would change the other controls that share the style.
    MakeStyleUnique();
    CControlStyle& style = GetStyleOrDefault();
    DoFields(archive, style.Font, style.FontHeight, style.FontRatioXY, style.Label.Color, style.Label.ColorAlpha,
             style.ActionSound);
}

void CControlButton::ReadOldIcons(CClassicArchive& archive)
{
    // The order of the icons in the archive. It decides which state each of the four values gets.
    constexpr u32 kStates[] = { kIconNormal, kIconFocused, kIconSelected, kIconGrayed };
    CMwNodRef<CPlug> values[4];
    // The four references are read before the early return, so the archive stands at the end of
    // the chunk even if they are all null.
    for (CMwNodRef<CPlug>& value : values) DoFields(archive, value);
    if (std::ranges::none_of(values, [](const auto& value) { return bool(value); })) return;
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->SetWantedCount(kIconStateCount);
    for (u32 i = 0; i < 4; ++i) icons->Values[kStates[i]] = values[i];
    // The field is set directly, because SetDisplayType would clean and draw the button in the
    // middle of reading.
    DisplayType = EControlDisplayType::Icon;
    SetIcons(icons.Get());
}

void CControlButton::ArchiveIcons(CClassicArchive& archive)
{
    Icons.Archive(archive);
    // A set that was just read may have another number of values. It is brought to one value per
    // state, because the states are used as indices. A set that is being written stays as it is.
    if (auto* icons = static_cast<CFuncEnum*>(Icons.GetNod()); icons && !archive.IsWriting)
        icons->SetWantedCount(kIconStateCount);
}

bool CControlButton::SetText(const CFastStringInt& text)
{
    // Reports whether the label changed and leaves the drawing to the caller, unlike SetLabel,
    // which draws in any case.
    if (text == Label) return false;
    Label = text;
    return true;
}

void CControlButton::SetLabel(const CFastStringInt& text)
{
    Label = text;
    Draw();
}

void CControlButton::SetDisplayType(EControlDisplayType type)
{
    // The old value is compared after the new one is stored, so setting the same type again costs
    // no rebuild.
    if (std::exchange(DisplayType, type) == type) return;
    Clean();
    Draw();
}

CFuncEnum* CControlButton::GetIcons() const { return const_cast<CControlButton*>(this)->Icons.Resolve(*this); }

void CControlButton::SetIcons(CFuncEnum* iconsByState)
{
    // The caller's own set is resized, not a copy. Null is allowed and brings back the icons of
    // the style.
    if (iconsByState) iconsByState->SetWantedCount(kIconStateCount);
    Icons.Set(*this, iconsByState);
    // The icons now come from a node and not from an id, so the old id must not stay behind.
    // ReleaseStyle treats icons that were chosen by id separately.
    Icons.SetId({});
}

void CControlButton::SetIconIdText(const CFastString& text)
{
    IconId.SetText(text);
    Draw();
}

void CControlButton::ApplyStyleSheet(CControlStyleSheet& sheet)
{
    CControlText::ApplyStyleSheet(sheet);
    Icons.ApplySheet(sheet);
}

void CControlButton::ReleaseStyle()
{
    CControlText::ReleaseStyle();
    Icons.ReleaseIfById();
}

// Drawing.

void CControlButton::Draw()
{
    // A part that fits the state replaces text and icon entirely. A designed solid without such
    // parts only gives the box, and the text and icon are drawn as usual.
    if (HasDesignedSolid()) {
        if (ShowStateTree()) return CControlText::Draw();
        SetBoxFromVisual(false);
    }
    const bool isSelected = IsVisualSelect();
    // True for an empty label, whichever of the two words is shown. With NoTextTranslation the
    // empty label stays empty.
    const bool saysYes = Label.empty() && !NoTextTranslation;
    SControlText text = MakeText(Translate(saysYes ? (isSelected ? u"Yes" : u"No") : Label),
                                 IsReadOnly ? ETextMode::GrayedOut : ETextMode::Editable);
    text.Box = Box;
    // IsIconGrayed counts here but not in the text mode above, so such a button has a grayed icon
    // beside a normal text.
    const SControlTextIcon icon = { .DisplayType = DisplayType,
                                    .Icons = GetIcons(),
                                    .State = GetIconState(*this, IsReadOnly || IsIconGrayed),
                                    .IconId = IconId,
                                    .IconCell = isSelected ? SubIconIndexOn : SubIconIndexOff };
    ShowText(text, &icon);
    CControlText::Draw();
}

void CControlButton::Clean()
{
    // The flag is cleared before the base class runs, so a search that starts in there cannot
    // return parts of the old tree.
    m_AreStateTreesKnown = false;
    CControlText::Clean();
}

void CControlButton::SetSolid(CPlugSolid* solid)
{
    m_AreStateTreesKnown = false;
    CControlText::SetSolid(solid);
}

void CControlButton::FindStateTrees()
{
    // The flag is set before the search, so a button without a tree is not searched again on later
    // draws, until Clean or SetSolid clears it.
    if (std::exchange(m_AreStateTreesKnown, true)) return;
    for (CMwNodRef<CPlugTree>& stateTree : m_StateTrees) stateTree = nullptr;
    CPlugTree* const tree = GetDisplayTree();
    if (!tree) return;
    // The names are compared as prefixes, so the longer ones must come first. "OnFocus_glow" also
    // begins with "On" and would become kOn if that entry stood at the top.
    constexpr std::pair<std::string_view, EStateTree> kNames[] = {
        { "OnGrayed", kOnGrayed },
        { "OffGrayed", kOffGrayed },
        { "OnFocus", kOnFocus },
        { "OffFocus", kOffFocus },
        { "On", kOn },
        { "Off", kOff },
    };
    // A child without a name fits no entry. If two children fit the same state, the later one is
    // kept.
    for (const CMwNodRef<CPlugTree>& child : tree->GetChilds()) {
        const CFastString* const name = child->Name.GetName();
        const auto* const found = std::ranges::find_if(kNames, [name](const auto& each) {
            return name && EqualsNoCase(std::string_view(*name).substr(0, each.first.size()), each.first);
        });
        if (found != std::end(kNames)) m_StateTrees[found->second] = child;
    }
    // The pointer can only hit the button as a whole, not its parts.
    for (CPlugTree* each : tree->GetHierarchy()) each->Flags.IsPickable = each == tree;
}

// Shows the part of the solid that fits the button's state, such as OnFocus, or else the next best part. Returns false
// if the solid has none of the parts.
bool CControlButton::ShowStateTree()
{
    // Each row lists the parts from the best to the last choice. The states normal, focused and read-only have two rows
    // each: the first for a button that is off, the second for one that is on.
    constexpr EStateTree kOrders[][kStateTreeCount] = {
        { kOff, kOn, kOffFocus, kOnFocus, kOffGrayed, kOnGrayed },
        { kOn, kOff, kOnFocus, kOffFocus, kOnGrayed, kOffGrayed },
        { kOffFocus, kOnFocus, kOff, kOn, kOffGrayed, kOnGrayed },
        { kOnFocus, kOffFocus, kOn, kOff, kOnGrayed, kOffGrayed },
        { kOffGrayed, kOnGrayed, kOff, kOn, kOffFocus, kOnFocus },
        { kOnGrayed, kOffGrayed, kOn, kOff, kOnFocus, kOffFocus },
    };
    FindStateTrees();
    // The state gives the row. IsIconGrayed is left out, so it has no influence on the choice of
    // the part.
    const auto& order = kOrders[GetIconState(*this, IsReadOnly)];
    // With just the parts Off and OnFocus, a focused button that is off misses OffFocus and takes
    // OnFocus, the second choice of its row.
    const auto* const shown = std::ranges::find_if(order, [&](EStateTree part) { return bool(m_StateTrees[part]); });
    if (shown == std::end(order)) return false;
    // Hides the other state parts. Children whose names fit no state keep their visibility.
    for (const CMwNodRef<CPlugTree>& stateTree : m_StateTrees)
        if (stateTree) stateTree->Flags.IsVisible = stateTree == m_StateTrees[*shown];
    return true;
}

// The bound member.

static bool IsCall(const SMwMemberPath::STargetInfo& target)
{
    // A press has no arguments to hand over, so a method counts only if it takes none.
    return target.Type == EMwParam::Action || (target.Type == EMwParam::Proc && target.Member->Call.Types.empty());
}

bool CControlButton::AcceptsMemberBinding() const
{
    const SMwMemberPath::STargetInfo target = GetMemberPath().GetTargetInfo();
    return target.Type == EMwParam::Bool || target.Type == EMwParam::Class || IsCall(target);
}

bool CControlButton::BindMemberPath(CMwNod* owner, const SMwMemberPath& path)
{
    // Forgets the last node before binding, so ShowNod also runs in full when the new member holds
    // the same node as the old one.
    m_LastBoundValue.reset();
    if (!CControlText::BindMemberPath(owner, path)) return false;
    // A node can only be shown as an icon, so the display type follows the kind of the member.
    if (path.GetTargetInfo().Type == EMwParam::Class && DisplayType != EControlDisplayType::Icon) {
        DisplayType = EControlDisplayType::Icon;
        Clean();
    }
    return true;
}

void CControlButton::UpdateFromBoundValue()
{
    if (GetMemberPath().Entries.empty()) return;
    const EMwParam type = GetMemberPath().GetTargetInfo().Type;
    SMwParamValue value;
    if (type == EMwParam::Bool) {
        // A member that cannot be read counts as off.
        const bool isOn = ReadBoundValue(&value) && *static_cast<const bool*>(value.Ptr);
        // This runs again on each hover update, so the button is drawn only when the value
        // differs.
        if (std::exchange(IsSelected, isOn) != isOn) Draw();
    } else if (type == EMwParam::Class && ReadBoundValue(&value))
        ShowNod(static_cast<CMwNod*>(const_cast<void*>(value.Ptr)));
}

// Shows the node of the bound member: a set of icons, a picture, a solid, or a file with one of these. The file is
// loaded only when the member gets another node.
void CControlButton::ShowNod(CMwNod* nod)
{
    // The optional tells "nothing compared yet" from "the member was null". A first null therefore
    // still passes and clears the picture.
    if (m_LastBoundValue && m_LastBoundValue->Get() == nod) return;
    // Stored before the checks below, so a file that is unsuitable or fails to load is not tried
    // again on every update.
    m_LastBoundValue = nod;
    constexpr u32 kShown[] = { ClassIdOf<CFuncEnum>, ClassIdOf<CPlugSolid>, ClassIdOf<CPlugBitmap>,
                               ClassIdOf<CPlugFileImg> };
    CMwNodRef<CMwNod> content = nod;
    if (auto* const file = NodAs<CSystemFid>(nod)) {
        // The class of the content is asked from the file entry, so files of other kinds are
        // turned down without loading them.
        const u32 classId = file->GetContentClassId();
        if (std::ranges::none_of(kShown, [=](u32 shown) { return IsClassIdKindOf(classId, shown); })) return;
        content = CSystemArchiveNod::LoadNodFromFid(*file);
        if (!content) return;
    }
    // Null passes on purpose: it leads to a set with an empty normal icon, which removes the
    // former picture.
    if (content && std::ranges::none_of(kShown, [&](u32 shown) { return content->IsKindOf(shown); })) return;
    if (auto* const set = NodAs<CFuncEnum>(content.Get()))
        SetIcons(set);
    else {
        // A new set is made instead of changing the present one, which other buttons may share.
        const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
        icons->SetWantedCount(kIconStateCount);
        icons->Values[kIconNormal] = static_cast<CPlug*>(content.Get());
        SetIcons(icons.Get());
    }
    DisplayType = EControlDisplayType::Icon;
    Draw();
}

void CControlButton::UpdateHover()
{
    CControlText::UpdateHover();
    UpdateFromBoundValue();
}

void CControlButton::OnAction()
{
    // The action may remove the button from its container, so a reference keeps it alive until the
    // sound has been started.
    const auto held = Hold(this);
    CControlText::OnAction();
    // The base class has already handled the press here. A read-only button skips the member and
    // the sound.
    if (IsReadOnly) return;
    const SMwMemberPath::STargetInfo target = GetMemberPath().GetTargetInfo();
    if (target.Type == EMwParam::Bool && target.Member) {
        // The new value is the opposite of what the button shows, not of what the member holds at
        // this moment.
        const bool isOn = !IsVisualSelect();
        WriteBoundValue(&isOn);
        // Reads the member back at once, so the button shows the value that was really stored,
        // without waiting for the next update.
        UpdateFromBoundValue();
    } else if (target.Member && IsCall(target))
        WriteBoundValue(nullptr);
    PlayActionSound();
}

void CControlButton::PlayActionSound()
{
    // The button's own sound comes first, then the style's back sound if the root handles the
    // action, then the style's normal sound.
    const CControlStyle& style = GetStyleOrDefault();
    const bool leadsBack = style.ActionBackSound && IsActionHandledByRoot(*this);
    PlaySound(ActionSound ? ActionSound.Get() : leadsBack ? style.ActionBackSound.Get() : style.ActionSound.Get());
}
