#include "game/map_editor/placement/roads.h"

#include "game/map/blocks/block_info_kinds.h"
#include "game/map_editor/placement/placement.h"

#include <algorithm>

static bool IsRoadAt(const CMapGrid& grid, const GmNat3& cell)
{
    const CGameCtnBlock* const block = grid.GetBlockAt(cell);
    return block && block->IsKind(EBlockKind::Road);
}

bool CanPlaceRoadBlocks(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end, u32 dir)
{
    const CMapGrid& grid = GetGrid(map);
    if ((start.x != end.x && start.z != end.z) || !grid.IsInSize(start) || !grid.IsInSize(end)) return false;
    if (IsOutOfStock(map, model, start, end)) return false;
    std::optional<bool> isGround; // whether the pieces stand on the ground, which must be the same for all
    for (u32 x = std::min(start.x, end.x); x <= std::max(start.x, end.x); ++x)
        for (u32 z = std::min(start.z, end.z); z <= std::max(start.z, end.z); ++z) {
            const SBlockPlacementCheck check = map.CanPlaceBlock(model, { x, end.y, z }, dir, false);
            if (!check.CanPlace || isGround.value_or(check.IsGround) != check.IsGround) return false;
            isGround = check.IsGround;
        }
    return true;
}

// Returns whether the user may change the roads in two cells. In limited editors, one of the two has to be the user's
// own.
static bool MayChangeRoads(const CEditedMap& map, const GmNat3& a, const GmNat3& b)
{
    const CGameCtnBlock *const first = GetGrid(map).GetBlockAt(a), *const second = GetGrid(map).GetBlockAt(b);
    return !map.IsPuzzleOrSimple() || (first && first->Flags.Editable) || (second && second->Flags.Editable);
}

static bool CanConnectRoads(const CEditedMap& map, const GmNat3& cell, u32 side)
{
    const CMapGrid& grid = GetGrid(map);
    const GmNat3 next = MoveBySide(cell, side);
    if (!IsRoadAt(grid, cell) || !IsRoadAt(grid, next)) return false;
    const CGameCtnBlock &first = *grid.GetBlockAt(cell), &second = *grid.GetBlockAt(next);
    if (!MayChangeRoads(map, cell, next)) return false;
    return grid.AreClipsMatched(first, side) && grid.AreClipsMatched(second, OppositeSide(side));
}

static bool ConnectRoads(CEditedMap& map, const GmNat3& cell, u32 side)
{
    if (!CanConnectRoads(map, cell, side)) return false;
    const bool isFirst = ReplaceRoadForSide(map, cell, side);
    return ReplaceRoadForSide(map, MoveBySide(cell, side), OppositeSide(side)) || isFirst;
}

static bool PlaceRoadPiece(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& previous, const GmNat3& cell)
{
    const u32 dir = DirectionBetween(previous, cell);
    const SBlockPlacementCheck check = map.CanPlaceBlock(model, cell, dir, false);
    bool isDone = false;
    if (check.CanPlace) {
        // PlaceBlockAt may return the road that was there before: then it has placed nothing.
        const CMwNodRef<CGameCtnBlock> former = GetGrid(map).GetBlockAt(cell);
        const CGameCtnBlock* const road = map.PlaceBlockAt(model, nullptr, AnyVariantAt(map, cell, dir), false, true);
        isDone = road && road != former.Get();
    }
    isDone |= ConnectRoads(map, previous, dir);
    if (!MayChangeRoads(map, previous, cell)) return isDone;
    // A piece of road can have several cells. The road goes on from the first cell with a clip, which need not be the
    // first of all.
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(check.IsGround, 0);
    const CGameCtnBlockUnitInfo* const exit = variant ? variant->FindFirstClipUnit() : nullptr;
    const GmNat3 offset = exit ? exit->Offset : GmNat3();
    return ReplaceRoadForSide(map, { previous.x + offset.x, previous.y + offset.y, previous.z + offset.z }, dir) ||
           isDone;
}

bool PlaceRoadBlocks(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end, u32 dir)
{
    constexpr u32 kMaxHints = 3;
    const CMapGrid& grid = GetGrid(map);
    if (!grid.IsInSize(start) || !grid.IsInSize(end)) return false;
    bool isDone = false;
    if (!IsRoadAt(grid, start)) {
        if (start == end && map.IsPuzzleOrSimple() && map.ShownRoadHintCount < kMaxHints) {
            ++map.ShownRoadHintCount;
            map.ShowMessage(u"To draw a road, move the mouse while holding the left mouse button.");
        }
        isDone = map.PlaceBlock(model, start, dir);
    }
    const bool isAlongZ = start.x == end.x;
    const GmNat3 last = isAlongZ ? GmNat3{ start.x, start.y, end.z } : GmNat3{ end.x, start.y, start.z };
    for (GmNat3 previous = start; previous != last;) {
        const GmNat3 cell = MoveBySide(previous, DirectionBetween(previous, last));
        if (IsRoadAt(grid, cell) || map.CanPlaceBlock(model, cell, dir, false).CanPlace)
            isDone |= PlaceRoadPiece(map, model, previous, cell);
        previous = cell;
    }
    FixTransitions(map);
    return isDone;
}

// The mouse may skip cells, or cross their corners. A road then goes straight along z, and after that along x.
bool PlaceNextBlockOfLine(CEditedMap& map, CGameCtnBlockInfo& model, const GmNat3& previous, const GmNat3& cell,
                          u32 dir)
{
    if (model.GetKind() != EBlockKind::Road || previous.y != cell.y)
        return map.CanPlaceBlock(model, cell, dir, false).CanPlace && map.PlaceBlock(model, cell, dir);
    bool isDone = false;
    for (GmNat3 at = previous; at != cell;) {
        const GmNat3 next = MoveBySide(at, DirectionBetween(at, at.z != cell.z ? GmNat3{ at.x, at.y, cell.z } : cell));
        isDone |= PlaceRoadPiece(map, model, at, next);
        at = next;
    }
    FixTransitions(map);
    return isDone;
}
