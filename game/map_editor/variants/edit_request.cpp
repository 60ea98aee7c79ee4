/*
 * Carries out one input event of the map editor, from the wanted move of the cursor to the edit,
 * the sounds and the events for plugins. A request compares the place key and the left button with
 * their state before the event to tell pressing, holding and releasing apart. Run first corrects
 * the move, then selects or places, then deletes, and finally tells the plugins and moves the
 * cursor. These steps share the event and the cell and may change both, so each works on what the
 * former ones left. A drag spans several events, so its state is kept in the editor.
 */
#include "game/map_editor/variants/edit_request.h"

#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/map/object_info.h"
#include "game/map_editor/cursor/item_cursor.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/cursor/targets.h"
#include "game/map_editor/input.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/script/plugins.h"
#include "game/map_editor/selection/off_zone.h"
#include "game/map_editor/selection/outlines.h"
#include "game/map_editor/selection/selection.h"

#include <algorithm>

// Members are initialized in the order of their declaration in the class, not of this list.
// m_Input has to be declared before m_Now, and m_Now before m_IsPressed and m_IsHeld, which read
// it. If the place key is held already and the left button goes down, the event counts as pressed
// and as held.
CEditRequest::CEditRequest(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event, SPlacingButtons before)
    : m_Editor(editor), m_Input(editor.GetInputs()), m_Grid(GetGrid(editor.Map)), m_Event(event),
      m_Modes(editor.GetModes()), m_Before(before), m_Now{ m_Input.IsPlaceKeyHeld, m_Input.IsLeftButtonDown },
      m_IsPressed((m_Now.PlaceKey && !before.PlaceKey) || (m_Now.LeftButton && !before.LeftButton)),
      m_IsHeld(m_Now.PlaceKey || m_Now.LeftButton), m_Cell(event.CursorTo.Coord)
{
}

void CEditRequest::PlaySound(EGameSound sound) const
{
    if (m_Editor.App && m_Editor.App->Sounds) m_Editor.App->Sounds->PlayInterfaceSound(sound);
}

void CEditRequest::Run()
{
    if (m_Event.TurnsByQuarter || m_Event.TurnsSlightly) UndoImpossibleTurn();
    if (m_Event.TakesNextPivot) TakeNextPivot();
    // The flag only stays set if the cursor could really change its level, because later steps
    // read it.
    m_Event.RaisesCursor = m_Event.RaisesCursor && RaiseCursor(m_Editor, m_Event);
    m_Event.LowersCursor = m_Event.LowersCursor && LowerCursor(m_Editor, m_Event);
    FindCursorTarget(m_Editor, m_Event);
    // Has to follow FindCursorTarget, whose result it shortens.
    LimitMoveToOneCell();
    if (IsPreviewOutdated()) m_Grid.ShowHiddenBlocks();
    // A drag ends when the user chooses another model, because the new model may not be drawn in the same way.
    if (m_Event.ChangesModel && m_Editor.IsDraggingBox && !IsSelecting()) CancelDrag();

    if (IsSelecting())
        SelectCells();
    else if (m_Modes.Place == EPlaceMode::Terraform)
        PlaceOrRemoveGround();
    else
        PlaceOrDrag();
    // While the delete key is held, each cell that the cursor enters is cleared, as if the key
    // were pressed there again. Ground is left out, and so is the time of a drag.
    const bool isOnTheWay =
        m_Input.IsDeleteKeyHeld && m_Modes.Place != EPlaceMode::Terraform && HasLeftCell() && !m_Editor.IsDraggingBox;
    if (m_Event.Deletes || isOnTheWay) Delete();

    // Comes after Delete, which may have cleared the picked block, so that the pick fits the map
    // as it is now.
    if (m_Event.ChangesEditMode && m_Modes.PicksUnderMouse()) UpdatePickedBlock();
    NotifyPlugins();
    // Stays last, because the steps above may still send the cursor back or turn it.
    MoveCursor();
}

