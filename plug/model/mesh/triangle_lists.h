#pragma once

#include "plug/model/mesh/corner_welding.h"

// Triangles, and the welded vertices that they need. The indices are positions in `WeldedVertices`.
struct STriangleList {
    std::vector<u32> Indices;
    std::vector<u32> WeldedVertices;
};

// Makes triangles of the polygons of a mesh, in as many lists as are needed for `maxVertexCount` vertices in each.
// `welded.CornerVertices` is empty afterwards.
std::vector<STriangleList> MakeTriangleLists(const CPlugModelMesh& mesh, SWeldedCorners& welded, u32 maxVertexCount);

// Puts triangles and vertices into an order that suits the caches of graphics cards.
void OptimizeFaceAndVertexOrder(STriangleList& triangles);
