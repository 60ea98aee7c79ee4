/*
 * Converts plane pictures between Bgra pixels and blocks of 4 x 4 pixels. Compression first
 * settles the layout of the result, then lists the rows of blocks of all levels and shares them
 * out to parallel calls, each filling its own part of one vector. Decoding goes block by block
 * through DecodeBlock, which gives each pixel in the order blue, green, red, alpha. Decoding one
 * level or one pixel copies the needed bytes into a small image and passes that to DecodeToBgra,
 * so there is a single path for decoding.
 */
#include "plug/file/block_compression.h"

#include "platform/parallel.h"

#include <array>
#include <squish.h>

// Returns 0 for each format that the library has no flag for here. CompressToBlocks takes this as
// a refusal, and DecodeBlock must replace or handle such formats before it asks.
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

// Which bytes of a source pixel become the red, green, blue and alpha that the library squish compresses.
struct SOrder {
    u32 Red, Green, Blue, Alpha;
    u32 Opaque; // 0xFF makes all pixels opaque, 0 keeps their alpha
};

SOrder OrderFor(EPlugImgFormat format, u32 nbComp)
{
    // For BC5 the first channel takes byte 1, green, and the second byte 2, red. DecodeBlock puts
    // them back in the same places, so both must change together.
    if (format == EPlugImgFormat::Bc5Ati2n) return { 1, 2, 0, 0, 0xFF };
    // A grey pixel has only byte 0, so every component reads that one.
    if (nbComp == 1) return { 0, 0, 0, 0, 0xFF };
    // BC1 gets no alpha, because this format would turn half transparent pixels into holes.
    return nbComp == 4 && format != EPlugImgFormat::Bc1Dxt1 ? SOrder{ 2, 1, 0, 3, 0 } : SOrder{ 2, 1, 0, 0, 0xFF };
}

// Compresses four rows of pixels into one row of blocks.
void CompressRow(const CPlugFileImg& source, const SPlugImgMip& in, u32 row, const SOrder& order, int flags, u8* block,
                 u32 blockSize)
{
    const u32 nbComp = source.Layout().NbComp;
    // A width of 10 gives blocks at 0, 4 and 8. In the last one, columns 10 and 11 repeat column
    // 9.
    for (u32 left = 0; left < in.Width; left += 4, block += blockSize) {
        u8 colors[4][4][4];
        for (u32 k = 0; k < 4; ++k) { // the edges repeat where the picture ends inside a block
            const u32 fromTop = std::min(row * 4 + k, in.Height - 1);
            // Blocks are made from the top down, whatever the order of the source. With a height
            // of 6 and the bottom row first, the top row is found at y = 5.
            const u32 y = source.IsTopFirst ? fromTop : in.Height - 1 - fromTop;
            const u8* line = &source.Pixels()[in.OffsetInFace + size_t(y) * in.Pitch];
            for (u32 x = 0; x < 4; ++x) {
                const u8* pixel = line + std::min(left + x, in.Width - 1) * nbComp;
                colors[k][x][0] = pixel[order.Red];
                colors[k][x][1] = pixel[order.Green];
                colors[k][x][2] = pixel[order.Blue];
                colors[k][x][3] = u8(pixel[order.Alpha] | order.Opaque);
            }
        }
        // The mask has a bit for each of the 16 pixels. Repeated edge pixels count too, which adds
        // no new colours to the block.
        squish::CompressMasked(colors[0][0], 0xFFFF, block, flags);
    }
}

} // namespace

