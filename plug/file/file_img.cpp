/*
 * Holds an image as a layout, a table of levels derived from it, and one buffer of bytes, and
 * edits these. The offsets in the table are only right for the layout they came from, so every
 * change of layout goes through SetPixels or SetLayoutAndDropPixels, which replace all three
 * together. The pixel functions then find their bytes through the table. Formats in blocks have no
 * access by pixel here, but their rows can be flipped.
 */
#include "plug/file/file_img.h"

#include "core/gm/gm_real.h"
#include "platform/parallel.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

MW_CLASS_TABLE(CPlugFileImg) = {
    .ClassId = 0x09025000,
};

// Keeps the size of a row well within 32 bits: 16384 pixels of four 4-byte components take 262144
// bytes.
constexpr u32 kMaxSide = 16384;

u32 BytesPerBlockOrZero(EPlugImgFormat format)
{
    using enum EPlugImgFormat;
    switch (format) {
    case Bc1Dxt1:
    case Bc4Ati1n:
        return 8;
    case Bc2Dxt2Pm:
    case Bc2Dxt3:
    case Bc3Dxt4Pm:
    case Bc3Dxt5:
    case Bc5Ati2n:
        return 16;
    default:
        return 0;
    }
}

static u32 BytesPerPixel(const SPlugImgLayout& layout)
{
    using enum EPlugImgFormat;
    const u32 component = layout.Format == Rgba32F ? 4 : layout.Format == Rgba16 || layout.Format == Rgba16F ? 2 : 1;
    return component * layout.NbComp;
}

// Counts the halvings of the longest side down to 1: 256 x 64 gives 9 levels, and 5 x 2 gives 3.
u32 SPlugImgLayout::FullMipCount() const { return u32(std::bit_width(std::max({ Width, Height, Depth }))); }

bool SPlugImgLayout::IsValid() const
{
    const auto isSide = [](u32 side) { return side >= 1 && side <= kMaxSide; };
    return isSide(Width) && isSide(Height) && isSide(Depth) && MipCount >= 1 && MipCount <= FullMipCount() &&
           NbComp >= 1 && NbComp <= 4;
}

std::vector<SPlugImgMip> SPlugImgLayout::MipsOfOneFace() const
{
    std::vector<SPlugImgMip> mips;
    const u32 blockSize = BytesPerBlockOrZero(Format);
    size_t offset = 0;
    for (u32 level = 0; level < MipCount; ++level) {
        // Halves round down but stop at 1, so 5 x 2 is followed by 2 x 1 and 1 x 1.
        const auto side = [level](u32 full) { return std::max(full >> level, 1u); };
        SPlugImgMip mip{ side(Width), side(Height), side(Depth), 0, 0, offset };
        // A block that is only partly covered is stored whole: a row 10 pixels wide takes 3
        // blocks, which is 24 bytes in Bc1Dxt1.
        mip.Pitch = blockSize ? (mip.Width + 3) / 4 * blockSize : mip.Width * BytesPerPixel(*this);
        mip.Rows = blockSize ? (mip.Height + 3) / 4 : mip.Height;
        offset += mip.Size();
        mips.push_back(mip);
    }
    return mips;
}

size_t SPlugImgLayout::ByteCount() const
{
    // The end of the last level is the size of a face, so MipCount must be at least 1. A 4 x 4
    // picture with four components and 3 levels has 64 + 16 + 4 = 84 bytes.
    const SPlugImgMip smallest = MipsOfOneFace().back();
    return (smallest.OffsetInFace + smallest.Size()) * FaceCount();
}

void CPlugFileImg::SetPixels(const SPlugImgLayout& layout, std::vector<u8> pixels)
{
    m_Layout = layout;
    m_Mips = layout.MipsOfOneFace();
    m_Pixels = std::move(pixels);
    // Makes the buffer fit the layout whatever the caller passed. An empty vector thus becomes an
    // image of zeros, and new levels at the end start as zeros.
    m_Pixels.resize(layout.ByteCount());
}

void CPlugFileImg::SetLayoutAndDropPixels(const SPlugImgLayout& layout)
{
    m_Layout = layout;
    m_Mips = layout.MipsOfOneFace();
    m_Pixels = {};
}

u32 CPlugFileImg::GetPixel(u32 x, u32 y, u32 level) const
{
    const SPlugImgMip& mip = m_Mips[level];
    const u32 count = m_Layout.NbComp;
    const u8* pixel = &m_Pixels[mip.OffsetInFace + size_t(y) * mip.Pitch + size_t(x) * count];
    // Repeats the grey in all three colours: 0x80 gives 0xFF808080.
    if (count == 1) return 0xFF000000 | pixel[0] * 0x010101u;
    // Without a fourth component, the pixel is opaque.
    u32 color = count == 4 ? 0 : 0xFF000000;
    for (u32 i = 0; i < count; ++i) color |= u32(pixel[i]) << 8 * i;
    return color;
}

