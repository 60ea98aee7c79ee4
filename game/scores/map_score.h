#pragma once

#include "game/identifier.h"
#include "game/scores/high_score.h"
#include "system/packed_date_time.h"

// What a player has reached on a map, and the player's places in the rankings.
struct SGamePlayerMapScore {
    void Merge(const SGamePlayerMapScore& other); // keeps the better result, and the ranking with the newer record
    void Archive(CClassicArchive& archive);

    SGameCtnIdentifier Map;
    u32 BestTime = kNoScore, Medal = 0;
    SPackedDateTime OfficialRankingDate = {}, OfficialRecordDate = {};
    u32 OfficialFormerSkillPoints = kNoScore, OfficialSkillPoints = kNoScore, OfficialPlace = kNoScore;
    u32 OfficialFormerPlace = kNoScore, OfficialMedal = 0, OfficialRecordExtra = kNoScore;
    u32 OfficialPrevBestRecord = kNoScore, OfficialBestRecord = kNoScore;
    bool IsUnsent = false;
};
