// What the player does in the scene behind the menus.
#include "control/base.h"
#include "game/menus/scene/drova_sphere_scene.h"
#include "input/clicks.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/sound/sound.h"
#include "scene/engine.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/picker_manager.h"

#include <algorithm>

// The upper 16 bits of a _TextChar value hold the key; the lower ones are ignored. A value of
// 0x00210001 thus matches key 0x21.
static bool IsKey(const SInputValue& event, u32 key)
{
    return event.Input == Input("_TextChar") && event.Value >> 16 == key;
}
// The release of a button arrives as the same input with value 0 and does not count.
static bool IsPressed(const SInputValue& event, const SInputDesc* button)
{
    return event.Input == button && event.Value != 0;
}

// Y grows downwards, as the rows do, so _Up is -1.
static constexpr struct {
    SInputName Input;
    s32 Dx, Dy;
} kDirections[] = { { "_Left", -1, 0 }, { "_Right", 1, 0 }, { "_Up", 0, -1 }, { "_Down", 0, 1 } };

// Returns true if the event is used up. Editing comes first, because it needs the same arrow keys
// that otherwise move the focus.
bool CGameMenuSceneDrovaSphere::OnKey(const SInputValue& event)
{
    CMenuSceneGroup* const group = m_Current;
    if (!group) return false;
    if (OnEditKey(*group, event)) return true;
    if (!group->HasFocusableItems) return false;

    // With Control held, arrows must not move the focus, even if OnEditKey turned them down
    // because the item can't be edited.
    const bool isModified = m_InputPort && m_InputPort->IsKeyDown(SInputKey("LCONTROL"));
    for (const auto& each : kDirections)
        if (!isModified && IsPressed(event, Input(each.Input))) return MoveFocus(*group, each.Dx, each.Dy);
    if (IsKey(event, SInputKey("PRIOR"))) return FocusGroup(group->Previous), true;
    if (IsKey(event, SInputKey("NEXT"))) return FocusGroup(group->Next), true;
    // The keys below act on the focused item, so without one they are left to others.
    if (group->m_Focused == -1) return false;
    if (IsPressed(event, Input("_Return")))
        return PushEvent(SMenuSceneEvent::Select, *group, u32(group->m_Focused)), true;
    const bool isBack = IsPressed(event, Input("_Escape")) || IsPressed(event, Input("_MouseButRight")) ||
                        IsKey(event, SInputKey("BACK"));
    // With AutoSnapFocus, UpdateScroll would soon give the focus back, so the key is not used here
    // and stays free for others.
    if (!isBack || GetLayout(*group).AutoSnapFocus) return false;
    group->m_Focused = -1;
    return true;
}

// Gives the focus to the nearest item that lies beyond the edge of the present one, in the given direction. Returns
// true even if there is none: the key counts as used.
bool CGameMenuSceneDrovaSphere::MoveFocus(CMenuSceneGroup& group, s32 directionX, s32 directionY) const
{
    // Without a focused item, the search starts at the scroll position. Otherwise it starts at the
    // item's edge: for an item of size 2 in column 5, moving right starts at 6.
    GmVec2 start = group.m_Scroll;
    if (group.m_Focused != -1) {
        const auto& focused = group.m_ItemStates[u32(group.m_Focused)];
        const float half = float(group.m_Items[u32(group.m_Focused)].Size) / 2;
        start = { focused.MiddleX + float(directionX) * half, focused.MiddleY + float(directionY) * half };
    }
    float nearest = std::numeric_limits<float>::max();
    for (u32 i = 0; i < group.m_ItemStates.size(); ++i) {
        // m_Focused changes during the loop, so the former item may pass this test later on. The
        // direction test then rejects it, since its middle lies half its size behind the start.
        if (s32(i) == group.m_Focused) continue;
        const float x = group.m_ItemStates[i].MiddleX - start.x, y = group.m_ItemStates[i].MiddleY - start.y;
        constexpr float kTolerance = 0.0001f;
        const float alongX = float(directionX) * x, alongY = float(directionY) * y;
        // One of the two directions is 0, so one of these products is 0, too. What remains must
        // lie truly ahead of the start, not level with it or behind.
        if (alongX < -kTolerance || alongY < -kTolerance || alongX + alongY <= kTolerance) continue;
        // Distance along the direction counts a third, so items in the same row or column are
        // preferred. Moving right, an item at (2.5, 0) from the start scores 0.83 and beats one at
        // (0.5, 1), which scores 1.17.
        const float distance =
            std::fabs(y) / float(2 * std::abs(directionY) + 1) + std::fabs(x) / float(2 * std::abs(directionX) + 1);
        // Of two items at the same distance, the one with the lower index wins.
        if (distance >= nearest) continue;
        nearest = distance;
        group.m_Focused = s32(i);
    }
    return true;
}

