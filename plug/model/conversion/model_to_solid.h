#pragma once

#include "plug/geometry/solid.h"
#include "plug/model/convert_params.h"
#include "plug/model/model.h"

// Convert an imported model into what the engine shows. The result is never null, but lacks what could not be
// converted: `whyIncomplete` or the log tells why.
CMwNodRef<CPlugSolid> ConvertModelToSolid(const CPlugModel& model, const SPlugModelConvertParams& params,
                                          CFastStringInt* whyIncomplete);
CMwNodRef<CPlugTree> ConvertModelTree(const CPlugModel& model, const SPlugModelConvertParams& params,
                                      CFastStringInt* whyIncomplete);
