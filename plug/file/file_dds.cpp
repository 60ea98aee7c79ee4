/*
 * Reads and writes images as DDS files. ReadHead turns the header into a layout and is shared by
 * ReadLayout, IsTruncated and ReadFromBuffer, so all three accept the same headers. ReadFromBuffer
 * then sorts the bytes of uncompressed pixels into the order blue, green, red, alpha and switches
 * the row order, because a file starts with the top row. WriteToBuffer goes the other way and puts
 * the rows of the object back afterwards.
 */
#include "plug/file/file_dds.h"

#include "system/fid.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

MW_CLASS_TABLE(CPlugFileDds) = {
    .ClassId = 0x09024000,
    .Factory = MwNew<CPlugFileDds>,
};

namespace {

// The first character goes into the lowest byte, so "DXT1" gives 0x31545844 and lies in a little
// endian file as readable text.
constexpr u32 FourCC(const char (&text)[5])
{
    return u32(text[0]) | u32(text[1]) << 8 | u32(text[2]) << 16 | u32(text[3]) << 24;
}
constexpr u32 kMagic = FourCC("DDS ");

// The struct is read and written as raw bytes, so the order and size of its fields are those of
// the file. The assertion below notices a changed size, but not two swapped fields.
struct SDdsHeader {
    u32 Size = 124;
    u32 Flags = 0, Height = 0, Width = 0;
    u32 PitchOrSize = 0; // bytes of one row; if Format has a FourCC, those of the whole image
    u32 Depth = 0, MipCount = 0, Reserved[11] = {};
    struct {
        u32 Size = 32;
        u32 Flags = 0, FourCC = 0, Bits = 0;
        u32 Masks[4] = {}; // red, green, blue, alpha
    } Format{};
    u32 Caps = 0, Caps2 = 0, Reserved2[3] = {};
};
static_assert(sizeof(SDdsHeader) == 124);

enum EFlag : u32 {
    kHasCaps = 1,
    kHasHeight = 2,
    kHasWidth = 4,
    kHasPitch = 8,
    kHasFormat = 0x1000,
    kHasMips = 0x20000,
    kHasSize = 0x80000,
    kHasDepth = 0x800000
};
enum EFormatFlag : u32 { kAlphaPixels = 1, kAlphaOnly = 2, kFourCC = 4, kRgb = 0x40, kLuminance = 0x20000 };
enum ECaps : u32 { kComplex = 8, kTexture = 0x1000, kMipMap = 0x400000 };
// kCubeFaces joins seven bits: one for the cube itself and one for each of its six faces.
enum ECaps2 : u32 { kCubeFaces = 0xFE00, kVolume = 0x200000 };

// Reading searches this table by Code and writing by Format. Both take the first match, so a code
// or format that stood here twice would not come back as it was.
constexpr struct SCode {
    u32 Code;
    EPlugImgFormat Format;
    u32 NbComp;
} kCodes[] = {
    { FourCC("DXT1"), EPlugImgFormat::Bc1Dxt1, 3 },
    { FourCC("DXT2"), EPlugImgFormat::Bc2Dxt2Pm, 4 },
    { FourCC("DXT3"), EPlugImgFormat::Bc2Dxt3, 4 },
    { FourCC("DXT4"), EPlugImgFormat::Bc3Dxt4Pm, 4 },
    { FourCC("DXT5"), EPlugImgFormat::Bc3Dxt5, 4 },
    { FourCC("ATI1"), EPlugImgFormat::Bc4Ati1n, 1 },
    { FourCC("ATI2"), EPlugImgFormat::Bc5Ati2n, 2 },
    { 36, EPlugImgFormat::Rgba16, 4 },
    { 113, EPlugImgFormat::Rgba16F, 4 },
    { 116, EPlugImgFormat::Rgba32F, 4 },
};

// Finds the byte of a stored pixel that contains each component. Returns false for pixels of other kinds, such as those
// with components that are no whole bytes.
bool FindBytes(const SDdsHeader& header, u32* nbComp, u32 (&bytes)[4])
{
    const auto& format = header.Format;
    *nbComp = format.Bits / 8;
    // Grey and alpha alone both become one component, and the masks are not looked at.
    if (format.Bits == 8) {
        bytes[0] = 0;
        return format.Flags & (kLuminance | kAlphaOnly);
    }
    if (!(format.Flags & kRgb) || (format.Bits != 24 && format.Bits != 32)) return false;
    // The masks are put in the order of Bgra in memory. Without its flag, alpha counts as missing
    // even if the header has a mask for it.
    const u32 masks[] = { format.Masks[2], format.Masks[1], format.Masks[0],
                          format.Flags & kAlphaPixels ? format.Masks[3] : 0 };
    for (u32 i = 0; i < *nbComp; ++i) {
        // a channel without a mask gets 4, because a pixel only has the bytes 0 to 3
        bytes[i] = u32(std::countr_zero(masks[i])) / 8;
        // Only alpha may be missing; any other mask must cover exactly one byte. A red of 0xF800
        // has 11 trailing zeros, which gives byte 1, but differs from 0xFF00 and is refused.
        if (bytes[i] >= *nbComp ? i < 3 : masks[i] != 0xFFu << 8 * bytes[i]) return false;
    }
    return true;
}

// Reads the layout of the image and, if its format has no FourCC, which byte of each pixel is blue, green, red and
// alpha. Returns false if the header is not one that can be read.
bool ReadHead(CClassicBuffer& buffer, SPlugImgLayout& layout, u32 (&bytes)[4])
{
    u32 magic = 0;
    SDdsHeader header;
    if (!buffer.ReadAll(&magic, sizeof magic) || magic != kMagic || !buffer.ReadAll(&header, sizeof header))
        return false;

    layout = { .Format = EPlugImgFormat::Bgra, .Width = header.Width, .Height = header.Height };
    // Without the flag the count in the header is ignored, and a count of 0 means one level.
    if (header.Flags & kHasMips) layout.MipCount = std::max(header.MipCount, 1u);
    if (header.Caps2 & kVolume) {
        layout.Shape = SPlugImgLayout::Volume;
        layout.Depth = header.Depth;
    } else if (header.Caps2 & kCubeFaces) {
        // A cube that lacks some of its faces is refused.
        if ((header.Caps2 & kCubeFaces) != kCubeFaces) return false;
        layout.Shape = SPlugImgLayout::Cube;
    }
    if (header.Format.Flags & kFourCC) {
        const auto* code = std::ranges::find(kCodes, header.Format.FourCC, &SCode::Code);
        if (code == std::end(kCodes)) return false;
        layout.Format = code->Format;
        layout.NbComp = code->NbComp;
    } else if (!FindBytes(header, &layout.NbComp, bytes))
        return false;
    // Callers compute ByteCount only after this check has passed.
    return layout.IsValid();
}

} // namespace

