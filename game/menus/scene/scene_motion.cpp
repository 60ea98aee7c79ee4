// What moves in each frame of the scene behind the menus.
#include "control/base.h"
#include "game/menus/scene/drova_sphere_scene.h"
#include "hms/mgr_vis_dyna.h"
#include "hms/view/viewport.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "plug/sound/sound.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <algorithm>

// The order matters: scrolling sets the depth that the camera uses, the camera sets the view from
// which the groups are placed, and anchored items follow other items once those have their places.
void CGameMenuSceneDrovaSphere::Update(u32 nowMs, float seconds)
{
    if (!GetScene()) return;
    GetScene()->Update(nowMs, seconds);
    m_Now = nowMs;
    if (m_Groups.empty()) return EndZoom();
    if (!m_Current) m_Current = m_Groups[0].get();
    if (!m_Former) m_Former = m_Current;
    // The zoom's clock starts with the first frame that shows it, so time spent before that frame
    // doesn't shorten it. The code below reads Start without a check.
    if (!IsZoomIdle() && !m_Zoom.Start) m_Zoom.Start = nowMs;

    // The scene misses the event if the left Control key is released while a question is open.
    if (m_EditsWhileCtrlIsHeld && m_InputPort && !m_InputPort->IsKeyDown(SInputKey("LCONTROL")))
        OnKey({ Input("_LControl"), 0 });
    if (!IsEditing && m_EditedItemShift != GmVec2()) DropItem(*m_Current); // editing has ended during a drag
    UpdateScroll(seconds);
    // Runs from 0, the former group, to 1, the current one.
    m_Transition = ApproachSpring(m_Desc->SpeedChangeGroup, seconds, 1, m_Transition);
    UpdateCamera();
    for (const auto& group : m_Groups) UpdateGroup(*group, seconds);
    // Runs after all groups are placed, since UpdateGroup would overwrite these locations. An
    // anchor may hang on an item that an earlier anchor in the list has moved.
    for (const SAnchor& anchor : Anchors) {
        if (anchor.MovedItem >= anchor.MovedGroup->m_ItemStates.size()) continue;
        GmIso4 target;
        // A negative AnchorItem becomes a huge number in the cast and thus means the group itself.
        if (u32(anchor.AnchorItem) < anchor.AnchorGroup->m_ItemStates.size())
            target = anchor.AnchorGroup->m_ItemStates[u32(anchor.AnchorItem)].Location;
        else {
            // The point at the scroll position and depth, first in the group's own space, then
            // carried into the scene by the group's location.
            target.Transl = { anchor.AnchorGroup->m_Scroll.x, anchor.AnchorGroup->m_Scroll.y,
                              anchor.AnchorGroup->m_ExtraDepth };
            target.MultLeft(anchor.AnchorGroup->m_Location);
        }
        GmIso4& location = anchor.MovedGroup->m_ItemStates[anchor.MovedItem].Location;
        location = GmIso4(anchor.Offset).MultLeft(target);
        PlaceItem(*anchor.MovedGroup, anchor.MovedItem, location);
    }
    EndZoomOrFadeSceneCover();
}

void CGameMenuSceneDrovaSphere::EndZoomOrFadeSceneCover()
{
    if (IsZoomIdle()) return;
    const float way = SCoverFlowZoom::GetProgress(GetLayout(*m_Zoom.Group), m_Zoom.Kind, m_Now - *m_Zoom.Start);
    if (way >= 1) return EndZoom();
    // Stays 0 for the first half of the way, then rises to 1.
    const float late = std::max((way - 0.5f) * 2, 0.0f);
    // Zooming in, the cover fades from the start: halfway, 0.25 is left. Zooming out, it appears
    // late: at 0.75 of the way, `late` is 0.5 and the cover is at 0.125.
    if (m_Zoom.Kind == SCoverFlowZoom::In) SetSceneCover((1 - way) * (1 - way), true);
    if (m_Zoom.Kind == SCoverFlowZoom::Out) SetSceneCover(late * late * late, true);
}

// The camera.

