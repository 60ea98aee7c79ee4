#include "plug/model/mesh/corner_welding.h"

#include <algorithm>
#include <unordered_map>

namespace {

class CCornerWelder {
public:
    CCornerWelder(const CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, bool withTangents)
        : m_Mesh(mesh), m_LayerCount(mesh.PolyFormat.UvLayerCount()), m_HasNormals(mesh.PolyFormat.IsVertexNormal),
          m_HasColors(mesh.PolyFormat.IsVertexColor), m_HasTangents(withTangents && mesh.PolyFormat.IsVertexTangent),
          m_MinCosine(std::cos(tolerances.NormalAngleTolerance / 100 * kPi + 1e-5f)),
          m_MaxSquaredUv(tolerances.UvTolerance * tolerances.UvTolerance + 1e-5f),
          m_MaxSquaredColor(tolerances.ColorTolerance * 4 / 100 + 1e-5f), m_Positions(mesh.GetVertexCount())
    {
    }
    SWeldedCorners Weld();

private:
    struct SCorner {
        const SPlugModelMeshPolyGroup* Lists;
        u32 Place;
    };
    // The vertices made at a position, in the order of their making.
    struct SPosition {
        u32 First = kNoVertex, Last = kNoVertex, Count = 0;
    };
    struct SCandidate {
        SCorner Corner; // that the vertex was made for
        u32 Next = kNoVertex;
        u32 CornerCount = 0;
    };
    // Where the surfaces of thousands of polygons meet, only the vertices nearby in the texture are looked at.
    static constexpr u32 kMaxCountWithoutCells = 32;
    struct SCell {
        u32 Position;
        s64 U, V;
        bool operator==(const SCell&) const = default;
    };
    struct SCellHash {
        size_t operator()(const SCell& cell) const
        {
            return (u64(cell.U) * 0x9E3779B97F4A7C15 ^ u64(cell.V)) * 0xC2B2AE3D27D4EB4F + cell.Position;
        }
    };

    SCell CellOf(u32 position, const SCorner& corner) const
    {
        const GmVec2 uv = corner.Lists->Uvs[size_t(corner.Place) * m_LayerCount];
        const auto line = [&](float x) {
            return s64(std::clamp(std::floor(x / (1.0001 * std::sqrt(double(m_MaxSquaredUv)))), -1e18, 1e18));
        };
        return { position, line(uv.x), line(uv.y) };
    }
    bool Matches(const SCorner& a, const SCorner& b) const;
    const u32* FindNear(u32 position, const SCorner& corner);
    u32 AddVertex(u32 position, const SCorner& corner);
    void AddCorner(u32 vertex, const SCorner& corner);
    void Average();

    const CPlugModelMesh& m_Mesh;
    const u32 m_LayerCount;
    const bool m_HasNormals, m_HasColors, m_HasTangents;
    const float m_MinCosine, m_MaxSquaredUv, m_MaxSquaredColor;

