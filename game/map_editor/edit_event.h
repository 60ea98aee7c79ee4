#pragma once

#include "game/map/cells.h"

// Where the cursor of the map editor is, and how it turns what it carries.
struct SMapCursorPlace {
    GmNat3 Coord{ 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF }, Subdiv;
    SGameCtnAngleSteps Yaw;
    float Pitch = 0, Roll = 0;

    bool operator==(const SMapCursorPlace&) const = default;
};

// What an event asks of the cursor. CEditRequest carries it out.
struct SGameCtnEditEvent {
    bool CursorFollowsMouse = false;
    bool MovesCursor = false;
    bool RaisesCursor = false, LowersCursor = false;
    bool TurnsByQuarter = false, TurnsSlightly = false;
    bool Places = false, Deletes = false;
    bool ChangesModel = false, ChangesPick = false;
    bool ChangesEditMode = false, ChangesPlaceMode = false;
    bool TakesNextPivot = false;
    SMapCursorPlace CursorFrom, CursorTo;
};
