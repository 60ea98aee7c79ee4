// Whatever the reader lets through must become a solid that can be saved and loaded, or an error.
#include "core/log.h"
#include "importer/readers/reader_3ds.h"
#include "plug/model/conversion/model_to_solid.h"
#include "system/archive_nod.h"

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    CPlugModel model;
    model.ModelTree = Read3dsModel({ data, size }, true);
    SPlugModelConvertParams params;
    params.IsPrepareTree = true;
    params.DamagePartPrefix = '_';
    CFastStringInt error;
    const CMwNodRef<CPlugSolid> solid = ConvertModelToSolid(model, params, &error);
    CClassicBufferMemory file;
    if (!CSystemArchiveNod::SaveNodToBuffer(file, *solid)) return 0;
    file.SetPosition(0);
    if (!CSystemArchiveNod::LoadNodFromBuffer(file)) __builtin_trap();
    return 0;
}
