#pragma once

#include "core/text/text.h"
#include "plug/model/model_tree.h"

// Artists name the levels of detail of a thing "Wheel_LOD0", "Wheel_LOD1"... Below each node, such children become the
// levels of one mesh, but not those that have children themselves or come after a missing level. Each level but the
// last is shown up to its distance, so there can be one level more than distances. Returns false, with the reason in
// `error`, if there are more, or a level has several meshes in one node.
bool ProcessModelLods(CPlugModelTree& node, std::span<const float> distances, CFastStringInt* error);

// Warns of parts named _LOD1 or higher, because a solid shows all levels of detail at once. Also warns of damaged parts
// that cannot replace an intact one.
void WarnOfNamesInSolid(CPlugModelTree& model);
