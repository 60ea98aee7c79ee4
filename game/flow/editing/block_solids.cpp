#include "game/flow/editing/block_solids.h"

#include "game/asset_editors/modeller/editor_block_solid.h"
#include "game/cameras/editor_camera.h"
#include "game/flow/editing/tasks.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map_editor/editor_common.h"
#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"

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

// The model gets one look more, which no other block draws. So it stays through undo, and as long as the game runs.
static void AddLook(CGameCtnBlock& block, CPlugSolid& solid)
{
    constexpr size_t kMaxLooks = 64; // that a block can name
    CGameCtnBlockInfoVariant& variant = *FindShownVariant(block);
    const CMwNodRef<CGameCtnBlockInfoMobil> look =
        new CGameCtnBlockInfoMobil(*variant.GetMobilEntry(block.Flags.MobilIndex, block.Flags.MobilVariantIndex));
    look->Mobil = look->Mobil->Duplicate();
    look->Mobil->SetSolid(&solid);
    look->AlternativeNode = {};
    look->SolidFrequency = 0;
    auto& looks = variant.MobilSlots[block.Flags.MobilIndex];
    if (looks.size() >= kMaxLooks) looks.resize(kMaxLooks - 1);
    looks.push_back(look);
    block.SetMobilVariantIndex(u32(looks.size() - 1));
}

void TakeBlockSolid(CGameCtnEditorCommon& editor, const CGameCtnEditorBlockSolidParameters& result)
{
    editor.OrbitalCameraControl->SetFromOrbitKey(result.Camera);
    editor.BlockEditor2_Block = result.Block;
    editor.BlockEditor2_BlockInfo = result.Block->BlockInfo;
    editor.BlockEditor2_BlockSolid = result.Solid;
    if (!result.IsSaved) return;
    AddLook(*result.Block, *result.Solid);
    editor.Challenge->Grid->Scene.QueueBlockToRebuild(result.Block.Get());
    editor.AutoSave();
    editor.OnMapModified();
}
