#pragma once

#include "core/gm/gm.h"

class CPlugModelMesh;

// Moves a mesh to `location`, which may scale, shear and mirror it. Normals keep the length 1, and polygons keep their
// fronts.
void TransformMesh(CPlugModelMesh& mesh, const GmIso4& location);
