#pragma once

#include "plug/geometry/visuals/visual_indexed.h"

// Triangles in a strip: each index adds one to the two before it. Indices that repeat join parts of the strip.
class CPlugVisualIndexedStrip : public CPlugVisualIndexed {
    MW_CLASS(CPlugVisualIndexedStrip, CPlugVisualIndexed)

    CPlugVisualIndexedStrip() = default;
    explicit CPlugVisualIndexedStrip(const CPlugVisualIndexedTriangles& triangles); // the same surface

    u32 GetPrimitiveKind() const override { return 3; }
    CPlugVisualIndexedStrip* NewInstance() const override { return new CPlugVisualIndexedStrip(*this); }
    u32 GetIndexCount() const override;
    void CopyIndicesTo(u16* indices) const override;
    void Inverse() override;

    u32 GetTriangleCount() const { return GetIndexCount() / 3; }
};
