/*
 * Turns held keys, the pointer and the wheel into changes of the camera key at `m_Key`, so that
 * the user edits the key by flying. `OnInputEvent` records what is held, and `Update` applies it
 * once per frame. A key's position is relative to its anchor's frame, so moves take it to world
 * space and back. The subclasses supply the view, the way to recover angles from a view and, for
 * custom keys, the circling of a target.
 */
#include "game/cameras/key_controls.h"

#include "core/gm/gm_real.h"
#include "game/cameras/user_input.h"

MW_CLASS_TABLE(CGameCtnEdControlCam) = { .ClassId = 0x030B3000 };
MW_CLASS_TABLE(CGameCtnEdControlCamPath) = { .ClassId = 0x030B5000, .Factory = MwNew<CGameCtnEdControlCamPath> };
MW_CLASS_TABLE(CGameCtnEdControlCamCustom) = { .ClassId = 0x030B4000, .Factory = MwNew<CGameCtnEdControlCamCustom> };

void CGameCtnEdControlCam::SetIsActive(bool isActive)
{
    // Held keys are dropped on each real change, so that a key pressed before a switch does not go
    // on moving the camera after it.
    if (std::exchange(m_IsActive, isActive) != isActive) m_Held.ForgetAll();
}

// At step 1, `SpeedDown` passes 0, which the clamp raises to 1 again, so the unsigned step does
// not wrap below 0.
void CGameCtnEdControlCam::SetSpeedStep(u32 coef) { m_SpeedCoef = std::clamp(coef, 1u, m_MaxSpeedCoef); }

CGameCtnEdControlCam::SPlayer CGameCtnEdControlCam::FindPlayer(s32 index) const
{
    SPlayer player;
    player.IsThere = index != SCameraTrackKey::kNobody && m_Owner && m_Owner->GetMobilLocation(index, &player.Location);
    return player;
}

bool CGameCtnEdControlCam::OnInputEvent(const SInputValue& event)
{
    if (!m_IsActive) return false;
    m_Held.OnInputEvent(event);
    // Wheel turns are events and not a held state, so they are applied here and not in `Update`.
    // The field of view is in degrees: at 98, a turn of 1 gives 103, which is cut to 100.
    if (m_Key && event.Input == Input("_MouseZ"))
        m_Key->Value.Fov = ClampReal(m_Key->Value.Fov + 5 * GetWheelTurnToUser(event), 10, 100);
    return false;
}

void CGameCtnEdControlCam::ResetRoll()
{
    if (!m_Key) return;
    m_Key->Value.Roll = 0;
    OnAnglesChanged();
}

void CGameCtnEdControlCam::ResetPitch()
{
    if (!m_Key) return;
    m_Key->Value.Pitch = 0;
    OnAnglesChanged();
}

void CGameCtnEdControlCam::NextTarget()
{
    if (m_Key && m_Owner) SetTarget(m_Owner->GetNextPlayer(m_Key->Target));
}

void CGameCtnEdControlCam::PreviousTarget()
{
    if (m_Key && m_Owner) SetTarget(m_Owner->GetPreviousPlayer(m_Key->Target));
}

void CGameCtnEdControlCam::NextAnchor()
{
    if (m_Key && m_Owner) SetAnchor(m_Owner->GetNextPlayer(m_Key->Anchor));
}

void CGameCtnEdControlCam::PreviousAnchor()
{
    if (m_Key && m_Owner) SetAnchor(m_Owner->GetPreviousPlayer(m_Key->Anchor));
}

void CGameCtnEdControlCam::SetTarget(s32 index)
{
    // The view must be read while the target is still set. Without a target the key's own angles
    // count, so they take over that view before the target goes.
    if (index == SCameraTrackKey::kNobody && m_Key->Target != SCameraTrackKey::kNobody) {
        SetAnglesFromView(GetView());
        OnAnglesChanged();
    }
    m_Key->Target = index;
}

