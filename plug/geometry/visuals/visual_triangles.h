#pragma once

#include "plug/geometry/visuals/visual_3d.h"

// Triangles that share no vertices: three in a row for each.
class CPlugVisualTriangles : public CPlugVisual3D {
    MW_CLASS(CPlugVisualTriangles, CPlugVisual3D)

    u32 GetPrimitiveKind() const override { return 9; }
    CPlugVisualTriangles* NewInstance() const override { return new CPlugVisualTriangles(*this); }
    u32 GetIndexCount() const override { return GetVertexCount() <= 0x10000 ? GetVertexCount() : 0; }
    void CopyIndicesTo(u16* indices) const override;
    void Inverse() override;
};
