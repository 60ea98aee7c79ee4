/*
 * Turns the smoothing groups of polygons into a normal for each polygon corner.
 * ComputeSmoothingNormals first takes the face normal of every polygon, then goes from vertex to
 * vertex and, through CVertexUses, sums the normals of the polygons there that share a group.
 * Corners at one vertex can therefore get different normals, which keeps hard edges.
 */
#include "importer/mesh/smoothing_normals.h"

#include <algorithm>

namespace {

struct SUse {
    u32 Polygon, Corner;
};

// Who uses each vertex, the last one first.
class CVertexUses {
public:
    explicit CVertexUses(const CPlugModelMesh& mesh) : m_Ends(mesh.GetVertexCount() + 1)
    {
        u32 count = 0;
        for (const SPlugModelMeshPolyGroup& group : mesh.PolyGroups)
            for (const u32 vertex : group.VertexIndices) ++m_Ends[vertex];
        // Turns counts into ends: uses of 2, 0 and 3 become 2, 2 and 5, so the third vertex owns
        // the entries 2 to 4. The loop below fills each range from its end, in a copy, because
        // operator[] needs the ends intact.
        for (u32& end : m_Ends) end = count += end;
        m_Uses.resize(count);
        std::vector<u32> free = m_Ends;
        for (u32 i = 0; i < mesh.GetPolyCount(); ++i) {
            const auto polygon = mesh.GetPoly(i);
            for (u32 corner = polygon.First; corner < polygon.End; ++corner)
                m_Uses[--free[polygon.Lists.VertexIndices[corner]]] = { i, corner };
        }
    }
    std::span<const SUse> operator[](u32 vertex) const
    {
        const u32 first = vertex ? m_Ends[vertex - 1] : 0;
        return std::span(m_Uses).subspan(first, m_Ends[vertex] - first);
    }

private:
    std::vector<u32> m_Ends;
    std::vector<SUse> m_Uses;
};

} // namespace

GmVec3 PolygonFaceNormal(const CPlugModelMesh& mesh, u32 polygon, std::span<const GmVec3> positions)
{
    const auto [lists, first, end] = mesh.GetPoly(polygon);
    // Too few corners, or a triangle of almost no area, give the y axis, so callers get a unit
    // normal and no division by zero.
    if (end - first < 3) return { 0, 1, 0 };
    const u32* const vertices = &lists.VertexIndices[first];
    const GmVec3 a = positions[vertices[0]];
    const GmVec3 normal = Cross(positions[vertices[1]] - a, positions[vertices[2]] - a);
    const float squared = SquaredLength(normal);
    return squared > 1e-20f ? normal / std::sqrt(squared) : GmVec3{ 0, 1, 0 };
}

void ComputeSmoothingNormals(CPlugModelMesh& mesh)
{
    // Both are needed: the groups are the input, and the normals are written into lists that must
    // already exist.
    if (!mesh.PolyFormat.IsSmoothingGroup || !mesh.PolyFormat.IsVertexNormal) return;
    std::vector<GmVec3> faceNormals;
    for (u32 i = 0; i < mesh.GetPolyCount(); ++i) faceNormals.push_back(PolygonFaceNormal(mesh, i, mesh.Positions));
    const std::vector<u32>& groups = mesh.PolySmoothingGroups;
    const CVertexUses uses(mesh);

    std::vector<GmVec3> seen;
    const auto sumOf = [&](std::span<const SUse> usesOfVertex, u32 wanted) {
        GmVec3 sum;
        seen.clear();
        for (const SUse& use : usesOfVertex) {
            const GmVec3& normal = faceNormals[use.Polygon];
            const auto isParallel = [&](const GmVec3& other) { return std::fabs(Dot(normal, other) - 1) < 1e-5f; };
            // Parallel faces count once. If the top of a box has two triangles at this vertex and
            // a side has one, the normal leans equally to both instead of towards the top.
            if (!(groups[use.Polygon] & wanted) || std::ranges::any_of(seen, isParallel)) continue;
            sum += normal;
            seen.push_back(normal);
        }
        sum.Normalize();
        return sum;
    };
    // At one vertex, the same smoothing groups give the same normal.
    std::vector<std::pair<u32, GmVec3>> normals;
    for (u32 vertex = 0; vertex < mesh.GetVertexCount(); ++vertex) {
        normals.clear();
        for (const SUse& use : uses[vertex]) {
            // The whole mask is the key, not a single group. Of the masks 1, 2 and 3, the polygon
            // with 3 blends with both others, while those two do not blend with each other.
            const u32 wanted = groups[use.Polygon];
            auto known = std::ranges::find(normals, wanted, [](const auto& entry) { return entry.first; });
            if (known == normals.end())
                known = normals.insert(known, { wanted, wanted ? sumOf(uses[vertex], wanted) : GmVec3() });
            // A polygon without any group stays flat. The corner counts within the lists of the
            // polygon's group, so it is only valid together with that group.
            mesh.PolyGroups[mesh.PolyMap[use.Polygon].Group].Normals[use.Corner] =
                wanted ? known->second : faceNormals[use.Polygon];
        }
    }
}
