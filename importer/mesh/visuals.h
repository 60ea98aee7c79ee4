#pragma once

#include "importer/convert_params.h"
#include "plug/geometry/visual_3d.h"

class CPlugModelMesh;

// What draws a mesh: its polygons, else its sprites, else its lines. Mostly one visual, none for an empty mesh.
std::vector<CMwNodRef<CPlugVisual3D>> BuildVisualsFromMesh(const CPlugModelMesh& mesh,
                                                           const SPlugModelConvertParams& params);
