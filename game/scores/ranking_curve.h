#pragma once

#include "core/archive.h"

#include <vector>

// Which rank a number of points gives in a zone, known at some points.
struct SGameRankingCurve {
    struct SKey {
        float Points = 0;
        u32 Rank = 0;
    };

    u32 RankForPoints(float points) const; // linear between the keys, else as the end; none without keys
    // Both: true when the curve changed.
    bool SetPlayerPoints(float points, u32 rank); // with a key of its own
    bool SetZoneRanking(float points, u32 rank);  // of a key that there is
    void Archive(CClassicArchive& archive);       // damaged when the keys do not ascend

    std::vector<SKey> Keys;

private:
    std::vector<SKey>::iterator FindKey(float points);
};
