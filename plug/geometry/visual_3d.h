#pragma once

#include "plug/geometry/visual.h"

// As files hold it.
struct SPlugVisual3DVertex {
    GmVec3 Pos;
    GmVec3 Normal;
    GmVec4 Color; // red, green, blue, alpha; 1 is full intensity
};
static_assert(sizeof(SPlugVisual3DVertex) == 40);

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

    void NegNormals();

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

    CMwNodRef<CPlugBlendShapes> BlendShapes; // of this visual alone
};
