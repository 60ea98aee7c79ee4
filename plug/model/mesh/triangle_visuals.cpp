/*
 * Builds the visuals that draw a mesh. BuildTriangleVisuals welds the corners into vertices, has
 * the triangles cut into lists that 16-bit indices can address, and makes one visual of each list.
 * SVertexNeeds decides which texture layers and tangents are made. CTrianglesVisual prepares the
 * positions and normals of the blocks once, and Build uses them for each list. Vertex records are
 * ordered by block, then side, then place in the list, and indices, frames, texture coordinates,
 * skin and blend shapes all rely on that order.
 */
#include "plug/model/mesh/triangle_visuals.h"

#include "plug/geometry/visuals/blend_shapes.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/model/mesh/corner_welding.h"
#include "plug/model/mesh/smoothing_normals.h"
#include "plug/model/mesh/triangle_lists.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr u32 kMaxVertexCount = 0xFFFF; // so that 16-bit indices can name all vertices

// The texture layers and tangents that a visual needs: those that the material uses, or if that is not known, those
// that the mesh has.
struct SVertexNeeds {
    explicit SVertexNeeds(const CPlugModelMesh& mesh)
        : UvLayerCount(mesh.PolyFormat.UvLayerCount()), TangentU(mesh.PolyFormat.IsVertexTangent), TangentV(TangentU)
    {
        CPlugMaterial* const material = mesh.Materials.empty() ? nullptr : mesh.Materials[0].Material.Get();
        // Without a material or shaders the values taken from the mesh stay.
        if (!material || material->GetAllShaders().empty()) return;
        const u32 format = material->GetVertexRequirements();
        TangentU = format & VertexFormatBit(EPlugVertexUsage::TangentU);
        TangentV = format & VertexFormatBit(EPlugVertexUsage::TangentV);
        // The first material can speak for the layers only if it is the only one. Otherwise the
        // mesh's own count stays, as other slots may use other layers.
        if (mesh.Materials.size() == 1) UvLayerCount = material->GetMaxTexCoordCount();
    }
    u32 UvLayerCount;
    bool TangentU, TangentV;
};

// Returns for each position the mean direction of the polygons around it.
std::vector<GmVec3> ComputeNormals(const CPlugModelMesh& mesh, std::span<const GmVec3> positions)
{
    std::vector<GmVec3> normals(positions.size());
    for (u32 i = 0, count = mesh.GetPolyCount(); i < count; ++i) {
        const std::span vertices = mesh.GetPoly(i).GetVertices();
        const GmVec3 normal = PolygonFaceNormal(vertices, positions);
        // Sums by position and not by welded vertex, so all corners at one position get the same
        // normal.
        for (const u32 vertex : vertices) normals[vertex] += normal;
    }
    for (GmVec3& normal : normals) normal.Normalize();
    return normals;
}

// Builds the visual of some triangles of a mesh. The visual's vertices are in blocks: one for each frame of the mesh,
// or a single one without frames. If the mesh is double-sided, each block holds its vertices twice: first for the
// fronts, then for the backs.
class CTrianglesVisual {
public:
    CTrianglesVisual(const CPlugModelMesh& mesh, const SVertexNeeds& needs, const SWeldedCorners& welded)
        : m_Mesh(mesh), m_Needs(needs), m_Welded(welded)
    {
        const u32 blockCount = std::max(mesh.GetFrameCount(), 1u);
        const std::span<const GmVec3> frames = mesh.FramePositions;
        for (u32 block = 0; block < blockCount; ++block) {
            // Block 0 takes the mesh's own positions, later ones their slice of FramePositions:
            // with 100 vertices, block 2 has places 200 to 299. These are views, so the mesh must
            // outlive the builder and keep its lists.
            const auto positions =
                block ? frames.subspan(size_t(block) * mesh.GetVertexCount(), mesh.GetVertexCount()) : mesh.Positions;
            // The corners' normals fit only the first block. Later frames have other shapes, so
            // theirs are computed from their own positions.
            const bool hasNormals = mesh.PolyFormat.IsVertexNormal && block == 0;
            m_Blocks.push_back({ positions, hasNormals ? std::vector<GmVec3>() : ComputeNormals(mesh, positions) });
        }
    }

