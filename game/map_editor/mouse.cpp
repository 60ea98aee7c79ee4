// Moves and clicks of the mouse on the edited map: see CMapEditorInput::OnEvent.
#include "game/cameras/editor_camera.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/object_info.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/input.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/script/map_type_handler.h"
#include "input/keys.h"

// Handles moves and both buttons in one order: the camera comes first, then the pick is renewed,
// and then a press acts on that pick.
CMapEditorInput::EOutcome CMapEditorInput::OnMouseMoveOrButton(SCall& call)
{
    const SInputDesc* const input = call.InputEvent.Input;
    const bool isLeft = input == Input("_MouseButLeft"), isRight = input == Input("_MouseButRight");
    const bool isMove = input == Input("_MouseX") || input == Input("_MouseY");
    if (!isLeft && !isRight && !isMove) return EOutcome::Ignored;
    const CGameControlCameraEditorOrbital* const camera = m_Editor.OrbitalCameraControl.Get();
    // While the camera is dragged or glides, moves and clicks count as handled but neither pick
    // nor place anything.
    if (camera && camera->IsDraggingOrGliding()) return EOutcome::Done;
    call.Event.CursorFollowsMouse = true;
    call.Event.MovesCursor = isMove || (camera && camera->IsScrolling()); // the map may also move below the pointer
    // Also done for a button without a move, because the map may have changed or scrolled since
    // the last pick.
    if (m_Editor.GetModes().PicksUnderMouse()) UpdatePick(call.Event);
    if (isMove || !call.IsPressed()) return EOutcome::Done;
    return isLeft ? OnLeftPress(call) : OnRightPress(call);
}

CMapEditorInput::EOutcome CMapEditorInput::OnLeftPress(SCall& call)
{
    constexpr u32 kDoubleClickMs = 500;
    const u32 now = GetTime();
    // Presses at 1000 and 1400 ms make a double click. That clears the stored time, so a third
    // press at 1600 ms counts as a first click again. The time is kept before the modes are
    // checked, so presses in any mode count.
    const bool isDouble = m_LeftClickTime && now - *m_LeftClickTime <= kDoubleClickMs;
    m_LeftClickTime = isDouble ? std::nullopt : std::optional(now);

    const SMapEditorModes modes = m_Editor.GetModes();
    const CMwNodRef<CGameCtnBlock> block = m_Editor.PickedBlock.Get();
    if (modes.Edit == EEditMode::FreeLook) return EOutcome::Done;
    if (modes.Edit == EEditMode::Pick) {
        // The first press of a double click has already taken the model; the second moves the
        // camera.
        if (isDouble)
            CentreOnPick();
        else
            TakePickedModel(call.Event);
        return EOutcome::Done;
    }
    if (modes.Edit == EEditMode::Erase) {
        // Where the editor picks under the mouse, as in Block mode, a click on nothing deletes
        // nothing. In other modes, such as Macroblock, no pick is needed and the event is marked
        // regardless.
        call.Event.Deletes = !modes.PicksUnderMouse() || block || m_Editor.PickedItem;
        return EOutcome::Done;
    }
    switch (modes.Place) {
    case EPlaceMode::Test:
        return StartTest();
    case EPlaceMode::Skin:
        if (block && m_Editor.Dialogs) m_Editor.Dialogs->ChooseSkin(*block);
        break;
    case EPlaceMode::Cards:
        if (block && m_Editor.Dialogs) m_Editor.Dialogs->ChooseEventCards(*block);
        break;
    case EPlaceMode::BlockProperty:
        // The map type is asked first, and the general dialog opens only if it returns false.
        if (!block || (m_Editor.EditorMapType && m_Editor.EditorMapType->EditSpecialProperty(*block))) break;
        if (m_Editor.Dialogs) m_Editor.Dialogs->EditSpecialProperty(*block);
        break;
    default:
        // Also reached in SelectionAdd and SelectionRemove. The event is merely marked here; the
        // map is not changed yet.
        call.Event.Places = true;
    }
    return EOutcome::Done;
}

CMapEditorInput::EOutcome CMapEditorInput::OnRightPress(SCall& call)
{
    // Where there is no placing cursor, as when erasing blocks, the press has no effect but still
    // counts as handled.
    const SMapEditorModes modes = m_Editor.GetModes();
    if (modes.Edit == EEditMode::Pick)
        CentreOnPick();
    else if (!modes.HasNoPlacingCursor())
        call.Action = EMapAction::CursorTurnCW; // a right click turns the cursor, as the key for this action does
    return EOutcome::Done;
}

