/*
 * Draws vertices in pairs, without indices. Lines are appended or their number is set directly,
 * and changes to the vertices have to be announced to the renderer by the caller.
 */
#pragma once

#include "plug/geometry/visuals/visual_3d.h"

// Separate lines, two vertices for each. Call MarkChanged after adding lines.
class CPlugVisualLines : public CPlugVisual3D {
    MW_CLASS(CPlugVisualLines, CPlugVisual3D)

    u32 GetPrimitiveKind() const override { return 4; }
    CPlugVisualLines* NewInstance() const override { return new CPlugVisualLines(*this); }
    void SetShaderHint(CPlugShader* shader) override { ShowVertexColors(shader); }
    void Inverse() override {}

    void Clear() { ResizeVertexArrays(0); }
    // Sets room for `count` lines; line i then uses the vertices 2 * i and 2 * i + 1.
    void SetLineCount(u32 count) { SetVertexCount(2 * count); }
    void AddVertexPair(const SPlugVisual3DVertex& a, const SPlugVisual3DVertex& b);
    void AddLine(const GmVec3& from, const GmVec3& to, const GmVec4& color);
    void AddBox(const GmVec4& color, const GmBoxAligned& box, const GmIso4& location);
};
