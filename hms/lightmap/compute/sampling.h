#pragma once

#include "core/gm/gm.h"
#include "hms/lightmap/quality.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

class CPlugPointsInSphereOpt;
class GxLightBall;

// How finely each quality samples light. Of fewer than four samples there is no set: one ray stands for all.
struct SHmsLightMapSampling {
    static const SHmsLightMapSampling& Of(EHmsLightMapQuality quality);

    u32 MaxSize;                       // of the atlas, in texels
    u32 SubSampleGrid;                 // n: each texel is made of n x n samples
    u32 SunCount, AreaCount;           // of the sun's disc, and of the surface of a lamp
    std::span<const u32> PeeledCounts; // of the light that comes from other surfaces, a set for each bounce
};

// The directions from which one computation gathers light.
std::vector<GmVec3> MakeSkyDirections(const CPlugPointsInSphereOpt& points, u32 count, bool isFoldedUp);
// Those within the disc of a sun of that size, in degrees, which shines along the frame's z axis.
std::vector<GmVec3> MakeSunDirections(const CPlugPointsInSphereOpt& points, u32 count, const GmMat3& frame,
                                      float degrees, bool isFoldedDown);
// A place between -1 and 1, turned with all others so that no two of a grid share a row.
GmVec2 TurnInSquare(GmVec2 place);
// How the surface of a lamp is cut into smaller ones: a row along a tube, else a square. Nothing for a point.
std::optional<std::array<u32, 2>> GetAreaGrid(const GxLightBall& light, u32 count);

// Shifts the samples of sprites a little, each sample by itself: always the same shifts in the same order.
class CHmsSampleJitter {
public:
    struct SJitter {
        GmVec3 Offset{ 0, 0, -0.05f }, Direction{ 0, 0, -1 };
    };
    SJitter Get(u32 sampleIndex, u32 sampleCount);

private:
    std::optional<u32> m_Sample;
    u32 m_StartState = 0, m_EndState = 0; // of the random numbers for that sample
};
