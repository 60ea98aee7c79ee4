#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/mesh/splitting.h"

// Splits a mesh into clean parts for visuals. Each part has at most one material, as many vertices as
// SplitByVertexCount allows, and normals in place of smoothing groups. CleanMesh explains `scaleInModel`. With
// IsModelUsedUp, `source` itself changes unless others hold it too.
class CMeshPartsForVisuals {
public:
    CMeshPartsForVisuals(CPlugModelMesh& source, const SPlugModelConvertParams& params, float scaleInModel);

    CMwNodRef<CPlugModelMesh> Next(); // null after the last one

private:
    void DropFormerParts();

    const CMwNodRef<CPlugModelMesh> m_Mesh;
    CMeshSplitter m_Splitter;
    std::vector<SMeshSelection> m_Selections;
    size_t m_Next = 0, m_PolygonsLeft = 0; // the next selection, and how many polygons are left from it on
};
