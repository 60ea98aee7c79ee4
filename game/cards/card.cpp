/*
 * Ties the controls of a screen to one object and keeps them in step with it. The object arrives
 * through SetDisplayedNod, either directly or when UpdateFromBoundValue reads a bound member. The
 * first call finds and binds the controls, and later calls redo only what depends on the object.
 * The rows in m_Childs and the links in m_Found run in parallel, so one index serves both, and a
 * control that was not found stays null. Focus and selection are two separate flags, which
 * together pick one of four state frames.
 */
#include "game/cards/card.h"

#include "control/button.h"
#include "control/lookup.h"
#include "control/quad.h"
#include "core/chunk_rows.h"
#include "core/commands/clock.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "system/redirects.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameControlCard) = {
    .ClassId = 0x0309A000,
    .Factory = MwNew<CGameControlCard>,
    .Members = {
        VALUE(CMwNod*, DisplayedNod, GET(GetDisplayedNod), SET(SetDisplayedNod)),
        ACTION(ForceReconfig),
        ACTION(ConnectChilds),
        ACTION(DisconnectChilds),
        FIELD(UseDelays),
        FIELD(UseOwnData, SET(SetUseOwnData)),
        FIELD(SelectionEnabled, SET(SetSelectionEnabled)),
        FIELD(CardFocused, SET(SetCardFocused)),
        FIELD(CardSelected, SET(SetCardSelected)),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.UseDelays)},
        {0x001, kReadOnly, STORES(it.UseDelays, it.UseVisualStates)},
        {0x002, kSaved, STORES(it.UseDelays, it.UseVisualStates, it.AllowOwnData)},
    },
};
// clang-format on

u32 SGameCardChild::GetControlClass() const
{
    // Matched as prefixes, and the first match wins. "EntryName" gives CControlEntry, while
    // "BaseNod1" matches nothing and falls back to CControlBase.
    constexpr std::pair<std::string_view, u32> kKinds[] = {
        { "Entry", ClassIdOf<CControlEntry> },       { "Label", ClassIdOf<CControlLabel> },
        { "Enum", ClassIdOf<CControlEnum> },         { "Button", ClassIdOf<CControlButton> },
        { "Quad", ClassIdOf<CControlQuad> },         { "UiRange", ClassIdOf<CControlUiRange> },
        { "List", ClassIdOf<CControlList> },         { "Frame", ClassIdOf<CControlFrame> },
        { "Card", ClassIdOf<CGameControlCard> },     { "Container", ClassIdOf<CControlContainer> },
        { "Grid", ClassIdOf<CGameControlGridCard> },
    };
    if (ControlClass) return ControlClass;
    const auto* const kind =
        std::ranges::find_if(kKinds, [&](const auto& each) { return Name.starts_with(each.first); });
    return kind != std::end(kKinds) ? kind->second : ClassIdOf<CControlBase>;
}

// m_Found gets its full size here, so its indexes are valid even before ConnectChilds has filled
// it.
CGameControlCard::CGameControlCard(u32 shownClass, std::span<const SGameCardChild> childs)
    : m_ShownClass(shownClass), m_Childs(childs), m_Found(childs.size())
{
    IsStackNeeded = true;
}

// The object that the card shows.

bool CGameControlCard::AcceptsMemberBinding() const
{
    return m_ShownClass && GetMemberPath().GetTargetInfo().Type == EMwParam::Class;
}

void CGameControlCard::UpdateFromBoundValue()
{
    const auto held = Hold(this);
    PreUpdateFromBoundValue();
    SMwParamValue value;
    // The card's own data goes before a binding, so the bound member is not even read. The last
    // branch handles an object that was destroyed: the link is null while m_HasDisplayedNod is
    // still true, and passing null brings both into line and empties the card.
    if (UseOwnData)
        SetDisplayedNod(nullptr);
    else if (ReadBoundValue(&value))
        SetDisplayedNod(static_cast<CMwNod*>(const_cast<void*>(value.Ptr)));
    else if (m_HasDisplayedNod && !DisplayedNod)
        SetDisplayedNod(nullptr);
}

void CGameControlCard::UpdateHover()
{
    CControlFrame::UpdateHover();
    // Reads the member again, so that a new value or a vanished object is noticed without a
    // notification.
    UpdateFromBoundValue();
}

