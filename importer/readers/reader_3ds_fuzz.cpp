// Any bytes must give a model or none, without a crash. The first byte chooses whether materials are taken.
#include "importer/readers/reader_3ds.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    if (size) Read3dsModel({ data + 1, size - 1 }, *data & 1);
    return 0;
}
