#pragma once

#include "core/gm/gm_box_tree.h"
#include "core/nod.h"

// Gives quads a thickness: each quad becomes a closed box. The boxes are sorted by the axis that their quad faces most.
struct SHmsQuadShell {
    // The limit for each axis: indices can name 65,536 vertices, and the box of a quad has 8.
    static constexpr u32 kMaxDrawnQuadsPerAxis = 8192;
    struct SQuad {
        GmBoxAligned Box;
        u32 FirstIndexPair; // where the indices of the quad's box begin, counted in pairs
        u32 FirstVertex;
    };
    struct SQuadGroup {
        // A vertex is its position and, as four texture coordinates, the plane of the quad.
        CMwNodRef<CPlugVisualIndexedTriangles> Visual;
        std::vector<SQuad> Quads;
    };

    void Build(CPlugVisual3D* quads); // `quads` has four vertices for each quad

    bool IsEnabled = false;
    float OutwardThickness = 0, InwardThickness = 0;
    CMwNodRef<CPlugVisual3D> Source;
    std::array<SQuadGroup, 3> GroupsByAxis;
    GmBoxTree Tree; // holds all quads; the value of a quad is 4 * its index in GroupsByAxis[axis] + axis
};
