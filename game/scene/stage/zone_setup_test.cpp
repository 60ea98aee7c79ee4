/*
 * Compares the grid functions with numbers worked out for blocks 32 wide and 8 high, including a
 * map whose three sides differ.
 */
#include "game/scene/stage/zone_setup.h"

#include <gtest/gtest.h>

TEST(ZoneSetup, ComputesPackingAndDecalGridsForAMapSize)
{
    constexpr SCellGeometry cells{ .SquareSize = 32, .SquareHeight = 8 };
    const struct {
        GmNat3 MapSize;
        SVertexPackerGrid Grid;
    } cases[] = {
        { { 32, 32, 32 }, { { 9, 18, 9 }, { 2, 1, 2 }, { 2, 2, 2 } } },
        { { 48, 40, 64 }, { { 13, 26, 17 }, { 2, 1, 2 }, { 2, 6, 2 } } },
    };
    for (const auto& [size, grid] : cases) EXPECT_EQ(GetVertexPackerGrid(size, cells), grid) << size.x;
    const SDecalGrid decals = GetDecalGrid({ 32, 32, 32 }, cells);
    // The map is 32 * 8 = 256 high. Decal cells measure 4 * 32 = 128 and dynamic ones 64, hence 2
    // and 4 layers.
    EXPECT_EQ(GmNat3({ decals.CellCountX, decals.CellCountY, decals.CellCountZ }), GmNat3({ 8, 2, 8 }));
    EXPECT_EQ(GetDynamicDecalGrid({ 32, 32, 32 }, cells).CellCounts, GmNat3({ 16, 4, 16 }));
}
