#pragma once

#include "core/gm/gm.h"

// Finds points near another one without a look at all, also where thousands share a coordinate, as in walls and floors.
class GmPointCells {
public:
    explicit GmPointCells(double reach, size_t expectedCount = 0);

    void Add(const GmVec3& point); // they are numbered from 0 in this order
    // Of those from first up to end: all within reach, and others, in their order. Valid until the next search.
    const std::vector<u32>& Find(const GmVec3& point, u32 first = 0, u32 end = 0xFFFFFFFF);

private:
    struct SPoint {
        u32 Cell;
        u32 Previous; // in the same list
    };
    s64 GetLine(double coordinate) const;
    static u32 GetCell(s64 x, s64 y, s64 z);
    u32& GetLast(u32 cell) { return m_Lasts[cell & (m_Lasts.size() - 1)]; }
    void SetListCount(size_t count);

    const double m_Reach, m_CellSize;
    std::vector<SPoint> m_Points;
    std::vector<u32> m_Lasts; // of each list, its last point. Cells far apart may share one
    std::vector<u32> m_Found;
};
