#pragma once

#include "core/gm/gm.h"

class CPlugModelMesh;

// Moves a mesh. The location may scale, shear and mirror it: normals stay of length 1 and polygons keep their sides.
void TransformMesh(CPlugModelMesh& mesh, const GmIso4& location);
