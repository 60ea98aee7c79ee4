#pragma once

#include "core/text/text.h"
#include "plug/model/model_tree.h"

// Makes one mesh with levels of detail from the children that an artist has named "Wheel_LOD0", "Wheel_LOD1"... Does so
// for `node` and for all nodes below it. Children that have children themselves, or come after a missing level, stay as
// they are. `distances` tells up to where each level but the last is shown. Fails if a name tells a higher level than
// `distances` allows, or if such a child has several meshes.
SResult ProcessModelLods(CPlugModelTree& node, std::span<const float> distances);

// Warns of several levels of detail, because a solid shows them all at once. Also warns of damaged parts that cannot
// replace an intact one.
void WarnOfNamesInSolid(CPlugModelTree& model);