float CGameMenuSceneDrovaSphere::GetAspect() const
{
    const CHmsViewport* const viewport = m_Context.Viewport.Get();
    const SHmsNat2 size = viewport ? viewport->GetSize() : SHmsNat2();
    // Without a viewport, or with one of size zero, 16:9 avoids a division by zero.
    return size.x != 0 && size.y != 0 ? float(size.x) / float(size.y) : 16.0f / 9;
}

void CGameMenuSceneDrovaSphere::UpdateCamera()
{
    // Eases the steady transition, and the same value blends the location, lens, offsets and mood,
    // so they arrive together.
    const float way = EaseInOut(m_Transition);
    const auto blend = [way](float from, float to) { return from + (to - from) * way; };
    const SView &from = m_Former->View, &to = m_Current->View;
    // Values that are not blended below switch to those of the current group at once.
    m_View = to;
    m_View.Desc.Location.SetInterpolated(from.Desc.Location, to.Desc.Location, way);
    m_View.Desc.Fov = blend(from.Desc.Fov, to.Desc.Fov);
    m_View.Desc.DofFocusZ = blend(from.Desc.DofFocusZ, to.Desc.DofFocusZ);
    m_View.Desc.DofLensSize = blend(from.Desc.DofLensSize, to.Desc.DofLensSize);
    m_View.FovRect = { blend(from.FovRect.XMin, to.FovRect.XMin), blend(from.FovRect.YMin, to.FovRect.YMin),
                       blend(from.FovRect.XMax, to.FovRect.XMax), blend(from.FovRect.YMax, to.FovRect.YMax) };

    const float offset = blend(GetLayout(*m_Former).OffsetZ, GetLayout(*m_Current).OffsetZ);
    const float back = GetExtraCameraDistance(GetAspect(), offset);
    // GetSceneUnits needs this distance to turn mouse movement into movement in the scene.
    m_CameraDistance = m_Current->PlacementFromCamera.Transl.z + m_Current->m_ExtraDepth + offset + back;
    SView shown = m_View;
    // Steps back along the camera's own axis, and only in the copy that is shown. m_View stays
    // where it was because GetGroupLocation places the groups relative to it; if it moved too, the
    // groups would follow and the step would have no effect.
    shown.Desc.Location.Transl += GmVec3{ 0, 0, -back }.MultMat3(m_View.Desc.Location);
    if (GetCamera()) SetView(shown);

    const auto getMood = [](const CMenuSceneGroup& group) {
        return group.Style ? group.Style->Style->Mood.Get() : nullptr;
    };
    const CGameDrovalink3dMood *const first = getMood(*m_Former), *const second = getMood(*m_Current);
    // If either group has no mood, the lights and colours stay as they were last set.
    if (!first || !second) return;
    CGameDrovalink3dMood::BlendMoods(*m_Mood, *first, *second, way);
    ApplyMood(*m_Mood, *GetScene());
}

// Items.

static void Turn(GmIso4& place, const GmVec3& axis, float angle)
{
    // A quaternion takes half the angle, and `axis` must have length 1. For 90 degrees, both the
    // sine and the cosine are about 0.71.
    const float half = std::sin(angle / 2);
    // Refers to the rotation part alone, so the turn leaves the position unchanged.
    GmMat3& rotation = place;
    rotation.MultLeft(GmMat3().SetFromQuat({ std::cos(angle / 2), axis.x * half, axis.y * half, axis.z * half }));
}

