#include "game/menus/menu_frame.h"

#include "control/entry.h"
#include "control/lookup.h"
#include "control/on_screen.h"
#include "control/style/style_sheet.h"
#include "control/text/url_links.h"
#include "core/chunk_rows.h"
#include "core/commands/cmd_block.h"
#include "core/gm/gm_real.h"
#include "core/members/member_path.h"
#include "game/menus/menu.h"
#include "hms/zone.h"
#include "input/desc.h"
#include "plug/sound/sound.h"
#include "scene/scene3d.h"

#include <cmath>

// clang-format off
MW_CLASS_TABLE(CGameMenuFrame) = {
    .ClassId = 0x0300B000,
    .Factory = MwNew<CGameMenuFrame>,
    .Members = {
        FIELD(AutoBackButtonId),
        NODE(UpDownSound, CPlugSound),
        NODE(ShowSound, CPlugSound),
        NODE(OnHideScript, CMwCmdBlockMain),
        NODE(OnBeforeShowScript, CMwCmdBlockMain),
        NODE(OnShowScript, CMwCmdBlockMain),
        NODE(Menu, CGameMenu, .Access = kRead),
        NODE(FrameScene, CScene3d),
        ACTION(RunOnShowScripts),
        FIELD(AllowBgCamera),
        FIELD(NavigationDepth),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.UpDownSound, it.ShowSound, OldReals<4>())},
        {0x001, kReadOnly, STORES(it.UpDownSound, it.ShowSound, it.FrameScene, OldReals<4>())},
        {0x002, kReadOnly, STORES(it.UpDownSound, it.ShowSound, it.FrameScene, it.OnHideScript, OldReals<4>())},
        {0x003, kReadOnly, STORES(it.UpDownSound, it.ShowSound, it.FrameScene, it.OnShowScript, it.OnHideScript, OldReals<4>())},
        {0x004, kReadOnly, STORES(it.UpDownSound, it.ShowSound, it.FrameScene, it.OnBeforeShowScript, it.OnShowScript, it.OnHideScript, OldReals<4>())},
        {0x005, kSaved, STORES(it.UpDownSound, it.ShowSound, it.FrameScene, OldReals<4>())},
        {0x006, kSaved, STORES(it.AutoBackButtonId)},
        {0x007, kSaved, STORES(OldReals<2>())},
        {0x008, kSaved, STORES(it.AllowBgCamera)},
        {0x009, kSaved, VERSIONED(0, DoFields(archive, it.NavigationDepth))},
    },
};
// clang-format on

CGameMenuFrame::CGameMenuFrame() = default;
CGameMenuFrame::~CGameMenuFrame() = default;

EMwParamResult CGameMenuFrame::RunOnShowScripts() { return kParamFailed; }

void CGameMenuFrame::SetIsVisible(bool isVisible)
{
    const auto held = Hold(this);
    if (isVisible == m_IsShown || !Menu) return;
    if (!isVisible) return Menu->PopFrame(*this);
    Menu->PushFrame(*this);
    PlaySound(ShowSound.Get());
}

void CGameMenuFrame::FindUrlLinksControl()
{
    std::vector<CControlBase*> links;
    CollectDescendantsOfClass(ClassIdOf<CControlUrlLinks>, links);
    m_UrlLinksControl = links.empty() ? nullptr : static_cast<CControlUrlLinks*>(links[0]);
}

static void FocusQuietly(CControlBase* control)
{
    if (!control) return;
    CControlBase::s_MuteFocusSound = true;
    if (auto* const entry = NodAs<CControlEntry>(control))
        entry->FocusWithoutEditing(); // otherwise the entry would take all keys
    else if (!control->IsFocusCaptured)
        FocusControl(*control);
    CControlBase::s_MuteFocusSound = false;
}

void CGameMenuFrame::OnShow()
{
    m_IsShown = true;
    m_LostFocus.reset();
    FocusQuietly(FindNextFocusable(2));
}

// Called when the control with the focus disappears, for example because a list is filled anew, or the page moves to
// another scene. Remembers the control's place. UpdateDirtyLayout then gives the focus to the control that is at this
// place, or else to the first one of the page, because keys and pads need a control with the focus.
void CGameMenuFrame::OnFocusGone()
{
    CControlBase* const focused = GetDeepestFocused();
    GmIso4 place;
    if (focused && focused != this && GetDescendantRelativeLocation(&place, *focused)) m_LostFocus = place.Transl;
}

void CGameMenuFrame::UpdateDirtyLayout()
{
    CControlFrame::UpdateDirtyLayout();
    const std::optional<GmVec3> place = std::exchange(m_LostFocus, {});
    if (!place || !m_IsShown || HasFocus()) return;
    std::vector<CControlBase*> controls;
    CollectDescendantsOfClass(ClassIdOf<CControlBase>, controls);
    const auto same = std::ranges::find_if(controls, [&](CControlBase* control) {
        constexpr float kNear = 0.001f;
        GmIso4 present;
        return control->CanTakeFocus() && CanBeOnScreen(*control) &&
               GetDescendantRelativeLocation(&present, *control) && Length(present.Transl - *place) < kNear;
    });
    FocusQuietly(same != controls.end() ? *same : FindNextFocusable(2));
}

