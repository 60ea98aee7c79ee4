#pragma once

#include "game/application/account/buddies.h"

// In the background: a player of a list becomes a friend, or is one no longer; the list stays up to date while the
// main page is shown. From then on pages of the net reach it, too.
void StartBuddySwitch(CGameCtnApp& app, CMwNodRef<CGameCtnNetServerInfo> player);
void StartCheckBuddiesState(CGameCtnApp& app);