// Returns where the group is in the scene. While the camera flies from one group to the next, the former group goes
// past the camera, and the next one comes from ahead.
GmIso4 CGameMenuSceneDrovaSphere::GetGroupLocation(const CMenuSceneGroup& group) const
{
    // When both pointers name the same group, it counts as current only.
    const bool isCurrent = &group == m_Current, isFormer = !isCurrent && &group == m_Former;
    // The two groups of the transition hang on the moving camera; the others stay at their own
    // views.
    GmIso4 frame = isCurrent || isFormer ? m_View.Desc.Location : group.View.Desc.Location;
    GmVec3 way = m_Current->View.Desc.Location.Transl - m_Former->View.Desc.Location.Transl;
    // Normalize fails if both views are in the same place. Then there is no direction to fly in,
    // and the groups neither shift nor turn.
    if ((isCurrent || isFormer) && way.Normalize()) {
        constexpr float kDistance = 5;
        // The current group goes from 1 to 0, the former one from 0 to -1. With a quarter passed,
        // the current group is still 0.75 * 5 = 3.75 ahead, and the former one is 1.25 behind.
        const float passed = EaseInOut(m_Transition), part = isCurrent ? 1 - passed : -passed;
        const float degrees = isCurrent ? m_Desc->TransitionRotateAngleDegNext : m_Desc->TransitionRotateAngleDegPrev;
        frame.Transl += way * (kDistance * part);
        // Lies across the flight direction. It is zero for a flight straight along z, which then
        // causes no turn.
        GmVec3 axis = { way.y, -way.x, 0 };
        if (axis.Normalize()) Turn(frame, axis, degrees * kPi / 180 * part);
    }
    const SLayout& layout = GetLayout(group);
    GmIso4 location = group.PlacementFromCamera;
    // These offsets are added before the frame is applied, so they run along the camera's axes,
    // not the scene's.
    location.Transl += { layout.OffsetX, layout.OffsetY, layout.OffsetZ + group.m_ExtraDepth };
    return location.MultLeft(frame);
}

void CGameMenuSceneDrovaSphere::UpdateGroup(CMenuSceneGroup& group, float seconds)
{
    UpdateSounds(group);
    group.m_Location = GetGroupLocation(group);
    // The card is moved only while it belongs to this scene.
    if (group.PageCard && group.PageCard->Scene == GetScene()) group.PageCard->SetLocation(group.m_Location);
    const SLayout& layout = GetLayout(group);
    for (u32 i = 0; i < group.m_ItemStates.size(); ++i) {
        CMenuSceneGroup::SItemState& item = group.m_ItemStates[i];
        const bool isFocused = s32(i) == group.m_Focused;
        // Moves towards 1 for the focused item and towards 0 for the others, so a change of focus
        // is gradual.
        item.Focus = ApproachSpring(layout.SpeedFocus, seconds, isFocused, item.Focus);
        const GmVec2 shift = isFocused && IsEditing && &group == m_Current ? m_EditedItemShift : GmVec2();
        // Places are relative to the scroll position: with the list scrolled to 3, an item in
        // column 5 is 2 from the middle. An edit shift only changes what is shown; MiddleX and
        // MiddleY stay.
        SCoverFlowItem place = { .XFromMiddle = item.MiddleX + shift.x - group.m_Scroll.x,
                                 .YFromMiddle = item.MiddleY + shift.y -
                                                float(GetCoverFlowMiddleRow(group.Arrangement)) - group.m_Scroll.y,
                                 .Focus = item.Focus,
                                 .GroupExtraDepth = group.m_ExtraDepth };
        if (m_Zoom.Group == &group && m_Zoom.Item == s32(i))
            place.Zoom = { m_Zoom.Kind, SCoverFlowZoom::GetProgress(layout, m_Zoom.Kind, m_Now - *m_Zoom.Start) };
        item.Location = GetCoverFlowLocation(group.Arrangement, layout, place).MultLeft(group.m_Location);

        const CControlBase* const control = group.m_Items[i].VisibilityControl.Get();
        const bool isVisible = !control || control->GetIsVisible();
        // The exchange stores the new state and returns the old one, so the object is only told
        // about changes.
        if (item.Mobil && isVisible != std::exchange(item.IsVisible, isVisible)) item.Mobil->SetIsVisible(isVisible);
        PlaceItem(group, i, item.Location);
    }
}

