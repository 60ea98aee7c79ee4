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

CMeshList SplitMeshForVisuals(const CPlugModelMesh& source, const SPlugModelMeshTolerances& tolerances,
                              float enlargement)
{
    const CMwNodRef<CPlugModelMesh> mesh = source.Copy();
    CleanMesh(*mesh, tolerances, enlargement);
    CompactMaterialsByLook(*mesh);
    ReplaceSmoothingGroupsByNormals(*mesh);
    CMeshList parts;
    for (const auto& ofMaterial : SplitMeshByMaterial(*mesh))
        for (const auto& part : SplitMeshByVertexLimit(*ofMaterial)) {
            CompactInfluences(*part);
            parts.push_back(part);
        }
    return parts;
}