void CGameControlCard::SetDisplayedNod(CMwNod* nod)
{
    // An object of the wrong class leaves the present one on show.
    if (nod && m_ShownClass && !nod->IsKindOf(m_ShownClass)) return;
    // The same object needs only its rules asked again. The second condition matters for a new
    // card: it already counts as showing null, but its first call must still go on to connect the
    // controls.
    if (IsDisplayed(nod) && m_AreChildsConnected) return UpdateFromDisplayedNod();
    const auto heldCard = Hold(this);
    const auto heldNod = Hold(nod);
    DisplayedNod.SetNod(nod);
    m_HasDisplayedNod = nod;
    // BindChilds works on what ConnectChilds found, so it comes second. Both are skipped for later
    // objects, because the bindings go to the card and not to the object.
    if (!m_AreChildsConnected) {
        ConnectChilds();
        RebindChilds();
    }
    RebindActions();
    SetControlToolTip(m_ButtonSelection.Get(), ToolTip);
    Draw();
}

void CGameControlCard::RebindActions()
{
    // The rules are asked after BindActions, so they have the last word on what is visible or
    // read-only.
    BindActions(GetDisplayedNod());
    UpdateFromDisplayedNod();
}

void CGameControlCard::UpdateFromDisplayedNod()
{
    for (size_t i = 0; i < m_Childs.size(); ++i) {
        const SGameCardChild& row = m_Childs[i];
        if (!row.IsShown && !row.IsReadOnly) continue;
        // The control may be missing here. The rules are asked all the same, so they must not rely
        // on it.
        const CMwNodRef<CControlBase> child = m_Found[i].Get();
        if (row.IsReadOnly) SetControlReadOnly(child.Get(), (this->*row.IsReadOnly)());
        if (row.IsShown) SetControlVisibleAndDraw(child.Get(), (this->*row.IsShown)());
    }
}

void CGameControlCard::ForceReconfig()
{
    // With an unchanged object this only asks the rules again, so RebindActions follows to force
    // the bindings that depend on the object.
    UpdateFromBoundValue();
    RebindActions();
}

void CGameControlCard::SetUseOwnData(bool usesOwnData)
{
    if (!AllowOwnData || usesOwnData == UseOwnData) return;
    // Called before the flag changes, while the displayed object is still set, so that an override
    // can copy values from it. The object itself is dropped by the next UpdateFromBoundValue.
    OnUseOwnDataChanged(usesOwnData);
    UseOwnData = usesOwnData;
}

bool CGameControlCard::BindAndShowMember(CMwNod* owner, std::string_view path)
{
    const bool isBound = BindMember(owner, path);
    // Shows the value at once, without waiting for the next UpdateHover.
    UpdateFromBoundValue();
    return isBound;
}

// The controls.

static void InheritVisualStyle(CControlContainer& container)
{
    // Reaches controls at every depth, but does not touch the container it was called with.
    for (const CMwNodRef<CControlBase>& child : container.GetChilds()) {
        child->InheritVisualStyle = true;
        if (child->IsContainer()) InheritVisualStyle(static_cast<CControlContainer&>(*child));
    }
}

void CGameControlCard::ConnectChilds()
{
    // The order must match the index computed in ShowStateFrame: 0 for neither, 1 for focus, 2 for
    // selection, 3 for both.
    constexpr const char* kStateFrames[] = { "FrameNotFocused", "FrameFocused", "FrameSelectedNotFocused",
                                             "FrameSelectedFocused" };
    m_AreChildsConnected = true;
    m_ButtonSelection = FindNamed<CControlButton>(this, "ButtonSelection");
    for (u32 i = 0; i < std::size(kStateFrames); ++i)
        m_StateFrames[i] = FindNamed<CControlFrame>(this, kStateFrames[i]);
    m_QuadBg = FindNamed<CControlQuad>(this, "QuadBg");
    ::InheritVisualStyle(*this);
    InheritVisualStyle = false;
    for (size_t i = 0; i < m_Childs.size(); ++i) {
        // A control of another class counts as missing. GetListedChild casts without a check and
        // relies on this. The card itself is ruled out too, in case the search returns it.
        CControlBase* const child = FindControlByName(this, m_Childs[i].Name);
        m_Found[i] = child && child != this && child->IsKindOf(m_Childs[i].GetControlClass()) ? child : nullptr;
    }
    // A card starts without focus after connecting. This comes last because it changes the state
    // frames found above. It does nothing if the card had no focus.
    OnCardFocusLost();
}

