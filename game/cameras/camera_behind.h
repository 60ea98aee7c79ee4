#pragma once

#include "game/cameras/character_cameras.h"
#include "plug/vehicle/vehicle_camera_race3_model.h"

// Follows a car from behind, as the first camera model of the car's tuning says. Characters are followed by
// CGameControlCameraThirdPerson, and other objects from a fixed place behind them.
class CCameraBehind : public CGameControlCamera {
public:
    explicit CCameraBehind(float scale = 1); // with a scale of 2, the camera is twice as far away and as high

    void Update(u32 timeMs, float period) override;
    void GetDesc(SCameraDesc* desc) const override;
    void Reset() override { m_IsNew = true; }
    void SetFollowedMobilId(u32 id) override;

private:
    const CPlugVehicleCameraRace3Model& GetModel(const CSceneMobil& car) const;

    const float m_Scale;
    const CMwNodRef<CPlugVehicleCameraRace3Model> m_DefaultModel = new CPlugVehicleCameraRace3Model;
    const CMwNodRef<CGameControlCameraThirdPerson> m_CharacterCamera = new CGameControlCameraThirdPerson;

    bool m_IsNew = true;    // the next Update puts the camera to its place at once
    u8 m_TeleportCount = 0; // the car's TeleportCount in the last frame
    GmQuat m_View;          // the direction of the camera before it is tilted towards the car
    float m_Distance = 0;
    float m_AirTime = 0; // for how many seconds no wheel has touched anything
};
