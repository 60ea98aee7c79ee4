#include "plug/file/block_compression.h"

#include "platform/parallel.h"

#include <squish.h>

static int LibraryFormat(EPlugImgFormat format)
{
    using enum EPlugImgFormat;
    switch (format) {
    case Bc1Dxt1:
        return squish::kDxt1;
    case Bc2Dxt3:
        return squish::kDxt3;
    case Bc3Dxt5:
        return squish::kDxt5;
    case Bc5Ati2n:
        return squish::kBc5;
    default:
        return 0;
    }
}

namespace {

// Where the library's red, green, blue and alpha stand in a pixel of the source.
struct SOrder {
    u32 Red, Green, Blue, Alpha;
    u32 Opaque; // 0xFF without an alpha of the source
};

SOrder OrderFor(EPlugImgFormat format, u32 nbComp)
{
    if (format == EPlugImgFormat::Bc5Ati2n) return { 1, 2, 0, 0, 0xFF };
    if (nbComp == 1) return { 0, 0, 0, 0, 0xFF };
    // In BC1 half transparent pixels would become holes.
    return nbComp == 4 && format != EPlugImgFormat::Bc1Dxt1 ? SOrder{ 2, 1, 0, 3, 0 } : SOrder{ 2, 1, 0, 0, 0xFF };
}

// One row of blocks, from four rows of pixels.
void CompressRow(const CPlugFileImg& source, const SPlugImgMip& in, u32 row, const SOrder& order, int flags, u8* block,
                 u32 blockSize)
{
    const u32 nbComp = source.Layout().NbComp;
    for (u32 left = 0; left < in.Width; left += 4, block += blockSize) {
        u8 colors[4][4][4];
        for (u32 k = 0; k < 4; ++k) { // the edges repeat where the picture ends inside a block
            const u32 fromTop = std::min(row * 4 + k, in.Height - 1);
            const u32 y = source.IsTopFirst ? fromTop : in.Height - 1 - fromTop;
            const u8* line = &source.Pixels()[in.Offset + size_t(y) * in.Pitch];
            for (u32 x = 0; x < 4; ++x) {
                const u8* pixel = line + std::min(left + x, in.Width - 1) * nbComp;
                colors[k][x][0] = pixel[order.Red];
                colors[k][x][1] = pixel[order.Green];
                colors[k][x][2] = pixel[order.Blue];
                colors[k][x][3] = u8(pixel[order.Alpha] | order.Opaque);
            }
        }
        squish::CompressMasked(colors[0][0], 0xFFFF, block, flags);
    }
}

} // namespace

bool CompressToBlocks(const CPlugFileImg& source, EPlugImgFormat format, CPlugFileImg& target, u32 effort)
{
    const SPlugImgLayout& from = source.Layout();
    const bool isNormalMap = format == EPlugImgFormat::Bc5Ati2n;
    int flags = LibraryFormat(format);
    if (!flags || from.Format != EPlugImgFormat::Bgra || from.Shape != SPlugImgLayout::Plane) return false;
    if (from.NbComp == 2 || (isNormalMap && from.NbComp < 3)) return false;
    flags |= effort == 0 ? squish::kColourClusterFit : squish::kColourRangeFit;

    SPlugImgLayout layout = from;
    layout.Format = format;
    layout.NbComp = isNormalMap ? 2 : format == EPlugImgFormat::Bc1Dxt1 ? 3 : 4;
    if (isNormalMap) // the chain ends with a side of four
        for (u32 level = 0; level < layout.MipCount; ++level)
            if (source.Mips()[level].Width == 4 || source.Mips()[level].Height == 4) layout.MipCount = level + 1;

    struct SRow {
        u32 Level, Row;
    };
    std::vector<SRow> rows;
    const std::vector<SPlugImgMip> mips = layout.Mips();
    for (u32 level = 0; level < layout.MipCount; ++level)
        for (u32 row = 0; row < mips[level].Rows; ++row) rows.push_back({ level, row });

    std::vector<u8> blocks(layout.ByteCount());
    const SOrder order = OrderFor(format, from.NbComp);
    ParallelFor(u32(rows.size()), [&](u32 i) {
        const auto [level, row] = rows[i];
        u8* const block = &blocks[mips[level].Offset + size_t(row) * mips[level].Pitch];
        CompressRow(source, source.Mips()[level], row, order, flags, block, BytesPerBlock(format));
    });
    target.SetPixels(layout, std::move(blocks));
    target.IsTopFirst = true; // blocks cannot always be turned
    return true;
}
