/*
 * Stores a path as points with one time each, and gives the position at a time in either
 * direction. SetPath trims the path and makes its times start at 0, while a loaded path keeps the
 * times of its file. FindTimeIndex finds the entry at or after a time, and GetPositionAt
 * interpolates between that entry and the one before it.
 */
#include "plug/character/body_path.h"

#include "core/archive.h"
#include "core/gm/gm_distance.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugBodyPath) = {
    .ClassId = 0x090F0000,
    .Factory = MwNew<CPlugBodyPath>,
    .Chunks = {
        {0x000, kSaved, [](Self& path, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoArray(&path.Points);
            archive.DoArray(&path.Times);
            // The lookup is a binary search and uses one index for both arrays, so it needs sorted
            // times and equal sizes.
            if (path.Points.size() != path.Times.size() || !std::ranges::is_sorted(path.Times))
                archive.ThrowCorrupted("The times of a body path do not fit its points");
        }},
    },
};
// clang-format on

void CPlugBodyPath::SetPath(std::span<const GmVec3> points, std::span<const u32> times)
{
    if (points.empty() || points.size() != times.size()) return;
    // Repeats in the middle are kept, so a character can pause there.
    size_t first = 0, last = points.size() - 1;
    while (last > 0 && PointsAreNearlyEqual(points[last], points[last - 1])) --last;
    while (first < last && PointsAreNearlyEqual(points[first], points[first + 1])) ++first;

    CFastBuffer<u32> sinceStart;
    for (size_t i = first; i <= last; ++i) sinceStart.push_back(times[i] - times[first]);
    // Checked before either member is assigned, so a refused path leaves the old one whole.
    if (!std::ranges::is_sorted(sinceStart)) return;
    Points = CFastBuffer<GmVec3>(points.begin() + first, points.begin() + last + 1);
    Times = std::move(sinceStart);
}

u32 CPlugBodyPath::FindTimeIndex(u32 minTime, bool* isExact) const
{
    // `minTime` may be negative, which makes it a very large unsigned number. Because the difference is compared, it
    // still counts as early.
    const auto isBefore = [](u32 a, u32 b) { return s32(a - b) < 0; };
    // If the last time is repeated, this picks its last entry: in { 0, 10, 10 }, time 10 gives 2
    // instead of 1.
    const bool isLast = !Times.empty() && minTime == Times.back() && minTime != Times.front();
    const auto found = isLast ? Times.end() - 1 : std::ranges::lower_bound(Times, minTime, isBefore);
    if (isExact) *isExact = found != Times.end() && *found == minTime;
    return u32(found - Times.begin());
}

GmVec3 CPlugBodyPath::GetPositionAt(u32 time, bool isReverse) const
{
    if (Points.empty()) return {};
    if (time == 0) return isReverse ? Points.back() : Points.front();
    if (time >= Times.back()) return isReverse ? Points.front() : Points.back();
    if (isReverse) time = Times.back() - time;
    const u32 next = FindTimeIndex(time);
    if (next == 0) return Points.front();
    if (next == Points.size()) return Points.back();
    // Times[next - 1] lies before `time` and Times[next] does not, so the divisor cannot be zero.
    const float factor = float(time - Times[next - 1]) / float(Times[next] - Times[next - 1]);
    return Points[next - 1] + (Points[next] - Points[next - 1]) * factor;
}
