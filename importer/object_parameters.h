#pragma once

#include "game/map/object_info.h"

// Takes over what the artist's XML file beside the source says of an item: pivots, cube, grid and author. False, and
// why, when it cannot be read.
bool LoadObjectXml(const CSystemFid& file, CGameCtnObjectInfo& item, CFastStringInt* message);
