#pragma once

#include "game/application/account/buddies.h"

void LetPagesChangeBuddies(CGameCtnApp& app); // lets pages of the in-game web change the buddy list

// Tells friends on other servers that the player is online. Then keeps the list of friends up to date in the
// background, while the main page is shown.
void StartCheckBuddiesState(CGameCtnApp& app);
