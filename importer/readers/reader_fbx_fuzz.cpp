#include "core/log.h"
#include "importer/readers/reader_fbx.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    CFastStringInt error;
    ReadFbxModel({ reinterpret_cast<const char*>(data), size }, u"", &error);
    return 0;
}
