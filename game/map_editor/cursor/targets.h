#pragma once

#include "game/map_editor/editor_common.h"

// Where an event leads the cursor, and how the camera follows it. CEditRequest moves the cursor there.

// Finds the place to which an event leads the cursor. Returns false if that is outside the map: then the cursor stays,
// but the event keeps its other requests.
bool FindCursorTarget(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
// Return false if the editor's CursorLevel stays as it is. In some modes, and for some blocks, only that level changes,
// and not the cursor's own cell.
bool RaiseCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
bool LowerCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
bool CanCursorStepTo(const CGameCtnEditorCommon& editor, const GmNat3& from, const GmNat3& cell, u32 dir);
// Returns whether what the cursor carries would lie within the map or, for a test drive, whether the car can start
// there. Always returns false for items.
bool CanCursorBeAt(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir);
bool HasTestSpawn(const CGameCtnBlock& block); // true for starts and checkpoints: test drives there begin at the spawn
// Returns the level on which a block of `model` would stand at `cell`. If `model` is null, returns the level for the
// cursor itself.
u32 GetBlockGroundHeight(CGameCtnEditorCommon& editor, CGameCtnBlockInfo* model, const GmNat3& cell, u32 dir);

// Moves the camera so that the cursor stays on the screen, if keys have moved it. Otherwise, the camera only follows
// the height of CursorLevel.
void FollowCursor(CGameCtnEditorCommon& editor, const SGameCtnEditEvent& event);
// Moves the camera to the height of CursorLevel and, if the cursor is near the edge of the screen, towards the cursor.
// Returns true if the cursor was beyond one edge of the screen, but not the opposite.
bool KeepCursorOnScreen(CGameCtnEditorCommon& editor);
// Returns how far the camera's target goes towards something at the edge of the screen: one `step` for each side that
// it reaches. `cursorRect` is the part of the screen that it takes up, from -1 to 1, whose x grows to the left.
GmVec2 GetCameraWayToEdge(const GmRect& cursorRect, float cameraAngle, float step);
