/*
 * Collects the places where players can start, by walking through the map's blocks and then its
 * items, and works out how an intro moves between the origin and a block. Locations of blocks
 * depend on the grid, so a map without one has no starts.
 */
#include "game/map/grid/start_positions.h"

#include "game/map/blocks/anchored_object.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "scene/objects/mobil.h"

// Adds one start for each matching identifier, so two matches in one unit give two starts at the
// same cell. The search is case-sensitive.
static void AddNamedStarts(const CMapGrid& grid, CGameCtnBlock& block, std::vector<SMapStartPosition>& starts)
{
    for (const CGameCtnBlock::SUnitCards& list : block.IdentifierLists) {
        const CGameCtnBlockUnit* const unit = block.GetUnit(list.UnitIndex);
        if (!unit) continue;
        // The cell of the unit, which in a larger block may differ from the block's own Coord.
        const GmNat3 cell = unit->GetAbsoluteCoord();
        for (const SGameCtnIdentifier& identifier : list.EventCards)
            if (identifier.Id.GetText().find("Start") != std::string::npos)
                starts.push_back({ .Location = grid.GetCoordLocation(cell, block.Dir),
                                   .Coord = cell,
                                   .Dir = block.Dir,
                                   .Source = &block });
    }
}

std::vector<SMapStartPosition> GetStartPositions(const CGameCtnChallenge& map)
{
    std::vector<SMapStartPosition> starts;
    if (!map.Grid) return starts;
    for (const auto& block : map.Blocks) {
        if (block->IsStart() || block->IsStartFinish())
            starts.push_back({ .Location = block->GetSpawnLocation(map.Grid->GetCellGeometry()),
                               .Coord = block->Coord,
                               .Dir = block->Dir,
                               .IsStartFinish = block->IsStartFinish(),
                               .StartBlockMobil = block->Mobil.Get(),
                               .Source = block.Get() });
        // A start block that also has a matching identifier is listed twice.
        AddNamedStarts(*map.Grid, *block, starts);
    }
    for (const auto& item : map.AnchoredObjects)
        if (item->HasStartPoint())
            starts.push_back({ .Location = item->GetSpawnLocation(),
                               .Coord = item->BlockUnitCoord,
                               .Dir = DirectionOfAngle(item->Yaw),
                               .Source = item.Get() });
    return starts;
}

std::optional<SIntroRelocation> GetIntroCameraFromBlock(const CGameCtnBlock& block, bool movesToBlock)
{
    if (!block.Mobil) return {};
    const GmVec3 place = block.Mobil->GetLocation().Transl;
    // One step of Dir is a quarter turn: Dir 1 gives pi / 2, so the intro turns by -pi / 2 towards
    // the block and by +pi / 2 back.
    const float angle = float(block.Dir) * (kPi / 2);
    return movesToBlock ? SIntroRelocation{ place, { 0, -angle, 0 }, true }
                        : SIntroRelocation{ -place, { 0, angle, 0 } };
}
