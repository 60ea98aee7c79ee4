#pragma once

#include "plug/model/model.h"
#include "system/fid.h"

// Reads the model in an artist's file, by the reader for the file's extension.
SMwNodResult<CPlugModel> LoadModelByExtension(CSystemFid& fid, bool with3dsMaterials);
