#pragma once

#include "game/map/cells.h"
#include "game/map_editor/modes.h"

class CGameCtnAnchoredObject;
class CGameCtnBlock;
class CGameCtnBlockUnit;
class CGameCtnCollection;
class CGameCtnEditorCommon;
struct SGameEditViewContext;

// Where the mouse points. This follows from the camera alone.
SGameEditViewContext GetEditedView(const CGameCtnEditorCommon& editor); // only while there is a camera
constexpr GmNat3 kBesideMap{ 0, 0xFFFFFFFF, 0 };
// On that level: beyond the border of the map its last cell, and kBesideMap further away.
SGameCtnSubCell GetCellUnderMouse(const CGameCtnEditorCommon& editor, u32 level);

// What is there. The last picture tells it: without a renderer there is nothing.
std::optional<GmVec3> GetPointUnderMouse(const CGameCtnEditorCommon& editor);
GmVec3 GetNormalUnderMouse(const CGameCtnEditorCommon& editor);                // 0 where it is not known
CGameCtnBlockUnit* GetBlockUnitUnderMouse(const CGameCtnEditorCommon& editor); // a pillar stands for what it holds up
CGameCtnAnchoredObject* GetItemUnderMouse(const CGameCtnEditorCommon& editor);
CGameCtnBlock* GetPickableBlockUnderMouse(const CGameCtnEditorCommon& editor);
bool IsPickable(const CGameCtnBlock& block, EPlaceMode mode, const CGameCtnCollection& collection); // of use there
