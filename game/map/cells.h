#pragma once

#include "core/gm/gm.h"

#include <array>
#include <optional>

// The grid that blocks stand on: directions, cells, and where cells are in the world.

enum ECardinalDir : u32 { kNorth, kEast, kSouth, kWest };
template <>
inline constexpr SMwEnum EnumOf<ECardinalDir> = { "CardinalDirections", { "North", "East", "South", "West" } };

enum class EAllowedDirs : u32 { Same, Symmetrical, All, OpposedOnly, PerpendicularOnly };
template <>
inline constexpr SMwEnum EnumOf<EAllowedDirs> = {
    "MultiDirEnum", { "Same Dir", "Symmetrical Dir", "All Dir", "Opposed Dir only", "Perpendicular Dir only" }
};

// Files and tools may hold any number as a direction, so the functions below accept any number.
constexpr u32 kNoDir = 0xFFFFFFFF;

// Returns the quarter turns about y that lead from North to `dir`, or kNoDir if `dir` is none of the four directions.
u32 RotationIndex(u32 dir);
float DirectionToAngle(u32 dir);   // 0 if `dir` is no direction
u32 DirectionOfAngle(float angle); // `angle`: from -pi to pi; returns 4 if it is not a number
u32 DirectionOfRotation(const GmQuat& rotation);
inline u32 NextCardinal(u32 dir) { return s32(dir) < 3 ? dir + 1 : 0; }
inline u32 PrevCardinal(u32 dir) { return s32(dir) > 0 ? dir - 1 : 3; }
inline u32 AddCardinal(u32 a, u32 b) { return s32(a + b) >= 4 ? a + b - 4 : a + b; }
inline u32 SubCardinal(u32 a, u32 b) { return s32(a) < s32(b) ? a - b + 4 : a - b; }
std::vector<u32> DirectionsOfMode(u32 dir, EAllowedDirs mode); // the directions that `mode` allows for `dir`
// Returns the direction in which `to` lies from `from`. Returns kNoDir unless both cells lie on the same level and
// differ in either x or z, but not in both.
u32 DirectionBetween(const GmNat3& from, const GmNat3& to);

// An angle in steps of 15 degrees: the direction `Dir`, turned by `StepsCounterClockwise` more steps, for example from
// North towards West.
struct SGameCtnAngleSteps {
    u32 Dir = kNorth, StepsCounterClockwise = 0;

    static SGameCtnAngleSteps AngleToSteps(float angle); // rounds to the nearest step
    u32 AngleStepIndex() const { return RotationIndex(Dir) * 6 + StepsCounterClockwise; }
    float AngleFromSteps() const; // in [-pi, pi)
    void StepAngleUp();
    void StepAngleDown();
    bool operator==(const SGameCtnAngleSteps&) const = default;
};

// An "eight-way" is a direction that may be diagonal: `2 * dir` for the four directions, odd numbers for the diagonals.
inline u32 NextEightWay(u32 way) { return s32(way) < 7 ? way + 1 : 0; }
inline u32 PrevEightWay(u32 way) { return s32(way) > 0 ? way - 1 : 7; }
inline u32 SubEightWay(u32 a, u32 b) { return (a - b) & 7; }
inline u32 OppositeEightWay(u32 way) { return s32(way) < 4 ? way + 4 : way - 4; }
inline bool IsCardinalEightWay(u32 way) { return way < 8 && way % 2 == 0; }
inline u32 CardinalToEightWay(u32 dir) { return dir < 4 ? dir * 2 : 9; }
inline u32 EightWayToCardinal(u32 way) { return IsCardinalEightWay(way) ? way / 2 : kNoDir; }

// The sides of a cell: the four directions, then up and down.
constexpr u32 kUp = 4, kDown = 5;
u32 OppositeSide(u32 side); // `side` may also be a direction; returns kNoDir if it is no side

// Adds heights or offsets. They come from files and may be any number, so the sum wraps round.
inline s32 WrappingSum(s32 a, s32 b) { return s32(u32(a) + u32(b)); }

// Cells. A coordinate below 0 wraps round, so callers must test whether a moved cell is still in the map.
GmNat3 MoveBySide(const GmNat3& cell, u32 side, u32 count = 1);
GmNat3 MoveByEightWay(const GmNat3& cell, u32 way, u32 count = 1);
bool IsCellInBox(const GmNat3& cell, const GmNat3& a, const GmNat3& b); // `a` and `b`: two corners in any order
bool IsCellInRectXZ(const GmNat3& cell, const GmNat3& min, const GmNat3& max);
u32 FindCell(std::span<const GmNat3> cells, const GmNat3& cell); // returns the place of `cell` in `cells`, or kNoDir
void AddCellUnique(std::vector<GmNat3>& cells, const GmNat3& cell);

