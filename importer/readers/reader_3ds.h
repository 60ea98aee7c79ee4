#pragma once

#include "plug/model/model_tree.h"

struct SImportedMaterialFolders;

// The model in a .3ds file; null when the file is damaged or something else. A mesh appears where a node of the
// file's keyframer places it, so a file without those gives an empty model. With folders, the materials are
// those that their texts there describe; else they are names.
CMwNodRef<CPlugModelTree> Read3dsModel(std::span<const u8> file, bool isImportMaterials,
                                       const SImportedMaterialFolders* materialFiles = nullptr);
