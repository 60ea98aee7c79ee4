/*
 * Numbers the vertices in their own order, and turns triangles around by swapping their first two
 * vertices and negating the normals, including those of blend shapes.
 */
#include "plug/geometry/visuals/visual_triangles.h"

#include "plug/geometry/visuals/blend_shapes.h"

#include <numeric>

MW_CLASS_TABLE(CPlugVisualTriangles) = {
    .ClassId = 0x09028000,
    .Factory = MwNew<CPlugVisualTriangles>,
};

void CPlugVisualTriangles::CopyIndicesTo(u16* indices) const { std::iota(indices, indices + GetIndexCount(), u16(0)); }

void CPlugVisualTriangles::Inverse()
{
    std::vector<u32> order(GetVertexCount());
    std::iota(order.begin(), order.end(), 0);
    for (u32 i = 0; i + 2 < order.size(); i += 3) std::swap(order[i], order[i + 1]);
    RemapVertices(order);
    const auto normals = FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    // Covers whole triangles only: of 7 vertices, the last keeps its normal, as it keeps its
    // place.
    for (u32 i = 0; i < normals.Count / 3 * 3; ++i) normals[i] = -normals[i];
    if (GetBlendShapes()) GetBlendShapes()->NegNormals();
    MarkChanged();
}
