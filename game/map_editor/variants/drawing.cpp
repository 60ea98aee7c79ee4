// Roads, rectangles and ground are drawn from where a button or a key was pressed.
#include "game/map_editor/editor_common.h"
#include "game/map_editor/input.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/placement/roads.h"
#include "game/map_editor/placement/terrain.h"
#include "game/map_editor/variants/edit_request.h"

// Both ends begin at the cursor, so the rectangle is one cell at first. From then on the start
// stays and only DragTo follows the cursor.
void CEditRequest::BeginDrag()
{
    m_Editor.DragFrom = m_Editor.DragTo = { m_Cell, m_Event.CursorTo.Subdiv };
    m_Editor.IsDraggingBox = true;
}

// Ends a drag at the cell that it has reached. This overwrites DragFrom, so callers copy both ends
// before they call it, and make any check that reads DragFrom before it, too.
void CEditRequest::ClearDrag()
{
    m_Editor.DragFrom = m_Editor.DragTo;
    m_Editor.IsDraggingBox = false;
}

// Gives up a drag without placing anything. Unlike ClearDrag, it goes back to the start, and it
// releases the keys, so that one that is still held does not go on building.
void CEditRequest::CancelDrag()
{
    m_Editor.DragTo = m_Editor.DragFrom;
    m_Editor.IsDraggingBox = false;
    m_Input.ReleasePlaceAndDeleteKeys();
}

// Used if the rectangle cannot reach the cursor: the cursor goes back to the last end that was
// accepted, and the event no longer counts as a move.
void CEditRequest::ReturnToLastReachedCell()
{
    m_Cell = m_Editor.DragTo.Cell;
    m_Event.MovesCursor = false;
}

// Blocks.

void CEditRequest::MoveEndOfBlockDrag()
{
    CGameCtnBlockInfo* const model = m_Editor.CurrentBlockInfo.Get();
    const GmNat3 start = m_Editor.DragFrom.Cell, former = m_Editor.DragTo.Cell;
    if (!model) return ClearDrag();
    GmNat3 end = m_Cell;
    const bool isRoad = model->GetKind() == EBlockKind::Road;
    if (isRoad) { // a road is straight, so it follows the longer side of the rectangle
        // The coordinates are unsigned, so the smaller is taken from the larger. From x 10, z 10
        // to x 14, z 12 the distances are 4 and 2, so z goes back to 10 and the road runs along x.
        // If both are equal, it runs along z.
        const auto getDistance = [](u32 a, u32 b) { return std::max(a, b) - std::min(a, b); };
        if (getDistance(end.x, start.x) > getDistance(end.z, start.z))
            end.z = start.z;
        else
            end.x = start.x;
    }
    const u32 dir = m_Editor.GetCursorDir();
    // A drag stays on its level, so an end at another height is refused before the map is asked.
    const bool isPossible = end.y == former.y && (isRoad ? CanPlaceRoadBlocks(m_Editor.Map, *model, start, end, dir)
                                                         : CanPlaceBlockInRect(m_Editor.Map, *model, start, end, dir));
    if (!isPossible) return ReturnToLastReachedCell();
    // DragTo only takes ends that passed the check. PlaceDraggedBlocks relies on this, because it
    // does not call the check again.
    m_Editor.DragTo.Cell = m_Cell = end;
    // A single cell gives no direction, so the cursor then keeps its own.
    if (isRoad && end != start) m_Event.CursorTo.Yaw = { DirectionBetween(start, end) };
}

void CEditRequest::PlaceDraggedBlocks()
{
    CGameCtnBlockInfo* const model = m_Editor.CurrentBlockInfo.Get();
    const GmNat3 start = m_Editor.DragFrom.Cell, end = m_Editor.DragTo.Cell;
    // The drag ends even if there is no model any more or if placing fails.
    ClearDrag();
    if (!model) return;
    const u32 dir = m_Editor.GetCursorDir();
    const bool isDone = model->GetKind() == EBlockKind::Road ? PlaceRoadBlocks(m_Editor.Map, *model, start, end, dir)
                                                             : PlaceBlockRect(m_Editor.Map, *model, start, end, dir);
    if (isDone) CommitChange(kSoundPlaceBlock);
}

