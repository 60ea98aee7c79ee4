#include "plug/file/file_jpg.h"

#include "core/budgeted_buffer.h"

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

} // namespace

bool CPlugFileJpg::ReadFromBuffer(CClassicBuffer& buffer)
{
    const std::vector<u8> file = buffer.ReadRest();
    SPlugImgLayout layout{ .Format = EPlugImgFormat::Bgra, .NbComp = 4 };
    CJpegDecoder decoder;
    const bool isJpeg = decoder.Try([&](jpeg_decompress_struct& jpeg) {
        jpeg_create_decompress(&jpeg);
        jpeg_mem_src(&jpeg, file.data(), file.size());
        jpeg_read_header(&jpeg, true);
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
    SetPixels(layout, std::move(pixels));
    IsTopFirst = false;
    return true;
}
