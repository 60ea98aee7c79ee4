/*
 * Checks how points and indices lead to cells, and which sides of neighbouring cells count as
 * exposed.
 */
#include "core/gm/gm_byte_grid.h"

#include <gtest/gtest.h>

TEST(ByteGrid, FindsTheCellOfAPoint)
{
    GmByteGrid3 grid;
    grid.Setup({ 32, 8, 32 }, { -64, 0, 0 }, { 4, 3, 2 });
    // For x this is (48 + 64) / 32 = 3.5.
    EXPECT_EQ(grid.GetPlaceInCells({ 48, 4, 32 }), GmVec3({ 3.5f, 0.5f, 1 }));
    grid.Fill(true);
    grid.At(3, 2, 1) = 7;
    EXPECT_EQ(grid.At(3, 2, 0), 1);
    // The last of 24 cells: (3 * 3 + 2) * 2 + 1 = 23.
    EXPECT_EQ(&grid.At(3, 2, 1) - &grid.At(0, 0, 0), 23);
}

TEST(ByteGrid, FindsExposedFaces)
{
    u8 masks[2] = {};
    const u8 full[2] = { 1, 1 };
    EXPECT_EQ(GmGridExposedFaces({ masks, 1 }, { full, 1 }, { 1, 1, 1 }), 6u);
    EXPECT_EQ(masks[0], 0x3F);
    masks[0] = 0;
    // The two cells hide one side each, so 12 - 2 = 10 remain, and the first mask lacks bit 5.
    EXPECT_EQ(GmGridExposedFaces(masks, full, { 1, 1, 2 }), 10u);
    EXPECT_EQ(masks[0], 0x1F);
    // Four cells are announced but two are given, so nothing is counted.
    EXPECT_EQ(GmGridExposedFaces(masks, full, { 1, 2, 2 }), 0u);
}
