#pragma once

#include "game/map_editor/editor_common.h"

// Roads along a line: straight from the first cell, each piece joined to the one before. What is placed is the model
// that the editor has chosen.
bool CanPlaceRoadBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end);
bool PlaceRoadBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end);