void CGameCtnEdControlCam::SetAnchor(s32 index)
{
    // `GetAnchorFrame` reads `m_Key->Anchor`, so the calls before and after the assignment use the
    // old and the new anchor. Going through world space keeps the camera in place.
    const GmVec3 eye = GmVec3(m_Key->Value.Pos).MultIso4(GetAnchorFrame());
    m_Key->Anchor = index;
    m_Key->Value.Pos = GmVec3(eye).InverseTransform(GetAnchorFrame());
}

void CGameCtnEdControlCam::Update(u32 elapsedMs)
{
    if (!m_IsActive || !m_Key) return;
    // Drops keys whose release was not sent to this object, for example because a dialog had the
    // input.
    m_Held.ForgetReleased();
    const SCameraUser user{ &m_Held };
    // The default step 9 gives speed 1, step 1 gives 1/729 and step 14 about 3.76.
    const float coef = float(m_SpeedCoef) / 9, speed = coef * coef * coef;
    SFlight flight = { .Way = { user.GetAxis(Input("_Left"), Input("_Right")),
                                user.GetAxis(Input("_Prior"), Input("_Next")),
                                user.GetAxis(Input("_Up"), Input("_Down")) },
                       .IsCtrlHeld = user.IsDown(Input("_LControl")),
                       .Speed = speed,
                       .SecondsTimesSpeed = float(elapsedMs) * 0.001f * speed };
    // The pointer's way is not multiplied by the frame's length, because it already is the
    // distance covered in the frame.
    if (user.Mouse && user.HoldsForCamera(Input("_MouseButRight"))) flight.Turn = user.Mouse->Delta;
    if (flight.IsCtrlHeld) { // with the left Control key, the keys move the point to look at, and not the camera
        GmVec3& offset = m_Key->Value.TargetPos;
        offset = user.HoldsForCamera(Input("_Return"))
                     ? GmVec3()
                     : offset + flight.Way * (kTargetPosSpeed * flight.SecondsTimesSpeed);
        // Only the keys' way is cleared. The pointer's turn stays, and with Control it rolls the
        // camera.
        flight.Way = {};
    }
    // While the user does not fly, the key must stay exactly as it is: the moves below would round its position.
    if (flight.Way == GmVec3() && flight.Turn == GmVec2()) return;
    if (const SPlayer target = FindPlayer(m_Key->Target); target.IsThere)
        return MoveAroundTarget(flight, target.Location);
    TurnByMouse(flight);
    MoveInView(flight.Way * (kMoveSpeed * flight.SecondsTimesSpeed));
}

void CGameCtnEdControlCam::TurnByMouse(const SFlight& flight)
{
    SCameraTrackKey::SValue& value = m_Key->Value;
    // A narrow view turns more slowly: the factor 2 * sin(fov / 2) is about 1.41 at 90 degrees,
    // but 0.17 at 10 degrees.
    const float speed = kRotateSpeed * 2 * std::sin(value.Fov * (kPi / 360));
    if (flight.IsCtrlHeld)
        value.Roll -= kRotateSpeed * flight.Turn.x;
    else
        value.Yaw += speed * flight.Turn.x, value.Pitch -= speed * flight.Turn.y;
    OnAnglesChanged();
}

void CGameCtnEdControlCam::MoveInView(const GmVec3& way)
{
    const GmIso4 frame = GetAnchorFrame();
    // `way` is given in the axes of the view, so it gets the view's rotation, but not its
    // translation, before it is added to the eye in world space.
    const GmVec3 eye = GmVec3(m_Key->Value.Pos).MultIso4(frame) + GmVec3(way).MultMat3(GetView());
    m_Key->Value.Pos = GmVec3(eye).InverseTransform(frame);
}

void CGameCtnEdControlCam::MoveAroundTarget(const SFlight& flight, const GmIso4&)
{
    MoveInView(flight.Way * (kMoveSpeed * flight.SecondsTimesSpeed));
}

GmIso4 CGameCtnEdControlCamPath::GetView() const
{
    return GetKey().GetDesc(FindPlayer(m_Key->Anchor).Get(), FindPlayer(m_Key->Target).Get()).Location;
}

