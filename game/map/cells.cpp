/*
 * Does the arithmetic of the block grid: it turns directions and angles into each other, moves
 * between cells, converts cells to world positions and back, and compares heights with the ground.
 * The functions share one numbering of sides, in which North is +z, East -x, South -z and West +x.
 * Tables indexed by side or symmetry rely on this order, so the enums and the tables must change
 * together. Most functions give a neutral result for a number that is no direction, such as
 * kNoDir, 0 or the unchanged cell.
 */
#include "game/map/cells.h"

#include "core/gm/gm_real.h"

#include <algorithm>

// AngleStepIndex in the header has its own 6 for the steps of a direction, which must stay equal
// to kStepsPerDir.
constexpr u32 kStepsPerTurn = 24, kStepsPerDir = 6;
constexpr float kStep = 2 * kPi / kStepsPerTurn;

// Directions are numbered against the sense of the turns, so East (1) is 3 turns and West (3) is
// 1. The remainder brings North from 4 back to 0.
u32 RotationIndex(u32 dir) { return dir < 4 ? (4 - dir) % 4 : kNoDir; }

float DirectionToAngle(u32 dir)
{
    constexpr float kAngles[] = { 0, -kPi / 2, -kPi, kPi / 2 };
    return dir < 4 ? kAngles[dir] : 0;
}

u32 DirectionOfAngle(float angle)
{
    constexpr float kEighth = kPi / 4;
    // Each direction owns a quarter turn that excludes its lower border and includes its upper
    // one: pi/4 is still North, and -pi/4 is East. An angle that is not a number fails every
    // comparison and reaches the 4 at the end.
    if (angle > 3 * kEighth || angle <= -3 * kEighth) return kSouth;
    if (angle > kEighth) return kWest;
    if (angle > -kEighth) return kNorth;
    return angle <= -kEighth ? u32(kEast) : 4;
}

u32 DirectionOfRotation(const GmQuat& rotation) { return DirectionOfAngle(rotation.GetEuler().x); }

std::vector<u32> DirectionsOfMode(u32 dir, EAllowedDirs mode)
{
    using enum EAllowedDirs;
    std::vector<u32> dirs;
    // The order of the results is fixed: `dir`, its opposite, then the next and the previous
    // direction. For East and All this gives East, West, South, North.
    if (mode != OpposedOnly && mode != PerpendicularOnly) dirs.push_back(dir);
    if (mode != Same && mode != PerpendicularOnly) dirs.push_back(OppositeSide(dir));
    if (mode == All || mode == PerpendicularOnly) {
        dirs.push_back(NextCardinal(dir));
        dirs.push_back(PrevCardinal(dir));
    }
    return dirs;
}

u32 DirectionBetween(const GmNat3& from, const GmNat3& to)
{
    // The two inequalities are equal if the cells differ in both x and z or in neither, which
    // rules out diagonals and identical cells.
    if (from.y != to.y || (from.x != to.x) == (from.z != to.z)) return kNoDir;
    return from.x == to.x ? (to.z > from.z ? kNorth : kSouth) : to.x > from.x ? kWest : kEast;
}

SGameCtnAngleSteps SGameCtnAngleSteps::AngleToSteps(float angle)
{
    // Rounding can give 24 for an angle just below a full turn; the remainders below make that
    // North with no steps. For 120 degrees there are 8 steps, which become West (4 - 1 = 3) and 2
    // more steps. An invalid angle counts as 0.
    const u32 steps = IsRealValid(angle) ? u32(std::lround(WrapRealToRange(angle, 0, 2 * kPi) / kStep)) : 0;
    return { (4 - steps / kStepsPerDir) % 4, steps % kStepsPerDir };
}

float SGameCtnAngleSteps::AngleFromSteps() const
{
    // The signed cast matters if `Dir` is no direction: kNoDir * 6 + 2 wraps to -4, which gives
    // -60 degrees instead of a huge angle.
    return WrapRealToRange(float(s32(AngleStepIndex())) * kStep, -kPi, kPi);
}

