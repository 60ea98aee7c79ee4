#pragma once

#include "game/menus/ctn_menus.h"

// Leads the player through the zones of the world, level by level, to the one where he lives. Null: he chose none.
CMwRoutineOf<CMwNodRef<CGameLeague>> DialogChooseLeague(CMwNodRef<CGameCtnMenus> menus, bool canCancel);
