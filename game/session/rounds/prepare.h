#pragma once

#include "core/commands/routine.h"

class CGameCtnNetwork;

// Before each round, HostNextMap takes the next map of the host's list and tells the players which it is.
// FetchMapOfServer finds the file of this map on the players' machines, or gets it from the host. Both functions return
// false if the game cannot go on; the session's error text may say why.
CMwRoutineOf<bool> HostNextMap(CGameCtnNetwork& session);
CMwRoutineOf<bool> FetchMapOfServer(CGameCtnNetwork& session);
