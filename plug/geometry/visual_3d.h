#pragma once

#include "plug/geometry/visual.h"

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

// Base of everything that is drawn in space.
class CPlugVisual3D : public CPlugVisual {
    MW_CLASS(CPlugVisual3D, CPlugVisual)

    ~CPlugVisual3D() override;

    // For reading and writing alike; MarkChanged follows writing. SetVertexCount changes how many there are.
    std::span<SPlugVisual3DVertex> GetVertexArray() { return m_Vertices; }
    std::span<const SPlugVisual3DVertex> GetVertexArray() const { return m_Vertices; }
    void SetVertexArray(CFastBuffer<SPlugVisual3DVertex> vertices); // takes them over
    void FillVertexColor(const GmVec4& color);
    u32 GetRecordCount() const override { return u32(m_Vertices.size()); }
    u32 GetVertexFormat() const override;
    u32 GetVertexSizeBytes() const override;

    virtual void TransformVertices(const GmIso4& place); // neither scaled nor sheared
    virtual void TransformByLocation(const GmIso4& matrix);
    void NegNormals();

    // From a layer of two floats; false without such a layer. The report says how many vertices failed and how many
    // lie on a mirrored seam, and stays as it is when there is nothing to say.
    bool ComputeTangents(u32 layer, bool wantsU, bool wantsV, CFastString* report = nullptr);
    void ComputeNormals();
    bool ComputeFaceCull(); // false when the visual has no such cones
    const SPlugVisualFaceCull* GetFaceCull() const { return m_FaceCull ? &*m_FaceCull : nullptr; }

    CPlugBlendShapes* GetBlendShapes() const;
    void SetBlendShapes(CPlugBlendShapes* shapes); // nothing when they are another visual's

protected:
    CPlugVisual3D() = default;
    CPlugVisual3D(const CPlugVisual3D& source); // without tangents and blend shapes

    SPlugVertexData FindData(EPlugVertexUsage usage) override;
    void ResizeVertexArrays(u32 count) override;

    CFastBuffer<SPlugVisual3DVertex> m_Vertices;
    CFastBuffer<GmVec3> m_TangentsU, m_TangentsV; // none, or one for each vertex

private:
    void ArchiveVertices(CClassicArchive& archive);
    void ReadOldVertices(CClassicArchive& archive, std::initializer_list<CFastBuffer<GmVec3>*> tangents);

    bool UseTgtU() const { return !m_TangentsU.empty(); }
    bool UseTgtV() const { return !m_TangentsV.empty(); }
    void SetUseTgtU(bool use);
    void SetUseTgtV(bool use);
    void ComputeOccBox() {} // tools may ask for it

    std::optional<SPlugVisualFaceCull> m_FaceCull;
    CMwNodRef<CPlugBlendShapes> BlendShapes;
};
