#pragma once

#include "plug/geometry/visuals/visual_indexed.h"

// Triangles in a strip: each index makes a triangle with the two before it. Repeated indices join separate strips.
class CPlugVisualIndexedStrip : public CPlugVisualIndexed {
    MW_CLASS(CPlugVisualIndexedStrip, CPlugVisualIndexed)

    CPlugVisualIndexedStrip() = default;
    explicit CPlugVisualIndexedStrip(const CPlugVisualIndexedTriangles& triangles); // shows the surface of `triangles`

    u32 GetPrimitiveKind() const override { return 3; }
    CPlugVisualIndexedStrip* NewInstance() const override { return new CPlugVisualIndexedStrip(*this); }
    u32 GetIndexCount() const override;
    void CopyIndicesTo(u16* indices) const override;
    void Inverse() override;

    u32 GetTriangleCount() const { return GetIndexCount() / 3; }
};