// Moving and resizing items.

// Lets the player move and resize the focused item while the left Control key is held, or while the page has set
// IsEditing. The group and the item must allow it.
bool CGameMenuSceneDrovaSphere::OnEditKey(CMenuSceneGroup& group, const SInputValue& event)
{
    const bool hasFocus = group.m_Focused != -1;
    const bool isAllowed = group.IsEditable && group.Arrangement != CGameCoverFlowDesc::Free &&
                           (!hasFocus || group.m_Items[u32(group.m_Focused)].IsEditable);
    // Kept from before the Control key is handled, because its release clears IsEditing and must
    // still drop the item below.
    const bool wasEditing = IsEditing;
    // m_EditsWhileCtrlIsHeld records that the key started the editing, so that Update can end it
    // if the release never arrives.
    if (event.Input == Input("_LControl")) IsEditing = m_EditsWhileCtrlIsHeld = event.Value != 0 && isAllowed;
    if (!isAllowed) return false;

    bool isTaken = false;
    if (IsEditing && hasFocus) {
        // The wheel's value is a float stored in the bits of the event, so its sign can't be read
        // from Value directly.
        const float wheel = event.Input == Input("_MouseZ") ? event.BitsAsReal() : 0;
        const bool grows = wheel > 0 || IsKey(event, SInputKey("ADD")) || IsKey(event, SInputKey("RBRACKET"));
        const bool shrinks = wheel < 0 || IsKey(event, SInputKey("SUBTRACT")) || IsKey(event, SInputKey("LBRACKET"));
        if (grows || shrinks) PushEdit(group, 0, 0, grows ? 1 : -1), isTaken = true;
        // Arrow keys only add to the shift, and the page hears nothing yet. Three presses of
        // _Right make one move by 3 when the item is dropped.
        for (const auto& each : kDirections)
            if (IsPressed(event, Input(each.Input)))
                m_EditedItemShift = m_EditedItemShift + GmVec2{ float(each.Dx), float(each.Dy) }, isTaken = true;
    }
    // A release after a real drag drops the item. A mere tap does not, so a shift made with the
    // arrow keys survives it.
    const bool isDropped = event.Input == Input("_MouseButLeft") && event.Value == 0 && m_InputPort &&
                           m_InputPort->Mouse && !m_InputPort->Mouse->IsTap;
    if (wasEditing && (!IsEditing || isDropped)) DropItem(group);
    return isTaken;
}

void CGameMenuSceneDrovaSphere::DropItem(CMenuSceneGroup& group)
{
    // The shift is cleared even if it is too small to count: 0.4 of a column rounds to 0 and the
    // item returns to its place, while 0.6 moves it by one.
    const GmVec2 shift = std::exchange(m_EditedItemShift, {});
    const s32 dx = s32(std::lround(shift.x)), dy = s32(std::lround(shift.y));
    if (group.m_Focused != -1 && (dx != 0 || dy != 0)) PushEdit(group, dx, dy, 0);
}