    CMwNodRef<CPlugVisual3D> Build(const STriangleList& triangles) const
    {
        const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
        const u32 count = u32(triangles.WeldedVertices.size()), sideCount = GetSideCount();
        // For example, 100 vertices with two sides and 3 frames give 600 records.
        visual->SetVertexCount(count * sideCount * u32(m_Blocks.size()));
        FillVertices(triangles.WeldedVertices, visual->GetVertexArray());
        FillUvs(triangles.WeldedVertices, *visual);

        CFastBuffer<u16>& indices = visual->GetIndices();
        indices.assign(triangles.Indices.begin(), triangles.Indices.end());
        // The backs use the second half of the block, with two corners swapped so that they face
        // the other way: with a count of 100, the triangle 0, 1, 2 also gives 100, 102, 101.
        if (sideCount == 2)
            for (size_t i = 0; i < triangles.Indices.size(); i += 3)
                for (const size_t corner : { i, i + 2, i + 1 })
                    indices.push_back(u16(triangles.Indices[corner] + count));
        // All frames share one index list, which names vertices of the first block. The range's
        // first number shifts it to the frame's block: with 100 vertices and two sides, frame 2
        // begins at record 400.
        for (u32 frame = 0; frame < m_Mesh.GetFrameCount(); ++frame)
            visual->FrameIndexRanges.push_back({ frame * count * sideCount, 0, u32(indices.size()) });

        if (!m_Mesh.GetFrameCount()) {
            FillSkin(triangles.WeldedVertices, *visual);
            AddBlendShapes(triangles.WeldedVertices, *visual);
        }
        // Blend shapes move the vertices, so the geometry is static only without them.
        visual->SetIsGeometryStatic(m_Mesh.BlendShapes.empty());
        visual->SetIsIndexationStatic(true);
        visual->SetUseVertexColor(m_Mesh.PolyFormat.IsVertexColor);
        // Tangents are computed anew from the finished visual, so its vertices, texture
        // coordinates and indices have to be filled before.
        if (m_Needs.TangentU || m_Needs.TangentV) visual->ComputeTangents(0, m_Needs.TangentU, m_Needs.TangentV);
        return visual.Get();
    }

private:
    struct SBlock {
        std::span<const GmVec3> Positions;
        std::vector<GmVec3> Normals; // if empty, the corners' normals are used
    };
    u32 GetSideCount() const { return m_Mesh.PolyFormat.IsDoubleSide ? 2 : 1; }

    void FillVertices(std::span<const u32> weldedVertices, std::span<SPlugVisual3DVertex> records) const
    {
        auto record = records.begin();
        for (const auto& [positions, normals] : m_Blocks)
            for (u32 side = 0; side < GetSideCount(); ++side)
                for (const u32 vertex : weldedVertices) {
                    // Two kinds of numbers meet here: `vertex` is a welded vertex and picks its
                    // normal and color, while `position` is a vertex of the mesh and picks from
                    // the block. Backs get the opposite normal, and vertices without colors are
                    // white.
                    const u32 position = m_Welded.PositionIndices[vertex];
                    const GmVec3 normal = normals.empty() ? m_Welded.Normals[vertex] : normals[position];
                    *record++ = { positions[position], side ? -normal : normal,
                                  m_Welded.Colors.empty() ? GmVec4{ 1, 1, 1, 1 } : m_Welded.Colors[vertex] };
                }
    }
    void FillUvs(std::span<const u32> weldedVertices, CPlugVisual3D& visual) const
    {
        const u32 layerCount = m_Mesh.PolyFormat.UvLayerCount();
        for (u32 layer = 0; layer < m_Needs.UvLayerCount; ++layer) {
            if (visual.AddTexCoordLayer() < 0) return; // a material may ask for more layers than there can be
            const auto uvs = visual.FindVertexData<GmVec2>(TexCoordUsage(layer));
            // Repeats the same coordinates for each side and block. A layer that the mesh lacks is
            // added but not filled. In UvsByVertex the layers of a vertex lie side by side: with 2
            // layers, layer 1 of vertex 5 is at 11.
            for (u32 first = 0; first < uvs.Count && layer < layerCount; first += u32(weldedVertices.size()))
                for (u32 i = 0; i < weldedVertices.size(); ++i)
                    uvs[first + i] = m_Welded.UvsByVertex[size_t(weldedVertices[i]) * layerCount + layer];
        }
    }

