#pragma once

#include "game/scores/high_score.h"

#include <optional>

// In files and answers, 0xFFFFFFFF and 0xFFFFFFFE stand for a score, a place or a count that is missing. A place of 0
// means that no ranking has come yet. These functions tell such values from real ones.
constexpr std::optional<u32> KnownScore(u32 stored)
{
    return stored < kAlsoNoScore ? std::optional(stored) : std::nullopt;
}

// Returns true once there is a ranking, even if the player has no place in it.
inline bool HasRankingCome(const CGameHighScore& player) { return player.GetRank() != 0; }
inline std::optional<u32> GetPlaceOf(const CGameHighScore& player)
{
    return HasRankingCome(player) ? KnownScore(player.GetRank()) : std::nullopt;
}
