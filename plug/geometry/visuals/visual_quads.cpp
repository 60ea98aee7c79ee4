/*
 * Builds quads from four vertices each and derives their triangle indices from the vertex count,
 * so no indices are stored. Boxes and grids of cells are split into faces, which all reach
 * SetQuad, where the corners and the normal are written in one fixed order. CopyIndicesTo and
 * Inverse rely on that order.
 */
#include "plug/geometry/visuals/visual_quads.h"

#include "core/gm/gm_byte_grid.h"

#include <numeric>

MW_CLASS_TABLE(CPlugVisualQuads) = {
    .ClassId = 0x09027000,
    .Factory = MwNew<CPlugVisualQuads>,
};

// Six indices for each whole quad, or none at all if there are more vertices than 16 bits can
// name.
u32 CPlugVisualQuads::GetIndexCount() const { return GetOwnVertexCount() <= 0x10000 ? GetOwnVertexCount() / 4 * 6 : 0; }

void CPlugVisualQuads::CopyIndicesTo(u16* indices) const
{
    // Corners 2 and 3 are not in order around the quad, so the outline is 0, 1, 3, 2. Quad 1 gives
    // 4, 5, 7 and 4, 7, 6.
    for (u32 quad = 0; quad < GetIndexCount() / 6; ++quad)
        for (u32 corner : { 0, 1, 3, 0, 3, 2 }) *indices++ = u16(4 * quad + corner);
}

void CPlugVisualQuads::Inverse()
{
    std::vector<u32> order(GetVertexCount());
    std::iota(order.begin(), order.end(), 0);
    // Swapping within pairs turns 0, 1, 2, 3 into 1, 0, 3, 2, which reverses the outline. Vertices
    // after the last whole quad keep their places.
    for (u32 i = 0; i + 1 < order.size() / 4 * 4; i += 2) std::swap(order[i], order[i + 1]);
    RemapVertices(order);
    NegNormals();
}

void CPlugVisualQuads::SetQuad(u32 firstVertex, const SQuad& quad, const GmVec4& color)
{
    const auto& [center, u, v] = quad;
    // U and V reach from the centre to the sides, so they are half as long as the quad. It faces V
    // x U: with U along x and V along z, that is +y.
    GmVec3 normal = Cross(v, u);
    normal.Normalize();
    u32 vertex = firstVertex;
    for (const GmVec3& corner : { center + u - v, center - u - v, center + u + v, center - u + v })
        m_Vertices[vertex++] = { corner, normal, color };
    MarkChanged();
}

void CPlugVisualQuads::AddQuad(const SQuad& quad, const GmVec4& color)
{
    const u32 first = GetOwnVertexCount();
    ResizeVertexArrays(first + 4);
    SetQuad(first, quad, color);
}

void CPlugVisualQuads::WriteQuad(const GmVec3& center, float width, float depth, const GmVec4& color, u32 firstVertex)
{
    SetQuad(firstVertex, { center, { width / 2, 0, 0 }, { 0, 0, depth / 2 } }, color);
}

void CPlugVisualQuads::AddBoxFace(const GmBoxAligned& box, u32 axis, bool isFar, const GmVec4& color)
{
    SQuad quad{ box.Center, {}, {} };
    quad.Center[axis] += isFar ? box.HalfDiag[axis] : -box.HalfDiag[axis];
    // The axes follow each other in a circle, so next x last points along +axis. Exchanging U and
    // V for the near face makes it point along -axis.
    const u32 next = (axis + 1) % 3, last = (axis + 2) % 3;
    (isFar ? quad.V : quad.U)[next] = box.HalfDiag[next];
    (isFar ? quad.U : quad.V)[last] = box.HalfDiag[last];
    AddQuad(quad, color);
}

void CPlugVisualQuads::AddBoxFaces(const GmBoxAligned& box, const GmVec4& color)
{
    for (u32 axis = 0; axis < 3; ++axis)
        for (bool isFar : { false, true }) AddBoxFace(box, axis, isFar, color);
}

void CPlugVisualQuads::AddCellFaces(std::span<const u8> cells, const GmNat3& gridSize, const GmVec3& cellSize,
                                    const GmVec3& origin, const GmVec4& color)
{
    std::vector<u8> exposed(cells.size());
    if (!GmGridExposedFaces(exposed, cells, gridSize)) return;
    const std::array<u32, 3> size = { gridSize.x, gridSize.y, gridSize.z };
    // Cells are ordered with z running fastest. In a 2 x 2 x 2 grid, cell 5 has x = 1, y = 0 and z
    // = 1.
    const std::array<u32, 3> step = { size[1] * size[2], size[2], 1 };
    for (u32 cell = 0; cell < cells.size(); ++cell) {
        if (!exposed[cell]) continue;
        GmBoxAligned box = { origin, cellSize * 0.5f };
        for (u32 axis = 0; axis < 3; ++axis)
            box.Center[axis] += (float(cell / step[axis] % size[axis]) + 0.5f) * cellSize[axis];
        // Two bits for each axis, the near side first: bit 3 is the far side along y.
        for (u32 side = 0; side < 6; ++side)
            if (exposed[cell] >> side & 1) AddBoxFace(box, side / 2, side % 2, color);
    }
}
