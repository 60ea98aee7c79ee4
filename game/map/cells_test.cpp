/*
 * Checks the grid arithmetic mainly by round trips: an angle, a position, a split cell or a turned
 * pattern is converted and must come back unchanged. Loops cover all directions, sides or
 * patterns, and single cases with fixed numbers pin down the borders, the wrapping and the input
 * that is no direction. The tests share no state.
 */
#include "game/map/cells.h"

#include "tests/nearly.h"

#include <gtest/gtest.h>

TEST(Cells, AngleStepsConvertToAnglesAndBack)
{
    for (u32 dir = 0; dir < 4; ++dir)
        for (u32 sub = 0; sub < 6; ++sub) {
            const SGameCtnAngleSteps steps = { dir, sub };
            EXPECT_EQ(SGameCtnAngleSteps::AngleToSteps(steps.AngleFromSteps()), steps);
            SGameCtnAngleSteps next = steps;
            next.StepAngleUp();
            EXPECT_EQ(next.AngleStepIndex(), (steps.AngleStepIndex() + 1) % 24);
            next.StepAngleDown();
            EXPECT_EQ(next, steps);
            // Holds only for whole directions: 3 steps lie on the border to the next direction,
            // and 4 or 5 are nearer to it.
            if (sub == 0) EXPECT_EQ(DirectionOfAngle(steps.AngleFromSteps()), dir);
        }
    // Rounds up to 24 steps, a full turn, which must come out as North and not as a fifth
    // direction.
    EXPECT_EQ(SGameCtnAngleSteps::AngleToSteps(2 * kPi - 0.01f), SGameCtnAngleSteps());
    // An unknown direction counts as -6 steps here, so 2 more give -4 steps of 15 degrees.
    EXPECT_NEAR((SGameCtnAngleSteps{ kNoDir, 2 }.AngleFromSteps()), -kPi / 3, 1e-6f);
}

TEST(Cells, DirectionsCanBeTurnedReversedAndFollowed)
{
    EXPECT_EQ(DirectionsOfMode(kEast, EAllowedDirs::All), (std::vector<u32>{ kEast, kWest, kSouth, kNorth }));
    EXPECT_EQ(DirectionsOfMode(kEast, EAllowedDirs::OpposedOnly), (std::vector<u32>{ kWest }));
    // Both terms are 0: West is the last direction, and 5 lies past the end.
    EXPECT_EQ(NextCardinal(kWest) + NextCardinal(5), 0u);
    EXPECT_EQ(PrevCardinal(kNorth), kWest);
    EXPECT_EQ(AddCardinal(3, 2), 1u);
    EXPECT_EQ(SubCardinal(0, 3), 1u);
    EXPECT_EQ(OppositeSide(6), kNoDir);
    // Moving down by 2 from height 1 wraps below 0, and moving back must undo the wrap.
    for (u32 side = 0; side < 6; ++side)
        EXPECT_EQ(MoveBySide(MoveBySide({ 5, 1, 5 }, side, 2), OppositeSide(side), 2), GmNat3({ 5, 1, 5 }));
    EXPECT_EQ(MoveBySide({ 5, 1, 5 }, kEast), GmNat3({ 4, 1, 5 }));
    EXPECT_EQ(MoveByEightWay({ 5, 1, 5 }, 3), GmNat3({ 4, 1, 4 }));
    // A distance of 3 shows that the cells need not be neighbours.
    for (u32 dir = 0; dir < 4; ++dir) EXPECT_EQ(DirectionBetween({ 5, 1, 5 }, MoveBySide({ 5, 1, 5 }, dir, 3)), dir);
    EXPECT_EQ(DirectionBetween({ 5, 1, 5 }, { 6, 1, 6 }), kNoDir);
}

TEST(Cells, PositionsFindTheirCells)
{
    const SCellGeometry grid;
    const GmNat3 size = { 10, 4, 10 };
    // x is below the grid and z far beyond it, so both are clamped; 20 / 16 falls in level 1.
    EXPECT_EQ(grid.WorldToCell({ -50, 20, 1e9f }, size), GmNat3({ 0, 1, 9 }));
    EXPECT_EQ(grid.WorldToCell(grid.CellCenterToWorld({ 3, 2, 7 }), size), GmNat3({ 3, 2, 7 }));
    // The position lies exactly on the far borders, 10 * 32 and 4 * 16, which still belong to the
    // grid.
    EXPECT_TRUE(grid.IsWorldInGrid({ 320, 64, 0 }, size));
    EXPECT_FALSE(grid.IsWorldInGrid({ 320, 65, 0 }, size));
    std::vector<GmNat3> cells;
    // x is 0.05 cells past the border of cell 1, less than the margin of 0.1, while z is in the
    // middle of its cell and adds no neighbour.
    grid.CellsTouched({ 2.05f * 32, 0, 3.5f * 32 }, cells, size, 0.1f);
    EXPECT_EQ(cells, (std::vector<GmNat3>{ { 2, 0, 3 }, { 1, 0, 3 } }));
}

