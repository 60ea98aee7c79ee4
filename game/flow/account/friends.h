#pragma once

#include "game/application/account/buddies.h"

// In the background the list of friends stays up to date while the main page is shown. From then on pages of the net
// reach it, too.
void StartCheckBuddiesState(CGameCtnApp& app);
