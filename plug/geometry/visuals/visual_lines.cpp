/*
 * Builds separate lines by appending pairs of vertices. A box becomes 12 lines, and both it and
 * single lines end in AddVertexPair, which grows the arrays and fills the last two places.
 */
#include "plug/geometry/visuals/visual_lines.h"

MW_CLASS_TABLE(CPlugVisualLines) = {
    .ClassId = 0x09013000,
    .Factory = MwNew<CPlugVisualLines>,
};

void CPlugVisualLines::AddVertexPair(const SPlugVisual3DVertex& a, const SPlugVisual3DVertex& b)
{
    ResizeVertexArrays(GetOwnVertexCount() + 2);
    m_Vertices.end()[-2] = a;
    m_Vertices.end()[-1] = b;
}

void CPlugVisualLines::AddLine(const GmVec3& from, const GmVec3& to, const GmVec4& color)
{
    AddVertexPair({ from, { 1, 1, 1 }, color }, { to, { 1, 1, 1 }, color });
}

void CPlugVisualLines::AddBox(const GmVec4& color, const GmBoxAligned& box, const GmIso4& location)
{
    std::array<GmVec3, 8> corners = box.GetCorners();
    for (GmVec3& corner : corners) corner.MultIso4(location);
    // Four edges around one face, four around the opposite face, then four that join them. Lines
    // share no vertices, so a box takes 24.
    constexpr u8 kEdges[12][2] = { { 0, 1 }, { 1, 3 }, { 3, 2 }, { 2, 0 }, { 4, 5 }, { 5, 7 },
                                   { 7, 6 }, { 6, 4 }, { 0, 4 }, { 1, 5 }, { 3, 7 }, { 2, 6 } };
    for (const auto& [from, to] : kEdges) AddLine(corners[from], corners[to], color);
}
