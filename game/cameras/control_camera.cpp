/*
 * Keeps the view of a camera in `m_Desc` and hands it out with the settings applied. `FollowMobil`
 * writes the place of the followed mobil into `m_Desc`, and `GetDesc` works on a copy, so a forced
 * location is not added again in the next frame. `GetCameraDesc` and `GetCameraState` go through
 * the virtual `GetDesc`, so they also show the view of a derived camera. The chunk table reads old
 * layouts with shared helpers, but saves only 0x00A and 0x00C.
 */
#include "game/cameras/control_camera.h"

#include "core/chunk_rows.h"
#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "hms/view/camera.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CGameControlCamera) = {
    .ClassId = 0x0306B000,
    .Factory = MwNew<CGameControlCamera>,
    .Members = {
        ACTION(Reset),
        FIELD(IsActive, SET(SetIsActive)),
        FIELD(IsFirstPerson),
        FIELD(UseOnlyFollowedMobilPosition),
        FIELD(IsFollowing),
        FIELD(RelativeFollowedPos),
        FIELD(FollowedGameMobilId),
        FIELD(PlaneDist),
        FIELD(MinDist),
        FIELD(MaxDist),
        FIELD(Fov),
        FIELD(DefaultFov),
        FIELD(MinFov),
        FIELD(MaxFov),
        FIELD(NearZ),
        FIELD(DefaultNearZ),
        FIELD(MinNearZ),
        FIELD(MaxNearZ),
        FIELD(FarZ),
        FIELD(DefaultFarZ),
        FIELD(MinFarZ),
        FIELD(MaxFarZ),
        FIELD(Speed),
        FIELD(MaxSpeed),
        FIELD(UseFollowedOrientation),
        FIELD(UseForcedLocation),
        FIELD(ForcedLocation),
        FIELD(UseForcedUp),
        FIELD(ForcedUp),
        NODE(GameScene, CGameScene),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldSettings(archive))},
        {0x001, kReadOnly, RUNS(it.ReadOldSettings(archive), DoFields(archive, it.UseForcedLocation, it.ForcedLocation))},
        {0x002, kReadOnly, STORES(it.UseOnlyFollowedMobilPosition)},
        {0x003, kReadOnly, STORES(it.Id)},
        {0x004, kReadOnly, RUNS(it.ReadName(archive, true))},
        {0x005, kReadOnly, STORES(it.MinFov, it.MaxFov)},
        {0x006, kReadOnly, STORES(it.UseForcedUp, it.ForcedUp)},
        {0x007, kReadOnly, RUNS(if (ReadField<bool>(archive))
            DoFields(archive, it.DefaultNearZ, it.DefaultFarZ, it.MinNearZ, it.MinFarZ, it.MaxNearZ, it.MaxFarZ))},
        {0x008, kReadOnly, STORES(it.UseFollowedOrientation)},
        {0x009, kReadOnly, RUNS(
            it.ReadOldSettings(archive);
            DoFields(archive, it.UseForcedLocation, it.ForcedLocation, it.UseOnlyFollowedMobilPosition, it.Id);
            it.ReadName(archive, false);
            DoFields(archive, it.MinFov, it.MaxFov, it.UseForcedUp, it.ForcedUp);
            it.ArchivePlanes(archive);
            DoFields(archive, it.UseFollowedOrientation))},
        {0x00A, kSaved, STORES(it.Id)},
        {0x00B, kReadOnly, RUNS(it.ArchiveSettings(archive, false))},
        {0x00C, kSaved, RUNS(it.ArchiveSettings(archive, true))},
    },
};
// clang-format on

void CGameControlCamera::ReadOldSettings(CClassicArchive& archive)
{
    // The order is that of the file. The nameless `bool()` takes up a flag between `IsFirstPerson`
    // and `IsFollowing`, so that the values after it land in their fields.
    DoFields(archive, RelativeFollowedPos, IsFirstPerson, bool(), IsFollowing, MaxSpeed, PlaneDist, MinDist, MaxDist,
             Fov, DefaultFov);
}

// Near planes come first, then far planes. Chunk 0x007 holds the same six values in another order,
// so it can't use this.
void CGameControlCamera::ArchivePlanes(CClassicArchive& archive)
{
    DoFields(archive, DefaultNearZ, MinNearZ, MaxNearZ, DefaultFarZ, MinFarZ, MaxFarZ);
}

void CGameControlCamera::ArchiveSettings(CClassicArchive& archive, bool hasSpectatorFlag)
{
    bool unused = false;
    // Both branches are variables, so a read goes straight into the chosen one. Chunk 0x00B has
    // the flag too, but its value ends up in `unused`.
    DoFields(archive, RelativeFollowedPos, IsFirstPerson, hasSpectatorFlag ? IsSpectatorCam : unused, IsFollowing,
             MaxSpeed, PlaneDist, MinDist, MaxDist, Fov, DefaultFov, UseForcedLocation, ForcedLocation,
             UseOnlyFollowedMobilPosition, MinFov, MaxFov, UseForcedUp, ForcedUp);
    ArchivePlanes(archive);
    DoFields(archive, UseFollowedOrientation);
}

