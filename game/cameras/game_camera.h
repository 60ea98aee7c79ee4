#pragma once

#include "game/cameras/control_camera.h"

struct SGameSceneEntry; // game/scene/environment_manager.h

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

// What a game scene is told of a screen that shows this.
SGameSceneEntry GetSceneEntry(const SGameCameraState& state, const CSceneCamera* camera = nullptr);
