#include "plug/model/mesh/corner_welding.h"

#include "core/gm/gm_point_cells.h"
#include "plug/model/mesh/vertex_corners.h"

#include <algorithm>
#include <unordered_map>

namespace {

// Returns all corners of a mesh, in the order of its polygons.
SPlugModelMeshPolyGroup JoinGroups(const CPlugModelMesh& mesh)
{
    using Group = SPlugModelMeshPolyGroup;
    Group joined;
    const auto join = [&](auto list) {
        for (u32 i = 0, count = mesh.GetPolyCount(); i < count; ++i) {
            const auto [lists, first, end] = mesh.GetPoly(i);
            const auto values = (lists.*list).begin();
            const size_t perCorner = (lists.*list).size() / lists.VertexIndices.size();
            (joined.*list).insert((joined.*list).end(), values + first * perCorner, values + end * perCorner);
        }
    };
    join(&Group::VertexIndices), join(&Group::Normals), join(&Group::Colors), join(&Group::UvsByCorner),
        join(&Group::Tangents);
    return joined;
}

class CCornerWelder {
public:
    CCornerWelder(const CPlugModelMesh& mesh, const SPlugModelMeshPolyGroup& corners,
                  const SPlugModelMeshTolerances& tolerances, bool withTangents)
        : m_Corners(corners), m_LayerCount(mesh.PolyFormat.UvLayerCount()),
          m_HasNormals(mesh.PolyFormat.IsVertexNormal), m_HasColors(mesh.PolyFormat.IsVertexColor),
          m_HasTangents(withTangents && mesh.PolyFormat.IsVertexTangent),
          m_MinCosine(std::cos(tolerances.NormalAngleTolerance / 100 * kPi + 1e-5f)),
          m_MaxSquaredUv(tolerances.UvTolerance * tolerances.UvTolerance + 1e-5f),
          m_MaxSquaredColor(tolerances.ColorTolerance * 4 / 100 + 1e-5f),
          m_AtPositions(corners.VertexIndices, mesh.GetVertexCount()), m_UvSums(m_LayerCount)
    {
        const size_t count = mesh.GetVertexCount();
        m_Result.PositionIndices.reserve(count);
        if (m_HasNormals) m_Result.Normals.reserve(count);
        if (m_HasColors) m_Result.Colors.reserve(count);
        m_Result.UvsByVertex.reserve(count * m_LayerCount);
        m_Result.CornerVertices.resize(corners.VertexIndices.size(), kNoVertex);
    }
    SWeldedCorners Weld()
    {
        for (u32 corner = 0; corner < m_Result.CornerVertices.size(); ++corner)
            if (m_Result.CornerVertices[corner] == kNoVertex) AddVertex(corner);
        return std::move(m_Result);
    }

private:
    // If more corners than this meet, only those near each other in the first texture layer (if any) are compared.
    static constexpr u32 kCrowd = 100;

    bool AreAlike(const GmVec3& a, const GmVec3& b) const { return Dot(a, b) * 0.99999f >= m_MinCosine; }
    bool AreAlike(const GmVec4& a, const GmVec4& b) const
    {
        const float x = a.x - b.x, y = a.y - b.y, z = a.z - b.z, w = a.w - b.w;
        return x * x + y * y + z * z + w * w <= m_MaxSquaredColor;
    }
    bool AreAlike(GmVec2 a, GmVec2 b) const { return Dot(a - b, a - b) <= m_MaxSquaredUv; }
    bool AreAlike(const SPlugModelMeshTangent& a, const SPlugModelMeshTangent& b) const
    {
        // Tangents are 0 where a polygon has no area in the texture. Two such tangents are alike.
        const auto areAlike = [](const GmVec3& a, const GmVec3& b) {
            return Dot(a, b) > 0 || (a == GmVec3() && b == GmVec3());
        };
        return a.Handedness == b.Handedness && areAlike(a.TangentU, b.TangentU) && areAlike(a.TangentV, b.TangentV);
    }

    void FindCrowdNear(std::span<const u32> corners);
    std::span<const u32> FindAlike(std::span<const u32> corners);
    template <class T> bool Sum(const T* values, u32 perCorner, std::span<const u32> corners, T* sum) const;
    bool SumUp(std::span<const u32> corners);
    void AddVertex(u32 corner);

    const SPlugModelMeshPolyGroup& m_Corners;
    const u32 m_LayerCount;
    const bool m_HasNormals, m_HasColors, m_HasTangents;
    const float m_MinCosine, m_MaxSquaredUv, m_MaxSquaredColor;
    const CVertexCorners m_AtPositions;

