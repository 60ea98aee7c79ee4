#pragma once

#include "importer/import_run.h"
#include "system/fids.h"

class CPlugSolid;

// Makes the solid of an artist's mesh and writes it into the folder, under the mesh's name. Returns null, with the
// reason in `error`, if that fails. `kept` gets the solid itself.
CMwNodRef<CSystemFid> ImportSolid(CSystemFid& source, CSystemFids& folder, bool with3dsMaterials, CImportRun& run,
                                  CFastStringInt* error, CMwNodRef<CPlugSolid>* kept = nullptr);
