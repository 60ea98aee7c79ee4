#pragma once

#include "game/cameras/control_camera.h"

// Brings what a controller shows to a camera of the scene.
class CGameCamera : public CMwNod {
    MW_CLASS(CGameCamera, CMwNod)

    CGameCamera();

    void SetCameraState(const SGameCameraState& state);
    const SGameCameraState& GetCameraState() const { return m_State; }

    CMwNodRef<CSceneCamera> SceneCamera;

private:
    SGameCameraState m_State;
};
