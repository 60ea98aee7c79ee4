#pragma once

#include "plug/geometry/tree.h"

// Returns whether a tree shows only sprites and triangles without frames, and collides only with triangles. One visual
// or surface can hold several copies of these.
bool HasOnlyMergeableKinds(CPlugTree& source);

// Returns a single copy of `source`, to be added to `holder`. It has the geometry of a copy below each of `instances`,
// each in its place. Returns null if that is impossible, for example because there would be too many vertices or
// because a location cannot be inverted.
CMwNodRef<CPlugTree> MergeInstances(const CPlugTree& source, std::span<CPlugTree* const> instances,
                                    const CPlugTree& holder);

// Returns a copy of `tree` with nothing but its lights and the nodes that place them, or null if it has no lights.
// Lights in levels of detail are left out.
CMwNodRef<CPlugTree> CopyLights(const CPlugTree& tree);
