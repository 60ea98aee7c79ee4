#pragma once

#include "plug/model/model.h"
#include "system/fid.h"

// Reads the model in an artist's file, by the reader for the file's extension. Returns null, with the reason in
// `error`, if it cannot be read.
CMwNodRef<CPlugModel> LoadModelByExtension(CSystemFid& fid, bool with3dsMaterials, CFastStringInt* error);
