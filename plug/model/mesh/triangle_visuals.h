#pragma once

#include "plug/geometry/visuals/visual_3d.h"
#include "plug/model/convert_params.h"

class CPlugModelMesh;

using CVisualList = std::vector<CMwNodRef<CPlugVisual3D>>;

// Builds visuals for the polygons of a mesh: more than one if they need more vertices than indices can name.
CVisualList BuildTriangleVisuals(const CPlugModelMesh& mesh, const SPlugModelConvertParams& params);
