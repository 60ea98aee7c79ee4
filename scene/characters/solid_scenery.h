#pragma once

#include "hms/physics/coll_zone.h"

// The solid parts of the map: characters stand on them, fly against them and cannot look through them. Bodies and
// moving items are not among them.
inline constexpr SHmsCollFilter kSolidScenery = { .GroupMask = SHmsCollItem::MaskOfGroup(SHmsCollItem::Build),
                                                  .Categories = SHmsCollFilter::kStatic };
