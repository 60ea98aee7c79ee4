#pragma once

#include "importer/convert_params.h"
#include "plug/geometry/visual_3d.h"

class CPlugModelMesh;

// The polygons of a mesh: more than one visual when they need more vertices than indices can name.
std::vector<CMwNodRef<CPlugVisual3D>> BuildTriangleVisuals(const CPlugModelMesh& mesh,
                                                           const SPlugModelConvertParams& params);