static_assert(CPlugFileDds::kHeadSize == sizeof kMagic + sizeof(SDdsHeader));

std::optional<SPlugImgLayout> CPlugFileDds::ReadLayout(CClassicBuffer& head, u64 fileSize)
{
    SPlugImgLayout layout;
    u32 bytes[4];
    // The size comes from the caller, so `head` need not contain more than the first 128 bytes.
    const bool isWhole = ReadHead(head, layout, bytes) && fileSize >= kHeadSize + layout.ByteCount();
    return isWhole ? std::optional(layout) : std::nullopt;
}

bool CPlugFileDds::IsTruncated(std::span<const u8> file)
{
    const std::span<const u8> head = file.first(std::min<size_t>(file.size(), kHeadSize));
    // With less than a whole header, only the magic can be compared, as far as it is there. An
    // empty file or one with just "DD" may still grow into a picture, one that starts with "PNG"
    // may not.
    if (head.size() < kHeadSize)
        return head.empty() || std::memcmp(head.data(), &kMagic, std::min(head.size(), sizeof kMagic)) == 0;
    SPlugImgLayout layout;
    u32 bytes[4];
    CClassicBufferMemory buffer({ head.begin(), head.end() });
    return ReadHead(buffer, layout, bytes) && file.size() < kHeadSize + layout.ByteCount();
}

