/*
 * Lays out the samples of a pixel in a grid and weighs them for a filter. SFxSampleGrid lists the
 * cells in drawing order; SFxSampleFilter then computes one kernel per axis over three pixels, and
 * multiplies both to weigh a cell.
 */
#include "scene/effects/view/sample_grid.h"

#include <algorithm>
#include <bit>

static std::vector<SHmsNat2> GetRowsOfCells(SHmsNat2 size)
{
    std::vector<SHmsNat2> cells;
    for (u32 y = 0; y < size.y; ++y)
        for (u32 x = 0; x < size.x; ++x) cells.push_back({ x, y });
    return cells;
}

// Returns the cell of a sample from its number `order`. The bits of the number go to x and y in turn, in reverse order,
// so that successive samples lie far apart.
static SHmsNat2 GetCellFromOrder(u32 order, u32 bitCount)
{
    // With two bits per axis, the numbers 0 to 4 give the cells (0, 0), (2, 0), (0, 2), (2, 2) and
    // (1, 0).
    SHmsNat2 cell;
    for (u32 i = 0; i < bitCount; ++i) {
        cell.x |= (order >> (2 * i) & 1) << (bitCount - 1 - i);
        cell.y |= (order >> (2 * i + 1) & 1) << (bitCount - 1 - i);
    }
    return cell;
}

SFxSampleGrid::SFxSampleGrid(SHmsNat2 size)
    : Size{ std::clamp(size.x, 1u, kMaxPerAxis), std::clamp(size.y, 1u, kMaxPerAxis) }
{
    if (Size.x != Size.y || Size.x == 1) {
        Cells = GetRowsOfCells(Size);
        return;
    }
    // The bits are rounded up, so cells outside the grid are dropped: a size of 3 needs 2 bits,
    // tries 16 numbers and keeps 9.
    const u32 bitCount = u32(std::bit_width(Size.x - 1));
    for (u32 order = 0; order < 1u << 2 * bitCount; ++order) {
        const SHmsNat2 cell = GetCellFromOrder(order, bitCount);
        if (cell.x < Size.x && cell.y < Size.y) Cells.push_back(cell);
    }
}

SFxSampleFilter::SFxSampleFilter(const SFxSampleGrid& grid, EGxFilter kind, const SGxFilterParams& params)
{
    const float width = kind == EGxFilter::Box ? 3 : 6;
    Across = ComputeGxKernel(kind, params, width, 3 * grid.Size.x);
    Down = ComputeGxKernel(kind, params, width, 3 * grid.Size.y);
}

std::array<float, 9> SFxSampleFilter::GetWeightsOf3x3Pixels(SHmsNat2 cell) const
{
    const u32 columns = u32(Across.size()) / 3, rows = u32(Down.size()) / 3;
    std::array<float, 9> weights;
    // In a 4 x 4 grid, i = 5 is row 1, column 2, and takes Across[8 + cell.x] and Down[4 +
    // cell.y].
    for (u32 i = 0; i < 9; ++i) weights[i] = Across[i % 3 * columns + cell.x] * Down[i / 3 * rows + cell.y];
    return weights;
}
