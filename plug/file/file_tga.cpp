/*
 * Converts between TGA files and Bgra images. Reading takes the header, checks the size it claims,
 * unpacks runs if there are any, and then copies the pixels as they are or converts them one by
 * one. The image always ends up with the bottom row first. Writing stores the largest level
 * without runs, in the same row order.
 */
#include "plug/file/file_tga.h"

#include "core/budgeted_buffer.h"

#include <algorithm>
#include <cstring>

MW_CLASS_TABLE(CPlugFileTga) = {
    .ClassId = 0x09108000,
    .Factory = MwNew<CPlugFileTga>,
};

namespace {

// Must have no padding, because it is copied to and from the file as bytes. MapFirst, for example,
// lies at the odd offset 3.
struct [[gnu::packed]] STgaHeader {
    u8 IdLength = 0, HasColorMap = 0, Type = 0;
    u16 MapFirst = 0, MapCount = 0;
    u8 MapBits = 0;
    u16 X = 0, Y = 0, Width = 0, Height = 0;
    u8 Bits = 0, Descriptor = 0;
};
static_assert(sizeof(STgaHeader) == 18);

// kRunLength is a bit that is added to one of the other types: 10 means colours in runs.
enum EType : u8 { kMapped = 1, kColors = 2, kGrey = 3, kRunLength = 8 };
enum EDescriptor : u8 { kAlphaBits = 0x0F, kRightToLeft = 0x10, kTopFirst = 0x20 };

// Unpacks runs of equal elements and runs of single ones, until there are as many elements as the image has pixels.
bool UnpackRuns(std::span<const u8> packed, u32 size, std::vector<u8>& elements)
{
    size_t out = 0;
    while (out < elements.size()) {
        if (packed.empty()) return false;
        // The low seven bits hold the length less one. For elements of 3 bytes, 0x83 is followed
        // by one element to be repeated 4 times, and 0x03 by 4 elements, or 12 bytes.
        const size_t count = (packed[0] & 0x7F) + 1u;
        const bool isRepeated = packed[0] & 0x80;
        const size_t stored = isRepeated ? size : count * size;
        packed = packed.subspan(1);
        // A run must fit both in what is left of the file and in what is left of the image.
        if (packed.size() < stored || elements.size() - out < count * size) return false;
        std::copy_n(packed.data(), stored, &elements[out]);
        // For 5 elements of 3 bytes, `done` goes 3, 6, 12, and the last copy is cut to 3 bytes.
        // Runs of single elements are complete already and skip this.
        for (size_t done = stored; done < count * size; done *= 2) // copies a repeated element, each time twice as much
            std::copy_n(&elements[out], std::min(done, count * size - done), &elements[out + done]);
        packed = packed.subspan(stored);
        out += count * size;
    }
    return true;
}

// Writes a colour into `bgra`, with a byte for each component. Colours of 15 or 16 bits have five bits each for blue,
// green and red. Larger colours have a byte for each component already.
void ReadColor(const u8* stored, u32 bits, u8* bgra)
{
    if (bits > 16) {
        std::copy_n(stored, bits / 8, bgra);
        return;
    }
    const u32 word = stored[0] | stored[1] << 8;
    for (u32 i = 0; i < 3; ++i) {
        const u32 five = word >> 5 * i & 31;
        // Repeats the high bits in the low ones, so that the full range is used: 31 becomes 255,
        // and 16 becomes 132.
        bgra[i] = u8(five << 3 | five >> 2);
    }
    // Matters only if the image has four components, since the caller copies no more than NbComp
    // bytes.
    bgra[3] = word & 0x8000 ? 255 : 0;
}

bool IsColorSize(u32 bits) { return bits == 15 || bits == 16 || bits == 24 || bits == 32; }

// Returns 0 for a combination that cannot be read, which then makes IsValid fail in
// ReadFromBuffer.
u32 ComponentCount(const STgaHeader& header)
{
    const u32 type = header.Type & ~kRunLength;
    // Grey with 16 bits is a byte of grey and one of alpha. It becomes four components, as two
    // have no place for alpha.
    if (type == kGrey) return header.Bits == 8 ? 1 : header.Bits == 16 ? 4 : 0;
    if (type == kMapped && (!header.HasColorMap || (header.Bits != 8 && header.Bits != 16))) return 0;
    if (type != kMapped && type != kColors) return 0;
    const u32 bits = type == kMapped ? header.MapBits : header.Bits;
    if (!IsColorSize(bits)) return 0;
    return bits == 32 || (bits == 16 && (header.Descriptor & kAlphaBits)) ? 4 : 3;
}

} // namespace