    SWeldedCorners m_Result;
    // for each position where many corners meet, these corners by their places in the texture
    std::unordered_map<u32, GmPointCells> m_Crowds;
    std::vector<u32> m_Alike;
    GmVec3 m_NormalSum;
    GmVec4 m_ColorSum;
    std::vector<GmVec2> m_UvSums; // one sum for each texture layer
};

// Fills m_Alike with the first of `corners` and those near it in the texture, because no others can share its vertex.
// This saves time where thousands of corners meet.
void CCornerWelder::FindCrowdNear(std::span<const u32> corners)
{
    const u32 position = m_Corners.VertexIndices[corners[0]];
    const std::span<const u32> all = m_AtPositions[position];
    const auto uvOf = [&](u32 corner) {
        const GmVec2 uv = m_Corners.UvsByCorner[size_t(corner) * m_LayerCount];
        return GmVec3{ uv.x, uv.y, 0 };
    };
    const auto [crowd, isNew] = m_Crowds.try_emplace(position, std::sqrt(m_MaxSquaredUv), all.size());
    if (isNew)
        for (const u32 corner : all) crowd->second.Add(uvOf(corner));
    m_Alike.assign(1, corners[0]);
    for (const u32 place : crowd->second.FindCandidates(uvOf(corners[0]), u32(all.size() - corners.size()) + 1))
        m_Alike.push_back(all[place]);
}

// Returns the first of `corners`, and those whose values nearly agree with its own.
std::span<const u32> CCornerWelder::FindAlike(std::span<const u32> corners)
{
    if (corners.size() > kCrowd && m_LayerCount)
        FindCrowdNear(corners);
    else
        m_Alike.assign(corners.begin(), corners.end());
    const auto keep = [&, first = corners[0]](const auto* values, size_t perCorner) {
        const auto value = values[first * perCorner];
        std::erase_if(m_Alike,
                      [&](u32 corner) { return corner != first && !AreAlike(value, values[corner * perCorner]); });
    };
    if (m_HasNormals) keep(m_Corners.Normals.data(), 1);
    if (m_HasColors) keep(m_Corners.Colors.data(), 1);
    for (u32 layer = 0; layer < m_LayerCount; ++layer) keep(m_Corners.UvsByCorner.data() + layer, m_LayerCount);
    if (m_HasTangents) keep(m_Corners.Tangents.data(), 1);
    return m_Alike;
}

// Adds up the values of `corners`. Returns false if one of them differs too much from that of the first corner.
template <class T> bool CCornerWelder::Sum(const T* values, u32 perCorner, std::span<const u32> corners, T* sum) const
{
    const T first = values[size_t(corners[0]) * perCorner];
    T total = T() + first;
    bool areAlike = true;
    for (const u32 corner : corners.subspan(1)) {
        const T value = values[size_t(corner) * perCorner];
        areAlike &= AreAlike(first, value);
        total = total + value;
    }
    *sum = total;
    return areAlike;
}
bool CCornerWelder::SumUp(std::span<const u32> corners)
{
    if (m_HasNormals && !Sum(m_Corners.Normals.data(), 1, corners, &m_NormalSum)) return false;
    if (m_HasColors && !Sum(m_Corners.Colors.data(), 1, corners, &m_ColorSum)) return false;
    for (u32 layer = 0; layer < m_LayerCount; ++layer)
        if (!Sum(m_Corners.UvsByCorner.data() + layer, m_LayerCount, corners, &m_UvSums[layer])) return false;
    return !m_HasTangents || std::ranges::all_of(corners.subspan(1), [&](u32 corner) {
        return AreAlike(m_Corners.Tangents[corners[0]], m_Corners.Tangents[corner]);
    });
}

// Adds one vertex, which `corner` shares with all later corners at the same position that are like it.
void CCornerWelder::AddVertex(u32 corner)
{
    const u32 number = u32(m_Result.PositionIndices.size()), position = m_Corners.VertexIndices[corner];
    std::span<const u32> corners = m_AtPositions[position];
    if (corners[0] != corner) corners = { std::ranges::lower_bound(corners, corner), corners.end() };
    // A corner whose normal has no direction gets a vertex of its own.
    if (m_HasNormals && SquaredLength(m_Corners.Normals[corner]) < 1e-10f) corners = corners.first(1);

    if (corners.size() > kCrowd || !SumUp(corners)) {
        corners = FindAlike(corners);
        SumUp(corners);
    }
    for (const u32 each : corners) m_Result.CornerVertices[each] = number;
    const float share = 1 / float(corners.size());
    m_Result.PositionIndices.push_back(position);
    if (corners.size() > 1) m_NormalSum.Normalize();
    if (m_HasNormals) m_Result.Normals.push_back(m_NormalSum);
    if (m_HasColors) m_Result.Colors.push_back(m_ColorSum * share);
    for (u32 layer = 0; layer < m_LayerCount; ++layer) m_Result.UvsByVertex.push_back(m_UvSums[layer] * share);
}

} // namespace

SWeldedCorners WeldCorners(const CPlugModelMesh& mesh, const SPlugModelMeshTolerances& tolerances, bool withTangents)
{
    if (mesh.PolyMap.empty() && !mesh.PolyGroups.empty())
        return CCornerWelder(mesh, mesh.PolyGroups[0], tolerances, withTangents).Weld();
    return CCornerWelder(mesh, JoinGroups(mesh), tolerances, withTangents).Weld();
}
