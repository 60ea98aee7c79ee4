#include "game/map_editor/placement/items.h"

#include "core/gm/gm_real.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/tools/map_extras.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "plug/character/body_graph.h"
#include "plug/physics/map_object_models.h"
#include "scene/scene3d.h"

#include <algorithm>
#include <map>

static CMapStage* GetStage(const CEditedMap& map) { return map.GameScene ? map.GameScene->Stage.get() : nullptr; }

// Returns whether the boxes of two items touch along one axis, and overlap by at least half of the smaller one along
// the others.
static bool DoBoxesTouch(const CGameCtnAnchoredObject& item, const CGameCtnAnchoredObject& other)
{
    constexpr float kTolerance = 0.00001f;
    const GmIso4 frame = item.GetCubeCenterLocation();
    GmVec3 at = other.GetCubeCenterLocation().Transl - frame.Transl;
    at.MultMat3Transposed(frame);
    const GmVec3 &size = item.ObjectInfo->CubeSize, &otherSize = other.ObjectInfo->CubeSize;
    constexpr float GmVec3::*kAxes[] = { &GmVec3::x, &GmVec3::y, &GmVec3::z };
    return std::ranges::any_of(kAxes, [&](auto axis) {
        return std::ranges::all_of(kAxes, [&](auto each) {
            const float distance = std::abs(at.*each);
            return each == axis ? RealsAreNearlyEqual(distance, (size.*each + otherSize.*each) / 2, kTolerance)
                                : distance <= std::max(size.*each, otherSize.*each) / 2 + kTolerance;
        });
    });
}

static void LinkToNeighbours(const CGameCtnChallenge& map, CGameCtnAnchoredObject& item,
                             const CGameCtnAnchoredObject* linked)
{
    SCubeRatio ratio;
    for (const auto& other : map.AnchoredObjects)
        if (other.Get() != &item && other.Get() != linked && other->ObjectInfo &&
            CompareCubeSizes(item.ObjectInfo->CubeSize, other->ObjectInfo->CubeSize, &ratio) &&
            DoBoxesTouch(item, *other))
            CGameCtnAnchoredObject::Link(item, *other);
}

CMwNodRef<CGameCtnAnchorPoint> FindItemAnchor(const CMapGrid& grid, const CGameCtnObjectInfo& model, const GmNat3& cell,
                                              CMwId treeId)
{
    CGameCtnBlock* const block = grid.GetBlockAt(cell);
    if (!block) return nullptr;
    if (model.Flags.IsFreelyAnchorable) return grid.CreateAnchorPoint(*block, {});
    if (treeId.IsAssigned()) return grid.CreateAnchorPoint(*block, treeId);
    return CMapGrid::CreateAnchorPointFromVisual(*block, { {}, CGameCtnAnchoredObject::SAnchor::kAnyIndex });
}

static bool IsFreelyAnchorable(const CGameCtnAnchoredObject& item)
{
    return item.ObjectInfo && item.ObjectInfo->Flags.IsFreelyAnchorable;
}

// Returns whether the item has to stand exactly on its anchor. Returns false for items that can stand anywhere, and if
// the block lacks the anchor, as it may in another look. Also returns false if several blocks share the cell: the item
// may stand on one of the others.
static bool IsBoundToAnchor(const CMapGrid& grid, const CGameCtnAnchoredObject& item, const CGameCtnBlock& block)
{
    return item.ObjectInfo && !IsFreelyAnchorable(item) && !grid.IsShared(item.BlockUnitCoord) &&
           CMapGrid::HasAnchor(block, item.AnchorTreeId);
}