void SGameCtnAngleSteps::StepAngleUp()
{
    if (++StepsCounterClockwise < kStepsPerDir) return;
    StepsCounterClockwise = 0;
    Dir = PrevCardinal(Dir);
}

void SGameCtnAngleSteps::StepAngleDown()
{
    // At 0 the decrement wraps round, but the count is then replaced by 5, in the next direction
    // clockwise. North with 0 steps becomes East with 5.
    if (StepsCounterClockwise-- > 0) return;
    StepsCounterClockwise = kStepsPerDir - 1;
    Dir = NextCardinal(Dir);
}

// Flipping bit 1 swaps North with South and East with West; flipping bit 0 swaps up (4) with down
// (5).
u32 OppositeSide(u32 side) { return side < 4 ? side ^ 2 : side < 6 ? side ^ 1 : kNoDir; }

GmNat3 MoveBySide(const GmNat3& cell, u32 side, u32 count)
{
    const auto [x, y, z] = cell;
    const GmNat3 moved[] = { { x, y, z + count }, { x - count, y, z }, { x, y, z - count },
                             { x + count, y, z }, { x, y + count, z }, { x, y - count, z } };
    return side < std::size(moved) ? moved[side] : cell;
}

GmNat3 MoveByEightWay(const GmNat3& cell, u32 way, u32 count)
{
    if (way >= 8) return cell;
    const GmNat3 moved = MoveBySide(cell, way / 2, count);
    // An odd way lies between direction `way / 2` and the one after it, so 3 moves East and then
    // South.
    return way % 2 ? MoveBySide(moved, NextCardinal(way / 2), count) : moved;
}

bool IsCellInBox(const GmNat3& cell, const GmNat3& a, const GmNat3& b)
{
    const auto isBetween = [](u32 value, u32 first, u32 last) {
        return std::min(first, last) <= value && value <= std::max(first, last);
    };
    return isBetween(cell.x, a.x, b.x) && isBetween(cell.y, a.y, b.y) && isBetween(cell.z, a.z, b.z);
}

bool IsCellInRectXZ(const GmNat3& cell, const GmNat3& min, const GmNat3& max)
{
    return min.x <= cell.x && cell.x <= max.x && min.z <= cell.z && cell.z <= max.z;
}

u32 FindCell(std::span<const GmNat3> cells, const GmNat3& cell)
{
    const auto found = std::ranges::find(cells, cell);
    return found == cells.end() ? kNoDir : u32(found - cells.begin());
}

void AddCellUnique(std::vector<GmNat3>& cells, const GmNat3& cell)
{
    if (FindCell(cells, cell) == kNoDir) cells.push_back(cell);
}

SGameCtnSubCell SGameCtnSubCell::SplitCell(const GmNat3& coord, const GmNat3& cellSize)
{
    // A size of 0 counts as 1, which keeps the divisions below defined.
    const GmNat3 size = { std::max(cellSize.x, 1u), std::max(cellSize.y, 1u), std::max(cellSize.z, 1u) };
    return { { coord.x / size.x, coord.y / size.y, coord.z / size.z },
             { coord.x % size.x, coord.y % size.y, coord.z % size.z } };
}

GmNat3 SGameCtnSubCell::CellToSubUnits(const GmNat3& subdivisions) const
{
    return { Cell.x * subdivisions.x + Sub.x, Cell.y * subdivisions.y + Sub.y, Cell.z * subdivisions.z + Sub.z };
}

void SGameCtnSubCell::StepSubUnit(u32 side, const GmNat3& subdivisions)
{
    constexpr u32 GmNat3::*kAxes[] = { &GmNat3::z, &GmNat3::x, &GmNat3::z, &GmNat3::x, &GmNat3::y, &GmNat3::y };
    if (side >= std::size(kAxes)) return;
    const auto axis = kAxes[side];
    const bool isForward = side == kNorth || side == kWest || side == kUp;
    const u32 last = std::max(subdivisions.*axis, 1u) - 1;
    // Inside the cell only `Sub` changes. At the border `Sub` jumps to the opposite end and the
    // cell moves: with 4 subdivisions, West from Sub.x 3 gives Sub.x 0 in the cell at x + 1.
    if (Sub.*axis != (isForward ? last : 0)) {
        Sub.*axis += isForward ? 1 : -1;
        return;
    }
    Sub.*axis = isForward ? 0 : last;
    Cell = MoveBySide(Cell, side);
}