// The displayed object is kept. As the flag is now false, even setting the same object again finds
// and binds the controls anew.
void CGameControlCard::DisconnectChilds()
{
    m_AreChildsConnected = false;
    m_ButtonSelection = nullptr;
    for (CMwNodLink<CControlFrame>& frame : m_StateFrames) frame = nullptr;
    m_QuadBg = nullptr;
    for (CMwNodLink<CControlBase>& child : m_Found) child = nullptr;
}

CControlBase* CGameControlCard::FindListedChild(std::string_view name) const
{
    // The position of the row is also the position of its control. If two rows had the same name,
    // the first would be taken.
    const auto row = std::ranges::find(m_Childs, name, &SGameCardChild::Name);
    return row != m_Childs.end() ? m_Found[row - m_Childs.begin()].Get() : nullptr;
}

namespace {

// Makes a command out of a call to a method. It keeps its own copy of the call, as callers pass
// temporaries.
class CCardCommand : public CMwCmd {
public:
    explicit CCardCommand(const CMwNodCall<>& call) : m_Call(call) {}
    void Run() override { m_Call(); }

private:
    const CMwNodCall<> m_Call;
};

void SetCommandCall(CControlBase* control, u32 index, const CMwNodCall<>& call)
{
    if (!control) return;
    control->ClearCommand(index);
    control->SetCommand(index, new CCardCommand(call));
}

} // namespace

void CGameControlCard::BindChilds(CMwNod*)
{
    if (CControlButton* const button = m_ButtonSelection.Get()) {
        SetControlVisible(button, true);
        // SelectionEnabled may have been changed before the button was found, so it is applied
        // here.
        button->SetReadOnly(!SelectionEnabled);
        BindSelection();
        SetCommandCall(button, kCommandFocusGained, { *this, &CGameControlCard::OnCardFocusGained });
        SetCommandCall(button, kCommandFocusLost, { *this, &CGameControlCard::OnCardFocusLost });
    }
    ShowStateFrame();
    GrayBackgroundIfLocked();
    for (size_t i = 0; i < m_Childs.size(); ++i) {
        const CMwNodRef<CControlBase> child = m_Found[i].Get();
        if (!child) continue;
        // Bound to the card, whose getters look up the current object, so the binding stays good
        // when the object changes.
        if (m_Childs[i].CardMember) child->BindMember(this, m_Childs[i].CardMember);
        if (m_Childs[i].Action) SetCommandCall(child.Get(), kCommandAction, { *this, m_Childs[i].Action });
        // Rows with an IsShown rule are left to UpdateFromDisplayedNod, and AsItIs keeps the
        // visibility that the control already has.
        if (m_Childs[i].Visibility != SGameCardChild::AsItIs && !m_Childs[i].IsShown)
            SetControlVisible(child.Get(), m_Childs[i].Visibility == SGameCardChild::Shown);
    }
}

// The selection.

void CGameControlCard::BindSelection()
{
    // Each of the two setters clears what the other one set, so at most one of these is in use.
    if (!m_SelectionMember.empty())
        m_ButtonSelection->BindMember(m_SelectionOwner.Get(), m_SelectionMember);
    else if (m_SelectionCallback)
        SetCommandCall(m_ButtonSelection.Get(), kCommandAction, m_SelectionCallback);
}

void CGameControlCard::SetSelectionMember(CMwNod* owner, std::string_view member)
{
    m_SelectionOwner = owner;
    m_SelectionMember = member;
    m_SelectionCallback = {};
    RebindSelection();
}

void CGameControlCard::SetSelectionCallback(const CMwNodCall<>& onClick)
{
    m_SelectionOwner = nullptr;
    m_SelectionMember.clear();
    m_SelectionCallback = onClick;
    RebindSelection();
}

void CGameControlCard::RebindSelection()
{
    // Without a button the setting is just kept, and BindChilds applies it once the button is
    // found.
    if (!m_ButtonSelection) return;
    // The button may have had a command or a bound member until now, so both are removed before
    // the new one is set.
    m_ButtonSelection->ClearCommand(kCommandAction);
    m_ButtonSelection->BindMember(nullptr, "");
    BindSelection();
}

void CGameControlCard::SetSelectionEnabled(bool isEnabled)
{
    if (isEnabled != SelectionEnabled) {
        if (!isEnabled) SetCardSelected(false); // SetCardSelected does nothing once the selection is disabled
        SetControlReadOnly(m_ButtonSelection.Get(), !isEnabled);
    }
    SelectionEnabled = isEnabled;
}