// Moving and turning the cursor.

bool CEditRequest::CanTurn() const
{
    using enum EPlaceMode;
    // The modes that place a model can only turn once one is chosen, and ground only if it is a
    // transition. Modes that are not listed, such as OffZone, cannot turn.
    switch (m_Modes.Place) {
    case Block:
        return bool(m_Editor.CurrentBlockInfo);
    case Terraform:
        return m_Editor.CurrentTerrainBlockInfo &&
               m_Editor.CurrentTerrainBlockInfo->GetKind() == EBlockKind::Transition;
    case Item:
        return bool(m_Editor.CurrentObjectInfo);
    case Macroblock:
    case CopyPaste:
        return bool(m_Editor.CurrentMacroBlockInfo);
    case Test:
    case Clips:
    case Pylons:
    case PylonColumns:
    case CustomSelection:
        return true;
    default:
        return false;
    }
}

void CEditRequest::UndoImpossibleTurn()
{
    if (CanTurn()) return PlaySound(kSoundRotateBlock);
    // The flags are cleared together with the angles. Otherwise the preview would be renewed and
    // the plugins told of a change although nothing has turned.
    m_Event.TurnsByQuarter = m_Event.TurnsSlightly = false;
    m_Event.CursorTo.Yaw = m_Event.CursorFrom.Yaw;
    m_Event.CursorTo.Pitch = m_Event.CursorFrom.Pitch;
    m_Event.CursorTo.Roll = m_Event.CursorFrom.Roll;
}

void CEditRequest::TakeNextPivot()
{
    if (m_Modes.Place != EPlaceMode::Item || !m_Editor.CurrentObjectInfo) return;
    const size_t count = m_Editor.CurrentObjectInfo->PivotPositions.size();
    // Goes round: with 3 pivots, 0, 1 and 2 are followed by 0. A model without pivots always gets
    // 0, because no index is below a count of 0.
    m_Editor.CurrentPivot = m_Editor.CurrentPivot + 1 < count ? m_Editor.CurrentPivot + 1 : 0;
    m_Editor.IsPivotChosen = true;
}

// When the cursor is moved without the mouse, or changes its level, it goes at most one cell further: along z or, if z
// stays the same, along x.
void CEditRequest::LimitMoveToOneCell()
{
    if (!(m_Event.MovesCursor && !m_Event.CursorFollowsMouse) && !ChangesLevel()) return;
    const GmNat3& last = m_Editor.LastCursorCoord;
    // Must not be called with equal values, for which it would return `from - 1`. Both uses test
    // for a difference first. From 5 towards 9 it gives 6.
    const auto approach = [](u32 from, u32 to) { return to > from ? from + 1 : from - 1; };
    if (m_Cell.z != last.z)
        m_Cell.z = approach(last.z, m_Cell.z);
    else if (m_Cell.x != last.x)
        m_Cell.x = approach(last.x, m_Cell.x);
}

bool CEditRequest::IsPreviewOutdated() const
{
    return m_Event.ChangesModel || m_Event.TurnsByQuarter || m_Event.TurnsSlightly || m_Event.Places ||
           m_Event.Deletes || m_Event.ChangesPick || m_Event.ChangesEditMode || m_Event.ChangesPlaceMode ||
           HasLeftCell();
}

void CEditRequest::UpdatePickedBlock()
{
    CGameCtnBlock* const block = m_Modes.Place == EPlaceMode::Terraform ? m_Grid.GetTerrainBlockAt(m_Cell.x, m_Cell.z)
                                                                        : m_Grid.GetBlockAt(m_Cell);
    const bool isMeant = block && IsPickable(*block, m_Modes.Place, *m_Editor.Challenge->Collection);
    m_Editor.PickedBlock = isMeant ? block : nullptr;
    // A block can cover several cells, so the cursor goes to the one that the block is stored
    // under.
    if (isMeant) m_Cell = block->Coord;
}

