#include "game/map_editor/placement/roads.h"

#include "game/map/blocks/block_info_kinds.h"
#include "game/map_editor/placement/placement.h"

#include <algorithm>

static bool IsRoadAt(const CMapGrid& grid, const GmNat3& cell)
{
    const CGameCtnBlock* const block = grid.GetBlockAt(cell);
    return block && block->IsKind(EBlockKind::Road);
}

bool CanPlaceRoadBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model, const GmNat3& start, const GmNat3& end)
{
    const CMapGrid& grid = GetGrid(editor);
    if ((start.x != end.x && start.z != end.z) || !grid.IsInSize(start) || !grid.IsInSize(end)) return false;
    if (editor.IsOutOfStock(model, start, end)) return false;
    std::optional<bool> isGround; // whether the pieces stand on the ground, which must be the same for all
    for (u32 x = std::min(start.x, end.x); x <= std::max(start.x, end.x); ++x)
        for (u32 z = std::min(start.z, end.z); z <= std::max(start.z, end.z); ++z) {
            const SBlockPlacementCheck check =
                editor.CanPlaceBlock(model, { x, end.y, z }, GetCursorDir(editor), false);
            if (!check.CanPlace || isGround.value_or(check.IsGround) != check.IsGround) return false;
            isGround = check.IsGround;
        }
    return true;
}

// Returns whether the user may change the roads in two cells. In limited editors, one of the two has to be the user's
// own.
static bool MayChangeRoads(const CGameCtnEditorCommon& editor, const GmNat3& a, const GmNat3& b)
{
    const CGameCtnBlock *const first = GetGrid(editor).GetBlockAt(a), *const second = GetGrid(editor).GetBlockAt(b);
    return !editor.IsPuzzleOrSimple() || (first && first->Flags.Editable) || (second && second->Flags.Editable);
}

static bool CanConnectRoads(const CGameCtnEditorCommon& editor, const GmNat3& cell, u32 side)
{
    const CMapGrid& grid = GetGrid(editor);
    const GmNat3 next = MoveBySide(cell, side);
    if (!IsRoadAt(grid, cell) || !IsRoadAt(grid, next)) return false;
    const CGameCtnBlock &first = *grid.GetBlockAt(cell), &second = *grid.GetBlockAt(next);
    if (!MayChangeRoads(editor, cell, next)) return false;
    return grid.AreClipsMatched(first, side) && grid.AreClipsMatched(second, OppositeSide(side));
}

static bool ConnectRoads(CGameCtnEditorCommon& editor, const GmNat3& cell, u32 side)
{
    if (!CanConnectRoads(editor, cell, side)) return false;
    const bool isFirst = ReplaceRoadForSide(editor, cell, side);
    return ReplaceRoadForSide(editor, MoveBySide(cell, side), OppositeSide(side)) || isFirst;
}

static bool PlaceRoadPiece(CGameCtnEditorCommon& editor, const CGameCtnBlockInfo& model, const GmNat3& previous,
                           const GmNat3& cell)
{
    const CMwNodRef<CGameCtnBlockInfo> placed = editor.CurrentBlockInfo;
    const u32 dir = DirectionBetween(previous, cell);
    const SBlockPlacementCheck check =
        placed ? editor.CanPlaceBlock(*placed, cell, dir, false) : SBlockPlacementCheck{};
    bool isDone = false;
    if (check.CanPlace) {
        // PlaceBlockAt may return the road that was there before: then it has placed nothing.
        const CMwNodRef<CGameCtnBlock> former = GetGrid(editor).GetBlockAt(cell);
        const CGameCtnBlock* const road =
            editor.PlaceBlockAt(*placed, nullptr, AnyVariantAt(editor, cell, dir), false, true);
        isDone = road && road != former.Get();
    }
    isDone |= ConnectRoads(editor, previous, dir);
    if (!MayChangeRoads(editor, previous, cell)) return isDone;
    // A piece of road can have several cells. The road goes on from the first cell with a clip, which need not be the
    // first of all.
    const CGameCtnBlockInfoVariant* const variant = model.GetVariant(check.IsGround, 0);
    const CGameCtnBlockUnitInfo* const exit = variant ? variant->FindFirstClipUnit() : nullptr;
    const GmNat3 offset = exit ? exit->Offset : GmNat3();
    return ReplaceRoadForSide(editor, { previous.x + offset.x, previous.y + offset.y, previous.z + offset.z }, dir) ||
           isDone;
}

bool PlaceRoadBlocks(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& currentModel, const GmNat3& start,
                     const GmNat3& end)
{
    constexpr u32 kMaxHints = 3;
    const CMapGrid& grid = GetGrid(editor);
    if (!grid.IsInSize(start) || !grid.IsInSize(end)) return false;
    bool isDone = false;
    if (!IsRoadAt(grid, start)) {
        if (start == end && editor.IsPuzzleOrSimple() && editor.Placement->ShownRoadHintCount < kMaxHints) {
            ++editor.Placement->ShownRoadHintCount;
            editor.ShowMessage(u"To draw a road, move the mouse while holding the left mouse button.");
        }
        isDone = editor.CurrentBlockInfo && editor.PlaceBlock(*editor.CurrentBlockInfo, start, GetCursorDir(editor));
    }
    const bool isAlongZ = start.x == end.x;
    const GmNat3 last = isAlongZ ? GmNat3{ start.x, start.y, end.z } : GmNat3{ end.x, start.y, start.z };
    for (GmNat3 previous = start; previous != last;) {
        const GmNat3 cell = MoveBySide(previous, DirectionBetween(previous, last));
        if (IsRoadAt(grid, cell) || editor.CanPlaceBlock(currentModel, cell, GetCursorDir(editor), false).CanPlace)
            isDone |= PlaceRoadPiece(editor, currentModel, previous, cell);
        previous = cell;
    }
    FixTransitions(editor);
    return isDone;
}

// The mouse may skip cells, or cross their corners. A road then goes straight along z, and after that along x.
bool PlaceNextBlockOfLine(CGameCtnEditorCommon& editor, const GmNat3& previous, const GmNat3& cell)
{
    const CMwNodRef<CGameCtnBlockInfo> model = editor.CurrentBlockInfo;
    const u32 cursorDir = GetCursorDir(editor);
    if (model->GetKind() != EBlockKind::Road || previous.y != cell.y)
        return editor.CanPlaceBlock(*model, cell, cursorDir, false).CanPlace &&
               editor.PlaceBlock(*model, cell, cursorDir);
    bool isDone = false;
    for (GmNat3 at = previous; at != cell;) {
        const u32 dir = DirectionBetween(at, at.z != cell.z ? GmNat3{ at.x, at.y, cell.z } : cell);
        const GmNat3 next = MoveBySide(at, dir);
        isDone |= PlaceRoadPiece(editor, *model, at, next);
        at = next;
    }
    FixTransitions(editor);
    return isDone;
}
