#include "plug/geometry/visuals/visual_triangles.h"

#include <numeric>

MW_CLASS_TABLE(CPlugVisualTriangles) = {
    .ClassId = 0x09028000,
    .Factory = MwNew<CPlugVisualTriangles>,
};

void CPlugVisualTriangles::CopyIndicesTo(u16* indices) const { std::iota(indices, indices + GetIndexCount(), u16(0)); }

void CPlugVisualTriangles::Inverse()
{
    const u32 count = GetRecordCount() / 3 * 3;
    std::vector<u32> order(GetRecordCount());
    std::iota(order.begin(), order.end(), 0);
    for (u32 i = 0; i < count; i += 3) std::swap(order[i], order[i + 1]);
    RemapVertices(order);
    for (u32 i = 0; i < count; ++i) m_Vertices[i].Normal = -m_Vertices[i].Normal;
    MarkChanged();
}
