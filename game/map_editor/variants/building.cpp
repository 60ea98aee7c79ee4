// What the cursor places and removes on the edited map.
#include "core/scoped_value.h"
#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map/object_info.h"
#include "game/map_editor/block_editor/block_editor.h"
#include "game/map_editor/cursor/item_cursor.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/input.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/roads.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/variants/edit_request.h"

#include <algorithm>

// Does nothing if the map is as before, for example because the same road was there already.
void CEditRequest::CommitChange(EGameSound sound)
{
    if (!m_Editor.Map.HasChanged()) return;
    m_HasEdited = true;
    PlaySound(sound);
    m_Editor.CommitChange();
}

void CEditRequest::Refuse(const CFastStringInt& reason, bool isHeard)
{
    if (isHeard) PlaySound(kSoundPlaceBlockError);
    m_Input.ReleasePlaceAndDeleteKeys(); // a key that is still held must not go on building after a refusal
    m_Input.IsLeftButtonDown = false;
    if (!reason.empty()) m_Editor.ShowMessage(reason, false);
}

// Returns whether the user places this block by drawing rectangles.
static bool FillsRects(const CGameCtnBlockInfo& model)
{
    return model.GetKind() == EBlockKind::RectAsym &&
           std::ranges::none_of(model.GetVariants(),
                                [](const auto* variant) { return variant->FindFirstReplacementUnit(); });
}

void CEditRequest::PlaceOrDrag()
{
    const CGameCtnBlockInfo* const model =
        m_Modes.Place == EPlaceMode::Block ? m_Editor.CurrentBlockInfo.Get() : nullptr;
    const bool isRect = model && FillsRects(*model);
    const bool isMoved = HasLeftCell() && (m_Event.MovesCursor || ChangesLevel());
    if (m_Now.LeftButton && !m_Before.LeftButton && m_Event.Places && m_Modes.Edit == EEditMode::Place)
        model ? PlaceBlockByClick() : Place();
    else if (m_Now.LeftButton && m_Editor.IsDraggingBox && !(m_Now.PlaceKey && !m_Before.PlaceKey))
        MoveEndOfBlockDrag();
    else if (!m_Now.LeftButton && m_Before.LeftButton && m_Editor.IsDraggingBox)
        PlaceDraggedBlocks();

    if (isRect && !m_Now.LeftButton)
        DrawBlockRectWithPlaceKey();
    else if (m_Now.PlaceKey && m_Editor.IsDraggingBox)
        CancelDrag();
    else if (m_Now.PlaceKey && !m_Before.PlaceKey)
        Place();
    else if (m_Now.PlaceKey && isMoved && model)
        ContinueLineOfBlocks();
}

void CEditRequest::Place()
{
    switch (m_Modes.Place) {
    case EPlaceMode::Block:
        if (m_Editor.CurrentBlockInfo) PlaceBlock(*m_Editor.CurrentBlockInfo);
        return;
    case EPlaceMode::Item:
        return PlaceItem();
    case EPlaceMode::Macroblock:
    case EPlaceMode::CopyPaste:
        return PlaceMacroblock();
    case EPlaceMode::Clips:
    case EPlaceMode::Pylons:
    case EPlaceMode::PylonColumns:
    case EPlaceMode::Volume:
        m_HasEdited = m_Editor.BlockEditor && m_Editor.BlockEditor->ToggleByPlaceMode(m_Cell, m_Event.CursorTo.Yaw.Dir);
        return m_HasEdited ? PlaySound(kSoundPlaceBlock) : void();
    default:
        return;
    }
}

void CEditRequest::PlaceBlock(CGameCtnBlockInfo& model)
{
    const u32 dir = m_Event.CursorTo.Yaw.Dir;
    const SBlockPlacementCheck check = m_Editor.Map.CanPlaceBlock(model, m_Cell, dir, false);
    if (!check.CanPlace) return Refuse(check.Reason);
    // Even if the new block is gone again, the ground that it has brought may have stayed.
    if (m_Editor.Map.PlaceBlock(model, m_Cell, dir) || m_Editor.Map.HasChanged()) return CommitChange(kSoundPlaceBlock);
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(check.IsGround, check.VariantIndex);
    CFastStringInt reason;
    if (variant && variant->BlockUnitInfos.empty()) ::Refuse(&reason, u"This block cannot be placed on the ground.");
    // CanPlaceBlock allows everything while the rules for placing blocks are off, as with HackMixMapping. So a variant
    // that has no cells is only refused here.
    if (!reason.empty()) Refuse(reason);
}

