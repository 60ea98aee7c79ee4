#pragma once

#include "importer/import_run.h"
#include "system/fids.h"

class CPlugSolid;

// Makes the solid of an artist's mesh and writes it into the folder, under the mesh's name. Returns this file. `kept`
// gets the solid itself.
SMwNodResult<CSystemFid> ImportSolid(CSystemFid& source, CSystemFids& folder, bool with3dsMaterials, CImportRun& run,
                                     CMwNodRef<CPlugSolid>* kept = nullptr);

// Returns false if no part of the solid has a mesh.
bool ShowsSomething(const CPlugSolid& solid);
