/*
 * Splits polygons into triangles by two separate rules. TriangulateWithoutOverlaps flattens the
 * corners to two axes, adds a fan if the outline is convex, and otherwise cuts off ears on a
 * linked ring of corners. That search keeps a grid of the corners that point inwards and a budget
 * of tests, so that it also ends for a tangled outline. TriangulatePolygon compares turns in 3D on
 * a ring of its own.
 */
#include "plug/model/mesh/triangulation.h"

#include <algorithm>
#include <set>

namespace {

struct SPoint {
    double x, y;
    bool operator==(const SPoint&) const = default;
};

// Returns twice the area of a triangle, positive if it runs counter-clockwise.
double GetArea(const SPoint& a, const SPoint& b, const SPoint& c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// A polygon seen along its normal's longest axis, from the side where it runs counter-clockwise.
class CFlatPolygon {
public:
    // Needs at least two corners. The cross products of the fan around corner 0 add up to a normal
    // whose length is twice the area, for a concave outline too.
    explicit CFlatPolygon(std::span<const GmVec3> corners) : m_Corners(corners)
    {
        GmVec3 normal, side = corners[1] - corners[0];
        for (const GmVec3& corner : corners.subspan(2)) {
            const GmVec3 next = corner - corners[0];
            normal += Cross(side, next);
            side = next;
        }
        const GmVec3 size = Abs(normal);
        const u32 axis = size.x > size.y && size.x > size.z ? 0 : size.y > size.z ? 1 : 2;
        // Taking the axes in the cycle x, y, z keeps the sense of rotation, and the swap mirrors
        // the view if the normal points down its axis. A normal of (0, -1, 0) selects axis 1, then
        // z and x, and after the swap x and z.
        m_AxisX = (axis + 1) % 3;
        m_AxisY = (axis + 2) % 3;
        if (normal[axis] < 0) std::swap(m_AxisX, m_AxisY);
    }

    u32 Count() const { return u32(m_Corners.size()); }
    SPoint operator[](u32 corner) const { return { m_Corners[corner][m_AxisX], m_Corners[corner][m_AxisY] }; }

    bool IsConvex() const
    {
        // Starting at 0 records inward turns alone. The tolerance grows with the square of the
        // size, as areas do: a unit square has a squared diagonal of 2, so turns down to -2e-9
        // pass as straight.
        double squaredSize = 0, smallestTurn = 0;
        SPoint a = (*this)[Count() - 2], b = (*this)[Count() - 1];
        for (u32 i = 0; i < Count(); ++i) {
            const SPoint c = (*this)[i];
            squaredSize = std::max(squaredSize, (c.x - a.x) * (c.x - a.x) + (c.y - a.y) * (c.y - a.y));
            smallestTurn = std::min(smallestTurn, GetArea(a, b, c));
            a = std::exchange(b, c);
        }
        return smallestTurn >= -1e-9 * squaredSize;
    }

private:
    std::span<const GmVec3> m_Corners;
    u32 m_AxisX, m_AxisY;
};

// Cuts off a corner if it points outwards and no other corner lies in the triangle between it and its two neighbours.
// It is enough to test the corners that point inwards, and a grid finds those that are near.
class CEarCutter {
public:
    explicit CEarCutter(const CFlatPolygon& polygon);
    void Cut(std::vector<std::array<u32, 3>>& triangles);

private:
    struct SCorner {
        SPoint Point;
        u32 Previous, Next;
        bool IsCut = false;
    };
    double GetTurn(const SCorner& corner) const
    {
        return GetArea(m_Corners[corner.Previous].Point, corner.Point, m_Corners[corner.Next].Point);
    }
    // Without the clamp, a point on the far edge, where the product equals m_LineCount, would land
    // one line past the grid.
    u32 GetLine(double distance) const { return u32(std::clamp(distance * m_LinesPerUnit, 0.0, m_LineCount - 1.0)); }
    bool IsEar(const SCorner& corner);
    void AddInward(u32 corner)
    {
        const SPoint& point = m_Corners[corner].Point;
        m_Cells[GetLine(point.y - m_Low.y) * m_LineCount + GetLine(point.x - m_Low.x)].push_back(corner);
    }
    u32 FindLeastCorner(u32 first, u32 count);

    std::vector<SCorner> m_Corners;
    SPoint m_Low;
    u32 m_LineCount; // the number of the grid's rows, and also of its columns
    double m_LinesPerUnit = 0;
    std::vector<std::vector<u32>> m_Cells;
    u64 m_TestsLeft; // limits the work for a tangled polygon, where the grid does not help
};

CEarCutter::CEarCutter(const CFlatPolygon& polygon) : m_Low(polygon[0]), m_TestsLeft(u64(1000) * polygon.Count())
{
    const u32 count = polygon.Count();
    SPoint high = m_Low;
    for (u32 i = 0; i < count; ++i) {
        const SPoint point = polygon[i];
        m_Corners.push_back({ point, (i + count - 1) % count, (i + 1) % count });
        m_Low = { std::min(m_Low.x, point.x), std::min(m_Low.y, point.y) };
        high = { std::max(high.x, point.x), std::max(high.y, point.y) };
    }
    std::vector<u32> inward;
    for (u32 i = 0; i < count; ++i)
        if (GetTurn(m_Corners[i]) < 0) inward.push_back(i);

    // Makes about as many cells as there are inward corners: 1000 of them give 31 + 1 = 32 lines
    // and 1024 cells. If the points coincide, m_LinesPerUnit stays 0 and GetLine returns 0.
    m_LineCount = u32(std::sqrt(inward.size())) + 1;
    const double size = std::max(high.x - m_Low.x, high.y - m_Low.y);
    if (size > 0) m_LinesPerUnit = m_LineCount / size;
    m_Cells.resize(size_t(m_LineCount) * m_LineCount);
    for (const u32 i : inward) AddInward(i);
}

bool CEarCutter::IsEar(const SCorner& corner)
{
    const SPoint a = m_Corners[corner.Previous].Point, b = corner.Point, c = m_Corners[corner.Next].Point;
    if (!(GetArea(a, b, c) > 0)) return false;
    const auto [left, right] = std::minmax({ a.x, b.x, c.x });
    const auto [bottom, top] = std::minmax({ a.y, b.y, c.y });
    const u32 firstColumn = GetLine(left - m_Low.x), lastColumn = GetLine(right - m_Low.x);
    for (u32 row = GetLine(bottom - m_Low.y); row <= GetLine(top - m_Low.y); ++row)
        for (u32 column = firstColumn; column <= lastColumn; ++column) {
            const std::vector<u32>& cell = m_Cells[row * m_LineCount + column];
            // The extra one makes empty cells use up the budget too. Subtracting at most what is
            // left keeps the unsigned number from wrapping.
            m_TestsLeft -= std::min<u64>(m_TestsLeft, cell.size() + 1);
            if (!m_TestsLeft) return false;
            for (const u32 i : cell) {
                const SPoint& p = m_Corners[i].Point;
                // Cut corners stay in their cells, so they are skipped here. A point that
                // coincides with a corner of the triangle must not block it, as outlines that
                // touch themselves have such points.
                if (m_Corners[i].IsCut || p == a || p == b || p == c) continue;
                if (GetArea(a, b, p) >= 0 && GetArea(b, c, p) >= 0 && GetArea(c, a, p) >= 0) return false;
            }
        }
    return true;
}

// Returns the corner without which the outline changes least.
u32 CEarCutter::FindLeastCorner(u32 first, u32 count)
{
    m_TestsLeft -= std::min<u64>(m_TestsLeft, count);
    u32 least = first;
    for (u32 corner = first; count--; corner = m_Corners[corner].Next)
        if (std::fabs(GetTurn(m_Corners[corner])) < std::fabs(GetTurn(m_Corners[least]))) least = corner;
    return least;
}

// Example: in (0, 0), (4, 0), (1, 1), (0, 4), corner 1 has a turn of 4, and the one inward corner,
// 2, is its neighbour, so (0, 1, 2) is cut off. Three corners are left, and the fan from corner 2
// adds (2, 3, 0).
void CEarCutter::Cut(std::vector<std::array<u32, 3>>& triangles)
{
    u32 left = u32(m_Corners.size()), corner = 1;
    for (u32 sinceLastEar = 0; left > 3 && m_TestsLeft;) {
        // whether no corner can be cut off: the outline crosses itself, or has become a line
        const bool isStuck = sinceLastEar == left;
        if (isStuck) corner = FindLeastCorner(corner, left);
        SCorner& ear = m_Corners[corner];
        if (isStuck || IsEar(ear)) {
            // A forced cut at an inward corner adds no triangle, because that triangle would face
            // the wrong way.
            if (GetTurn(ear) >= 0) triangles.push_back({ ear.Previous, corner, ear.Next });
            m_Corners[ear.Previous].Next = ear.Next;
            m_Corners[ear.Next].Previous = ear.Previous;
            ear.IsCut = true;
            --left;
            sinceLastEar = 0;
            // Cutting a true ear narrows the angles at its neighbours, so new inward corners can
            // arise just from a forced cut. A repeated entry costs one more test but changes no
            // result.
            for (const u32 neighbour : { ear.Previous, ear.Next })
                if (isStuck && GetTurn(m_Corners[neighbour]) < 0) AddInward(neighbour);
        } else
            ++sinceLastEar;
        corner = ear.Next;
    }
    // Makes a fan of triangles of what is left: one triangle, or an outline that is too tangled for the tests above.
    const u32 first = corner;
    for (corner = m_Corners[first].Next; left > 2; --left) {
        const u32 next = m_Corners[corner].Next;
        triangles.push_back({ first, corner, next });
        corner = next;
    }
}

} // namespace

void TriangulateWithoutOverlaps(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* triangles)
{
    const u32 count = u32(corners.size());
    if (count > 3)
        if (const CFlatPolygon polygon(corners); !polygon.IsConvex()) return CEarCutter(polygon).Cut(*triangles);
    for (u32 i = 2; i < count; ++i) triangles->push_back({ 0, i - 1, i });
}

void TriangulatePolygon(std::span<const GmVec3> corners, std::vector<std::array<u32, 3>>* maybeOverlappingTriangles)
{
    struct SCorner {
        u32 Previous, Next;
        bool IsOutward;
    };
    u32 left = u32(corners.size());
    std::vector<SCorner> ring(left);
    const auto turnAt = [&](u32 i) {
        return Cross(corners[ring[i].Previous] - corners[i], corners[ring[i].Next] - corners[i]);
    };
    for (u32 i = 0; i < left; ++i) ring[i] = { (i + left - 1) % left, (i + 1) % left, false };
    if (left < 3) return;
    // Corner 0 counts as outward at first. If fewer than half of the corners turn the same way, it
    // must be the one that points inwards, and the flags and the reference vector are reversed
    // together.
    GmVec3 normal = turnAt(0);
    for (u32 i = 0; i < left; ++i) ring[i].IsOutward = Dot(turnAt(i), normal) >= 0;
    if (u32(std::ranges::count(ring, true, &SCorner::IsOutward)) < left / 2) {
        for (SCorner& corner : ring) corner.IsOutward = !corner.IsOutward;
        normal = -normal;
    }

    // The set is sorted, so begin() is the ear with the lowest number, which fixes the order of
    // the triangles.
    std::set<u32> ears;
    const auto updateEar = [&](u32 i) {
        if (ring[i].IsOutward && !ring[ring[i].Next].IsOutward)
            ears.insert(i);
        else
            ears.erase(i);
    };
    for (u32 i = 0; i < left; ++i) updateEar(i);
    u32 first = 0;
    for (; left >= 3 && !ears.empty(); --left) {
        const u32 ear = *ears.begin();
        const auto [previous, next, isOutward] = ring[ear];
        maybeOverlappingTriangles->push_back({ previous, ear, next });
        ears.erase(ear);
        ring[previous].Next = next;
        ring[next].Previous = previous;
        for (u32 i : { previous, next }) ring[i].IsOutward = Dot(turnAt(i), normal) >= 0;
        // Being an ear depends on a corner's own flag and on that of the next corner, so the
        // corner before `previous` can change as well.
        for (u32 i : { ring[previous].Previous, previous, next }) updateEar(i);
        // The fan below starts at `first`, which therefore has to stay on the ring.
        if (ear == first) first = next;
    }
    for (u32 corner = ring[first].Next; left >= 3; --left, corner = ring[corner].Next)
        maybeOverlappingTriangles->push_back({ first, corner, ring[corner].Next });
}
