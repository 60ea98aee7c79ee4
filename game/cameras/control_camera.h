#pragma once

#include "core/camera_keys.h"
#include "core/id.h"
#include "input/desc.h"
#include "scene/pocs/controller.h"

struct SHmsCollFilter;

constexpr u32 kNoMobil = 0xFFFFFFFF;
constexpr u8 kNoPlayerIndex = 255;

// What a camera controller shows, and the player and the object that the view belongs to.
struct SGameCameraState {
    SCameraDesc Desc;
    GmVec3 Velocity;
    u32 FirstPersonMobilId = kNoMobil; // the mobil through whose eyes the camera looks
    u8 FirstPersonPlayerIndex = kNoPlayerIndex;
    u32 FollowedMobilId = kNoMobil;
    bool IsFirstPersonView = false;
    bool UseAlternateCam = false; // another camera may take over under water
    CMwId ControllerId;
};

// Drives the camera of a player or an editor: once a frame, the controller moves on, and is then asked for its view.
// The controller may follow an object of the game's scene.
class CGameControlCamera : public CSceneController {
    MW_CLASS(CGameControlCamera, CSceneController)

    CMwId* GetIdPtr() override { return &Id; }

    void Update(u32 /*timeMs*/, float /*period*/) override { FollowMobil(); }
    virtual bool OnInputEvent(const SInputValue&) { return false; } // whether the event is used up
    virtual void GetDesc(SCameraDesc* desc) const;
    void GetCameraDesc(SHmsCameraDesc* desc) final;
    void GetCameraState(SGameCameraState* state) const;
    virtual GmVec3 GetSpeed() const { return Speed; }

    virtual void SetIsActive(bool isActive); // also resets a camera that becomes active
    bool GetIsActive() const { return IsActive; }
    virtual void Reset() {}
    virtual void SetFollowedMobilId(u32 id) { FollowedGameMobilId = id; }
    virtual void SetWaterTop(float /*height*/) {} // the height of the water, for a camera that takes over under water

    CMwId Id;
    bool SkipsNextUpdate = false; // true if CGamePlayerCameraSet::UpdateAndGetView has updated the camera already
    bool IsFirstPerson = false, IsFirstPersonView = false;
    bool UseAlternateCam = false;
    float PlaneDist = 4, MinDist = 0.1f, MaxDist = 3.5f;
    float Fov = 75, DefaultFov = 75, MinFov = 30, MaxFov = 120; // vertical, in degrees
    // The distances of the near and the far plane. -1: not set, so the code that shows the view chooses one.
    float NearZ = -1, DefaultNearZ = -1, MinNearZ = -1, MaxNearZ = -1;
    float FarZ = -1, DefaultFarZ = -1, MinFarZ = -1, MaxFarZ = -1;
    bool IsSpectatorCam = false;
    bool UseForcedLocation = false;
    GmIso4 ForcedLocation;
    bool UseFollowedOrientation = false;
    bool UseForcedUp = false;
    GmVec3 ForcedUp{ 0, 1, 0 };
    bool UseOnlyFollowedMobilPosition = false;
    bool IsFollowing = false;
    u32 FollowedGameMobilId = kNoMobil;
    u8 FollowedPlayerIndex = kNoPlayerIndex;
    // from the mobil to the camera, along the axes of the mobil, or of the map with `UseOnlyFollowedMobilPosition`
    GmVec3 RelativeFollowedPos;
    GmVec3 Speed;
    float MaxSpeed = 30;
    CMwNodRef<CGameScene> GameScene;

protected:
    bool FollowMobil(); // moves the view along with the followed mobil; returns false if there is none
    CSceneMobil* FindSceneMobil(u32 id) const; // null if there is no such mobil, or no scene
    // Returns the part of `way` that a ball can move through the scene before it hits something.
    GmVec3 GetFreeWay(const SHmsCollFilter& filter, float radius, const GmVec3& from, const GmVec3& way) const;
    void ApplySettings(SCameraDesc* desc) const; // applies `ForcedLocation` or `ForcedUp`, and the lens

    SCameraDesc m_Desc;

private:
    bool IsActive = false;

    void ReadOldSettings(CClassicArchive& archive);
    void ArchivePlanes(CClassicArchive& archive);
    void ArchiveSettings(CClassicArchive& archive, bool hasSpectatorFlag);
    void ReadName(CClassicArchive& archive, bool emptyClearsId);
};

SHmsCameraDesc ToSceneDesc(const SCameraDesc& desc);
