#pragma once

#include "core/archive.h"

#include <vector>

// Tells which rank a player has in a zone, by the player's points. The ranks are known only for some numbers of points,
// the keys.
struct SGameRankingCurve {
    struct SKey {
        float Points = 0;
        u32 Rank = 0;
    };

    // Interpolates between the keys. Beyond them, the rank is that of the nearest key. Returns 0xFFFFFFFF if there are
    // no keys, or if `points` is no finite number.
    u32 RankForPoints(float points) const;
    // SetPlayerPoints and CorrectKnownRank return true if the curve has changed.
    bool SetPlayerPoints(float points, u32 rank);  // adds a key if there is none for these points
    bool CorrectKnownRank(float points, u32 rank); // changes nothing if the curve has no key for these points
    void Archive(CClassicArchive& archive);        // throws if keys that were read do not ascend or are not finite

    std::vector<SKey> Keys;

private:
    std::vector<SKey>::iterator FindExactKey(float points);
};
