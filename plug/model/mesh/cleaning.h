#pragma once

#include "core/gm/gm.h"
#include "plug/model/convert_params.h"

class CPlugModelMesh;

// Removes unused materials and vertices, and polygons that have no area or a vertex twice. Joins vertices that lie
// together. The tolerances for positions and areas are measured in the whole model: `scaleInModel` tells how many times
// larger the mesh is there than in its own space.
void CleanMesh(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float scaleInModel = 1);

// Returns by how much `location` enlarges what stands in it, or 1 if it makes things smaller.
float GetScaleInModel(const GmMat3& location);

// Steps of CleanMesh. They do not change meshes with sprites or lines. The steps for vertices do not change meshes with
// blend shapes either.
void RemoveUnusedVertices(CPlugModelMesh& mesh);
void RemoveDegeneratePolygons(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float scaleInModel = 1);
// Joins vertices that lie together, and removes the polygons that lose a corner or their area by it.
void WeldVertices(CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, float scaleInModel = 1);
