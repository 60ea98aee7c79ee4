#pragma once

#include "game/cameras/control_camera.h"

// Looks through the eyes of a character.
class CGameControlCameraFirstPerson : public CGameControlCamera {
    MW_CLASS(CGameControlCameraFirstPerson, CGameControlCamera)

    CGameControlCameraFirstPerson() { IsFirstPerson = IsFirstPersonView = IsFollowing = true; }
    void Update(u32 timeMs, float period) override;
    static constexpr GmVec3 kSeat{ 0, 1, 0 }; // of a car, whose own place is on the road
};

// Looks over its head from behind, as far as walls allow.
class CGameControlCameraThirdPerson : public CGameControlCamera {
    MW_CLASS(CGameControlCameraThirdPerson, CGameControlCamera)

    CGameControlCameraThirdPerson() { IsFollowing = true; }
    void GetDesc(SCameraDesc* desc) const override;
};

// Follows whoever is played. A character turns with his head, and walks where walls are: the camera that is made for
// him shows him.
template <class T> class CCameraBehind : public T {
public:
    void GetDesc(SCameraDesc* desc) const override
    {
        T::GetDesc(desc);
        m_OfCharacter->GameScene = this->GameScene;
        m_OfCharacter->FollowedGameMobilId = this->FollowedGameMobilId;
        m_OfCharacter->GetDesc(desc); // which leaves others alone
    }

private:
    const CMwNodRef<CGameControlCameraThirdPerson> m_OfCharacter = new CGameControlCameraThirdPerson;
};
