/*
 * Stores the units of a map by column and level, and lets later units cover earlier ones in the
 * same cell. SetGridEntry puts the covered unit at the end of the column's CoveredUnits, and
 * ClearGridEntry brings back the newest one of that level. The readers treat a unit that has lost
 * its block as absent.
 */
#include "game/map/grid/block_columns.h"

#include <algorithm>

CBlockColumns::CBlockColumns(const GmNat3& size) : m_Size(size), m_Columns(size_t(size.x) * size.z) {}

// Returns null for a unit without a block, so callers may use `Block` of the result unchecked.
static CGameCtnBlockUnit* GetLive(const CMwNodRef<CGameCtnBlockUnit>& unit)
{
    return unit && unit->Block ? unit.Get() : nullptr;
}

CBlockColumns::SLevel CBlockColumns::GetGridEntry(const GmNat3& cell) const
{
    if (!IsInSize(cell)) return {};
    const SColumn& column = GetColumn(cell.x, cell.z);
    if (cell.y >= column.Levels.size()) return {};
    CGameCtnBlockUnit* const unit = GetLive(column.Levels[cell.y]);
    // Only level 0 falls back on the ground. In a column of one empty level, y = 0 gives the
    // ground's unit, while y = 1 does not exist.
    return { true, unit || cell.y ? unit : GetLive(column.Terrain) };
}

u32 CBlockColumns::GetHeight(u32 x, u32 z) const
{
    return x < m_Size.x && z < m_Size.z ? u32(GetColumn(x, z).Levels.size()) : 0;
}

void CBlockColumns::SetGridEntry(const GmNat3& cell, CGameCtnBlockUnit& unit)
{
    if (!IsInSize(cell)) return;
    SColumn& column = GetColumn(cell.x, cell.z);
    auto& levels = column.Levels;
    if (cell.y >= levels.size()) levels.resize(cell.y + 1);
    const CGameCtnBlockUnit* const former = GetLive(levels[cell.y]);
    // Without this, a unit that is set twice would cover itself.
    if (former == &unit) return;
    // Must come before the assignment below, which drops the reference to the former unit. Ground
    // is not kept, so ClearGridEntry cannot bring it back into the level.
    if (former && !former->Block->IsTerrain()) column.CoveredUnits.emplace_back(cell.y, levels[cell.y]);
    levels[cell.y] = &unit;
}

void CBlockColumns::ClearGridEntry(const GmNat3& cell, const CGameCtnBlockUnit& unit)
{
    if (!IsInSize(cell)) return;
    auto& [terrain, levels, earlierUnits] = GetColumn(cell.x, cell.z);
    // Removes the unit if it is covered, and also units without a block, so that the search below
    // finds only live ones.
    std::erase_if(earlierUnits, [&](const auto& it) { return !GetLive(it.second) || it.second.Get() == &unit; });
    if (cell.y >= levels.size() || levels[cell.y].Get() != &unit) return;
    levels[cell.y] = {};
    // Searches from the back, where the newest units are. If nothing takes the place, empty levels
    // at the top are cut off, but level 0 stays.
    const auto next =
        std::find_if(earlierUnits.rbegin(), earlierUnits.rend(), [&](const auto& it) { return it.first == cell.y; });
    if (next != earlierUnits.rend()) {
        levels[cell.y] = next->second;
        // The base of a reverse iterator points one past its element, hence the - 1.
        earlierUnits.erase(next.base() - 1);
    }
    while (levels.size() > 1 && !levels.back()) levels.pop_back();
}

bool CBlockColumns::HasUnit(const GmNat3& cell, const CGameCtnBlockUnit& unit) const
{
    if (!IsInSize(cell)) return false;
    return GetUnit(cell) == &unit || std::ranges::any_of(GetColumn(cell.x, cell.z).CoveredUnits, [&](const auto& it) {
               return it.first == cell.y && it.second.Get() == &unit;
           });
}

bool CBlockColumns::IsShared(const GmNat3& cell, const CGameCtnBlockInfo* model) const
{
    // Looks only at covered units. If B was placed over A, the result is true for A or null, but
    // false for B.
    return IsInSize(cell) && std::ranges::any_of(GetColumn(cell.x, cell.z).CoveredUnits, [&](const auto& it) {
               return it.first == cell.y && GetLive(it.second) &&
                      (!model || it.second->Block->BlockInfo.Get() == model);
           });
}

CGameCtnBlock* CBlockColumns::GetTerrainBlock(u32 x, u32 z) const
{
    const CGameCtnBlockUnit* const unit = x < m_Size.x && z < m_Size.z ? GetLive(GetColumn(x, z).Terrain) : nullptr;
    return unit ? unit->Block : nullptr;
}

void CBlockColumns::SetTerrain(u32 x, u32 z, CGameCtnBlockUnit* unit)
{
    if (x < m_Size.x && z < m_Size.z) GetColumn(x, z).Terrain = unit;
}