    u32 PositionOf(std::span<const u32> weldedVertices, u32 record) const
    {
        // Each side and block repeats the list, so the remainder finds the vertex: with 100
        // vertices, record 130 is the back of vertex 30.
        return m_Welded.PositionIndices[weldedVertices[record % weldedVertices.size()]];
    }
    void FillSkin(std::span<const u32> weldedVertices, CPlugVisual3D& visual) const
    {
        const u32 count = m_Mesh.VertexInfluenceCount;
        if (!count || !visual.SetSkinInfluenceCount(count)) return;
        SPlugVisualSkin& skin = *visual.GetSkin();
        for (const CMwId name : m_Mesh.InfluenceIds) skin.Joints.push_back({ name });
        u8* influences = skin.Vertices.data();
        for (u32 i = 0; i < visual.GetOwnVertexCount(); ++i, influences += CPlugVisual::GetSkinVertexSize(count)) {
            const size_t position = PositionOf(weldedVertices, i);
            // A record begins with one byte for each influence index, and its weights follow from
            // byte 4. The mesh stores one weight less than indices: with 3 influences, position 10
            // has its indices from 30 on and its weights from 20 on.
            std::copy_n(&m_Mesh.InfluenceIndices[position * count], count, influences);
            if (count > 1)
                std::memcpy(influences + 4, &m_Mesh.InfluenceWeights[position * (count - 1)],
                            (count - 1) * sizeof(float));
        }
    }
    // Gives the visual the blend shapes of the mesh. These have no normals, so the normals of the visual stay as they
    // are while its vertices move.
    void AddBlendShapes(std::span<const u32> weldedVertices, CPlugVisual3D& visual) const
    {
        if (m_Mesh.BlendShapes.empty()) return;
        const CMwNodRef<CPlugBlendShapes> shapes = new CPlugBlendShapes;
        *shapes->GetIdPtr() = m_Mesh.BlendShapesId;
        shapes->BlendNormals = false;
        // The reverse of PositionOf: for each mesh vertex, the records made from it. There may be
        // several, because of welding or backs, or none if the vertex is in another list.
        std::vector<std::vector<u32>> records(m_Mesh.GetVertexCount());
        for (u32 i = 0; i < visual.GetOwnVertexCount(); ++i) {
            records[PositionOf(weldedVertices, i)].push_back(i);
            // The rest state is read back from the visual, so FillVertices must have run before.
            shapes->RestVertices.push_back({ visual.GetVertexArray()[i].Pos, visual.GetVertexArray()[i].Normal });
        }
        for (const SPlugModelMeshBlendShape& source : m_Mesh.BlendShapes) {
            CPlugBlendShapes::SShape& shape = shapes->Shapes.emplace_back();
            shape.Name = source.Name;
            for (const SPlugModelMeshBlendTarget& target : source.Targets) shape.Keys.push_back({ target.Weight, {} });
            for (u32 i = 0; i < source.VertexIndices.size(); ++i)
                for (const u32 record : records[source.VertexIndices[i]]) {
                    // A moved vertex gets one entry for each of its records, and each key gets a
                    // delta at the same place. Deltas are relative to the rest position: a target
                    // at 5 with rest at 3 gives 2.
                    shape.VertexIndices.push_back(record);
                    for (u32 key = 0; key < shape.Keys.size(); ++key)
                        shape.Keys[key].Deltas.push_back(
                            { source.Targets[key].Positions[i] - shapes->RestVertices[record].Pos, {} });
                }
        }
        // One value for each shape, all 0, so the visual begins in its rest state.
        shapes->BlendVals.assign(shapes->Shapes.size(), 0);
        visual.SetBlendShapes(shapes.Get());
    }

    const CPlugModelMesh& m_Mesh;
    const SVertexNeeds& m_Needs;
    const SWeldedCorners& m_Welded;
    std::vector<SBlock> m_Blocks;
};

} // namespace

CVisualList BuildTriangleVisuals(const CPlugModelMesh& mesh, const SPlugModelConvertParams& params)
{
    const SVertexNeeds needs(mesh);
    SWeldedCorners welded = WeldCorners(mesh, params.Tolerances, needs.TangentU || needs.TangentV);
    // Both sides must fit together: 65,535 / 2 gives 32,767 vertices in a list and at most 65,534
    // in a block.
    const u32 maxVertexCount = kMaxVertexCount / (mesh.PolyFormat.IsDoubleSide ? 2 : 1);
    const CTrianglesVisual builder(mesh, needs, welded);
    CVisualList visuals;
    // This takes CornerVertices out of `welded`, which the builder only refers to. The builder
    // doesn't read that list, but needs the others until the last Build.
    for (STriangleList& triangles : MakeTriangleLists(mesh, welded, maxVertexCount)) {
        // Has to come before Build, because it changes both the indices and the order of the
        // vertices that Build copies.
        if (params.IsOptimizeVertexOrder) OptimizeFaceAndVertexOrder(triangles);
        visuals.push_back(builder.Build(triangles));
    }
    return visuals;
}
