#pragma once

#include "game/map_editor/editor_common.h"

// Where an event leads the cursor, and how the camera follows it. CEditRequest moves the cursor there.

// Finds the place to which an event leads the cursor. Returns false if that place is outside the map. The cursor then
// stays where it is, but still does what else the event asks for, such as turning.
bool FindCursorTarget(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
// RaiseCursor and LowerCursor change the editor's CursorLevel by one, or return false if CursorLevel has to stay as it
// is. The camera and the grid follow CursorLevel. The cursor itself may stay in its cell, for example because it
// carries a block that cannot float.
bool RaiseCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
bool LowerCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
bool CanCursorStepTo(const CGameCtnEditorCommon& editor, const GmNat3& from, const GmNat3& cell, u32 dir);
// Returns whether the cursor can be in `cell`: whether what it carries would lie within the map or, for a test drive,
// whether the car can start there. Always returns false in EPlaceMode::Item, where keys do not move the cursor.
bool CanCursorBeAt(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir);
bool HasTestSpawn(const CGameCtnBlock& block); // true for starts and checkpoints: test drives begin at their spawn
// Returns the level on which a block of `model` would stand at `cell`. If `model` is null, returns the level for the
// cursor itself.
u32 GetBlockGroundHeight(CGameCtnEditorCommon& editor, CGameCtnBlockInfo* model, const GmNat3& cell, u32 dir);

// If keys have moved the cursor, moves the camera so that the cursor stays on the screen. Otherwise, the camera only
// follows the height of CursorLevel.
void FollowCursor(CGameCtnEditorCommon& editor, const SGameCtnEditEvent& event);
// Moves the camera to the height of CursorLevel and, if the cursor is near the edge of the screen, towards the cursor.
// Returns true if the cursor reached beyond an edge of the screen, unless it reached beyond the opposite edge, too.
bool KeepCursorOnScreen(CGameCtnEditorCommon& editor);
// Returns how far the camera's target moves towards a cursor at the edge of the screen: one `step` for each edge that
// the cursor reaches. `cursorRect` is the part of the screen that the cursor takes up, from -1 to 1. The x of
// `cursorRect` grows to the left.
GmVec2 GetCameraWayToEdge(const GmRect& cursorRect, float cameraAngle, float step);
