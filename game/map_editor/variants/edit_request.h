#pragma once

#include "core/text/text.h"
#include "game/map_editor/edit_event.h"
#include "game/map_editor/modes.h"
#include "game/sound_table.h"

class CGameCtnBlockInfo;
class CGameCtnEditorCommon;
class CMapEditorInput;
class CMapGrid;

// Whether the inputs that place something are held down.
struct SPlacingButtons {
    bool PlaceKey = false, LeftButton = false; // the placing key, and the left mouse button
};

// Does what an event asks for: moves the cursor, and places and removes blocks, ground and items. Drawing begins with a
// press, follows the cursor and ends when the input is let go.
class CEditRequest {
public:
    CEditRequest(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event, SPlacingButtons before);
    void Run();

private:
    void PlaySound(EGameSound sound) const;

    // What the user does with the cursor.
    bool CanTurn() const;
    void UndoImpossibleTurn();
    void TakeNextPivot();
    void LimitMoveToOneCell();
    bool IsPreviewOutdated() const;
    bool HasLeftCell() const { return m_Event.CursorTo.Coord != m_Event.CursorFrom.Coord; }
    bool ChangesLevel() const { return m_Event.RaisesCursor || m_Event.LowersCursor; }
    void UpdatePickedBlock();
    void NotifyPlugins() const;
    void MoveCursor();

    // Modes.
    bool IsSelecting() const;
    void SelectCells();
    void PlaceOrRemoveGround();
    void PlaceOrDrag();

    // Placing.
    void CommitChange(EGameSound sound); // commits a change of the map, and plays `sound`
    void Refuse(const CFastStringInt& reason = {}, bool isHeard = false);
    void Place();
    void PlaceBlock(CGameCtnBlockInfo& model);
    void PlaceBlockByClick();
    bool GiveBlockNextLook(const CGameCtnBlockInfo& model);
    void PlaceItem();
    void PlaceMacroblock();
    void ContinueLineOfBlocks();

    // Drawing, from DragFrom to DragTo of the editor.
    void BeginDrag();
    void ClearDrag();
    void CancelDrag();
    void ReturnToLastReachedCell(); // puts the cursor back to the last cell that the drag could reach
    void MoveEndOfBlockDrag();
    void PlaceDraggedBlocks();
    void DrawBlockRectWithPlaceKey();
    bool CanPlaceOrRemoveGround(const GmNat3& end) const;
    void MoveEndOfGroundDrag();
    void ApplyGroundDrag();

    // Removing.
    void Delete();
    bool DeletePickedItem();
    bool DeleteGround();
    bool DeleteBlock();
    bool DeleteAllBlocksInCell();

    CGameCtnEditorCommon& m_Editor;
    CMapEditorInput& m_Input;
    CMapGrid& m_Grid;
    SGameCtnEditEvent& m_Event;
    const SMapEditorModes m_Modes;
    const SPlacingButtons m_Before, m_Now;
    const bool m_IsPressed, m_IsHeld; // whether PlaceKey or LeftButton was just pressed, and whether one is held
    GmNat3& m_Cell;                   // the cell to which the cursor goes
    bool m_HasEdited = false;
};
