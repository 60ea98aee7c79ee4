/*
 * Turns a player's result into a medal and counts medals over several maps. Times and respawns are
 * better when low, stunt scores when high, and each function tests the best medal first because a
 * good result also meets the easier limits.
 */
#include "game/map/medals.h"

// The icons follow the order of EMedal; None and Finished share one.
const char* GetMedalIcon(EMedal medal)
{
    constexpr const char* kIcons[] = {
        "MedalSlot", "MedalSlot", "MedalBronze", "MedalSilver", "MedalGold", "MedalTavok"
    };
    return kIcons[u32(medal)];
}

static bool IsResult(u32 value) { return value < SMedalTimes::kNoResult; }
// Without the check of `wanted`, a missing medal, kNone, would be won by any result.
static bool IsWithin(u32 result, u32 wanted) { return IsResult(wanted) && result <= wanted; }

EMedal GetRaceMedal(u32 time, const SMedalTimes& times)
{
    if (!IsResult(time)) return EMedal::None;
    if (IsWithin(time, times.AuthorTime)) return EMedal::Author;
    if (IsWithin(time, times.GoldTime)) return EMedal::Gold;
    if (IsWithin(time, times.SilverTime)) return EMedal::Silver;
    return IsWithin(time, times.BronzeTime) ? EMedal::Bronze : EMedal::Finished;
}

EMedal GetPlatformMedal(u32 respawns, const SMedalTimes& times)
{
    if (!IsResult(respawns)) return EMedal::None;
    if (IsWithin(respawns, times.GoldTime)) return EMedal::Gold;
    if (IsWithin(respawns, times.SilverTime)) return EMedal::Silver;
    if (IsWithin(respawns, times.BronzeTime)) return EMedal::Bronze;
    // 998 respawns still count as Finished, 999 give None.
    return respawns < SMedalTimes::kTooManyRespawns ? EMedal::Finished : EMedal::None;
}

EMedal GetStuntsMedal(u32 score, const SMedalTimes& times)
{
    if (score == 0 || !IsResult(score)) return EMedal::None;
    // A missing medal needs no check here: a valid score is below kNoResult and cannot reach
    // kNone.
    if (score >= times.AuthorTime) return EMedal::Author;
    if (score >= times.GoldTime) return EMedal::Gold;
    if (score >= times.SilverTime) return EMedal::Silver;
    return score >= times.BronzeTime ? EMedal::Bronze : EMedal::None;
}

void SMedalCounts::CountMedalAndLowerOnes(EMedal medal)
{
    const std::pair<u32&, EMedal> counts[] = { { NbBronzeMedals, EMedal::Bronze },
                                               { NbSilverMedals, EMedal::Silver },
                                               { NbGoldMedals, EMedal::Gold },
                                               { NbAuthorMedals, EMedal::Author } };
    // Gold raises the bronze, silver and gold counts by one each, and NbMedals by three. None and
    // Finished change nothing.
    for (const auto& [count, least] : counts)
        if (medal >= least) ++count, ++NbMedals;
}
