#pragma once

#include "plug/geometry/visuals/visual_3d.h"
#include "plug/model/convert_params.h"

class CPlugModelMesh;

using CVisualList = std::vector<CMwNodRef<CPlugVisual3D>>;

// The polygons of a mesh: more than one visual when they need more vertices than indices can name.
CVisualList BuildTriangleVisuals(const CPlugModelMesh& mesh, const SPlugModelConvertParams& params);