// Tells the page the new place and size of the focused item. The new values include earlier changes that still wait in
// m_Events, because the page may not have seen these changes yet.
void CGameMenuSceneDrovaSphere::PushEdit(const CMenuSceneGroup& group, s32 dx, s32 dy, s32 growth)
{
    // The group must have a focused item; both callers check this.
    const SMenuSceneItem& item = group.m_Items[u32(group.m_Focused)];
    SMenuSceneEvent event = { SMenuSceneEvent::Edit, m_Current, item.Node, s32(item.X), s32(item.Y), item.Size };
    // The last match wins, as it includes the changes before it. If an item of size 1 grows twice
    // before the page reads the events, they carry sizes 2 and 3 rather than 2 twice.
    for (const SMenuSceneEvent& earlier : m_Events)
        if (earlier.Kind == SMenuSceneEvent::Edit && earlier.Node == item.Node) event = earlier;
    const s32 size = std::clamp(event.Size + growth, 1, 3);
    // At the limits of 1 and 3, growing or shrinking further causes neither an event nor a sound.
    // Moves have growth 0 and pass.
    if (growth != 0 && size == event.Size) return;
    event.X += dx;
    event.Y += dy;
    event.Size = size;
    m_Events.push_back(event);
    if (m_SceneCover) m_SceneCover->PlaySound(GetSounds(group).Edit.Get());
}

// `item` must be a valid index. Focus events make no sound here, because UpdateSounds notices the
// new focus in the next frame.
void CGameMenuSceneDrovaSphere::PushEvent(SMenuSceneEvent::EKind kind, CMenuSceneGroup& group, u32 item)
{
    const SSounds& sounds = GetSounds(group);
    if (m_SceneCover && kind == SMenuSceneEvent::Select) m_SceneCover->PlaySound(sounds.Select.Get());
    if (m_SceneCover && kind == SMenuSceneEvent::Clear) m_SceneCover->PlaySound(sounds.Clear.Get());
    m_Events.push_back({ kind, &group, group.m_Items[item].Node });
}

// Clicks, the mouse wheel and the Delete key.

bool CGameMenuSceneDrovaSphere::OnPointer(const SInputValue& event)
{
    CMenuSceneGroup* const group = m_Current;
    if (!group) return false;
    if (IsKey(event, SInputKey("DELETE")) && group->IsEditable && group->m_Focused != -1 &&
        group->m_Items[u32(group->m_Focused)].IsEditable)
        return PushEvent(SMenuSceneEvent::Clear, *group, u32(group->m_Focused)), true;
    // Dropping the focus lets the list slide freely. The depth target may leave its range here;
    // UpdateScroll clamps it. The event is not marked as used.
    if (event.Input == Input("_MouseZ") && event.BitsAsReal() != 0 && group->HasFocusableItems) {
        group->m_Focused = -1;
        group->m_ExtraDepthTarget -= event.BitsAsReal();
    }
    if (AsSingleClick(event).Input != Input("_MouseButLeft")) return false;

    CInputDeviceMouse* const mouse = m_InputPort ? m_InputPort->Mouse : nullptr;
    // The press position is the origin from which UpdateDrag measures. While editing, the press
    // itself picks the item, so that the same drag can move it.
    if (event.Value != 0) {
        m_IsScenePressed = true;
        if (mouse) {
            mouse->BeginKineticDrag();
            m_PressPosition = mouse->PosInViewport;
        }
        return IsEditing && ClickHoveredItem();
    }
    // Outside editing, the click counts on release, and only if the press began in the scene and
    // did not turn into a drag.
    return !IsEditing && m_IsScenePressed && (!mouse || mouse->IsTap) && ClickHoveredItem();
}

bool CGameMenuSceneDrovaSphere::ClickHoveredItem()
{
    const CScenePickerManager* const picker = CSceneEngine::FindPickerManager();
    const CSceneMobil* const picked = picker ? picker->GetHoveredMobil() : nullptr;
    if (!picked) return false;
    // Searches the other groups as well, so a click can reach an item outside the current group.
    for (const auto& group : m_Groups) {
        if (!group->HasFocusableItems) continue;
        const auto found =
            std::ranges::find(group->m_ItemStates, picked, [](const auto& item) { return item.Mobil.Get(); });
        if (found == group->m_ItemStates.end()) continue;
        const s32 index = s32(found - group->m_ItemStates.begin());
        // Must be worked out before the focus changes. The first click on an item focuses it, and
        // a second one selects it; while editing, clicks never select.
        const bool isChosen = !IsEditing && group.get() == m_Current && group->m_Focused == index;
        group->m_Focused = index;
        PushEvent(isChosen ? SMenuSceneEvent::Select : SMenuSceneEvent::Focus, *group, u32(index));
        return true;
    }
    return false;
}