void CEditRequest::PlaceBlockByClick()
{
    CGameCtnBlockInfo& model = *m_Editor.CurrentBlockInfo;
    const SBlockPlacementCheck check = m_Editor.Map.CanPlaceBlock(model, m_Cell, m_Event.CursorTo.Yaw.Dir, false);
    if (model.GetKind() == EBlockKind::Road || FillsRects(model)) {
        const CGameCtnBlock* const there = m_Grid.GetBlockAt(m_Cell);
        const bool isSame = there && there->BlockInfo.Get() == &model;
        return check.CanPlace || isSame ? BeginDrag() : Refuse(check.Reason);
    }
    if (check.CanPlace) return PlaceBlock(model);
    if (!GiveBlockNextLook(model)) Refuse(check.Reason);
}

// If the cell already has a block of this model, gives the block the next one of its looks. Returns false if that is
// not possible.
bool CEditRequest::GiveBlockNextLook(const CGameCtnBlockInfo& model)
{
    const CMwNodRef<CGameCtnBlock> block = m_Grid.GetBlockAt(m_Cell);
    if (!block || block->BlockInfo.Get() != &model || model.GetKind() != EBlockKind::Classic) return false;
    if (block->Coord != m_Cell || block->Dir != m_Event.CursorTo.Yaw.Dir) return false;
    if (IsBlockFixed(m_Editor.Map, *block)) return false;
    const CGameCtnBlockInfoVariant* const variant = block->GetVariant();
    const auto* const looks = variant ? variant->GetMobilSlot(0) : nullptr;
    if (!looks || looks->size() < 2) return false;
    CGameCtnBlock::SPlace place = GetPlace(*block);
    place.MobilVariantIndex = u32((place.MobilVariantIndex + 1) % looks->size());
    {
        CellKeys cells; // nobody reads these cells, so the items and lanes on the removed block stay
        const CScopedValue together(m_Editor.Map.CellsLosingItemsAndLanes, &cells);
        const CScopedValue mixes(m_Editor.Map.HackMixMapping, true); // so that other blocks in its cells stay, too
        if (!m_Editor.Map.RemoveBlockRaw(*block, false, false)) return false;
        if (CGameCtnBlock* const next = m_Editor.Map.PlaceBlockRaw(*block->BlockInfo, block->Skin.Get(), place, false))
            next->CopySkinAndPropertiesFrom(*block);
        FixTransitions(m_Editor.Map);
    }
    CommitChange(kSoundPlaceBlock);
    return true;
}

// Places an item where the cursor shows it: on the block in the cell of the cursor, or linked to the item under the
// mouse.
void CEditRequest::PlaceItem()
{
    CGameCtnObjectInfo* const model = m_Editor.CurrentObjectInfo.Get();
    if (!model || !m_Editor.VehicleSpawnCursor) return;
    if (!CanPlaceItem(m_Editor, m_Cell)) {
        Refuse();
        return m_Editor.ShowMessage(u"You cannot place an item here.");
    }
    CGameCtnAnchoredObject* const linked = GetItemUnderMouse(m_Editor);
    const SItemPlacement place{ .BlockCoord = linked ? CGameCtnAnchoredObject::kNoCell : m_Cell,
                                .Position = m_Editor.VehicleSpawnCursor->GetLocation().Transl,
                                .Yaw = m_Event.CursorTo.Yaw.AngleFromSteps(),
                                .Pitch = m_Event.CursorTo.Pitch,
                                .Roll = m_Event.CursorTo.Roll,
                                // An item whose model has no pivots gets the number for none, so that the item does not
                                // move if the model gets pivots later.
                                .PivotIndex = model->PivotPositions.empty() ? 0xFFFFFFFF : m_Editor.CurrentPivot };
    // A click beside the map leaves the cursor where the last item was placed.
    const auto isSame = [&](const auto& item) {
        return item->ObjectInfo.Get() == model && item->PivotIndex == place.PivotIndex &&
               Length(item->GetPosition() - place.Position) < 0.001f && item->Yaw == place.Yaw &&
               item->Pitch == place.Pitch && item->Roll == place.Roll;
    };
    if (std::ranges::any_of(m_Editor.Challenge->AnchoredObjects, isSame)) return Refuse();
    if (PlaceAnchoredObject(m_Editor.Map, *model, place, linked, true)) return CommitChange(kSoundPlaceBlock);
    Refuse();
    m_Editor.ShowMessage(u"No compatible anchor point found on this block.");
}

void CEditRequest::PlaceMacroblock()
{
    const CMwNodRef<CGameCtnMacroBlockInfo> macroblock = m_Editor.CurrentMacroBlockInfo;
    const u32 dir = m_Event.CursorTo.Yaw.Dir;
    if (macroblock && CanPlaceMacroblock(m_Editor.Map, *macroblock, m_Cell, dir).CanPlace &&
        ::PlaceMacroblock(m_Editor.Map, *macroblock, m_Cell, dir))
        CommitChange(kSoundPlaceBlock);
}

