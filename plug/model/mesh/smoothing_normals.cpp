#include "plug/model/mesh/smoothing_normals.h"

#include <algorithm>
#include <map>

namespace {

// A polygon's corner at a vertex.
struct SUse {
    GmVec3 FaceNormal;
    u32 Groups;
    GmVec3* Normal; // of the corner
};

// Who uses each vertex, the last one first.
class CVertexUses {
public:
    explicit CVertexUses(CPlugModelMesh& mesh) : m_First(mesh.GetVertexCount() + 1)
    {
        u32 count = 0;
        for (const SPlugModelMeshPolyGroup& group : mesh.PolyGroups)
            for (const u32 vertex : group.VertexIndices) ++m_First[vertex];
        for (u32& first : m_First) first = count += first; // the end until the uses are there
        m_Uses.resize(count);
        for (u32 i = 0, polyCount = mesh.GetPolyCount(); i < polyCount; ++i) {
            const auto [lists, first, end] = mesh.GetPoly(i);
            const std::span<const u32> vertices(&lists.VertexIndices[first], end - first);
            const GmVec3 faceNormal = PolygonFaceNormal(vertices, mesh.Positions);
            GmVec3* normal = &lists.Normals[first];
            for (const u32 vertex : vertices)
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

// Directions of which no two are nearly parallel. They stay where they are: what was just copied is slow to read. The
// tip of a cone may have thousands: all but the first are found by their x.
class CDirections {
public:
    void Clear()
    {
        m_Count = 0;
        if (!m_Others.empty()) m_Others.clear();
    }
    bool Add(const GmVec3& direction) // false when there is one like it
    {
        const auto isParallel = [&](const GmVec3& other) { return std::fabs(Dot(direction, other) - 1) < 1e-5f; };
        bool isKnown = false;
        for (u32 i = 0; i < m_Count; ++i)
            isKnown |= isParallel(*m_First[i]); // leaving early is slower: hard to predict
        if (isKnown) return false;
        if (m_Count < m_First.size()) {
            m_First[m_Count++] = &direction;
            return true;
        }
        constexpr float kReach = 0.005f; // further apart, no two are parallel
        const auto end = m_Others.upper_bound(direction.x + kReach);
        for (auto other = m_Others.lower_bound(direction.x - kReach); other != end; ++other)
            if (isParallel(other->second)) return false;
        m_Others.emplace(direction.x, direction);
        return true;
    }

private:
    std::array<const GmVec3*, 32> m_First;
    u32 m_Count = 0;
    std::multimap<float, GmVec3> m_Others;
};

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

    CDirections directions;
    const auto sumOf = [&](std::span<const SUse> usesOfVertex, u32 wanted) {
        GmVec3 sum;
        directions.Clear();
        for (const SUse& use : usesOfVertex)
            if (use.Groups & wanted && directions.Add(use.FaceNormal)) sum += use.FaceNormal;
        sum.Normalize();
        return sum;
    };
    // At one vertex, the same smoothing groups give the same normal. Where more meet than any artist sets, all count
    // as one.
    constexpr u32 kMaxCombinations = 32, kAllGroups = 0xFFFFFFFF;
    std::vector<std::pair<u32, GmVec3>> normals;
    for (u32 vertex = 0; vertex < mesh.GetVertexCount(); ++vertex) {
        normals.clear();
        for (const SUse& use : uses[vertex]) {
            u32 wanted = use.Groups;
            if (!wanted) {
                *use.Normal = use.FaceNormal;
                continue;
            }
            const auto find = [&] { return std::ranges::find(normals, wanted, &std::pair<u32, GmVec3>::first); };
            auto known = find();
            if (known == normals.end() && normals.size() >= kMaxCombinations) {
                wanted = kAllGroups;
                known = find();
            }
            if (known == normals.end()) known = normals.insert(known, { wanted, sumOf(uses[vertex], wanted) });
            *use.Normal = known->second;
        }
    }
}