GmVec3 SCellGeometry::CellCenterToWorld(const GmNat3& cell) const
{
    return { SquareSize * (float(s32(cell.x)) + 0.5f), GridFloorY + SquareHeight * float(s32(cell.y)),
             SquareSize * (float(cell.z) + 0.5f) };
}

static u32 ToCell(float distance, float size, u32 count)
{
    // The clamp comes before the conversion, because a negative or huge float has no defined u32
    // value. With 10 cells, a position far past the end is clamped to 10 and then lowered to 9.
    return count ? std::min(u32(ClampReal(distance / size, 0, float(count))), count - 1) : 0;
}

GmNat3 SCellGeometry::WorldToCell(const GmVec3& position, const GmNat3& mapSize) const
{
    return { ToCell(position.x, SquareSize, mapSize.x), ToCell(position.y - GridFloorY, SquareHeight, mapSize.y),
             ToCell(position.z, SquareSize, mapSize.z) };
}

bool SCellGeometry::IsWorldInGrid(const GmVec3& position, const GmNat3& mapSize) const
{
    // The far border counts as inside, in line with WorldToCell, which assigns it to the last
    // cell.
    const auto isWithin = [](float value, float end) { return value >= 0 && value <= end; };
    return isWithin(position.x, SquareSize * float(mapSize.x)) &&
           isWithin(position.y - GridFloorY, SquareHeight * float(mapSize.y)) &&
           isWithin(position.z, SquareSize * float(mapSize.z));
}

void SCellGeometry::CellsTouched(const GmVec3& position, std::vector<GmNat3>& cells, const GmNat3& mapSize,
                                 float margin) const
{
    const auto findNeighbour = [&](float distance) -> u32 {
        // `part` is the place within the cell, from 0 to 1. The u32(-1) wraps when it is added and
        // so leads to the lower neighbour; if the margin reaches both borders, the lower one wins.
        const float part = WrapRealToRange(distance / SquareSize, 0, 1);
        return part < margin ? u32(-1) : 1 - part < margin ? 1 : 0;
    };
    const GmNat3 cell = WorldToCell(position, mapSize);
    const u32 x = findNeighbour(position.x), z = findNeighbour(position.z);
    cells.push_back(cell);
    if (x) cells.push_back({ cell.x + x, cell.y, cell.z });
    if (z) cells.push_back({ cell.x, cell.y, cell.z + z });
    if (x && z) cells.push_back({ cell.x + x, cell.y, cell.z + z });
}

GmIso4 SCellGeometry::BlockLocation(const GmNat3& cell, u32 dir, const GmNat3& blockSize) const
{
    // The signed casts turn a coordinate that wrapped below 0 back into a negative one, so such a
    // block lies just outside the grid.
    const GmVec3 corner = { float(s32(cell.x)) * SquareSize, GridFloorY + float(s32(cell.y)) * SquareHeight,
                            float(s32(cell.z)) * SquareSize };
    return BlockOffsetLocation({ {}, corner }, { float(blockSize.x) * SquareSize, 0, float(blockSize.z) * SquareSize },
                               dir);
}

GmIso4 BlockOffsetLocation(const GmIso4& corner, const GmVec3& sizeInWorld, u32 dir)
{
    GmIso4 turned;
    turned.SetRotYQuarterTurns(dir < 4 ? RotationIndex(dir) : 0);
    // Turning about the corner swings the block off its cells, and these offsets bring it back.
    // Facing East, it reaches from -sizeInWorld.z to 0 along x, so it moves by sizeInWorld.z.
    if (dir == kEast) turned.Transl = { sizeInWorld.z, 0, 0 };
    if (dir == kSouth) turned.Transl = { sizeInWorld.x, 0, sizeInWorld.z };
    if (dir == kWest) turned.Transl = { 0, 0, sizeInWorld.x };
    return GmIso4().SetMult(turned, corner);
}

