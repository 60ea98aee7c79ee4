#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// Says that a block, an item, or each block of a model is a waypoint of a certain kind.
class CGameWaypointSpecialProperty : public CMwNod {
    MW_CLASS(CGameWaypointSpecialProperty, CMwNod)

    CFastString Tag; // the kind of waypoint, such as "Spawn" or "Goal"
    u32 Order = 0;
};
