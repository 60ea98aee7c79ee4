#pragma once

#include "plug/model/model_mesh.h"

// Returns the normal of a polygon's first three corners, or upwards if they lie on a line.
GmVec3 PolygonFaceNormal(std::span<const u32> vertices, std::span<const GmVec3> positions);

// Computes normals with which polygons that share a smoothing group look like one round surface, while the others keep
// their edges. Does nothing unless the mesh has smoothing groups and normals.
void ComputeSmoothingNormals(CPlugModelMesh& mesh);
