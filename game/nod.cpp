#include "game/nod.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameNod) = {
    .ClassId = 0x03008000,
    .Chunks = {
        {0x000, kSaved, STORES(it.Id)},
    },
};
// clang-format on
