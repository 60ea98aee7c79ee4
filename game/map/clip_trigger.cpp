/*
 * Decides whether a cell belongs to a trigger and whether the trigger's condition holds, and turns
 * cells into positions. Contains tests the box before it looks through Coords, so both must agree:
 * Archive rebuilds the box after reading, and other code that edits Coords has to call UpdateBox.
 * The two free functions serve placement and do not touch a trigger.
 */
#include "game/map/clip_trigger.h"

#include "core/archive_fields.h"
#include "core/gm/gm_real.h"
#include "game/map/cells.h"

#include <algorithm>

bool SGameCtnMediaClipTrigger::Contains(const GmNat3& cell) const
{
    return IsCellInBox(cell, BoxMin, BoxMax) && FindCell(Coords, cell) != kNoDir;
}

bool SGameCtnMediaClipTrigger::IsConditionMet(float raceTime, float speed, bool wasEntered) const
{
    enum { None, RaceTimeBelow, RaceTimeAbove, AlreadyTriggered, SpeedBelow, SpeedAbove, NotAlreadyTriggered };
    switch (Condition) {
    case RaceTimeBelow:
        return raceTime < ConditionValue;
    case RaceTimeAbove:
        return raceTime > ConditionValue;
    case AlreadyTriggered:
        return wasEntered;
    case SpeedBelow:
        return speed < ConditionValue;
    case SpeedAbove:
        return speed > ConditionValue;
    case NotAlreadyTriggered:
        return !wasEntered;
    // 0 and unknown numbers set no condition. The comparisons above are strict: with RaceTimeAbove
    // and a value of 10, a time of exactly 10 fails.
    default:
        return true;
    }
}

void SGameCtnMediaClipTrigger::UpdateBox()
{
    // Without cells, the box is one default cell, and Contains still returns false because
    // FindCell finds nothing in Coords.
    BoxMin = BoxMax = Coords.empty() ? GmNat3() : Coords[0];
    for (const GmNat3& cell : Coords) {
        BoxMin = { std::min(BoxMin.x, cell.x), std::min(BoxMin.y, cell.y), std::min(BoxMin.z, cell.z) };
        BoxMax = { std::max(BoxMax.x, cell.x), std::max(BoxMax.y, cell.y), std::max(BoxMax.z, cell.z) };
    }
}

void SGameCtnMediaClipTrigger::Archive(CClassicArchive& archive)
{
    DoFields(archive, Coord.x, Coord.y, Coord.z, Dir, Condition, ConditionValue);
    archive.DoArray(&Coords);
    // The box is not part of the archived data.
    if (!archive.IsWriting) UpdateBox();
}

SGameCtnMediaClipTrigger::SLocation SGameCtnMediaClipTrigger::GetLocation(float squareSize, float squareHeight) const
{
    return { GetBlockCellCenter(Coord, squareSize, squareHeight), { 0, float(Dir) * (-kPi / 2), 0 } };
}

GmVec3 GetBlockCellCenter(const GmNat3& cell, float squareSize, float squareHeight)
{
    // Adding 0.5 leads from the cell's corner to its middle: cell (2, 1, 0) with size 32 and
    // height 8 gives (80, 12, 16).
    return { (float(cell.x) + 0.5f) * squareSize, (float(cell.y) + 0.5f) * squareHeight,
             (float(cell.z) + 0.5f) * squareSize };
}

GmIso4 BuildLocation(const GmVec3& position, const GmVec3& angles, bool rotateFirst)
{
    GmIso4 location;
    location.RotateX(angles.x).RotateY(angles.y).RotateZ(angles.z);
    location.Transl = position;
    if (!rotateFirst) location.Transl.MultMat3(location);
    return location;
}
