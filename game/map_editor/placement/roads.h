#pragma once

#include "game/map_editor/placement/edited_map.h"

// Roads along a line: straight from the first cell, each piece joined to the one before. `dir` is the direction of a
// piece that joins no other.
bool CanPlaceRoadBlocks(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end, u32 dir);
bool PlaceRoadBlocks(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end, u32 dir);
// Places a block in the next cell of a line that the user draws. A road is joined to the one in the previous cell, if
// that is on the same level.
bool PlaceNextBlockOfLine(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& previous, const GmNat3& cell,
                          u32 dir);