void CMapEditorInput::UpdatePick(SGameCtnEditEvent& event)
{
    const EPlaceMode mode = m_Editor.GetModes().Place;
    CGameCtnBlock* const block = GetPickableBlockUnderMouse(m_Editor);
    // In other modes `item` stays null, which also clears an item picked earlier.
    const bool picksItems = mode == EPlaceMode::Item || mode == EPlaceMode::BlockProperty;
    CGameCtnAnchoredObject* const item = picksItems ? GetItemUnderMouse(m_Editor) : nullptr;
    // Must compare before the two picks are overwritten below.
    event.ChangesPick = block != m_Editor.PickedBlock.Get() || item != m_Editor.PickedItem.Get();
    m_Editor.PickedBlock = block;
    m_Editor.PickedItem = item;
    // A block decides the cursor's cell before an item does. If neither gives a cell, the event
    // keeps the target it had.
    if (block)
        event.CursorTo.Coord = block->Coord;
    else if (item && item->BlockUnitCoord != CGameCtnAnchoredObject::kNoCell)
        event.CursorTo.Coord = item->BlockUnitCoord;
}

// Makes the cursor place the model of the picked block or item from now on, if the place mode is for blocks, ground or
// items. The cursor also takes the direction of a picked block.
void CMapEditorInput::TakePickedModel(SGameCtnEditEvent& event) const
{
    const CGameCtnBlock* const block = m_Editor.PickedBlock.Get();
    const EPlaceMode mode = m_Editor.GetModes().Place;
    if (mode == EPlaceMode::Item && m_Editor.PickedItem) {
        m_Editor.SelectObjectModel(m_Editor.PickedItem->ObjectInfo.Get());
        // Shows CurrentObjectInfo, which is the model the editor holds after the selection, and
        // not the picked item's own reference.
        m_Editor.SelectInInventory(EInventory::Items, m_Editor.CurrentObjectInfo.Get());
        event.ChangesModel = true;
    }
    // In Item mode, a block that is picked as well gets past this line but ends at the return
    // below, so its model is not taken.
    if (!block) return;
    const CMwNodRef<CGameCtnBlockInfo> model = block->BlockInfo;
    if (mode == EPlaceMode::Block)
        m_Editor.SelectBlockModel(model.Get());
    else if (mode == EPlaceMode::Terraform)
        m_Editor.SelectTerrainBlockModel(model.Get());
    else
        return;
    // The argument matters for Decals alone, and the mode here is Block or Terraform.
    m_Editor.SelectInInventory(m_Editor.GetModes().GetInventoryPage(false), model.Get());
    event.CursorTo.Yaw = { block->Dir };
    event.ChangesModel = true;
}

void CMapEditorInput::CentreOnPick() const
{
    if (!m_Editor.OrbitalCameraControl) return;
    const CMapGrid& grid = *m_Editor.Challenge->Grid;
    if (const CGameCtnBlock* const block = m_Editor.PickedBlock.Get()) {
        // Aims at the middle of the whole block: if its box spans x cells 4 to 7, the camera goes
        // to the border between cells 5 and 6. The cursor's level comes from the block's own Coord
        // instead.
        const SBlockBox box = block->GetPlacedBox();
        const auto toCell = [](const GmInt3& cell) { return GmNat3{ u32(cell.x), u32(cell.y), u32(cell.z) }; };
        const SCellGeometry& cells = grid.GetCellGeometry();
        m_Editor.OrbitalCameraControl->StartAutoPan(
            (cells.CellCenterToWorld(toCell(box.Min)) + cells.CellCenterToWorld(toCell(box.Max))) * 0.5f);
        m_Editor.SetCursorLevel(block->Coord.y);
    } else if (const CGameCtnAnchoredObject* const item = m_Editor.PickedItem.Get()) {
        const GmVec3 position = item->GetPosition();
        m_Editor.OrbitalCameraControl->StartAutoPan(position);
        // An item may stand outside the map, where there is no cell for it. The camera still moves
        // there, but the cursor keeps its level.
        if (grid.IsWorldPosInMap(position)) m_Editor.SetCursorLevel(grid.WorldToCoord(position).y);
    }
}
