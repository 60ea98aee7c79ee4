#pragma once

#include "plug/model/model_tree.h"

// The scene of a Collada file; null, with the reason, when it has none that can be read.
CMwNodRef<CPlugModelTree> ReadColladaModel(std::string_view text, CFastStringInt* error);
