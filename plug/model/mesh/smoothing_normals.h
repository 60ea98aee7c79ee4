#pragma once

#include "plug/model/model_mesh.h"

// Upwards where the polygon's first three corners lie on a line.
GmVec3 PolygonFaceNormal(std::span<const u32> vertices, std::span<const GmVec3> positions);

// Polygons that share a smoothing group look like one round surface, the others keep their edges. Works on meshes with
// smoothing groups and normals alone.
void ComputeSmoothingNormals(CPlugModelMesh& mesh);