bool CompressToBlocks(const CPlugFileImg& source, EPlugImgFormat format, CPlugFileImg& target, u32 speed)
{
    const SPlugImgLayout& from = source.Layout();
    const bool isNormalMap = format == EPlugImgFormat::Bc5Ati2n;
    int flags = LibraryFormat(format);
    if (!flags || from.Format != EPlugImgFormat::Bgra || from.Shape != SPlugImgLayout::Plane) return false;
    // OrderFor reads byte 2 of pixels with several components, which a pixel of two bytes does not
    // have. BC5 needs a real red and green, so grey pictures are refused as well.
    if (from.NbComp == 2 || (isNormalMap && from.NbComp < 3)) return false;
    flags |= speed == 0 ? squish::kColourClusterFit : squish::kColourRangeFit;

    // The copy keeps the size and the number of levels. Format and MipCount must be final before
    // the offsets and the byte count are computed from it below.
    SPlugImgLayout layout = from;
    layout.Format = format;
    layout.NbComp = isNormalMap ? 2 : format == EPlugImgFormat::Bc1Dxt1 ? 3 : 4;
    if (isNormalMap) // leaves out the levels of a normal map after the first one with a side of four pixels
        for (u32 level = 0; level < layout.MipCount; ++level)
            if (source.Mips()[level].Width == 4 || source.Mips()[level].Height == 4) layout.MipCount = level + 1;

    struct SRow {
        u32 Level, Row;
    };
    // One list for all levels lets small levels share the cores with large ones, instead of each
    // level waiting for the one before it.
    std::vector<SRow> rows;
    const std::vector<SPlugImgMip> mips = layout.MipsOfOneFace();
    for (u32 level = 0; level < layout.MipCount; ++level)
        for (u32 row = 0; row < mips[level].Rows; ++row) rows.push_back({ level, row });

    std::vector<u8> blocks(layout.ByteCount());
    const SOrder order = OrderFor(format, from.NbComp);
    // The calls need no lock: they only read the source, and no two of them write the same row of
    // blocks.
    ParallelFor(u32(rows.size()), [&](u32 i) {
        const auto [level, row] = rows[i];
        u8* const block = &blocks[mips[level].OffsetInFace + size_t(row) * mips[level].Pitch];
        CompressRow(source, source.Mips()[level], row, order, flags, block, BytesPerBlockOrZero(format));
    });
    // The target changes only here, after all checks, so a call that returns false leaves it as it
    // was.
    target.SetPixels(layout, std::move(blocks));
    target.IsTopFirst = true; // the top row comes first, because compressed images cannot always be flipped later
    return true;
}

namespace {

using SBlockPixels = std::array<std::array<u8, 4>, 16>;

// Decodes a channel of BC4 or BC5. The library squish reads such a channel only as the alpha of BC3.
void DecodeChannel(const u8* channel, u32 component, SBlockPixels& pixels)
{
    // The channel fills the first 8 bytes, where BC3 keeps its alpha. The colour half stays zero,
    // and its result is ignored.
    u8 block[16] = {}, rgba[16][4];
    std::copy_n(channel, 8, block);
    squish::Decompress(rgba[0], block, squish::kDxt5);
    for (u32 i = 0; i < 16; ++i) pixels[i][component] = rgba[i][3];
}

SBlockPixels DecodeBlock(EPlugImgFormat format, const u8* block)
{
    using enum EPlugImgFormat;
    // Components that the format lacks stay 0, such as the blue of BC5.
    SBlockPixels pixels = {};
    if (format == Bc4Ati1n) {
        DecodeChannel(block, 0, pixels);
    } else if (format == Bc5Ati2n) {
        DecodeChannel(block, 1, pixels);
        DecodeChannel(block + 8, 2, pixels);
    } else {
        // These formats are coded like their plain partners, so the colours come out still
        // multiplied by alpha.
        const EPlugImgFormat plain = format == Bc2Dxt2Pm ? Bc2Dxt3 : format == Bc3Dxt4Pm ? Bc3Dxt5 : format;
        squish::Decompress(pixels[0].data(), block, LibraryFormat(plain));
        // The library gives red first, Bgra needs blue first.
        for (auto& pixel : pixels) std::swap(pixel[0], pixel[2]);
    }
    return pixels;
}

// Returns how many rows of pixels before the picture only fill up its blocks. An image in blocks may have such rows at
// its end, but if it was flipped, it begins with them.
u32 CountFillingRows(const CPlugFileImg& source, const SPlugImgMip& mip)
{
    // With 6 rows in two rows of blocks, a flipped level begins with 2 * 4 - 6 = 2 filling rows. A
    // level of up to four rows keeps its pixels at the beginning of its blocks even when flipped.
    return source.IsTopFirst || mip.Height <= 4 ? 0 : mip.Rows * 4 - mip.Height;
}

void DecodeLevel(const CPlugFileImg& source, const SPlugImgMip& in, u32 nbComp, u8* out)
{
    const EPlugImgFormat format = source.Layout().Format;
    const u32 filling = CountFillingRows(source, in);
    // The pointer just moves on from block to block, so rows of blocks must follow each other
    // without gaps.
    const u8* block = &source.Pixels()[in.OffsetInFace];
    for (u32 row = 0; row < in.Rows; ++row)
        for (u32 left = 0; left < in.Width; left += 4, block += BytesPerBlockOrZero(format)) {
            const SBlockPixels pixels = DecodeBlock(format, block);
            // For a filling row, y wraps around: 0 - 2 becomes 4294967294, which fails the test
            // against Height. The same test drops the pixels beyond the right and the last edge.
            for (u32 i = 0; i < 16; ++i)
                if (const u32 x = left + i % 4, y = row * 4 + i / 4 - filling; x < in.Width && y < in.Height)
                    std::copy_n(pixels[i].begin(), nbComp, out + (size_t(y) * in.Width + x) * nbComp);
        }
}

} // namespace

