#include "plug/model/mesh/splitting_for_visuals.h"

#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/influences.h"
#include "plug/model/mesh/materials.h"
#include "plug/model/mesh/smoothing_normals.h"

static void ReplaceSmoothingGroupsByNormals(CPlugModelMesh& mesh)
{
    if (!mesh.PolyFormat.IsSmoothingGroup) return;
    mesh.PolyFormat.IsVertexNormal = true;
    for (SPlugModelMeshPolyGroup& group : mesh.PolyGroups) group.Normals.resize(group.VertexIndices.size());
    ComputeSmoothingNormals(mesh);
    mesh.PolyFormat.IsSmoothingGroup = false;
    mesh.PolySmoothingGroups.clear();
}

static CMwNodRef<CPlugModelMesh> MakeCleanMesh(CPlugModelMesh& source, const SPlugModelConvertParams& params,
                                               float scaleInModel)
{
    const bool isFree = params.IsModelUsedUp && source.GetRefCount() == 1;
    const CMwNodRef<CPlugModelMesh> mesh = isFree ? CMwNodRef<CPlugModelMesh>(&source) : source.Copy();
    CleanMesh(*mesh, params.Tolerances, scaleInModel);
    CompactMaterialsByLook(*mesh);
    ReplaceSmoothingGroupsByNormals(*mesh);
    return mesh;
}

CMeshPartsForVisuals::CMeshPartsForVisuals(CPlugModelMesh& source, const SPlugModelConvertParams& params,
                                           float scaleInModel)
    : m_Mesh(MakeCleanMesh(source, params, scaleInModel)), m_Splitter(*m_Mesh)
{
    for (const SMeshSelection& ofMaterial : m_Splitter.SelectByMaterial())
        for (SMeshSelection& selection : m_Splitter.SplitByVertexCount(ofMaterial)) {
            m_PolygonsLeft += selection.Polygons.GetCount();
            m_Selections.push_back(std::move(selection));
        }
}

// Removes the polygons of parts that Next has already returned, as soon as they are a third of a large mesh. This frees
// memory for the visuals that are made of these parts.
void CMeshPartsForVisuals::DropFormerParts()
{
    constexpr u32 kLarge = 100'000;
    const u32 count = m_Mesh->GetPolyCount();
    if (count < kLarge || 3 * m_PolygonsLeft > 2 * count || !m_PolygonsLeft) return;

    std::vector<u32> places(count);
    for (const SMeshSelection& selection : m_Selections)
        selection.Polygons.ForEach([&](u32 polygon) { places[polygon] = 1; });
    CIndexRuns kept;
    for (u32 polygon = 0, place = 0; polygon < count; ++polygon)
        if (places[polygon]) {
            places[polygon] = place++;
            kept.Add(polygon);
        }
    m_Mesh->KeepPolygons(kept);
    for (SMeshSelection& selection : m_Selections) {
        const CIndexRuns former = std::exchange(selection.Polygons, {});
        former.ForEach([&](u32 polygon) { selection.Polygons.Add(places[polygon]); });
    }
}

CMwNodRef<CPlugModelMesh> CMeshPartsForVisuals::Next()
{
    if (m_Next == m_Selections.size()) return {};
    DropFormerParts();
    const SMeshSelection next = std::exchange(m_Selections[m_Next++], {});
    m_PolygonsLeft -= next.Polygons.GetCount();
    // A mesh of polygons that stays whole needs no copy. Meshes with bones are extracted all the same, because some
    // bones may only move unused vertices.
    const bool isWhole = m_Selections.size() == 1 && !next.Polygons.IsEmpty() && !m_Mesh->VertexInfluenceCount;
    const CMwNodRef<CPlugModelMesh> part = isWhole ? m_Mesh : m_Splitter.Extract(next);
    CompactInfluences(*part);
    return part;
}