void CGameMenuSceneDrovaSphere::PlaceItem(const CMenuSceneGroup& group, u32 index, const GmIso4& location) const
{
    // An item may have an object, a box, both or neither; what exists gets the same location.
    // Update has already made sure that there is a scene.
    const CMenuSceneGroup::SItemState& item = group.m_ItemStates[index];
    if (item.Mobil) item.Mobil->SetLocation(location);
    if (item.Box != kNoPlace) GetScene()->GetDefaultZone()->GetMgrVisDyna().SetInstanceLocation(item.Box, location);
}

void CGameMenuSceneDrovaSphere::UpdateSounds(CMenuSceneGroup& group) const
{
    const SSounds& sounds = GetSounds(group);
    const auto play = [this](const CMwNodRef<CPlugSound>& sound) {
        if (m_SceneCover) m_SceneCover->PlaySound(sound.Get());
    };
    const bool isCurrent = &group == m_Current;
    // Compares with the last frame, so a change is heard once, whatever caused it.
    if (isCurrent != std::exchange(group.m_WasCurrent, isCurrent))
        play(isCurrent ? sounds.GroupEnter : sounds.GroupLeave);
    const s32 former = std::exchange(group.m_FocusedInLastFrame, group.m_Focused);
    // Moving from one item to another plays both sounds; gaining the first focus or losing the
    // last plays one.
    if (former != group.m_Focused && group.m_Focused != -1) play(sounds.FocusGained);
    if (former != group.m_Focused && former != -1) play(sounds.FocusLost);
    group.m_GroupLoop.Update(sounds.GroupLoop.Get(), isCurrent);
    group.m_FocusLoop.Update(sounds.FocusLoop.Get(), group.m_Focused != -1);
}

// Scrolling.

GmVec2 CGameMenuSceneDrovaSphere::GetSceneUnits(GmVec2 onScreen) const
{
    // Fov is the full vertical angle in degrees, so pi / 360 gives half of it in radians. A screen
    // coordinate of 1 is half the screen's height: at 30 degrees and distance 10, that is about
    // 2.68 in the scene.
    const float halfHeight = std::tan(m_View.Desc.Fov * kPi / 360) * m_CameraDistance;
    return { onScreen.x * halfHeight * GetAspect(), onScreen.y * halfHeight };
}

void CGameMenuSceneDrovaSphere::UpdateScroll(float seconds)
{
    // With almost no time passed, scrolling, dragging and depth all wait for a later frame.
    if (seconds < 0.0001f) return;
    const SLayout& layout = GetLayout(*m_Current);
    CInputDeviceMouse* const mouse = m_InputPort ? m_InputPort->Mouse : nullptr;
    const bool isDragging = m_IsScenePressed && mouse && m_InputPort->IsKeyDown(SInputKey("XXXMouseLeft"));
    UpdateDrag(*m_Current, isDragging);
    const float push = mouse ? mouse->KineticScrollVel.x : 0;
    // Waits until the slide is slower than SpeedMove, so that a flung list runs out before an item
    // catches the focus.
    if (!isDragging && !IsEditing && m_Current->HasFocusableItems && layout.AutoSnapFocus &&
        m_Current->m_Focused == -1 && std::fabs(push) < layout.SpeedMove) {
        // Without this, the leftover speed would push the list on if the focus were lost again.
        if (mouse) mouse->KineticScrollVel = {};
        SnapFocus(*m_Current, push);
    }

    CMenuSceneGroup& group = *m_Current;
    const bool isScrolled = isDragging && !IsEditing;
    // The list follows the mouse while dragged, slides on while nothing is focused, and otherwise
    // springs to a target. The mouse exists if isScrolled is true, as isDragging requires it.
    if (isScrolled || (group.HasFocusableItems && group.m_Focused == -1)) {
        const GmVec2 motion = isScrolled ? mouse->Delta : mouse ? mouse->KineticScrollVel * seconds : GmVec2();
        // Dividing by the step turns scene units into columns, in which m_Scroll is counted. A
        // step of 0 leaves the scroll position alone.
        if (layout.StepX != 0) group.m_Scroll.x += GetSceneUnits(motion).x / layout.StepX;
        group.m_Scroll.x = std::clamp(group.m_Scroll.x, group.m_Min.x, group.m_Max.x);
    } else {
        // A group without focusable items can't be scrolled to one, so it rests at its middle.
        const float target =
            group.m_Focused != -1 ? group.m_ItemStates[u32(group.m_Focused)].MiddleX : group.GetMiddleX();
        group.m_Scroll.x = ApproachSpring(layout.SpeedMove, seconds, target, group.m_Scroll.x);
    }
    // After a vertical drag that did not reach another group, the rows spring back to 0.
    if (!isScrolled) group.m_Scroll.y = ApproachSpring(layout.SpeedMove, seconds, 0, group.m_Scroll.y);
    group.m_ExtraDepthTarget = std::clamp(group.m_ExtraDepthTarget, 0.0f, 5.0f);
    group.m_ExtraDepth = ApproachSpring(m_Desc->SpeedZ, seconds, group.m_ExtraDepthTarget, group.m_ExtraDepth);
    // The button is up, so the next drag needs a new press in the scene.
    if (!isDragging) m_IsScenePressed = false;
}

