#pragma once

#include "game/cameras/control_camera.h"

struct SScreenView; // declared in game/scene/environment_manager.h

// Passes the view of a controller on to a camera of the scene.
class CGameCamera : public CMwNod {
    MW_CLASS(CGameCamera, CMwNod)

    CGameCamera();

    void SetCameraState(const SGameCameraState& state);
    const SGameCameraState& GetCameraState() const { return m_State; }

    CMwNodRef<CSceneCamera> SceneCamera;

private:
    SGameCameraState m_State;
};

// Returns what CGameScene::UpdateVisuals has to know about `state`: which mobil the camera follows, and through whose
// eyes it looks. The result holds for `camera`, or for all cameras if `camera` is null.
SScreenView MakeScreenView(const SGameCameraState& state, const CSceneCamera* camera = nullptr);
