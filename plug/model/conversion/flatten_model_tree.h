#pragma once

#include "plug/model/model_tree.h"

// A copy with the nodes to keep alone: what the others hold goes into the nearest kept node above. With a prefix,
// "_Door" becomes the second frame of the mesh of "Door" beside it, and the error text tells where that cannot be. No
// mesh of the source changes.
CMwNodRef<CPlugModelTree> FlattenModelTree(const CPlugModelTree& tree, char damagePartPrefix, CFastStringInt* error);
