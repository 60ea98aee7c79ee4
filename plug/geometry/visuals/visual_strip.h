#pragma once

#include "plug/geometry/visuals/visual_3d.h"

// A band of triangles between two rails, which are rows of equally many vertices. Indices count the vertices of rail A
// first, then those of rail B. Files do not hold where the rails are: a loaded band shows nothing until its owner sets
// them again.
class CPlugVisualStrip : public CPlugVisual3D {
    MW_CLASS(CPlugVisualStrip, CPlugVisual3D)

    u32 GetPrimitiveKind() const override { return 8; }
    CPlugVisualStrip* NewInstance() const override { return new CPlugVisualStrip(*this); }
    u32 GetVertexCount() const override { return 2 * RailLength; }
    std::span<const SPlugVisual3DVertex> NextVertexBlock(s32* cursor) const override;
    u32 GetIndexCount() const override;
    void CopyIndicesTo(u16* indices) const override;
    GmBoxAligned GetVertexRangeBBox(u32 first, u32 count) const override; // the box around both rails
    void Inverse() override {}
    void TransformVertices(const GmIso4&) override {}
    void TransformByLocation(const GmIso4&) override {}

    u32 RailLength = 0;
    u32 RailAFirstVertex = 0;
    u32 RailBFirstVertex = 0;

private:
    std::span<const SPlugVisual3DVertex> GetRailVertices(u32 firstVertex) const;
};
