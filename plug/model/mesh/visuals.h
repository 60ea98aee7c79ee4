#pragma once

#include "plug/model/mesh/triangle_visuals.h"

// What draws a mesh: its polygons, else its sprites, else its lines. Mostly one visual, none for an empty mesh.
CVisualList BuildVisualsFromMesh(const CPlugModelMesh& mesh, const SPlugModelConvertParams& params);
