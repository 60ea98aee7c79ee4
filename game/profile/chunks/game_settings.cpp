/*
 * Registers the settings chunk and stores it. The member table exposes most fields by name, while
 * chunk 0x000 hands the whole object to ArchiveSettings, which serves both reading and writing.
 * The order of its calls is therefore the stored layout. The mouse, crosshair, ally and opponent
 * settings are stored there too, but have no rows in the member table.
 */
#include "game/profile/chunks/game_settings.h"

#include "core/chunk_rows.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlayerProfileChunk_GameSettings) = {
    .ClassId = 0x0312D000,
    .Factory = MwNew<CGamePlayerProfileChunk_GameSettings>,
    .Members = {
        FIELD(RumbleIntensity),
        FIELD(DownloadOfficialRecordReplaysForGroup),
        FIELD(StereoscopyStrength01),
        FIELD(StereoscopyAdvancedScreenDist),
        NODE(ShootParamsVideo, CGameCtnMediaShootParams),
        FIELD(ServerName),
        FIELD(ServerComment),
        FIELD(NetworkGameMode),
        FIELD(MaxPlayerCount, .Min = 0, .Max = 255),
        FIELD(MaxSpectatorCount, .Min = 0, .Max = 255),
        FIELD(NetStateQuality),
        FIELD(LadderMode),
        FIELD(AdvancedCreate),
        FIELD(AllowDownload),
        FIELD(EnableChat),
        FIELD(EnableAvatars),
        FIELD(EnablePlayerSkinGeom),
        FIELD(EnableUnlimitedHorns),
        FIELD(AutoSaveReplayOnMulti),
        FIELD(ProposeSimpleEditor),
        FIELD(UnlockClickCount),
        FIELD(UnlockTalkedToFriend),
        FIELD(UnlockInvitedBuddy),
        FIELD(UnlockHadBuddy),
        FIELD(UnlockSponsoredBuddy),
        FIELD(UnlockCreatedTrack),
        FIELD(UnlockPlayedHotSeat),
        FIELD(UnlockPlayedOnline),
        FIELD(UnlockSentScore),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveSettings(archive))},
    },
};

// Lets DoFields take a colour as a single argument. The hue is stored even while IsCustom is
// false, so the layout has the same fields in both cases.
static void DoField(CClassicArchive& archive, CGamePlayerProfileChunk_GameSettings::SColorOf& color)
{
    DoFields(archive, color.IsCustom, color.Hue);
}

void CGamePlayerProfileChunk_GameSettings::ArchiveSettings(CClassicArchive& archive)
{
    DoFields(archive, DownloadOfficialRecordReplaysForGroup, StereoscopyStrength01, StereoscopyAdvancedScreenDist,
             ShootParamsVideo, ServerName, ServerComment, NetworkGameMode);
    // Each count takes one byte in the file. A count of 300 is written as 255, and the member is
    // then set to 255 as well, so memory and file agree. When reading, the byte from the archive
    // replaces the one computed from the old value.
    for (u32* count : { &MaxPlayerCount, &MaxSpectatorCount }) {
        u8 byte = u8(std::min(*count, 255u));
        archive.DoNat8(&byte);
        *count = byte;
    }
    // Moving or inserting a field in these lists shifts what follows, so files stored earlier
    // would be read into the wrong members.
    DoFields(archive, NetStateQuality, LadderMode, AdvancedCreate, AllowDownload, EnableChat, EnableAvatars,
             EnablePlayerSkinGeom, EnableUnlimitedHorns, AutoSaveReplayOnMulti, ProposeSimpleEditor, UnlockClickCount,
             UnlockTalkedToFriend, UnlockInvitedBuddy, UnlockHadBuddy, UnlockSponsoredBuddy, UnlockCreatedTrack,
             UnlockPlayedHotSeat, UnlockPlayedOnline, UnlockSentScore);
    DoFields(archive, RumbleIntensity, Mouse.IsYInverted, Mouse.Accelerates, Mouse.ScaleY, Mouse.Acceleration,
             Mouse.HasLaserSensitivity, Mouse.Sensitivity, Mouse.LaserSensitivity);
    DoFields(archive, Crosshair.Color, Crosshair.Saturation, Crosshair.Opacity, Crosshair.Size, Crosshair.Name, Allies,
             Opponents);
}
