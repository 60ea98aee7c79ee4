#pragma once

#include "game/menus/ctn_menus_drova_sphere.h"

// The first of the application's pending actions: what only needs a moment is done, all else is the menus' result.
CMwRoutine LaunchPendingAction(CMwNodRef<CGameCtnMenusDrovaSphere> menus);
// Clears up behind the last one, once the player is back.
void EndLaunchedAction(CGameCtnMenusDrovaSphere& menus);
