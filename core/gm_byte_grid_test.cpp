/*
 * Checks how a byte grid maps points to cells.
 */
#include "core/gm_byte_grid.h"

#include <gtest/gtest.h>

TEST(ByteGrid, FindsTheCellOfAPoint)
{
    GmByteGrid3 grid;
    grid.Setup({ 32, 8, 32 }, { -64, 0, 0 }, { 4, 3, 2 });
    EXPECT_EQ(grid.GetCellAt({ 48, 4, 32 }), GmVec3({ 3.5f, 0.5f, 1 }));
    grid.Fill(true);
    grid.At(3, 2, 1) = 7;
    EXPECT_EQ(grid.At(3, 2, 0), 1);
    // Index: 3 + 4 * (2 + 3 * 1).
    EXPECT_EQ(&grid.At(3, 2, 1) - &grid.At(0, 0, 0), 23);
}
