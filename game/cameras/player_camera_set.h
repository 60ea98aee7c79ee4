#pragma once

#include "game/cameras/camera_master.h"

// Names that cameras in a set can have.
inline const CMwId kCameraFree("CameraFree"), kCameraFirstPerson("CameraFirstPerson"),
    kCameraThirdPerson("CameraThirdPerson"), kCameraSpectator("CameraSpectator"),
    kCameraThirdPersonTop("CameraThirdPersonTop");

// The cameras of a player or spectator. All cameras that follow an object follow the same one. `AlternateCam` can take
// over under water.
class CGamePlayerCameraSet : public CMwNod {
    MW_CLASS(CGamePlayerCameraSet, CMwNod)

    static constexpr u32 kDefaultDuration = 0xFFFFFFFF;

    ~CGamePlayerCameraSet() override { Shutdown(); }
    void Shutdown() { CamsMaster->Shutdown(); }

    void SetFollowedMobilId(u32 id);
    u32 GetFollowedMobilId() const { return m_FollowedMobilId; }
    // Switches to a camera: to the last one if `index` is too large, and to the current one anew if it is `kNoCam`.
    void SwitchTo(u32 index, u32 durationMs = kDefaultDuration);
    void ResetAll();

    // Sets the object to follow, updates `cam`, and returns its view. `cam` need not be the current camera. The next
    // `Update` skips it, because it is up to date.
    SGameCameraState UpdateAndGetView(CGameControlCamera& cam, u32 mobilIdToFollow, u32 timeMs, float period);
    void Update(u32 timeMs, float period);
    // `state` must hold the view that is to be shown. If `AlternateCam` takes over, its view replaces the one in
    // `state`.
    void GetCameraState(SGameCameraState* state);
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
    CMwNodRef<CGameScene> GameScene; // the scene with the water in which `AlternateCam` can take over
    CFastBuffer<u32> CamTypes;       // the type of each camera, by which the game's keys choose it
    u32 SwitchDuration = 0;          // in ms

private:
    CGameControlCameraMaster* GetCamsMaster() const { return CamsMaster.Get(); }
    bool IsInWater(const GmVec3& position, float radius);

    u32 m_FollowedMobilId = kNoMobil;
};
