/*
 * Shows each vertex as a point. Points have no winding, so Inverse only negates normals, and a
 * shader hint leads to ShowVertexColors.
 */
#pragma once

#include "plug/geometry/visuals/visual_3d.h"

// Separate points.
class CPlugVisualVertexs : public CPlugVisual3D {
    MW_CLASS(CPlugVisualVertexs, CPlugVisual3D)

    u32 GetPrimitiveKind() const override { return 10; }
    void SetShaderHint(CPlugShader* shader) override { ShowVertexColors(shader); }
    CPlugVisualVertexs* NewInstance() const override { return new CPlugVisualVertexs(*this); }
    void Inverse() override { NegNormals(); }
};
