#pragma once

#include "core/nod_link.h"

// Makes a mobil for an item on a map, or for one that an editor is about to place. Returns null if there is nothing to
// see of the item. The mobils of an item share its model.
CMwNodRef<CSceneMobil> BuildObjectInfoMobil(const CGameCtnObjectInfo& info);
