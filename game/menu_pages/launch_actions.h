#pragma once

#include "game/menus/ctn_menus_drova_sphere.h"

// Actions about friends and favourites are carried out here. A request to join a server goes to the application. All
// other actions become the result of the menus.
CMwRoutine LaunchFirstPendingAction(CMwNodRef<CGameCtnMenusDrovaSphere> menus);
// To be called when the player is back in the menus.
void CleanUpAfterAction(CGameCtnMenusDrovaSphere& menus);
