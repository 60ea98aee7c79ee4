#include "game/map/decoration/terrain_modifier.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnDecorationTerrainModifier) = {
    .ClassId = 0x0303C000,
    .Factory = MwNew<CGameCtnDecorationTerrainModifier>,
    .Members = {
        ID_FIELD(IdName),
        NODE(Remapping, CPlugGameSkin),
        FIELD(RemapFolder, .Target = ClassIdOf<CSystemFidsFolder>),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(DoFields(archive, it.Remapping); archive.DoFids(&it.RemapFolder))},
        {0x001, kSaved, STORES(it.IdName)},
    },
};
// clang-format on
