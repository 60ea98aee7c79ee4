#include "game/flow/editing/block_solids.h"

#include "game/asset_editors/modeller/editor_block_solid.h"
#include "game/cameras/editor_camera.h"
#include "game/flow/editing/tasks.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map_editor/editor_common.h"
#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"

#include <algorithm>

// The one that has what the block shows: in the air it may look as on the ground. Null for clips, whose sides are
// objects of their own.
static CGameCtnBlockInfoVariant* FindShownVariant(const CGameCtnBlock& block)
{
    const CGameCtnBlock::SFlags& flags = block.Flags;
    if (!block.BlockInfo || block.IsKind(EBlockKind::Clip)) return nullptr;
    for (const bool isGround : { flags.IsGround, !flags.IsGround }) {
        CGameCtnBlockInfoVariant* const variant = block.BlockInfo->GetVariant(isGround, flags.VariantIndex);
        if (variant && variant->GetMobil(flags.MobilIndex, flags.MobilVariantIndex)) return variant;
    }
    return nullptr;
}

CMwNodRef<CGameEditorModule> MakeBlockSolidEditor(CGameCtnApp& app)
{
    const CGameCtnEditorCommon* const editor = GetMapEditor(app);
    if (!editor || !editor->BlockEditor2_Block || !editor->OrbitalCameraControl) return nullptr;
    const CMwNodRef<CGameCtnEditorBlockSolidParameters> parameters = new CGameCtnEditorBlockSolidParameters;
    CGameCtnBlock& block = *editor->BlockEditor2_Block;
    parameters->Block = &block;
    parameters->Camera = editor->OrbitalCameraControl->GetOrbitKey();
    if (const CGameCtnBlockInfoVariant* const variant = FindShownVariant(block))
        parameters->Solid = variant->GetMobil(block.Flags.MobilIndex, block.Flags.MobilVariantIndex)->GetSolid();
    return new CGameCtnEditorBlockSolid(*parameters);
}

// A number that no block of the map has: some name looks that went with an earlier run of the game.
static u32 FindFreeLook(const CGameCtnChallenge& map, const CGameCtnBlock& block, size_t lookCount)
{
    constexpr u32 kMaxLooks = CMapGrid::kAnyMobilVariant; // that a block can name
    u32 next = u32(lookCount);
    for (const auto& other : map.Blocks) {
        const CGameCtnBlock::SFlags& flags = other->Flags;
        if (other->BlockInfo == block.BlockInfo && flags.MobilIndex == block.Flags.MobilIndex &&
            flags.MobilVariantIndex < kMaxLooks)
            next = std::max(next, flags.MobilVariantIndex + 1u);
    }
    return std::min(next, kMaxLooks - 1);
}

// The model gets one look more, which no other block draws. So it stays through undo, and as long as the game runs.
static void AddLook(const CGameCtnChallenge& map, CGameCtnBlock& block, CPlugSolid& solid)
{
    CGameCtnBlockInfoVariant& variant = *FindShownVariant(block);
    const CMwNodRef<CGameCtnBlockInfoMobil> look =
        new CGameCtnBlockInfoMobil(*variant.GetMobilEntry(block.Flags.MobilIndex, block.Flags.MobilVariantIndex));
    look->Mobil = look->Mobil->Duplicate();
    look->Mobil->SetSolid(&solid);
    look->AlternativeNode = {};
    look->SolidFrequency = 0;
    auto& looks = variant.MobilSlots[block.Flags.MobilIndex];
    const CMwNodRef<CGameCtnBlockInfoMobil> lost = new CGameCtnBlockInfoMobil(*looks[0]); // the first is shown instead
    lost->SolidFrequency = 0;
    const u32 place = FindFreeLook(map, block, looks.size());
    looks.resize(place, lost);
    looks.push_back(look);
    block.SetMobilVariantIndex(place);
}

void TakeBlockSolid(CGameCtnEditorCommon& editor, const CGameCtnEditorBlockSolidParameters& result)
{
    editor.OrbitalCameraControl->SetFromOrbitKey(result.Camera);
    editor.BlockEditor2_Block = result.Block;
    editor.BlockEditor2_BlockInfo = result.Block->BlockInfo;
    editor.BlockEditor2_BlockSolid = result.Solid;
    if (!result.IsSaved) return;
    AddLook(*editor.Challenge, *result.Block, *result.Solid);
    editor.Challenge->Grid->Scene.QueueBlockToRebuild(result.Block.Get());
    editor.KeepChange();
}
