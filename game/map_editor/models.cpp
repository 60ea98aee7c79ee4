/*
 * Holds the current model for each kind of thing that the editor can place and decides which one
 * applies in the present mode. When the user chooses an article, OnArticleChosen first settles the
 * modes, then copies the screen's selection into the field for the open page, and last sends an
 * edit event. The kinds have separate fields, so GetCurrentArticle only has to look at the mode.
 * Without a screen, nothing is copied and the fields keep their values.
 */
#include "game/application/ctn_app.h"
#include "game/application/maps/checks.h"
#include "game/application/maps/running_map.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"
#include "game/map_editor/decals/map_decals.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/input.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/placement.h"

#include <set>

// What the cursor places.

static void Prepare(const CGameCtnEditorCommon& editor, CGameCtnBlockInfo* model)
{
    // Without a map or its collection, the model is still selected but stays unprepared.
    if (model && editor.Challenge && editor.Challenge->Collection)
        editor.Challenge->Collection->PrepareBlockInfo(model);
}

void CGameCtnEditorCommon::SelectBlockModel(CGameCtnBlockInfo* model)
{
    CurrentBlockInfo = model;
    Prepare(*this, model);
}

void CGameCtnEditorCommon::SelectTerrainBlockModel(CGameCtnBlockInfo* model)
{
    CurrentTerrainBlockInfo = model;
    Prepare(*this, model);
}

void CGameCtnEditorCommon::SelectObjectModel(CGameCtnObjectInfo* model)
{
    // Must come before the assignment below, which would make both sides equal. Choosing the same
    // object again keeps the pivot that the user has chosen.
    if (CurrentObjectInfo.Get() != model) IsPivotChosen = false;
    CurrentObjectInfo = model;
    if (VehicleSpawnCursor) VehicleSpawnCursor->SetObjectModel(model);
    if (!model) return;
    // The index may come from an object with more pivots: 3 is out of range for one with two and
    // becomes 0. An object without pivots also gets 0, so the index alone does not prove that a
    // pivot exists.
    if (CurrentPivot >= model->PivotPositions.size()) CurrentPivot = 0;
    if (model->Flags.YawOnly && Cursor) GetCursor()->Place.Pitch = GetCursor()->Place.Roll = 0;
}

void CGameCtnEditorCommon::SelectTrafficObjectModel(CGameCtnObjectInfo* model) { CurrentTrafficObjectInfo = model; }

static CFastStringInt ListMissingModels(const CGameCtnMacroBlockInfo& macroblock)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    // The set sorts the lines and drops repeats, so a block that is used fifty times is listed
    // once.
    std::set<CFastStringInt> names;
    const auto look = [&](const SGameCtnIdentifier& ident) {
        // Without a catalogue, nothing is reported as missing.
        if (catalog && !catalog->FindArticle(ident)) names.insert(FormatMissingModelLine(ident));
    };
    for (const CGameCtnMacroBlockInfo::SBlock& block : macroblock.Blocks) look(block.Ident);
    for (const CGameCtnMacroBlockInfo::SItem& item : macroblock.Items) look(item.Ident);
    CFastStringInt list;
    for (const CFastStringInt& name : names) list += name;
    return list;
}

void CGameCtnEditorCommon::SelectMacroblockModel(CGameCtnMacroBlockInfo* model)
{
    // Keeps the model alive while the current one is replaced, which could release the last other
    // reference to it.
    const CMwNodRef<CGameCtnMacroBlockInfo> held = model;
    // Must happen before the check below, so that blocks and items that the macroblock brings
    // along can count as available.
    if (CRunningMap* const map = model && App ? App->GetRunningMap() : nullptr)
        map->AddCustomBlocksAndItems(model->MapCustomContents);
    // Null counts as known, so clearing the selection shows no message. A map without a collection
    // offers no macroblock at all.
    const bool isKnown =
        !model || !Challenge || (Challenge->Collection && IsMacroblockModelOffered(*Challenge->Collection, *model));
    CurrentMacroBlockInfo = isKnown ? model : nullptr;
    if (const CFastStringInt missing = isKnown ? u"" : ListMissingModels(*model); !missing.empty())
        ShowMessage(Translated(u"You need these Blocks:\n") + missing, false);
}

