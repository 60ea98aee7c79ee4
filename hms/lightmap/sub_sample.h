#pragma once

#include "core/gm/gm.h"

#include <array>

// Several samples make a texel smooth. Returns where the sample of `cell` lies in a `grid` of samples, from the middle
// of the texel, in texels.
inline GmVec2 SubSampleOffset(std::array<u32, 2> cell, std::array<u32, 2> grid)
{
    const auto along = [&](u32 axis) { return (float(cell[axis]) - float(grid[axis] - 1) / 2) / float(grid[axis]); };
    return { along(0), along(1) };
}

// Like SubSampleOffset, but in a grid that is turned a little, so that no two samples share a row or a column.
inline GmVec2 SubSampleOffsetRotated(std::array<u32, 2> cell, std::array<u32, 2> grid)
{
    const GmVec2 offset = SubSampleOffset(cell, grid);
    return { offset.x + offset.y / float(grid[0]), offset.y - offset.x / float(grid[0]) };
}
