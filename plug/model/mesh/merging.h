#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/model_tree.h"

// One new mesh of meshes of one format. With sub-influences each of them becomes a bone of its name. The enlargement is
// that of CleanMesh, which runs when there are several.
CMwNodRef<CPlugModelMesh> MergeMeshes(std::span<const SPlugPlaced<CPlugModelMesh>> meshes, bool isCreateSubInfluences,
                                      const SPlugModelMeshTolerances& tolerances, float enlargement = 1);

// Adds the vertices and elements of a mesh of the same format, whose own indices change by it.
void AppendMesh(CPlugModelMesh& mesh, CPlugModelMesh& part);

// Leaves a node as few meshes as can show the same. Its former meshes stay as they are; what needs no change is shared.
void MergeNodeLodMeshes(CPlugModelTree& node, const SPlugModelMeshTolerances& tolerances);
