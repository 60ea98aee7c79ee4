#pragma once

#include "plug/model/model_mesh.h"

class CFbxDocument;
class CFbxRecord;

// Reads the mesh in a record of an FBX file of any version, and cuts it into triangles. Returns null if it has no
// vertices.
CMwNodRef<CPlugModelMesh> ReadFbxMesh(const CFbxDocument& document, const CFbxRecord& record,
                                      std::span<const CMwId> materials, u32 maxUvLayerCount);
