/*
 * Turns held keys, mouse movement and the wheel into the view of a camera that either flies freely
 * or orbits a point. Events only record held inputs, change the speed or the field of view, or
 * store a wheel turn; the movement itself happens once per frame in Update. The angles Yaw, Pitch
 * and Roll are the user's own, and ApplyAngles derives those of m_Pose from them, so code that
 * places the camera must set both. While a target is enabled, GetDesc computes the view from the
 * orbit and m_Pose.Position is out of date.
 */
#include "game/cameras/free_camera.h"

#include "core/chunk_rows.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_real.h"
#include "game/cameras/user_input.h"
#include "hms/physics/coll_zone.h"
#include "hms/view/camera.h"
#include "scene/objects/mobil.h"

// clang-format off
MW_CLASS_TABLE(CGameControlCameraFree) = {
    .ClassId = 0x0306D000,
    .Factory = MwNew<CGameControlCameraFree>,
    .Members = {
        FIELD_AS(Translation, m_Pose.Position),
        VALUE(float, X, GET(GetX), SET(SetX)),
        VALUE(float, Y, GET(GetY), SET(SetY)),
        VALUE(float, Z, GET(GetZ), SET(SetZ)),
        FIELD(Pitch, SET(SetPitch)),
        FIELD(Yaw, SET(SetYaw)),
        FIELD(Roll, SET(SetRoll)),
        FIELD(Radius),
        FIELD(TargetPos),
        FIELD(TargetIsEnabled, SET(SetTargetIsEnabled)),
        FIELD_AS(FovY, Fov),
        FIELD_AS(DofFocusZ, m_Desc.Lens.DofFocusZ),
        FIELD_AS(DofLensSize, m_Desc.Lens.DofLensSize),
        FIELD(ClampPitch),
        FIELD(ClampPitchMin),
        FIELD(ClampPitchMax),
        FIELD(Acceleration),
        FIELD(StartMoveSpeed),
        FIELD(MoveSpeedCoef, SET(SetMoveSpeedCoef)),
        FIELD(MoveSpeed),
        FIELD(MoveInertia),
        FIELD(RotateSpeed),
        FIELD(RotateInertia),
        FIELD(UseForcedRoll),
        FIELD(ForcedRoll),
        FIELD(DisableMouseZ),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            DoFields(archive, it.MoveSpeedCoef, it.MoveSpeed, it.MoveInertia, it.RotateSpeed, it.RotateInertia);
            it.SetMoveSpeedCoef(it.MoveSpeedCoef))},
        {0x001, kSaved, STORES(it.UseForcedRoll, it.ForcedRoll)},
        {0x002, kSaved, STORES(it.ClampPitch, it.ClampPitchMin, it.ClampPitchMax)},
        {0x003, kSaved, STORES(it.Acceleration, it.StartMoveSpeed)},
    },
};
// clang-format on

constexpr float kFovMin = 10, kFovMax = 100, kFovStep = 5;

// With these values, MoveSpeed grows from 1 by 50 per second while a key is held, and each update
// carries on half of the previous movement.
void CGameControlCameraFree::UseSmoothMotion()
{
    Acceleration = 50;
    StartMoveSpeed = 1;
    MoveInertia = 0.5f;
}

// The frustum is stored even if the camera is inactive, but the way ahead is only searched when a
// Drag key is assigned. The result stays a candidate until a button is pressed, so the point being
// orbited doesn't wander with the view.
void CGameControlCameraFree::SetDragView(const CHmsCamera& camera)
{
    constexpr float kFarthest = 100;
    DragFrustum = camera.Projection;
    if (!Actions.Drag || !GetIsActive()) return;
    SCameraDesc desc;
    GetDesc(&desc);
    const GmVec3 eye = desc.Location.Transl;
    PivotCandidate = eye + GetFreeWay({}, 0.1f, eye, desc.Location.GetAxisZ() * kFarthest);
}

