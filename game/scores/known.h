#pragma once

#include "game/scores/high_score.h"

#include <optional>

// Files and answers have 0xFFFFFFFF for a score, a place or a count that is not there, and a place of 0 while no ranking
// has come. Whoever shows one, or counts with it, asks here.
constexpr std::optional<u32> KnownScore(u32 stored)
{
    return stored < kNoScoreEither ? std::optional(stored) : std::nullopt;
}

inline bool HasRankingCome(const CGameHighScore& player) { return player.GetRank() != 0; } // he may have no place in it
inline std::optional<u32> GetPlaceOf(const CGameHighScore& player)
{
    return HasRankingCome(player) ? KnownScore(player.GetRank()) : std::nullopt;
}
