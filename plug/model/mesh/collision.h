#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/placed.h"

class CPlugModelMesh;
class CPlugSurface;

// One mesh of all that things collide with, in the space around its parts; null when the parts are empty. The
// enlargement is that of CleanMesh.
CMwNodRef<CPlugModelMesh> MergeSurfaceMeshes(std::span<const SPlugPlaced<CPlugModelMesh>> meshes,
                                             const SPlugModelMeshTolerances& tolerances, float enlargement = 1);

// A surface for each sphere and ellipsoid and for the triangles of each mesh, but for what has no material or one that
// nothing collides with.
std::vector<SPlugPlaced<CPlugSurface>> BuildSurfaces(std::span<const SPlugPlaced<CPlugModelMesh>> meshes,
                                                     float enlargement = 1);

// A mesh as one surface. Its spheres and ellipsoids are there whatever their material is.
CMwNodRef<CPlugSurface> BuildCompoundSurface(const CPlugModelMesh& mesh);
