#pragma once

#include "core/buffer.h"
#include "core/nod.h"

class CPlugModelMesh;

// The elements of a mesh that become a mesh of their own, in this order.
struct SMeshSelection {
    std::vector<u32> Polygons, Sprites, Lines;
};

using CMeshList = std::vector<CMwNodRef<CPlugModelMesh>>;

// New meshes with the vertices and materials that their elements use.
CMeshList ExtractSubMeshes(const CPlugModelMesh& mesh, std::span<const SMeshSelection> selections);

// One mesh per material slot, also for an unused one, then one for what has no material. Lines go with the first slot.
CMeshList SplitMeshByMaterial(CPlugModelMesh& mesh);

// Meshes of fewer vertices than the limit. A mesh that fits stays whole.
CMeshList SplitMeshByVertexLimit(CPlugModelMesh& mesh, u32 limit = 0x10000);
