#pragma once

#include "game/map/object_info.h"

// Reads the artist's XML file beside the source into the item: pivots, cube, grid and author.
SResult LoadObjectXml(const CSystemFid& file, CGameCtnObjectInfo& item);
