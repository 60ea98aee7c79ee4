#pragma once

#include "game/map_editor/editor_common.h"

// These functions find out where an event leads the cursor. Each kind of editor calls them before it moves the cursor.

// Finds the place to which an event leads the cursor. Returns false if that is outside the map: then the cursor stays,
// but the event keeps its other requests.
bool FindCursorTarget(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
// returns false if the cursor stays on its level
bool RaiseCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
bool LowerCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
bool CanStepTo(const CGameCtnEditorCommon& editor, const GmNat3& from, const GmNat3& cell, u32 dir);
// Returns whether what the cursor carries may stand in the cell.
bool CanStandAt(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir);
bool HasTestStart(const CGameCtnBlock& block); // true: a test drive can begin on `block`
// Returns the level on which a block would stand there, or the cursor if `model` is null.
u32 GetBlockGroundHeight(CGameCtnEditorCommon& editor, CGameCtnBlockInfo* model, const GmNat3& cell, u32 dir);

// The camera follows the cursor.
void FollowCursor(CGameCtnEditorCommon& editor, const SGameCtnEditEvent& event);
// Moves the camera if the cursor is near the edge of the screen. Returns true if one side of the cursor was off the
// screen, but not the opposite one.
bool KeepCursorOnScreen(CGameCtnEditorCommon& editor);
// Returns how far the camera's target goes towards something at the edge of the screen: one `step` for each side that
// it reaches. `seen` is the part of the screen that it takes up, whose x grows to the left.
GmVec2 GetWayOntoScreen(const GmRect& seen, float cameraAngle, float step);
