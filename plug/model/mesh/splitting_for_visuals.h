#pragma once

#include "plug/model/convert_params.h"
#include "plug/model/mesh/splitting.h"

// Makes clean meshes of one material each and no more vertices than a visual can have, with normals in place of
// smoothing groups. The enlargement is that of CleanMesh. A source that is used up changes, unless others hold it too.
class CMeshPartsForVisuals {
public:
    CMeshPartsForVisuals(CPlugModelMesh& source, const SPlugModelConvertParams& params, float enlargement);

    CMwNodRef<CPlugModelMesh> Next(); // null after the last one

private:
    void DropFormerParts();

    const CMwNodRef<CPlugModelMesh> m_Mesh;
    CMeshSplitter m_Splitter;
    std::vector<SMeshSelection> m_Selections;
    size_t m_Next = 0, m_PolygonsLeft = 0; // of what is still to come
};
