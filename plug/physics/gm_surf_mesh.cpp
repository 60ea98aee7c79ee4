#include "plug/physics/gm_surf_mesh.h"

#include "core/archive.h"
#include "core/gm/gm_point_cells.h"
#include "core/known_version.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

// Skips the tree of boxes that older files hold, because loading builds a new one.
static void SkipOldTree(CClassicArchive& archive)
{
    u32 form = 0;
    archive.DoNat32(&form);
    if (form == 1) return archive.SkipData(2 * sizeof(u32));
    if (form != 2 && form != 3) return;
    std::vector<std::array<u8, 32>> nodes;
    archive.DoArray(&nodes);
}

void GmSurfMesh::Archive(CClassicArchive& archive, u32)
{
    constexpr u32 kNewest = 5, kWithoutTree = 4, kWithoutSurfaceIds = 3;
    u32 version = kNewest;
    archive.DoNat32(&version);
    RequireKnownVersion(archive, version, 1, kNewest, "A surface mesh has an unknown version");
    archive.DoArray(&Vertices);
    archive.DoArray(&Triangles);
    if (version <= kWithoutSurfaceIds)
        for (STriangle& triangle : Triangles) { // older files have the material where the surface id is now
            triangle.MaterialIndex = u16(triangle.SurfaceId | triangle.Unused << 8);
            triangle.SurfaceId = triangle.Unused = 0;
        }
    if (!archive.IsWriting)
        for (const STriangle& triangle : Triangles)
            if (std::ranges::any_of(triangle.Vertices, [&](u32 vertex) { return vertex >= Vertices.size(); }))
                archive.ThrowCorrupted("A triangle refers to a vertex that does not exist");

    if (version <= kWithoutTree) {
        SkipOldTree(archive);
        return BuildTree();
    }
    m_Tree.Archive(archive, u32(Triangles.size()));
}

void GmSurfMesh::Rebuild()
{
    ComputePlanes();
    BuildTree();
}

void GmSurfMesh::ComputePlanes()
{
    for (STriangle& triangle : Triangles) {
        const auto& [a, b, c] = triangle.Vertices;
        if (triangle.Plane.SetFromPoints(Vertices[a], Vertices[b], Vertices[c])) continue;
        triangle.Plane.Normal = Cross(Vertices[b] - Vertices[a], Vertices[c] - Vertices[a]);
        triangle.Plane.D = -Dot(triangle.Plane.Normal, Vertices[a]);
    }
}

void GmSurfMesh::BuildTree()
{
    std::vector<GmBoxTreeItem> items(Triangles.size());
    for (u32 i = 0; i < Triangles.size(); ++i) {
        const auto& [a, b, c] = Triangles[i].Vertices;
        items[i].Box.SetMinMax(Min(Min(Vertices[a], Vertices[b]), Vertices[c]),
                               Max(Max(Vertices[a], Vertices[b]), Vertices[c]));
        items[i].Index = i;
    }
    m_Tree.Build(items, 2);
}

GmBoxAligned GmSurfMesh::GetBox(const GmIso4& location) const
{
    return Triangles.empty() ? GmBoxAligned() : GmBoxAligned(m_Tree.Bounds).Transform(location);
}

u32 GmSurfMesh::GetNeededMaterialCount() const
{
    u32 count = 0;
    for (const STriangle& triangle : Triangles) count = std::max(count, triangle.MaterialIndex + 1u);
    return count;
}

void GmSurfMesh::SetSurfaceIdsFromMaterials(std::span<const u8> ids)
{
    for (STriangle& triangle : Triangles) triangle.SurfaceId = SurfaceIdOf(ids, triangle.MaterialIndex);
}

void GmSurfMesh::SetSurfaceId(u8 id)
{
    for (STriangle& triangle : Triangles) triangle.SurfaceId = id;
}

void GmSurfMesh::BuildFromPlaced(std::span<const SPlacedMesh> sources)
{
    Vertices.clear();
    Triangles.clear();
    for (const auto& [mesh, location] : sources) {
        const u32 first = u32(Vertices.size());
        for (GmVec3 vertex : mesh->Vertices) Vertices.push_back(vertex.MultIso4(location));
        for (STriangle triangle : mesh->Triangles) {
            for (u32& vertex : triangle.Vertices) vertex += first;
            const auto& [a, b, c] = triangle.Vertices;
            // If the location mirrors, the triangle's corners run the other way round. The plane is then computed from
            // the reversed corners, so that its front stays the front. `Vertices` keeps its order.
            const bool isPlane = location.IsMirroring()
                                     ? triangle.Plane.SetFromPoints(Vertices[a], Vertices[c], Vertices[b])
                                     : triangle.Plane.SetFromPoints(Vertices[a], Vertices[b], Vertices[c]);
            if (!isPlane) triangle.Plane.Transform(location);
            Triangles.push_back(triangle);
        }
    }
    BuildTree();
}

void GmSurfMesh::Transform(const GmIso4& location)
{
    for (GmVec3& vertex : Vertices) vertex.MultIso4(location);
    if (location.IsMirroring())
        for (STriangle& triangle : Triangles) std::swap(triangle.Vertices[1], triangle.Vertices[2]);
    Rebuild();
}

// Merges vertices that lie close to each other. Each vertex is either kept, or replaced by a kept vertex near it. If
// there are several, the one with the greatest x is taken. Of the kept vertices with a smaller x than the replaced one,
// only the next in the order of x is tried.
void GmSurfMesh::WeldVertices(float maxSquaredDistance)
{
    constexpr u32 kNone = 0xFFFFFFFF;
    const auto placeOf = [this](u32 vertex) {
        const float x = Vertices[vertex].x;
        return std::pair(std::isnan(x) ? std::numeric_limits<float>::infinity() : -x, vertex);
    };
    std::set<std::pair<float, u32>> unique; // the vertices that are kept, sorted by falling x
    std::vector<u32> inCells;               // the vertex behind each number that `cells` returns
    GmPointCells cells(std::sqrt(maxSquaredDistance));
    std::vector<u32> sameAs(Vertices.size());
    for (u32 i = 0; i < Vertices.size(); ++i) {
        const auto isNear = [&](u32 other) {
            return SquaredLength(Vertices[i] - Vertices[other]) <= maxSquaredDistance;
        };
        const auto own = placeOf(i), none = std::pair(own.first, kNone);
        auto found = none;
        for (const u32 place : cells.FindCandidates(Vertices[i]))
            if (const auto other = placeOf(inCells[place]); other < found && isNear(other.second)) found = other;
        const auto next = unique.upper_bound(own);
        if (found == none && next != unique.end() && isNear(next->second)) found = *next;
        if (found == none) {
            found = *unique.insert(next, own);
            cells.Add(Vertices[i]);
            inCells.push_back(i);
        }
        sameAs[i] = found.second;
    }

    std::vector<u32> places(Vertices.size());
    CFastBuffer<GmVec3> welded;
    for (const auto& [place, vertex] : unique) {
        places[vertex] = u32(welded.size());
        welded.push_back(Vertices[vertex]);
    }
    Vertices = std::move(welded);
    std::erase_if(Triangles, [&](STriangle& triangle) {
        for (u32& vertex : triangle.Vertices) vertex = places[sameAs[vertex]];
        const auto& [a, b, c] = triangle.Vertices;
        return a == b || b == c || c == a;
    });
}
