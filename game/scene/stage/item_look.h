#pragma once

#include "core/nod_link.h"

// Makes a mobil that looks like an item. Returns null if there is nothing to see of the item. The mobils of an item
// share its model.
CMwNodRef<CSceneMobil> BuildObjectInfoMobil(const CGameCtnObjectInfo& info);
