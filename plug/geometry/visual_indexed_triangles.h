/*
 * Serves a plain list of triangles straight from the index buffer, since its indices need no
 * conversion.
 */
#pragma once

#include "plug/geometry/visual_indexed.h"

// The visual of most meshes: three indices for each triangle.
class CPlugVisualIndexedTriangles : public CPlugVisualIndexed {
    MW_CLASS(CPlugVisualIndexedTriangles, CPlugVisualIndexed)

    CPlugVisualIndexedTriangles() = default;

    u32 GetPrimitiveKind() const override { return 2; }
    CPlugVisual* NewInstance() const override { return new CPlugVisualIndexedTriangles(*this); }
    u32 GetIndexCount() const override { return u32(GetIndexArray().size()); }
    // The caller provides room for GetIndexCount() indices.
    void CopyIndicesTo(u16* indices) const override { std::ranges::copy(GetIndexArray(), indices); }
    // The vector that callers pass for converted triangles stays unused. The result points into
    // the index buffer, so it must not outlive a change of the indices.
    std::span<const u16> GetTriangles(std::vector<u16>&) const override { return GetIndexArray(); }
    void Inverse() override;

protected:
    CPlugVisualIndexedTriangles(const CPlugVisualIndexedTriangles& source) = default;
};
