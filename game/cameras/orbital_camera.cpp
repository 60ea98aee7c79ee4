/*
 * Runs a camera that circles a target at a radius, longitude and latitude which the user changes
 * with pointer, wheel and keys. `OnInputEvent` records held inputs and applies the wheel at once.
 * `Update` applies the rest, then settles the target, places the eye on the orbit and, if
 * occlusion is on, pulls it in front of walls. The order matters, because the later steps read the
 * `TargetLocation`, `Radius` and `m_Desc` that the earlier ones leave.
 */
#include "game/cameras/orbital_camera.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_box.h"
#include "core/gm/gm_real.h"
#include "game/cameras/user_input.h"
#include "hms/physics/coll_zone.h"
#include "scene/characters/bodies/mgr_body.h"
#include "scene/scene.h"
#include "scene/vehicles/speed_boat.h"
#include "scene/vehicles/vehicle_car.h"

// clang-format off
MW_CLASS_TABLE(CGameControlCameraOrbital3d) = {
    .ClassId = 0x0306E000,
    .Factory = MwNew<CGameControlCameraOrbital3d>,
    .Members = {
        FIELD(CanCameraMove, SET(SetCanCameraMove)),
        FIELD(UseAutoRadiusFromTargets),
        FIELD(RotateSpeed),
        FIELD(RadiusScale),
        FIELD(OcclusionIsEnable),
        FIELD(UsingBorderToRotate),
        FIELD(MouseBorderMoveSize),
        FIELD(OcclusionTargetRadius),
        FIELD(OcclusionDistFromHit),
        FIELD(Radius),
        FIELD(Latitude),
        FIELD(Longitude),
        FIELD(WheelSensitivity),
        FIELD(FovKeySensitivity),
        FIELD(ZoomKeySensitivity),
        FIELD(DefaultRadius),
        FIELD(RadiusMin),
        FIELD(RadiusMax),
        FIELD(LatitudeMin),
        FIELD(LatitudeMax),
        FIELD(FixedTargetLocation),
        FIELD(UseNonLinearZoom),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldest(archive))},
        {0x001, kReadOnly, RUNS(
            it.ArchiveHeader(archive);
            DoFields(archive, it.MouseBorderMoveSize, it.MinFov, it.MaxFov);
            it.ArchiveOrbit(archive))},
        {0x002, kReadOnly, STORES(it.KeyMoveSpeed)},
        {0x003, kReadOnly, STORES(it.WheelSensitivity)},
        {0x004, kReadOnly, STORES(it.FovKeySensitivity)},
        {0x005, kSaved, RUNS(
            it.ArchiveHeader(archive);
            if (!archive.IsWriting) it.CanCameraPan = it.CanCameraMove;
            DoFields(archive, it.MouseBorderMoveSize);
            it.ArchiveOrbit(archive);
            DoFields(archive, it.KeyMoveSpeed, it.WheelSensitivity, it.FovKeySensitivity))},
        {0x006, kReadOnly, RUNS(it.ZoomKeySensitivity = ReadField<float>(archive) * 100)},
        {0x007, kSaved, STORES(it.DefaultRadius)},
        {0x008, kSaved, STORES(it.UseAutoRadiusFromTargets)},
        {0x009, kSaved, STORES(it.ZoomKeySensitivity)},
    },
};
// clang-format on

void CGameControlCameraOrbital3d::ArchiveHeader(CClassicArchive& archive)
{
    // The order of the fields is the layout in the archive. Chunks 0x000, 0x001 and 0x005 share
    // this part and `ArchiveOrbit`, so a change here affects all three.
    DoFields(archive, RadiusScale, RotateSpeed, OcclusionIsEnable, CanCameraMove, UsingBorderToRotate);
}

void CGameControlCameraOrbital3d::ArchiveOrbit(CClassicArchive& archive)
{
    DoFields(archive, OcclusionTargetRadius, OcclusionDistFromHit, Radius, Latitude, Longitude, RadiusMin, RadiusMax,
             LatitudeMin, LatitudeMax);
}

void CGameControlCameraOrbital3d::ReadOldest(CClassicArchive& archive)
{
    ArchiveHeader(archive);
    // The temporaries take in values that are no longer kept, so that the fields after them are
    // read from the right place.
    DoFields(archive, bool(), bool(), MouseBorderMoveSize, OldReals<5>(), MinFov, MaxFov);
    ArchiveOrbit(archive);
}

void CGameControlCameraOrbital3d::RotateLongitude(float x)
{
    // Both ends of the range are the same direction, so the value wraps: from 0.9, a step of 0.2
    // leads to -0.9.
    Longitude = WrapRealToRange(Longitude + RotateSpeed.x * x, -1, 1);
}

