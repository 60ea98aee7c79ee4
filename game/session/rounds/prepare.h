#pragma once

#include "core/commands/routine.h"

class CGameCtnNetwork;

// Before each round. The host takes the next map of his list, and tells the players which it is; each of them finds the
// same file, or gets it from the host. False: the game is over, and the session's error text may say why.
CMwRoutineOf<bool> HostNextMap(CGameCtnNetwork& session);
CMwRoutineOf<bool> FetchMapOfServer(CGameCtnNetwork& session);
