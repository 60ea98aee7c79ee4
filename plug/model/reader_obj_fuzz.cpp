// Tests that any text can be read as a model, and that a solid made of it can be loaded again after it was saved.
#include "core/log.h"
#include "plug/model/conversion/model_to_solid.h"
#include "plug/model/reader_obj.h"
#include "system/archive_nod.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    CPlugModel model;
    model.ModelTree = ReadObjModel({ reinterpret_cast<const char*>(data), size });
    if (!model.ModelTree) __builtin_trap();
    CFastStringInt error;
    const CMwNodRef<CPlugSolid> solid = ConvertModelToSolid(model, {}, &error);
    CClassicBufferMemory file;
    if (!error.empty() || !CSystemArchiveNod::SaveNodToBuffer(file, *solid)) return 0;
    file.SetPosition(0);
    if (!CSystemArchiveNod::LoadNodFromBuffer(file)) __builtin_trap();
    return 0;
}