bool CPlugFileDds::ReadFromBuffer(CClassicBuffer& buffer)
{
    SPlugImgLayout layout;
    // ReadHead leaves these values alone if there is a FourCC, and the last one if pixels have
    // three bytes. The start in normal order makes such images skip the sorting.
    u32 bytes[4] = { 0, 1, 2, 3 };
    if (!ReadHead(buffer, layout, bytes)) return false;
    std::vector<u8> pixels = buffer.ReadRest();
    if (pixels.size() < layout.ByteCount()) return false;
    const bool isInOrder = std::ranges::equal(bytes, std::array{ 0u, 1u, 2u, 3u });
    if (!isInOrder)
        for (size_t i = 0; i + layout.NbComp <= pixels.size(); i += layout.NbComp) {
            // The pixel is copied first because it is overwritten in place. Index 4, which
            // FindBytes gives for a missing alpha, finds the 255. With red stored first, `bytes`
            // is 2, 1, 0, 3, and 11 22 33 44 becomes 33 22 11 44.
            u8 pixel[5] = { 0, 0, 0, 0, 255 };
            std::copy_n(&pixels[i], layout.NbComp, pixel);
            for (u32 k = 0; k < layout.NbComp; ++k) pixels[i + k] = pixel[bytes[k]];
        }
    SetPixels(layout, std::move(pixels));
    IsTopFirst = true;
    SwitchRowOrder();
    return true;
}

bool CPlugFileDds::WriteToBuffer(CClassicBuffer& buffer)
{
    const SPlugImgLayout& layout = Layout();
    SDdsHeader header{ .Flags = kHasCaps | kHasHeight | kHasWidth | kHasFormat | kHasMips,
                       .Height = layout.Height,
                       .Width = layout.Width,
                       .MipCount = layout.MipCount,
                       .Caps = kComplex | kTexture | (layout.MipCount > 1 ? kMipMap : 0u) };
    if (layout.Shape == SPlugImgLayout::Cube) header.Caps2 = kCubeFaces;
    if (layout.Shape == SPlugImgLayout::Volume) {
        header.Flags |= kHasDepth;
        header.Caps2 = kVolume;
        header.Depth = layout.Depth;
    }
    if (layout.Format == EPlugImgFormat::Bgra) {
        // This and the search for a code come before the first WriteAll, so a refused image leaves
        // the buffer untouched.
        if (layout.NbComp == 2) return false;
        header.Flags |= kHasPitch;
        header.PitchOrSize = Mips()[0].Pitch;
        header.Format.Bits = layout.NbComp * 8;
        if (layout.NbComp == 1) {
            header.Format.Flags = kLuminance;
            header.Format.Masks[0] = 0xFF;
        } else {
            header.Format.Flags = kRgb | (layout.NbComp == 4 ? kAlphaPixels : 0u);
            // The masks are 0xFF0000, 0xFF00, 0xFF and 0xFF000000. They describe the bytes as they
            // lie in memory, so pixels are written unsorted and FindBytes finds them in order.
            for (u32 i = 0; i < layout.NbComp; ++i) header.Format.Masks[i] = 0xFFu << (i == 3 ? 24 : 16 - 8 * i);
        }
    } else {
        const auto* code = std::ranges::find(kCodes, layout.Format, &SCode::Format);
        if (code == std::end(kCodes)) return false;
        header.Flags |= kHasSize;
        header.PitchOrSize = u32(layout.ByteCount());
        header.Format.Flags = kFourCC;
        header.Format.FourCC = code->Code;
    }
    if (!buffer.WriteAll(&kMagic, sizeof kMagic) || !buffer.WriteAll(&header, sizeof header)) return false;

    const bool isTurned = !IsTopFirst;
    // The object itself is turned instead of a copy, which spares memory for large images. No
    // return may stand between here and the second switch, or a failed write would leave the
    // object upside down.
    if (isTurned) SwitchRowOrder();
    bool isWritten = true;
    constexpr size_t kPiece = 1 << 30; // WriteAll takes a size of 32 bits, so large images are written in pieces
    for (size_t at = 0; at < Pixels().size() && isWritten; at += kPiece)
        isWritten = buffer.WriteAll(&Pixels()[at], u32(std::min(kPiece, Pixels().size() - at)));
    if (isTurned) SwitchRowOrder();
    return isWritten;
}
