#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"

#include <span>

// A byte for each cell of a box in space.
class GmByteGrid3 {
public:
    void Setup(const GmVec3& cellSize, const GmVec3& origin, const GmNat3& count, u32 unusedValue = 0)
    {
        CellSize = cellSize;
        Origin = origin;
        Extra = unusedValue;
        m_Count = count;
        m_Cells.assign(size_t(count.x) * count.y * count.z, 0);
    }
    void Fill(bool flag) { m_Cells.assign(m_Cells.size(), flag); }

    const GmNat3& GetCount() const { return m_Count; }
    u8& At(u32 i, u32 j, u32 k) { return m_Cells[(size_t(i) * m_Count.y + j) * m_Count.z + k]; }
    // The whole parts of the result name the cell, the fractions name the place in it.
    GmVec3 GetPlaceInCells(const GmVec3& p) const
    {
        return { (p.x - Origin.x) / CellSize.x, (p.y - Origin.y) / CellSize.y, (p.z - Origin.z) / CellSize.z };
    }

    GmVec3 CellSize{ 1, 1, 1 }, Origin; // `Origin` is the corner of the first cell
    u32 Extra = 0;

private:
    GmNat3 m_Count;
    CFastArray<u8> m_Cells;
};

// A byte for each cell of the ground, and one for all that lies outside. Points are (x, z).
struct SByteGrid2d {
    // A point that lies less than a cell before the origin belongs to the first cell.
    bool Contains(GmVec2 point) const { return FindCell(point); }
    u8 CellAt(GmVec2 point) const;

    GmVec2 CellSize{ 1, 1 }, Origin;
    u32 CountX = 0, CountZ = 0;
    u8 Default = 0;
    CFastArray<u8> Cells; // row by row: x runs fastest

private:
    const u8* FindCell(GmVec2 point) const;
};

// Finds the faces of full cells that no other full cell covers, and returns their number. The mask of a cell gets bit
// 2k for its lower side along axis k, and bit 2k + 1 for the upper one. The last axis runs fastest.
u32 GmGridExposedFaces(std::span<u8> masks, std::span<const u8> cells, const GmNat3& count);
