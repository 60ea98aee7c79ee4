#pragma once

#include "core/chunk_rows.h"
#include "game/map/cells.h"

// Items used to stand in steps, first in four and later in finer ones.
inline float ReadOldItemYaw(CClassicArchive& archive, bool hasSubSteps)
{
    SGameCtnAngleSteps steps{ ReadField<u8>(archive) % 4u };
    if (hasSubSteps) steps.Sub = ReadField<u8>(archive);
    return steps.AngleFromSteps();
}
