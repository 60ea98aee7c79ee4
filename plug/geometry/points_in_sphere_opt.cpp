#include "plug/geometry/points_in_sphere_opt.h"

#include "core/archive.h"

// clang-format off
MW_CLASS_TABLE(CPlugPointsInSphereOpt) = {
    .ClassId = 0x09066000,
    .Factory = MwNew<CPlugPointsInSphereOpt>,
    .Chunks = {
        {0x000, kSaved, [](Self& sphere, CClassicArchive& archive) {
            archive.DoArray(&sphere.Sets);
            archive.DoArray(&sphere.Points);
            for (const SSet& set : sphere.Sets)
                if (u64(set.FirstPoint) + set.PointCount > sphere.Points.size())
                    archive.ThrowCorrupted("A set of directions reaches beyond its points");
        }},
    },
};
// clang-format on

std::span<const GmVec3> CPlugPointsInSphereOpt::GetPoints(u32 wantedCount, u32 step) const
{
    const auto distanceOf = [&](const SSet& set) { return std::abs(s64(set.PointCount) - wantedCount); };
    const SSet* nearest = nullptr;
    for (const SSet& set : Sets)
        if ((step == 0 || set.PointCount % step == 0) && (!nearest || distanceOf(set) < distanceOf(*nearest)))
            nearest = &set;
    return nearest ? std::span(Points).subspan(nearest->FirstPoint, nearest->PointCount) : std::span<const GmVec3>();
}

std::span<const GmVec3> CPlugPointsInSphereOpt::FindSet(u32 count) const
{
    const std::span<const GmVec3> points = GetPoints(count);
    return points.first(points.size() == count ? count : 0);
}
