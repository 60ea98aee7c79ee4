#pragma once

#include "core/class_info.h"

// What players earn on a map, the best last.
enum class EMedal : u32 { None, Finished, Bronze, Silver, Gold, Author };
template <>
inline constexpr SMwEnum EnumOf<EMedal> = { "", { "None", "Finished", "Bronze", "Silver", "Gold", "Author" } };
const char* GetMedalIcon(EMedal medal);

// The results that a map asks for its medals: ms in a race. On other maps, the results for bronze, silver and gold may
// be respawns or points.
struct SMedalTimes {
    static constexpr u32 kNone = 0xFFFFFFFF;     // the map has no such medal, or the player no result
    static constexpr u32 kNoResult = 0xFFFFFFFE; // a result of kNoResult means the same as kNone
    static constexpr u32 kTooManyRespawns = 999;

    u32 BronzeTime = 0, SilverTime = 0, GoldTime = 0, AuthorTime = 0;
};
EMedal GetRaceMedal(u32 time, const SMedalTimes& times);
EMedal GetPlatformMedal(u32 respawns, const SMedalTimes& times); // there is no author medal for respawns
EMedal GetStuntsMedal(u32 score, const SMedalTimes& times);

// For each medal, the number of maps with at least that medal. NbMedals is the sum of these numbers.
struct SMedalCounts {
    void CountMedalAndLowerOnes(EMedal medal); // adds the medal of one more map
    bool operator==(const SMedalCounts&) const = default;

    u32 NbMedals = 0, NbBronzeMedals = 0, NbSilverMedals = 0, NbGoldMedals = 0, NbAuthorMedals = 0;
};
