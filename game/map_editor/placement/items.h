#pragma once

#include "game/map/blocks/anchored_object.h"

#include <unordered_set>

class CGameCtnEditorCommon;

struct SItemPlacement {
    GmNat3 Coord = CGameCtnAnchoredObject::kNoCell; // of the block that it hangs on; else it stands free
    GmVec3 Position;                                // in the world, whatever it hangs on
    float Yaw = 0, Pitch = 0, Roll = 0;
    u32 PivotIndex = 0;
};

// Null when it cannot stand there. Snapping links it to those whose boxes touch its own.
CGameCtnAnchoredObject* PlaceAnchoredObject(CGameCtnEditorCommon& editor, CGameCtnObjectInfo& model,
                                            const SItemPlacement& place, CGameCtnAnchoredObject* linked = nullptr,
                                            bool snaps = false);

// Cleaning up also removes what is left without a block that holds it, through whatever links.
bool RemoveAnchoredObject(CGameCtnEditorCommon& editor, CGameCtnAnchoredObject* item, bool cleansUp);
u32 RemoveItemsInCells(CGameCtnEditorCommon& editor, const std::unordered_set<u64>& cells, bool cleansUp); // how many
u32 RemoveAllItems(CGameCtnEditorCommon& editor);
void RemoveUnlinkedAnchoredObjects(CGameCtnEditorCommon& editor);
