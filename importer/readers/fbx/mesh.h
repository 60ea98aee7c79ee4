#pragma once

#include "plug/model/model_mesh.h"

class CFbxDocument;
class CFbxRecord;

// The mesh in a record of any version, cut into triangles. Null when it has no vertices.
CMwNodRef<CPlugModelMesh> ReadFbxMesh(const CFbxDocument& document, const CFbxRecord& record,
                                      std::span<const CMwId> materials, u32 maxUvLayerCount);
