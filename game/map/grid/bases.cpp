/*
 * Groups touching conductor and generator blocks into bases, and assigns waypoints and traffic to
 * them. UpdateAndFindExtraGenerator rebuilds the bases, then a table from block to base index,
 * which ListWaypoints and AssignTrafficToBases use. GetBaseNumbers reads the stored bases, so it
 * shows the state of the last update; after a change of blocks, UpdateBases has to run first.
 */
#include "game/map/grid/bases.h"

#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/document/challenge.h"
#include "game/map/document/challenge_traffic_elem_desc.h"
#include "game/map/grid/map_grid.h"
#include "plug/traffic/traffic_squares.h"

#include <algorithm>

bool CMapBases::UpdateAndFindExtraGenerator(const CGameCtnChallenge& map)
{
    m_Bases.clear();
    bool hasSeveralGenerators = false;
    // Holds the blocks that no group has reached yet. An erase succeeds only once for each block,
    // so no block gets into two groups and the search ends. Without a grid the set stays empty,
    // and the loop below never uses the grid.
    std::unordered_set<const CGameCtnBlock*> candidates;
    if (map.Grid)
        for (const auto& block : map.Blocks)
            if (block->IsConductorOrGenerator()) candidates.insert(block.Get());

    // Goes from the last block to the first, which decides the numbering: if blocks 0 and 5 are
    // generators that are not connected, the group of block 5 becomes base 0.
    for (size_t i = map.Blocks.size(); i-- > 0 && !candidates.empty();) {
        if (!candidates.erase(map.Blocks[i].Get())) continue;
        SBase base;
        std::vector<CGameCtnBlock*> open = { map.Blocks[i].Get() };
        while (!open.empty()) {
            CGameCtnBlock* const block = open.back();
            open.pop_back();
            for (const auto& unit : block->BlockUnits)
                for (u32 side = 0; side <= kDown; ++side) {
                    CGameCtnBlock* const next = map.Grid->GetBlockAt(MoveBySide(unit->GetAbsoluteCoord(), side));
                    // Cells without a block, and blocks of other kinds, are not in the set and so
                    // end the spread here.
                    if (candidates.erase(next)) open.push_back(next);
                }
            base.Blocks.emplace_back(block);
        }
        const auto generatorCount =
            std::ranges::count_if(base.Blocks, [](const auto& block) { return block->IsGenerator(); });
        // Counted before the limit applies, so a group that is not stored can still set the
        // result.
        hasSeveralGenerators |= generatorCount > 1;
        // Conductors without a generator form no base, and their blocks are missing from the table
        // below.
        if (generatorCount > 0 && m_Bases.size() < kMaxCount) m_Bases.push_back(std::move(base));
    }
    BasesOfBlocks bases;
    for (size_t i = 0; i < m_Bases.size(); ++i)
        for (const auto& block : m_Bases[i].Blocks) bases[block.Get()] = s32(i);
    ListWaypoints(map, bases);
    AssignTrafficToBases(map, bases);
    return hasSeveralGenerators;
}

void CGameCtnChallenge::UpdateBases()
{
    if (Grid) Grid->Bases.UpdateAndFindExtraGenerator(*this);
}

void CMapBases::ListWaypoints(const CGameCtnChallenge& map, const BasesOfBlocks& bases)
{
    m_WaypointBlocks.clear();
    m_TurretGenerators.clear();
    for (const auto& block : map.Blocks) {
        const CGameWaypointSpecialProperty* const waypoint = block->GetWaypointSpecialProperty();
        if (!waypoint || block->IsStart()) continue;
        const auto found = bases.find(block.Get());
        auto& members = waypoint->Tag == "TurretGenerator" ? m_TurretGenerators : m_WaypointBlocks;
        members.push_back({ block, found == bases.end() ? kNoBase : found->second });
    }
}

// If a zone of the traffic is a single square, gives its objects to the first base that has this square, or the cell
// below it.
void CMapBases::AssignTrafficToBases(const CGameCtnChallenge& map, const BasesOfBlocks& bases)
{
    for (const auto& elem : map.Traffic.ElemDescs) {
        // A base exists only if the map has a grid, so this test also guards the use of the grid
        // further down.
        const s32 zone = bases.empty() ? -1 : map.Traffic.FindTrafficZoneSquares(elem->PathId);
        if (zone < 0 || map.Traffic.ZoneSquares[u32(zone)]->Squares.size() != 1) continue;
        const GmNat3& cell = map.Traffic.ZoneSquares[u32(zone)]->Squares[0];
        // One past the last index means that no base was found. If the square lies in base 2 and
        // the cell below in base 0, the objects go to base 0.
        s32 first = s32(m_Bases.size());
        for (const GmNat3& place : { cell, MoveBySide(cell, kDown) })
            if (const auto found = bases.find(map.Grid->GetBlockAt(place)); found != bases.end())
                first = std::min(first, found->second);
        if (first < s32(m_Bases.size())) m_Bases[u32(first)].ElemDescs.push_back(elem);
    }
}

std::unordered_map<const CGameCtnBlock*, u8> CMapBases::GetBaseNumbers(const CGameCtnChallenge& map) const
{
    std::unordered_map<const CGameCtnBlock*, u8> indexes;
    for (size_t i = 0; i < m_Bases.size(); ++i)
        for (const auto& block : m_Bases[i].Blocks) {
            // Numbers are one higher than the index, so base 0 gets 1, and a block without a base
            // has no entry. A free clip next to two bases ends up with the number of the later
            // one, which overwrites the first.
            indexes[block.Get()] = u8(i + 1);
            for (const auto& unit : block->BlockUnits)
                for (u32 face = 0; map.Grid && face <= kDown; ++face)
                    if (const CGameCtnBlock* clip =
                            map.Grid->GetFreeClips().GetFreeClip(unit->GetAbsoluteCoord(), face))
                        indexes[clip] = u8(i + 1);
        }
    return indexes;
}
