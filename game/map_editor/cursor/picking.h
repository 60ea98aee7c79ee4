#pragma once

#include "game/map/cells.h"
#include "game/map_editor/modes.h"

class CGameCtnAnchoredObject;
class CGameCtnBlock;
class CGameCtnBlockUnit;
class CGameCtnCollection;
class CGameCtnEditorCommon;
struct SGameEditViewContext;

// Where the mouse points, as computed from the camera. This also works without a renderer.
SGameEditViewContext GetMouseView(const CGameCtnEditorCommon& editor); // the result has no camera if the game has none
constexpr GmNat3 kBesideMap{ 0, 0xFFFFFFFF, 0 };
// Returns the cell under the mouse on `level`, or on level 1 if `level` is 0. If the mouse points beyond the border of
// the map, returns the last cell before the border. Returns kBesideMap if the mouse points further away than the map is
// wide, or away from this level.
SGameCtnSubCell GetCellUnderMouse(const CGameCtnEditorCommon& editor, u32 level);

// What the mouse points at. The functions look it up in the last picture, so they find nothing without a renderer.
std::optional<GmVec3> GetPointUnderMouse(const CGameCtnEditorCommon& editor);
GmVec3 GetNormalUnderMouse(const CGameCtnEditorCommon& editor); // returns 0 if the normal is not known
// Returns the unit under the mouse, which is a cell of a block. Instead of a pillar it returns the unit that the pillar
// holds up, except in EPlaceMode::Item.
CGameCtnBlockUnit* GetBlockUnitUnderMouse(const CGameCtnEditorCommon& editor);
CGameCtnAnchoredObject* GetItemUnderMouse(const CGameCtnEditorCommon& editor);
CGameCtnBlock* GetPickableBlockUnderMouse(const CGameCtnEditorCommon& editor);
bool IsPickable(const CGameCtnBlock& block, EPlaceMode mode, const CGameCtnCollection& collection);
