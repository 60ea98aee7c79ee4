#pragma once

#include "platform/types.h"

#include <span>

class CPlugModelMesh;
struct SPlugModelMeshMaterial;

// Leaves a mesh the material slots that it uses, each material once.
void CompactMaterials(CPlugModelMesh& mesh);

// For what draws the mesh: materials that look the same count as one.
void CompactMaterialsByLook(CPlugModelMesh& mesh);

// The same for a new mesh, whose parts refer to the slots of another one.
void SetUsedMaterials(CPlugModelMesh& mesh, std::span<const SPlugModelMeshMaterial> slots);
