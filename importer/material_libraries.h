#pragma once

#include "plug/shading/library_material.h"

// The materials that come with the program: one library for everything, and one for each collection that has its own.
struct SMaterialLibrary {
    CFastString Name;
    std::vector<SLibraryMaterial> Materials;
};
const std::vector<SMaterialLibrary>& GetMaterialLibraries();
const SMaterialLibrary* FindMaterialLibrary(std::string_view name);

// Lists every material with its UV layers and textures, for artists.
CFastString ListMaterials();
