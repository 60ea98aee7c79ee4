#pragma once

#include "plug/character/body_path.h"
#include "plug/physics/gm_surf.h"

class CHmsCollZone;

// How a body walks.
struct SBodyWalk {
    float Speed = 7;          // in metres per second
    u32 PeriodMs = 50;        // from one point of the path to the next
    float GroundSearchHeight; // how far above the straight line the search for the ground starts
    GmSurfRef Shape = {};     // the body's shape, with the origin at its feet; null: the body passes through everything
};

// Returns the path of a body that walks straight on, over the ground as it is. Returns null if there is no ground
// somewhere, or if the body does not get through.
CMwNodRef<CPlugBodyPath> SampleStraightPath(const CHmsCollZone& zone, const SBodyWalk& walk, const GmVec3& from,
                                            const GmVec3& to);
