#include "plug/crystal/gx_surf_quad_height.h"

#include "core/archive.h"

static void ComputeSlopesAt(GxSurfQuadHeight::SGrid& grid, u32 row, u32 column)
{
    const u32 left = column - (column > 0), right = column + (column + 1 < grid.Columns);
    const u32 above = row - (row > 0), below = row + (row + 1 < grid.Rows);
    const float leftHeight = grid.At(row, left).Height, rightHeight = grid.At(row, right).Height;
    GxSurfQuadHeight::SPoint& point = grid.At(row, column);
    point.RowSlope = rightHeight - leftHeight;
    point.ColumnSlope = grid.At(below, column).Height - grid.At(above, column).Height;

    // If a point has neighbours on both sides, the difference between their heights covers two cells. This difference
    // is halved for points on the rim of the grid, but not for those inside.
    const bool isAmidRow = right - left == 2, isAmidColumn = below - above == 2;
    if (isAmidRow && !isAmidColumn)
        point.RowSlope /= 2;
    else if (isAmidColumn && !isAmidRow)
        point.ColumnSlope /= 2;
    else if (point.Height < leftHeight && point.Height < rightHeight)
        point.RowSlope = leftHeight - point.Height;
}

void GxSurfQuadHeight::SetDefault()
{
    Grids = { { 3, 3, std::vector<SPoint>(9) } };
    Grids[0].At(1, 1).Height = 0.2f;
    ComputeSlopes();
}

void GxSurfQuadHeight::ComputeSlopes()
{
    for (SGrid& grid : Grids)
        for (u32 row = 0; row < grid.Rows; ++row)
            for (u32 column = 0; column < grid.Columns; ++column) ComputeSlopesAt(grid, row, column);
}

void GxSurfQuadHeight::Archive(CClassicArchive& archive)
{
    if (!archive.IsWriting) SetDefault();
}
