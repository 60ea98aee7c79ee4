#include "game/map_editor/placement/items.h"

#include "core/gm/gm_real.h"
#include "game/map/document/challenge.h"
#include "game/map/object_info.h"
#include "game/map_editor/placement/placement.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "scene/scene3d.h"

#include <algorithm>

static CMapStage* GetStage(const CGameCtnEditorCommon& editor)
{
    return editor.GameScene ? editor.GameScene->Stage.get() : nullptr;
}

// They touch along one axis, and overlap by half along the others.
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

CGameCtnAnchoredObject* PlaceAnchoredObject(CGameCtnEditorCommon& editor, CGameCtnObjectInfo& model,
                                            const SItemPlacement& place, CGameCtnAnchoredObject* linked, bool snaps)
{
    if (!IsPlaceableType(model.ObjectInfoType)) return nullptr;
    CMapGrid& grid = GetGrid(editor);
    CMapGrid::SItemPlace at{
        .Coord = place.Coord, .Yaw = place.Yaw, .Pitch = place.Pitch, .Roll = place.Roll, .PivotIndex = place.PivotIndex
    };
    CMwNodRef<CGameCtnAnchorPoint> anchor;
    if (place.Coord != CGameCtnAnchoredObject::kNoCell) {
        CGameCtnBlock* const block = grid.GetBlockAt(place.Coord);
        if (!block || !model.Flags.IsFreelyAnchorable) return nullptr; // no block offers places of its own here
        anchor = grid.CreateAnchorPoint(*block, {});
        at.Anchor = anchor.Get();
    }
    CGameCtnAnchoredObject* const item = grid.CreateItem(model, at);
    if (!item) return nullptr;
    item->RelativeOrAbsolutePosition += place.Position - item->GetPosition();
    if (linked) CGameCtnAnchoredObject::Link(*item, *linked);
    if (snaps) LinkToNeighbours(*editor.Challenge, *item, linked);
    if (CMapStage* const stage = GetStage(editor)) stage->AddAnchoredObjectMobil(*item);
    return item;
}

static u32 RemoveItems(CGameCtnEditorCommon& editor, auto isMeant)
{
    auto& items = editor.Challenge->AnchoredObjects;
    return u32(std::erase_if(items, [&](const CMwNodRef<CGameCtnAnchoredObject>& item) {
        if (!isMeant(*item)) return false;
        while (!item->GetLinkedObjects().empty())
            CGameCtnAnchoredObject::Unlink(*item, *item->GetLinkedObjects().back());
        if (CMapStage* const stage = GetStage(editor)) stage->RemoveAnchoredObjectMobil(*item);
        if (editor.PickedItem.Get() == item.Get()) editor.PickedItem = nullptr;
        return true;
    }));
}

bool RemoveAnchoredObject(CGameCtnEditorCommon& editor, CGameCtnAnchoredObject* item, bool cleansUp)
{
    const bool isRemoved = RemoveItems(editor, [=](const auto& other) { return &other == item; }) > 0;
    if (isRemoved && cleansUp) RemoveUnlinkedAnchoredObjects(editor);
    return isRemoved;
}

u32 RemoveItemsInCells(CGameCtnEditorCommon& editor, const std::unordered_set<u64>& cells, bool cleansUp)
{
    const u32 count = RemoveItems(editor, [&](const CGameCtnAnchoredObject& item) {
        return item.BlockUnitCoord != CGameCtnAnchoredObject::kNoCell &&
               cells.contains(GetCellKey(item.BlockUnitCoord));
    });
    if (count > 0 && cleansUp) RemoveUnlinkedAnchoredObjects(editor);
    return count;
}

u32 RemoveAllItems(CGameCtnEditorCommon& editor)
{
    return RemoveItems(editor, [](const CGameCtnAnchoredObject&) { return true; });
}

void RemoveUnlinkedAnchoredObjects(CGameCtnEditorCommon& editor)
{
    const auto& items = editor.Challenge->AnchoredObjects;
    for (const auto& item : items) item->GroupIndex = CGameCtnAnchoredObject::kNoGroup;
    std::vector<bool> isHeld; // the group by a block
    for (const auto& item : items) {
        if (item->GroupIndex == CGameCtnAnchoredObject::kNoGroup) {
            item->SetGroupIndex(s32(isHeld.size()));
            isHeld.push_back(false);
        }
        if (item->BlockUnitCoord != CGameCtnAnchoredObject::kNoCell) isHeld[size_t(item->GroupIndex)] = true;
    }
    RemoveItems(editor, [&](const CGameCtnAnchoredObject& item) { return !isHeld[size_t(item.GroupIndex)]; });
}
