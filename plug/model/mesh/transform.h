#pragma once

#include "core/gm/gm.h"

class CPlugModelMesh;

// Moves a mesh to `location`, which may scale, shear and mirror it. Normals keep the length 1, polygons keep their
// fronts, and spheres and boxes keep their size.
void TransformMesh(CPlugModelMesh& mesh, const GmIso4& location);
