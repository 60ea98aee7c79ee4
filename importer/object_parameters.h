#pragma once

#include "game/map/object_info.h"

// Reads the artist's XML file beside the source into the item: pivots, cube, grid and author. Returns false, with the
// reason in `message`, if that fails.
bool LoadObjectXml(const CSystemFid& file, CGameCtnObjectInfo& item, CFastStringInt* message);
