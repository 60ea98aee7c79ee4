/*
 * Finds the points where a hull meets the water and measures the sea at them. Measure collects the
 * points once from the boat's solid, SampleSea stores the sea's height at each of them for the
 * boat's present location, and GetSlopes derives from these heights how the sea is tilted.
 * GetSlopes therefore describes the latest sampling.
 */
#include "scene/vehicles/boats/boat_hull.h"

#include "plug/geometry/solid.h"
#include "plug/geometry/visuals/visual_3d.h"
#include "scene/environment/sea/toy_sea.h"

#include <map>

void SBoatHull::Measure(const CPlugSolid& solid)
{
    *this = {};
    if (const CPlugTree* hull = solid.FindTreeById(CMwId("Hull"))) {
        Length = 2 * hull->BBox.HalfDiag.z;
        Width = 2 * hull->BBox.HalfDiag.x;
    }
    CPlugTree* const waterLine = solid.FindTreeById(CMwId("WaterLine"));
    if (!waterLine) return;
    // The points found so far, by their x. Each point is taken only once, although several triangles share it.
    std::multimap<float, GmVec3> known;
    for (CPlugTree* tree : waterLine->GetHierarchy()) {
        if (!tree->Visual) continue;
        const GmIso4 toSolid = tree->GetLocationToAncestor(solid.GetTree());
        for (const GmVec3& vertex : tree->Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position)) {
            const GmVec3 place = GmVec3(vertex).MultIso4(toSolid);
            // The tolerance grows with the distance from the middle: at x = 5 it is 0.0001.
            // Sorting by x limits the comparison to points within this band.
            const float near = 2e-5f * std::fabs(place.x);
            const auto begin = known.lower_bound(place.x - near), end = known.upper_bound(place.x + near);
            if (std::any_of(begin, end, [&](const auto& each) { return place.IsNearlyEqual(each.second); })) continue;
            known.emplace(place.x, place);
            Points.push_back({ place });
        }
    }
}

bool SBoatHull::SampleSea(CSceneToySea* sea, const GmIso4& boat)
{
    if (!sea || Points.empty()) return false;
    float sum = 0;
    for (SPoint& point : Points) {
        const GmVec3 place = GmVec3(point.Place).MultIso4(boat);
        point.SeaHeight = sea->GetHoules().GetAttitudeHeight({ place.x, place.z });
        sum += point.SeaHeight;
    }
    SeaHeight = sum / float(Points.size());
    return true;
}

// Fits a line to the heights along x and another along z. Points at x = -1 and 1 with heights 0
// and 0.2 have a variance of 1 and a rise of 0.1, so the slope is 0.1. Without points, both slopes
// are 0.
GmVec2 SBoatHull::GetSlopes() const
{
    constexpr float kLeastVariance = 1e-5f;
    const float share = 1 / float(std::max<size_t>(Points.size(), 1));
    GmVec2 mean, variance, rise;
    for (const SPoint& point : Points) mean = mean + GmVec2{ point.Place.x, point.Place.z } * share;
    for (const SPoint& point : Points) {
        const float x = point.Place.x - mean.x, z = point.Place.z - mean.y;
        variance = variance + GmVec2{ x * x, z * z } * share;
        // The offsets from the mean add up to zero, so a SeaHeight that was raised after sampling
        // does not change the slopes.
        rise = rise + GmVec2{ x, z } * (share * (point.SeaHeight - SeaHeight));
    }
    // Points that hardly spread along an axis tell nothing about its slope, and dividing by their
    // variance would give huge values.
    return { variance.x < kLeastVariance ? 0 : rise.x / variance.x,
             variance.y < kLeastVariance ? 0 : rise.y / variance.y };
}
