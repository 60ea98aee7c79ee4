/*
 * Edits the cells in which a media clip starts, and finds other clips that start inside a box. A
 * toggle either erases the whole box from the trigger or fills in the cells it lacks, without
 * adding one twice, and then calls UpdateBox for the changed list.
 */
#include "game/media_tracker/trigger_edits.h"

#include "game/editors/outline_box.h"
#include "game/map/cells.h"

#include <algorithm>

u32 FindOtherClipInBox(const CGameCtnMediaClipGroup& group, u32 clip, const GmNat3& from, const GmNat3& to)
{
    for (u32 i = 0; i < group.Triggers.size(); ++i) {
        const auto isInBox = [&](const GmNat3& cell) { return IsCellInBox(cell, from, to); };
        if (i != clip && std::ranges::any_of(group.Triggers[i].Coords, isInBox)) return i;
    }
    return group.kNone;
}

static void AddBox(std::vector<GmNat3>& cells, const GmNat3& min, const GmNat3& max)
{
    const GmNat3 size = { max.x - min.x + 1, max.y - min.y + 1, max.z - min.z + 1 };
    std::vector<bool> isThere(size_t(size.x) * size.y * size.z);
    for (const GmNat3& cell : cells)
        if (IsCellInBox(cell, min, max))
            isThere[CellGridIndex({ cell.x - min.x, cell.y - min.y, cell.z - min.z }, size)] = true;
    // Counts in the order that CellGridIndex must use too, with z fastest and x slowest. In a box
    // of size 2, 1, 3, the cell at offset 1, 0, 2 has index 5.
    size_t index = 0;
    for (u32 x = min.x; x <= max.x; ++x)
        for (u32 y = min.y; y <= max.y; ++y)
            for (u32 z = min.z; z <= max.z; ++z)
                if (!isThere[index++]) cells.push_back({ x, y, z });
}

void ToggleTriggerBox(SGameCtnMediaClipTrigger& trigger, const GmNat3& decidingCorner, const GmNat3& otherCorner)
{
    // One corner decides for the whole box, so a partly filled box becomes either full or empty
    // and is not inverted cell by cell.
    if (FindCell(trigger.Coords, decidingCorner) != kNoDir)
        std::erase_if(trigger.Coords,
                      [&](const GmNat3& cell) { return IsCellInBox(cell, decidingCorner, otherCorner); });
    else
        AddBox(trigger.Coords,
               { std::min(decidingCorner.x, otherCorner.x), std::min(decidingCorner.y, otherCorner.y),
                 std::min(decidingCorner.z, otherCorner.z) },
               { std::max(decidingCorner.x, otherCorner.x), std::max(decidingCorner.y, otherCorner.y),
                 std::max(decidingCorner.z, otherCorner.z) });
    trigger.UpdateBox();
}

void SetOrTurnTriggerReference(SGameCtnMediaClipTrigger& trigger, const GmNat3& cell)
{
    if (trigger.Coord == cell)
        trigger.Dir = (trigger.Dir + 1) % 4;
    else
        trigger.Coord = cell;
}
