#pragma once

#include "core/gm/gm_frustum.h"
#include "plug/physics/gm_surf_query.h"

// What lies under the mouse of an editor, or within the rectangle that it drags. Rays have directions of length 1.

inline constexpr u32 kNothingPicked = 0xFFFFFFFF;

struct SGmSurfPickResult {
    float Time = std::numeric_limits<float>::max(); // along the ray; negative behind its origin
    GmVec3 Point;                                   // where the ray enters, or what is nearest to one that passes by
    s32 VertexIndex = -1;                           // of a mesh: the nearest corner of the triangle
};

struct SGmSurfPickItem : SGmSurfPlaced {
    u32 Id = 0;
    std::span<const u32> VertexIds = {}; // for a mesh whose vertices are picked one by one
};

// Spheres, capsules and circles always answer, a mesh when the ray meets it, other shapes never.
bool GmSurfPick(const GmLine& ray, const SGmSurfPlaced& target, SGmSurfPickResult* result);

// The id of the nearest item among those that lie within the tolerance of the ray on the screen.
u32 GmSurfPickItems(const GmLine& ray, std::span<const SGmSurfPickItem> items, const GmMat4& projection,
                    float tolerance);

// The ids of what reaches into the volume, each once, in the order of the items.
CFastBuffer<u32> GmSurfSelectInVolume(const GmFrustum& volume, const GmIso4& frame,
                                      std::span<const SGmSurfPickItem> items);
