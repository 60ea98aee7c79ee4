#include "core/log.h"
#include "plug/file/file_dds.h"
#include "plug/file/file_jpg.h"
#include "plug/file/file_png.h"
#include "plug/file/file_tga.h"

// Reads arbitrary bytes as an image. An image that could be read must also survive being flipped and saved.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    CPlugFileTga tga;
    CPlugFileDds dds;
    CPlugFileJpg jpg;
    CPlugFilePng png;
    for (CPlugFileImg* image : std::initializer_list<CPlugFileImg*>{ &tga, &dds, &jpg, &png }) {
        CClassicBufferMemory buffer(std::vector<u8>(data, data + size)), saved;
        if (!image->ReadFromBuffer(buffer)) continue;
        image->SwitchRowOrder();
        image->WriteToBuffer(saved);
    }
    return 0;
}