// The speed factor is 2 to the power of (coef - 5): 1 gives 1/16, 5 gives 1 and 15 gives 1024.
void CGameControlCameraFree::SetMoveSpeedCoef(s32 coef) { MoveSpeedCoef = std::clamp(coef, 1, 15); }

float CGameControlCameraFree::ClampedPitch(float pitch) const
{
    return ClampPitch ? ClampReal(pitch, ClampPitchMin, ClampPitchMax) : pitch;
}

// The limits apply to the sum of both pitches: with a base of 0.3, an own pitch of 0.5 and a
// maximum of 0.6, the view gets 0.6. A forced roll replaces the base's roll as well.
void CGameControlCameraFree::ApplyAngles(const SCameraFreeKey& base)
{
    m_Pose.Yaw = base.Yaw + Yaw;
    m_Pose.Pitch = ClampedPitch(base.Pitch + Pitch);
    m_Pose.Roll = UseForcedRoll ? ForcedRoll : base.Roll + Roll;
}

void CGameControlCameraFree::GetDesc(SCameraDesc* desc) const
{
    if (TargetIsEnabled) {
        const SCameraLens& lens = m_Desc.Lens;
        *desc = {
            SCameraOrbitalKey{ Radius, Yaw, Pitch, TargetPos }.GetLocation(),
            { .Fov = Fov, .DofFocusZ = lens.DofFocusZ, .DofLensSize = lens.DofLensSize, .NearZ = NearZ, .FarZ = FarZ }
        };
    } else {
        *desc = { m_Pose.GetLocation(), m_Desc.Lens };
        ApplySettings(desc);
    }
}

// Sets the angles twice, because the next ApplyAngles overwrites those in m_Pose with the user's
// own.
void CGameControlCameraFree::SetFromCameraKey(const SCameraFree& key)
{
    m_Pose = key.Key;
    Yaw = key.Key.Yaw, Pitch = key.Key.Pitch, Roll = key.Key.Roll;
    m_Desc.Lens = key.Lens;
    Fov = key.Lens.Fov, NearZ = key.Lens.NearZ, FarZ = key.Lens.FarZ;
    m_Move = {}, m_TurnRates = {}; // otherwise the camera would glide on from its new place
}

SCameraFree CGameControlCameraFree::GetCameraKey() const
{
    SCameraDesc desc;
    GetDesc(&desc);
    return { { desc.Location.Transl, Pitch, Yaw, Roll }, desc.Lens };
}

// The eye has to be read before TargetIsEnabled changes, since GetDesc depends on it. An eye at
// (3, 4, 0) with the target at the origin gives a radius of 5 and a pitch of atan2(4, 3) = 0.93; a
// positive pitch looks down. Half a turn is added to the yaw because the camera looks from the eye
// to the target.
void CGameControlCameraFree::SetTargetEnabled(bool enable, const GmVec3& target)
{
    SCameraDesc desc;
    GetDesc(&desc);
    const GmVec3 eye = desc.Location.Transl, toEye = eye - target;
    if (enable) {
        Radius = Length(toEye);
        Yaw = std::atan2(toEye.x, toEye.z) + kPi;
        Pitch = std::atan2(toEye.y, std::hypot(toEye.x, toEye.z));
        Roll = 0;
    } else if (TargetIsEnabled) {
        // The orbit didn't update this position, so without this line the camera would jump back
        // to where it was before.
        m_Pose.Position = eye;
        ApplyAngles();
    }
    TargetIsEnabled = enable;
    TargetPos = target;
    m_Drag.reset(); // a drag has to begin anew, because it moves `TargetPos` with a target, and the camera without one
}

