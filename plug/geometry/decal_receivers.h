#pragma once

#include "plug/geometry/tree.h"

// The triangles of one visual, with all that decals on its bitmap need.
struct SDecalReceiver {
    struct SVertex {
        GmVec3 Position, Normal, Tangent;
        GmVec2 Uv; // the place in the bitmap
        GmVec2 LightMapUv;
    };

    const CPlugBitmap* SurfaceBitmap = nullptr;
    GmIso4 Location; // from the space of the vertices to that of the scene
    bool HasLightMap = false;
    std::vector<SVertex> Vertices;
    std::vector<u32> Indices;
};

// Returns a receiver for each tree, from `root` down, that takes decals. A hidden tree takes none, but trees below it
// may. `location` places the space around `root`. A shader takes decals through its first bitmap, with the texture
// coordinates that its sampler finds in the mesh or generates.
std::vector<SDecalReceiver> CollectDecalReceivers(CPlugTree& root, const GmIso4& location);
