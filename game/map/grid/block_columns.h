#pragma once

#include "game/map/blocks/block.h"

// Which block stands in each cell of a map. A unit is the part of a block that lies in one cell. Most of a map is air:
// a column has only as many levels as its highest unit needs.
class CBlockColumns {
public:
    explicit CBlockColumns(const GmNat3& size);

    bool IsInSize(const GmNat3& cell) const { return cell.x < m_Size.x && cell.y < m_Size.y && cell.z < m_Size.z; }
    struct SLevel {
        bool Exists = false;
        CGameCtnBlockUnit* Unit = nullptr; // null if the cell is empty, but see GetGridEntry for level 0
    };
    // If a cell in level 0 is empty, `Unit` belongs to the ground of the column, even if the ground lies higher.
    SLevel GetGridEntry(const GmNat3& cell) const;
    CGameCtnBlockUnit* GetUnit(const GmNat3& cell) const { return GetGridEntry(cell).Unit; }
    u32 GetHeight(u32 x, u32 z) const; // how many levels the column has, up to its highest unit

    // SetGridEntry and ClearGridEntry do nothing outside the map. Blocks may share a cell: GetUnit returns the last one
    // until it is removed. Ground does not share cells.
    void SetGridEntry(const GmNat3& cell, CGameCtnBlockUnit& unit);
    void ClearGridEntry(const GmNat3& cell, const CGameCtnBlockUnit& unit);
    // Returns whether `unit` is in the cell, even if GetUnit returns another unit there.
    bool HasUnit(const GmNat3& cell, const CGameCtnBlockUnit& unit) const;
    // Returns whether a block of `model`, or any block if that is null, shares the cell with the unit that GetUnit
    // returns.
    bool IsShared(const GmNat3& cell, const CGameCtnBlockInfo* model) const;

    // The block that is the ground of a column, wherever it stands there.
    CGameCtnBlock* GetTerrainBlock(u32 x, u32 z) const;
    void SetTerrain(u32 x, u32 z, CGameCtnBlockUnit* unit);

private:
    struct SColumn {
        CMwNodRef<CGameCtnBlockUnit> Terrain;
        std::vector<CMwNodRef<CGameCtnBlockUnit>> Levels{ 1 };
        // Units that share a cell with a unit that came later, each with its level.
        std::vector<std::pair<u32, CMwNodRef<CGameCtnBlockUnit>>> CoveredUnits;
    };
    SColumn& GetColumn(u32 x, u32 z) { return m_Columns[size_t(x) * m_Size.z + z]; }
    const SColumn& GetColumn(u32 x, u32 z) const { return m_Columns[size_t(x) * m_Size.z + z]; }

    GmNat3 m_Size;
    std::vector<SColumn> m_Columns;
};
