/*
 * Reads PNG files with the simplified interface of libpng, into four components with the bottom
 * row first. The size from the header must pass IsValid and CBudgetedBuffer::TakeWhatGrows before
 * memory for the pixels is reserved.
 */
#include "plug/file/file_png.h"

#include "core/budgeted_buffer.h"

#include <algorithm>

#include <png.h>

MW_CLASS_TABLE(CPlugFilePng) = {
    .ClassId = ClassIdOf<CPlugFilePng>,
    .Factory = MwNew<CPlugFilePng>,
};

// Returns the file without its texts and other remarks. libpng would unpack them all, and some bytes may become 8 MB.
static std::vector<u8> KeepPicture(const std::vector<u8>& file)
{
    constexpr std::string_view kNeeded[] = { "IHDR", "PLTE", "tRNS", "gAMA", "IDAT", "IEND" };
    constexpr size_t kSignatureSize = 8, kFrameSize = 12; // in front of the first part, and around the data of each one
    std::vector<u8> kept(file.begin(), file.begin() + ptrdiff_t(std::min(file.size(), kSignatureSize)));
    for (size_t at = kSignatureSize; at + kFrameSize <= file.size();) {
        const auto part = file.begin() + ptrdiff_t(at);
        // A part may claim more bytes than are left, so its size is cut to the end of the file. It
        // is at least 12, so the loop always advances.
        const size_t size = std::min(kFrameSize + png_get_uint_32(&*part), file.size() - at);
        if (std::ranges::find(kNeeded, std::string_view(reinterpret_cast<const char*>(&part[4]), 4)) !=
            std::end(kNeeded))
            kept.insert(kept.end(), part, part + ptrdiff_t(size));
        at += size;
    }
    return kept;
}

bool CPlugFilePng::ReadFromBuffer(CClassicBuffer& buffer)
{
    const std::vector<u8> file = KeepPicture(buffer.ReadRest());
    png_image png = { .version = PNG_IMAGE_VERSION };
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return false;
    png.format = PNG_FORMAT_BGRA;
    // Makes libpng take 16-bit components as sRGB if the file does not state its gamma.
    png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
    const SPlugImgLayout layout{
        .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = png.width, .Height = png.height
    };
    std::vector<u8> pixels;
    if (layout.IsValid() && CBudgetedBuffer::TakeWhatGrows(buffer, file.size(), layout.ByteCount()))
        pixels.resize(layout.ByteCount());
    // With a negative row stride, libpng puts the top row at the end of the buffer.
    const int bottomFirst = -int(layout.Width * layout.NbComp);
    const bool isRead = !pixels.empty() && png_image_finish_read(&png, nullptr, pixels.data(), bottomFirst, nullptr);
    // Needed here because png_image_finish_read is skipped if there are no pixels to fill.
    png_image_free(&png);
    if (!isRead) return false;
    SetPixels(layout, std::move(pixels));
    IsTopFirst = false;
    return true;
}
