#pragma once

#include "plug/geometry/tree.h"

// Returns whether a tree shows only sprites and triangles without frames, and collides only with triangles.
// MergeInstances can only merge copies of such a tree.
bool HasOnlyMergeableKinds(CPlugTree& source);

// Returns one tree that replaces a copy of `source` below each of `instances`: it holds the geometry of all these
// copies, each in its place. The caller adds the tree to `holder`. Returns null if merging is impossible, for example
// because there would be too many vertices or because a location cannot be inverted.
CMwNodRef<CPlugTree> MergeInstances(const CPlugTree& source, std::span<CPlugTree* const> instances,
                                    const CPlugTree& holder);

// Returns a copy of `tree` with nothing but its lights and the nodes that place them, or null if it has no lights.
// Lights in levels of detail are left out.
CMwNodRef<CPlugTree> CopyLights(const CPlugTree& tree);
