#include "plug/model/mesh/smoothing_normals.h"

#include <algorithm>
#include <map>

namespace {

// A polygon's corner at a vertex.
struct SUse {
    GmVec3 FaceNormal;
    u32 Groups;
    GmVec3* Normal; // the corner's normal in the mesh, which is to be smoothed
};

// The corners at each vertex, the last one first.
class CVertexUses {
public:
    explicit CVertexUses(CPlugModelMesh& mesh) : m_First(mesh.GetVertexCount() + 1)
    {
        u32 count = 0;
        for (const SPlugModelMeshPolyGroup& group : mesh.PolyGroups)
            for (const u32 vertex : group.VertexIndices) ++m_First[vertex];
        // Sets `first` to the end of the vertex's part of m_Uses. The loop below fills this part backwards, and thereby
        // moves `first` to its start.
        for (u32& first : m_First) first = count += first;
        m_Uses.resize(count);
        for (u32 i = 0, polyCount = mesh.GetPolyCount(); i < polyCount; ++i) {
            const auto poly = mesh.GetPoly(i);
            const GmVec3 faceNormal = PolygonFaceNormal(poly.GetVertices(), mesh.Positions);
            GmVec3* normal = &poly.Lists.Normals[poly.First];
            for (const u32 vertex : poly.GetVertices())
                m_Uses[--m_First[vertex]] = { faceNormal, mesh.PolySmoothingGroups[i], normal++ };
        }
    }
    std::span<const SUse> operator[](u32 vertex) const
    {
        return std::span(m_Uses).subspan(m_First[vertex], m_First[vertex + 1] - m_First[vertex]);
    }

private:
    std::vector<u32> m_First;
    std::vector<SUse> m_Uses;
};

bool AreParallel(const GmVec3& a, const GmVec3& b) { return std::fabs(Dot(a, b) - 1) < 1e-5f; }

// Adds up the directions of polygons, but skips a direction that is nearly parallel to an earlier one. The tip of a
// cone may have thousands of polygons, so parallel directions are found by their x.
GmVec3 SumManyDirections(std::span<const SUse> uses, u32 groups)
{
    constexpr float kReach = 0.005f; // if the x of two directions differ by more, they are not parallel
    std::multimap<float, GmVec3> known;
    GmVec3 sum;
    for (const SUse& use : uses) {
        const GmVec3& direction = use.FaceNormal;
        const auto isKnown = [&](const auto& other) { return AreParallel(direction, other.second); };
        if (!(use.Groups & groups) ||
            std::any_of(known.lower_bound(direction.x - kReach), known.upper_bound(direction.x + kReach), isKnown))
            continue;
        known.emplace(direction.x, direction);
        sum += direction;
    }
    return sum;
}
GmVec3 SumDirections(std::span<const SUse> uses, u32 groups)
{
    std::array<const GmVec3*, 32> known;
    u32 count = 0;
    GmVec3 sum;
    for (const SUse& use : uses) {
        if (!(use.Groups & groups)) continue;
        bool isKnown = false;
        for (u32 i = 0; i < count; ++i)
            // Leaving the loop early would be slower, because the processor could not predict it.
            isKnown |= AreParallel(use.FaceNormal, *known[i]);
        if (isKnown) continue;
        if (count == known.size()) return SumManyDirections(uses, groups);
        known[count++] = &use.FaceNormal;
        sum += use.FaceNormal;
    }
    return sum;
}

// The normal that a combination of smoothing groups has at one vertex. The first `kMaxCombinations` at a vertex have
// normals of their own. All further ones share the normal of all groups together, because no artist sets so many.
struct SNormal {
    u32 Groups;
    GmVec3 Direction;
};
const SNormal& FindOrAddNormal(std::vector<SNormal>& normals, std::span<const SUse> uses, u32 groups)
{
    constexpr u32 kMaxCombinations = 32, kAllGroups = 0xFFFFFFFF;
    const auto known = std::ranges::find(normals, groups, &SNormal::Groups);
    if (known != normals.end()) return *known;
    if (normals.size() >= kMaxCombinations && groups != kAllGroups) return FindOrAddNormal(normals, uses, kAllGroups);
    normals.push_back({ groups, SumDirections(uses, groups) });
    normals.back().Direction.Normalize();
    return normals.back();
}

} // namespace

GmVec3 PolygonFaceNormal(std::span<const u32> vertices, std::span<const GmVec3> positions)
{
    if (vertices.size() < 3) return { 0, 1, 0 };
    const GmVec3 a = positions[vertices[0]];
    const GmVec3 normal = Cross(positions[vertices[1]] - a, positions[vertices[2]] - a);
    const float squared = SquaredLength(normal);
    const bool hasDirection = squared > 1e-20f && squared < std::numeric_limits<float>::max();
    return hasDirection ? normal / std::sqrt(squared) : GmVec3{ 0, 1, 0 };
}

void ComputeSmoothingNormals(CPlugModelMesh& mesh)
{
    if (!mesh.PolyFormat.IsSmoothingGroup || !mesh.PolyFormat.IsVertexNormal) return;
    const CVertexUses uses(mesh);
    std::vector<SNormal> normals;
    for (u32 vertex = 0; vertex < mesh.GetVertexCount(); ++vertex) {
        normals.clear();
        const SNormal* normal = nullptr;
        for (const SUse& use : uses[vertex]) {
            if (use.Groups && (!normal || normal->Groups != use.Groups))
                normal = &FindOrAddNormal(normals, uses[vertex], use.Groups);
            *use.Normal = use.Groups ? normal->Direction : use.FaceNormal;
        }
    }
}
