#pragma once

#include "plug/model/model_tree.h"

// The geometry of an OBJ file: a node for each group, without materials. No content is refused. A value that cannot
// be read is that of the line before, and a number that names nothing stands for the first of its kind.
CMwNodRef<CPlugModelTree> ReadObjModel(std::string_view text);
