#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/model_tree.h"

// Makes one new mesh of meshes that have the same format. If there are several, CleanMesh cleans the result with
// `scaleInModel`, and with `turnsMeshesIntoBones` each former mesh becomes a bone with its name.
CMwNodRef<CPlugModelMesh> MergeMeshes(std::span<const SPlugPlaced<CPlugModelMesh>> meshes, bool turnsMeshesIntoBones,
                                      const SPlugModelMeshTolerances& tolerances, float scaleInModel = 1);

// Adds the vertices and elements of `part` to `mesh`. Both meshes must have the same format, except that the polygons
// and sprites of `part` may have further lists, which are left out. AppendMesh also changes the indices in `part`.
void AppendMesh(CPlugModelMesh& mesh, CPlugModelMesh& part);

// Merges the meshes of a node that have the same format and options, but neither frames nor blend shapes. A mesh that
// is also held outside this node is copied before it changes. Meshes that need no change are shared.
void MergeNodeLodMeshes(CPlugModelTree& node, const SPlugModelMeshTolerances& tolerances);
