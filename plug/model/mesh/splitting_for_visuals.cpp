#include "plug/model/mesh/splitting_for_visuals.h"

#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/influences.h"
#include "plug/model/mesh/materials.h"
#include "plug/model/mesh/smoothing_normals.h"

static void ReplaceSmoothingGroupsByNormals(CPlugModelMesh& mesh)
{
    if (!mesh.PolyFormat.IsSmoothingGroup) return;
    SPlugModelMeshPolyFormat format = mesh.PolyFormat;
    format.IsVertexNormal = true;
    mesh.SetPolyFormat(format);
    ComputeSmoothingNormals(mesh);
    mesh.PolyFormat.IsSmoothingGroup = false;
    mesh.PolySmoothingGroups.clear();
}

static CMwNodRef<CPlugModelMesh> MakeCleanCopy(const CPlugModelMesh& source, const SPlugModelMeshTolerances& tolerances,
                                               float enlargement)
{
    const CMwNodRef<CPlugModelMesh> mesh = source.Copy();
    CleanMesh(*mesh, tolerances, enlargement);
    CompactMaterialsByLook(*mesh);
    ReplaceSmoothingGroupsByNormals(*mesh);
    return mesh;
}

CMeshPartsForVisuals::CMeshPartsForVisuals(const CPlugModelMesh& source, const SPlugModelMeshTolerances& tolerances,
                                           float enlargement)
    : m_Mesh(MakeCleanCopy(source, tolerances, enlargement)), m_Splitter(*m_Mesh)
{
    for (const SMeshSelection& ofMaterial : m_Splitter.SelectByMaterial())
        for (SMeshSelection& selection : m_Splitter.LimitVertices(ofMaterial))
            m_Selections.push_back(std::move(selection));
}

CMwNodRef<CPlugModelMesh> CMeshPartsForVisuals::Next()
{
    if (m_Next == m_Selections.size()) return {};
    const CMwNodRef<CPlugModelMesh> part = m_Splitter.Extract(m_Selections[m_Next++]);
    CompactInfluences(*part);
    return part;
}