TEST(Cells, SubCellsStepAcrossBorders)
{
    const GmNat3 four = { 4, 4, 4 };
    // x is in the last part of its cell and y in the first, so the steps West and down cross into
    // another cell while the others stay inside.
    SGameCtnSubCell sub = SGameCtnSubCell::SplitCell({ 7, 8, 9 }, four);
    EXPECT_EQ(sub, (SGameCtnSubCell{ { 1, 2, 2 }, { 3, 0, 1 } }));
    EXPECT_EQ(sub.CellToSubUnits(four), GmNat3({ 7, 8, 9 }));
    for (u32 side = 0; side < 6; ++side) {
        SGameCtnSubCell moved = sub;
        moved.StepSubUnit(side, four);
        EXPECT_EQ(moved.CellToSubUnits(four), MoveBySide({ 7, 8, 9 }, side)) << side;
    }
}

// Whichever way a block faces, its corners lie on the corners of the cells that it covers.
TEST(Cells, TurnedBlocksCoverTheirCells)
{
    const SCellGeometry grid = { 32, 8, -4 };
    for (u32 x = 1; x < 4; ++x)
        for (u32 z = 1; z < 4; ++z)
            for (u32 dir = 0; dir < 4; ++dir) {
                const GmIso4 location = grid.BlockLocation({ 5, 2, 9 }, dir, { x, 1, z });
                // Two opposite corners of the block's floor. Turning changes which of them is
                // lower on each axis, so Min and Max sort them before the comparison.
                GmVec3 a = GmVec3().MultIso4(location),
                       b = GmVec3{ 32.f * float(x), 0, 32.f * float(z) }.MultIso4(location);
                // Facing East or West swaps the block's extents along x and z.
                const bool isAcross = dir % 2;
                // The cell { 5, 2, 9 } begins at 5 * 32, 2 * 8 - 4 and 9 * 32.
                EXPECT_NEARLY(Min(a, b), GmVec3({ 160, 12, 288 }));
                EXPECT_NEARLY(Max(a, b), GmVec3({ 160 + 32.f * float(isAcross ? z : x), 12,
                                                  288 + 32.f * float(isAcross ? x : z) }));
            }
}

TEST(Cells, FindsSidePatternsInAnyRotation)
{
    EXPECT_EQ(FindSidePattern({ 0, 1, 1, 0 }), (STurnedSidePattern{ 2, 1 }));
    // The four bits of `sides` run through all 16 choices of open sides.
    for (u32 sides = 0; sides < 16; ++sides) {
        const SidePattern pattern = { u8(sides & 1), u8(sides >> 1 & 1), u8(sides >> 2 & 1), u8(sides >> 3) };
        const auto found = FindSidePattern(pattern);
        ASSERT_TRUE(found);
        EXPECT_EQ(RotatedSidePattern(*found), pattern);
    }
    // The patterns hold only 0 and 1, so no rotation matches a 2.
    EXPECT_FALSE(FindSidePattern({ 2, 0, 0, 0 }));
    // The mask leaves 2 of 0xC2, the pattern { 1, 1, 0, 0 }, and one turn opens East and South.
    EXPECT_EQ(UnitSideValue(true, 0xC2, 1, kEast), 1);
    EXPECT_EQ(UnitSideValue(true, 0xC2, 1, kNorth) + UnitSideValue(false, 0xC2, 1, kEast), 0);
}

TEST(Cells, ComparesHeightsWithTheGroundOfAColumn)
{
    using enum EHeightRelation;
    SGameCtnTerrainColumn column = { .Form = SGameCtnTerrainColumn::Flat, .Bottom = 2, .Top = 5 };
    // Expected results for heights 1 to 5. The two forms differ only at `Bottom`, which is
    // OnGround for flat ground and Inside for a slope.
    const EHeightRelation flat[] = { Below, OnGround, Inside, Inside, Above },
                          slope[] = { Below, Inside, Inside, Inside, Above };
    for (s32 y = 1; y <= 5; ++y) EXPECT_EQ(HeightRelation(column, y), flat[y - 1]) << y;
    EXPECT_TRUE(IsOnClipHeight(column, kNorth, 2));
    EXPECT_FALSE(IsOnClipHeight(column, kUp, 2));
    column.Form = SGameCtnTerrainColumn::Slope;
    for (s32 y = 1; y <= 5; ++y) EXPECT_EQ(HeightRelation(column, y), slope[y - 1]) << y;
    column.ChildEdgeHeight = 4;
    column.EdgePatternRow = 4;
    EXPECT_TRUE(IsOnClipHeight(column, kNorth, 4));
    // Row 1 connects at `Bottom`, so the ChildEdgeHeight of 4 no longer counts.
    column.EdgePatternRow = 1;
    EXPECT_TRUE(IsOnClipHeight(column, kNorth, 2));
    EXPECT_FALSE(IsOnClipHeight(column, kNorth, 4));
    // A default column has the form Other, which has no ground at any height.
    EXPECT_EQ(HeightRelation({}, 0), NoGround);
}
