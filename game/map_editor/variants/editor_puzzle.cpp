#include "game/map_editor/variants/editor_puzzle.h"

#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/start_positions.h"
#include "game/map_editor/placement/placement.h"

#include <set>

MW_CLASS_TABLE(CGameCtnEditorPuzzle) = { .ClassId = 0x03110000, .Factory = MwNew<CGameCtnEditorPuzzle> };

SGameCtnEditorSetup CGameCtnEditorPuzzle::GetDefaultSetup() const
{
    SGameCtnEditorSetup setup = CGameCtnEditorFree::GetDefaultSetup();
    const auto starts = Challenge && Challenge->Grid ? GetStartPositions(*Challenge) : std::vector<SMapStartPosition>();
    if (starts.empty()) return setup;
    const CMapGrid& grid = *Challenge->Grid;
    GmNat3 start = starts[0].Coord;
    if (!grid.IsInSize(start)) { // the start is an item that belongs to no cell
        const GmVec3& place = starts[0].Location.Transl;
        if (!grid.IsWorldPosInMap(place)) return setup;
        start = grid.WorldToCoord(place);
    }
    constexpr float kAngles[] = { 0, -kPi / 2, kPi, kPi / 2 };
    const SCellGeometry& cells = grid.GetCellGeometry();
    const GmNat3& size = Challenge->Size;
    const auto keepInside = [](u32 value, u32 count) { // keeps the camera from looking at the border of the map
        return float(std::max(std::min(value, std::max(count, 3u) - 3), 2u));
    };
    setup.Coord = start;
    setup.Dir = starts[0].Dir;
    setup.Camera.Yaw = kAngles[setup.Dir % 4];
    setup.Camera.Target = { keepInside(setup.Coord.x, size.x) * cells.SquareSize,
                            cells.GridFloorY + float(setup.Coord.y) * cells.SquareHeight,
                            keepInside(setup.Coord.z, size.z) * cells.SquareSize };
    return setup;
}

// The map stores the full stock, so the blocks that the player has already placed are taken out of it here.
void CGameCtnEditorPuzzle::BuildInterface()
{
    CGameCtnEditorFree::BuildInterface();
    for (const auto& block : Challenge->Blocks) UpdateStock(Map, *block, true);
}

// Lists the blocks that came with the puzzle. The direction of roads does not count, because they turn where they are
// joined.
static auto ListGivenBlocks(const CGameCtnChallenge& map)
{
    std::multiset<std::tuple<u32, u32, u32, u32, u32>> given;
    for (const auto& block : map.Blocks)
        if (!block->Flags.Editable && !block->IsTerrain() && !block->IsClip() && !block->Flags.IsPillar)
            given.emplace(block->Coord.x, block->Coord.y, block->Coord.z,
                          block->IsKind(EBlockKind::Road) ? 0 : u32(block->Dir), block->Identifier.Id.Value);
    return given;
}

bool CGameCtnEditorPuzzle::LoadBlocksFromMap(CGameCtnChallenge& map)
{
    map.Collection = Challenge->Collection; // the map gets the environment and the decoration of the puzzle
    map.Decoration = Challenge->Decoration;
    map.InitChallenge({}, false);
    const bool isSolution = map.Grid && ListGivenBlocks(map) == ListGivenBlocks(*Challenge) && HasStockFor(Map, map);
    if (isSolution) {
        RestoreBlocks(Map, map);
        CommitChange();
    }
    map.Decoration = {};
    return isSolution;
}
