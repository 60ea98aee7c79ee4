#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"

class CGameCtnZizuzUzeveda;
struct SEditorHelperDrawContext;

// What the user of the editor of cut scenes does on the map itself: he marks the cells in which a clip starts, or says
// where a ghost is to be driven from.
class CMapModes {
public:
    explicit CMapModes(CGameCtnZizuzUzeveda& editor) : m_Editor(editor) {}
    ~CMapModes();

    void EnterTriggers();
    void EnterRecording();
    void Leave();
    void Update(); // each frame

    // Its commands.
    void BeginBox() { m_DragStart = m_Cell, m_IsDragging = true; } // it ends with the button
    void UpdateReference();
    void StartRecording();
    void ChangeLevel(s32 by);
    void TurnStart();
    void TakePickedLevel();

    const GmNat3& GetCell() const { return m_Cell; }
    bool TakeStart(GmIso4* location); // true once, after StartRecording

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
    GmNat3 m_Cell{ 0, 1, 0 }, m_DragStart; // under the pointer; of the box
    bool m_IsDragging = false;
    u32 m_Level = 1;                                        // on which the pointer moves
    CMwNodRef<CGameOutlineBox> m_Cursor, TriggerOutlineBox; // the cells that the clip has
    CMwNodRef<CSceneMobil> TriggerZoneMobil;                // the cell that it is seen from
    CMwNodRef<CGameCtnVehicleSpawnCursor> m_Start;
    u32 m_StartDir = 0;
    bool m_IsStartChosen = false;
};
