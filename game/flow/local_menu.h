#pragma once

#include "game/application/flow.h"

bool IsPlaygroundRunning(const CGameCtnApp& app); // true while a game runs that nobody has asked to quit

// Shows the menu over a game on this machine whenever the player asks for it, and pauses the game meanwhile. Ends when
// the player leaves, restarts the game or goes to the next map, and returns what comes next.
CMwRoutineOf<CGameFlow::SPlayed> ShowLocalMenuOnRequest(CGameCtnApp& app);
