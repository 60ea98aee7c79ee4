#pragma once

#include "plug/model/model_tree.h"

// Reads the scene of a Collada file. Returns null, with the reason in `error`, if the file has no scene that can be
// read.
CMwNodRef<CPlugModelTree> ReadColladaModel(std::string_view text, CFastStringInt* error);
