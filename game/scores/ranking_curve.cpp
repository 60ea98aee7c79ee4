/*
 * Estimates a rank from points by linear interpolation over a short list of keys. The lookups rely
 * on finite points in strictly ascending order: insertion keeps that order, and reading rejects
 * lists that break it. A key that is already there only has its rank replaced.
 */
#include "game/scores/ranking_curve.h"

#include <algorithm>
#include <cmath>

static constexpr u32 kNoRank = 0xFFFFFFFF;
static constexpr float kSamePoints = 0.00001f;

static bool IsUsable(float points, u32 rank) { return std::isfinite(points) && points != -1 && rank != kNoRank; }

u32 SGameRankingCurve::RankForPoints(float points) const
{
    if (Keys.empty() || !std::isfinite(points)) return kNoRank;
    const auto next = std::ranges::upper_bound(Keys, points, {}, &SKey::Points);
    if (next == Keys.begin()) return Keys.front().Rank;
    if (next == Keys.end()) return Keys.back().Rank;
    const SKey& last = next[-1];
    // Doubles keep the difference of two unsigned ranks from wrapping when ranks fall as points
    // rise. With keys 1000 (rank 50) and 2000 (rank 10), 1250 points give way 0.25 and rank 50 -
    // 10 = 40.
    const double way = (double(points) - last.Points) / (double(next->Points) - last.Points);
    return u32(std::llround(last.Rank + way * (double(next->Rank) - last.Rank)));
}

std::vector<SGameRankingCurve::SKey>::iterator SGameRankingCurve::FindExactKey(float points)
{
    return std::ranges::find_if(Keys, [=](const SKey& key) { return std::abs(key.Points - points) <= kSamePoints; });
}

bool SGameRankingCurve::CorrectKnownRank(float points, u32 rank)
{
    const auto key = IsUsable(points, rank) ? FindExactKey(points) : Keys.end();
    return key != Keys.end() && std::exchange(key->Rank, rank) != rank;
}

bool SGameRankingCurve::SetPlayerPoints(float points, u32 rank)
{
    if (!IsUsable(points, rank)) return false;
    if (FindExactKey(points) != Keys.end()) return CorrectKnownRank(points, rank);
    Keys.insert(std::ranges::upper_bound(Keys, points, {}, &SKey::Points), { points, rank });
    return true;
}

void SGameRankingCurve::Archive(CClassicArchive& archive)
{
    archive.DoArray(&Keys);
    if (archive.IsWriting) return;
    // Equal points count as bad too, since they would make the divisor in `RankForPoints` zero.
    const auto isBad = [](const SKey& a, const SKey& b) { return !(a.Points < b.Points); };
    const bool hasNoNumber = std::ranges::any_of(Keys, [](const SKey& key) { return !std::isfinite(key.Points); });
    if (hasNoNumber || std::ranges::adjacent_find(Keys, isBad) != Keys.end())
        archive.ThrowCorrupted("The keys of a ranking are out of order, or not numbers");
}
