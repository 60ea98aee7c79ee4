#include "core/log.h"
#include "system/archive_nod.h"

// Reads a binary file of arbitrary bytes, except for the first seven, and saves what loads. Neither may crash.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    CClassicBufferMemory file({ 'K', 'V', 'Z', 6, 0, 'B', 'U' }), saved;
    file.Bytes.insert(file.Bytes.end(), data, data + size);
    if (const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromBuffer(file))
        CSystemArchiveNod::SaveNodToBuffer(saved, *nod);
    return 0;
}
