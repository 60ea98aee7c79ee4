#pragma once

#include "core/gm/gm_box_tree.h"
#include "core/nod.h"

// Gives the quads of a map's outline a thickness: each becomes a closed box, sorted by the axis that it faces most.
struct SHmsQuadShell {
    static constexpr u32 kMaxDrawnQuads = 8192; // for each axis: as many as indices can name
    struct SQuad {
        GmBoxAligned Box;
        u32 IndexOffset; // in pairs of indices
        u32 FirstVertex;
    };
    struct SAxis {
        // A vertex is its position and, as four texture coordinates, the plane of the quad.
        CMwNodRef<CPlugVisualIndexedTriangles> Visual;
        std::vector<SQuad> Quads;
    };

    void Build(CPlugVisual3D* quads); // `quads` has four vertices for each quad

    bool IsEnabled = false;
    float OuterDistance = 0, InnerDistance = 0;
    CMwNodRef<CPlugVisual3D> Source;
    std::array<SAxis, 3> Axes;
    GmBoxTree Tree; // names each quad by four times its place in its axis, plus the axis
};
