/*
 * Registers two block classes whose only chunk carries the times and m_Target through loading and
 * saving. Dropping m_Target from a row would shift whatever follows it in a clip.
 */
#include "game/clips/blocks/deprecated.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockBulletFx_Deprecated) = {
    .ClassId = 0x03169000,
    .Factory = MwNew<CGameCtnMediaBlockBulletFx_Deprecated>,
    .Chunks = { {0x000, kSaved, STORES(it.StartTime, it.EndTime, it.m_Target)} },
};
MW_CLASS_TABLE(CGameCtnMediaBlockCharVis_Deprecated) = {
    .ClassId = 0x0316A000,
    .Factory = MwNew<CGameCtnMediaBlockCharVis_Deprecated>,
    .Chunks = { {0x000, kSaved, STORES(it.StartTime, it.EndTime, it.m_Target)} },
};
// clang-format on