// Returns true if the camera has used up the event. A wheel turn during an orbit is stored for
// Update, yet returns false.
bool CGameControlCameraFree::OnInputEvent(const SInputValue& event)
{
    if (!GetIsActive() || IgnoreInputs) return false;
    m_Held.OnInputEvent(event);
    const bool isPress = event.Value != 0;
    // A release has the value 0 and doesn't count as a press. The null check keeps actions without
    // a key from matching.
    const auto isPressOf = [&](const SInputDesc* action) { return isPress && action && event.Input == action; };
    // The pivot is fixed at the moment of the press, before Update starts an orbit or a drag
    // around it.
    if (Actions.Drag && !TargetIsEnabled && (isPressOf(Input("_MouseButMiddle")) || isPressOf(Actions.MouseLook)))
        TargetPos = PivotCandidate;
    if (isPressOf(Actions.SpeedUp)) return SetMoveSpeedCoef(MoveSpeedCoef + 1), true;
    if (isPressOf(Actions.SpeedDown)) return SetMoveSpeedCoef(MoveSpeedCoef - 1), true;

    if (event.Input != Input("_MouseZ") || (DisableMouseZ && !SCameraUser().IsDown(Actions.Drag))) return false;
    const float vote = GetWheelTurnToUser(event);
    if (TargetIsEnabled) {
        m_WheelInput = vote;
        return false;
    }
    Fov = ClampReal(Fov + vote * kFovStep, kFovMin, kFovMax);
    return true;
}

// The order matters: a drag begins with the view of the last frame, then the angles change, and
// only then is the movement turned into the new direction. Follow comes last, so a followed mobil
// overrides the position.
void CGameControlCameraFree::Update(u32, float period)
{
    // While the camera is inactive, OnInputEvent ignores releases, so a key remembered here could
    // seem held for ever.
    if (!GetIsActive()) return m_Held.ForgetAll();
    m_Held.ForgetReleased();
    if (IgnoreInputs) {
        m_Held.ForgetAll();
        Follow();
        if (LookAtFollowedMobil) LookAtMobil();
        return;
    }
    if (UseGlobalClock && CMwCmdBufferCore::s_Instance) period = CMwCmdBufferCore::s_Instance->Timer.StepSeconds;

    const SCameraUser user{ &m_Held };
    StartOrEndDrag(user);
    // After a long pause the camera moves for a tenth of a second at most, and a negative period
    // counts as 0.
    period = ClampReal(period, 0, 0.1f);

    m_MoveByInertia = m_Move * MoveInertia;
    // Ends the glide once it is shorter than 1e-5. The negated comparison is also true for NaN,
    // which would otherwise stay in the movement for good.
    if (!(SquaredLength(m_MoveByInertia) >= 1e-10f)) m_MoveByInertia = {};
    for (float* rate : { &m_TurnRates.Yaw, &m_TurnRates.Pitch, &m_TurnRates.Roll }) {
        *rate *= RotateInertia;
        if (!(std::fabs(*rate) >= 1e-5f)) *rate = 0;
    }
    m_Move = {};
    m_RadiusSpeed = 0;
    if (user.Mouse) ApplyMouseAndKeys(user, period);

    if (!IsRotationLocked) {
        // Fov is in degrees, so this is the sine of half the angle: the factor is 1.41 at 90
        // degrees but 0.17 at 10. The period is left out because the rates are distances that the
        // mouse has moved.
        const float speed = RotateSpeed * 2 * std::sin(Fov * (kPi / 360)); // a narrow view turns slowly
        Yaw += m_TurnRates.Yaw * speed;
        Pitch = ClampedPitch(Pitch + m_TurnRates.Pitch * speed);
        Roll += m_TurnRates.Roll * RotateSpeed;
    }
    ApplyAngles();

    const float factor = GetSpeedFactor();
    // Keys take precedence over the wheel. The step grows with the radius: at speed 5, one notch
    // changes a radius of 5 by 0.5. Counting the radius as at least 0.1 lets the camera leave the
    // target again from a radius of 0.
    m_RadiusSpeed = m_RadiusSpeed != 0 ? m_RadiusSpeed * MoveSpeed * period : m_WheelInput;
    m_RadiusSpeed *= ClampReal(Radius, 0.1f, 500) * factor / 10;
    m_WheelInput = 0;
    m_Move = (m_Move * (period * MoveSpeed * factor)).MultMat3(m_Pose.GetLocation()) + m_MoveByInertia;

    // Chosen only now, because ApplyMouseAndKeys may have switched the target on or off.
    GmVec3& position = TargetIsEnabled ? TargetPos : m_Pose.Position;
    // A drag is computed from its start, not from the last frame, so rounding errors don't add up.
    // If the point grabbed was at x = 0.5 and the pointer is now over 0, the camera moves by +0.5.
    // The mouse exists here, since StartOrEndDrag drops the drag without one.
    if (!m_Drag)
        position += m_Move;
    else if (const std::optional<GmVec3> point = FindDraggedPoint(*m_Drag, user.Mouse->PosInViewport))
        position = m_Drag->Position + m_Drag->Point - *point;
    Radius = std::max(Radius + m_RadiusSpeed, 0.f);
    Follow();
}

