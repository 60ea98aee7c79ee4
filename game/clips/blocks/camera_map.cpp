#include "game/clips/blocks/camera_map.h"

#include "core/chunk_rows.h"
#include "system/packs/pack_manager.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockFxCameraMap) = {
    .ClassId = 0x03139000,
    .Factory = MwNew<CGameCtnMediaBlockFxCameraMap>,
    .Members = {
        FIELD(FileName),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.StartTime, it.EndTime)},
        {0x001, kSaved, RUNS(
            DoFields(archive, it.Camera);
            CSystemPackManager::ArchivePackDescRef(archive, &it.ImageFile, false))},
    },
};
// clang-format on
