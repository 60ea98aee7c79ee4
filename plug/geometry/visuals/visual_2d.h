#pragma once

#include "core/gm/gm_2d.h"
#include "plug/geometry/visuals/visual_3d.h"

// A vertex as files contain it. In quads, Dir points from the middle to the corner.
struct SPlugVertex2D {
    GmVec2 Pos, Dir;
    GmVec4 Color;
};
static_assert(sizeof(SPlugVertex2D) == 32);

// The base class of flat visuals, such as those of texts and menus.
class CPlugVisual2D : public CPlugVisual {
    MW_CLASS(CPlugVisual2D, CPlugVisual)

    void SetShaderHint(CPlugShader* shader) override;
    u32 GetOwnVertexCount() const override { return u32(Vertices2D.size()); }
    void CopyVerticesTo(SPlugVisual3DVertex* vertices) const; // gives the copies normals that face the viewer
    GmBoxAligned GetVertexRangeBBox(u32 first, u32 count) const override;
    void Inverse() override {}

    std::span<SPlugVertex2D> GetVertexArray() { return Vertices2D; }
    std::span<const SPlugVertex2D> GetVertexArray() const { return Vertices2D; }
    void Transform2D(const GmIso3& place);
    std::optional<SPlugVisualRayHit> RayIntersect(const SPlugVisualRay& ray) const;

protected:
    CPlugVisual2D() { m_Flags.UseVertexNormal = false; }
    void ResizeVertexArrays(u32 count) override;

    CFastBuffer<SPlugVertex2D> Vertices2D;
};

// Separate lines, two vertices for each.
class CPlugVisualLines2D : public CPlugVisual2D {
    MW_CLASS(CPlugVisualLines2D, CPlugVisual2D)

    u32 GetPrimitiveKind() const override { return 13; }
    CPlugVisualLines2D* NewInstance() const override { return new CPlugVisualLines2D(*this); }
    void AddLine(GmVec2 from, GmVec2 to, const GmVec4& color); // call MarkChanged after the last line
};

// Separate rectangles, four vertices each: (+x, -y), (+x, +y), (-x, -y), (-x, +y). The screen's left is +x.
class CPlugVisualQuads2D : public CPlugVisual2D {
    MW_CLASS(CPlugVisualQuads2D, CPlugVisual2D)

    u32 GetPrimitiveKind() const override { return 14; }
    CPlugVisualQuads2D* NewInstance() const override { return new CPlugVisualQuads2D(*this); }
    u32 GetIndexCount() const override;
    void CopyIndicesTo(u16* indices) const override;

    void SetQuadCount(u32 count) { SetVertexCount(4 * count); }
    void SetQuad(u32 quad, GmVec2 center, GmVec2 size, const GmVec4& color,
                 float skew = 0); // how far the top leans towards +x for each unit of height
    void SetQuadCorners(u32 quad, GmVec2 a, GmVec2 b, const std::array<GmVec4, 4>& colors);
    void SetQuadColors(u32 quad, const std::array<GmVec4, 4>& colors);
};
