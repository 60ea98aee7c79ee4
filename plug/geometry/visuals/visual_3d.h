#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_box_tree.h"
#include "plug/geometry/visuals/visual.h"

// As files hold it.
struct SPlugVisual3DVertex {
    GmVec3 Pos;
    GmVec3 Normal;
    GmVec4 Color; // red, green, blue, alpha; 1 is full intensity
};
static_assert(sizeof(SPlugVisual3DVertex) == 40);

// Seen from inside the first cone, all triangles show their backs; from inside the second one, all their fronts.
struct SPlugVisualFaceCull {
    struct SCone {
        GmVec3 Apex, Axis;
        float CosTerm = 0;
    };
    SCone Backs, Fronts;
};

struct SPlugVisualRay {
    GmVec3 Origin, Direction; // of length 1
    bool IsOneSided = false;  // then it meets fronts alone
    float MinDist = 0;
    // Worth its making when a visual is hit again and again. Only with it does the distance limit the search, to the
    // triangles whose boxes are that near.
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
    GmVec3 Normal; // of the side that was hit
};

// The nearest of the triangles that three indices each make of the positions.
std::optional<SPlugVisualRayHit>
IntersectTriangles(const SPlugVisualRay& ray, const SPlugVertexValues<GmVec3>& positions, std::span<const u16> indices);

// For rays: the triangles in groups of neighbours, and a tree over the groups.
struct SPlugTriangleTree {
    struct STriangle {
        u32 FirstIndex; // in the visual's list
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
    CPlugShader* Shader = nullptr;  // which the whole will be drawn with
    GmScaleOffset2 LightMapUv = {}; // the part's place in the light map of the whole
    std::optional<u32> Stamp = {};  // for the vertices, where they are in a stream
};

// Base of everything that is drawn in space.
class CPlugVisual3D : public CPlugVisual {
    MW_CLASS(CPlugVisual3D, CPlugVisual)

    ~CPlugVisual3D() override;

    // For reading and writing alike; MarkChanged follows writing. SetVertexCount changes how many there are.
    std::span<SPlugVisual3DVertex> GetVertexArray() { return m_Vertices; }
    std::span<const SPlugVisual3DVertex> GetVertexArray() const { return m_Vertices; }
    void SetVertexArray(CFastBuffer<SPlugVisual3DVertex> vertices); // takes them over
    void FillVertexColor(const GmVec4& color);
    void RemapVertices(std::span<const u32> sources); // the new vertex i is the old vertex sources[i]
    // Takes over the vertices with their textures and tangents; vertex i becomes targets[i], or none for 0xFFFF.
    void CopyTexCoordsFrom(CPlugVisual3D& source, std::span<const u16> targets = {});
    // The vertices in the order of the indices: one block, or several with 1, 2 and so on in the cursor, then -1.
    virtual std::span<const SPlugVisual3DVertex> NextVertexBlock(s32* cursor) const;
    void CopyVerticesTo(SPlugVisual3DVertex* vertices) const;
    u32 GetRecordCount() const override { return u32(m_Vertices.size()); }
    u32 GetVertexFormat() const override;
    u32 GetVertexSizeBytes() const override;

    virtual void TransformVertices(const GmIso4& place); // neither scaled nor sheared
    virtual void TransformByLocation(const GmIso4& matrix);
    void NegNormals(); // those of the blend shapes too

    // From a layer of two floats; false without such a layer. The report says how many vertices failed and how many
    // lie on a mirrored seam, and stays as it is when there is nothing to say.
    bool ComputeTangents(u32 layer, bool wantsU, bool wantsV, CFastString* report = nullptr);
    void ComputeNormals();
    virtual std::vector<u16> GetAdjacentVertices(u32) const { return {}; } // along the edges of triangles
    bool ComputeFaceCull();                                                // false when the visual has no such cones
    const SPlugVisualFaceCull* GetFaceCull() const { return m_FaceCull ? &*m_FaceCull : nullptr; }

    virtual std::optional<SPlugVisualRayHit> RayIntersect(const SPlugVisualRay& ray); // the nearest hit
    static void FreeTriangleTrees();                                                  // of all visuals
    SPlugVisual3DVertex InterpolateVertex(const SPlugVisualPoint& point) const;

    // What covers a place in a texture layer of two floats. The search starts at the triangle whose first index the
    // cursor names, and leaves the found one there.
    std::optional<SPlugVisualPoint> FindTriangleAtUv(GmVec2 uv, u32 layer, u32* cursor = nullptr) const;
    std::optional<SPlugVisualPoint> FindTriangleInUvRect(const GmRect& rect, u32 layer, u32* cursor = nullptr) const;
    std::optional<SPlugVisual3DVertex> InterpolateAtUv(GmVec2 uv, u32 layer, u32* cursor = nullptr) const;

    // Visuals combined into this one, each as a sub-visual. False, and nothing changed, when the vertices would be more
    // than indices can name, or their skins do not fit together.
    virtual bool IsPackable() const { return false; }                     // worth combining
    bool MergeVisuals(std::span<const SPlugVisualMergeEntry> entries);    // in place of what was here
    bool InsertVisual(const SPlugVisualMergeEntry& entry, u32 subVisual); // before that one
    bool AppendVisual(const SPlugVisualMergeEntry& entry) { return InsertVisual(entry, 0xFFFFFFFF); }
    void RemoveSubVisual(u32 subVisual);
    void AddTexCoordLayersForShader(const CPlugShader& shader); // and what else it needs of the vertices

    CPlugBlendShapes* GetBlendShapes() const;
    void SetBlendShapes(CPlugBlendShapes* shapes); // nothing when they are another visual's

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
    CFastBuffer<GmVec3> m_TangentsU, m_TangentsV; // none, or one for each vertex

    // For the kinds that keep a list of triangles. The vertices are inserted or removed at the same place; both answer
    // how many indices that made.
    virtual u32 InsertTriangles(u32, const CPlugVisual3D&, u32) { return 0; }
    virtual u32 RemoveTriangles(u32, u32, u32) { return 0; }

private:
    void FillFrom(const SPlugVisualMergeEntry& entry, u32 first);
    void SetMergedFormat(std::span<const SPlugVisualMergeEntry> entries, u32 vertexCount);
    void AdoptFormat(const CPlugVisual3D& other);
    void InsertVertices(u32 first, u32 count);
    void RemoveVertices(u32 first, u32 count);

    void ArchiveVertices(CClassicArchive& archive);
    void ReadOldVertices(CClassicArchive& archive, std::initializer_list<CFastBuffer<GmVec3>*> tangents);

    void BuildTriangleTree(const SPlugVertexValues<GmVec3>& positions, std::span<const u16> indices);
    void DropTriangleTree();
    void OnGeometryChanged() override { DropTriangleTree(); }

    bool UseTgtU() const { return !m_TangentsU.empty(); }
    bool UseTgtV() const { return !m_TangentsV.empty(); }
    void SetUseTgtU(bool use);
    void SetUseTgtV(bool use);
    void ComputeOccBox() {} // tools may ask for it

    std::optional<SPlugVisualFaceCull> m_FaceCull;
    std::unique_ptr<SPlugTriangleTree> m_TriangleTree;
    CMwNodRef<CPlugBlendShapes> BlendShapes;
};
