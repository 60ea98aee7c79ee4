/*
 * Describes the members of a block skin and how its chunks are stored. Two older chunks are only
 * read, and 0x002, which adds the parent pack, is the one saved. IsDirty is a member, but no chunk
 * stores it.
 */
#include "game/map/blocks/block_skin.h"

#include "core/chunk_rows.h"
#include "system/packs/pack_manager.h"

// Takes the reference itself, so that reading can replace the pack.
static void DoPack(CClassicArchive& archive, CMwNodRef<CSystemPackDesc>& desc)
{
    CSystemPackManager::ArchivePackDescRef(archive, &desc, false);
}

// clang-format off
MW_CLASS_TABLE(CGameCtnBlockSkin) = {
    .ClassId = 0x03059000,
    .Factory = MwNew<CGameCtnBlockSkin>,
    .Members = {
        FIELD(IsDirty),
        NODE(PackDesc, CSystemPackDesc),
        NODE(ParentPackDesc, CSystemPackDesc),
        FIELD(Text),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.Text, CFastString())},
        {0x001, kReadOnly, RUNS(
            DoFields(archive, it.Text);
            DoPack(archive, it.PackDesc))},
        {0x002, kSaved, RUNS(
            DoFields(archive, it.Text);
            DoPack(archive, it.PackDesc);
            DoPack(archive, it.ParentPackDesc))},
    },
};
// clang-format on
