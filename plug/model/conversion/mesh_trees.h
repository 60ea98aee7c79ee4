#pragma once

#include "plug/geometry/tree.h"
#include "plug/model/convert_params.h"

class CPlugModelLodMesh;
class CPlugModelMesh;

// Adds trees below `tree` that show a mesh in all its levels of detail.
void ExportLodMeshTrees(const CPlugModelLodMesh& lodMesh, const GmIso4& location, CPlugTree& tree,
                        const SPlugModelConvertParams& params);

// Shows a mesh, with its vertices moved by `location`: in `treeOrParent` itself, or in a tree below it for each visual
// that the mesh needs.
void ExportMeshTrees(CPlugModelMesh& mesh, const GmIso4& location, CPlugTree& treeOrParent,
                     const SPlugModelConvertParams& params);
