#pragma once

#include "plug/shading/library_material.h"

// Materials that items can use. One library is for items of all collections, each other library for items of a single
// collection.
struct SMaterialLibrary {
    CFastString Name;
    std::vector<SLibraryMaterial> Materials;
};
const std::vector<SMaterialLibrary>& GetMaterialLibraries();
const SMaterialLibrary* FindMaterialLibrary(std::string_view name);

// Lists every material with its UV layers and textures, for artists.
CFastString ListMaterials();
