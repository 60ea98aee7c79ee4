#pragma once

#include "core/text/text.h"

class SNetFormCursor;

enum class EUISequence : u32 { None, Playing, Intro, Outro, Podium, CustomMTClip, EndRound, PlayersPresentation };
template <>
inline constexpr SMwEnum EnumOf<EUISequence> = {
    "EUISequence", { "None", "Playing", "Intro", "Outro", "Podium", "CustomMTClip", "EndRound", "PlayersPresentation" }
};
enum class EUIStatus : u32 { None, Normal, Warning, Error, Official };
template <>
inline constexpr SMwEnum EnumOf<EUIStatus> = { "EUIStatus", { "None", "Normal", "Warning", "Error", "Official" } };
enum class EUIVisibility : u32 { None, Normal, Manual, ForcedHidden, ForcedVisible };
template <>
inline constexpr SMwEnum EnumOf<EUIVisibility> = { "EVisibility",
                                                   { "None", "Normal", "Manual", "ForcedHidden", "ForcedVisible" } };
enum class ELabelsVisibility : u32 { None, Never, Always, WhenInFrustum, WhenVisible, WhenInMiddleOfScreen };
template <>
inline constexpr SMwEnum EnumOf<ELabelsVisibility> = {
    "ELabelsVisibility", { "None", "Never", "Always", "WhenInFrustum", "WhenVisible", "WhenInMiddleOfScreen" }
};
enum class EAvatarVariant : u32 { Default, Sad, Happy };
template <> inline constexpr SMwEnum EnumOf<EAvatarVariant> = { "EAvatarVariant", { "Default", "Sad", "Happy" } };
enum class ENoticeLevel : u32 { Default, PlayerInfo, PlayerWarning, MapInfo, MapWarning, MatchInfo, MatchWarning };
template <>
inline constexpr SMwEnum EnumOf<ENoticeLevel> = {
    "ENoticeLevel", { "Default", "PlayerInfo", "PlayerWarning", "MapInfo", "MapWarning", "MatchInfo", "MatchWarning" }
};
enum class EUISound : u32 { Default, Silence, Last = 28 };
template <>
inline constexpr SMwEnum EnumOf<EUISound> = {
    "EUISound", { "Default",          "Silence",       "StartMatch",       "EndMatch",     "StartRound", "EndRound",
                  "PhaseChange",      "TieBreakPoint", "TiePoint",         "VictoryPoint", "Capture",    "TimeOut",
                  "Notice",           "Warning",       "PlayerEliminated", "PlayerHit",    "Checkpoint", "Finish",
                  "Record",           "ScoreProgress", "RankChange",       "Bonus",        "FirstHit",   "Combo",
                  "PlayersRemaining", "Custom1",       "Custom2",          "Custom3",      "Custom4" }
};

// What a mode's script has set for one player's screen, or for all. A default value counts as not set.
struct SGameUIValues {
    // Fields that name a player, such as ScoreSummary_Player1, hold the id of the player's first mobil, or one of these
    // values.
    static constexpr u32 kNobody = 0x0FF00000, kAnybody = 0xFFFFFFFF;
    static constexpr u32 kFirstClan = 0xFFFFFFFD, kSecondClan = 0xFFFFFFFC;
    static constexpr float kUnset = -1000;
    static constexpr u32 kNoCameraType = 15;

    EUISequence UISequence = {};
    CFastStringInt UISequence_CustomMTClip;
    EUIStatus UIStatus = {};
    CFastStringInt BigMessage;
    CFastString BigMessageAvatarLogin;
    EAvatarVariant BigMessageAvatarVariant = {};
    EUISound BigMessageSound = {};
    u32 BigMessageSoundVariant = 0, UnusedBigMessageValue = 0;
    CFastStringInt StatusMessage, GaugeMessage;
    float GaugeRatio = kUnset;
    u32 GaugeClan = 0;
    CFastString ScoreTable, SmallScoreTable;
    EUIVisibility ScoreTableVisibility = {}, SmallScoreTableVisibility = {};
    ELabelsVisibility AlliesLabelsVisibility = {}, EnemiesLabelsVisibility = {};
    EUIVisibility AlliesLabelsShowGauges = {}, EnemiesLabelsShowGauges = {};
    CFastString Hud3dMarkers;
    // No code here shows `UnusedText` and `UnusedPlayer`, but they are sent, because other versions of the program
    // expect them.
    CFastStringInt UnusedText;
    u32 UnusedPlayer = kNobody;
    u32 ScoreSummary_Player1 = kNobody, ScoreSummary_Player2 = kNobody;
    s32 ScoreSummary_Points1 = 0, ScoreSummary_Points2 = 0;
    s32 ScoreSummary_MatchPoints1 = -1, ScoreSummary_MatchPoints2 = -1;
    float ScoreSummary_Gauge1 = kUnset, ScoreSummary_Gauge2 = kUnset;
    s32 CountdownEndTime = -1;
    bool ForceSpectator = false;
    u32 SpectatorForceCameraType = kNoCameraType;
    u32 SpectatorAutoTarget = kNobody, SpectatorForcedTarget = kNobody;
    float SpectatorCamAutoLatitude = kUnset, SpectatorCamAutoLongitude = kUnset, SpectatorCamAutoRadius = kUnset;
    ENoticeLevel NoticesFilter_LevelToShowAsBigMessage = {};

    // Numbers of bits in `Flags`; scripts see each bit as a member of CGamePlaygroundUIConfig. Messages hold the bits:
    // add new ones at the end.
    enum EFlag : u32 {
        OverlayHideNotices,
        OverlayHideMapInfo,
        OverlayHideOpponentsInfo,
        OverlayHideChat,
        OverlayHideCheckPointList,
        OverlayHideRoundScores,
        OverlayHideAll,
        ScoreTableOnlyDrovalink,
        OverlayScoreSummary = 9,
        ScreenIn3dHideScoreSummary,
        ScreenIn3dHideVersus,
        NoticesFilter_HidePlayerInfo,
        NoticesFilter_HidePlayerWarning,
        NoticesFilter_HidePlayerInfoIfNotMe,
        NoticesFilter_HidePlayerWarningIfNotMe,
        NoticesFilter_HideMapInfo,
        NoticesFilter_HideMapWarning,
        NoticesFilter_HideMatchInfo,
        NoticesFilter_HideMatchWarning,
        AltMenuNoDefaultScores,
        AltMenuNoCustomScores,
    };
    bool Has(EFlag flag) const { return Flags >> flag & 1; }
    u32 Flags = 0;
};

// Returns what a player sees: each value that is set for this player, and otherwise the one for all players. Values
// that belong together, such as BigMessage and its sound, are taken together. Flags and ForceSpectator count if they
// are set in `own` or in `all`.
SGameUIValues MergeUIValues(const SGameUIValues& own, const SGameUIValues& all);

// Reads or writes the values as the server sends them. Writing cuts texts that are too long, and brings numbers into
// their range, because players refuse an interface with a wrong value.
void ArchiveUIValues(SNetFormCursor& fields, SGameUIValues& values);
void CleanAndFitUIText(CFastString& text, size_t maxSize);
