#pragma once

#include "plug/geometry/visuals/visual_3d.h"

// Separate rectangles, four vertices each. If U and V are half of the sides, the vertices lie at U - V, -U - V, U + V
// and -U + V from the center.
class CPlugVisualQuads : public CPlugVisual3D {
    MW_CLASS(CPlugVisualQuads, CPlugVisual3D)

    u32 GetPrimitiveKind() const override { return 6; }
    CPlugVisualQuads* NewInstance() const override { return new CPlugVisualQuads(*this); }
    u32 GetIndexCount() const override;
    void CopyIndicesTo(u16* indices) const override;
    void Inverse() override;

    // A rectangle, given by its center and half of each side. Its front is on the side of V x U.
    struct SQuad {
        GmVec3 Center, U, V;
    };
    void SetQuad(u32 firstVertex, const SQuad& quad, const GmVec4& color);
    void AddQuad(const SQuad& quad, const GmVec4& color);
    // Makes a horizontal rectangle of the four vertices from `firstVertex` on, which must exist.
    void WriteQuad(const GmVec3& center, float width, float depth, const GmVec4& color, u32 firstVertex);
    void AddBoxFaces(const GmBoxAligned& box, const GmVec4& color);
    // Adds the outside of a body that consists of cells: a quad for each side of a full cell that has no full cell
    // beside it. In `cells`, 0 is an empty cell; z runs fastest, x slowest.
    void AddCellFaces(std::span<const u8> cells, const GmNat3& gridSize, const GmVec3& cellSize, const GmVec3& origin,
                      const GmVec4& color);

private:
    void AddBoxFace(const GmBoxAligned& box, u32 axis, bool isFar, const GmVec4& color);
};
