#pragma once

#include "plug/model/model_tree.h"

struct SImportedMaterialFolders;

// Reads the model in a .3ds file. Returns null if the file is damaged, too large or no .3ds file. A mesh only appears
// if a node of the file's keyframer shows it, so a file without such nodes gives an empty model. Without
// `isImportMaterials`, the meshes have no materials. With it, the materials are only names or, if `materialFiles` is
// given, those that the texts in these folders describe.
CMwNodRef<CPlugModelTree> Read3dsModel(std::span<const u8> file, bool isImportMaterials,
                                       const SImportedMaterialFolders* materialFiles = nullptr);
