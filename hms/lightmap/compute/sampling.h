#pragma once

#include "core/gm/gm.h"
#include "hms/lightmap/quality.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

class CPlugPointsInSphereOpt;
class GxLightBall;

// How finely each quality samples light. With a count below four, a sun or a lamp is drawn from a single place.
struct SHmsLightMapSampling {
    static const SHmsLightMapSampling& Of(EHmsLightMapQuality quality);

    u32 MaxSize;             // the atlas has at most this many texels along each side
    u32 SubSampleGrid;       // a texel is made of this many samples along each axis
    u32 SunCount, AreaCount; // about how many samples lie on the sun's disc, and on the surface of a lamp
    // for each bounce: the number of directions from which light of other surfaces comes
    std::span<const u32> BounceDirectionCounts;
};

// Returns directions all around, for sampling light. `isFoldedUp` turns the lower half of them up.
std::vector<GmVec3> MakeSphereDirections(const CPlugPointsInSphereOpt& points, u32 count, bool isFoldedUp);
// Returns directions within the disc of a sun, around the z axis of `frame`. `degrees` is the radius of the disc.
std::vector<GmVec3> MakeSunDirections(const CPlugPointsInSphereOpt& points, u32 count, const GmMat3& frame,
                                      float degrees, bool isFoldedDown);
// Rotates a point of the square from -1 to 1, so that no two points of a regular grid stay in the same row.
GmVec2 TurnInSquare(GmVec2 place);
// Returns how many samples the surface of a lamp has in both directions: one row along a tube, otherwise a square.
// Returns nothing if the lamp's EmittingRadius or `count` is too small.
std::optional<std::array<u32, 2>> GetAreaGrid(const GxLightBall& light, u32 count);

// Gives each sample of sprites a shift and a direction. The shifts and directions are always the same, in the same
// order.
class CHmsSampleJitter {
public:
    struct SJitter {
        GmVec3 Offset{ 0, 0, -0.05f }, Direction{ 0, 0, -1 };
    };
    SJitter Get(u32 sampleIndex, u32 sampleCount);

private:
    std::optional<u32> m_Sample;
    u32 m_StartState = 0, m_EndState = 0; // the state of the random numbers before and after the numbers for m_Sample
};
