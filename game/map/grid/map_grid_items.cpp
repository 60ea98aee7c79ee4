// Items on a map. Blocks offer anchors for them: named nodes of their models.
#include "game/current_game.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/object_info.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"

#include <algorithm>

using SAnchor = CGameCtnAnchoredObject::SAnchor;

// Returns the first node with the wanted anchor. An unassigned name stands for any name, kAnyIndex for any index.
static CPlugTree* FindAnchorNode(CPlugTree* tree, const SAnchor& wanted)
{
    if (!tree) return nullptr;
    const std::vector<CPlugTree*> nodes = tree->GetHierarchy();
    // Takes the first match in the order of GetHierarchy. Nodes whose id does not parse as an
    // anchor are passed over. An index matches if either side is kAnyIndex, so a request for index
    // 2 also finds a node that states kAnyIndex.
    const auto found = std::ranges::find_if(nodes, [&](CPlugTree* node) {
        const auto anchor = CGameCtnAnchoredObject::ParseAnchorTreeId(node->GetId());
        return anchor && (!wanted.Name.IsAssigned() || anchor->Name == wanted.Name) &&
               (wanted.Index == SAnchor::kAnyIndex || anchor->Index == SAnchor::kAnyIndex ||
                anchor->Index == wanted.Index);
    });
    return found == nodes.end() ? nullptr : *found;
}

static CMwNodRef<CGameCtnAnchorPoint> MakeAnchorPoint(CGameCtnBlock& block, CMwId treeId, const GmIso4& location)
{
    const CMwNodRef<CGameCtnAnchorPoint> anchor = new CGameCtnAnchorPoint;
    anchor->TreeId = treeId;
    anchor->Block = &block;
    anchor->LocationInBlock = location;
    return anchor;
}

// Searches the model that the block's entry names, not block.Mobil, so it also works for a block
// that has no mobil of its own yet. Null if the entry or its model is missing, or if `treeId` does
// not parse.
static const CPlugTree* FindAnchorNode(const CGameCtnBlock& block, CMwId treeId)
{
    const CGameCtnBlockInfoMobil* const look = block.GetMobilEntry();
    const auto wanted = CGameCtnAnchoredObject::ParseAnchorTreeId(treeId);
    return look && look->Mobil && wanted ? FindAnchorNode(look->Mobil->GetTree(), *wanted) : nullptr;
}

bool CMapGrid::HasAnchor(const CGameCtnBlock& block, CMwId treeId) { return FindAnchorNode(block, treeId); }

CMwNodRef<CGameCtnAnchorPoint> CMapGrid::CreateAnchorPoint(CGameCtnBlock& block, CMwId treeId) const
{
    const CPlugTree* const node = FindAnchorNode(block, treeId);
    // The fallback when the node is not found: the centre of the cell's square at height 0. A
    // SquareSize of 32 gives (16, 0, 16). The result is therefore never null, which
    // PlaceLoadedItem relies on.
    const GmVec3 middle{ m_CellGeometry.SquareSize / 2, 0, m_CellGeometry.SquareSize / 2 };
    return MakeAnchorPoint(block, treeId, node ? node->GetLocationToAncestor() : GmIso4{ {}, middle });
}

// Unlike CreateAnchorPoint, this has no fallback and returns null without a mobil or a match. It
// stores the id of the node found, so a wanted name or index that stands for any becomes a
// definite one.
CMwNodRef<CGameCtnAnchorPoint> CMapGrid::CreateAnchorPointFromVisual(CGameCtnBlock& block, const SAnchor& wanted)
{
    CPlugTree* const node = block.Mobil ? FindAnchorNode(block.Mobil->GetTree(), wanted) : nullptr;
    return node ? MakeAnchorPoint(block, node->GetId(), node->GetLocationToAncestor()) : nullptr;
}