void CPlugFileImg::SetPixel(u32 x, u32 y, u32 argb)
{
    // The largest level starts at offset 0. The smaller ones keep their old content until
    // BuildMips runs.
    u8* pixel = &m_Pixels[size_t(y) * m_Mips[0].Pitch + size_t(x) * m_Layout.NbComp];
    for (u32 i = 0; i < m_Layout.NbComp; ++i) pixel[i] = u8(argb >> 8 * i);
}

bool CPlugFileImg::PasteAt(const CPlugFileImg& source, u32 x, u32 y)
{
    const SPlugImgLayout& from = source.m_Layout;
    if (from.Format != EPlugImgFormat::Bgra || !source.IsInSystemMemory()) return false;
    // The sums have 64 bits, because a large x plus the width could wrap around in 32 bits and
    // seem to fit.
    if (u64(x) + from.Width > m_Layout.Width || u64(y) + from.Height > m_Layout.Height) return false;
    for (u32 row = 0; row < from.Height; ++row) {
        // If the two images differ in row order, the source is read from its last row upwards, so
        // that the picture keeps its orientation.
        const u32 fromRow = source.IsTopFirst == IsTopFirst ? row : from.Height - 1 - row;
        for (u32 i = 0; i < from.Width; ++i) SetPixel(x + i, y + row, source.GetPixel(i, fromRow));
    }
    return true;
}

template <u32 NbComp> static void HalveLevel(const SPlugImgMip& from, const SPlugImgMip& to, u8* pixels)
{
    // A side of 1 has no neighbour, so the step becomes 0 and the same pixel is counted twice.
    // With an odd side the last column or row is left out: 5 pixels become 2, made from the first
    // 4.
    const u32 right = from.Width > 1 ? NbComp : 0, below = from.Height > 1 ? from.Pitch : 0;
    constexpr u32 kBand = 64;
    // Bands can run at the same time because each writes its own rows of `to` and only reads
    // `from`. A level of 100 rows makes two bands, of 64 and 36.
    ParallelFor((to.Height + kBand - 1) / kBand, [&](u32 band) {
        for (u32 y = band * kBand; y < std::min((band + 1) * kBand, to.Height); ++y) {
            const u8* in = pixels + from.OffsetInFace + size_t(y) * 2 * below;
            u8* out = pixels + to.OffsetInFace + size_t(y) * to.Pitch;
            for (u32 x = 0; x < to.Width; ++x, in += 2 * right, out += NbComp)
                for (u32 i = 0; i < NbComp; ++i)
                    out[i] = u8((in[i] + in[i + right] + in[i + below] + in[i + right + below] + 2) / 4);
        }
    });
}

void CPlugFileImg::BuildMips()
{
    SPlugImgLayout layout = m_Layout;
    layout.MipCount = layout.FullMipCount();
    // The largest level is at the front of the buffer, so it survives the resizing. Smaller levels
    // that existed before are computed again.
    SetPixels(layout, std::move(m_Pixels));
    constexpr auto kHalve = std::array{ HalveLevel<1>, HalveLevel<2>, HalveLevel<3>, HalveLevel<4> };
    // Each level is made from the one before it, so the order matters.
    for (u32 level = 1; level < layout.MipCount; ++level)
        kHalve[layout.NbComp - 1](m_Mips[level - 1], m_Mips[level], m_Pixels.data());
}

void CPlugFileImg::DropLargestMips(u32 count)
{
    // This refers into m_Mips, which SetPixels replaces, so it must not be used after that call.
    // `count` must be less than MipCount, so that a level remains.
    const SPlugImgMip& first = m_Mips[count];
    SPlugImgLayout layout = m_Layout;
    layout.Width = first.Width;
    layout.Height = first.Height;
    layout.MipCount -= count;
    SetPixels(layout, { m_Pixels.begin() + ptrdiff_t(first.OffsetInFace), m_Pixels.end() });
}

