#pragma once

#include "core/class_info.h"

// Whether a map is finished, and where it belongs. The kinds that begin with "Old" are those of old games. Files hold
// the numbers: add new kinds at the end.
enum class EMapKind : u32 {
    EndMarker,
    OldCampaign,
    OldPuzzle,
    OldRetro,
    OldTimeAttack,
    OldRounds,
    InProgress,
    Campaign,
    Custom,
    Solo,
    Site,
    SoloTavok,
    MultiTavok,
    OtherCampaign // a map of a campaign that did not come with the game; EnumOf has no name for this kind
};
template <>
inline constexpr SMwEnum EnumOf<EMapKind> = { "",
                                              { "(internal)EndMarker", "(old)Campaign", "(old)Puzzle", "(old)Retro",
                                                "(old)TimeAttack", "(old)Rounds", "InProgress", "Campaign", "Custom",
                                                "Solo", "Site", "SoloTavok", "MultiTavok" } };

enum class EMapDifficulty : u32 { White, Green, Blue, Red, Black, Custom, Unknown };
template <>
inline constexpr SMwEnum EnumOf<EMapDifficulty> = { "", { "White", "Green", "Blue", "Red", "Black", "Custom" } };

// The codes of map types. Maps now have only Race or Script; the other codes are those of old games.
enum class EMapTypeCode : u32 { Race, Platform, Puzzle, Crazy, Shortcut, Stunts, Script };

// Returns the number that CGameChallengeScores::ScoreKind has for `code`.
constexpr u32 MapTypeCodeToScoreKind(EMapTypeCode code)
{
    using enum EMapTypeCode;
    return code == Platform ? 2 : code == Puzzle ? 1 : code == Script ? 3 : 0;
}
constexpr EMapTypeCode ScoreKindToMapTypeCode(u32 kind)
{
    using enum EMapTypeCode;
    return kind == 1 ? Puzzle : kind == 2 ? Platform : kind == 3 ? Script : Race;
}
