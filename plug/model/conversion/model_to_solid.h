#pragma once

#include "plug/geometry/solid.h"
#include "plug/model/convert_params.h"
#include "plug/model/model.h"

// These functions convert an imported model into what the engine shows. If they write anything to `error`, the
// conversion has failed.
CMwNodRef<CPlugSolid> ConvertModelToSolid(const CPlugModel& model, const SPlugModelConvertParams& params,
                                          CFastStringInt* error);
CMwNodRef<CPlugTree> ConvertModelTree(const CPlugModel& model, const SPlugModelConvertParams& params,
                                      CFastStringInt* error);
