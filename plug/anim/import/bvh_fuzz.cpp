// Checks that any bytes give a clip that can be saved and loaded, or a line in the log. Start with the files in
// plug/anim/import/seeds.
#include "plug/anim/import/bvh.h"
#include "system/archive_nod.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    CPlugAnimFile file;
    CFastStringInt log;
    const bool hasClip = AnimBvhRead({ reinterpret_cast<const char*>(data), size }, file, &log) != kNoAnimIndex;
    if (hasClip ? !CloneNodViaArchive(file) : log.empty()) __builtin_trap();
    return 0;
}
