/*
 * Ties the fence values to the member list that tools use and to the chunks that files hold.
 * Saving writes chunks 0x006 and 0x008, which together carry the values of every member except
 * DebugEdges. The other chunks only read older layouts, dropping values no longer kept and, in
 * 0x007, turning a stored flag into its opposite.
 */
#include "plug/model/model_fences.h"

#include "core/chunk_rows.h"

// Both lists are in file order and shared by old and current chunks, so moving an entry would
// break existing files.
#define BLOCK it.BlockSizeXZ, it.BlockFenceCountXZ, it.FenceRangeY, it.MaterialFences
#define SWITCHES it.IsOrthos, it.IsDiags, it.Debug, it.DebugRand

// clang-format off
MW_CLASS_TABLE(CPlugModelFences) = {
    .ClassId = 0x090A4000,
    .Factory = MwNew<CPlugModelFences>,
    .Members = {
        FIELD(BlockSizeXZ),
        FIELD(BlockFenceCountXZ),
        FIELD(FenceRangeY),
        FIELD(LodMaxDist),
        FIELD(RandSeed),
        NODE(MaterialFences, CPlugMaterial),
        FIELD(IsOrthos),
        FIELD(IsDiags),
        FIELD(OnlyOnePlaneY),
        FIELD(UseSkinShader),
        FIELD(Debug),
        FIELD(DebugRand),
        FIELD(DebugEdges),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(u32(), u32(), it.FenceRangeY, it.MaterialFences, OldNod())},
        {0x001, kReadOnly, STORES(BLOCK, OldNod())},
        {0x002, kReadOnly, STORES(BLOCK, OldNod(), it.RandSeed, it.Debug)},
        {0x003, kReadOnly, STORES(BLOCK, OldNod(), it.RandSeed, it.Debug, it.IsOrthos, it.IsDiags)},
        {0x004, kReadOnly, STORES(BLOCK, OldNod(), it.RandSeed, SWITCHES)},
        {0x005, kReadOnly, STORES(BLOCK, OldNod(), it.RandSeed, it.LodMaxDist, SWITCHES)},
        {0x006, kSaved, STORES(BLOCK, it.RandSeed, it.LodMaxDist, SWITCHES)},
        {0x007, kReadOnly, RUNS(it.OnlyOnePlaneY = !ReadField<bool>(archive))},
        {0x008, kSaved, STORES(it.OnlyOnePlaneY, it.UseSkinShader)},
    },
};
// clang-format on
