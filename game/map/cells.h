#pragma once

#include "core/gm/gm.h"

#include <array>
#include <optional>

// The grid that blocks stand on: directions, cells, and where they are in the world.

enum ECardinalDir : u32 { kNorth, kEast, kSouth, kWest };
template <>
inline constexpr SMwEnum EnumOf<ECardinalDir> = { "CardinalDirections", { "North", "East", "South", "West" } };

enum class EMultiDir : u32 { Same, Symmetrical, All, OpposedOnly, PerpendicularOnly };
template <>
inline constexpr SMwEnum EnumOf<EMultiDir> = {
    "MultiDirEnum", { "Same Dir", "Symmetrical Dir", "All Dir", "Opposed Dir only", "Perpendicular Dir only" }
};

// Files and tools may hold any number as a direction: what is none of the four has the answers given here.
constexpr u32 kNoDir = 0xFFFFFFFF;

// Quarter turns of what stands in that direction: kNoDir for none.
u32 RotationIndex(u32 dir);
float DirectionToAngle(u32 dir);   // 0 for none
u32 DirectionOfAngle(float angle); // 4 for no number
u32 DirectionOfRotation(const GmQuat& rotation);
inline u32 NextCardinal(u32 dir) { return s32(dir) < 3 ? dir + 1 : 0; }
inline u32 PrevCardinal(u32 dir) { return s32(dir) > 0 ? dir - 1 : 3; }
inline u32 AddCardinal(u32 a, u32 b) { return s32(a + b) >= 4 ? a + b - 4 : a + b; }
inline u32 SubCardinal(u32 a, u32 b) { return s32(a) < s32(b) ? a - b + 4 : a - b; }
std::vector<u32> DirectionsOfMode(u32 dir, EMultiDir mode); // in which an editor places the same once more
u32 DirectionBetween(const GmNat3& from, const GmNat3& to); // on one level, straight on; else kNoDir

// Angles in steps of 15 degrees: a direction and up to five steps further.
struct SGameCtnAngleSteps {
    u32 Dir = kNorth, Sub = 0;

    static SGameCtnAngleSteps AngleToSteps(float angle); // the nearest
    u32 AngleStepIndex() const { return RotationIndex(Dir) * 6 + Sub; }
    float AngleFromSteps() const; // in [-pi, pi)
    void StepAngleUp();
    void StepAngleDown();
    bool operator==(const SGameCtnAngleSteps&) const = default;
};

// Eight ways: twice the direction, with the diagonals between.
inline u32 NextEightWay(u32 way) { return s32(way) < 7 ? way + 1 : 0; }
inline u32 PrevEightWay(u32 way) { return s32(way) > 0 ? way - 1 : 7; }
inline u32 SubEightWay(u32 a, u32 b) { return (a - b) & 7; }
inline u32 OppositeEightWay(u32 way) { return s32(way) < 4 ? way + 4 : way - 4; }
inline bool IsCardinalEightWay(u32 way) { return way < 8 && way % 2 == 0; }
inline u32 CardinalToEightWay(u32 dir) { return dir < 4 ? dir * 2 : 9; }
inline u32 EightWayToCardinal(u32 way) { return IsCardinalEightWay(way) ? way / 2 : kNoDir; }

// The sides of a cell: the four directions, then up and down.
constexpr u32 kUp = 4, kDown = 5;
u32 OppositeSide(u32 side); // kNoDir for none; also the opposite direction

// Heights and offsets come from files: their sums wrap round.
inline s32 WrappingSum(s32 a, s32 b) { return s32(u32(a) + u32(b)); }

// Cells. Beyond 0 they wrap round: whoever moves one tests whether it is still in the map.
GmNat3 MoveBySide(const GmNat3& cell, u32 side, u32 count = 1);
GmNat3 MoveByEightWay(const GmNat3& cell, u32 way, u32 count = 1);
bool IsCellInBox(const GmNat3& cell, const GmNat3& a, const GmNat3& b); // between two corners of any order
bool IsCellInRectXZ(const GmNat3& cell, const GmNat3& min, const GmNat3& max);
u32 FindCell(std::span<const GmNat3> cells, const GmNat3& cell); // kNoDir when it is not there
void AddCellUnique(std::vector<GmNat3>& cells, const GmNat3& cell);

