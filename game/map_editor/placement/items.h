#pragma once

#include "game/map/blocks/anchored_object.h"

#include <unordered_set>

class CGameCtnChallenge;
class CGameCtnEditorCommon;
class CMapGrid;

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

// That it belongs to: its block's, or where it stands. None outside the map.
std::optional<GmNat3> GetItemCell(const CMapGrid& grid, const CGameCtnAnchoredObject& item);

// With an item goes, when cleaning up, whatever was linked to it and has no block left that holds some of it.
bool RemoveAnchoredObject(CGameCtnEditorCommon& editor, const CGameCtnAnchoredObject* item, bool cleansUp);
u32 RemoveItemsInCells(CGameCtnEditorCommon& editor, const std::unordered_set<u64>& cells); // how many; cleans up
u32 RemoveAllItems(CGameCtnEditorCommon& editor);
// The ways of walking bodies are named after the places of their spots in this list: of items, each with the number of
// the spot.
using CSpots = std::vector<std::pair<const CGameCtnAnchoredObject*, u32>>;
CSpots ListSpots(const CGameCtnChallenge& map);
// While this lives, items may come and go: their ways go with them, and all others keep theirs.
class CKeptWays {
public:
    explicit CKeptWays(CGameCtnChallenge& map);
    ~CKeptWays();
    CKeptWays(const CKeptWays&) = delete;

private:
    CGameCtnChallenge& m_Map;
    const CSpots m_Former;
};
// They stay where they are seen though other blocks stand in their cells now.
void KeepItemsInPlace(const CGameCtnEditorCommon& editor);
