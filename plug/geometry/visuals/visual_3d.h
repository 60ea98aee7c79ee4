#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_box_tree.h"
#include "plug/geometry/visuals/visual.h"

// One vertex. Files hold the same record, unless they leave out or pack some of its values.
struct SPlugVisual3DVertex {
    GmVec3 Pos;
    GmVec3 Normal;
    GmVec4 Color; // red, green, blue, alpha; 1 is full intensity
};
static_assert(sizeof(SPlugVisual3DVertex) == 40);

// Seen from inside the cone `Backs`, all triangles show their backs; from inside `Fronts`, all show their fronts.
struct SPlugVisualFaceCull {
    struct SCone {
        GmVec3 Apex, Axis;
        float CosTerm = 0;
    };
    SCone Backs, Fronts;
};

struct SPlugVisualRay {
    GmVec3 Origin, Direction; // Direction has length 1
    bool IsOneSided = false;  // whether the ray only hits the fronts of triangles
    float MinDist = 0;
    // Builds a tree over the triangles, which pays when many rays are tested with the same visual. `MaxDist` only has
    // an effect with this tree: boxes that begin farther away are not searched. A hit can still lie beyond `MaxDist`.
    bool UseTriangleTree = false;
    float MaxDist = std::numeric_limits<float>::max();
};

// A point in a triangle: the weights of its corners are 1 - U - V, U and V.
struct SPlugVisualPoint {
    u32 TriangleIndex = 0;
    std::array<u16, 3> Vertices = {};
    float U = 0, V = 0;
};
struct SPlugVisualRayHit : SPlugVisualPoint {
    float Dist = 0;
    GmVec3 Normal; // the normal of the side that was hit
};

// Returns the nearest hit of `ray`. Every three `indices` are the corners of one triangle in `positions`.
std::optional<SPlugVisualRayHit>
IntersectTriangles(const SPlugVisualRay& ray, const SPlugVertexValues<GmVec3>& positions, std::span<const u16> indices);

// Speeds up the search for ray hits: the triangles in groups of neighbours, and a tree over the boxes of the groups.
struct SPlugTriangleTree {
    struct STriangle {
        u32 FirstIndex; // where the triangle begins in the indices that GetTriangles returns
        std::array<u16, 3> Corners;
    };
    static constexpr u32 kGroupSize = 8;
    std::span<const STriangle> GetGroup(u32 group) const
    {
        const std::span<const STriangle> rest = std::span(Triangles).subspan(size_t(group) * kGroupSize);
        return rest.first(std::min(rest.size(), size_t(kGroupSize)));
    }

    std::vector<STriangle> Triangles;
    GmBoxTree Groups;
};

// A visual that is to become part of another one.
struct SPlugVisualMergeEntry {
    CPlugVisual3D* Visual = nullptr;
    GmIso4 Location = {};
    CPlugShader* Shader = nullptr;     // the shader that will draw the combined visual
    GmScaleOffset2 LightMapPlace = {}; // this visual's place in the light map of the combined one
    // the number that this visual's vertices get as their BlendIndices, if the combined visual has such values
    std::optional<u32> VertexStamp = {};
};

// The base class of visuals that are drawn in space.
class CPlugVisual3D : public CPlugVisual {
    MW_CLASS(CPlugVisual3D, CPlugVisual)

    ~CPlugVisual3D() override;

    // Returns the visual's own vertices, which are not used if it has vertex streams. Code that changes them calls
    // MarkChanged afterwards. SetVertexCount changes their number.
    std::span<SPlugVisual3DVertex> GetVertexArray() { return m_Vertices; }
    std::span<const SPlugVisual3DVertex> GetVertexArray() const { return m_Vertices; }
    void SetVertexArray(CFastBuffer<SPlugVisual3DVertex> vertices); // also changes the number of vertices
    void FillVertexColor(const GmVec4& color);
    void RemapVertices(std::span<const u32> sources); // the new vertex i is the old vertex sources[i]
    // Replaces the vertices of this visual by those of `sourceOfWholeVertices`, with their texture coordinates and
    // tangents. Vertex i becomes vertex `targets[i]`, and is left out if that is 0xFFFF.
    void CopyTexCoordsFrom(CPlugVisual3D& sourceOfWholeVertices, std::span<const u16> targets = {});
    // Returns the next block of vertices. The indices count on from each block to the next. `cursor` must be 0 for the
    // first block. The call that returns the last block sets `cursor` to -1.
    virtual std::span<const SPlugVisual3DVertex> NextVertexBlock(s32* cursor) const;
    void CopyVerticesTo(SPlugVisual3DVertex* vertices) const;
    u32 GetOwnVertexCount() const override { return u32(m_Vertices.size()); }
    u32 GetVertexFormat() const override;
    u32 GetVertexSizeBytes() const override;

    virtual void TransformVertices(const GmIso4& place); // `place` must neither scale nor shear
    virtual void TransformByLocation(const GmIso4& matrix);
    void NegNormals(); // also reverses the normals of the blend shapes

