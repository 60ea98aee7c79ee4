#pragma once

#include "system/fids.h"

// Makes the solid of an artist's mesh and writes it into the folder, under the mesh's name. Null, and why, when that
// fails, and when the solid would replace one that the same command has written.
CMwNodRef<CSystemFid> ImportSolid(CSystemFid& source, CSystemFids& folder, bool withMaterials,
                                  std::vector<CMwNodRef<CSystemFid>>& written, CFastStringInt* error);
