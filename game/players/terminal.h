#pragma once

#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/players/player.h"

enum class ESpectatorCameraType : u32 { Replay, Follow, Free };
template <>
inline constexpr SMwEnum EnumOf<ESpectatorCameraType> = {
    "", { "|SpectatorCam|Replay", "|SpectatorCam|Follow", "|SpectatorCam|Free" }
};
enum class ESpectatorCameraTarget : u32 { Manual, Auto };
template <>
inline constexpr SMwEnum EnumOf<ESpectatorCameraTarget> = { "", { "|SpectatorCam|Manual", "|SpectatorCam|Auto" } };

// The seat of one who plays or watches: his player, his view, and what he has chosen to see.
class CGameTerminal : public CMwNod {
    MW_CLASS(CGameTerminal, CMwNod)

    enum ESlot : u32 { kPlaying, kWatching, kSlotCount }; // each has its own choice of cameras
    static constexpr u32 kFreeCamType = 7, kNoCamType = 0xFFFFFFFF, kNobody = kNoPlayerMobils;

    virtual void SetControlledPlayer(CGamePlayer* player) { ControlledPlayer = player; }
    virtual bool OnInputEvent(ESlot slot, const SInputValue& event);
    void IgnoreInputs(bool isIgnoring) const; // the free camera, while the player does something else
    bool IsFlying() const;                    // his keys move the free camera, and nothing else
    virtual void SetCameraSet(CGamePlayerCameraSet* set);

    u32 GetWantedCamIndex(ESlot slot) const
    {
        return ForcedCamIndex != kNoCam ? ForcedCamIndex : m_Choices[slot].Index;
    }
    void SetWantedCameraType(ESlot slot, u32 type);
    bool SelectCameraType(ESlot slot, u32 type, bool alignFree); // also shows it; false where the set has none
    // From frame to frame: his choice in that slot. Who watches may have to fly, or to stay with whom he follows.
    void ShowChosenCamera(ESlot slot, bool isFree);
    void AlignFreeCamera(float distance); // to what is seen now, and so far ahead

    // Round in a circle.
    ESpectatorCameraType GetNextWantedCameraType() const
    {
        return ESpectatorCameraType((u32(SpectatorCameraType) + 1) % 3);
    }
    ESpectatorCameraTarget GetNextWantedCameraTarget() const
    {
        return ESpectatorCameraTarget((u32(SpectatorCameraTarget) + 1) % 2);
    }

    CMwNodLink<CGamePlayer> ControlledPlayer;
    CMwNodRef<CGameCamera> GameCamera;
    CMwNodRef<CGamePlayerCameraSet> CameraSet;
    CMwNodRef<CGameCtnMediaClipPlayer> MediaClipPlayer;
    u32 SpectatorCamIndex = kNoCam, FreeCamIndex = kNoCam;
    u32 ForcedCamIndex = kNoCam; // whatever is chosen
    bool IsFreeCamFlown = true;  // chosen again, the free camera stands still, and he drives before it
    ESpectatorCameraType SpectatorCameraType = ESpectatorCameraType::Replay;
    ESpectatorCameraTarget SpectatorCameraTarget = ESpectatorCameraTarget::Auto;
    u32 SpectatorTargetId = kNobody; // the first mobil of who is watched
    CFastString SpectatorTargetLogin;

private:
    void ShowCamera(u32 index, bool alignFree);
    CGameControlCameraFree* FindFreeCamera() const;

    struct SChoice {
        u32 Type = kNoCamType, Index = kNoCam;
    };
    SChoice m_Choices[kSlotCount];
    bool m_IsWatching = false; // in the latest frame
};
