/*
 * Merges the meshes of a node in two stages: first it groups lod meshes with equal options, then,
 * level by level, the meshes in them with equal formats. Each group is brought into one space,
 * appended to a new mesh and cleaned. Reference counts decide whether a mesh may be changed in
 * place or must be copied, so the order in which references are dropped matters.
 */
#include "plug/model/mesh/merging.h"

#include "core/gm/gm_distance.h"
#include "plug/model/mesh/cleaning.h"
#include "plug/model/mesh/transform.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"

#include <algorithm>
#include <bit>

namespace {

using CPlacedMeshes = std::vector<SPlugPlaced<CPlugModelMesh>>;

template <class T> void Append(std::vector<T>& list, const std::vector<T>& more)
{
    list.insert(list.end(), more.begin(), more.end());
}

// The transform changes vertices, so it is applied to a copy; the placed mesh may have other
// holders or be placed several times.
CMwNodRef<CPlugModelMesh> CopyToPlace(const SPlugPlaced<CPlugModelMesh>& placed)
{
    const CMwNodRef<CPlugModelMesh> copy = placed.Nod->Copy();
    TransformMesh(*copy, placed.Location);
    return copy;
}

// Ties all vertices to a single bone, at index 0. AppendMesh later shifts this index to the bone's
// place in the merged list.
void SetOneInfluence(CPlugModelMesh& mesh, CMwId id)
{
    mesh.VertexInfluenceCount = 1;
    mesh.InfluenceIds = { id };
    mesh.InfluenceIndices.assign(mesh.GetVertexCount(), 0);
    mesh.InfluenceWeights.clear();
}

// The levels must agree in number as well as in distance, because MergeLodMeshes uses the level
// indices of the first lod mesh for all others.
bool AreMergeable(const CPlugModelLodMesh& a, const CPlugModelLodMesh& b)
{
    return a.OptimFlags.OptimIsCreateSubInfluences == b.OptimFlags.OptimIsCreateSubInfluences &&
           a.OptimGroupId == b.OptimGroupId &&
           PointsAreNearlyEqual(a.OptimSplitGridCellSize, b.OptimSplitGridCellSize) &&
           PointsAreNearlyEqual(a.OptimSplitGridOrigin, b.OptimSplitGridOrigin) &&
           std::ranges::equal(a.Levels, b.Levels, [](const SPlugModelLodLevel& x, const SPlugModelLodLevel& y) {
               return std::fabs(x.Distance - y.Distance) <= 1e-5f;
           });
}

bool AreMergeable(const SPlugModelMeshSpriteFormat& a, const SPlugModelMeshSpriteFormat& b)
{
    const auto flags = [](const SPlugModelMeshSpriteFormat& format) {
        // Only bits 3 to 12 of the flags have to agree.
        return std::bit_cast<u32>(format.Flags) & 0x1FF8;
    };
    const GmVec2 pivots = a.PivotPoint - b.PivotPoint;
    return flags(a) == flags(b) && a.GlobalDirection.IsNearlyEqual(b.GlobalDirection) && Dot(pivots, pivots) < 1e-10f &&
           a.TextureAtlasColumns == b.TextureAtlasColumns && a.TextureAtlasRows == b.TextureAtlasRows;
}

bool AreMergeable(const CPlugModelMesh& a, const CPlugModelMesh& b)
{
    // Meshes with frames or blend shapes are not merged, because a merged mesh has neither.
    const auto isMoving = [](const CPlugModelMesh& mesh) { return mesh.GetFrameCount() || !mesh.BlendShapes.empty(); };
    if (isMoving(a) || isMoving(b)) return false;
    // Streams with the same name must have the same layout, because AppendMesh joins their bytes.
    // A stream that only one mesh has does not prevent merging.
    for (const SPlugModelMeshVertexStream& x : a.VertexStreams)
        for (const SPlugModelMeshVertexStream& y : b.VertexStreams)
            if (x.Name == y.Name && (x.Kind != y.Kind || x.BytesPerVertex != y.BytesPerVertex)) return false;
    return a.VertexInfluenceCount == b.VertexInfluenceCount && a.PolyFormat == b.PolyFormat &&
           AreMergeable(a.SpriteFormat, b.SpriteFormat) && (a.LineOptions & 1) == (b.LineOptions & 1);
}

// Sorts meshes into groups that can be merged. Each mesh joins the first group whose first member it can merge with.
template <class T> std::vector<std::vector<SPlugPlaced<T>>> GroupMergeable(const std::vector<SPlugPlaced<T>>& all)
{
    std::vector<std::vector<SPlugPlaced<T>>> groups;
    for (const SPlugPlaced<T>& placed : all) {
        // As null nodes are left out here, the code that works on the groups can use each node
        // without a check.
        if (!placed.Nod) continue;
        const auto group =
            std::ranges::find_if(groups, [&](const auto& g) { return AreMergeable(*g[0].Nod, *placed.Nod); });
        (group == groups.end() ? groups.emplace_back() : *group).push_back(placed);
    }
    return groups;
}

// Returns the meshes of one level in the space of the node. Takes them out of lod meshes that nobody else holds, so
// that the meshes can be changed without a copy.
CPlacedMeshes CollectLevel(const std::vector<SPlugPlaced<CPlugModelLodMesh>>& lodMeshes, u32 level)
{
    CPlacedMeshes meshes;
    for (const auto& [lodMesh, lodLocation] : lodMeshes) {
        auto& ofLevel = lodMesh->Levels[level].Meshes;
        for (const auto& [mesh, location] : ofLevel) meshes.push_back({ mesh, GmIso4(location).MultLeft(lodLocation) });
        // A count of 1 means that only the list passed in holds the lod mesh. Clearing its level
        // leaves `meshes` with the references it held, which lets MergeLodMeshes see whether a
        // mesh has other holders.
        if (lodMesh->GetRefCount() == 1) ofLevel.clear();
    }
    return meshes;
}

CMwNodRef<CPlugModelLodMesh> MergeLodMeshes(const std::vector<SPlugPlaced<CPlugModelLodMesh>>& lodMeshes,
                                            const SPlugModelMeshTolerances& tolerances, float scaleInModel)
{
    const CMwNodRef<CPlugModelLodMesh> merged(new CPlugModelLodMesh);
    static_cast<SPlugModelLodMeshData&>(*merged) = *lodMeshes[0].Nod;
    const CMwId name = merged->OptimGroupId;
    for (u32 i = 0; i < merged->Levels.size(); ++i) {
        // The assignment above also copied the first lod mesh's references. They must go before
        // CollectLevel runs, or they would make its meshes look shared.
        merged->Levels[i].Meshes.clear();
        for (const CPlacedMeshes& alike : GroupMergeable(CollectLevel(lodMeshes, i))) {
            CMwNodRef<CPlugModelMesh> mesh = alike[0].Nod;
            // With a group id, even a single mesh in place goes through MergeMeshes, which copies
            // it. Otherwise setting NameId below would rename a mesh that others may hold.
            const bool isOnly = alike.size() == 1 && !name.IsAssigned(), isInPlace = alike[0].Location == GmIso4();
            // The two references are `mesh` and the entry in `alike`.
            if (isOnly && !isInPlace && mesh->GetRefCount() == 2) // nobody else holds the mesh, so it needs no copy
                TransformMesh(*mesh, alike[0].Location);
            else if (!isOnly || !isInPlace)
                mesh = MergeMeshes(alike, merged->OptimFlags.OptimIsCreateSubInfluences, tolerances, scaleInModel);
            if (name.IsAssigned()) mesh->NameId = name;
            // The location stays the identity, because the vertices are already in the space of
            // the node.
            merged->Levels[i].Meshes.push_back({ mesh, {} });
        }
    }
    return merged;
}

} // namespace

