#pragma once

#include "platform/types.h"

#include <span>

class CPlugModelMesh;
struct SPlugModelMeshMaterial;

// Removes the material slots that the mesh does not use, and those that repeat a material.
void CompactMaterials(CPlugModelMesh& mesh);

// Removes material slots as CompactMaterials does, but for meshes that are drawn: materials that have shaders count as
// one if they agree in these, in the surface id, in IsVisible and in IsShadowCaster.
void CompactMaterialsByLook(CPlugModelMesh& mesh);

// Does what CompactMaterials does, but for a new mesh whose parts refer to `slots`, the materials of another mesh.
void CopyUsedMaterials(CPlugModelMesh& mesh, std::span<const SPlugModelMeshMaterial> slots);
