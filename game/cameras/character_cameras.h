#pragma once

#include "game/cameras/control_camera.h"

// Looks through the eyes of a character.
class CGameControlCameraFirstPerson : public CGameControlCamera {
    MW_CLASS(CGameControlCameraFirstPerson, CGameControlCamera)

    CGameControlCameraFirstPerson() { IsFirstPerson = IsFirstPersonView = IsFollowing = true; }
    void Update(u32 timeMs, float period) override;
    static constexpr GmVec3 kSeat{ 0, 1, 0 }; // 1 m above the place of a car, which is on the road
};

// Looks over a character's head from behind, from as far away as walls allow.
class CGameControlCameraThirdPerson : public CGameControlCamera {
    MW_CLASS(CGameControlCameraThirdPerson, CGameControlCamera)

    CGameControlCameraThirdPerson() { IsFollowing = true; }
    void GetDesc(SCameraDesc* desc) const override;
};

// Follows what the player controls. `T` follows vehicles. A character turns with the head and walks near walls, so a
// camera that is made for characters shows it.
template <class T> class CCameraBehind : public T {
public:
    void GetDesc(SCameraDesc* desc) const override
    {
        T::GetDesc(desc);
        m_OfCharacter->GameScene = this->GameScene;
        m_OfCharacter->FollowedGameMobilId = this->FollowedGameMobilId;
        m_OfCharacter->GetDesc(desc); // does nothing unless a character is followed
    }

private:
    const CMwNodRef<CGameControlCameraThirdPerson> m_OfCharacter = new CGameControlCameraThirdPerson;
};