void AppendMesh(CPlugModelMesh& mesh, CPlugModelMesh& part)
{
    // These sizes must be read before anything is appended. If `mesh` has 4 vertices, vertex 3 of
    // `part` becomes vertex 7.
    const u32 firstVertex = mesh.GetVertexCount();
    const u32 firstMaterial = u32(mesh.Materials.size());
    const u32 firstInfluence = u32(mesh.InfluenceIds.size());
    part.ForEachVertexIndex([&](u32& vertex) { vertex += firstVertex; });
    part.ForEachMaterialIndex([&](u32& material) { material += firstMaterial; });
    for (u32& influence : part.InfluenceIndices) influence += firstInfluence;

    Append(mesh.Positions, part.Positions);
    Append(mesh.InfluenceIndices, part.InfluenceIndices);
    Append(mesh.InfluenceWeights, part.InfluenceWeights);
    Append(mesh.InfluenceIds, part.InfluenceIds);
    Append(mesh.Materials, part.Materials);
    mesh.AddPolygons(part, CIndexRuns(part.GetPolyCount()));
    mesh.AddSprites(part, CIndexRuns(u32(part.SpriteVertexIndices.size())));
    Append(mesh.Lines, part.Lines);
    Append(mesh.LineColors, part.LineColors);
    Append(mesh.Spheres, part.Spheres);
    Append(mesh.Boxes, part.Boxes);
    // Positions were appended above, so the vertex count is already the new one. If `part` lacks a
    // stream, resize fills its share with zeros: 4 old and 4 new vertices with 2 bytes each give 8
    // old bytes and 8 zeros. Streams that only `part` has are dropped.
    for (SPlugModelMeshVertexStream& stream : mesh.VertexStreams) {
        const auto same = std::ranges::find(part.VertexStreams, stream.Name, &SPlugModelMeshVertexStream::Name);
        if (same != part.VertexStreams.end()) Append(stream.Data, same->Data);
        stream.Data.resize(size_t(mesh.GetVertexCount()) * stream.BytesPerVertex);
    }
}