CControlStyleSheet* CGameMenuFrame::GetStyleSheet() const
{
    return GetParent() ? GetParent()->GetStyleSheet() : Menu ? Menu->StyleSheet.Get() : nullptr;
}

SControlLinksOwner* CGameMenuFrame::GetUrlLinks() const
{
    SControlLinksOwner* const above = CControlFrame::GetUrlLinks();
    return above ? above : m_UrlLinksControl.Get();
}

void CGameMenuFrame::PlaceChild(u32 index)
{
    if (GetChilds()[index]->IsClipped) CControlFrame::PlaceChild(index);
}

// Returns true for the back button. If that is a card, also returns true for the button in it.
bool CGameMenuFrame::IsActionHandledByRoot(const CControlBase& possibleBackButton) const
{
    const CControlBase* each = &possibleBackButton;
    for (u32 level = 0; level < 3 && each && AutoBackButtonId.IsAssigned(); ++level, each = each->GetParent())
        if (each->Id == AutoBackButtonId) return true;
    return false;
}

// Input.

static u32 GetDirection(const SInputValue& event)
{
    const SInputDesc* const arrows[] = { Input("_Up"), Input("_Down"), Input("_Left"), Input("_Right") };
    const auto* const arrow = std::ranges::find(arrows, event.Input);
    return event.Value != 0 && arrow != std::end(arrows) ? u32(arrow - arrows) + 1 : 0;
}

bool CGameMenuFrame::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    const bool isReturn = event.Input == Input("_Return"), isEscape = event.Input == Input("_Escape");
    const bool endsText = event.Value != 0 && (isReturn || isEscape) && HasCapturedFocus();
    const CMwNodRef<CControlBase> typed = endsText ? GetDeepestFocused() : nullptr;
    if (OpenPressedLink(event) || CControlFrame::OnInputEvent(event)) {
        if (typed && m_IsShown && !HasFocus() && &typed->GetRoot() == this) {
            FocusQuietly(typed.Get());
            // After Return, the focus goes on to the next control.
            if (isReturn && FindNextFocusable(2) != typed) FocusNextInDirection(this, 2);
        }
        return true;
    }
    if (!FocusNextInDirection(this, GetDirection(event))) return false;
    PlaySound(UpDownSound.Get());
    return true;
}

static GmVec3 GetMiddle(CControlBase& control)
{
    return GmVec3(control.ComputeBox().Center).MultIso4(control.GetLocation());
}

// Returns how far the focus has to go from `from` to `to`: along the direction to the end of the row or column, then
// through the next one, and after the last one through the first.
static s32 GetFocusKey(u32 direction, const GmVec3& from, const GmVec3& to)
{
    // Distances are in steps: the screen is 2 * kSteps wide. A step across the direction counts as kRow steps along it,
    // which is more than the whole screen has.
    constexpr s32 kRow = 384, kSteps = 64;
    // `sign` is positive for up and left, because y grows to the top and x to the left
    const float sign = direction == 1 || direction == 3 ? 1 : -1;
    const float x = sign * (to.x - from.x), y = sign * (to.y - from.y);
    const auto [along, across] = direction <= 2 ? std::pair(y, x) : std::pair(x, y);
    const auto getSteps = [](float distance) { return s32(std::lround(kSteps * ClampReal(distance, -100, 100))); };
    const s32 key = kRow * getSteps(across) + getSteps(along);
    return key < 0 ? key + kRow * kRow : key;
}

CControlBase* CGameMenuFrame::FindNextFocusable(u32 direction)
{
    if (!Scene || !Scene->IsKindOf(ClassIdOf<CScene2d>)) return CControlFrame::FindNextFocusable(direction);
    CControlBase* const deepest = GetDeepestFocused();
    CControlBase* const focused = deepest != this ? deepest : nullptr;
    const bool isHere = focused && focused->GetZone() == GetZone();
    const GmVec3 from = isHere ? GetMiddle(*focused) : GmVec3{ -1, 1, 0 };

    CControlBase* nearest = focused;
    s32 smallest = 1'000'000'000;
    for (const CMwNodRef<CSceneMobil>& mobil : Scene->Mobils) {
        auto* const control = NodAs<CControlBase>(mobil.Get());
        if (!control || control == focused) continue;
        if (!control->CanTakeFocus() || !control->GetParent() || control->IsKindOf(ClassIdOf<CControlUrlLinks>))
            continue;
        const auto* const root = NodAs<CGameMenuFrame>(&control->GetRoot());
        if (!root || !root->m_IsShown) continue;
        if (!CanBeOnScreen(*control)) continue;
        const s32 key = GetFocusKey(direction, from, GetMiddle(*control));
        if (key >= smallest) continue;
        smallest = key;
        nearest = control;
    }
    return nearest;
}

// Files.

void CGameMenuFrame::ArchiveState(CClassicArchive& archive)
{
    CControlFrame::ArchiveState(archive);
    u32 version = 1;
    DoFields(archive, version, OnBeforeShowScript, OnShowScript, OnHideScript);
    if (version != 0) DoFields(archive, AutoBackButtonId);
}

void CGameMenuFrame::ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child)
{
    DoFields(archive, u32());
    CControlFrame::ArchiveChild(archive, index, child);
}
