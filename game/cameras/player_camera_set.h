#pragma once

#include "game/cameras/camera_master.h"

// How the cameras of a set are called.
inline const CMwId kCameraFree("CameraFree"), kCameraFirstPerson("CameraFirstPerson"),
    kCameraThirdPerson("CameraThirdPerson"), kCameraSpectator("CameraSpectator"),
    kCameraThirdPersonTop("CameraThirdPersonTop");

// The cameras of one who plays or watches. They all follow the same object; another one takes over under water.
class CGamePlayerCameraSet : public CMwNod {
    MW_CLASS(CGamePlayerCameraSet, CMwNod)

    static constexpr u32 kDefaultDuration = 0xFFFFFFFF;

    ~CGamePlayerCameraSet() override { Shutdown(); }
    void Shutdown() { CamsMaster->Shutdown(); }

    void SetFollowedMobilId(u32 id);
    u32 GetFollowedMobilId() const { return m_FollowedMobilId; }
    void SwitchTo(u32 index, u32 durationMs = kDefaultDuration); // beyond the last one: to that; kNoCam: anew
    void ResetAll();

    // Moves one of the cameras on, current or not, to see a player through it. This frame's Update passes it over.
    SGameCameraState ShowPlayer(CGameControlCamera& cam, u32 mobilId, u32 timeMs, float period);
    void Update(u32 timeMs, float period);
    void GetCameraState(SGameCameraState* state); // as the master has filled it, unless the other camera takes over
    bool OnInputEvent(const SInputValue& event) { return CamsMaster->OnInputEvent(event); }

    u32 GetCamCount() const { return u32(CamsMaster->ManagedCams.size()); }
    CGameControlCamera* GetCam(u32 index) const { return CamsMaster->GetCam(index); }
    u32 GetCurrentCamIndex() const { return CamsMaster->GetCurrentCamIndex(); }
    CGameControlCamera* GetCurrentCam() const { return CamsMaster->GetCurrentCam(); }
    u32 IndexOfCamById(CMwId id) const { return CamsMaster->IndexOfCamById(id); }
    CGameControlCamera* FindCamById(CMwId id) const { return CamsMaster->FindCamById(id); }
    void RestartGlobalEffects() { CamsMaster->RestartGlobalEffects(); }

    const CMwNodRef<CGameControlCameraMaster> CamsMaster = new CGameControlCameraMaster;
    CMwNodRef<CGameControlCamera> AlternateCam;
    CMwNodRef<CGameScene> GameScene; // with the water
    CFastBuffer<u32> CamTypes;       // by which the game's keys choose: one for each camera
    u32 SwitchDuration = 0;          // in ms

private:
    CGameControlCameraMaster* GetCamsMaster() const { return CamsMaster.Get(); }
    bool IsInWater(const GmVec3& position, float radius);

    u32 m_FollowedMobilId = kNoMobil;
};
