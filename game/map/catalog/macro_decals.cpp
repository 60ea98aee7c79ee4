#include "game/map/catalog/macro_decals.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMacroDecals) = {
    .ClassId = 0x03114000,
    .Factory = MwNew<CGameCtnMacroDecals>,
    .Members = {
        FIELD(Connected),
    },
    .Chunks = {
        // Files of macro decals hold this chunk under the number of the first chunk of maps.
        {0x03043000, kSaved, VERSIONED(1, DoFields(archive, it.DecalSet))},
    },
};
// clang-format on