CMwNodRef<CPlugModelMesh> MergeMeshes(std::span<const SPlugPlaced<CPlugModelMesh>> meshes, bool turnsMeshesIntoBones,
                                      const SPlugModelMeshTolerances& tolerances, float scaleInModel)
{
    if (meshes.empty()) return {};
    if (meshes.size() == 1) return CopyToPlace(meshes[0]);

    const CMwNodRef<CPlugModelMesh> merged(new CPlugModelMesh);
    merged->SetFormat(*meshes[0].Nod);
    // SetFormat took over the format of the first mesh, but SetOneInfluence gives each part
    // exactly one influence per vertex.
    if (turnsMeshesIntoBones) merged->VertexInfluenceCount = 1;
    for (const SPlugPlaced<CPlugModelMesh>& placed : meshes) {
        const CMwNodRef<CPlugModelMesh> part = CopyToPlace(placed);
        if (turnsMeshesIntoBones) SetOneInfluence(*part, part->NameId);
        AppendMesh(*merged, *part);
    }
    // Cleaning waits until all parts are in, so that it can treat the merged mesh as a whole.
    CleanMesh(*merged, tolerances, scaleInModel);
    return merged;
}

void MergeNodeLodMeshes(CPlugModelTree& node, const SPlugModelMeshTolerances& tolerances)
{
    const float scaleInModel = GetScaleInModel(node.GetGlobalLocation());
    const auto groups = GroupMergeable(node.LodMeshes);
    // `groups` holds its own references. Dropping those of the node lets CollectLevel recognize
    // lod meshes that nobody else holds.
    node.LodMeshes.clear();
    for (const auto& group : groups) node.LodMeshes.push_back({ MergeLodMeshes(group, tolerances, scaleInModel), {} });
}
