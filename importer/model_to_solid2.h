#pragma once

#include "plug/geometry/solid2_model.h"
#include "plug/model/convert_params.h"
#include "plug/model/model.h"
#include "plug/shading/library_material.h"

// An imported model as items have it, with materials of the library. Null, and why, when the conversion fails.
CMwNodRef<CPlugSolid2Model> ConvertModelTreeToSolid2Model(const CPlugModel& model,
                                                          const SPlugModelConvertParams& params,
                                                          std::span<const SLibraryMaterial> library,
                                                          CFastStringInt* error);