void CGameCtnEditorCommon::SelectCopyPasteMacroblock(CGameCtnMacroBlockInfo* model)
{
    // Stored even if the selection below refuses the model, so the copy and the current macroblock
    // can differ.
    CopyPasteMacroBlockInfo = model;
    // In a puzzle, pasting copied blocks does not change the ground. Copied blocks can only be pasted where the map
    // already has the ground that they need.
    if (model && IsOriginalGroundFixed(Map))
        model->GeneratedBlockInfo->VariantBaseGround->AutoTerrainPlaceType = EAutoTerrainPlace::DoNotPlace;
    SelectMacroblockModel(model);
}

void CGameCtnEditorCommon::SyncModelFromInterface(EInventory page)
{
    if (!EditorInterface) return;
    const CMwNodRef<CGameCtnCollector> model = GetScreen()->GetSelectedModel(page);
    switch (page) {
    case EInventory::Blocks:
        return SelectBlockModel(NodAs<CGameCtnBlockInfo>(model.Get()));
    case EInventory::Terrain:
        return SelectTerrainBlockModel(NodAs<CGameCtnBlockInfo>(model.Get()));
    case EInventory::Items:
        return SelectObjectModel(NodAs<CGameCtnObjectInfo>(model.Get()));
    case EInventory::Traffic:
        return SelectTrafficObjectModel(NodAs<CGameCtnObjectInfo>(model.Get()));
    case EInventory::Macroblocks:
        return SelectMacroblockModel(NodAs<CGameCtnMacroBlockInfo>(model.Get()));
    // Decals have their own way of applying the choice, so the model read above is not used for
    // them.
    case EInventory::Decals:
    case EInventory::MacroDecals:
        return ApplyCurrentDecal(*this);
    case EInventory::None:
        // A mode without a page must not keep a block from an earlier mode, except while a block
        // model is being edited.
        if (!Modes.IsEditingBlockModel()) SelectBlockModel(nullptr);
        return;
    default:
        return;
    }
}

void CGameCtnEditorCommon::SelectInInventory(EInventory page, const CGameCtnCollector* model)
{
    if (EditorInterface && model) GetScreen()->SelectModel(page, *model);
}

void CGameCtnEditorCommon::OnArticleChosen()
{
    // In the simple editor, the user can also choose a block in a mode that has no page in the inventory. The editor
    // then goes back to the mode for blocks.
    if (Modes.GetInventoryPage(ShowsMacroDecals) == EInventory::None && !Modes.IsEditingBlockModel())
        SetPlaceMode(EPlaceMode::Block);
    if (Modes.Edit != EEditMode::Place) SetEditMode(EEditMode::Place, false);
    // The page is asked for again, because the calls above may have changed the mode.
    SyncModelFromInterface(Modes.GetInventoryPage(ShowsMacroDecals));
    if (EditorTraffic) static_cast<CMapEditorTool*>(EditorTraffic.Nod())->OnTrafficArticleChosen();
    SGameCtnEditEvent event = GetInputs().NewEvent();
    event.ChangesModel = true;
    HandleEditEvent(event);
}

CGameCtnBlockInfo* CGameCtnEditorCommon::GetMacroblockArticle() const
{
    return CurrentMacroBlockInfo ? CurrentMacroBlockInfo->GeneratedBlockInfo.Get() : nullptr;
}

CGameCtnBlockInfo* CGameCtnEditorCommon::GetCurrentArticle() const
{
    switch (Modes.Place) {
    case EPlaceMode::Block:
        return CurrentBlockInfo.Get();
    case EPlaceMode::Terraform:
        return CurrentTerrainBlockInfo.Get();
    case EPlaceMode::Macroblock:
        return GetMacroblockArticle();
    case EPlaceMode::CopyPaste:
        // While the user is still selecting what to copy, there is nothing to place, even if an
        // earlier macroblock is set.
        return Modes.Edit == EEditMode::Place ? GetMacroblockArticle() : nullptr;
    default:
        return nullptr;
    }
}

CGameCtnCollector* CGameCtnEditorCommon::GetEditedCollector() const
{
    // A macroblock that waits to be saved comes first, unless the block editor is open.
    if (MacroBlockInfoToSave && !BlockEditor) return MacroBlockInfoToSave.Get();
    return BlockEditor2_BlockInfo.Get();
}

void CGameCtnEditorCommon::ReleaseBlockEditorPreview()
{
    // The block leaves the map before its model is cleared, so no preview remains without a model.
    RemovePreviewBlock(Map);
    Map.BlockEditor_PreviewBlockInfo = nullptr;
}
