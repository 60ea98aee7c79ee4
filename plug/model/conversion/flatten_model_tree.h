#pragma once

#include "plug/model/model_tree.h"

// Returns a copy of `tree` with only the root and the nodes that have OptimIsKeepTree. The content of the others goes
// into the nearest kept node above. `damagePartPrefix` marks the damaged forms of other nodes: with '_', the mesh of
// "_Door" becomes the second frame of the mesh of "Door" beside it. `unpairedDamageParts` tells of pairs whose meshes
// do not match. No mesh of the source changes.
CMwNodRef<CPlugModelTree> FlattenModelTree(const CPlugModelTree& tree, char damagePartPrefix,
                                           CFastStringInt* unpairedDamageParts);
