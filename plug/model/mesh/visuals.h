#pragma once

#include "plug/model/mesh/triangle_visuals.h"

// Builds visuals for the polygons of a mesh, else for its sprites, else for its lines. Returns mostly one visual, and
// none for an empty mesh.
CVisualList BuildVisualsOfOneKind(const CPlugModelMesh& mesh, const SPlugModelConvertParams& params);