// The user's angles are added to the mobil's, but the position is replaced, so movement by keys
// has no effect while following.
void CGameControlCameraFree::Follow()
{
    if (!FollowMobil()) return;
    SCameraFreeKey followed;
    followed.SetFromLocation(m_Desc.Location);
    ApplyAngles(followed); // the angles in `followed` are 0 if the camera only follows the mobil's position
    m_Pose.Position = followed.Position;
}

// Writes the user's angles too, so the view stays turned this way when inputs are heard again. For
// a mobil at (1, 2, 3) from the camera, the yaw is 0.32 and the pitch -0.56, which looks up.
void CGameControlCameraFree::LookAtMobil()
{
    const CSceneMobil* const mobil = FindSceneMobil(FollowedGameMobilId);
    if (!mobil) return;
    const GmVec3 way = mobil->GetLocation().Transl - m_Pose.Position;
    m_Pose.Yaw = Yaw = std::atan2(way.x, way.z);
    m_Pose.Pitch = Pitch = std::atan2(-way.y, std::hypot(way.x, way.z));
}

void CGameControlCameraFree::StartOrEndDrag(const SCameraUser& user)
{
    const bool isDragging = DragFrustum && user.Mouse &&
                            (user.HoldsForCamera(Input("_MouseButMiddle")) ||
                             (user.IsDown(Actions.Drag) && user.HoldsForCamera(Input("_MouseButLeft"))));
    if (!isDragging) m_Drag.reset();
    // A running drag keeps its start; taking the point anew in each frame would leave nothing to
    // move by.
    if (!isDragging || m_Drag) return;

    SCameraDesc desc;
    GetDesc(&desc);
    const GmVec3 forward = desc.Location.GetAxisZ();
    // The plane faces the camera and goes through this point. Without a pivot, its distance is the
    // speed factor, so a fast camera also drags farther: 1 unit at speed 5, 8 units at speed 8.
    const GmVec3 anchor =
        Actions.Drag || TargetIsEnabled ? TargetPos : desc.Location.Transl + forward * GetSpeedFactor();
    SDrag drag = {
        desc.Location, { forward, -Dot(forward, anchor) }, TargetIsEnabled ? TargetPos : m_Pose.Position, {}
    };
    const std::optional<GmVec3> point = FindDraggedPoint(drag, user.Mouse->PosInViewport);
    // The pointer's ray misses the plane. The next update tries again if the button is still held.
    if (!point) return;
    drag.Point = *point;
    m_Drag = drag;
}

