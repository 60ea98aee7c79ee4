#pragma once

#include "core/gm/gm_frustum.h"
#include "plug/physics/gm_surf_query.h"

// Finds what lies under the mouse in an editor, or within the rectangle that the user drags. Rays have directions of
// length 1.

inline constexpr u32 kNothingPicked = 0xFFFFFFFF;

struct SGmSurfPickResult {
    float DistAlongRay = std::numeric_limits<float>::max(); // the distance along the ray; negative behind its origin
    // Roughly the point where the ray enters the surface or, if it misses, the point of the surface that is nearest to
    // the ray.
    GmVec3 NearestPoint;
    s32 VertexIndex = -1; // for a mesh: the corner of the hit triangle with the greatest barycentric weight at the hit
};

struct SGmSurfPickItem : SGmSurfPlaced {
    u32 Id = 0;
    std::span<const u32> VertexIds = {}; // the id of each vertex, for a mesh whose vertices are picked one by one
};

// Finds where a ray meets a surface or comes nearest to it. Always returns true for spheres, capsules and circles.
// Returns true for a mesh if the ray meets it, and false for other shapes.
bool GmSurfFindNearestPoint(const GmLine& ray, const SGmSurfPlaced& target, SGmSurfPickResult* result);

// Returns the id of the item that the ray meets first. Also counts items that the ray misses by less than `tolerance`
// on the screen, which reaches from -1 to 1. If the item has VertexIds, returns the id of the picked vertex instead.
// Returns kNothingPicked if there is no such item in front of the ray's origin.
u32 GmSurfPickItems(const GmLine& ray, std::span<const SGmSurfPickItem> items, const GmMat4& projection,
                    float tolerance);

// Returns the ids of the items that reach into `volume`, and of the mesh vertices in `volume`, each id once. The volume
// stands at `frame`. A box only counts if its centre is in `volume`, a mesh only by its vertices, and other shapes only
// if they are spheres, capsules or circles.
CFastBuffer<u32> GmSurfSelectInVolume(const GmFrustum& volume, const GmIso4& frame,
                                      std::span<const SGmSurfPickItem> items);
