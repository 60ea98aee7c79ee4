#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

class CPlugModelLodMesh;

// Cuts `lodMesh` along its grid in the scene, where `location` is its place. Returns a new lod mesh for each cell that
// holds something, with the same levels of detail.
std::vector<CMwNodRef<CPlugModelLodMesh>> SplitLodMeshByGrid(const CPlugModelLodMesh& lodMesh, const GmIso4& location);
