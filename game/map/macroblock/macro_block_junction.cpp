#include "game/map/macroblock/macro_block_junction.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMacroBlockJunction) = {
    .ClassId = 0x03156000,
    .Factory = MwNew<CGameCtnMacroBlockJunction>,
    .Members = {
        FIELD_AS(OffsetX, Offset.x),
        FIELD_AS(OffsetY, Offset.y),
        FIELD_AS(OffsetZ, Offset.z),
        FIELD(Dir),
        FIELD(CanBeEntry),
        FIELD(CanBeExit),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(0, DoFields(archive, it.Offset.x, it.Offset.y, it.Offset.z, it.Dir, it.CanBeEntry,
                                              it.CanBeExit))},
    },
};
// clang-format on
