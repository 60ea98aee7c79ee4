#pragma once

#include "plug/file/bitmap.h"

#include <set>

// A material from a text of "key=value" lines. "Name" gives an existing material and ends the text. "Model" begins a
// new one, whose textures and values the later keys name. All paths are those of the data folder, and none leads out.

struct SImportedMaterialFolders {     // empty, or ended by a separator
    CFastStringInt MaterialFolder;    // of the texts and their images
    CFastStringInt TextureCopyFolder; // given: the images are copied there, and used from there
};

struct SImportedTextureParams {
    bool IsCheckTexAddress = false; // also of the textures that exist
    EPlugTexAddress TexAddress = EPlugTexAddress::Wrap;
    std::set<CFastStringInt>* CheckedImages = nullptr; // given: each is checked once
};

// Null when there is no such file, or it makes no material.
CMwNodRef<CPlugMaterial> ReadMaterialTextFile(std::u16string_view fileName, const SImportedMaterialFolders& folders,
                                              const SImportedTextureParams& params = {});
CMwNodRef<CPlugMaterial> ParseMaterialText(std::string_view text, const SImportedMaterialFolders& folders,
                                           const SImportedTextureParams& params = {});

// The texture beside an image, or beside its folder "Image"; made when it is missing. Null when that fails.
CSystemFid* ExportImportedTexture(const CFastStringInt& imagePath, const SImportedTextureParams& params);
