/*
 * Finds the known pattern, and its number of quarter turns, that fits the filled cells around a
 * cell of ground. The searches compare a mask of zeros and ones with the turned patterns, either
 * for equality or by a score. The edge functions translate between the sides of a pattern and a
 * short list of numbered rows. Patterns and rows are known by their index, so the order of both
 * tables matters.
 */
#include "game/map/patterns.h"

#include "game/map/cells.h"

#include <algorithm>

// clang-format off
static constexpr Pattern3x3 s_Patterns[kPatternCount] = {
    { 1, 1, 1,  1, 1, 1,  1, 1, 0 },
    { 1, 1, 0,  1, 1, 1,  1, 1, 0 },
    { 0, 1, 1,  1, 1, 1,  1, 1, 0 },
    { 0, 1, 0,  1, 1, 1,  1, 1, 0 },
    { 0, 1, 0,  1, 1, 1,  0, 1, 0 },
    { 1, 1, 0,  1, 1, 0,  1, 1, 0 },
    { 0, 1, 0,  1, 1, 0,  1, 1, 0 },
    { 1, 1, 0,  1, 1, 0,  0, 1, 0 },
    { 0, 1, 0,  1, 1, 0,  0, 1, 0 },
    { 0, 0, 0,  1, 1, 0,  1, 1, 0 },
    { 0, 0, 0,  1, 1, 0,  0, 1, 0 },
    { 0, 1, 0,  0, 1, 0,  0, 1, 0 },
    { 0, 0, 0,  0, 1, 0,  0, 1, 0 },
    { 0, 0, 0,  0, 1, 0,  0, 0, 0 },
    { 1, 1, 1,  1, 1, 1,  1, 1, 1 },
};
// clang-format on
static constexpr PatternRow s_Rows[kKnownPatternRowCount] = {
    { 0, 0, 0 }, { 0, 1, 1 }, { 1, 1, 0 }, { 0, 1, 0 }, { 1, 1, 1 }
};
// For each side of a Pattern3x3, the indices of its three cells, counter-clockwise.
static constexpr u8 s_Edges[4][3] = { { 8, 5, 2 }, { 2, 1, 0 }, { 0, 3, 6 }, { 6, 7, 8 } };

const Pattern3x3& Pattern3x3Get(u32 index) { return s_Patterns[std::min(index, kFullPattern)]; }

Pattern3x3 Pattern3x3Rotate(const Pattern3x3& pattern, u32 turns)
{
    Pattern3x3 rotated = pattern;
    for (u32 turn = 0; turns < 4 && turn < turns; ++turn) {
        const Pattern3x3 last = rotated;
        // The cell in row r and column c comes from row c and column 2 - r: cell 0 takes cell 2,
        // and cell 6 takes cell 0. The middle stays.
        for (u32 i = 0; i < 9; ++i) rotated[i] = last[i % 3 * 3 + 2 - i / 3];
    }
    return rotated;
}

void Pattern3x3Merge(Pattern3x3& pattern, const Pattern3x3& added)
{
    for (u32 i = 0; i < 9; ++i)
        if (added[i] == 1) pattern[i] = 1;
}

const PatternRow& PatternRowGet(u32 index) { return s_Rows[index < kKnownPatternRowCount ? index : 0]; }
u32 PatternRowFind(const PatternRow& row) { return u32(std::ranges::find(s_Rows, row) - s_Rows); }

PatternRow Pattern3x3GetEdge(const Pattern3x3& pattern, u32 side)
{
    if (side >= 4) return {};
    return { pattern[s_Edges[side][0]], pattern[s_Edges[side][1]], pattern[s_Edges[side][2]] };
}

Pattern3x3 Pattern3x3FromEdgeRow(u32 rowIndex, u32 side)
{
    Pattern3x3 pattern{};
    if (side >= 4) return pattern;
    const PatternRow& row = PatternRowGet(rowIndex);
    // s_Edges lists sides 0 and 1 upwards and from right to left, so these are reversed. Row 1,
    // (0, 1, 1), at side 0 fills cells 5 and 8, but Pattern3x3GetEdge reads it back as (1, 1, 0),
    // which is row 2.
    const bool isBackwards = side < 2;
    for (u32 i = 0; i < 3; ++i) pattern[s_Edges[side][isBackwards ? 2 - i : i]] = row[i];
    return pattern;
}

bool Pattern3x3EdgeHasAny(const Pattern3x3& pattern, u32 side)
{
    const PatternRow edge = Pattern3x3GetEdge(pattern, side);
    return std::ranges::count(edge, 1) != 0;
}

SPatternMatch Pattern3x3FindExact(const Pattern3x3& mask)
{
    if (mask == s_Patterns[kFullPattern]) return { kFullPattern, 0, 8 };
    // A symmetric pattern matches after several turns, and the fewest turns win. The middle of
    // each pattern is filled, so a mask with an empty middle is not found.
    for (u32 index = 0; index < kFullPattern; ++index)
        for (u32 turns = 0; turns < 4; ++turns)
            if (Pattern3x3GetRotated(index, turns) == mask) return { index, turns, 8 };
    return {};
}

// Rates how well a pattern fits a mask, up to 8. Returns 0 if the pattern breaks the rule `fit`. The cell in the middle
// does not count.
static s32 Score(const Pattern3x3& pattern, const Pattern3x3& mask, EPatternFit fit)
{
    // For Within, each neighbour that only the mask fills costs one point. For Covers, surplus
    // cells cost nothing, so the score is 8 or 0.
    s32 score = 8;
    for (u32 i = 0; i < 9; ++i) {
        if (i == 4 || pattern[i] == mask[i]) continue;
        if (fit == EPatternFit::Covers ? mask[i] : pattern[i]) return 0;
        if (fit == EPatternFit::Within) --score;
    }
    return score;
}

SPatternMatch Pattern3x3FindBest(const Pattern3x3& mask, EPatternFit fit, bool largeZonePatternsOnly)
{
    if (mask == s_Patterns[kFullPattern]) return { kFullPattern, 0, 8 };
    SPatternMatch best;
    for (u32 index = 0; index < kFullPattern; ++index) {
        if (largeZonePatternsOnly && !IsLargeZonePattern(index)) continue;
        for (u32 turns = 0; turns < 4; ++turns) {
            const s32 score = Score(Pattern3x3GetRotated(index, turns), mask, fit);
            // Ties go to the lower index, then to fewer turns. A score of 0 cannot replace the
            // initial result, which means that nothing was found.
            if (score > best.Score) best = { index, turns, score };
        }
    }
    return best;
}
