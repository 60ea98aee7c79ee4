/*
 * Samples a straight walk at equal time steps, drops each sample onto the ground below it, and
 * gives up as soon as one finds no ground or no room for the body.
 */
#include "game/map_editor/traffic/straight_path.h"

#include "scene/characters/solid_scenery.h"

// Returns whether the body cannot stand at `ground`. The body is tried a little higher, because on a slope its shape
// reaches into the ground.
static bool IsBlocked(const CHmsCollZone& zone, const SBodyWalk& walk, const GmVec3& ground)
{
    constexpr GmVec3 kStep{ 0, 0.1f, 0 };
    CHmsCollZone::Contacts contacts;
    return walk.Shape && zone.CollectOverlaps(kSolidScenery, { walk.Shape.get(), { {}, ground + kStep } }, &contacts);
}

CMwNodRef<CPlugBodyPath> SampleStraightPath(const CHmsCollZone& zone, const SBodyWalk& walk, const GmVec3& from,
                                            const GmVec3& to)
{
    constexpr GmVec3 kDown{ 0, -1024, 0 };
    constexpr float kMaxPoints = 65536;
    const GmVec3 way = to - from;
    const float length = Length(way), step = walk.Speed * float(walk.PeriodMs) / 1000;
    // Written with negations so that NaN is refused too.
    if (!(step > 0) || !(length > 0) || !(length / step < kMaxPoints)) return {};
    std::vector<GmVec3> points;
    std::vector<u32> times;
    // The last point may lie up to a step past `to`. With 7 m/s and 50 ms a step is 0.35 m, so a
    // way of 1 m gets points at 0, 0.35, 0.7 and 1.05 m.
    for (u32 i = 0; float(i) * step < length + step; ++i) {
        const GmVec3 above = from + way * (float(i) * step / length) + GmVec3{ 0, walk.GroundSearchHeight, 0 };
        const SHmsCollHit ground = zone.FindFirstContact(kSolidScenery, { above, kDown });
        if (!ground || IsBlocked(zone, walk, ground.Point)) return {};
        points.push_back(ground.Point);
        times.push_back(i * walk.PeriodMs);
    }
    const CMwNodRef<CPlugBodyPath> path = new CPlugBodyPath;
    path->SetPath(points, times);
    return path;
}