    SWeldedCorners m_Result;
    std::vector<SCandidate> m_Candidates; // one for each vertex
    std::vector<SPosition> m_Positions;
    std::unordered_map<SCell, std::vector<u32>, SCellHash> m_Cells;
    std::vector<u32> m_Near;
};

bool CCornerWelder::Matches(const SCorner& a, const SCorner& b) const
{
    if (m_HasNormals) {
        const GmVec3 &normalA = a.Lists->Normals[a.Place], &normalB = b.Lists->Normals[b.Place];
        if (!(Dot(normalA, normalB) * 0.99999f >= m_MinCosine)) return false;
    }
    if (m_HasColors) {
        const GmVec4 &colorA = a.Lists->Colors[a.Place], &colorB = b.Lists->Colors[b.Place];
        const float x = colorA.x - colorB.x, y = colorA.y - colorB.y, z = colorA.z - colorB.z, w = colorA.w - colorB.w;
        if (!(x * x + y * y + z * z + w * w <= m_MaxSquaredColor)) return false;
    }
    for (u32 layer = 0; layer < m_LayerCount; ++layer) {
        const GmVec2 difference =
            a.Lists->Uvs[size_t(a.Place) * m_LayerCount + layer] - b.Lists->Uvs[size_t(b.Place) * m_LayerCount + layer];
        if (!(Dot(difference, difference) <= m_MaxSquaredUv)) return false;
    }
    if (m_HasTangents) {
        const SPlugModelMeshTangent &tangentA = a.Lists->Tangents[a.Place], &tangentB = b.Lists->Tangents[b.Place];
        const auto areAlike = [](const GmVec3& a, const GmVec3& b) { // without an area in the texture there are none
            return Dot(a, b) > 0 || (a == GmVec3() && b == GmVec3());
        };
        return tangentA.Handedness == tangentB.Handedness && areAlike(tangentA.TangentU, tangentB.TangentU) &&
               areAlike(tangentA.TangentV, tangentB.TangentV);
    }
    return true;
}

// The vertices in the cells around the corner, in the order of their making; kNoVertex ends them.
const u32* CCornerWelder::FindNear(u32 position, const SCorner& corner)
{
    const SCell center = CellOf(position, corner);
    m_Near.clear();
    for (s64 u = -1; u <= 1; ++u)
        for (s64 v = -1; v <= 1; ++v)
            if (const auto cell = m_Cells.find({ position, center.U + u, center.V + v }); cell != m_Cells.end())
                m_Near.insert(m_Near.end(), cell->second.begin(), cell->second.end());
    std::ranges::sort(m_Near);
    m_Near.push_back(kNoVertex);
    return m_Near.data();
}

u32 CCornerWelder::AddVertex(u32 position, const SCorner& corner)
{
    const u32 vertex = u32(m_Candidates.size());
    m_Result.Vertices.push_back({ position, {}, {} });
    m_Result.Uvs.resize(m_Result.Uvs.size() + m_LayerCount);
    m_Candidates.push_back({ corner });
    // Nothing is like a corner without a direction.
    if (m_HasNormals && SquaredLength(corner.Lists->Normals[corner.Place]) < 1e-10f) return vertex;

    SPosition& made = m_Positions[position];
    (made.Last == kNoVertex ? made.First : m_Candidates[made.Last].Next) = vertex;
    made.Last = vertex;
    ++made.Count;
    if (m_LayerCount && made.Count > kMaxCountWithoutCells) {
        const bool areFirst = made.Count == kMaxCountWithoutCells + 1;
        for (u32 i = areFirst ? made.First : vertex; i != kNoVertex; i = m_Candidates[i].Next)
            m_Cells[CellOf(position, m_Candidates[i].Corner)].push_back(i);
    }
    return vertex;
}

void CCornerWelder::AddCorner(u32 vertex, const SCorner& corner)
{
    SWeldedCorners::SVertex& sum = m_Result.Vertices[vertex];
    if (m_HasNormals) sum.Normal += corner.Lists->Normals[corner.Place];
    if (m_HasColors) sum.Color = sum.Color + corner.Lists->Colors[corner.Place];
    for (u32 layer = 0; layer < m_LayerCount; ++layer) {
        GmVec2& uv = m_Result.Uvs[size_t(vertex) * m_LayerCount + layer];
        uv = uv + corner.Lists->Uvs[size_t(corner.Place) * m_LayerCount + layer];
    }
    ++m_Candidates[vertex].CornerCount;
}

void CCornerWelder::Average()
{
    for (u32 vertex = 0; vertex < m_Candidates.size(); ++vertex) {
        const u32 count = m_Candidates[vertex].CornerCount;
        if (count < 2) continue;
        const float share = 1 / float(count);
        m_Result.Vertices[vertex].Normal.Normalize();
        m_Result.Vertices[vertex].Color = m_Result.Vertices[vertex].Color * share;
        for (u32 layer = 0; layer < m_LayerCount; ++layer) {
            GmVec2& uv = m_Result.Uvs[size_t(vertex) * m_LayerCount + layer];
            uv = uv * share;
        }
    }
}

SWeldedCorners CCornerWelder::Weld()
{
    size_t cornerCount = 0;
    for (const SPlugModelMeshPolyGroup& group : m_Mesh.PolyGroups) cornerCount += group.VertexIndices.size();
    m_Result.CornerVertices.reserve(cornerCount);
    m_Candidates.reserve(m_Positions.size());
    m_Result.Vertices.reserve(m_Positions.size());
    m_Result.Uvs.reserve(m_Positions.size() * m_LayerCount);
    for (u32 i = 0, count = m_Mesh.GetPolyCount(); i < count; ++i) {
        const auto polygon = m_Mesh.GetPoly(i);
        for (u32 place = polygon.First; place < polygon.End; ++place) {
            const SCorner corner{ &polygon.Lists, place };
            const u32 position = polygon.Lists.VertexIndices[place];
            const SPosition& made = m_Positions[position];
            const u32* near = made.Count > kMaxCountWithoutCells && m_LayerCount ? FindNear(position, corner) : nullptr;
            u32 vertex = kNoVertex;
            for (u32 i = near ? *near : made.First; i != kNoVertex; i = near ? *++near : m_Candidates[i].Next) {
                if (!Matches(m_Candidates[i].Corner, corner)) continue;
                AddCorner(i, corner);
                vertex = i;
            }
            if (vertex == kNoVertex) {
                vertex = AddVertex(position, corner);
                AddCorner(vertex, corner);
            }
            m_Result.CornerVertices.push_back(vertex);
        }
    }
    Average();
    return std::move(m_Result);
}

} // namespace

SWeldedCorners WeldCorners(const CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, bool withTangents)
{
    return CCornerWelder(mesh, tolerances, withTangents).Weld();
}
