/*
 * Samples a grid of cells laid over a rectangle. A point is turned into a position in cells, then
 * either blended from the four cells around it or given the nearest one; the subclasses supply the
 * cells through GetCell. GmField2 holds them in an array, while GmField2Packed walks a tree and
 * unpacks a leaf. In GmField2 the counts must match the array, which is indexed without a check.
 */
#include "core/gm/gm_field.h"

#include "core/archive.h"

#include <algorithm>

// Returns where a point lies along one axis, in cells, or a negative number outside.
static float CellsAlong(float x, float min, float max, u32 count)
{
    const float share = 1 / (max - min) * (x - min);
    // A rectangle without width makes the share infinite or NaN, which fails these tests and
    // counts as outside.
    return share >= 0 && share <= 1 && count > 0 ? float(count) * share : -1;
}

bool GmField2Base::GetCorners(GmVec2 point, SBilinearCells* cells) const
{
    const float x = CellsAlong(point.x, Rect.XMin, Rect.XMax, m_CountX);
    const float y = CellsAlong(point.y, Rect.YMin, Rect.YMax, m_CountY);
    if (x < 0 || y < 0) return false;
    const float left = std::nearbyint(x - 0.5f), top = std::nearbyint(y - 0.5f), fx = x - left, fy = y - top;
    // A cell's value applies at its lower corner. The last cell has no neighbour beyond it, so its
    // value holds up to the edge: with 2 cells, x = 1.5 gives i0 = i1 = 1.
    const u32 i0 = std::min(u32(left), m_CountX - 1), i1 = std::min(i0 + 1, m_CountX - 1);
    const u32 j0 = std::min(u32(top), m_CountY - 1), j1 = std::min(j0 + 1, m_CountY - 1);
    *cells = { { GetCell(i0, j0), GetCell(i1, j0), GetCell(i0, j1), GetCell(i1, j1) },
               { (1 - fy) * (1 - fx), (1 - fy) * fx, fy * (1 - fx), fy * fx } };
    return true;
}

float GmField2Base::GetScalar(GmVec2 point) const
{
    SBilinearCells c;
    if (!GetCorners(point, &c)) return Default.Length;
    float sum = 0;
    for (u32 i = 0; i < 4; ++i) sum += c.Weights[i] * c.Cells[i].Length;
    return sum;
}

// Adds the cells up as vectors. The mean of their angles would be wrong near a half turn: the mean of 179 and -179
// degrees is 0.
GmField2Base::SCell GmField2Base::GetVector(GmVec2 point) const
{
    SBilinearCells c;
    if (!GetCorners(point, &c)) return Default;
    GmVec2 sum;
    for (u32 i = 0; i < 4; ++i) {
        const auto [length, angle] = c.Cells[i];
        // Angles are measured from +y towards +x, hence the sine for x here and atan2(x, y) below.
        sum = sum + GmVec2{ length * std::sin(angle), length * std::cos(angle) } * c.Weights[i];
    }
    return { std::sqrt(Dot(sum, sum)), std::atan2(sum.x, sum.y) };
}

// Unlike the blended lookups, this gives a point outside the rectangle the closest cell at the
// edge.
GmField2Base::SCell GmField2Base::GetNearestValue(GmVec2 point) const
{
    if (m_CountX == 0 || m_CountY == 0) return Default;
    const auto nearest = [](float x, float min, float max, u32 count) {
        const float cells = std::nearbyint(float(count) * (1 / (max - min) * (x - min)));
        // The minimum is taken in double because float could round a last index above 2^24 up,
        // past the end. NaN fails the comparison and gives 0.
        return cells > 0 ? u32(std::min(double(cells), double(count - 1))) : 0;
    };
    return GetCell(nearest(point.x, Rect.XMin, Rect.XMax, m_CountX), nearest(point.y, Rect.YMin, Rect.YMax, m_CountY));
}

GmVec2 GmField2Base::GetCellSize() const
{
    return { (Rect.XMax - Rect.XMin) / float(m_CountX), (Rect.YMax - Rect.YMin) / float(m_CountY) };
}

