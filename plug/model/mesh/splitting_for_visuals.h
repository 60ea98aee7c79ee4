#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/mesh/splitting.h"

// Clean meshes of one material each and no more vertices than a visual can have, with normals in place of smoothing
// groups. The enlargement is that of CleanMesh.
CMeshList SplitMeshForVisuals(const CPlugModelMesh& source, const SPlugModelMeshTolerances& tolerances,
                              float enlargement);
