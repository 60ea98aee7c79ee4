/*
 * Gives a block of the map its decals, and opens the dialog for choosing them. SetBlockDecals
 * stores the choice in the block, looks up the matching set, and then has the block rebuilt and
 * the change recorded with the editor.
 */
#include "game/map/blocks/block_info_mobil.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/decals/editor_decals.h"
#include "game/map_editor/decals/map_decals.h"
#include "game/map_editor/editor_common.h"

void SetBlockDecals(CGameCtnEditorCommon& editor, CGameCtnBlock& block, const SBlockDecals& decals)
{
    const CGameCtnChallenge& map = *editor.Challenge;
    if (!block.GetVariant() || !map.Grid || !map.Collection) return;
    // The lookup below reads DecalTypeId and DecalIntensity back from the block, so they must be
    // set before it.
    block.SetMobilVariantIndex(decals.MobilVariantIndex);
    block.DecalTypeId = map.Collection->GetDecalsTypeId(decals.DecalsTypeIndex);
    // Density counts from 0 and DecalIntensity from 1: a density of 2 is stored as 3.
    block.DecalIntensity = decals.Density + 1;
    // Stays kNone if no set matches or if the variant has no such object.
    block.DecalIndex = CGameCtnBlock::kNone;
    const CGameCtnSolidDecals* const set =
        block.BlockInfo->FindSolidDecals(block.Flags.IsGround, block.Flags.VariantIndex, block.Flags.MobilIndex,
                                         decals.MobilVariantIndex, block.DecalTypeId, block.DecalIntensity, decals.Set);
    // The block stores the set's position in the object's list, not a pointer to the set.
    if (const auto* const object = block.GetVariant()->GetMobilEntry(block.Flags.MobilIndex, decals.MobilVariantIndex))
        for (u32 i = 0; set && i < object->SolidDecals.size(); ++i)
            if (object->SolidDecals[i].Get() == set) block.DecalIndex = i;
    map.Grid->Scene.QueueBlockToRebuild(&block);
    editor.CommitChange(CGameCtnEditorCommon::EChange::Looks);
}

// Opens the dialog for the decals of the block under the mouse. Returns false if no block is there, or while a set of
// decals is being edited.
bool CGameCtnEditorDecals::ChooseBlockDecals() const
{
    CGameCtnEditorCommon* const editor = m_MapEditor.Get();
    CGameCtnBlockUnit* const unit = editor && !m_DecalSet ? GetBlockUnitUnderMouse(*editor) : nullptr;
    if (!unit || !editor->Dialogs) return false;
    editor->Dialogs->ChooseDecals(*unit->Block);
    return true;
}
