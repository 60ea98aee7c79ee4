#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

class CGameCtnZizuzUzeveda;
struct SEditorHelperDrawContext;

// What the user of the editor of cut scenes does on the map itself: marking the cells in which a clip starts, or
// choosing the place where a ghost starts to drive.
class CMapModes {
public:
    explicit CMapModes(CGameCtnZizuzUzeveda& editor) : m_Editor(editor) {}
    ~CMapModes();

    void EnterTriggers();
    void EnterGhostRecording();
    void Leave();
    void Update(); // called in each frame

    // Commands of the editor.
    void BeginBox(); // the box ends when the mouse button is released
    void SetOrTurnReference();
    void StartGhostRecording();
    void ChangeLevel(s32 by);
    void TurnStart();
    void TakePickedLevel();

    const GmNat3& GetCell() const { return m_Cell; }
    // Sets `location` to the start that the user has chosen, and returns true, but only once after each
    // StartGhostRecording. Otherwise returns false.
    bool TakeStart(GmIso4* location);

private:
    const CGameCtnChallenge& GetMap() const;
    CMwNodRef<CGameOutlineBox> NewBox() const;
    void UpdateCell();
    void EndBox();
    void ShowCursor();
    void ShowCells();
    void ShowReference();
    void UpdateStart();

    CGameCtnZizuzUzeveda& m_Editor;
    GmNat3 m_Cell{ 0, 1, 0 }, m_DragStart; // m_Cell: the cell under the pointer; m_DragStart: the first cell of the box
    bool m_IsDragging = false;
    u32 m_Level = 1; // the level of the map on which the pointer moves
    // TriggerOutlineBox shows the cells in which the clip starts
    CMwNodRef<CGameOutlineBox> m_Cursor, TriggerOutlineBox;
    CMwNodRef<CSceneMobil> TriggerZoneMobil; // the arrow that shows the trigger's reference cell and direction
    CMwNodRef<CGameCtnVehicleSpawnCursor> m_Start;
    u32 m_StartDir = 0;
    bool m_IsStartChosen = false;
};
