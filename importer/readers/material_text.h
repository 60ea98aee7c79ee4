#pragma once

#include "plug/file/bitmap.h"

#include <set>

// A material can be made from a text of "key=value" lines. "Name" gives the path of an existing material. If it is
// there, it is taken, and the rest of the text is not read. "Model" gives the path of a material that a new one is made
// from. The later keys then name textures and values of the new one. Paths of materials count from the data folder, and
// those of images from MaterialFolder. None leads out of the data folder.

struct SImportedMaterialFolders {  // each path is empty, or ended by a separator
    CFastStringInt MaterialFolder; // the folder of the texts and their images, from the data folder on
    // If set, the images are copied into this folder, and the materials use the copies.
    CFastStringInt TextureCopyFolder;
};

struct SImportedTextureParams {
    bool IsCheckTexAddress = false; // also sets TexAddress for textures that exist already
    EPlugTexAddress TexAddress = EPlugTexAddress::Wrap;
    // If this set is given, the TexAddress of its images is not checked again, and new images are added to the set.
    std::set<CFastStringInt>* ImagesWithCheckedTexAddress = nullptr;
};

// ReadMaterialTextFile() and ParseMaterialText() return null if the text makes no material, the former also if there is
// no such file.
CMwNodRef<CPlugMaterial> ReadMaterialTextFile(std::u16string_view fileName, const SImportedMaterialFolders& folders,
                                              const SImportedTextureParams& params = {});
CMwNodRef<CPlugMaterial> ParseMaterialText(std::string_view text, const SImportedMaterialFolders& folders,
                                           const SImportedTextureParams& params = {});

// Returns the texture beside an image, or beside the folder "Image" that holds it. A missing texture is made. Returns
// null if that fails, or if there is no such image.
CSystemFid* ExportImportedTexture(const CFastStringInt& imagePath, const SImportedTextureParams& params);