// Builds a table that tells for each new byte which entry of `pixel` to copy. Entries 0 to 3 are
// the old components, 4 is always 0 and 5 is always 255. With four components, "RG0B" gives the
// table 4, 1, 2, 0. The argument must have at least four letters.
void CPlugFileImg::Swizzle(std::string_view rgbaSources)
{
    constexpr std::string_view kOrder = "BGRA";
    constexpr size_t kNothing = 4, kOpaque = 5;
    const u32 count = m_Layout.NbComp;
    // The letters come as red, green, blue, alpha, but the bytes are stored with blue first.
    const char inOrder[] = { rgbaSources[2], rgbaSources[1], rgbaSources[0], rgbaSources[3] };
    size_t from[4];
    std::ranges::transform(inOrder, from, [&](char letter) {
        const size_t component = kOrder.find(letter);
        if (component < count) return component;
        if (component == kOrder.npos) return kNothing;
        // A component that the image lacks still has a meaning: alpha is opaque, and every colour
        // of a grey image is its single component.
        return component == 3 ? kOpaque : count == 1 ? 0 : kNothing;
    });
    const size_t pixelCount = m_Pixels.size() / count;
    std::vector<u8> swizzled(pixelCount * 4);
    u8 pixel[6] = { 0, 0, 0, 0, 0, 255 };
    for (size_t i = 0; i < pixelCount; ++i) {
        std::copy_n(&m_Pixels[i * count], count, pixel);
        for (u32 k = 0; k < 4; ++k) swizzled[i * 4 + k] = pixel[from[k]];
    }
    SPlugImgLayout layout = m_Layout;
    layout.NbComp = 4;
    SetPixels(layout, std::move(swizzled));
}

// Flips the first `rows` rows of pixels inside one block: all four, or fewer if the level is lower than a block.
static void FlipBlock(EPlugImgFormat format, u8* block, u32 rows)
{
    using enum EPlugImgFormat;
    // The indices of an interpolated channel are four rows of twelve bits after its two end points.
    const auto flipChannel = [rows](u8* channel) {
        u64 word;
        std::memcpy(&word, channel, 8);
        u64 flipped = word & 0xFFFF;
        for (u32 row = 0; row < 4; ++row) {
            // With two rows, rows 0 and 1 change places, while 2 and 3, which only fill up the
            // block, stay.
            const u32 from = row < rows ? rows - 1 - row : row;
            flipped |= (word >> (16 + 12 * from) & 0xFFF) << (16 + 12 * row);
        }
        std::memcpy(channel, &flipped, 8);
    };
    // The first four bytes are the two end colours, and each byte after them holds the indices of
    // one row.
    const auto flipColors = [rows](u8* colors) { std::reverse(colors + 4, colors + 4 + rows); };
    switch (format) {
    case Bc1Dxt1:
        return flipColors(block);
    case Bc2Dxt2Pm:
    case Bc2Dxt3:
        // Here the first eight bytes hold the alpha, with two bytes for each row.
        for (u32 row = 0; row < rows / 2; ++row)
            std::swap_ranges(block + 2 * row, block + 2 * row + 2, block + 2 * (rows - 1 - row));
        return flipColors(block + 8);
    case Bc3Dxt4Pm:
    case Bc3Dxt5:
        flipChannel(block);
        return flipColors(block + 8);
    // This block is two channels of eight bytes. The second is flipped here, the first by the next
    // case.
    case Bc5Ati2n:
        flipChannel(block + 8);
        [[fallthrough]];
    case Bc4Ati1n:
        return flipChannel(block);
    default:
        return;
    }
}

// A level in blocks cannot be flipped exactly if its height is above four and no multiple of four: the rows that only
// fill up its last block then come before the picture.
void CPlugFileImg::SwitchRowOrder()
{
    IsTopFirst = !IsTopFirst;
    const u32 blockSize = BytesPerBlockOrZero(m_Layout.Format);
    // Without pixels in memory this is 0, the loop does not run, and only IsTopFirst changes.
    const size_t faceSize = m_Pixels.size() / m_Layout.FaceCount();
    for (size_t face = 0; face < m_Pixels.size(); face += faceSize)
        for (const SPlugImgMip& mip : m_Mips) {
            u8* slice = &m_Pixels[face + mip.OffsetInFace];
            for (u32 z = 0; z < mip.Depth; ++z, slice += size_t(mip.Pitch) * mip.Rows) {
                for (u32 row = 0; row < mip.Rows / 2; ++row)
                    std::swap_ranges(slice + size_t(row) * mip.Pitch, slice + size_t(row + 1) * mip.Pitch,
                                     slice + size_t(mip.Rows - 1 - row) * mip.Pitch);
                if (!blockSize) continue;
                // Swapping rows of blocks leaves the pixels inside each block in their old order,
                // so these are flipped as well.
                for (size_t at = 0; at < size_t(mip.Pitch) * mip.Rows; at += blockSize)
                    FlipBlock(m_Layout.Format, slice + at, std::min(mip.Height, 4u));
            }
        }
}
