#pragma once

#include "game/map_editor/editor_common.h"

// Where an event leads the cursor. Kinds of editors ask this before they move it.

// Keeps the request as it is, but not as a move, when the place is outside the map.
bool FindCursorTarget(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
bool RaiseCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event); // false: it stays on its level
bool LowerCursor(CGameCtnEditorCommon& editor, SGameCtnEditEvent& event);
bool CanStepTo(const CGameCtnEditorCommon& editor, const GmNat3& from, const GmNat3& cell, u32 dir);
bool CanStandAt(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 dir); // what the cursor carries
bool HasTestStart(const CGameCtnBlock& block);                                    // a test drive can begin on it
// On which level a block stands there, or the cursor without one.
u32 GetBlockGroundHeight(CGameCtnEditorCommon& editor, CGameCtnBlockInfo* model, const GmNat3& cell, u32 dir);

// The camera goes along.
void FollowCursor(CGameCtnEditorCommon& editor, const SGameCtnEditEvent& event);
bool KeepCursorOnScreen(CGameCtnEditorCommon& editor); // whether a side of it is off the screen
// How far the camera's target goes for something that takes up so much of the screen, whose x grows to the left.
GmVec2 GetWayOntoScreen(const GmRect& seen, float cameraAngle, float step);
