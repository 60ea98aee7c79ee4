#include "core/gm/gm_point_cells.h"

#include "core/gm/gm_finite.h"

#include <algorithm>
#include <bit>

static constexpr u32 kNone = 0xFFFFFFFF;

// Searches reach a little further than `reach`, because distances are rounded. A cell is at least eight times as wide
// as the reach, so that most searches stay within one or two cells.
GmPointCells::GmPointCells(double reach, size_t expectedCount)
    : m_Reach(std::clamp(reach * 1.001, 0.0, 1e30)), m_CellSize(std::max(8 * m_Reach, 1e-4))
{
    m_Points.reserve(expectedCount);
    SetListCount(std::bit_ceil(std::max<size_t>(expectedCount, 16)));
}

// Returns the number of the cell along one axis. The coordinate 0, where many points lie, is in the middle of a cell,
// so that searches there stay within this cell. Very far out, neighbouring 32-bit floats are further apart than the
// reach, so each coordinate has a cell of its own.
s64 GmPointCells::GetCellOnAxis(double coordinate) const
{
    const double cell = std::floor(coordinate / m_CellSize + 0.5);
    return std::fabs(cell) < 1e15 ? s64(cell) : std::bit_cast<s32>(float(coordinate));
}

u32 GmPointCells::GetCell(s64 x, s64 y, s64 z)
{
    const u64 mixed = (u64(x) * 0x9E3779B97F4A7C15 ^ u64(y)) * 0xD6E8FEB86659FD93;
    return u32(mixed >> 32) + u32(z); // neighbours along z have their entries in m_LastPoints side by side
}

void GmPointCells::SetListCount(size_t count)
{
    m_LastPoints.assign(count, kNone);
    for (u32 i = 0; i < m_Points.size(); ++i) m_Points[i].Previous = std::exchange(GetLast(m_Points[i].Cell), i);
}

void GmPointCells::Add(const GmVec3& point)
{
    if (m_Points.size() == m_LastPoints.size()) SetListCount(m_LastPoints.size() * 2);
    // A point with a coordinate that is infinite or NaN is near no other point. Such points are spread over all lists,
    // because a single list of them could get so long that it slows down searches.
    const u32 cell = AreFinite(point) ? GetCell(GetCellOnAxis(point.x), GetCellOnAxis(point.y), GetCellOnAxis(point.z))
                                      : u32(m_Points.size());
    m_Points.push_back({ cell, std::exchange(GetLast(cell), u32(m_Points.size())) });
}

const std::vector<u32>& GmPointCells::FindCandidates(const GmVec3& point, u32 first)
{
    m_Found.clear();
    if (!AreFinite(point)) return m_Found;
    s64 low[3], high[3];
    for (u32 axis = 0; axis < 3; ++axis) {
        low[axis] = GetCellOnAxis(point[axis] - m_Reach);
        high[axis] = GetCellOnAxis(point[axis] + m_Reach);
    }
    for (s64 x = low[0]; x <= high[0]; ++x)
        for (s64 y = low[1]; y <= high[1]; ++y)
            for (s64 z = low[2]; z <= high[2]; ++z) {
                const u32 cell = GetCell(x, y, z);
                for (u32 i = GetLast(cell); i != kNone && i >= first; i = m_Points[i].Previous)
                    if (m_Points[i].Cell == cell) m_Found.push_back(i);
            }
    std::ranges::sort(m_Found);
    // Drops the second copy of points that were found twice, as happens if two searched cells have the same number.
    m_Found.erase(std::unique(m_Found.begin(), m_Found.end()), m_Found.end());
    return m_Found;
}
