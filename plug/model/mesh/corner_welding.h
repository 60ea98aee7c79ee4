#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/model_mesh.h"

inline constexpr u32 kNoVertex = 0xFFFFFFFF;

// The vertices that a visual needs for the corners of a mesh. Corners at one position share a vertex if all their
// values nearly agree; the vertex then has the mean values. Lists of values that the corners do not have are empty.
struct SWeldedCorners {
    std::vector<u32> PositionIndices; // for each vertex, the index of its position in the mesh
    std::vector<GmVec3> Normals;
    std::vector<GmVec4> Colors;
    std::vector<GmVec2> UvsByVertex; // the layers of a vertex stand together
    std::vector<u32> CornerVertices; // the vertex of each corner, polygon after polygon
};
SWeldedCorners WeldCorners(const CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, bool withTangents);
