#pragma once

#include "core/gm/gm.h"

// Finds points near another one without looking at all of them, even where thousands share a coordinate, as in walls
// and floors.
class GmPointCells {
public:
    explicit GmPointCells(double reach, size_t expectedCount = 0);

    void Add(const GmVec3& point); // numbers the points from 0, in the order of the calls
    // Searches the points whose numbers are at least `first`. Returns the numbers of all that are within reach, and of
    // some that are not, in ascending order. The result is valid until the next search.
    const std::vector<u32>& FindCandidates(const GmVec3& point, u32 first = 0);

private:
    struct SPoint {
        u32 Cell;
        u32 Previous; // the number of the point before this one in its list: see m_LastPoints
    };
    s64 GetCellOnAxis(double coordinate) const;
    static u32 GetCell(s64 x, s64 y, s64 z);
    u32& GetLast(u32 cell) { return m_LastPoints[cell & (m_LastPoints.size() - 1)]; }
    void SetListCount(size_t count);

    const double m_Reach, m_CellSize;
    std::vector<SPoint> m_Points;
    // The last point of each list. The points of a cell are in one list, which other cells may share.
    std::vector<u32> m_LastPoints;
    std::vector<u32> m_Found;
};
