#include "plug/geometry/points_in_sphere_opt.h"

#include "core/archive.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugPointsInSphereOpt) = {
    .ClassId = 0x09066000,
    .Factory = MwNew<CPlugPointsInSphereOpt>,
    .Chunks = {
        {0x000, kSaved, [](Self& sphere, CClassicArchive& archive) {
            archive.DoArray(&sphere.Sets);
            archive.DoArray(&sphere.Points);
            if (!std::ranges::is_sorted(sphere.Sets, {}, &SSet::PointCount))
                archive.ThrowCorrupted("Sets of directions are out of order");
            for (const SSet& set : sphere.Sets)
                if (u64(set.FirstPoint) + set.PointCount > sphere.Points.size())
                    archive.ThrowCorrupted("A set of directions reaches beyond its points");
        }},
    },
};
// clang-format on

std::span<const GmVec3> CPlugPointsInSphereOpt::GetPoints(u32 wantedCount, u32 countDivisor) const
{
    const auto distanceOf = [&](const SSet& set) { return std::abs(s64(set.PointCount) - wantedCount); };
    const SSet* nearest = nullptr;
    for (const SSet& set : Sets)
        if ((countDivisor == 0 || set.PointCount % countDivisor == 0) &&
            (!nearest || distanceOf(set) < distanceOf(*nearest)))
            nearest = &set;
    return nearest ? std::span(Points).subspan(nearest->FirstPoint, nearest->PointCount) : std::span<const GmVec3>();
}

std::span<const GmVec3> CPlugPointsInSphereOpt::FindSet(u32 count) const
{
    const std::span<const GmVec3> points = GetPoints(count);
    return points.first(points.size() == count ? count : 0);
}

void SPointColumns::Build(std::span<const GmVec3> points, u32 columnCount)
{
    constexpr u32 kNone = 0xFFFFFFFF;
    const u32 count = u32(points.size());
    ColumnCount = std::max(columnCount, 1u);
    Grid.clear();
    CellOfPoint.assign(count, kNone);

    // Puts a point into the next cell of Grid: the one with the lowest score among those that are in no cell yet. If
    // several have this score, takes the first one.
    const auto placeLowest = [&](const auto& scoreOf) {
        u32 lowest = kNone;
        float least = 0;
        for (u32 i = 0; i < count; ++i) {
            if (CellOfPoint[i] != kNone) continue;
            const float score = scoreOf(i);
            if (lowest != kNone && !(score < least)) continue;
            lowest = i;
            least = score;
        }
        CellOfPoint[lowest] = u32(Grid.size());
        Grid.push_back(lowest);
    };
    // The first row holds the points nearest to the first point. After that, each column gets the point that lies
    // farthest from all points of the column.
    std::vector<std::vector<float>> nearness(std::min(ColumnCount, count), std::vector<float>(count, -100.f));
    while (Grid.size() < count) {
        const size_t cell = Grid.size();
        if (cell == 0) {
            placeLowest([](u32 i) { return float(i); });
        } else if (cell < ColumnCount) {
            placeLowest([&](u32 i) { return -Dot(points[0], points[i]); });
        } else {
            const GmVec3& last = points[Grid[cell - ColumnCount]];
            std::vector<float>& toColumn = nearness[cell % ColumnCount];
            placeLowest([&](u32 i) { return toColumn[i] = std::max(toColumn[i], Dot(last, points[i])); });
        }
    }
}
