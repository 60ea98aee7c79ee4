#pragma once

#include "game/map_editor/editor_common.h"

// Roads along a line: straight from the first cell, each piece joined to the one before. What is placed is the model
// that the editor has chosen.
bool CanPlaceRoadBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end);
bool PlaceRoadBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end);
bool ConnectRoads(CGameCtnEditorCommon& editor, const GmNat3& cell, u32 side);
// What is drawn step by step goes on to another cell: a road is joined to the one before.
bool PaintBlock(CGameCtnEditorCommon& editor, const GmNat3& previous, const GmNat3& cell);
