#pragma once

#include "game/menus/ctn_menus_drova_sphere.h"

// Launches the first of the application's pending actions. Those about friends and favourites are carried out here. A
// request to join a server goes to the application, and the others become the result of the menus.
CMwRoutine LaunchPendingAction(CMwNodRef<CGameCtnMenusDrovaSphere> menus);
// Cleans up after the last action, once the player is back in the menus.
void EndRunningAction(CGameCtnMenusDrovaSphere& menus);
