#pragma once

#include "game/map/blocks/anchored_object.h"

#include <unordered_set>

class CGameCtnChallenge;
class CEditedMap;
class CMapGrid;

struct SItemPlacement {
    GmNat3 BlockCoord = CGameCtnAnchoredObject::kNoCell; // the cell of the block that holds the item, or kNoCell
    CMwId AnchorTreeId = {};                             // the block's anchor, for FindItemAnchor
    GmVec3 Position; // in the coordinates of the world, even if a block holds the item
    float Yaw = 0, Pitch = 0, Roll = 0;
    u32 PivotIndex = 0;
};

// Returns the place on the block in `cell` where the block can hold an item of `model`, or null if there is none.
// Models with IsFreelyAnchorable can stand anywhere on a block. All others need an anchor: `treeId` or, if that is
// unassigned, the first one that the block has.
CMwNodRef<CGameCtnAnchorPoint> FindItemAnchor(const CMapGrid& grid, const CGameCtnObjectInfo& model, const GmNat3& cell,
                                              CMwId treeId = {});

// Places an item. Returns null if it cannot stand there. An item that needs an anchor stands exactly on it. If the
// block lacks this anchor, because it has another look than the one that was copied, the item stands at the given
// position. With `linksToNeighbours`, the item is linked to those whose boxes touch and fit its own.
CGameCtnAnchoredObject* PlaceAnchoredObject(CEditedMap& map, CGameCtnObjectInfo& model, const SItemPlacement& place,
                                            CGameCtnAnchoredObject* linked = nullptr, bool linksToNeighbours = false);

// Returns the cell of the block that holds the item. For an item without a block, returns the cell in which the item
// stands, or none outside the map.
std::optional<GmNat3> GetItemCell(const CMapGrid& grid, const CGameCtnAnchoredObject& item);

// Removes an item. With `removesLinkedItems`, the items that were linked to it go, too, with all that are linked to
// them. But a group of linked items stays as a whole if a block holds one of them.
bool RemoveAnchoredObject(CEditedMap& map, const CGameCtnAnchoredObject* item, bool removesLinkedItems);
// Removes the items that hang on blocks in the cells, and the items that are linked to them, as RemoveAnchoredObject
// does with `removesLinkedItems`. Returns how many items hung on these blocks.
u32 RemoveItemsOnBlocksInCells(CEditedMap& map, const std::unordered_set<u64>& cells);
u32 RemoveAllItems(CEditedMap& map);
// Lists all spots between which bodies walk. Each spot is named by its item, and by its number in this item. The ways
// refer to a spot by its place in the list.
using CBodySpots = std::vector<std::pair<const CGameCtnAnchoredObject*, u32>>;
CBodySpots ListBodySpots(const CGameCtnChallenge& map);
// A CBodyPathKeeper must exist while items are removed, because the ways of walking bodies know their spots by places
// in CBodySpots. The destructor corrects these places, and removes the ways to spots that are gone.
class CBodyPathKeeper {
public:
    explicit CBodyPathKeeper(CGameCtnChallenge& map);
    ~CBodyPathKeeper();
    CBodyPathKeeper(const CBodyPathKeeper&) = delete;

private:
    CGameCtnChallenge& m_Map;
    const CBodySpots m_Former;
};
// Ties the items that hang on blocks to the blocks that stand in the same cells now, because blocks may have been
// replaced. Items do not move, except for those that need an anchor: they go with it if the new block has it, too, and
// shares its cell with no other block.
void ReattachItemsToBlocks(const CEditedMap& map);
