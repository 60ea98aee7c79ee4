#pragma once

#include "game/cameras/control_camera.h"

// Looks through the eyes of a character.
class CGameControlCameraFirstPerson : public CGameControlCamera {
    MW_CLASS(CGameControlCameraFirstPerson, CGameControlCamera)

    CGameControlCameraFirstPerson() { IsFirstPerson = IsFirstPersonView = IsFollowing = true; }
    void Update(u32 timeMs, float period) override;
};

// Looks over its head from behind, as far as walls allow.
class CGameControlCameraThirdPerson : public CGameControlCamera {
    MW_CLASS(CGameControlCameraThirdPerson, CGameControlCamera)

    CGameControlCameraThirdPerson() { IsFollowing = true; }
    void GetDesc(SCameraDesc* desc) const override;
};
