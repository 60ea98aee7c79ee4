#include "game/clips/blocks/shoot.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockShoot) = {
    .ClassId = 0x03145000,
    .Factory = MwNew<CGameCtnMediaBlockShoot>,
    .Chunks = { {0x000, kSaved, STORES(it.StartTime, it.EndTime)} },
};
// clang-format on
