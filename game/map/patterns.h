#pragma once

#include "core/class_ids.h"

#include <array>

// A piece of terrain is chosen by its neighbours: by which of the eight cells around it belong to the same ground. A
// pattern holds three rows of three cells: the cell itself in the middle, and its eight neighbours.
using PatternRow = std::array<u8, 3>;
using Pattern3x3 = std::array<u8, 9>;

// The known patterns. The last one is full. Pattern3x3Get also returns it for any larger index.
constexpr u32 kPatternCount = 15, kFullPattern = 14;
const Pattern3x3& Pattern3x3Get(u32 index);
// Turns the pattern counter-clockwise by `turns` quarter turns. Does not turn it if `turns` is above 3.
Pattern3x3 Pattern3x3Rotate(const Pattern3x3& pattern, u32 turns);
inline Pattern3x3 Pattern3x3GetRotated(u32 index, u32 turns) { return Pattern3x3Rotate(Pattern3x3Get(index), turns); }
void Pattern3x3Merge(Pattern3x3& pattern, const Pattern3x3& added);

// Slots are another way to number the cells of a pattern: first the eight neighbours, counter-clockwise, then the cell
// in the middle. This is the index of each slot in a Pattern3x3.
constexpr u8 kPatternSlots[] = { 5, 2, 1, 0, 3, 6, 7, 8, 4 };
inline u8 Pattern3x3GetSlot(const Pattern3x3& pattern, u32 slot) { return slot < 9 ? pattern[kPatternSlots[slot]] : 0; }
inline void Pattern3x3SetSlot(Pattern3x3& pattern, u32 slot, u8 value)
{
    if (slot < 9) pattern[kPatternSlots[slot]] = value;
}

// The rows of cells that can form an edge of a pattern, by number.
constexpr u32 kKnownPatternRowCount = 5;
const PatternRow& PatternRowGet(u32 index); // returns the first row if `index` is too large
u32 PatternRowFind(const PatternRow& row);  // returns kKnownPatternRowCount if `row` is not known

// The sides 0 to 3 are the last column, the first row, the first column and the last row. Edges are read
// counter-clockwise.
PatternRow Pattern3x3GetEdge(const Pattern3x3& pattern, u32 side);
// Returns a pattern that has the row `rowIndex` at one side, from top to bottom or from left to right. The other cells
// are 0.
Pattern3x3 Pattern3x3FromEdgeRow(u32 rowIndex, u32 side);
bool Pattern3x3EdgeHasAny(const Pattern3x3& pattern, u32 side);
inline u32 Pattern3x3EdgeRowIndex(u32 index, u32 turns, u32 side)
{
    return PatternRowFind(Pattern3x3GetEdge(Pattern3x3GetRotated(index, turns), side));
}

struct SPatternMatch {
    u32 Index = 0xFFFFFFFF; // 0xFFFFFFFF: no pattern was found
    u32 Turns = 0;
    s32 Score = 0; // how well the pattern fits; 8 is the best
    bool operator==(const SPatternMatch&) const = default;
};
SPatternMatch Pattern3x3FindExact(const Pattern3x3& mask);

// Within: the pattern may only fill neighbours that the mask fills, too. Covers: it must fill all of these neighbours.
enum class EPatternFit { Within, Covers };
SPatternMatch Pattern3x3FindBest(const Pattern3x3& mask, EPatternFit fit, bool largeZonePatternsOnly);