// Cells that are divided further.
struct SGameCtnSubCell {
    GmNat3 Cell, Sub;

    static SGameCtnSubCell SplitCell(const GmNat3& coord, const GmNat3& cellSize);
    GmNat3 CellToSubUnits(const GmNat3& subdivisions) const;
    void StepSubUnit(u32 side, const GmNat3& subdivisions);
    bool operator==(const SGameCtnSubCell&) const = default;
};

// How large the cells of a map are, and where its ground lies.
struct SGameCtnGrid {
    float SquareSize = 32, SquareHeight = 16;
    float GroundY = 0;

    GmVec3 CellCenterToWorld(const GmNat3& cell) const;                      // at the cell's floor
    GmNat3 WorldToCell(const GmVec3& position, const GmNat3& mapSize) const; // the nearest one in the map
    GmNat3 TranslationToCell(const GmIso4& location, const GmNat3& mapSize) const
    {
        return WorldToCell(location.Transl, mapSize);
    }
    bool IsWorldInGrid(const GmVec3& position, const GmNat3& mapSize) const;
    // The cell of a position, and its neighbours that are nearer than the margin, in parts of a cell. These may lie
    // outside the map.
    void CellsTouched(const GmVec3& position, std::vector<GmNat3>& cells, const GmNat3& mapSize, float margin) const;

    // Of a block that covers the same cells whichever way it is turned.
    GmIso4 BlockLocation(const GmNat3& cell, u32 dir, const GmNat3& blockSize) const;
};
inline SGameCtnGrid g_GameCtnGrid; // for whoever has no map

// Where the inside of a turned block begins: the offset is the block's size in the world.
GmIso4 BlockOffsetLocation(const GmIso4& base, const GmVec3& offset, u32 dir);

// How a variant of a block mirrors another one.
enum class EBlockSymmetry : u32 { MirrorZ, MirrorX, SwapXZ, SwapAndMirror };
GmNat3 CellInSymmetry(EBlockSymmetry symmetry, const GmNat3& cell, u32 sizeX, u32 sizeZ);
u32 SideInSymmetry(EBlockSymmetry symmetry, u32 side);

// Which of a block unit's four sides are open.
using SidePattern = std::array<u8, 4>;
struct STurnedSidePattern {
    u32 Index = 0, Turns = 0;
    bool operator==(const STurnedSidePattern&) const = default;
};
constexpr u32 kSidePatternCount = 6;
const SidePattern& GetSidePattern(u32 index); // the first one beyond the last
SidePattern RotatedSidePattern(const STurnedSidePattern& pattern);
std::optional<STurnedSidePattern> FindSidePattern(const SidePattern& pattern);
u8 UnitSideValue(bool isValid, u32 unitFlags, u32 turns, u32 side); // the pattern is in the lowest flags

inline bool IsSpecialKind(u32 kind)
{
    return kind < 32 && (1u << 0 | 1u << 2 | 1u << 5 | 1u << 9 | 1u << 14) >> kind & 1;
}

// The ground below a cell, as it decides what fits on it.
struct SGameCtnTerrainColumn {
    enum EForm { Other, Flat, Slope } Form = Other;
    s32 Bottom = 0, Top = 0;
    s32 FirstEdgeHeight = 0, LastEdgeHeight = 0; // where the edge rows 0 and 4 end
    u32 EdgeRow = 5;                             // of the side that is asked for; 5: it has none
};
enum class EHeightRelation : u32 { Below, OnGround, Above, Inside, NoGround };
EHeightRelation HeightRelation(const SGameCtnTerrainColumn& column, s32 y);
bool IsOnClipHeight(const SGameCtnTerrainColumn& column, u32 side, s32 y);
