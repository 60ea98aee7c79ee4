#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

class CPlugModelLodMesh;

// Splits `lodMesh` by the cells of its grid. For polygons, the grid lies in the space of the model, where `location` is
// the place of `lodMesh`; for sprites and lines, it lies in the space of their mesh. Each polygon goes whole into the
// cell of its center. Returns a new lod mesh for each cell that holds something, with the same levels of detail.
std::vector<CMwNodRef<CPlugModelLodMesh>> SplitLodMeshByGrid(const CPlugModelLodMesh& lodMesh, const GmIso4& location);
