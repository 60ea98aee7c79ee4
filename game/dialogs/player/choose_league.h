#pragma once

#include "game/menus/ctn_menus.h"

// Lets the player choose the zone where the player lives, level by level. Returns null if none was chosen.
CMwRoutineOf<CMwNodRef<CGameLeague>> DialogChooseLeague(CMwNodRef<CGameCtnMenus> menus, bool canCancel);
