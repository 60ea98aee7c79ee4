#pragma once

#include "plug/geometry/tree.h"

// Whether all that a tree shows and collides with is triangles and sprites, which one visual or surface can hold
// several times.
bool HasMergeableKinds(CPlugTree& source);

// A copy for the holder that looks and feels like a copy under each of the instances. Null where the vertices would be
// too many, or a place is flat.
CMwNodRef<CPlugTree> MergeInstances(const CPlugTree& source, std::span<CPlugTree* const> instances,
                                    const CPlugTree& holder);

// A copy with nothing but the lights and the nodes that place them; null without lights. Those in levels of detail
// do not count.
CMwNodRef<CPlugTree> CopyLights(const CPlugTree& tree);
