#pragma once

#include "plug/model/model_tree.h"

// Reads the geometry of an OBJ file, without materials. Each group with faces becomes a node. No content is refused: a
// value that cannot be read is taken from the one before it in the group, if there is one, and a number beyond the last
// element means the first one.
CMwNodRef<CPlugModelTree> ReadObjModel(std::string_view text);
