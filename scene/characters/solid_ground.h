#pragma once

#include "hms/physics/coll_zone.h"

// What characters stand on, fly against and cannot look through: the map, but neither bodies nor what moves.
inline constexpr SHmsCollFilter kSolidGround = { .GroupMask = SHmsCollItem::MaskOfGroup(4),
                                                 .Categories = SHmsCollFilter::kStatic };
