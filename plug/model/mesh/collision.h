#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/placed.h"

class CPlugModelMesh;
class CPlugSurface;

// Merges the meshes that things collide with into one. Moves their vertices to their locations, so that the merged mesh
// needs no location. Returns null if all meshes are empty. CleanMesh explains `scaleInModel`.
CMwNodRef<CPlugModelMesh> MergeSurfaceMeshes(std::span<const SPlugPlaced<CPlugModelMesh>> meshes,
                                             const SPlugModelMeshTolerances& tolerances, float scaleInModel = 1);

// Returns a surface for each sphere and ellipsoid, and one for the triangles of each mesh. Leaves out what has no
// material, or one that nothing collides with.
std::vector<SPlugPlaced<CPlugSurface>> BuildSurfaces(std::span<const SPlugPlaced<CPlugModelMesh>> meshes,
                                                     float scaleInModel = 1);

// Turns a mesh into one surface. Spheres and ellipsoids are included whatever their material is.
CMwNodRef<CPlugSurface> BuildCompoundSurface(const CPlugModelMesh& mesh);