void CGameControlCameraOrbital3d::RotateLatitude(float x)
{
    Latitude = ClampReal(Latitude - RotateSpeed.y * x, LatitudeMin, LatitudeMax);
}

void CGameControlCameraOrbital3d::Zoom(float x)
{
    // With non-linear zoom, `x` is a share of the radius: 0.1 adds 5 at radius 50, but only 1 at
    // radius 10.
    const float radius = Radius + (UseNonLinearZoom ? x * Radius : x);
    // The floor of 0.1 holds even if `RadiusMin` is lower, so zooming cannot put the eye on the
    // target.
    Radius = std::max(ClampReal(radius, RadiusMin, RadiusMax), 0.1f);
}

void CGameControlCameraOrbital3d::ChangeFov(float x) { Fov = ClampReal(Fov + x, MinFov, MaxFov); }

SCameraOrbitalKey CGameControlCameraOrbital3d::GetOrbitKey() const
{
    // Longitude counts in half turns and latitude in quarter turns: 0.5 of each is 90 and 45
    // degrees, passed on in radians.
    return { Radius, Longitude * kPi, Latitude * (kPi / 2), TargetLocation.Transl };
}

void CGameControlCameraOrbital3d::Reset()
{
    m_Desc = {};
    Super::Reset();
}

bool CGameControlCameraOrbital3d::OnInputEvent(const SInputValue& event)
{
    // Each event is recorded first, including those for which this method returns false, because
    // `Update` depends on what is held. Only a wheel turn that zooms returns true.
    m_Held.OnInputEvent(event);
    if (event.Input != Input("_MouseZ") || !CanCameraZoom || !MouseActions.IsWheelEnabled) return false;
    Zoom(WheelSensitivity * GetWheelTurnToUser(event));
    return true;
}

void CGameControlCameraOrbital3d::UpdateTargetLocation()
{
    if (FixedTargetLocation) return;
    // The target also counts as missing when the automatic radius is off, and the base class then
    // finds the location.
    const CSceneMobil* const target = UseAutoRadiusFromTargets ? FindTarget() : nullptr;
    if (!target) return Super::UpdateTargetLocation();
    GmBoxAligned box;
    target->GetBBox(&box);
    const GmIso4& location = target->GetLocation();
    // This replaces the radius in each frame, after `Move` has run, so the user's zoom does not
    // last while the radius follows a target.
    Radius = FrameBox(box.Transform(location));
    // `FrameBox` turns `TargetLocation` the way the camera looks. A camera that followed this rotation in each frame
    // would spin.
    if (UseFollowedOrientation) TargetLocation = { location, TargetLocation.Transl };
}

void CGameControlCameraOrbital3d::Update(u32, float period)
{
    // A long frame counts as 0.1 at most, so that the camera does not leap after a stall.
    period = ClampReal(period, 0, 0.1f);
    m_Held.ForgetReleased();
    const SCameraUser user{ &m_Held };
    // Without a mouse state nothing moves, and `m_Desc` keeps the view of the last update.
    if (!user.Mouse) return;
    if (UsingBorderToRotate && user.Mouse->IsInsideWindow && CanCameraMove) TurnAtBorder(user, period);
    Move(user, period);
    UpdateTargetLocation();
    // `TurnAtBorder` adds to the longitude without wrapping it, so it is brought back into range
    // before the orbit is computed.
    Longitude = WrapRealToRange(Longitude, -1, 1);
    PlaceOnOrbit();
    if (OcclusionIsEnable) AvoidObstacles();
}

void CGameControlCameraOrbital3d::TurnAtBorder(const SCameraUser& user, float period)
{
    // The border is a share of the half viewport: with a size of 0.1 it starts at 0.9, so 0.95
    // votes 1, -0.95 votes -1 and 0.5 votes 0.
    const auto vote = [border = 1 - MouseBorderMoveSize](float x) { return float(int(x > border) - int(x < -border)); };
    const GmVec2 pointer = user.Mouse->PosInViewport;
    Longitude += RotateSpeed.x * vote(pointer.x) * period;
    Latitude = ClampReal(Latitude - RotateSpeed.y * vote(pointer.y) * period, LatitudeMin, LatitudeMax);
}

