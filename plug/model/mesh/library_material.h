#pragma once

#include "core/text/text.h"
#include "plug/shading/library_material.h"

class CPlugMaterial;
class CPlugModelMesh;

// Gives a mesh of one material the UV layers and tangents that its library material needs. Returns null, and writes the
// reason to `error`, if the mesh or the library lacks something.
const SLibraryMaterial* PrepareForLibraryMaterial(CPlugModelMesh& mesh, std::span<const SLibraryMaterial> library,
                                                  CFastStringInt* error);

// Gives the mesh the UV layers and tangents that `material` needs. Returns false, and writes the reason to `error`, if
// the mesh has too few UV layers.
bool PrepareForMaterial(CPlugModelMesh& mesh, CPlugMaterial& material, CFastStringInt* error);
