#pragma once

#include "game/cameras/control_camera.h"

// Looks through the eyes of a character, or out of a vehicle, from `RelativeFollowedPos`.
class CGameControlCameraFirstPerson : public CGameControlCamera {
    MW_CLASS(CGameControlCameraFirstPerson, CGameControlCamera)

    CGameControlCameraFirstPerson() { IsFirstPerson = IsFirstPersonView = IsFollowing = true; }
    void Update(u32 timeMs, float period) override;
    static constexpr GmVec3 kSeat{ 0, 1, 0 }; // 1 m above the position of the car, which is at the height of the road
};

// Shows a character from behind, and looks where the character looks. Comes closer if a wall is in the way.
class CGameControlCameraThirdPerson : public CGameControlCamera {
    MW_CLASS(CGameControlCameraThirdPerson, CGameControlCamera)

    CGameControlCameraThirdPerson() { IsFollowing = true; }
    void GetDesc(SCameraDesc* desc) const override;
};