CGameCtnAnchoredObject* PlaceAnchoredObject(CEditedMap& map, CGameCtnObjectInfo& model, const SItemPlacement& place,
                                            CGameCtnAnchoredObject* linked, bool linksToNeighbours)
{
    if (!IsPlaceableType(model.ObjectInfoType)) return nullptr;
    CMapGrid& grid = GetGrid(map);
    CMapGrid::SItemPlace at{ .Coord = place.BlockCoord,
                             .Yaw = place.Yaw,
                             .Pitch = place.Pitch,
                             .Roll = place.Roll,
                             .PivotIndex = place.PivotIndex };
    CMwNodRef<CGameCtnAnchorPoint> anchor;
    if (place.BlockCoord != CGameCtnAnchoredObject::kNoCell) {
        anchor = FindItemAnchor(grid, model, place.BlockCoord, place.AnchorTreeId);
        if (!anchor) return nullptr;
        // A block in the air can look like one on the ground, and show an anchor that its own variant lacks. Loading
        // the map would not find this anchor, so the item must not depend on it.
        anchor = grid.CreateAnchorPoint(*anchor->Block, anchor->TreeId);
        at.Anchor = anchor.Get();
    }
    CGameCtnAnchoredObject* const item = grid.CreateItem(model, at);
    if (!item) return nullptr;
    ++map.Changes.Others;
    if (!anchor || !IsBoundToAnchor(grid, *item, *anchor->Block))
        item->RelativeOrAbsolutePosition += place.Position - item->GetPosition();
    if (linked) CGameCtnAnchoredObject::Link(*item, *linked);
    if (linksToNeighbours) LinkToNeighbours(*map.Challenge, *item, linked);
    if (CMapStage* const stage = GetStage(map)) stage->AddAnchoredObjectMobil(*item);
    return item;
}

std::optional<GmNat3> GetItemCell(const CMapGrid& grid, const CGameCtnAnchoredObject& item)
{
    if (item.BlockUnitCoord != CGameCtnAnchoredObject::kNoCell) return item.BlockUnitCoord;
    const GmVec3 position = item.GetPosition();
    return grid.IsWorldPosInMap(position) ? std::optional(grid.WorldToCoord(position)) : std::nullopt;
}

CBodySpots ListBodySpots(const CGameCtnChallenge& map)
{
    CBodySpots spots;
    for (const auto& item : map.AnchoredObjects) {
        const auto* const model =
            NodAs<CPlugMapObjectPhyModel>(item->ObjectInfo ? item->ObjectInfo->PhyModel.Get() : nullptr);
        const size_t count = model ? model->AnimPlacements.size() : 0;
        for (u32 i = 0; i < count; ++i) spots.emplace_back(item.Get(), i);
    }
    return spots;
}

static bool HasWays(const CGameCtnChallenge& map)
{
    return map.Traffic.BodyGraph && !map.Traffic.BodyGraph->GetVertices().empty();
}

CBodyPathKeeper::CBodyPathKeeper(CGameCtnChallenge& map)
    : m_Map(map), m_Former(HasWays(map) ? ListBodySpots(map) : CBodySpots())
{
}

CBodyPathKeeper::~CBodyPathKeeper()
{
    if (m_Former.empty()) return;
    std::map<CBodySpots::value_type, u32> places;
    for (const auto& spot : ListBodySpots(m_Map)) places.emplace(spot, u32(places.size()));
    std::vector<u32> newSpots;
    for (const auto& spot : m_Former) {
        const auto found = places.find(spot);
        newSpots.push_back(found == places.end() ? CPlugBodyGraph::kNoSpot : found->second);
    }
    m_Map.Traffic.BodyGraph->RemapSpots(newSpots);
}

// Removes the items for which `isMeant` returns true, and returns their number. `left` gets the items that were linked
// to removed ones.
static u32 RemoveItems(CEditedMap& map, auto isMeant, std::unordered_set<const CGameCtnAnchoredObject*>* left = nullptr)
{
    auto& items = map.Challenge->AnchoredObjects;
    if (std::ranges::none_of(items, [&](const auto& item) { return isMeant(*item); })) return 0;
    std::optional<CMapExtrasRecorder> change; // created only if the map has ways for characters, to save time
    if (HasWays(*map.Challenge)) change.emplace(map);
    ++map.Changes.Others;
    const CBodyPathKeeper ways(*map.Challenge);
    return u32(std::erase_if(items, [&](const CMwNodRef<CGameCtnAnchoredObject>& item) {
        if (!isMeant(*item)) return false;
        if (left) left->insert(item->GetLinkedObjects().begin(), item->GetLinkedObjects().end());
        while (!item->GetLinkedObjects().empty())
            CGameCtnAnchoredObject::Unlink(*item, *item->GetLinkedObjects().back());
        if (CMapStage* const stage = GetStage(map)) stage->RemoveAnchoredObjectMobil(*item);
        return true;
    }));
}

