#pragma once

#include "core/text/text.h"
#include "plug/model/model_tree.h"

// Artists name the levels of detail of a thing "Wheel_LOD0", "Wheel_LOD1"... Below each node, such children become the
// levels of one mesh. Each level but the last is shown up to its distance; there cannot be more than one beyond them.
bool ProcessModelLods(CPlugModelTree& node, std::span<const float> distances, CFastStringInt* error);

// Tells of levels of detail, which a solid shows all at once, and of damaged parts that have no intact one.
void NoteNamesInSolid(CPlugModelTree& model);
