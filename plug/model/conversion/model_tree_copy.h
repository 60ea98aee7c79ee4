#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/model.h"
#include "plug/model/model_tree.h"

// A node like another one, but without meshes, generators and children.
CMwNodRef<CPlugModelTree> CopyModelTreeNodeProperties(const CPlugModelTree& node);

// A copy for the conversion to change: its meshes are those of the source. The trees of models that stand among the
// generators become part of it, each with meshes of its own and numbered by its InstanceIndex.
CMwNodRef<CPlugModelTree> CloneModelTreeWithInstances(const CPlugModelTree& tree);

// The same of a model, whose own tree goes without its meshes when it is used up: only so can these be changed in
// place.
CMwNodRef<CPlugModelTree> TakeModelTree(const CPlugModel& model, const SPlugModelConvertParams& params);

// The meshes of the finest levels of detail, placed in the space around the root.
std::vector<SPlugPlaced<CPlugModelMesh>> CollectModelTreeMeshes(CPlugModelTree& root);
