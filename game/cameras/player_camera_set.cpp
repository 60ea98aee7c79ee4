/*
 * Keeps the cameras of one set on the same followed object, switches between them, and lets
 * another camera replace the view under water. Most work passes to `CamsMaster`, while
 * `AlternateCam` is updated and activated here. In each frame, `Update` comes first, then the view
 * is taken from the master, and `GetCameraState` decides whether to replace it.
 */
#include "game/cameras/player_camera_set.h"

#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "scene/scene3d.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlayerCameraSet) = {
    .ClassId = 0x0308B000,
    .Factory = MwNew<CGamePlayerCameraSet>,
    .Members = {
        VALUE(CGameControlCameraMaster*, CamsMaster, .Access = kRead, GET(GetCamsMaster)),
        FIELD(SwitchDuration),
    },
};

void CGamePlayerCameraSet::SetFollowedMobilId(u32 id)
{
    m_FollowedMobilId = id;
    for (const CMwNodRef<CGameControlCamera>& cam : CamsMaster->ManagedCams)
        if (cam) cam->SetFollowedMobilId(id);
    // Sets just the field, without the virtual method, so a target that `AlternateCam` looks at
    // stays as it is.
    if (AlternateCam) AlternateCam->FollowedGameMobilId = id;
}

void CGamePlayerCameraSet::SwitchTo(u32 index, u32 durationMs)
{
    const u32 current = GetCurrentCamIndex();
    if (GetCamCount() == 0 || (index == current && index != kNoCam)) return;
    // With three cameras, an index of 99 becomes 2. `kNoCam` stands for the current camera and
    // remains `kNoCam` if there is none.
    index = index == kNoCam ? current : std::min(index, GetCamCount() - 1);
    if (index == kNoCam)
        CamsMaster->Deactivate();
    else
        CamsMaster->SwitchToCamera(index, durationMs == kDefaultDuration ? SwitchDuration : durationMs);
}

void CGamePlayerCameraSet::ResetAll()
{
    CamsMaster->ResetAllCams();
    if (AlternateCam) AlternateCam->Reset();
}

SGameCameraState CGamePlayerCameraSet::UpdateAndGetView(CGameControlCamera& cam, u32 mobilIdToFollow, u32 timeMs,
                                                        float period)
{
    SetFollowedMobilId(mobilIdToFollow);
    cam.SetIsActive(true);
    cam.Update(timeMs, period);
    cam.SkipsNextUpdate = true;
    SGameCameraState state;
    cam.GetCameraState(&state);
    return state;
}

void CGamePlayerCameraSet::Update(u32 timeMs, float period)
{
    CamsMaster->Tick(timeMs, period);
    if (AlternateCam && AlternateCam->GetIsActive()) AlternateCam->Update(timeMs, period);
}

// `AlternateCam` must be set. It learns the height of the surface even if the position is not in
// the water; without a zone it learns nothing.
bool CGamePlayerCameraSet::IsInWater(const GmVec3& position, float radius)
{
    const CHmsCollZone* const zone = GameScene ? GameScene->GetMgrCollision() : nullptr;
    if (!zone) return false;
    float top = 0;
    const bool isInWater = zone->IsInWater(position, radius, &top);
    AlternateCam->SetWaterTop(top);
    return isInWater;
}

void CGamePlayerCameraSet::GetCameraState(SGameCameraState* state)
{
    if (!AlternateCam) return;
    // Once `AlternateCam` is active, a view farther above the water still counts as in the water. Otherwise the cameras
    // would take turns at the surface.
    const float radius = AlternateCam->GetIsActive() ? 2 : 0.5f;
    // Tests the position of the view in `state`, so this must happen before `AlternateCam`
    // overwrites it. With the surface at 10, it takes over below about 10.5 and gives back above
    // about 12.
    AlternateCam->SetIsActive(state->UseAlternateCam && IsInWater(state->Desc.Location.Transl, radius));
    if (AlternateCam->GetIsActive()) AlternateCam->GetCameraState(state);
}