// Chunk 0x009 reads `Id` just before the name, and passes false so that an empty name doesn't wipe
// it. In chunk 0x004 the name stands alone, and an empty one means no id.
void CGameControlCamera::ReadName(CClassicArchive& archive, bool emptyClearsId)
{
    const CFastString name = ToUtf8(ReadField<CFastStringInt>(archive));
    if (!name.empty())
        Id.SetName(name);
    else if (emptyClearsId)
        Id = {};
}

void CGameControlCamera::SetIsActive(bool isActive)
{
    // Activating an active camera must not reset it.
    if (isActive == IsActive) return;
    IsActive = isActive;
    if (isActive) Reset();
}

CSceneMobil* CGameControlCamera::FindSceneMobil(u32 id) const
{
    return GameScene ? GameScene->FindSceneMobil(id) : nullptr;
}

GmVec3 CGameControlCamera::GetFreeWay(const SHmsCollFilter& filter, float radius, const GmVec3& from,
                                      const GmVec3& way) const
{
    const CHmsCollZone* const zone = GameScene ? GameScene->GetMgrCollision() : nullptr;
    if (!zone) return way;
    GmSurfSphere ball;
    ball.Radius = radius;
    // `Time` is the part of the way before the hit: with a way of 3.5 m and a `Time` of 0.2, the
    // ball gets 0.7 m far.
    const SHmsCollHit hit = zone->FindFirstSurfaceContact(filter, { { &ball, { {}, from } }, way });
    return hit ? way * hit.Time : way;
}

bool CGameControlCamera::FollowMobil()
{
    const CSceneMobil* const mobil = IsFollowing ? FindSceneMobil(FollowedGameMobilId) : nullptr;
    // `m_Desc` keeps its last location here, so the view stands still when the mobil is gone.
    if (!mobil || !mobil->Scene) return false;
    m_Desc.Location = mobil->GetEyeLocation();
    // The rotation has to go before the offset is added, so that `RelativeFollowedPos` counts
    // along the axes of the map.
    if (UseOnlyFollowedMobilPosition) m_Desc.Location = { {}, m_Desc.Location.Transl };
    m_Desc.Location.MultRight({ {}, RelativeFollowedPos });
    return true;
}

void CGameControlCamera::ApplySettings(SCameraDesc* desc) const
{
    GmIso4& location = desc->Location;
    if (UseForcedLocation) {
        // Saved before `ForcedLocation` overwrites it, because a camera that follows adds the two
        // positions.
        const GmVec3 followed = IsFollowing ? location.Transl : GmVec3();
        location = ForcedLocation;
        location.Transl += followed;
    } else if (UseForcedUp) {
        // `ForcedUp` is given in the axes of the view, so (0, 1, 0) yields the up vector that the
        // view has already and changes nothing.
        const GmVec3 up = GmVec3(ForcedUp).MultMat3(location);
        location.SetFromUpDir(up, location.GetAxisZ());
    }
    desc->Lens.Fov = Fov;
    desc->Lens.NearZ = NearZ;
    desc->Lens.FarZ = FarZ;
}

void CGameControlCamera::GetDesc(SCameraDesc* desc) const
{
    *desc = m_Desc;
    ApplySettings(desc);
}

void CGameControlCamera::GetCameraDesc(SHmsCameraDesc* desc)
{
    SCameraDesc own;
    GetDesc(&own);
    *desc = ToSceneDesc(own);
}

void CGameControlCamera::GetCameraState(SGameCameraState* state) const
{
    GetDesc(&state->Desc);
    if (IsFirstPerson) state->Desc.Lens.StereoScreenDist = 0.5f;
    state->Velocity = GetSpeed();
    // Only a first-person camera names a mobil and a player here; `FollowedMobilId` below is
    // filled in for other cameras too.
    state->FirstPersonMobilId = IsFirstPerson ? FollowedGameMobilId : kNoMobil;
    state->FirstPersonPlayerIndex = IsFirstPerson ? FollowedPlayerIndex : kNoPlayerIndex;
    state->FollowedMobilId = FollowedGameMobilId;
    state->IsFirstPersonView = IsFirstPersonView;
    state->UseAlternateCam = UseAlternateCam;
    state->ControllerId = Id;
}

SHmsCameraDesc ToSceneDesc(const SCameraDesc& desc)
{
    // The members are filled by position, so floats in the wrong order would swap places without
    // an error.
    const SCameraLens& lens = desc.Lens;
    return { desc.Location, lens.Fov, lens.DofFocusZ, lens.DofLensSize, lens.StereoScreenDist, lens.NearZ, lens.FarZ };
}