// A cell that is divided into smaller cells, and the place of one smaller cell in it.
struct SGameCtnSubCell {
    GmNat3 Cell, Sub;

    static SGameCtnSubCell SplitCell(const GmNat3& coord, const GmNat3& cellSize);
    GmNat3 CellToSubUnits(const GmNat3& subdivisions) const;
    void StepSubUnit(u32 side, const GmNat3& subdivisions);
    bool operator==(const SGameCtnSubCell&) const = default;
};

// How large the cells of a map are, and `GridFloorY`: at which height in the scene the lowest cells begin.
struct SCellGeometry {
    float SquareSize = 32, SquareHeight = 16;
    float GridFloorY = 0;

    GmVec3 CellCenterToWorld(const GmNat3& cell) const;                      // the middle of the cell's floor
    GmNat3 WorldToCell(const GmVec3& position, const GmNat3& mapSize) const; // returns the nearest cell of the map
    GmNat3 TranslationToCell(const GmIso4& location, const GmNat3& mapSize) const
    {
        return WorldToCell(location.Transl, mapSize);
    }
    bool IsWorldInGrid(const GmVec3& position, const GmNat3& mapSize) const;
    // Adds the cell of `position` to `cells`, and the neighbours on the same level that are nearer to `position` than
    // `margin`, which is measured in cells. Neighbours may lie outside the map.
    void CellsTouched(const GmVec3& position, std::vector<GmNat3>& cells, const GmNat3& mapSize, float margin) const;

    // Returns the location of a block that faces `dir` so that its cells begin at `cell`, however the block is turned.
    GmIso4 BlockLocation(const GmNat3& cell, u32 dir, const GmNat3& blockSize) const;
};
inline SCellGeometry g_CellGeometry; // grid of the map that was opened last, for code that has no map

// Turns a block to `dir` and moves it so that it still begins at `corner`.
GmIso4 BlockOffsetLocation(const GmIso4& corner, const GmVec3& sizeInWorld, u32 dir);

// The ways in which a block can be mirrored.
enum class EBlockSymmetry : u32 { MirrorZ, MirrorX, SwapXZ, SwapAndMirror };
GmNat3 CellInSymmetry(EBlockSymmetry symmetry, const GmNat3& cell, u32 sizeX, u32 sizeZ);
u32 SideInSymmetry(EBlockSymmetry symmetry, u32 side);

// The sides of a cell, by direction: 1 where a road is open, so that others can join it.
using SidePattern = std::array<u8, 4>;
struct STurnedSidePattern {
    u32 Index = 0, Turns = 0;
    bool operator==(const STurnedSidePattern&) const = default;
};
constexpr u32 kSidePatternCount = 6;
const SidePattern& GetSidePattern(u32 index); // returns the first pattern if `index` is too large
SidePattern RotatedSidePattern(const STurnedSidePattern& pattern);
std::optional<STurnedSidePattern> FindSidePattern(const SidePattern& pattern);
// Returns the value of `side` in the side pattern `unitFlags & 0x3F`, turned by `turns`. Returns 0 if `isValid` is
// false, or if `side` is not one of the four directions.
u8 UnitSideValue(bool isValid, u32 unitFlags, u32 turns, u32 side);

inline bool IsLargeZonePattern(u32 patternIndex)
{
    return patternIndex < 32 && (1u << 0 | 1u << 2 | 1u << 5 | 1u << 9 | 1u << 14) >> patternIndex & 1;
}

// The form and the height of the ground in one column of cells, for HeightRelation and IsOnClipHeight.
struct SGameCtnTerrainColumn {
    enum EForm { Other, Flat, Slope } Form = Other;
    s32 Bottom = 0, Top = 0;
    // The heights at which blocks connect to a slope: ParentEdgeHeight at sides with EdgePatternRow 0, ChildEdgeHeight
    // at sides with EdgePatternRow 4.
    s32 ParentEdgeHeight = 0, ChildEdgeHeight = 0;
    u32 EdgePatternRow =
        5; // number of the PatternRow (see patterns.h) at the side that DescribeGround was given; 5: none
};
enum class EHeightRelation : u32 { Below, OnGround, Above, Inside, NoGround };
EHeightRelation HeightRelation(const SGameCtnTerrainColumn& column, s32 y);
bool IsOnClipHeight(const SGameCtnTerrainColumn& column, u32 side, s32 y);
