#include "game/flow/editing/block_solids.h"

#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/asset_editors/modeller/editor_block_solid.h"
#include "game/cameras/editor_camera.h"
#include "game/flow/editing/tasks.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map_editor/editor_common.h"
#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"

#include <algorithm>

// Returns the variant whose object the block shows: the block's own variant or, if that lacks the object, its
// counterpart for the air or the ground. Returns null for blocks of the kind Clip, because they show an object for each
// of their four sides.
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

// A look of a block's model that comes from this editor, and not from the model's file. Only one block is meant to use
// it.
class CEditedLook final : public CGameCtnBlockInfoMobil {
public:
    explicit CEditedLook(const CGameCtnBlockInfoMobil& source) : CGameCtnBlockInfoMobil(source) { SolidFrequency = 0; }
};

// Returns the number under which the block's model can get a new look. No block of the map has this number. If no
// number behind the model's looks is free, the new look replaces one that was made in this editor, and that no undo
// step needs. Returns nothing if there is no such look either.
static std::optional<u32> FindIndexForNewLook(CGameCtnApp& app, const CGameCtnBlock& block)
{
    constexpr u32 kMaxLooks = CMapGrid::kAnyMobilVariant; // blocks cannot name looks from this number on
    std::array<bool, kMaxLooks + 1> isTaken = {};
    const auto take = [&](const CGameCtnChallenge& map) {
        for (const auto& other : map.Blocks)
            if (other->Identifier.Id == block.Identifier.Id && other->Flags.MobilIndex == block.Flags.MobilIndex)
                isTaken[other->Flags.MobilVariantIndex] = true;
    };
    const auto findFrom = [&](size_t first) -> std::optional<u32> {
        for (u32 look = u32(first); look < kMaxLooks; ++look)
            if (!isTaken[look]) return look;
        return {};
    };
    const auto& looks = FindShownVariant(block)->MobilSlots[block.Flags.MobilIndex];
    take(*app.GetChallenge());
    if (const auto look = findFrom(looks.size())) return look;
    for (size_t state = 0; state < app.UndoStack->GetStateCount(); ++state)
        if (const CMwNodRef<CGameCtnChallenge> map = app.UndoStack->LoadState(state)) take(*map);
    for (u32 look = 0; look < std::min<size_t>(looks.size(), kMaxLooks); ++look)
        isTaken[look] |= !dynamic_cast<const CEditedLook*>(looks[look].Get());
    return findFrom(0);
}

CMwNodRef<CGameEditorModule> MakeSolidEditorForChosenBlock(CGameCtnApp& app)
{
    const CGameCtnEditorCommon* const editor = GetMapEditor(app);
    if (!editor || !editor->BlockEditor2_Block || !editor->OrbitalCameraControl) return nullptr;
    const CMwNodRef<CGameCtnEditorBlockSolidParameters> handover = new CGameCtnEditorBlockSolidParameters;
    CGameCtnBlock& block = *editor->BlockEditor2_Block;
    handover->Block = &block;
    handover->Camera = editor->OrbitalCameraControl->GetOrbitKey();
    if (const CGameCtnBlockInfoVariant* const variant = FindShownVariant(block)) {
        handover->Solid = variant->GetMobil(block.Flags.MobilIndex, block.Flags.MobilVariantIndex)->GetSolid();
        handover->IndexForNewLook = FindIndexForNewLook(app, block);
    }
    return new CGameCtnEditorBlockSolid(*handover);
}

// Adds the look to the block's model as number `place`, which no other block uses. An undo does not remove the look
// from the model.
static void AddLook(CGameCtnBlock& block, u32 place, CPlugSolid& solid)
{
    CGameCtnBlockInfoVariant& variant = *FindShownVariant(block);
    const CMwNodRef<CGameCtnBlockInfoMobil> look =
        new CEditedLook(*variant.GetMobilEntry(block.Flags.MobilIndex, block.Flags.MobilVariantIndex));
    look->Mobil = look->Mobil->Duplicate();
    look->Mobil->SetSolid(&solid);
    look->AlternativeNode = {};
    auto& looks = variant.MobilSlots[block.Flags.MobilIndex];
    // Blocks may name looks that were only made in an earlier run of the game. A copy of the first look takes the place
    // of each of these looks.
    while (looks.size() <= place) looks.emplace_back(new CEditedLook(*looks[0]));
    looks[place] = look;
    block.SetMobilVariantIndex(place);
}

void ApplyBlockSolid(CGameCtnEditorCommon& editor, const CGameCtnEditorBlockSolidParameters& result)
{
    editor.OrbitalCameraControl->SetFromOrbitKey(result.Camera);
    editor.BlockEditor2_Block = result.Block;
    editor.BlockEditor2_BlockInfo = result.Block->BlockInfo;
    editor.BlockEditor2_BlockSolid = result.Solid;
    if (!result.HasSolidToApply) return;
    AddLook(*result.Block, *result.IndexForNewLook, *result.Solid);
    editor.Challenge->Grid->Scene.QueueBlockToRebuild(result.Block.Get());
    editor.CommitChange();
}
