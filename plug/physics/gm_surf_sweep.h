#pragma once

#include "core/gm/gm_distance.h"
#include "plug/physics/gm_surf_query.h"

// Finds when moving things and rays first meet the surfaces around them.

struct SGmSurfMoving : SGmSurfPlaced {
    GmVec3 Motion; // how far the surface moves during the step
};

struct SGmRay {
    GmVec3 Origin, Displacement;
};

struct SGmSurfFilter {
    u8 IgnoredSurfaceId = 0xFF;
    // If set, triangles are also met from behind. Moving boxes and polyhedra always meet both sides.
    bool IsTwoSided = false;
};

struct SGmSurfHit {
    float Time = 0;       // how far along the step or the ray the hit is, from 0 to 1
    GmVec3 Point, Normal; // the normal points towards what moves, or to the front of a triangle that a ray hits
    u8 SurfaceId = 0;
    const SGmSurfPlaced* Surf = nullptr;
    u32 Index = 0; // the index of the triangle that was hit, or of the sphere that a ray has hit
};

// Collects what one query or several find.
struct SGmSurfHitSet {
    float GetBestTime() const { return KeepsNearest && !Hits.empty() ? Hits[0].Time : kBeyond; }
    void AddOrReplace(const SGmSurfHit& hit);
    void AddPenetration(const GmVec3& pushOut);

    // The time of a miss: a little more than 1, so that a hit at the very end of the motion counts.
    static constexpr float kBeyond = 1.00001f;
    bool KeepsNearest = true; // if false, all hits are kept
    CFastBuffer<SGmSurfHit> Hits;
    bool IsPenetrating = false; // whether surfaces overlap at the start; moving spheres are not tested for it
    GmVec3 PushOut;             // moves the surface out of what it overlaps at the start, sometimes only in part
};

void GmSurfSweep(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                 const GmVec3& targetMotion, SGmSurfHitSet* hits);
void GmSurfCastRay(const SGmSurfFilter& filter, const SGmRay& ray, const SGmSurfPlaced& target,
                   const GmVec3& targetMotion, SGmSurfHitSet* hits);
// Finds the distance from the segment to the nearest sphere of `target`. Returns false if none is within `maxDistance`.
bool GmSurfFindDistanceToSpheres(const SGmSurfFilter& filter, const GmSegment& segment, float maxDistance,
                                 const SGmSurfPlaced& target, float* distance);
