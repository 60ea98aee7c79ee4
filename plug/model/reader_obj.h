#pragma once

#include "plug/model/model_tree.h"

// Reads the geometry of an OBJ file into a node for each group, without materials. No content is refused: a value that
// cannot be read is taken from the one before it, and a number that is out of range means the first element.
CMwNodRef<CPlugModelTree> ReadObjModel(std::string_view text);