GmVec2 GmField2Base::GetCellCorner(u32 i, u32 j) const
{
    return { Rect.XMin + (Rect.XMax - Rect.XMin) * float(i) / float(m_CountX),
             Rect.YMin + (Rect.YMax - Rect.YMin) * float(j) / float(m_CountY) };
}

void GmField2::SetCounts(u32 countX, u32 countY)
{
    if (countX == m_CountX && countY == m_CountY) return;
    m_CountX = countX;
    m_CountY = countY;
    m_Cells.assign(size_t(countX) * countY, {});
}

// Where the vectors of the cells cancel out, the direction is the weighted mean of their angles.
GmField2Base::SCell GmField2::GetVector(GmVec2 point) const
{
    SCell vector = GmField2Base::GetVector(point);
    SBilinearCells c;
    if (vector.Length >= 1e-5f || !GetCorners(point, &c)) return vector;
    vector.Angle = 0;
    for (u32 i = 0; i < 4; ++i) vector.Angle += c.Weights[i] * c.Cells[i].Angle;
    return vector;
}

void GmField2::Archive(CClassicArchive& archive)
{
    u32 version = 2;
    archive.DoNat32(&version);
    for (float* value : { &Min, &Max, &Default.Length, &Default.Angle, &Rect.XMin, &Rect.YMin, &Rect.XMax, &Rect.YMax })
        archive.DoReal(value);
    // If the cells cannot be read, the field is left without any.
    u32 countX = std::exchange(m_CountX, 0), countY = std::exchange(m_CountY, 0);
    // Writing takes this path too: the cells move out here and return at the end.
    CFastArray<SCell> cells = std::exchange(m_Cells, {});
    archive.DoNat32(&countX);
    archive.DoNat32(&countY);
    archive.DoArray(&cells);
    // The product is taken in 64 bits, so that huge counts cannot wrap round to a matching size.
    if (cells.size() != u64(countX) * countY) archive.ThrowCorrupted("Corrupted field: the number of cells is wrong");
    m_CountX = countX;
    m_CountY = countY;
    m_Cells = std::move(cells);
}

// Keeps the shift in FindLeaf below 32, the width of u32.
static constexpr u8 kMaxDepth = 32;

GmField2Packed::GmField2Packed(u8 depth, std::vector<u32> nodes, u32 countX, u32 countY)
    : m_Depth(std::min(depth, kMaxDepth)), m_Nodes(std::move(nodes))
{
    m_CountX = countX;
    m_CountY = countY;
}

// Marks a leaf. In other nodes, the value is the distance in the array to the child for the upper
// half.
static constexpr u32 kLeaf = 0x80000000;

GmField2Base::SCell GmField2Packed::GetCell(u32 i, u32 j) const
{
    const u32 index = FindLeaf(i, j);
    if (index >= m_Nodes.size()) return Default;
    const u32 leaf = m_Nodes[index];
    // Seven bits scale the length from Min to Max, and eight bits the angle from -pi to pi.
    return { Min + (Max - Min) * float(leaf >> 8 & 0x7F) / 127, float(leaf & 0xFF) / 255 * (2 * kPi) - kPi };
}

// With depth 2, cell (3, 1) goes to the upper half at x = 2, the lower half at y = 2, then the
// upper half at x = 3, unless a leaf comes first.
u32 GmField2Packed::FindLeaf(u32 i, u32 j) const
{
    const auto halfAt = [this](u32 level) { return level < m_Depth ? 1u << (m_Depth - 1 - level) : 0; };
    const u32 place[] = { i, j };
    u32 middle[] = { halfAt(0), halfAt(0) };
    u32 index = 0;
    for (u32 step = 0; index < m_Nodes.size() && !(m_Nodes[index] & kLeaf); ++step) {
        const u32 axis = step % 2, half = halfAt(step / 2 + 1);
        if (place[axis] < middle[axis]) {
            middle[axis] -= half;
            ++index; // the node of the lower half directly follows its parent
        } else {
            middle[axis] += half;
            // A step of at least 1 makes the index grow, so that the loop ends even on a node of
            // 0.
            index += std::max(m_Nodes[index], 1u);
        }
    }
    return index;
}
