#include "game/clips/blocks/ghost.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockGhost) = {
    .ClassId = 0x030E5000,
    .Factory = MwNew<CGameCtnMediaBlockGhost>,
    .Members = {
        NODE(GhostModel, CGameGhost),
        FIELD(StartOffset),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.StartTime, it.EndTime, it.GhostModel)},
        {0x001, kReadOnly, STORES(it.StartTime, it.EndTime, it.GhostModel, it.StartOffset)},
        {0x002, kSaved, [](Self& it, CClassicArchive& archive) {
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, it.StartTime, it.EndTime, it.GhostModel, it.StartOffset, it.NoDamage);
            if (version >= 1) DoFields(archive, it.NoLight);
            if (version >= 2) DoFields(archive, it.ForceTeamColor);
        }},
    },
};
// clang-format on
