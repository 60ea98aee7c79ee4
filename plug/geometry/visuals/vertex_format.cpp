/*
 * Works out the layout of vertices from a format mask, and packs colours into words. Each usage
 * has its lowest bit and the bytes of one unit in kComponents, from which the other functions
 * derive masks, sizes and texture codes.
 */
#include "plug/geometry/visuals/vertex_format.h"

#include <algorithm>

namespace {

struct SComponent {
    u32 Bit, Size;
};
// The bits must rise in the order of the usages, because CPlugVertexStream finds offsets by
// masking off higher bits.
constexpr SComponent kComponents[] = {
    { 0, 12 }, { 1, 12 }, { 2, 16 },  { 3, 4 },   { 5, 4 },   { 6, 12 },  { 7, 12 }, { 8, 4 },
    { 9, 4 },  { 10, 4 }, { 11, 4 },  { 13, 4 },  { 15, 4 },  { 17, 4 },  { 19, 4 }, { 21, 4 },
    { 23, 4 }, { 25, 4 }, { 27, 12 }, { 28, 12 }, { 29, 12 }, { 30, 12 }, { 31, 4 },
};
static_assert(std::size(kComponents) == u32(EPlugVertexUsage::Count));

} // namespace

u32 VertexFormatBit(EPlugVertexUsage usage) { return 1u << kComponents[u32(usage)].Bit; }

u32 VertexElementSize(u32 format, EPlugVertexUsage usage)
{
    const auto [bit, size] = kComponents[u32(usage)];
    const u32 value = format >> bit;
    if (usage == EPlugVertexUsage::BlendWeights) return (value & 3) * size;
    // Code 0 means no layer. Code 1 gives (1 + 1) * 4 = 8 bytes, code 3 gives 16.
    if (usage >= EPlugVertexUsage::TexCoord0 && usage < EPlugVertexUsage::TangentU)
        return value & 3 ? ((value & 3) + 1) * size : 0;
    return value & 1 ? size : 0;
}

u32 VertexSize(u32 format)
{
    u32 size = 0;
    for (u32 usage = 0; usage < u32(EPlugVertexUsage::Count); ++usage)
        size += VertexElementSize(format, EPlugVertexUsage(usage));
    return size;
}

u32 GetTexCoordCode(u32 format, u32 layer) { return format >> kComponents[u32(TexCoordUsage(layer))].Bit & 3; }

u32 WithTexCoordCode(u32 format, u32 layer, u32 code)
{
    const u32 bit = kComponents[u32(TexCoordUsage(layer))].Bit;
    return (format & ~(3u << bit)) | (code & 3) << bit;
}

u32 PackColor(const GmVec4& color)
{
    // Negative values and NaN fail the test and become 0. Fractions are cut off: 0.5 gives 127.
    const auto byte = [](float c) { return c > 0 ? u32(std::min(c, 1.f) * 255) : 0; };
    return byte(color.w) << 24 | byte(color.x) << 16 | byte(color.y) << 8 | byte(color.z);
}

GmVec4 UnpackColor(u32 word)
{
    const auto byte = [&](u32 shift) { return float(word >> shift & 0xFF) / 255.f; };
    return { byte(16), byte(8), byte(0), byte(24) };
}
