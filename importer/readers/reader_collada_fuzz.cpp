// Any text must give a model or none, without a crash.
#include "importer/readers/reader_collada.h"

#include "core/log.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    CFastStringInt error;
    ReadColladaModel({ reinterpret_cast<const char*>(data), size }, &error);
    return 0;
}
