/*
 * Decides on each update what the map editor's cursor shows, and brings the box, colour, footprint
 * and previews in line with it. UpdateCursor is the entry: it hides the block cursor when it has
 * no place in the current mode, and otherwise updates the item cursor, shows the block cursor and
 * lets CCursorUpdate::Run choose one of the Show methods. Each of these sets the target and colour
 * before the box and footprint, which are computed from the target. The grid may hold blocks
 * hidden beneath a preview, and every path that gives up the preview has to show them again.
 */
#include "game/map_editor/cursor/cursor_update.h"

#include "game/cameras/editor_camera.h"
#include "game/editors/vehicle_spawn_cursor.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/object_info.h"
#include "game/map_editor/block_editor/block_editor.h"
#include "game/map_editor/cursor/cursor.h"
#include "game/map_editor/cursor/item_cursor.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/macroblocks.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/selection/outlines.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "hms/item.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

#include <algorithm>

namespace {

using STarget = CGameCtnCursor::STarget;

// Shows what there is to see at the cursor in the current modes.
class CCursorUpdate {
public:
    // Dereferences the cursor and takes the map's grid, so UpdateCursor checks both beforehand.
    // Modes, cell and direction are copied, so they stay the same for the whole run.
    explicit CCursorUpdate(CGameCtnEditorCommon& editor)
        : m_Editor(editor), m_Cursor(*editor.Cursor), m_Grid(GetGrid(editor.Map)), m_Modes(editor.GetModes()),
          m_Coord(m_Cursor.Place.Coord), m_Dir(m_Cursor.Place.Yaw.Dir)
    {
    }
    void Run();

private:
    void ShowPlacedBlock(CGameCtnBlockInfo& model, const SBlockPlacementCheck& check,
                         std::span<const CGameCtnMacroBlockInfo::SItem> items = {});
    void ShowPlacedTerrain(CGameCtnBlockInfo& model);
    void ShowPlacedItem();
    void ShowPickedBlock(const CGameCtnBlock& block);
    void ShowPickedItem();
    void ShowErasedTerrain();
    void ShowCell(const SGameCtnCursorFeedback& feedback);
    void SetTarget(STarget target, const SGameCtnCursorFeedback& feedback);

    SGameCtnCursorFeedback GetEditFeedback() const;
    bool CanJoinRoad(const CGameCtnBlockInfo& model) const;
    // Signed, because the cursor may be below the surface. At level 5 over terrain of height 2 the
    // result is 3, and UpdateShadow lowers the footprint by three levels. A negative result raises
    // it.
    s32 GetHeightAboveGround() const { return s32(m_Coord.y) - m_Grid.GetTerrainHeightAt(m_Coord.x, m_Coord.z); }

