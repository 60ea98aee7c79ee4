/*
 * Turns a camera towards a target and can let its position lag behind the object it follows. An
 * update first takes the position from the followed object, then smooths it, then fetches the
 * location of the target, and finally turns the camera. `m_Desc.Location` carries the result from
 * step to step. `TargetLocation` outlives the frame, so the camera can still look at the last
 * known place.
 */
#include "game/cameras/target_camera.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_box.h"
#include "scene/objects/mobil.h"

// clang-format off
MW_CLASS_TABLE(CGameControlCameraTarget) = {
    .ClassId = 0x03072000,
    .Factory = MwNew<CGameControlCameraTarget>,
    .Members = {
        FIELD(TargetGameMobilId),
        FIELD(CanUseRelativeTargetLocation),
        FIELD(RelativeTargetLocation),
        FIELD(IsUpLinked),
        FIELD(Interpolate),
        FIELD(LookAtFactor),
        VALUE(GmVec3, Translation, GET(GetPosition), SET(SetPositionMember)),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.RelativeTargetLocation.Transl, it.IsUpLinked, it.Interpolate, it.LookAtFactor)},
        {0x001, kSaved, STORES(it.RelativeTargetLocation, it.IsUpLinked, it.Interpolate, it.LookAtFactor)},
        {0x002, kSaved, STORES(it.CanUseRelativeTargetLocation)},
    },
};
// clang-format on

constexpr GmVec3 kUpward = { 0, 1, 0 };

void CGameControlCameraTarget::SetFollowedMobilId(u32 id)
{
    Super::SetFollowedMobilId(id);
    SetTargetGameMobilId(id);
}

void CGameControlCameraTarget::SetIsActive(bool isActive)
{
    // Must be read before the base class changes it. Activating an active camera does not restart
    // its smoothing.
    const bool starts = isActive && !GetIsActive();
    Super::SetIsActive(isActive);
    if (starts && Interpolate) RestartSmoothing(m_Desc.Location);
}

void CGameControlCameraTarget::Reset()
{
    if (Interpolate) RestartSmoothing({});
}

void CGameControlCameraTarget::RestartSmoothing(const GmIso4& from)
{
    m_Smoothing = { .IsRunning = true, .IsFirstFrame = true, .Location = from };
}

void CGameControlCameraTarget::Update(u32 timeMs, float)
{
    FollowMobil();
    if (Interpolate && m_Smoothing.IsRunning) SmoothPosition(timeMs);
    // Comes after smoothing, because the direction to the target has to start from the smoothed
    // position.
    UpdateTargetLocation();
    LookAtTarget();
}

// Moves the position towards the one wanted in the frame before, plus the way that one has gone
// since, taken along the view axis. The speed is limited: with a `MaxSpeed` of 30 and frames of 20
// ms, a gap of 100 shrinks by 0.6.
void CGameControlCameraTarget::SmoothPosition(u32 timeMs)
{
    const GmIso4 wanted = m_Desc.Location;
    GmVec3& position = m_Smoothing.Location.Transl;
    if (m_Smoothing.IsFirstFrame)
        m_Smoothing.IsFirstFrame = false;
    else if (timeMs > m_Smoothing.LastTime) {
        const float way = Length(wanted.Transl - m_Smoothing.LastUnsmoothedPosition);
        GmVec3 step = m_Smoothing.LastUnsmoothedPosition - position + wanted.GetAxisZ() * way;
        // Above zero, because time has moved on in this branch. The divisions below rely on it.
        const float seconds = float(timeMs - m_Smoothing.LastTime) * 0.001f;
        if (const float speed = Length(step) / seconds; speed > MaxSpeed) step *= MaxSpeed / speed;
        Speed = step / seconds;
        position += step;
    }
    m_Smoothing.LastTime = timeMs;
    m_Smoothing.LastUnsmoothedPosition = wanted.Transl;
    m_Desc.Location = m_Smoothing.Location;
    // Once close enough, smoothing stops until it is restarted, and the next update jumps the rest
    // of the way.
    if (Length(wanted.Transl - position) <= 0.5f) m_Smoothing.IsRunning = false;
}

// A mobil found by its id wins over `TargetMobil`, even if it is not in a scene; then the result
// is null.
CSceneMobil* CGameControlCameraTarget::FindTarget() const
{
    CSceneMobil* const byId = FindSceneMobil(TargetGameMobilId);
    CSceneMobil* const target = byId ? byId : TargetMobil.Get();
    return target && target->Scene ? target : nullptr;
}

void CGameControlCameraTarget::UpdateTargetLocation()
{
    if (const CSceneMobil* const target = FindTarget()) TargetLocation = target->GetLocation();
}

void CGameControlCameraTarget::LookAtTarget()
{
    if (!FindSceneMobil(TargetGameMobilId) && !TargetMobil) return;
    // A target in the scene has just set `TargetLocation` anew. Without such a target, `TargetLocation` may still
    // contain `RelativeTargetLocation`, which must not be added twice.
    if (CanUseRelativeTargetLocation && FindTarget()) TargetLocation.MultRight(RelativeTargetLocation);
    GmVec3 dir = TargetLocation.Transl - GetPosition();
    // If the camera is at the target, there is no direction, and it keeps its former one.
    if (Length(dir) <= 1e-5f || !dir.Normalize()) return;
    const GmVec3 up = IsUpLinked ? TargetLocation.GetAxisY() : kUpward;
    // An up vector parallel to the direction cannot define a roll, so only the direction is used.
    if (Length(Cross(up, dir)) < 1e-5f)
        m_Desc.Location.SetFromDir(dir);
    else
        m_Desc.Location.SetFromDirUp(dir, up);
}

// Returns the distance at which a sphere around the box fits the field of view, and aims
// `TargetLocation` from the present position at the center. `Fov` is the full angle in degrees, so
// kPi / 360 gives half of it in radians. At 90 degrees, the distance equals the half diagonal.
float CGameControlCameraTarget::FrameBox(const GmBoxAligned& box)
{
    GmVec3 toEye = GetPosition() - box.Center;
    toEye.Normalize();
    // The half turn makes the yaw point from the eye to the box. For an eye on the negative z
    // side, atan2 gives kPi and the sum is a full turn, which looks along positive z.
    const float pitch = std::atan2(toEye.y, std::hypot(toEye.x, toEye.z)), yaw = std::atan2(toEye.x, toEye.z) + kPi;
    TargetLocation = { GmMat3().SetFromQuat(GmQuat().SetFromEuler(yaw, pitch, 0)), box.Center };
    return Length(box.HalfDiag) / std::tan(Fov * (kPi / 360));
}
