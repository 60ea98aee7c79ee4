/*
 * Joins two equally long runs of the vertex array into one band. NextVertexBlock hands out rail A
 * and then rail B, and the indices count in that order, so the rails may lie anywhere in the
 * array.
 */
#include "plug/geometry/visuals/visual_strip.h"

MW_CLASS_TABLE(CPlugVisualStrip) = {
    .ClassId = 0x09016000,
    .Factory = MwNew<CPlugVisualStrip>,
};

std::span<const SPlugVisual3DVertex> CPlugVisualStrip::GetRailVertices(u32 firstVertex) const
{
    const std::span<const SPlugVisual3DVertex> vertices = GetVertexArray();
    // The sum has 64 bits so that it cannot wrap around. A rail that does not fit counts as empty.
    if (u64(firstVertex) + RailLength > vertices.size()) return {};
    return vertices.subspan(firstVertex, RailLength);
}

std::span<const SPlugVisual3DVertex> CPlugVisualStrip::NextVertexBlock(s32* cursor) const
{
    const bool isFirst = *cursor == 0;
    *cursor = isFirst ? 1 : -1;
    return GetRailVertices(isFirst ? RailAFirstVertex : RailBFirstVertex);
}

u32 CPlugVisualStrip::GetIndexCount() const
{
    // Two rails of 0x8000 vertices end at index 0xFFFF, the last that fits into 16 bits.
    const bool canBeIndexed = RailLength >= 2 && RailLength <= 0x8000 && 2 * RailLength <= GetOwnVertexCount();
    return canBeIndexed ? 6 * RailLength - 6 : 0;
}

void CPlugVisualStrip::CopyIndicesTo(u16* indices) const
{
    const u32 n = RailLength;
    if (!GetIndexCount()) return;
    // With three vertices in each rail, the first step gives 0, 3, 1 and 1, 3, 4.
    for (u32 i = 0; i + 1 < n; ++i)
        for (u32 index : { i, i + n, i + 1, i + 1, i + n, i + n + 1 }) *indices++ = u16(index);
}

GmBoxAligned CPlugVisualStrip::GetVertexRangeBBox(u32, u32) const
{
    GmBoxAligned box;
    for (u32 first : { RailAFirstVertex, RailBFirstVertex })
        if (!GetRailVertices(first).empty()) box.AddBox(CPlugVisual3D::GetVertexRangeBBox(first, RailLength));
    return box;
}
