#include "plug/file/file_jpg.h"

#include "core/budgeted_buffer.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio> // jpeglib.h needs it

#include <jerror.h>
#include <jpeglib.h>

MW_CLASS_TABLE(CPlugFileJpg) = {
    .ClassId = 0x09022000,
    .Factory = MwNew<CPlugFileJpg>,
};

namespace {

class CJpegDecoder {
public:
    CJpegDecoder()
    {
        m_Jpeg.err = jpeg_std_error(&m_Handlers);
        m_Jpeg.client_data = this;
        m_Handlers.error_exit = GiveUp;
        m_Handlers.emit_message = CheckMessage;
    }
    CJpegDecoder(const CJpegDecoder&) = delete;
    ~CJpegDecoder() { jpeg_destroy_decompress(&m_Jpeg); }

    // Calls `step` with the state of libjpeg. Returns false if the file is damaged: libjpeg then leaves `step` in the
    // middle, by longjmp. So `step` must not make objects that have a destructor.
    template <class F> bool Try(F step)
    {
        if (setjmp(m_Start)) return false;
        step(m_Jpeg);
        return true;
    }

private:
    [[noreturn]] static void GiveUp(j_common_ptr jpeg)
    {
        std::longjmp(static_cast<CJpegDecoder*>(jpeg->client_data)->m_Start, 1);
    }

    // libjpeg calls this for each warning, and for each scan. A scan refines the whole picture, so a small file with
    // thousands of them would take minutes. Other warnings than that of a file that is cut off are ignored, because the
    // photos of some cameras cause them.
    static void CheckMessage(j_common_ptr jpeg, int)
    {
        constexpr int kMaxScans = 100; // pictures have some ten
        const int message = jpeg->err->msg_code;
        const bool isScan = message == JTRC_SOS;
        if (message == JWRN_JPEG_EOF ||
            (isScan && reinterpret_cast<j_decompress_ptr>(jpeg)->input_scan_number >= kMaxScans))
            GiveUp(jpeg);
    }

    jpeg_decompress_struct m_Jpeg = {};
    jpeg_error_mgr m_Handlers;
    std::jmp_buf m_Start;
};

// Cameras and phones save a photo as their sensor sees it, and note how they were held: 1 stands for upright.
constexpr u32 kUpright = 1;

// Returns the orientation that `note` tells. Notes have the format Exif, and stand in markers of the type APP1.
u32 ReadOrientation(std::string_view note)
{
    constexpr std::string_view kSignature("Exif\0\0", 6);
    constexpr u32 kOrientation = 0x112, kEntrySize = 12;
    if (!note.starts_with(kSignature)) return kUpright;
    note.remove_prefix(kSignature.size());
    const bool isHighByteFirst = note.starts_with("MM");
    const auto read = [&](size_t at, u32 size) {
        u32 value = 0;
        for (u32 i = 0; i < size && at + size <= note.size(); ++i)
            value = value << 8 | u8(note[at + (isHighByteFirst ? i : size - 1 - i)]);
        return value;
    };
    for (size_t entry = size_t(read(4, 4)) + 2; entry + kEntrySize <= note.size(); entry += kEntrySize)
        if (read(entry, 2) == kOrientation) return read(entry + 8, 2);
    return kUpright;
}

void TurnUpright(u32 orientation, SPlugImgLayout& layout, std::vector<u8>& pixels)
{
    if (orientation <= kUpright || orientation > 8) return;
    const bool isOnSide = orientation >= 5;
    const bool isMirroredX = orientation == 2 || orientation == 3 || orientation == 5 || orientation == 6;
    const bool isMirroredY = orientation == 3 || orientation == 4 || orientation == 5 || orientation == 8;
    const u32 width = layout.Width, height = layout.Height;
    if (isOnSide) std::swap(layout.Width, layout.Height);
    const std::vector<u8> former = std::exchange(pixels, std::vector<u8>(pixels.size()));
    for (u32 y = 0, to = 0; y < layout.Height; ++y)
        for (u32 x = 0; x < layout.Width; ++x, to += 4) {
            const u32 fromX = isOnSide ? y : x, fromY = isOnSide ? x : y;
            const size_t from =
                size_t(isMirroredY ? height - 1 - fromY : fromY) * width + (isMirroredX ? width - 1 - fromX : fromX);
            std::copy_n(&former[from * 4], 4, &pixels[to]);
        }
}

} // namespace

bool CPlugFileJpg::ReadFromBuffer(CClassicBuffer& buffer)
{
    const std::vector<u8> file = buffer.ReadRest();
    SPlugImgLayout layout{ .Format = EPlugImgFormat::Bgra, .NbComp = 4 };
    u32 orientation = kUpright;
    CJpegDecoder decoder;
    const bool isJpeg = decoder.Try([&](jpeg_decompress_struct& jpeg) {
        jpeg_create_decompress(&jpeg);
        jpeg_mem_src(&jpeg, file.data(), file.size());
        jpeg_save_markers(&jpeg, JPEG_APP0 + 1, 1024); // the orientation is among the first entries
        jpeg_read_header(&jpeg, true);
        for (auto* note = jpeg.marker_list; note && orientation == kUpright; note = note->next)
            orientation = ReadOrientation({ reinterpret_cast<const char*>(note->data), note->data_length });
        layout.Width = jpeg.image_width;
        layout.Height = jpeg.image_height;
    });
    if (!isJpeg || !layout.IsValid() || !CBudgetedBuffer::TakeWhatGrows(buffer, file.size(), layout.ByteCount()))
        return false;
    std::vector<u8> pixels(layout.ByteCount());
    const bool isRead = decoder.Try([&](jpeg_decompress_struct& jpeg) {
        jpeg.out_color_space = JCS_EXT_BGRA;
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < layout.Height) {
            u8* row = &pixels[size_t(layout.Height - 1 - jpeg.output_scanline) * layout.Width * layout.NbComp];
            jpeg_read_scanlines(&jpeg, &row, 1);
        }
    });
    if (!isRead) return false;
    TurnUpright(orientation, layout, pixels);
    SetPixels(layout, std::move(pixels));
    IsTopFirst = false;
    return true;
}
