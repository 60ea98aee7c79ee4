/*
 * Collects vertices, texture coordinates, tangents and 16-bit indices in arrays and copies them to
 * a visual at the end. A caller clears the mesh, adds shapes and then calls WriteTo. The shapes
 * count their indices from vertices added just before or about to follow, so the order of the
 * calls decides what is joined. Arrays are matched by position: in a mesh with tangents, each
 * vertex has to bring its own, or the later ones shift.
 */
#include "scene/particles/strip_mesh.h"

#include "plug/shading/shader.h"

#include <algorithm>
#include <cmath>

// Indices are stored as u16, so 0x10000 vertices, with 0xFFFF as the last index, are the most that
// can be named.
SSceneParticleMesh::SSceneParticleMesh(const SLimits& limits, u32 sideCount)
    : m_MaxVertices(u32(std::min<u64>(limits.VertexCount, 0x10000))),
      m_MaxIndices(u32(std::min<u64>(limits.IndexCount, 0x1000000)))
{
    m_Ring.resize(std::min(sideCount, m_MaxVertices));
    // The directions turn from +y towards -x: four sides give (0, 1), (-1, 0), (0, -1) and (1, 0).
    // The index order in AddRing and the fans depends on this sense.
    for (size_t i = 0; i < m_Ring.size(); ++i) {
        const float angle = -2 * kPi * float(i) / float(m_Ring.size());
        m_Ring[i] = { std::sin(angle), std::cos(angle) };
    }
}

void SSceneParticleMesh::Clear()
{
    m_Vertices.clear();
    m_Uvs.clear();
    m_SecondUvs.clear();
    m_TangentsU.clear();
    m_TangentsV.clear();
    m_Indices.clear();
}

bool SSceneParticleMesh::HasRoom(u64 vertexCount, u64 indexCount) const
{
    return m_Vertices.size() + vertexCount <= m_MaxVertices && m_Indices.size() + indexCount <= m_MaxIndices;
}

void SSceneParticleMesh::AddVertex(const SPlugVisual3DVertex& vertex, GmVec2 uv, GmVec2 secondUv)
{
    m_Vertices.push_back(vertex);
    m_Uvs.push_back(uv);
    m_SecondUvs.push_back(secondUv);
}

void SSceneParticleMesh::AddIndices(std::initializer_list<u32> indices, u32 first)
{
    for (u32 index : indices) m_Indices.push_back(u16(first + index));
}

void SSceneParticleMesh::AddRows(std::span<const SPlugVisual3DVertex> vertices, u32 perRow, bool joinsLastRowToFirst,
                                 const GmIso4& location, std::span<const GmVec2> uvs)
{
    // Also keeps the division below from dividing by zero.
    if (perRow < 2) return;
    // Twelve vertices in rows of 4 make 3 rows, so 2 strips, or 3 if the last row is joined to the
    // first. The max keeps 0 rows from wrapping around in the subtraction.
    const u64 rowCount = vertices.size() / perRow,
              stripCount = joinsLastRowToFirst ? rowCount : std::max<u64>(rowCount, 1) - 1;
    if (!HasRoom(vertices.size(), stripCount * (perRow - 1) * 6)) return;
    const u32 first = GetVertexCount();
    for (size_t i = 0; i < vertices.size(); ++i) {
        const auto& [position, normal, color] = vertices[i];
        const GmVec3 turned = GmVec3(normal).MultMat3(location);
        AddVertex({ GmVec3(position).MultIso4(location), turned, color }, i < uvs.size() ? uvs[i] : GmVec2());
        m_TangentsU.push_back(Cross(location.GetAxisZ(), turned));
        m_TangentsV.push_back(location.GetAxisZ());
    }
    for (u32 row = 0; row < stripCount; ++row)
        for (u32 i = 0; i + 1 < perRow; ++i) {
            // b is the vertex beside a in the next row; the modulo leads from the last row back to
            // row 0.
            const u32 a = row * perRow + i, b = u32((row + 1) % rowCount) * perRow + i;
            AddIndices({ a, b + 1, b, a, a + 1, b + 1 }, first);
        }
}

bool SSceneParticleMesh::AddRing(const STubeRing& ring, bool isConnected)
{
    const u32 sides = u32(m_Ring.size()), first = GetVertexCount();
    if (!HasRoom(sides, isConnected ? 6 * sides : 0)) return false;
    // The ring before must be the last thing added, as its vertices are taken to be the `sides`
    // ones before `first`. With 8 sides and `first` at 24, it begins at 16.
    if (isConnected)
        for (u32 i = 0; i < sides; ++i) {
            const u32 j = (i + 1) % sides;
            AddIndices({ i, sides + i, sides + j, i, sides + j, j }, first - sides);
        }
    const GmVec3 along = Cross(ring.AxisX, ring.AxisY);
    for (GmVec2 side : m_Ring) {
        const GmVec3 out = ring.AxisX * side.x + ring.AxisY * side.y;
        AddVertex({ ring.Center + out * ring.Radius, out * ring.Normal.x + along * ring.Normal.y, ring.Color },
                  GetNextVertexUv());
        m_TangentsU.push_back(along);
    }
    return true;
}

void SSceneParticleMesh::AddTip(const GmVec3& position, const GmVec3& axis, const GmVec4& color)
{
    AddVertex({ position, axis, color }, GetNextVertexUv());
    m_TangentsU.push_back(axis);
}

void SSceneParticleMesh::AddFrontFan(u32 tip)
{
    const u32 sides = u32(m_Ring.size());
    for (u32 i = 0; i < sides; ++i) AddIndices({ 0, i + 1, (i + 1) % sides + 1 }, tip);
}

void SSceneParticleMesh::AddBackFan(u32 ring)
{
    const u32 sides = u32(m_Ring.size());
    // Runs the opposite way round to AddFrontFan, so that the two ends of a tube face away from
    // each other.
    for (u32 i = 0; i < sides; ++i) AddIndices({ i, sides, (i + 1) % sides }, ring);
}

void SSceneParticleMesh::WriteTo(CPlugVisualIndexedTriangles& visual, const CPlugShader* shader) const
{
    // The count comes first, as the copying below needs the room. Values for which the visual has
    // no layer are dropped.
    visual.SetVertexCount(GetVertexCount());
    std::ranges::copy(m_Vertices, visual.GetVertexArray().begin());
    const auto write = [&visual](EPlugVertexUsage usage, const auto& values) {
        using TValue = typename std::remove_cvref_t<decltype(values)>::value_type;
        if (const auto room = visual.FindVertexData<TValue>(usage))
            for (u32 i = 0; i < std::min(room.Count, u32(values.size())); ++i) room[i] = values[i];
    };
    write(EPlugVertexUsage::TexCoord0, m_Uvs);
    write(TexCoordUsage(1), m_SecondUvs);
    if (!m_TangentsU.empty() && shader) {
        visual.AddTexCoordLayersForShader(*shader); // also adds the tangents, which a visual loses when it is emptied
        write(EPlugVertexUsage::TangentU, m_TangentsU);
        write(EPlugVertexUsage::TangentV, m_TangentsV);
    }
    visual.GetIndices().assign(m_Indices.begin(), m_Indices.end());
    visual.MarkChanged();
    visual.MarkIndexationChanged();
}