void CGameControlCard::SetCardSelected(bool isSelected)
{
    if (!SelectionEnabled || isSelected == CardSelected) return;
    const auto held = Hold(this);
    CardSelected = IsSelected = isSelected;
    UpdateVisualStates();
    ShowStateFrame();
}

// The focus.

// When the card gains the focus, the callbacks are called before `CardFocused` changes. When it loses the focus, they
// are called after that.
void CGameControlCard::OnCardFocusGained()
{
    if (CardFocused) return;
    const auto held = Hold(this);
    FocusGainedCallback(this);
    m_FocusGainedCommand();
    CardFocused = true;
    UpdateVisualStates();
    ShowStateFrame();
}

void CGameControlCard::OnCardFocusLost()
{
    if (!CardFocused) return;
    const auto held = Hold(this);
    // Cleared before the callbacks run, so a callback that takes the focus away again returns at
    // the test above.
    CardFocused = false;
    UpdateVisualStates();
    ShowStateFrame();
    m_FocusLostCommand();
    FocusLostCallback(this);
}

// How the card looks.

void CGameControlCard::UpdateVisualStates()
{
    // This governs only the look of the card and its background. The state frames are switched
    // separately and work without it.
    if (!UseVisualStates) return;
    IsVisualFocusForced = CardFocused || CardSelected;
    if (CControlQuad* const background = m_QuadBg.Get()) {
        background->IsVisualFocusForced = CardFocused;
        background->IsSelected = CardSelected;
        background->Draw();
    }
    Draw();
}

void CGameControlCard::ShowStateFrame()
{
    // A card with focus and selection gives 1 + 2 = 3, which is FrameSelectedFocused. The other
    // frames are hidden before this one is shown.
    const u32 state = u32(CardFocused) + 2 * u32(CardSelected);
    for (u32 i = 0; i < std::size(m_StateFrames); ++i)
        if (i != state) SetControlVisible(m_StateFrames[i].Get(), false);
    SetControlVisibleAndDraw(m_StateFrames[state].Get(), true);
}

void CGameControlCard::SetReadOnly(bool isReadOnly)
{
    // Called for its side effect: it lets a card that was not shown yet look for its button, which
    // SetSelectionEnabled then locks or unlocks.
    GetCommandTarget();
    SetSelectionEnabled(!isReadOnly);
    IsReadOnly = m_IsLockedByPage = isReadOnly;
    GrayBackgroundIfLocked();
}

void CGameControlCard::GrayBackgroundIfLocked()
{
    CControlQuad* const background = m_QuadBg.Get();
    // The exchange stores the new value and returns the old one, so the background is drawn again
    // only when the two differ.
    if (background && std::exchange(background->IsIconGrayed, m_IsLockedByPage) != m_IsLockedByPage) background->Draw();
}

// Returns ButtonSelection, or null if the card has none. A card that was never shown has to find its button first.
CControlBase* CGameControlCard::GetCommandTarget()
{
    // This connects the controls only if it gets as far as SetDisplayedNod, so the button can
    // still be null for a card without object, binding or own data.
    if (!m_ButtonSelection) UpdateFromBoundValue();
    return m_ButtonSelection.Get();
}

// Deadlines and pictures.

u32 CGameControlCard::GetTime() { return MwGetTime(EMwClock::Computer); }

// A deadline is a point on the clock of GetTime: a delay of 300 at time 5000 gives 5300.
void CGameControlCard::ComputeDeadline(u32* deadline, u32 delay) { *deadline = GetTime() + delay; }
bool CGameControlCard::IsDeadlineReached(u32 deadline) const
{
    return !UseDelays || IsTimeReached(GetTime(), deadline);
}

CMwNodRef<CPlugBitmap> CGameControlCard::LoadImageForControl(CControlBase* control, CSystemFid* file)
{
    // Nothing is loaded for a control that the screen lacks.
    if (!control) return nullptr;
    const CMwNodRef<CMwNod> content = file ? LoadNodFromFidWithRedirects(*file) : nullptr;
    // The file may hold a bitmap, which is used directly, or an image, which is wrapped in a new
    // bitmap. Other content gives null.
    CMwNodRef<CPlugBitmap> picture = NodAs<CPlugBitmap>(content.Get());
    if (auto* const image = NodAs<CPlugFileImg>(content.Get())) {
        picture = new CPlugBitmap;
        picture->SetImage(image);
    }
    // Depends on whether a file was given, not on whether it gave a picture.
    SetControlVisible(control, file);
    return picture;
}
