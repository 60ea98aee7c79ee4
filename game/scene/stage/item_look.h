#pragma once

#include "core/nod_link.h"

// The mobil of an item on a map, or of one that an editor is about to place. Null for what cannot be seen. All mobils
// of an item show the same solid.
CMwNodRef<CSceneMobil> BuildObjectInfoMobil(const CGameCtnObjectInfo& info);