void CEditRequest::NotifyPlugins() const
{
    using enum CGameCtnEditorPluginScriptEvent::EType;
    const bool wasHeld = m_Before.PlaceKey || m_Before.LeftButton;
    // Pressing the second button while the first is held adds another begin, but the end only
    // comes when both are up. So there can be more begins than ends.
    if (m_IsPressed) m_Editor.PluginManager->AddEvent(CursorSelectionBegin);
    if (wasHeld && !m_IsHeld) m_Editor.PluginManager->AddEvent(CursorSelectionEnd);
    if (HasLeftCell() || m_Event.TurnsByQuarter || m_Event.TurnsSlightly || m_Event.ChangesModel)
        m_Editor.PluginManager->AddEvent(CursorChange);
}

void CEditRequest::MoveCursor()
{
    // Both are worked out before the lines below overwrite the editor's cursor and its last cell.
    const bool hasMoved = HasLeftCell(), hasChanged = m_Event.CursorFrom != m_Event.CursorTo;
    m_Editor.GetCursor()->Place = m_Event.CursorTo;
    m_Editor.LastCursorCoord = m_Cell;
    FollowCursor(m_Editor, m_Event);
    // During a drag, the box is only drawn again if the cursor has changed. Without a drag this
    // runs at every event, so a box whose drag has just ended is brought up to date.
    if (hasChanged || !m_Editor.IsDraggingBox) ShowDraggedBox(m_Editor);

    const bool showsItem =
        m_Modes.Place == EPlaceMode::Test || (m_Modes.Place == EPlaceMode::Item && m_Modes.Edit == EEditMode::Place);
    const bool isItemNew = hasChanged || m_Event.MovesCursor || m_Event.TakesNextPivot || m_Event.ChangesModel;
    const bool isItemMoved = hasMoved || m_Event.MovesCursor; // false if the user only turns or changes the item
    // Turning or changing the item keeps it where it is. Only a move looks for a new position and
    // lets the item turn like its neighbour.
    if (showsItem && isItemNew)
        UpdateItemCursor(m_Editor, { .KeepsPosition = !isItemMoved, .TurnsLikeNeighbour = isItemMoved });
    // An edit has played its own sound already.
    if (hasMoved && !m_HasEdited) PlaySound(kSoundMoveBlock);
}

// Selecting cells.

bool CEditRequest::IsSelecting() const
{
    using enum EPlaceMode;
    return (m_Modes.Place == CopyPaste && m_Modes.IsSelecting()) ||
           ((m_Modes.Place == CustomSelection || m_Modes.Place == OffZone) && m_Modes.Edit == EEditMode::Place);
}

// A custom selection changes one cell per press: a cell that is in the list is taken out, another
// one is added. The other modes draw a box, which takes effect when the button or key is released.
void CEditRequest::SelectCells()
{
    if (m_IsPressed) {
        if (m_Modes.Place != EPlaceMode::CustomSelection) return BeginDrag();
        auto& cells = m_Editor.CustomSelectionCoords;
        if (const auto cell = std::ranges::find(cells, m_Cell); cell != cells.end())
            cells.erase(cell);
        else
            cells.push_back(m_Cell);
        return ShowCustomSelection(m_Editor);
    }
    if (!m_Editor.IsDraggingBox) return;
    if (m_IsHeld) {
        m_Editor.DragTo = { m_Cell, m_Event.CursorTo.Subdiv };
        return;
    }
    // Copied first, because ClearDrag sets the start to the end and the box would shrink to one
    // cell.
    const SGameCtnSubCell from = m_Editor.DragFrom, to = m_Editor.DragTo;
    ClearDrag();
    if (m_Modes.Place == EPlaceMode::OffZone)
        ToggleOffZoneInDraggedBox(m_Editor, from, to);
    else
        SelectOrDeselectBoxByEditMode(m_Editor, from.Cell, to.Cell);
}
