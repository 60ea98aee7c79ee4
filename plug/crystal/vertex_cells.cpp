#include "plug/crystal/vertex_cells.h"

#include "core/gm/gm_real.h"

#include <algorithm>

// Cells far apart may share a key.
static u64 GetKey(s64 x, s64 y, s64 z) { return u64(x) * 0x9E3779B97F4A7C15 + u64(y) * 0xC2B2AE3D27D4EB4F + u64(z); }

static bool IsFinite(const GmVec3& v) { return IsRealValid(v.x) && IsRealValid(v.y) && IsRealValid(v.z); }

// The reach is a little wider than asked for, since distances are rounded. Most searches stay within one or two cells.
CCrystalVertexCells::CCrystalVertexCells(float squaredReach)
    : m_SquaredReach(squaredReach),
      m_Reach(1.001 * std::sqrt(ClampReal(squaredReach, 0, std::numeric_limits<float>::max()))),
      m_CellSize(std::max(4 * m_Reach, 1e-4))
{
}

// Round coordinates are common, and lie in the middle of a cell.
s64 CCrystalVertexCells::GetLine(double coordinate) const
{
    return s64(std::clamp(std::floor(coordinate / m_CellSize + 0.5), -1e18, 1e18));
}

void CCrystalVertexCells::Add(CCrystalVertex* vertex)
{
    const GmVec3& at = vertex->Position;
    if (IsFinite(at)) m_Cells.emplace(GetKey(GetLine(at.x), GetLine(at.y), GetLine(at.z)), vertex);
}

CCrystalVertices CCrystalVertexCells::FindAll(const GmVec3& position)
{
    m_Found.clear();
    if (!IsFinite(position)) return {};
    const auto searchCell = [&](u64 key) {
        for (auto [entry, end] = m_Cells.equal_range(key); entry != end; ++entry) {
            const GmVec3& at = entry->second->Position;
            if (entry->second->IsAlive && (at == position || SquaredLength(at - position) < m_SquaredReach))
                m_Found.push_back(entry->second);
        }
    };
    s64 low[3], high[3];
    for (u32 axis = 0; axis < 3; ++axis) {
        low[axis] = GetLine(position[axis] - m_Reach);
        high[axis] = GetLine(position[axis] + m_Reach);
    }
    for (s64 x = low[0]; x <= high[0]; ++x)
        for (s64 y = low[1]; y <= high[1]; ++y)
            for (s64 z = low[2]; z <= high[2]; ++z) searchCell(GetKey(x, y, z));
    return m_Found;
}

CCrystalVertex* CCrystalVertexCells::FindFirst(const GmVec3& position)
{
    const auto rank = [&](const CCrystalVertex* vertex) { return std::pair(vertex->Position != position, vertex->Id); };
    const CCrystalVertices found = FindAll(position);
    return found.empty() ? nullptr : std::ranges::min(found, {}, rank);
}
