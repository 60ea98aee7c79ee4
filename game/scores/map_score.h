#pragma once

#include "game/identifier.h"
#include "game/scores/high_score.h"
#include "system/packed_date_time.h"

// What a player has reached on a map, and where that places him.
struct SGamePlayerMapScore {
    void Merge(const SGamePlayerMapScore& other); // the better result, the newer ranking
    void Archive(CClassicArchive& archive);

    SGameCtnIdentifier Map;
    u32 BestTime = kNoScore, Medal = 0;
    SPackedDateTime OfficialRankingDate = {}, OfficialRecordDate = {};
    u32 OfficialRank = kNoScore, OfficialRankCount = kNoScore, OfficialSecondRankCount = kNoScore;
    u32 OfficialSecondRank = kNoScore, OfficialMedal = 0, OfficialRecordExtra = kNoScore;
    u32 OfficialPrevBestRecord = kNoScore, OfficialBestRecord = kNoScore;
    bool IsPending = false; // not uploaded yet
};
