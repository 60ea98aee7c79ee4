#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

class CPlugModelLodMesh;

// Cuts a thing along its grid in the scene, in which the location places it: for each cell that holds something a new
// one, with the levels of the whole.
std::vector<CMwNodRef<CPlugModelLodMesh>> SplitLodMeshByGrid(const CPlugModelLodMesh& lodMesh, const GmIso4& location);
