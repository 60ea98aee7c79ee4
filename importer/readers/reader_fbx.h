#pragma once

#include "plug/model/model_tree.h"

// The scene of an FBX file, whose path is for the messages. Null, with the reason, when it cannot be read; without a
// reason when it has no meshes.
CMwNodRef<CPlugModelTree> ReadFbxModel(std::string_view file, std::u16string_view path, CFastStringInt* error);
