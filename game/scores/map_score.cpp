/*
 * Stores a player's result on a map and merges two such results: the official ranking data comes
 * as a block from one side, while time, medal and unsent mark combine both.
 */
#include "game/scores/map_score.h"

#include "core/archive_fields.h"

#include <algorithm>

void SGamePlayerMapScore::Archive(CClassicArchive& archive)
{
    DoFields(archive, Map, BestTime, Medal, OfficialRankingDate, OfficialRecordDate, OfficialFormerSkillPoints,
             OfficialSkillPoints, OfficialPlace, OfficialFormerPlace, OfficialMedal, OfficialRecordExtra,
             OfficialPrevBestRecord, OfficialBestRecord, IsUnsent);
}

void SGamePlayerMapScore::Merge(const SGamePlayerMapScore& other)
{
    int order = ComparePackedTimes(other.OfficialRecordDate, OfficialRecordDate);
    if (order == 0) order = ComparePackedTimes(other.OfficialRankingDate, OfficialRankingDate);
    const bool isRanked = OfficialFormerSkillPoints != kNoScore || OfficialBestRecord != kNoScore;
    // On equal dates `other` wins only if this side has neither former skill points nor a best
    // record, so a tie cannot wipe a ranking.
    SGamePlayerMapScore merged = order > 0 || (order == 0 && !isRanked) ? other : *this;
    merged.Map = Map;
    merged.BestTime = std::min(BestTime, other.BestTime); // a missing time is the highest number
    merged.Medal = std::max(Medal, other.Medal);
    merged.IsUnsent = IsUnsent || other.IsUnsent;
    *this = merged;
}