// Pressing the key begins the rectangle, holding it moves the end, and releasing it places the
// blocks. PlaceOrDrag only calls this with a current block and while the left button is up, so the
// block is used without a test.
void CEditRequest::DrawBlockRectWithPlaceKey()
{
    CGameCtnBlockInfo& model = *m_Editor.CurrentBlockInfo;
    const GmNat3 start = m_Editor.DragFrom.Cell;
    if (m_Now.PlaceKey && !m_Before.PlaceKey) {
        const SBlockPlacementCheck check = m_Editor.Map.CanPlaceBlock(model, m_Cell, m_Event.CursorTo.Yaw.Dir, false);
        return check.CanPlace ? BeginDrag() : Refuse(check.Reason, true);
    }
    // After a refused start or a cancelled drag, nothing happens until the key is pressed again.
    if (!m_Editor.IsDraggingBox) return;
    const u32 dir = m_Editor.GetCursorDir();
    if (m_Now.PlaceKey) {
        if (!CanPlaceBlockInRect(m_Editor.Map, model, start, m_Cell, dir)) return ReturnToLastReachedCell();
        m_Editor.DragTo.Cell = m_Cell;
        return;
    }
    const GmNat3 end = m_Editor.DragTo.Cell;
    ClearDrag();
    if (CanPlaceBlockInRect(m_Editor.Map, model, start, end, dir) &&
        PlaceBlockRect(m_Editor.Map, model, start, end, dir))
        CommitChange(kSoundPlaceBlockTerrain);
    else
        Refuse({}, true);
}

// Ground.

bool CEditRequest::CanPlaceOrRemoveGround(const GmNat3& end) const
{
    // Checks the rectangle from DragFrom to `end`, so a drag must have begun. Erasing needs no
    // model, while placing without one is impossible.
    const CGameCtnBlockInfo* const model = m_Editor.CurrentTerrainBlockInfo.Get();
    const GmNat3& start = m_Editor.DragFrom.Cell;
    return m_Modes.Edit == EEditMode::Erase ? CanRemoveTerrainBlocks(m_Editor.Map, start, end)
                                            : model && CanPlaceTerrainBlocks(m_Editor.Map, *model, start, end, false);
}

void CEditRequest::PlaceOrRemoveGround()
{
    const CMwNodRef<CGameCtnBlockInfo> model = m_Editor.CurrentTerrainBlockInfo;
    const bool isPlacing = m_Modes.Edit == EEditMode::Place;
    // Transitions are placed one by one at each press, never as a rectangle.
    if (isPlacing && model && model->GetKind() == EBlockKind::Transition) {
        if (m_IsPressed) PlaceBlock(*model);
        return;
    }
    if ((!isPlacing || !model) && m_Modes.Edit != EEditMode::Erase) return;
    if (m_IsPressed) {
        // The drag begins before the check, because CanPlaceOrRemoveGround reads its start from
        // DragFrom.
        BeginDrag();
        if (CanPlaceOrRemoveGround(m_Cell)) return;
        ClearDrag();
        Refuse({}, true);
    } else if (m_Editor.IsDraggingBox)
        m_IsHeld ? MoveEndOfGroundDrag() : ApplyGroundDrag();
}

// Moves the end of the rectangle to the cursor or, if that is not possible, some way towards it.
void CEditRequest::MoveEndOfGroundDrag()
{
    // This is a reference to the end of the drag, so each draw that succeeds moves the rectangle
    // at once, and the next one goes on from there.
    GmNat3& end = m_Editor.DragTo.Cell;
    const auto draw = [&](const GmNat3& to) {
        if (to == end || !CanPlaceOrRemoveGround(to)) return false;
        end = to;
        return true;
    };
    const auto approach = [](u32 from, u32 to) { return from + (to > from) - (to < from); };
    if (draw(m_Cell)) return;
    // Tries the full way along x, and only if that fails along z. The two lines below then add one
    // cell per axis where possible. From x 5, z 5 towards x 8, z 9, with x 8, z 5 allowed, the end
    // goes there and then on to x 8, z 6.
    if (!draw({ m_Cell.x, end.y, end.z })) draw({ end.x, end.y, m_Cell.z });
    draw({ approach(end.x, m_Cell.x), end.y, end.z });
    draw({ end.x, end.y, approach(end.z, m_Cell.z) });
}

void CEditRequest::ApplyGroundDrag()
{
    const GmNat3 start = m_Editor.DragFrom.Cell, end = m_Editor.DragTo.Cell;
    // Must come before ClearDrag, which overwrites the start that this check reads. When placing,
    // true also means that there is a model, so it is used below without a test.
    const bool isPossible = CanPlaceOrRemoveGround(end);
    ClearDrag();
    STerrainResult result;
    if (isPossible)
        result = m_Modes.Edit == EEditMode::Erase
                     ? RemoveTerrainBlocks(m_Editor.Map, start, end)
                     : PlaceTerrainBlocks(m_Editor.Map, *m_Editor.CurrentTerrainBlockInfo, start, end, false);
    // A rectangle that was possible but changed nothing is refused as well, with the sound for
    // errors.
    result.HasChanged ? CommitChange(kSoundPlaceBlockTerrain) : Refuse({}, true);
}
