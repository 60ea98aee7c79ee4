#pragma once

#include "plug/model/model.h"
#include "system/fid.h"

// The model in an artist's file, by the reader for the file's extension. Null, and why, when it cannot be read.
CMwNodRef<CPlugModel> LoadModelByExtension(CSystemFid& fid, bool withMaterials, CFastStringInt* error);