// Removes each group of linked items that has lost one of its items, unless a block still holds an item of the group.
// All other groups stay.
static void RemoveUnlinkedAnchoredObjects(CEditedMap& map,
                                          const std::unordered_set<const CGameCtnAnchoredObject*>& left)
{
    const auto& items = map.Challenge->AnchoredObjects;
    for (const auto& item : items) item->GroupIndex = CGameCtnAnchoredObject::kNoGroup;
    std::vector<bool> stays; // for each group, whether it stays in the map
    for (const auto& item : items) {
        if (item->GroupIndex != CGameCtnAnchoredObject::kNoGroup) continue;
        item->SetGroupIndex(s32(stays.size()));
        stays.push_back(true);
    }
    for (const auto& item : items)
        if (left.contains(item.Get())) stays[size_t(item->GroupIndex)] = false;
    for (const auto& item : items)
        if (item->BlockUnitCoord != CGameCtnAnchoredObject::kNoCell) stays[size_t(item->GroupIndex)] = true;
    RemoveItems(map, [&](const CGameCtnAnchoredObject& item) { return !stays[size_t(item.GroupIndex)]; });
}

static u32 RemoveItemsAndCleanUp(CEditedMap& map, auto isMeant)
{
    std::unordered_set<const CGameCtnAnchoredObject*> left;
    const u32 count = RemoveItems(map, isMeant, &left);
    if (!left.empty()) RemoveUnlinkedAnchoredObjects(map, left);
    return count;
}

bool RemoveAnchoredObject(CEditedMap& map, const CGameCtnAnchoredObject* item, bool removesLinkedItems)
{
    const auto isIt = [=](const CGameCtnAnchoredObject& other) { return &other == item; };
    return (removesLinkedItems ? RemoveItemsAndCleanUp(map, isIt) : RemoveItems(map, isIt)) > 0;
}

u32 RemoveItemsOnBlocksInCells(CEditedMap& map, const std::unordered_set<u64>& cells)
{
    return RemoveItemsAndCleanUp(map, [&](const CGameCtnAnchoredObject& item) {
        return item.BlockUnitCoord != CGameCtnAnchoredObject::kNoCell &&
               cells.contains(GetCellKey(item.BlockUnitCoord));
    });
}

u32 RemoveAllItems(CEditedMap& map)
{
    return RemoveItems(map, [](const CGameCtnAnchoredObject&) { return true; });
}

void ReattachItemsToBlocks(const CEditedMap& map)
{
    const CMapGrid& grid = GetGrid(map);
    // The anchors found so far, by the look of the block and the name of the anchor. Finding one takes long, and many
    // items can stand on equal blocks.
    std::map<std::pair<const CGameCtnBlockInfoMobil*, u32>, CMwNodRef<CGameCtnAnchorPoint>> anchors;
    for (const auto& item : map.Challenge->AnchoredObjects) {
        CGameCtnBlock* const block = grid.GetBlockAt(item->BlockUnitCoord);
        if (!block) continue;
        const GmIso4 place = block->GetLocation(grid.GetCellGeometry());
        // Another block in the same place, or another look of the block, can have the anchor elsewhere.
        if (place == item->BlockLocation && !item->AnchorTreeId.IsAssigned()) continue;
        const GmVec3 position = item->GetPosition();
        const auto tie = [&] {
            auto& anchor = anchors[{ block->GetMobilEntry(), item->AnchorTreeId.Value }];
            if (!anchor) anchor = grid.CreateAnchorPoint(*block, item->AnchorTreeId);
            item->BlockLocation = place;
            item->LocationInBlock.SetMult(anchor->LocationInBlock, { place, {} });
        };
        tie();
        if (item->GetPosition() == position) continue;
        if (!IsBoundToAnchor(grid, *item, *block)) {
            // An item that can stand anywhere lets go of its anchor. From the middle of the cell, its position can be
            // stored without rounding.
            if (IsFreelyAnchorable(*item)) item->AnchorTreeId = {}, tie();
            item->RelativeOrAbsolutePosition = position - place.Transl - item->LocationInBlock.Transl;
            continue;
        }
        item->RelativeOrAbsolutePosition = {};
        if (CMapStage* const stage = GetStage(map)) {
            stage->RemoveAnchoredObjectMobil(*item);
            stage->AddAnchoredObjectMobil(*item);
        }
    }
}
