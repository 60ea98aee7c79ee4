#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/model_mesh.h"

inline constexpr u32 kNoVertex = 0xFFFFFFFF;

// The vertices that a visual needs for the corners of a mesh. Corners at one position share a vertex when all that they
// carry nearly agrees; the vertex then has their mean. What the corners do not carry has an empty list.
struct SWeldedCorners {
    std::vector<u32> Positions; // of the vertices, in the mesh
    std::vector<GmVec3> Normals;
    std::vector<GmVec4> Colors;
    std::vector<GmVec2> Uvs;         // the layers of a vertex stand together
    std::vector<u32> CornerVertices; // polygon after polygon
};
SWeldedCorners WeldCorners(const CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, bool withTangents);