void CGameControlCameraOrbital3d::Move(const SCameraUser& user, float period)
{
    const GmVec2 way = user.Mouse->Delta;
    const auto getAxis = [&user](const SKeyActions::SPair& keys) { return user.GetAxis(keys.Plus, keys.Minus); };
    if (CanCameraMove) {
        if (user.HoldsForCamera(MouseActions.Rotate)) RotateLongitude(way.x), RotateLatitude(way.y);
        if (const float axis = getAxis(KeyActions.Longitude)) RotateLongitude(axis * RotateSpeed.x * 0.1f);
        if (const float axis = getAxis(KeyActions.Latitude)) RotateLatitude(-axis * RotateSpeed.y * 0.1f);
        if (user.HoldsForCamera(MouseActions.Fov)) ChangeFov(way.y * -50);
        if (const float axis = getAxis(KeyActions.Fov)) ChangeFov(axis * FovKeySensitivity);
        if (CanUseRelativeTargetLocation)
            MoveRelativeTarget(
                GmVec3{ getAxis(KeyActions.TargetX), getAxis(KeyActions.TargetY), getAxis(KeyActions.TargetZ) } *
                (period * KeyMoveSpeed));
        // Panning depends on `CanCameraPan` and not on `CanUseRelativeTargetLocation`. It takes no
        // time factor, as the pointer's way already belongs to one frame. Vertical travel moves
        // the target along z.
        if (CanCameraPan && user.HoldsForCamera(MouseActions.Pan)) MoveRelativeTarget({ way.x * 10, 0, way.y * 10 });
    }
    if (CanCameraZoom) {
        if (user.HoldsForCamera(MouseActions.Zoom)) Zoom(way.y * 100);
        if (const float axis = getAxis(KeyActions.Zoom)) Zoom(axis * ZoomKeySensitivity);
    }
}

void CGameControlCameraOrbital3d::PlaceOnOrbit()
{
    SCameraOrbitalKey key = GetOrbitKey();
    const GmVec3 ahead = (UseFollowedOrientation ? TargetLocation : ForcedLocation).GetAxisZ();
    // The longitude counts from the heading of the chosen frame. If its z axis points along +x,
    // `atan2(1, 0)` adds 90 degrees. Pitch and roll of the frame are not taken over.
    key.Yaw += std::atan2(ahead.x, ahead.z);
    const GmVec3 toEye = key.GetLocation().Transl - key.Target;
    // The scale changes only the distance, not the direction. With a scale of 2, 1, 1, an offset
    // of 3, 0, 4 becomes 6, 0, 4, so the distance grows from 5 to about 7.2. The location is then
    // computed again with it.
    key.Distance = Length({ toEye.x * RadiusScale.x, toEye.y * RadiusScale.y, toEye.z * RadiusScale.z });
    m_Desc.Location = key.GetLocation();
    // The shift comes after the orbit, so it moves the eye without turning the view.
    m_Desc.Location.Transl += RelativeTargetLocation.Transl;
}

// Returns the collision item of the target itself, which must not count as an obstacle.
static const SHmsCollItem* FindCollItem(const CSceneMobil* mobil)
{
    if (!mobil) return nullptr;
    // Vehicles hold their collision item themselves. For other mobils, the bodies of the scene are
    // searched for the one whose `Toy` is this mobil. A null result means that no item is left out
    // of the search for walls.
    if (const auto* const car = NodAs<CSceneVehicleCar>(mobil)) {
        const CSceneVehicleCarPhy* const body = car->GetCarPhy();
        return body ? body->CollItem : nullptr;
    }
    if (const auto* const boat = NodAs<CSceneVehicleSpeedBoat>(mobil)) return boat->CollItem;
    if (const auto* const bodies = mobil->Scene->GetManager<CSceneMgrBody>())
        for (const auto& body : bodies->GetBodies())
            if (body->Toy.Get() == mobil) return body->CollItem;
    return nullptr;
}

void CGameControlCameraOrbital3d::AvoidObstacles()
{
    // The centre needs the same shift that `PlaceOnOrbit` gave the eye. Otherwise the balls would
    // not travel along the line of sight.
    const GmVec3 centre = TargetLocation.Transl + RelativeTargetLocation.Transl;
    GmVec3& eye = m_Desc.Location.Transl;
    const SHmsCollFilter filter = { .Owner = FindCollItem(FindTarget()) };
    // Moves a ball from the target towards the camera, until it hits a wall. The ball passes through walls that it
    // touches from the start, so a second, smaller ball looks for walls near the target.
    constexpr float kSmallRadius = 0.2f;
    // Both balls start at the centre, but the second is sent only along the way that the first
    // found free. `std::min` keeps it from being larger than the first: with a target radius of
    // 0.1, both have 0.1.
    const GmVec3 way = GetFreeWay(filter, OcclusionTargetRadius, centre, eye - centre);
    eye = centre + GetFreeWay(filter, std::min(OcclusionTargetRadius, kSmallRadius), centre, way);
}
