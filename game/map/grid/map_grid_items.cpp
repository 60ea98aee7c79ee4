// Items on the blocks of a map.
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/anchor_points.h"
#include "game/map/grid/map_grid.h"
#include "game/map/object_info.h"

// Items add the offset to the place of their block as it is, however that is turned.
void CMapGrid::PlaceOnAnchor(CGameCtnAnchoredObject& item, const CGameCtnBlock& block, const GmIso4& anchor) const
{
    item.BlockLocation = block.GetLocation(m_Cells);
    GmIso4 turned = item.BlockLocation;
    turned.Transl = {};
    item.LocationInBlock.SetMult(anchor, turned);
}

CGameCtnAnchoredObject* CMapGrid::CreateItem(CGameCtnObjectInfo& model, const SItemPlace& place)
{
    const CGameCtnAnchorPoint* const anchor = place.Anchor;
    const CGameCtnBlock* const block = anchor ? anchor->Block.Get() : nullptr;
    if (block && !block->Identifier.Id.IsAssigned() && !model.Flags.IsFreelyAnchorable) return nullptr;
    const CMwNodRef<CGameCtnAnchoredObject> item = new CGameCtnAnchoredObject;
    item->Identifier = model.Ident;
    item->ObjectInfo = &model;
    item->BlockUnitCoord = place.Coord;
    item->RelativeOrAbsolutePosition = place.Position;
    item->Yaw = place.Yaw;
    item->Pitch = place.Pitch;
    item->Roll = place.Roll;
    item->PivotIndex = place.PivotIndex;
    if (anchor) item->AnchorTreeId = anchor->TreeId;
    if (block && place.Coord != CGameCtnAnchoredObject::kNoCell) PlaceOnAnchor(*item, *block, anchor->LocationInBlock);
    item->IsLocationInitialised = true;
    m_Map.AnchoredObjects.push_back(item);
    return item.Get();
}

void CMapGrid::PlaceItemsOnBlocks() const
{
    constexpr GmNat3 kNoCell = CGameCtnAnchoredObject::kNoCell;
    for (const auto& item : m_Map.AnchoredObjects) {
        item->ObjectInfo = CGameCtnCatalog::s_Current->FindObjectInfo(item->Identifier);
        if (item->BlockUnitCoord == kNoCell)
            item->BlockLocation = item->LocationInBlock = {};
        else {
            const GmNat3& cell = item->BlockUnitCoord;
            CGameCtnBlock* const block = GetBlockAt(cell) ? GetBlockAt(cell) : GetTerrainBlockAt(cell.x, cell.z);
            if (!block) continue;
            PlaceOnAnchor(*item, *block,
                          CreateAnchorPoint(*block, item->AnchorTreeId, m_Cells.SquareSize)->LocationInBlock);
        }
        item->IsLocationInitialised = true;
        if (!item->LinkMark) continue;
        item->RelativeOrAbsolutePosition = item->GetPosition();
        item->BlockLocation = item->LocationInBlock = {};
        item->BlockUnitCoord = kNoCell;
    }
}