bool CPlugFileTga::ReadFromBuffer(CClassicBuffer& buffer)
{
    std::vector<u8> file = buffer.ReadRest();
    STgaHeader header;
    if (file.size() < sizeof header) return false;
    std::memcpy(&header, file.data(), sizeof header);

    const u32 mapEntry = (header.MapBits + 7) / 8;
    const size_t mapAt = sizeof header + header.IdLength;
    // A colour map takes up space even if the type of the image does not use it.
    const size_t pixelsAt = mapAt + (header.HasColorMap ? size_t(header.MapCount) * mapEntry : 0);
    const SPlugImgLayout layout{
        .Format = EPlugImgFormat::Bgra, .NbComp = ComponentCount(header), .Width = header.Width, .Height = header.Height
    };
    if (!layout.IsValid() || file.size() < pixelsAt) return false;
    // Runs of equal pixels may unpack to a hundred times their size.
    if (!CBudgetedBuffer::TakeWhatGrows(buffer, file.size(), layout.ByteCount())) return false;

    const u32 size = (header.Bits + 7) / 8;
    const size_t count = size_t(header.Width) * header.Height, wanted = count * size;
    std::span<const u8> elements = std::span(file).subspan(pixelsAt);
    std::vector<u8> unpacked;
    if (header.Type & kRunLength) {
        if (wanted / 128 > elements.size()) return false; // too short even if all runs have the full 128 pixels
        unpacked.resize(wanted);
        if (!UnpackRuns(elements, size, unpacked)) return false;
        elements = unpacked;
    }
    if (elements.size() < wanted) return false;

    std::vector<u8> pixels;
    IsTopFirst = header.Descriptor & kTopFirst;
    const u32 type = header.Type & ~kRunLength;
    // The sizes are equal only for 8-bit grey and for colours of 24 or 32 bits, whose bytes are
    // already in the right order.
    if (type != kMapped && size == layout.NbComp && !(header.Descriptor & kRightToLeft))
        pixels.assign(elements.begin(), elements.begin() + ptrdiff_t(wanted));
    else {
        pixels.resize(layout.ByteCount());
        for (size_t i = 0; i < count; ++i) {
            const u8* element = &elements[i * size];
            u8 color[4];
            if (type == kGrey) {
                std::fill_n(color, 3, element[0]);
                // The second byte is the alpha if there are 16 bits. With 8 bits this repeats the
                // grey, but is not copied.
                color[3] = element[size - 1];
            } else if (type == kMapped) {
                // The subtraction is unsigned, so an index below MapFirst wraps to a huge number
                // and fails the same check as one that is too high.
                const u32 index = (size == 2 ? element[0] | element[1] << 8 : element[0]) - u32(header.MapFirst);
                if (index >= header.MapCount) return false;
                ReadColor(&file[mapAt + size_t(index) * mapEntry], header.MapBits, color);
            } else
                ReadColor(element, header.Bits, color);
            const size_t column = i % header.Width;
            // Mirrors the column within its row: with a width of 4, pixel 5 is column 1 of row 1
            // and goes to 5 - 1 + 4 - 1 - 1 = 6, which is column 2.
            const size_t at = header.Descriptor & kRightToLeft ? i - column + header.Width - 1 - column : i;
            std::copy_n(color, layout.NbComp, &pixels[at * layout.NbComp]);
        }
    }
    SetPixels(layout, std::move(pixels));
    // Works on the stored pixels, so it must follow SetPixels. It also turns IsTopFirst back to
    // false.
    if (IsTopFirst) SwitchRowOrder();
    return true;
}

bool CPlugFileTga::WriteToBuffer(CClassicBuffer& buffer)
{
    const SPlugImgLayout& layout = Layout();
    if (layout.Format != EPlugImgFormat::Bgra || layout.Shape != SPlugImgLayout::Plane || layout.NbComp == 2)
        return false;
    // kTopFirst stays unset in Descriptor, which fits the loop below: it writes the bottom row
    // first, whatever the order in memory.
    const STgaHeader header{ .Type = layout.NbComp == 1 ? kGrey : kColors,
                             .Width = u16(layout.Width),
                             .Height = u16(layout.Height),
                             .Bits = u8(layout.NbComp * 8),
                             .Descriptor = u8(layout.NbComp == 4 ? 8 : 0) };
    if (!buffer.WriteAll(&header, sizeof header)) return false;
    const u32 pitch = Mips()[0].Pitch;
    for (u32 i = 0; i < layout.Height; ++i)
        if (!buffer.WriteAll(&Pixels()[size_t(IsTopFirst ? layout.Height - 1 - i : i) * pitch], pitch)) return false;
    return true;
}