GmNat3 CellInSymmetry(EBlockSymmetry symmetry, const GmNat3& cell, u32 sizeX, u32 sizeZ)
{
    const auto [x, y, z] = cell;
    switch (symmetry) {
    case EBlockSymmetry::MirrorZ:
        return { x, y, sizeZ - 1 - z };
    case EBlockSymmetry::MirrorX:
        return { sizeX - 1 - x, y, z };
    case EBlockSymmetry::SwapXZ:
        return { z, y, x };
    case EBlockSymmetry::SwapAndMirror:
        // The sizes are those before the change, and swapping exchanges them. In a block of 2 by 3
        // cells, x 1, z 0 becomes x 2, z 0 in one of 3 by 2.
        return { sizeZ - 1 - z, y, sizeX - 1 - x };
    }
    return cell;
}

u32 SideInSymmetry(EBlockSymmetry symmetry, u32 side)
{
    // One row for each symmetry, in the order of the enum, and one column for each direction. Up
    // and down stay as they are.
    constexpr u32 kSides[][4] = { { 2, 1, 0, 3 }, { 0, 3, 2, 1 }, { 3, 2, 1, 0 }, { 1, 0, 3, 2 } };
    return side < 4 && u32(symmetry) < std::size(kSides) ? kSides[u32(symmetry)][side] : side;
}

const SidePattern& GetSidePattern(u32 index)
{
    // These six cover every choice of open and closed sides, up to rotation.
    static constexpr SidePattern s_Patterns[kSidePatternCount] = { { 0, 0, 0, 0 }, { 1, 0, 0, 0 }, { 1, 1, 0, 0 },
                                                                   { 1, 0, 1, 0 }, { 1, 1, 1, 0 }, { 1, 1, 1, 1 } };
    return s_Patterns[index < kSidePatternCount ? index : 0];
}

SidePattern RotatedSidePattern(const STurnedSidePattern& pattern)
{
    SidePattern sides = GetSidePattern(pattern.Index);
    // Moves values to later directions: one turn makes { 0, 1, 1, 0 } of { 1, 1, 0, 0 }.
    std::ranges::rotate(sides, sides.end() - pattern.Turns % 4);
    return sides;
}

std::optional<STurnedSidePattern> FindSidePattern(const SidePattern& pattern)
{
    // Turns are in the outer loop, so a pattern that looks the same after several rotations is
    // found with the fewest turns.
    for (u32 turns = 0; turns < 4; ++turns)
        for (u32 index = 0; index < kSidePatternCount; ++index)
            if (RotatedSidePattern({ index, turns }) == pattern) return STurnedSidePattern{ index, turns };
    return {};
}

u8 UnitSideValue(bool isValid, u32 unitFlags, u32 turns, u32 side)
{
    return isValid && side < 4 ? RotatedSidePattern({ unitFlags & 0x3F, turns })[side] : 0;
}

EHeightRelation HeightRelation(const SGameCtnTerrainColumn& column, s32 y)
{
    using enum EHeightRelation;
    if (column.Form == SGameCtnTerrainColumn::Other) return NoGround;
    if (y < column.Bottom) return Below;
    // Tested before `Top`, so flat ground whose `Bottom` equals its `Top` still gives OnGround.
    // `Top` itself is already Above.
    if (y == column.Bottom && column.Form == SGameCtnTerrainColumn::Flat) return OnGround;
    return y < column.Top ? Inside : Above;
}

bool IsOnClipHeight(const SGameCtnTerrainColumn& column, u32 side, s32 y)
{
    if (side == kUp || side == kDown) return false;
    const EHeightRelation relation = HeightRelation(column, y);
    if (relation != EHeightRelation::Inside) return relation == EHeightRelation::OnGround;
    // Rows 0 and 4 have their own heights, rows 1 to 3 connect at `Bottom`, and 5 or more never
    // connects.
    switch (column.EdgePatternRow) {
    case 0:
        return y == column.ParentEdgeHeight;
    case 4:
        return y == column.ChildEdgeHeight;
    default:
        return column.EdgePatternRow < 4 && y == column.Bottom;
    }
}
