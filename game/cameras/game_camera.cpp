/*
 * Keeps the latest camera state, passes it on to a scene camera and packs parts of it into the
 * view that the scene's visuals are updated for.
 */
#include "game/cameras/game_camera.h"

#include "game/scene/environment_manager.h"
#include "scene/pocs/camera.h"

MW_CLASS_TABLE(CGameCamera) = {
    .ClassId = 0x03023000,
    .Factory = MwNew<CGameCamera>,
    .Members = { NODE(SceneCamera, CSceneCamera) },
};

CGameCamera::CGameCamera() : SceneCamera(new CSceneCamera) {}

void CGameCamera::SetCameraState(const SGameCameraState& state)
{
    m_State = state;
    SCameraLens& lens = m_State.Desc.Lens;
    // A negative distance stands for unset. The default goes into `m_State`, so `GetCameraState`
    // returns it too.
    if (lens.NearZ < 0) lens.NearZ = 0.2f;
    if (lens.FarZ < 0) lens.FarZ = 50000;
    if (SceneCamera) SceneCamera->SetFromCameraDesc(ToSceneDesc(m_State.Desc), state.Velocity, false);
}

SScreenView MakeScreenView(const SGameCameraState& state, const CSceneCamera* camera)
{
    return { state.FirstPersonPlayerIndex, state.FollowedMobilId, camera, state.FirstPersonMobilId };
}
