#pragma once

#include "plug/geometry/visuals/index_buffer.h"
#include "plug/geometry/visuals/visual_3d.h"

// A visual whose triangles or lines name their vertices by number, so that neighbours can share vertices.
class CPlugVisualIndexed : public CPlugVisual3D {
    MW_CLASS(CPlugVisualIndexed, CPlugVisual3D)

    CFastBuffer<u16>& GetIndices() { return m_IndexBuffer->Indices; } // call MarkIndexationChanged after changes
    std::span<const u16> GetIndexArray() const override { return m_IndexBuffer->Indices; }
    // Adds the triangles of boxes. Each box has eight vertices in a row, in the order of GmBoxAligned::GetCorners.
    void AppendBoxIndices(u32 boxCount, u32 firstVertex);
    void SetIndexMode(u32 modeForRenderers); // from 0 to 7

protected:
    CPlugVisualIndexed();
    CPlugVisualIndexed(const CPlugVisualIndexed& source);

private:
    const CMwNodRef<CPlugIndexBuffer> m_IndexBuffer;
};
