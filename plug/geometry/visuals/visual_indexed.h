#pragma once

#include "plug/geometry/visuals/index_buffer.h"
#include "plug/geometry/visuals/visual_3d.h"

// A visual that names its vertices by number, so that its triangles or lines share them.
class CPlugVisualIndexed : public CPlugVisual3D {
    MW_CLASS(CPlugVisualIndexed, CPlugVisual3D)

    CFastBuffer<u16>& GetIndices() { return m_IndexBuffer->Indices; } // MarkIndexationChanged follows writing
    std::span<const u16> GetIndexArray() const override { return m_IndexBuffer->Indices; }
    // The triangles of boxes whose eight corners follow each other, four of one side, then four of the other.
    void AppendBoxIndices(u32 boxCount, u32 firstVertex);
    void SetIndexMode(u32 mode); // how a renderer stores the indices: 0 to 7

protected:
    CPlugVisualIndexed();
    CPlugVisualIndexed(const CPlugVisualIndexed& source);

private:
    const CMwNodRef<CPlugIndexBuffer> m_IndexBuffer;
};