bool DecodeToBgra(const CPlugFileImg& source, CPlugFileImg& target)
{
    using enum EPlugImgFormat;
    SPlugImgLayout layout = source.Layout();
    if (!source.IsInSystemMemory() || layout.Shape != SPlugImgLayout::Plane) return false;
    std::vector<u8> pixels;
    if (layout.Format == Bgra) {
        pixels = source.Pixels();
    } else if (BytesPerBlockOrZero(layout.Format)) {
        // BC5 becomes three components because green and red belong in bytes 1 and 2, behind a
        // blue of 0.
        layout.NbComp = layout.Format == Bc4Ati1n ? 1 : layout.Format == Bc5Ati2n ? 3 : 4;
        layout.Format = Bgra;
        pixels.resize(layout.ByteCount());
        const std::vector<SPlugImgMip> mips = layout.MipsOfOneFace();
        for (u32 level = 0; level < layout.MipCount; ++level)
            DecodeLevel(source, source.Mips()[level], layout.NbComp, &pixels[mips[level].OffsetInFace]);
    } else {
        return false;
    }
    target.SetPixels(layout, std::move(pixels));
    // The rows were decoded in the order in which they are stored, so the flag is handed on.
    target.IsTopFirst = source.IsTopFirst;
    return true;
}

bool DecodeLevelToBgra(const CPlugFileImg& source, u32 level, CPlugFileImg& target)
{
    const SPlugImgLayout& layout = source.Layout();
    if (level >= layout.MipCount || !source.IsInSystemMemory()) return false;
    const SPlugImgMip& mip = source.Mips()[level];
    const u8* const first = &source.Pixels()[mip.OffsetInFace];
    CPlugFileImg single;
    // Shape is not copied from the source, so DecodeToBgra sees a plain picture with one level.
    single.SetPixels({ layout.Format, layout.NbComp, mip.Width, mip.Height }, { first, first + mip.Pitch * mip.Rows });
    single.IsTopFirst = source.IsTopFirst;
    return DecodeToBgra(single, target);
}

std::optional<u32> DecodePixel(const CPlugFileImg& source, u32 x, u32 y)
{
    const SPlugImgLayout& layout = source.Layout();
    if (!source.IsInSystemMemory() || x >= layout.Width || y >= layout.Height) return {};
    if (layout.Format == EPlugImgFormat::Bgra) return source.GetPixel(x, y);
    const u32 size = BytesPerBlockOrZero(layout.Format);
    if (!size) return {};
    const SPlugImgMip& mip = source.Mips()[0];
    // With 6 flipped rows, y = 0 becomes 2, the third row of the first block.
    y += CountFillingRows(source, mip);
    const u8* const block = &source.Pixels()[size_t(y / 4) * mip.Pitch + x / 4 * size];
    CPlugFileImg alone, decoded;
    // An image of four rows has no filling rows, so the y that was moved above is not moved again.
    alone.SetPixels({ layout.Format, layout.NbComp, 4, 4 }, { block, block + size });
    DecodeToBgra(alone, decoded);
    return decoded.GetPixel(x % 4, y % 4);
}
