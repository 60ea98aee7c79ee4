#pragma once

#include "plug/geometry/visuals/visual.h"

// Edges that are drawn as outlines in a cartoon look. Nothing fills them yet, and files hold none.
class CPlugVisualCelEdge : public CPlugVisual {
    MW_CLASS(CPlugVisualCelEdge, CPlugVisual)

    u32 GetPrimitiveKind() const override { return 11; }
    CPlugVisualCelEdge* NewInstance() const override { return new CPlugVisualCelEdge(*this); }
    u32 GetOwnVertexCount() const override { return 0; }
    u32 GetVertexCount() const override { return 2 * u32(Edges.size()); }
    bool HasVertexData() const override { return !Edges.empty() && Points.size() > 1; }
    GmBoxAligned GetVertexRangeBBox(u32 first, u32 count) const override; // the box around all points
    void Inverse() override {}

    CFastBuffer<std::array<u32, 2>> Edges; // each edge joins two of Points
    CFastBuffer<GmVec3> Points;

protected:
    void ResizeVertexArrays(u32) override {}
};
