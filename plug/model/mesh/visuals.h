#pragma once

#include "plug/model/mesh/triangle_visuals.h"

// Builds visuals for the polygons of a mesh, else for its sprites, else for its lines. Returns mostly one visual, and
// none for an empty mesh.
CVisualList BuildVisualsFromMesh(const CPlugModelMesh& mesh, const SPlugModelConvertParams& params);
