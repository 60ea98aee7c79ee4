#pragma once

#include "core/gm/gm_box.h"
#include "plug/model/model.h"
#include "system/fid.h"

// Reads the model in an artist's file, by the reader for the file's extension.
SMwNodResult<CPlugModel> LoadModelByExtension(CSystemFid& fid, bool with3dsMaterials);

// A mesh in a model, with the name of its node.
struct SModelPart {
    CFastString Name;
    GmBoxAligned Box; // in the model
    CPlugModelMesh* Mesh;

    float GetVolume() const { return 8 * Box.HalfDiag.x * Box.HalfDiag.y * Box.HalfDiag.z; }
};
std::vector<SModelPart> ListModelParts(CPlugModelTree& model);
