#pragma once

#include "core/nod.h"
#include "core/text/text.h"

// Makes a special waypoint of a block, an item, or all blocks of a model.
class CGameWaypointSpecialProperty : public CMwNod {
    MW_CLASS(CGameWaypointSpecialProperty, CMwNod)

    CFastString Tag; // what kind of waypoint
    u32 Order = 0;
};
