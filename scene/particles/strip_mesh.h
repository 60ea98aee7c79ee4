#pragma once

#include "plug/geometry/visuals/visual_indexed_triangles.h"

// The mesh that the strips, tubes or beams of a group become in a frame. The constructor sets how much room the mesh
// has. AddRows and AddRing leave out what does not fit. Before anything else is added, the caller has to ask HasRoom,
// so that indices always name a vertex.
class SSceneParticleMesh {
public:
    struct SLimits {
        u64 VertexCount, IndexCount;
    };
    struct STubeRing {
        GmVec3 Center, AxisX, AxisY;
        float Radius;
        GmVec4 Color;
        GmVec2 Normal; // x: outwards; y: along the tube
    };

    explicit SSceneParticleMesh(const SLimits& limits, u32 sideCount = 0);

    void Clear();
    bool HasRoom(u64 vertexCount, u64 indexCount) const;
    static bool CanIndexVertices(u64 vertexCount) { return vertexCount <= 0x10000; }
    u32 GetSideCount() const { return u32(m_Ring.size()); }
    u32 GetVertexCount() const { return u32(m_Vertices.size()); }
    std::span<const SPlugVisual3DVertex> GetLast(u32 count) const { return std::span(m_Vertices).last(count); }
    void AddVertex(const SPlugVisual3DVertex& vertex, GmVec2 uv, GmVec2 secondUv = {});
    void AddIndices(std::initializer_list<u32> indices, u32 first);

    // Adds a surface that winds around the z axis of `location`, through rows of equal length. A surface that does not
    // fit is left out as a whole.
    void AddRows(std::span<const SPlugVisual3DVertex> vertices, u32 perRow, bool joinsLastRowToFirst,
                 const GmIso4& location, std::span<const GmVec2> uvs = {});

    // Adds a ring to a tube with GetSideCount() sides. If `isConnected`, joins it to the ring before. Returns false if
    // the ring does not fit.
    bool AddRing(const STubeRing& ring, bool isConnected);
    void AddTip(const GmVec3& position, const GmVec3& axis, const GmVec4& color);
    void AddFrontFan(u32 tip); // adds the triangles from the tip, which is vertex `tip`, to the ring after it
    void AddBackFan(u32 ring); // adds the triangles from the ring that begins at vertex `ring` to the tip after it

    void WriteTo(CPlugVisualIndexedTriangles& visual, const CPlugShader* shader) const;

private:
    GmVec2 GetNextVertexUv() const { return { float(m_Vertices.size() % 4) / 3, 0 }; }

    u32 m_MaxVertices, m_MaxIndices;
    std::vector<GmVec2> m_Ring; // the directions of a tube's sides
    std::vector<SPlugVisual3DVertex> m_Vertices;
    std::vector<GmVec2> m_Uvs, m_SecondUvs;
    // these tangents lead along tubes, but around the surfaces that AddRows adds
    std::vector<GmVec3> m_TangentsU;
    std::vector<GmVec3> m_TangentsV; // only for AddRows: the z axis of `location`
    std::vector<u16> m_Indices;
};
