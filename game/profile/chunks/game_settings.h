/*
 * Holds the settings as public data with defaults, which stay in force until a stored chunk is
 * read over them. ArchiveSettings stores every field in the order of declaration, so a new field
 * needs a place there as well as here.
 */
#pragma once

#include "game/profile/chunk.h"

class CGameCtnMediaShootParams;

// The player's settings for the games of a title: servers, controls and looks.
class CGamePlayerProfileChunk_GameSettings : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_GameSettings, CGamePlayerProfileChunk)

    bool DownloadOfficialRecordReplaysForGroup = false;
    float StereoscopyStrength01 = 0.15f, StereoscopyAdvancedScreenDist = 8;
    CMwNodRef<CGameCtnMediaShootParams> ShootParamsVideo;
    CFastStringInt ServerName, ServerComment;
    u32 NetworkGameMode = 0;
    // Wider in memory than in the file: saving lowers a larger value in the member itself, not
    // just in the stored copy.
    u32 MaxPlayerCount = 8, MaxSpectatorCount = 8; // up to 255
    u32 NetStateQuality = 0, LadderMode = 1;
    bool AdvancedCreate = false, AllowDownload = true, EnableChat = true, EnableAvatars = true;
    bool EnablePlayerSkinGeom = true, EnableUnlimitedHorns = false, AutoSaveReplayOnMulti = false;
    bool ProposeSimpleEditor = true;
    u32 UnlockClickCount = 0;
    bool UnlockTalkedToFriend = false, UnlockInvitedBuddy = false, UnlockHadBuddy = false;
    bool UnlockSponsoredBuddy = false, UnlockCreatedTrack = false, UnlockPlayedHotSeat = false;
    bool UnlockPlayedOnline = false, UnlockSentScore = false;

    float RumbleIntensity = 1;
    // Reached only as a C++ member, like the crosshair and the colours below, because the member
    // table of the class has no rows for them.
    struct SMouse {
        bool IsYInverted = true, Accelerates = true;
        float ScaleY = 0.4f, Acceleration = 1;
        bool HasLaserSensitivity = false;
        float Sensitivity = 1, LaserSensitivity = 1;
    };
    SMouse Mouse;
    // The flag and the hue are stored as a pair, for the crosshair and for both sides.
    struct SColorOf {
        bool IsCustom = false;
        float Hue = 0;
    };
    struct SCrosshair {
        SColorOf Color;
        float Saturation = 0, Opacity = 1, Size = 1;
        CFastStringInt Name; // empty: the game's own crosshair
    };
    SCrosshair Crosshair;
    SColorOf Allies, Opponents;

private:
    void ArchiveSettings(CClassicArchive& archive);
};
