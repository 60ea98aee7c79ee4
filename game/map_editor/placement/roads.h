#pragma once

#include "game/map_editor/editor_common.h"

// Roads along a line: straight from the first cell, each piece joined to the one before. `currentModel` must be the
// editor's CurrentBlockInfo.
bool CanPlaceRoadBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end);
bool PlaceRoadBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& currentModel, const GmNat3& start,
                     const GmNat3& end);
// Places the current block in the next cell of a line that the user draws. A road is joined to the one in the previous
// cell, if that is on the same level.
bool PlaceNextBlockOfLine(CGameCtnEditorCommon& editor, const GmNat3& previous, const GmNat3& cell);
