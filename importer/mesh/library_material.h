#pragma once

#include "core/text/text.h"
#include "plug/shading/library_material.h"

class CPlugModelMesh;

// The material of the library that an artist's material stands for: "TDSN", or "_TDSN_Rock" with textures of its own.
// Null, and why, when there is none.
const SLibraryMaterial* FindLibraryMaterial(CMwId name, std::span<const SLibraryMaterial> library,
                                            CFastStringInt* error);

// Gives a mesh of one material the UV layers and tangents that its library material needs. Null, and why, when the mesh
// lacks something.
const SLibraryMaterial* PrepareForLibraryMaterial(CPlugModelMesh& mesh, std::span<const SLibraryMaterial> library,
                                                  CFastStringInt* error);
