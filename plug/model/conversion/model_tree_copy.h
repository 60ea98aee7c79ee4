#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/model.h"
#include "plug/model/model_tree.h"

// Returns a copy of a node without its meshes, generators and children.
CMwNodRef<CPlugModelTree> CopyModelTreeNodeProperties(const CPlugModelTree& node);

// Returns a copy of `tree` that the conversion can change. The copy shares the meshes of the source. Models among the
// generators are replaced by copies of their trees, each with its own LodMeshes and an InstanceIndex.
CMwNodRef<CPlugModelTree> CloneModelTreeWithInstances(const CPlugModelTree& tree);

// Returns what CloneModelTreeWithInstances makes of the model's tree. With IsModelUsedUp, also removes the LodMeshes
// from the model's own tree. Then only the copy holds these meshes, so that the conversion can change them in place.
CMwNodRef<CPlugModelTree> CloneTreeAndEmptyUsedUpModel(const CPlugModel& model, const SPlugModelConvertParams& params);

// Returns the meshes of the finest levels of detail. Their locations include that of the root.
std::vector<SPlugPlaced<CPlugModelMesh>> CollectModelTreeMeshes(CPlugModelTree& root);