// Maps the pointer, from -1 to 1, onto the window at depth 1 and follows its ray to the plane. A
// perspective ray starts at the eye, an orthographic one at the pointer's place, parallel to the
// view. It uses the view from the start of the drag, as the camera's own movement would otherwise
// shift the point. DragFrustum must be set.
std::optional<GmVec3> CGameControlCameraFree::FindDraggedPoint(const SDrag& drag, GmVec2 pointer) const
{
    const GmRect window = DragFrustum->GetWindowAtDepth(1);
    const GmVec2 size = window.GetSize(), centre = window.GetCenter();
    const GmVec3 place = { centre.x + pointer.x * size.x / 2, centre.y + pointer.y * size.y / 2, 0 };
    const bool isOrtho = DragFrustum->IsOrtho;
    const GmVec3 origin = isOrtho ? GmVec3(place).MultIso4(drag.View) : drag.View.Transl;
    GmVec3 dir = GmVec3{ isOrtho ? 0 : place.x, isOrtho ? 0 : place.y, 1 }.MultMat3(drag.View);
    float t = 0;
    if (!dir.Normalize() || !drag.Plane.IntersectRay(origin, dir, &t) || !(t > -1e-5f)) return {};
    return origin + dir * std::max(t, 0.f);
}

void CGameControlCameraFree::ApplyMouseAndKeys(const SCameraUser& user, float period)
{
    const bool isLooking = user.HoldsForCamera(Actions.MouseLook);
    // Looking with the Drag key held starts an orbit, which outlasts the key until the look button
    // is released too. Without an assigned Drag key, a target set by other code stays enabled.
    if (user.IsDown(Actions.Drag)) {
        if (isLooking && !TargetIsEnabled) SetTargetEnabled(true, TargetPos);
    } else if (Actions.Drag && TargetIsEnabled && !isLooking)
        SetTargetEnabled(false, TargetPos);

    if (isLooking) {
        const GmVec2 way = user.Mouse->Delta;
        if (user.IsDown(Actions.RollModifier))
            m_TurnRates.Roll = -way.x;
        else
            m_TurnRates.Yaw = way.x, m_TurnRates.Pitch = -way.y;
    }
    // Keys turn by time and leave no inertia. Update limits the pitch afterwards.
    if (!IsRotationLocked) {
        const float angle = period * RotateSpeed;
        Yaw += user.GetAxis(Actions.YawPlus, Actions.YawMinus) * angle;
        Pitch += user.GetAxis(Actions.PitchPlus, Actions.PitchMinus) * angle;
        Roll += user.GetAxis(Actions.RollPlus, Actions.RollMinus) * angle;
    }
    if (const float vote = user.GetAxis(Actions.FovPlus, Actions.FovMinus))
        Fov = ClampReal(Fov + vote * kFovStep, kFovMin, kFovMax);
    ApplyMoveKeys(user, period);
}

void CGameControlCameraFree::ApplyMoveKeys(const SCameraUser& user, float period)
{
    const bool isMoving = user.HoldsForCamera(Actions.Forward) || user.HoldsForCamera(Actions.Backward) ||
                          user.HoldsForCamera(Actions.Left) || user.HoldsForCamera(Actions.Right) ||
                          user.HoldsForCamera(Actions.Up) || user.HoldsForCamera(Actions.Down);
    // While a key is held, the speed starts at StartMoveSpeed and grows; letting go of all of them
    // resets it. After UseSmoothMotion, a first frame of 10 ms gives 1 + 0.01 * 50 = 1.5.
    MoveSpeed = isMoving ? std::max(MoveSpeed, StartMoveSpeed) + period * Acceleration : 0;
    const GmVec3 axes = { user.GetAxis(Actions.Left, Actions.Right), user.GetAxis(Actions.Up, Actions.Down),
                          user.GetAxis(Actions.Forward, Actions.Backward) };
    if (!TargetIsEnabled) {
        m_Move = axes;
        return;
    }
    // In an orbit, Forward shortens the radius, and the other keys turn the camera round the
    // target instead of moving it.
    m_RadiusSpeed = -axes.z;
    if (IsRotationLocked) return;
    Yaw -= axes.x * period * RotateSpeed;
    Pitch += axes.y * period * RotateSpeed;
}
