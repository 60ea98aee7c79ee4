#include "game/map/patterns.h"

#include <gtest/gtest.h>

TEST(Patterns, TurnCounterClockwise)
{
    const Pattern3x3 turned{ 0, 0, 0, 0, 1, 1, 0, 1, 1 };
    EXPECT_EQ(Pattern3x3GetRotated(9, 1), turned);
    EXPECT_EQ(Pattern3x3Rotate(turned, 3), Pattern3x3Get(9));
}

TEST(Patterns, AreFoundExactlyOrByBestFit)
{
    EXPECT_EQ(Pattern3x3FindExact(Pattern3x3GetRotated(13, 2)), (SPatternMatch{ 13, 0, 8 }));
    EXPECT_EQ(Pattern3x3FindExact({ 1, 0, 1 }), SPatternMatch());
    using enum EPatternFit;
    EXPECT_EQ(Pattern3x3FindBest({}, Within, false), (SPatternMatch{ 13, 0, 8 }));
    EXPECT_EQ(Pattern3x3FindBest(Pattern3x3Get(14), Within, true), (SPatternMatch{ 14, 0, 8 }));
    // The left column and the two lower cells of the middle column are filled. Pattern 0 covers all these cells, and
    // pattern 9 lies within them.
    const Pattern3x3 mask{ 1, 0, 0, 1, 1, 0, 1, 1, 0 };
    EXPECT_EQ(Pattern3x3FindBest(mask, Covers, true), (SPatternMatch{ 0, 0, 8 }));
    EXPECT_EQ(Pattern3x3FindBest(mask, Within, true), (SPatternMatch{ 9, 0, 7 }));
}

// Tries all 512 ways in which a cell and its eight neighbours can be filled.
TEST(Patterns, Match47Of512WaysToFillACellAndItsNeighbours)
{
    u32 count = 0;
    for (u32 bits = 0; bits < 512; ++bits) {
        Pattern3x3 mask;
        for (u32 i = 0; i < 9; ++i) mask[i] = bits >> i & 1;
        const SPatternMatch match = Pattern3x3FindExact(mask);
        if (match == SPatternMatch()) continue;
        EXPECT_EQ(Pattern3x3GetRotated(match.Index, match.Turns), mask);
        ++count;
    }
    EXPECT_EQ(count, 47u);
}

TEST(Patterns, EdgesAreNumberedRowsOfCells)
{
    EXPECT_EQ(PatternRowFind({ 1, 0, 1 }), kKnownPatternRowCount);
    EXPECT_EQ(Pattern3x3EdgeRowIndex(9, 0, 2), 1u); // (0, 1, 1), read downwards, is row 1
    EXPECT_EQ(Pattern3x3EdgeRowIndex(9, 0, 3), 2u); // (1, 1, 0), read from left to right, is row 2
    EXPECT_EQ(Pattern3x3FromEdgeRow(1, 0), (Pattern3x3{ 0, 0, 0, 0, 0, 1, 0, 0, 1 }));
    EXPECT_FALSE(Pattern3x3EdgeHasAny(Pattern3x3Get(9), 1));
}
