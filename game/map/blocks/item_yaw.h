#pragma once

#include "core/chunk_rows.h"
#include "game/map/cells.h"

// Reads the yaw of an item from an old file: one of four directions and, in later files, finer steps.
inline float ReadOldItemYaw(CClassicArchive& archive, bool hasSubSteps)
{
    SGameCtnAngleSteps steps{ ReadField<u8>(archive) % 4u };
    if (hasSubSteps) steps.StepsCounterClockwise = ReadField<u8>(archive);
    return steps.AngleFromSteps();
}