    CGameCtnEditorCommon& m_Editor;
    CGameCtnCursor& m_Cursor;
    CMapGrid& m_Grid;
    const SMapEditorModes m_Modes;
    const GmNat3 m_Coord;
    const u32 m_Dir;
};

// Serves all Show methods except ShowPlacedBlock, which must keep blocks hidden for as long as its
// target stays the same.
void CCursorUpdate::SetTarget(STarget target, const SGameCtnCursorFeedback& feedback)
{
    m_Grid.ShowHiddenBlocks(); // the blocks that the preview of a block had hidden
    m_Cursor.SetTarget(std::move(target));
    m_Cursor.SetCheckColor(feedback);
}

// Shows the preview of a block, or of a macroblock by way of its article, in which case `items`
// are added to the helper preview. The variant and direction come from the placement check, so the
// preview matches what was checked.
void CCursorUpdate::ShowPlacedBlock(CGameCtnBlockInfo& model, const SBlockPlacementCheck& check,
                                    std::span<const CGameCtnMacroBlockInfo::SItem> items)
{
    // Kept for the end of the method: while nothing has changed, the blocks hidden by an earlier
    // update stay hidden and the grid is left alone.
    const bool hasMoved = m_Cursor.SetTarget({ &model, check.IsGround, check.VariantIndex, check.Dir });
    m_Cursor.SetCheckColor({ .Multi = m_Modes.IsEditingBlockModel(),
                             .Shown = !IsOutOfStock(m_Editor.Map, model, m_Coord, m_Coord),
                             .CanPlace = check.CanPlace,
                             .CanJoin = !check.CanPlace && CanJoinRoad(model) });
    // UpdateBlockBox would give a pylon the box of one cell, so a pylon gets a column of six
    // levels that starts at the cursor.
    constexpr u32 kPylonHeight = 6;
    if (model.GetKind() == EBlockKind::Pylon)
        m_Cursor.UpdateColumnBox(m_Coord.y, kPylonHeight);
    else
        m_Cursor.UpdateBlockBox(m_Grid.GetSize(), true);
    m_Cursor.UpdateShadow(GetHeightAboveGround());
    // Has to come before UpdateBlockMobil, which returns at once while no part of the cursor is
    // shown.
    m_Cursor.ShowModel(true);
    m_Cursor.UpdateBlockMobil();
    m_Cursor.UpdateHelperMobil(items);
    if (!hasMoved) return;
    // The blocks hidden for the previous target come back first. Otherwise they would stay
    // invisible after the cursor has moved on.
    m_Grid.ShowHiddenBlocks();
    // The preview replaces blocks only if it can be placed on the ground. In the air, or where
    // placement fails, the existing blocks stay visible.
    if (check.CanPlace && check.IsGround) m_Grid.HideBlocksUnderVariant(model, check.VariantIndex, m_Coord, check.Dir);
}

// True if a road is to be placed on a road or slope that is not fixed. ShowPlacedBlock asks this
// only after normal placement has failed, and the cursor then gets a colour of its own.
bool CCursorUpdate::CanJoinRoad(const CGameCtnBlockInfo& model) const
{
    const CGameCtnBlock* const there = m_Grid.GetBlockAt(m_Coord);
    return model.GetKind() == EBlockKind::Road && there &&
           (there->IsKind(EBlockKind::Road) || there->IsKind(EBlockKind::Slope)) && !IsBlockFixed(m_Editor.Map, *there);
}

// Shows a box at the cursor, over the levels that the placed ground would change. While the user drags a box over
// several cells, the box at the cursor covers the same levels as the dragged one.
void CCursorUpdate::ShowPlacedTerrain(CGameCtnBlockInfo& model)
{
    const bool isDragging = m_Editor.IsDraggingBox;
    // Without a drag, the checked range starts and ends at the cursor's cell.
    const GmNat3& start = isDragging ? m_Editor.DragFrom.Cell : m_Coord;
    SetTarget({ .Model = &model, .VariantIndex = 0 },
              { .Shown = true, .CanPlace = CanPlaceTerrainBlocks(m_Editor.Map, model, start, m_Coord, !isDragging) });
    // If there is neither a drag nor a matching ground, the box covers just the cursor's level.
    u32 bottom = m_Coord.y, top = m_Coord.y;
    if (isDragging) {
        const SDraggedBox box = GetDraggedBox(m_Editor);
        bottom = box.Min.Cell.y, top = box.Max.Cell.y;
    } else if (const auto ground = GetGroundWith(m_Grid, model, m_Coord)) {
        bottom = u32(std::max(m_Grid.GetTerrainHeightAt(m_Coord.x, m_Coord.z), 0));
        // TopHeight is the first level above the ground, so the last covered level is one lower.
        // The lower limit of 1 keeps the unsigned result from wrapping below zero. With terrain at
        // height 2 and a TopHeight of 5, the box covers levels 2 to 4.
        top = u32(std::max(ground->TopHeight, 1)) - 1;
    }
    // The new ground may be lower than the present terrain, so the two ends can be in either
    // order. A bottom of 5 and a top of 2 give four levels from 2 on.
    m_Cursor.UpdateColumnBox(std::min(bottom, top), std::max(bottom, top) - std::min(bottom, top) + 1);
    m_Cursor.ShowModel(false);
    m_Cursor.UpdateShadow(GetHeightAboveGround());
}

void CCursorUpdate::ShowPickedBlock(const CGameCtnBlock& block)
{
    // The variant and direction are those of the picked block, not those chosen for the next
    // placement.
    SetTarget({ block.BlockInfo, block.Flags.IsGround, block.Flags.VariantIndex, block.Dir }, GetEditFeedback());
    const auto group = block.IsKind(EBlockKind::RectAsym) ? GetRectGroupBounds(m_Grid, block) : std::nullopt;
    // A block that belongs to a rectangle gets a box around the whole group. Otherwise the box
    // covers the block's own units, and `false` leaves out the ground that would be placed
    // together with a new block.
    if (group)
        m_Cursor.UpdateRangeBox(m_Coord, group->Min, group->Max);
    else
        m_Cursor.UpdateBlockBox(m_Grid.GetSize(), false);
    m_Cursor.ShowModel(false); // no preview is needed, because the picked block itself stands there
    m_Cursor.UpdateShadow(GetHeightAboveGround());
}

void CCursorUpdate::ShowErasedTerrain()
{
    const CGameCtnZoneGenealogy* const ground = m_Grid.GetTerrainCell(m_Coord);
    const bool canErase = CanRemoveTerrainBlocks(m_Editor.Map, m_Coord, m_Coord);
    // During a drag the cursor keeps the colour for erasing, even over a cell that has nothing to
    // erase itself.
    SetTarget({}, { .Erase = canErase || m_Editor.IsDraggingBox });
    const u32 bottom = ground ? u32(std::max(ground->BottomHeight, 0)) : m_Coord.y;
    // The height is at least one level, even if the top is not above the bottom. A bottom of 2 and
    // a top of 5 give three levels. Without a terrain cell, the box covers the cursor's level.
    m_Cursor.UpdateColumnBox(bottom, ground ? std::max(u32(ground->TopHeight), bottom + 1) - bottom : 1);
    m_Cursor.ShowModel(false);
    m_Cursor.UpdateShadow(GetHeightAboveGround());
}

// Takes the box from the mobil of the item cursor, which UpdateCursor has already moved to its new
// place. Without such a mobil, the box falls back to one cell.
void CCursorUpdate::ShowPlacedItem()
{
    const CGameCtnVehicleSpawnCursor* const items = m_Editor.VehicleSpawnCursor.Get();
    SetTarget({}, { .Shown = true, .CanPlace = CanPlaceItem(m_Editor, m_Coord) });
    m_Cursor.ShowModel(false);
    if (items && items->GetItemMobil())
        m_Cursor.SetBoxFromObject(items->GetItemMobil());
    else
        m_Cursor.SetUnitBox();
}

// Run also comes here when nothing at all is picked. Without a scene, a picked item or a mobil for
// it, the whole cursor is hidden, including the item cursor.
void CCursorUpdate::ShowPickedItem()
{
    const CMapStage* const stage = m_Editor.GameScene ? m_Editor.GameScene->Stage.get() : nullptr;
    const CSceneMobil* const shown = stage && m_Editor.PickedItem ? stage->GetItemMobil(*m_Editor.PickedItem) : nullptr;
    if (!shown) return HideCursor(m_Editor);
    SetTarget({}, GetEditFeedback());
    m_Cursor.ShowModel(false);
    m_Cursor.SetBoxFromObject(shown);
}

// The target has no model, so UpdateShadow outlines the part of the cell at the cursor instead of
// a block's footprint.
void CCursorUpdate::ShowCell(const SGameCtnCursorFeedback& feedback)
{
    SetTarget({}, feedback);
    m_Cursor.SetUnitBox();
    m_Cursor.ShowModel(false);
    m_Cursor.UpdateShadow(GetHeightAboveGround());
}

// Returns the feedback for a cursor that shows a picked block or item, or only a cell.
SGameCtnCursorFeedback CCursorUpdate::GetEditFeedback() const
{
    using enum EPlaceMode;
    SGameCtnCursorFeedback feedback{ .Multi = m_Modes.IsEditingBlockModel(), .Shown = true };
    // In this mode a click toggles: a part of a cell inside the volume is shown as erasable, and
    // one outside it as placeable. The remaining rules do not apply.
    if (m_Modes.Place == OffZone && m_Modes.Edit == EEditMode::Place) {
        feedback.Erase = m_Editor.Challenge->OutOfZoneVolume.Contains({ m_Coord, m_Cursor.Place.Subdiv });
        feedback.CanPlace = !feedback.Erase;
        return feedback;
    }
    const bool isCube = m_Modes.Place == Volume && m_Editor.BlockEditor && m_Editor.BlockEditor->HasCubeAt(m_Coord);
    feedback.Neutral = isCube || m_Modes.Place == Skin || m_Modes.Place == Item || m_Modes.Place == Cards ||
                       m_Modes.Place == BlockProperty;
    // In Volume mode, a cell with a cube is neutral and a cell without one counts as a pick.
    feedback.Pick = m_Modes.Edit == EEditMode::Pick || (m_Modes.Place == Volume && !isCube);
    feedback.Erase = m_Modes.Edit == EEditMode::Erase;
    feedback.CopyPaste = m_Modes.Place == CopyPaste && m_Modes.IsSelecting();
    // Neutral would hide the other colours, so picking and erasing clear it. Erasing in Item mode,
    // for example, sets Neutral above and leaves only Erase here.
    if (feedback.Pick || feedback.Erase) feedback.Neutral = false;
    return feedback;
}

// The first matching case returns, so the order of the tests decides. A mode whose model has not
// been chosen yet falls through to the last line and shows a plain cell.
void CCursorUpdate::Run()
{
    using enum EPlaceMode;
    CGameCtnBlock* const picked = m_Editor.PickedBlock.Get();
    if (m_Modes.PicksUnderMouse()) {
        // A picked block comes first, even while terrain is being erased.
        if (picked) return ShowPickedBlock(*picked);
        return m_Modes.Edit == EEditMode::Erase && m_Modes.Place == Terraform ? ShowErasedTerrain() : ShowPickedItem();
    }
    if (m_Modes.Edit != EEditMode::Place) return ShowCell(GetEditFeedback());
    if (m_Modes.Place == Terraform && m_Editor.CurrentTerrainBlockInfo)
        return ShowPlacedTerrain(*m_Editor.CurrentTerrainBlockInfo);
    if (m_Modes.Place == Item && m_Editor.CurrentObjectInfo) return ShowPlacedItem();
    const bool isMacroblock = m_Modes.Place == Macroblock || m_Modes.Place == CopyPaste;
    if (isMacroblock && m_Editor.GetMacroblockArticle()) {
        CGameCtnMacroBlockInfo& macroblock = *m_Editor.CurrentMacroBlockInfo;
        // The check is made for the macroblock itself, while the preview is built from its
        // article.
        const SBlockPlacementCheck check = CanPlaceMacroblock(m_Editor.Map, macroblock, m_Coord, m_Dir);
        return ShowPlacedBlock(*m_Editor.GetMacroblockArticle(), check, macroblock.Items);
    }
    // Relies on the order of EPlaceMode: every mode from Clips to PylonColumns counts as placing a
    // block, so a new enumerator between them would too.
    const bool isBlock = m_Modes.Place == Block || (Clips <= m_Modes.Place && m_Modes.Place <= PylonColumns);
    if (isBlock && m_Editor.CurrentBlockInfo) {
        CGameCtnBlockInfo& model = *m_Editor.CurrentBlockInfo;
        return ShowPlacedBlock(model, m_Editor.Map.CanPlaceBlock(model, m_Coord, m_Dir, false));
    }
    ShowCell(GetEditFeedback());
}

// Shows or hides the item that would be placed, or the car of a test drive.
void UpdateItemCursorMobils(CGameCtnEditorCommon& editor, bool isShown)
{
    CGameCtnVehicleSpawnCursor* const items = editor.VehicleSpawnCursor.Get();
    if (!items) return;
    const SMapEditorModes modes = editor.GetModes();
    const CGameCtnObjectInfo* const model = editor.CurrentObjectInfo.Get();
    // Includes the test for a model, which makes the access to the pivot below valid.
    const bool isItem = modes.Place == EPlaceMode::Item && modes.Edit == EEditMode::Place && model;
    items->ShowsVehicle = !isItem;
    // Both flags are set before UpdateVisibility applies them. In modes other than placing an item
    // or a test drive, nothing is shown even if `isShown` is true.
    items->IsShown = isShown && (isItem || modes.Place == EPlaceMode::Test);
    items->UpdateVisibility();
    const GmIso4 pivot = isItem ? model->GetPivotLocation(editor.CurrentPivot) : GmIso4();
    items->UpdateLocation(&pivot);
}

// Returns true if the cursor follows the mouse and a control has the focus, or if the user is doing something for which
// the block cursor is not shown.
bool IsCursorAway(const CGameCtnEditorCommon& editor)
{
    const SMapEditorModes modes = editor.GetModes();
    return (editor.HasInterfaceFocus() && !editor.IsCursorMovedByKeys) || modes.Edit == EEditMode::FreeLook ||
           modes.Place == EPlaceMode::Decals || modes.Place == EPlaceMode::Traffic || modes.Place == EPlaceMode::Test ||
           (editor.OrbitalCameraControl && editor.OrbitalCameraControl->IsTopView()) ||
           (editor.OrbitalCameraControl && editor.OrbitalCameraControl->IsDragging());
}

// Leaves the item cursor alone, because the car must stay visible in a test drive. The checks for
// null let HideCursor run without a map or a cursor.
void HideBlockCursor(CGameCtnEditorCommon& editor)
{
    if (editor.Cursor) editor.Cursor->Hide();
    if (editor.Challenge && editor.Challenge->Grid) editor.Challenge->Grid->ShowHiddenBlocks();
}

} // namespace

void HideCursor(CGameCtnEditorCommon& editor)
{
    HideBlockCursor(editor);
    UpdateItemCursorMobils(editor, false);
}

void UpdateCursor(CGameCtnEditorCommon& editor)
{
    if (!editor.Challenge || !editor.Challenge->Grid || !editor.Cursor) return;
    if (IsCursorAway(editor)) {
        HideBlockCursor(editor);
        // Test mode counts as being away for the block cursor, but the car is still shown and
        // moved.
        return UpdateItemCursorMobils(editor, editor.GetModes().Place == EPlaceMode::Test);
    }
    // Must come before Run, because ShowPlacedItem copies the location of the item's mobil into
    // the box.
    UpdateItemCursorMobils(editor, true);
    // Brings back the parts that the last Hide remembered. Run may still hide the cursor again if
    // nothing is picked.
    editor.Cursor->Show();
    CCursorUpdate(editor).Run();
}