void CGameCtnEdControlCamPath::SetAnglesFromView(const GmIso4& view)
{
    const GmVec3 angles = GmQuat().SetFromMat3(view).GetEuler();
    m_Key->Value.Yaw = angles.x, m_Key->Value.Pitch = angles.y, m_Key->Value.Roll = angles.z;
}

bool CGameCtnEdControlCamPath::OnInputEvent(const SInputValue& event)
{
    if (!GetIsActive() || !m_Key || event.Input != Input("_TextChar") || event.Value != 's')
        return CGameCtnEdControlCam::OnInputEvent(event);
    SnapToGrid();
    return true;
}

// Moves the camera's key to the middle of its cell of 4 x 2 x 4 m, and turns it to the nearest quarter turn. Where a
// coordinate is below 0, the next cell towards 0 is taken.
void CGameCtnEdControlCamPath::SnapToGrid()
{
    // `trunc` cuts towards 0: with cells of 4, 5 gives 2 + 4 * 1 = 6, and -5 gives 2 + 4 * -1 =
    // -2.
    const auto toMiddle = [](float x, float cell) { return cell / 2 + cell * std::trunc(x / cell); };
    SCameraTrackKey::SValue& value = m_Key->Value;
    value.Pos = { toMiddle(value.Pos.x, 4), toMiddle(value.Pos.y, 2), toMiddle(value.Pos.z, 4) };
    for (float* angle : { &value.Pitch, &value.Yaw, &value.Roll }) *angle = std::round(*angle / (kPi / 2)) * (kPi / 2);
    // A path key keeps an orientation beside its angles, which has to be updated whenever they
    // change.
    OnAnglesChanged();
}

GmIso4 CGameCtnEdControlCamCustom::GetView() const
{
    const auto& key = static_cast<const SCameraCustomKey&>(*m_Key);
    return key.GetDesc(FindPlayer(key.Anchor).Get(), FindPlayer(key.Target).Get()).Location;
}

void CGameCtnEdControlCamCustom::SetAnglesFromView(const GmIso4& view)
{
    SCameraFreeKey own;
    // The angles of a custom key are relative to its anchor, so the view is brought into the
    // anchor's frame before they are read.
    own.SetFromLocation(GmIso4(view).MultLeftInverse(GetAnchorFrame()));
    m_Key->Value.Yaw = own.Yaw, m_Key->Value.Pitch = own.Pitch, m_Key->Value.Roll = own.Roll;
}

void CGameCtnEdControlCamCustom::MoveAroundTarget(const SFlight& flight, const GmIso4& target)
{
    constexpr float kNearest = 0.1f;
    SCameraTrackKey::SValue& value = m_Key->Value;
    const GmIso4 frame = GetAnchorFrame();
    const GmVec3 centre = GmVec3(value.TargetPos).MultIso4(target);
    const float distance = Length(GmVec3(value.Pos).MultIso4(frame) - centre);

    GmVec3 way = flight.Way * (kMoveSpeed * flight.SecondsTimesSpeed);
    if (flight.IsCtrlHeld)
        value.Roll -= kRotateSpeed * flight.Turn.x;
    else if (flight.Turn != GmVec2()) { // the pointer's way decides how far the camera moves, not the frame's length
        // The step grows with the distance, so the same pointer travel covers about the same angle
        // near and far. At distance 10 and speed 1, a travel of 0.1 moves the camera by about 3.3.
        // It replaces the sideways way of the keys, but not their way ahead.
        const float speed = -distance * kMoveSpeed * flight.Speed / 60;
        way.x = speed * flight.Turn.x, way.y = speed * flight.Turn.y;
    }
    // Flying ahead shortens the distance: from 5, a way of 2 leads to 3. The lower limit keeps the
    // camera from reaching or passing the centre.
    const float newDistance = std::max(distance - way.z, kNearest);
    MoveInView({ way.x, way.y, 0 });
    // The sideways step is straight and leaves the circle, so the direction is measured again and
    // the eye put back at `newDistance` along it.
    GmVec3 toEye = GmVec3(value.Pos).MultIso4(frame) - centre;
    if (toEye.Normalize()) value.Pos = (centre + toEye * newDistance).InverseTransform(frame);
}
