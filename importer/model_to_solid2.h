#pragma once

#include "plug/geometry/solid2_model.h"
#include "plug/model/convert_params.h"
#include "plug/model/model.h"
#include "plug/shading/library_material.h"

// Converts an imported model into the form that items have. Materials that are only names are looked up in `library`.
// Returns null, with the reason in `error`, if that fails.
CMwNodRef<CPlugSolid2Model> ConvertModelTreeToSolid2Model(const CPlugModel& model,
                                                          const SPlugModelConvertParams& params,
                                                          std::span<const SLibraryMaterial> library,
                                                          CFastStringInt* error);
