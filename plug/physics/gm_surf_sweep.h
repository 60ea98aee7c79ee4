#pragma once

#include "core/gm/gm_distance.h"
#include "plug/physics/gm_surf_query.h"

// When moving things and rays first meet the surfaces around them.

struct SGmSurfMoving : SGmSurfPlaced {
    GmVec3 Motion; // during the step
};

struct SGmRay {
    GmVec3 Origin, Displacement;
};

struct SGmSurfFilter {
    u8 IgnoredSurfaceId = 0xFF;
    bool IsTwoSided = false; // triangles are met from behind too
};

struct SGmSurfHit {
    float Time = 0;       // 0 to 1: the step, or the ray
    GmVec3 Point, Normal; // towards what moves
    u8 SurfaceId = 0;
    const SGmSurfPlaced* Surf = nullptr;
    u32 Index = 0; // of the triangle, or of the sphere that a ray meets
};

// Collects what one query or several find.
struct SGmSurfHitSet {
    float GetBestTime() const { return KeepsNearest && !Hits.empty() ? Hits[0].Time : kBeyond; }
    void Add(const SGmSurfHit& hit);
    void AddPenetration(const GmVec3& pushOut);

    static constexpr float kBeyond = 1.00001f; // a hit at the very end counts
    bool KeepsNearest = true;                  // or all
    CFastBuffer<SGmSurfHit> Hits;
    bool IsPenetrating = false; // from the start
    GmVec3 PushOut;             // out of all that it lies in
};

void GmSurfSweep(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                 const GmVec3& targetMotion, SGmSurfHitSet* hits);
void GmSurfCastRay(const SGmSurfFilter& filter, const SGmRay& ray, const SGmSurfPlaced& target,
                   const GmVec3& targetMotion, SGmSurfHitSet* hits);
// The distance from the segment to a sphere or the nearest of several; false when none is within the greatest one.
bool GmSurfFindDistance(const SGmSurfFilter& filter, const GmSegment& segment, float maxDistance,
                        const SGmSurfPlaced& target, float* distance);