std::vector<CMwNodRef<CGameCtnAnchorPoint>> CMapGrid::CollectAnchorPoints(const SAnchor& wanted) const
{
    std::vector<CMwNodRef<CGameCtnAnchorPoint>> anchors;
    // Gives at most one anchor per block, even if several nodes of its mobil match.
    for (const auto& block : m_Map.Blocks)
        if (const auto anchor = CreateAnchorPointFromVisual(*block, wanted)) anchors.push_back(anchor);
    return anchors;
}

// Places the item at `anchor` of the block. Turns `anchor` as the block is turned, because `anchor` is along the axes
// of the block, but LocationInBlock is along the axes of the map.
void CMapGrid::PlaceOnAnchor(CGameCtnAnchoredObject& item, const CGameCtnBlock& block, const GmIso4& anchor) const
{
    item.BlockLocation = block.GetLocation(m_CellGeometry);
    GmIso4 turned = item.BlockLocation;
    // Keeps the rotation alone. The block's position is already in BlockLocation and would
    // otherwise count a second time in LocationInBlock.
    turned.Transl = {};
    item.LocationInBlock.SetMult(anchor, turned);
}

CGameCtnAnchoredObject* CMapGrid::CreateItem(CGameCtnObjectInfo& model, const SItemPlace& place)
{
    const CGameCtnAnchorPoint* const anchor = place.Anchor;
    const CGameCtnBlock* const block = anchor ? anchor->Block.Get() : nullptr;
    // A block without an assigned id takes only items that are freely anchorable. This is the one
    // case that returns null, and the map is still unchanged then.
    if (block && !block->Identifier.Id.IsAssigned() && !model.Flags.IsFreelyAnchorable) return nullptr;
    const CMwNodRef<CGameCtnAnchoredObject> item = new CGameCtnAnchoredObject;
    item->Identifier = model.Ident;
    item->ObjectInfo = &model;
    item->BlockUnitCoord = place.Coord;
    item->RelativeOrAbsolutePosition = place.RelativeOrAbsolutePosition;
    item->Yaw = place.Yaw;
    item->Pitch = place.Pitch;
    item->Roll = place.Roll;
    item->PivotIndex = place.PivotIndex;
    if (anchor) item->AnchorTreeId = anchor->TreeId;
    // Without a block or a cell, the item keeps its initial locations, and the position from
    // `place` is all that it gets.
    if (block && place.Coord != CGameCtnAnchoredObject::kNoCell) PlaceOnAnchor(*item, *block, anchor->LocationInBlock);
    item->IsLocationInitialised = true;
    // The map's list holds a reference, which keeps the returned plain pointer valid while the
    // item stays in the list.
    m_Map.AnchoredObjects.push_back(item);
    return item.Get();
}

void CMapGrid::PlaceLoadedItem(CGameCtnAnchoredObject& item) const
{
    constexpr GmNat3 kNoCell = CGameCtnAnchoredObject::kNoCell;
    item.ObjectInfo = CurrentGame().Catalog->FindObjectInfo(item.Identifier);
    if (item.BlockUnitCoord == kNoCell)
        item.BlockLocation = item.LocationInBlock = {};
    else {
        const GmNat3& cell = item.BlockUnitCoord;
        CGameCtnBlock* block = GetBlockAt(cell);
        // Where no block fills the cell, the item stands on the terrain block of the column. If
        // that is missing too, the item stays marked as not initialised.
        if (!block) block = GetTerrainBlockAt(cell.x, cell.z);
        if (!block) return;
        PlaceOnAnchor(item, *block, CreateAnchorPoint(*block, item.AnchorTreeId)->LocationInBlock);
    }
    item.IsLocationInitialised = true;
    if (!item.LinkMark) return;
    // Turns an item with a LinkMark into one without a cell. The position has to be read before
    // the next two lines clear the locations and the cell.
    item.RelativeOrAbsolutePosition = item.GetPosition();
    item.BlockLocation = item.LocationInBlock = {};
    item.BlockUnitCoord = kNoCell;
}
