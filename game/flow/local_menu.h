#pragma once

#include "game/application/flow.h"

// Shows the menu over a game on this machine whenever the player asks for it, and pauses the game meanwhile. Ends when
// the player leaves, restarts the game or goes to the next map, and returns what comes next.
CMwRoutineOf<CGameFlow::SPlayed> UseLocalMenu(CGameCtnApp& app);