// Lets the mouse move the focused item while the player edits. Otherwise, dragging far enough up or down leads to
// another group.
void CGameMenuSceneDrovaSphere::UpdateDrag(CMenuSceneGroup& group, bool isDragging)
{
    const bool hasFocus = group.m_Focused != -1;
    // Discards a shift that no longer has an editable item, before Update could drop it on another
    // one.
    if (!group.IsEditable || !hasFocus || !group.m_Items[u32(group.m_Focused)].IsEditable) m_EditedItemShift = {};
    if (!isDragging) return;
    const SLayout& layout = GetLayout(group);
    // Measured from the press, not from the last frame, so the results below replace the old shift
    // or scroll position instead of adding to it.
    const GmVec2 way = m_InputPort->Mouse->PosInViewport - m_PressPosition;
    if (IsEditing) {
        const GmVec2 moved = GetSceneUnits(way);
        if (hasFocus && group.IsEditable && layout.StepX != 0 && layout.StepY != 0)
            m_EditedItemShift = { -moved.x / layout.StepX, -moved.y / layout.StepY };
        return;
    }
    // Once the focused item is more than 0.35 columns off, it loses the focus. Otherwise, the
    // spring would pull the list back to it after the drag.
    if (hasFocus && std::fabs(group.m_ItemStates[u32(group.m_Focused)].MiddleX - group.m_Scroll.x) > 0.35f)
        group.m_Focused = -1;
    constexpr float kSlack = 0.1f, kLeaves = 0.75f;
    // The first 0.1 is slack, so a sideways drag doesn't shake the rows: 0.05 gives 0, and 0.3
    // gives 0.2.
    const float beyond = way.y - std::clamp(way.y, -kSlack, kSlack);
    group.m_Scroll.y = layout.StepY != 0 ? GetSceneUnits({ 0, beyond }).y / layout.StepY : 0;
    if (!group.HasFocusableItems || std::fabs(way.y) <= kLeaves) return;
    FocusGroup(way.y > 0 ? group.Next : group.Previous);
    // Ends this drag, so that one long pull doesn't run through several groups.
    m_IsScenePressed = false;
}

// Gives the focus to the item that is nearest to the scroll position. While the list still slides in the direction of
// `push`, the next item gets the focus after a quarter of the way to it.
void CGameMenuSceneDrovaSphere::SnapFocus(CMenuSceneGroup& group, float push)
{
    // At 2.3, a push to the right gives round(2.55) = 3, while a list at rest gives 2.
    const float x = std::round(group.m_Scroll.x + (push > 0 ? 0.25f : push < 0 ? -0.25f : 0));
    const auto getDistance = [x](const auto& item) { return std::hypot(item.MiddleX - x, item.MiddleY); };
    // The distance includes the row, with row 0 as the goal. The first of equally near items wins,
    // and an empty group keeps its focus as it is.
    const auto nearest = std::ranges::min_element(group.m_ItemStates, {}, getDistance);
    if (nearest != group.m_ItemStates.end()) group.m_Focused = s32(nearest - group.m_ItemStates.begin());
}