    // Replaces the tangents by new ones, which follow from a texture layer with two floats for each vertex. If `layer`
    // is no such layer, removes the tangents and returns false. `qualityReport` tells for how many vertices no tangent
    // could be computed, and at how many the texture meets its mirror image. Without such vertices, `qualityReport`
    // stays as it is.
    bool ComputeTangents(u32 layer, bool wantsU, bool wantsV, CFastString* qualityReport = nullptr);
    void ComputeNormals();
    // Returns the vertices that an edge of a triangle joins to the given vertex. Only grids and indexed triangles know
    // these neighbours.
    virtual std::vector<u16> GetAdjacentVertices(u32) const { return {}; }
    // Computes the cones of SPlugVisualFaceCull. Returns false if the visual has none.
    bool ComputeFaceCull();
    const SPlugVisualFaceCull* GetFaceCull() const { return m_FaceCull ? &*m_FaceCull : nullptr; }

    // Returns the hit nearest to the ray's origin. CPlugVisualIndexedLines instead returns the first hit in the order
    // of its vertices.
    virtual std::optional<SPlugVisualRayHit> RayIntersect(const SPlugVisualRay& ray);
    static void FreeTriangleTrees(); // frees the trees that speed up RayIntersect, for all visuals
    SPlugVisual3DVertex InterpolateVertex(const SPlugVisualPoint& point) const;

    // Find a triangle at a place in a texture layer with two floats for each vertex. `cursor` is the position of a
    // triangle's first index: the search starts at that triangle, and sets `cursor` to the one that it finds.
    std::optional<SPlugVisualPoint> FindTriangleAtUv(GmVec2 uv, u32 layer, u32* cursor = nullptr) const;
    std::optional<SPlugVisualPoint> FindTriangleInUvRect(const GmRect& rect, u32 layer, u32* cursor = nullptr) const;
    std::optional<SPlugVisual3DVertex> InterpolateAtUv(GmVec2 uv, u32 layer, u32* cursor = nullptr) const;

    // A visual can contain other visuals as its sub-visuals. MergeVisuals, InsertVisual and AppendVisual return false,
    // and change nothing, if the visuals cannot be combined, for example because there would be more vertices than
    // indices can name, or because the skins do not fit together.
    virtual bool IsPackable() const { return false; } // whether a zone may merge such visuals, to draw them together
    bool MergeVisuals(std::span<const SPlugVisualMergeEntry> entries); // replaces the content of this visual
    // Inserts `entry` before the sub-visual with the number `subVisual`.
    bool InsertVisual(const SPlugVisualMergeEntry& entry, u32 subVisual);
    bool AppendVisual(const SPlugVisualMergeEntry& entry) { return InsertVisual(entry, 0xFFFFFFFF); }
    void RemoveSubVisual(u32 subVisual);
    // Adds the texture layers, normals, colours and tangents that `shader` needs and this visual lacks. Does nothing if
    // the visual has vertex streams.
    void AddTexCoordLayersForShader(const CPlugShader& shader);

    CPlugBlendShapes* GetBlendShapes() const;
    void SetBlendShapes(CPlugBlendShapes* shapes); // does nothing if `shapes` belong to another visual

protected:
    CPlugVisual3D() = default;
    CPlugVisual3D(const CPlugVisual3D& source);

    template <class F> void ForEachVertexList(F change)
    {
        CPlugVisual::ForEachVertexList(change);
        change(m_Vertices, 1u);
        for (CFastBuffer<GmVec3>* tangents : { &m_TangentsU, &m_TangentsV })
            if (!tangents->empty()) change(*tangents, 1u);
    }
    SPlugVertexData FindData(EPlugVertexUsage usage) override;
    void ResizeVertexArrays(u32 count) override;

    static void ShowVertexColors(CPlugShader* shader);

    CFastBuffer<SPlugVisual3DVertex> m_Vertices;
    CFastBuffer<GmVec3> m_TangentsU, m_TangentsV; // empty, or one for each vertex

    // Visuals that keep a list of triangles override the next two functions, which return how many indices they have
    // inserted or removed. The caller inserts or removes the vertices.
    virtual u32 InsertTriangleIndices(u32, const CPlugVisual3D&, u32) { return 0; }
    virtual u32 RemoveTriangleIndices(u32, u32, u32) { return 0; }

private:
    void FillFrom(const SPlugVisualMergeEntry& entry, u32 first);
    void SetMergedFormat(std::span<const SPlugVisualMergeEntry> entries, u32 vertexCount);
    void AdaptFormatTo(const CPlugVisual3D& other);
    void InsertVertices(u32 first, u32 count);
    void RemoveVertices(u32 first, u32 count);

    void ArchiveVertices(CClassicArchive& archive);
    void ReadOldVertices(CClassicArchive& archive, std::initializer_list<CFastBuffer<GmVec3>*> tangents);

    void BuildTriangleTree(const SPlugVertexValues<GmVec3>& positions, std::span<const u16> indices);
    void DropTriangleTree();
    void OnVerticesOrIndicesChanged() override { DropTriangleTree(); }

    bool UseTgtU() const { return !m_TangentsU.empty(); }
    bool UseTgtV() const { return !m_TangentsV.empty(); }
    void SetUseTgtU(bool use);
    void SetUseTgtV(bool use);
    void ComputeOccBox() {} // does nothing, but tools may call it

    std::optional<SPlugVisualFaceCull> m_FaceCull;
    std::unique_ptr<SPlugTriangleTree> m_TriangleTree;
    CMwNodRef<CPlugBlendShapes> BlendShapes;
};
