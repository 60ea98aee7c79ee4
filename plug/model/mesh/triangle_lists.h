#pragma once

#include "plug/model/mesh/corner_welding.h"

// Triangles and the welded vertices that they need; the indices count within those.
struct STriangleList {
    std::vector<u32> Indices;
    std::vector<u32> Vertices;
};

// The polygons of a mesh, in as many lists as need no more vertices than that. Takes over the vertices of the corners.
std::vector<STriangleList> MakeTriangleLists(const CPlugModelMesh& mesh, SWeldedCorners& welded, u32 maxVertexCount);

// For the caches of graphics cards.
void OptimizeFaceAndVertexOrder(STriangleList& triangles);