// Places blocks along the way of the cursor. If the map does not change, the cursor stays where it was.
void CEditRequest::ContinueLineOfBlocks()
{
    const GmNat3 from = m_Event.CursorFrom.Coord;
    const bool isOneKind = m_Grid.GetHeightClassAt(from) == m_Grid.GetHeightClassAt(m_Cell);
    if (isOneKind &&
        PlaceNextBlockOfLine(m_Editor.Map, *m_Editor.CurrentBlockInfo, from, m_Cell, m_Editor.GetCursorDir())) {
        const u32 dir = DirectionBetween(from, m_Cell);
        if (m_Editor.CurrentBlockInfo->GetKind() == EBlockKind::Road && dir != kNoDir) m_Event.CursorTo.Yaw = { dir };
        return CommitChange(kSoundPlaceBlock);
    }
    m_Cell = from;
    m_Event.MovesCursor = m_Event.RaisesCursor = m_Event.LowersCursor = false;
}

// Removing.

void CEditRequest::Delete()
{
    using enum EPlaceMode;
    const bool isSelecting = m_Modes.Place == CopyPaste && m_Modes.IsSelecting();
    const bool isGround = m_Modes.Place == Terraform || (isSelecting && m_Grid.HasGroundSurface(m_Cell));
    if (isGround) {
        // A click begins a rectangle, whose ground ApplyGroundDrag removes at the end. The key that deletes removes the
        // ground of one cell at once.
        if (m_IsPressed || m_Editor.IsDraggingBox) return;
        return DeleteGround() ? CommitChange(kSoundPlaceBlockTerrain) : Refuse({}, true);
    }
    const bool isDone = m_Modes.Place == Item ? DeletePickedItem()
                        : m_Modes.Place != Block && m_Modes.Place != Macroblock && m_Modes.Place != CopyPaste ? false
                        : m_Editor.Map.HackMixMapping ? DeleteAllBlocksInCell()
                                                      : DeleteBlock();
    if (!isDone) return;
    m_Editor.PickedBlock = nullptr;
    CommitChange(kSoundRemoveBlock);
}

bool CEditRequest::DeletePickedItem()
{
    // Only modes that pick what is under the mouse remove items. Otherwise the user would not see which one it is.
    if (!m_Modes.PicksUnderMouse()) return false;
    const CMwNodRef<CGameCtnAnchoredObject> item = m_Editor.PickedItem.Get();
    m_Editor.PickedItem = nullptr;
    return item && RemoveAnchoredObject(m_Editor.Map, item.Get(), true);
}

bool CEditRequest::DeleteGround()
{
    return CanRemoveTerrainBlocks(m_Editor.Map, m_Cell, m_Cell) &&
           RemoveTerrainBlocks(m_Editor.Map, m_Cell, m_Cell).HasChanged;
}

bool CEditRequest::DeleteBlock()
{
    if (m_Cell.y == 0) return false;
    if (m_Modes.Edit == EEditMode::Place) {
        const CMwNodRef<CGameCtnBlockInfo> model = m_Editor.GetCurrentArticle();
        return model && RemoveOverlappedBlocks(m_Editor.Map, *model, m_Cell, m_Event.CursorTo.Yaw.Dir);
    }
    const bool isAny = m_Modes.IsSelecting() && !m_Editor.SelectedCoords.empty();
    const CMwNodRef<CGameCtnBlock> block = isAny                   ? m_Grid.GetBlockAt(m_Cell)
                                           : m_Modes.IsSelecting() ? nullptr
                                                                   : m_Editor.PickedBlock.Get();
    return block && !block->IsTerrain() && m_Editor.Map.RemoveBlock(*block, true);
}

// Removes all blocks in the cell, because several may share it, and their pillars. Ground stays, and so do blocks that
// the user may not remove. Clips go if no block needs them any more.
bool CEditRequest::DeleteAllBlocksInCell()
{
    const auto isThere = [&](const CMwNodRef<CGameCtnBlock>& block) {
        return !block->IsTerrain() && !block->IsClip() && std::ranges::any_of(block->BlockUnits, [&](const auto& unit) {
            return unit->GetAbsoluteCoord() == m_Cell;
        });
    };
    std::vector<CMwNodRef<CGameCtnBlock>> blocks;
    std::ranges::copy_if(m_Editor.Challenge->Blocks, std::back_inserter(blocks), isThere);
    const CBlockLeftoversRemoval together(m_Editor.Map);
    bool isDone = false;
    for (const auto& block : blocks)
        isDone |= !IsBlockFixed(m_Editor.Map, *block) && m_Editor.Map.RemoveBlockRaw(*block, false, true);
    FixTransitions(m_Editor.Map);
    return isDone;
}
