#pragma once

#include "game/application/account/buddies.h"

void LetPagesReachBuddies(CGameCtnApp& app); // those of the net

// In the background the list of friends stays up to date while the main page is shown.
void StartCheckBuddiesState(CGameCtnApp& app);
