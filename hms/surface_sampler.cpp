/*
 * Draws random points on a skinned mesh, evenly by area, each with a normal and its strongest
 * joints. HmsSampleSurface() first checks the skin format and the indices, then builds one table
 * of summed triangle areas that all draws share. Each draw picks a triangle from that table, a
 * point inside it, and mixes the corners' positions, normals and joint weights with the same
 * shares.
 */
#include "hms/surface_sampler.h"

#include "core/gm/gm_random.h"
#include "core/gm/gm_triangle.h"
#include "plug/geometry/visuals/visual_indexed.h"

#include <algorithm>
#include <cstring>

namespace {

// A skin record has room for this many joint bytes, even if fewer are used, and the weights follow
// them.
constexpr u32 kMaxInfluences = 4;

struct SSkinnedMesh {
    std::span<const u16> Indices;
    SPlugVertexValues<GmVec3> Positions, Normals;
    std::span<const u8> Skin;
    u32 InfluenceCount, SkinStride;
};

// The joints of a triangle's corners, each once.
class CInfluences {
public:
    // The record leaves out the last joint's weight, which is what the others leave of 1: with
    // three joints and stored weights 0.5 and 0.3, the last gets 0.2. The floats are copied with
    // memcpy because a byte array promises no alignment.
    void AddVertex(const SSkinnedMesh& mesh, u32 vertex, float share)
    {
        const u8* const record = &mesh.Skin[size_t(vertex) * mesh.SkinStride];
        float rest = 1;
        for (u32 i = 0; i < mesh.InfluenceCount; ++i) {
            float weight = rest;
            if (i + 1 < mesh.InfluenceCount) std::memcpy(&weight, record + kMaxInfluences + i * sizeof weight, 4);
            rest -= weight;
            Add(record[i], weight * share);
        }
    }

    // Needs at least one joint in the list. Dropping the weaker joints loses weight, so the rest
    // is scaled back to 1: 0.5, 0.25, 0.15 and 0.1 keep a sum of 0.9, and the first weight becomes
    // 0.556. Unused entries weigh 0 and do not disturb the sum.
    void WriteStrongest(SHmsSurfaceSample& sample)
    {
        const auto kept = m_List.begin() + std::min(m_Count, 3u);
        std::ranges::partial_sort(m_List.begin(), kept, m_List.begin() + m_Count, std::greater(), &SInfluence::Weight);
        const float sum = m_List[0].Weight + m_List[1].Weight + m_List[2].Weight;
        for (u32 i = 0; i < 3; ++i) sample.Joints[i] = m_List[std::min(i, m_Count - 1)].Joint;
        sample.Weights = { m_List[0].Weight / sum, m_List[1].Weight / sum };
    }

private:
    struct SInfluence {
        u8 Joint = 0;
        float Weight = 0;
    };

    void Add(u8 joint, float weight)
    {
        u32 i = 0;
        while (i < m_Count && m_List[i].Joint != joint) ++i;
        if (i == m_Count) m_List[m_Count++].Joint = joint;
        m_List[i].Weight += weight;
    }

    std::array<SInfluence, 3 * kMaxInfluences> m_List;
    u32 m_Count = 0;
};

// For each triangle, the share of the whole area that the triangles up to this one cover. Empty if the whole area is 0
// or not finite.
std::vector<float> BuildAreaTable(const SSkinnedMesh& mesh)
{
    std::vector<float> table;
    double sum = 0;
    // Up to two indices left over at the end are ignored.
    for (size_t i = 0; i + 3 <= mesh.Indices.size(); i += 3) {
        const auto corner = [&](size_t k) { return mesh.Positions[mesh.Indices[i + k]]; };
        table.push_back(float(sum += HmsTriangleArea(corner(0), corner(1), corner(2))));
    }
    // Written as a negation so that NaN fails too. It also stops an empty table before back() is
    // called.
    if (!(sum > 0) || !std::isfinite(table.back())) return {};
    for (float& end : table) end /= float(sum);
    table.back() = 1.0000001f; // above the largest random number, which is 1, so that each number finds a triangle
    return table;
}

SHmsSurfaceSample HmsSurfaceSampleDraw(const SSkinnedMesh& mesh, std::span<const float> areaTable)
{
    // With areas 1 and 3 the table starts as 0.25 and 1, so 0.2 picks the first triangle and 0.6
    // the second. A triangle without area in the middle repeats the entry before it and is passed
    // over.
    const auto triangle = std::ranges::lower_bound(areaTable, GmRandReal(0, 1)) - areaTable.begin();
    const u16* const corners = &mesh.Indices[size_t(triangle) * 3];
    float u = GmRandReal(0, 1), v = GmRandReal(0, 1);
    // Folds the far half of the unit square back into the triangle, which keeps the points even:
    // (0.8, 0.6) becomes (0.2, 0.4).
    if (u + v > 1) u = 1 - u, v = 1 - v;
    const auto between = [&](const SPlugVertexValues<GmVec3>& values) {
        return GmTriangleInterpolate(values[corners[0]], values[corners[1]], values[corners[2]], u, v);
    };

    SHmsSurfaceSample sample;
    sample.Position = between(mesh.Positions);
    if (mesh.Normals) sample.Normal = between(mesh.Normals);
    sample.Normal.Normalize();
    CInfluences influences;
    influences.AddVertex(mesh, corners[0], 1 - u - v);
    influences.AddVertex(mesh, corners[1], u);
    influences.AddVertex(mesh, corners[2], v);
    influences.WriteStrongest(sample);
    return sample;
}

} // namespace

float HmsTriangleArea(const GmVec3& p0, const GmVec3& p1, const GmVec3& p2)
{
    return Length(Cross(p1 - p0, p2 - p0)) / 2;
}

std::vector<SHmsSurfaceSample> HmsSampleSurface(CPlugVisualIndexed& visual, u32 count)
{
    const u32 influenceCount = visual.GetFlags().SkinFormat;
    if (!visual.GetSkin() || influenceCount == 0 || influenceCount > kMaxInfluences) return {};
    const SSkinnedMesh mesh = { visual.GetIndexArray(),
                                visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position),
                                visual.FindVertexData<GmVec3>(EPlugVertexUsage::Normal),
                                visual.GetSkin()->Vertices,
                                influenceCount,
                                visual.GetSkinVertexSize(influenceCount) };
    // Only vertices with both a position and a complete skin record count. Checking all indices
    // here lets the draws read these without further tests.
    const size_t vertexCount = std::min<size_t>(mesh.Positions.Count, mesh.Skin.size() / mesh.SkinStride);
    if (std::ranges::any_of(mesh.Indices, [&](u16 index) { return index >= vertexCount; })) return {};

    const std::vector<float> areaTable = BuildAreaTable(mesh);
    std::vector<SHmsSurfaceSample> samples(areaTable.empty() ? 0 : count);
    for (SHmsSurfaceSample& sample : samples) sample = HmsSurfaceSampleDraw(mesh, areaTable);
    return samples;
}
