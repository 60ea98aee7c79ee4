#pragma once

#include "plug/geometry/solid.h"
#include "plug/model/convert_params.h"
#include "plug/model/model.h"

// An imported model as the engine shows it. Whatever the error text then says, the conversion has failed.
CMwNodRef<CPlugSolid> ConvertModelToSolid(const CPlugModel& model, const SPlugModelConvertParams& params,
                                          CFastStringInt* error);
CMwNodRef<CPlugTree> ConvertModelTree(const CPlugModel& model, const SPlugModelConvertParams& params,
                                      CFastStringInt* error);
