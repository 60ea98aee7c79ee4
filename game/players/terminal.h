#pragma once

#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/players/player.h"

#include <array>

enum class ESpectatorCameraType : u32 { Replay, Follow, Free };
template <>
inline constexpr SMwEnum EnumOf<ESpectatorCameraType> = {
    "", { "|SpectatorCam|Replay", "|SpectatorCam|Follow", "|SpectatorCam|Free" }
};
enum class ESpectatorCameraTarget : u32 { Manual, Auto };
template <>
inline constexpr SMwEnum EnumOf<ESpectatorCameraTarget> = { "", { "|SpectatorCam|Manual", "|SpectatorCam|Auto" } };

// The seat of somebody who plays or watches: the player object, the view, and what this person has chosen to see.
class CGameTerminal : public CMwNod {
    MW_CLASS(CGameTerminal, CMwNod)

    enum ESlot : u32 { kPlaying, kWatching, kSlotCount }; // the terminal keeps a chosen camera for each slot
    static constexpr u32 kFreeCamType = 7, kNoCamType = 0xFFFFFFFF, kNobody = kNoMobilIdBase;

    virtual void SetControlledPlayer(CGamePlayer* player) { ControlledPlayer = player; }
    virtual bool OnInputEvent(ESlot slot, const SInputValue& event);
    // to be set while the player types, uses a menu, or steers the mobil instead of the free camera
    void SetFreeCameraIgnoresInputs(bool isIgnoring) const;
    CGameControlCameraFree* FindFreeCamera() const; // returns null if the player has none
    // Returns whether the keys of a player who plays move the free camera instead of the player's mobil.
    bool IsFlyingFreeCamera() const;
    virtual void SetCameraSet(CGamePlayerCameraSet* set);

    u32 GetWantedCamIndex(ESlot slot) const
    {
        return ForcedCamIndex != kNoCam ? ForcedCamIndex : m_Choices[slot].Index;
    }
    std::array<u32, kSlotCount> GetWantedCameraTypes() const
    {
        return { m_Choices[kPlaying].Type, m_Choices[kWatching].Type };
    }
    void SetWantedCameraType(ESlot slot, u32 type);
    // Selects a camera, and shows it. Returns false if there is none to show.
    bool SelectCameraType(ESlot slot, u32 type, bool alignFree);
    // Called in each frame: shows the camera ForcedCamIndex if it is set, or else the one that was chosen in `slot`.
    // While the player watches and no camera is forced, `isFree` says whether the free camera is shown, whatever was
    // chosen. Without `isFree`, the spectator camera replaces a chosen free camera.
    void ShowChosenCamera(ESlot slot, bool isFree);
    void AlignFreeCamera(float distance); // moves the free camera to the present view, and `distance` ahead

    // The next type and the next target of the spectator camera. After the last one comes the first.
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
    u32 ForcedCamIndex = kNoCam; // the camera that a kind of game may force, whatever the player has chosen
    // While a player plays with the free camera, the keys move the camera (true) or the player's mobil (false).
    // Choosing the free camera again switches between the two.
    bool KeysMoveFreeCam = true;
    ESpectatorCameraType SpectatorCameraType = ESpectatorCameraType::Replay;
    ESpectatorCameraTarget SpectatorCameraTarget = ESpectatorCameraTarget::Auto;
    u32 SpectatorTargetId = kNobody; // the MobilIdBase of the watched player
    CFastString SpectatorTargetLogin;

private:
    void ShowCamera(u32 index, bool alignFree);

    struct SChoice {
        u32 Type = kNoCamType, Index = kNoCam;
    };
    SChoice m_Choices[kSlotCount];
    bool m_IsWatching = false; // whether the player only watched in the latest frame
};
