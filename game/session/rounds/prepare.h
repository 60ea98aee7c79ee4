#pragma once

#include "core/commands/routine.h"

class CGameCtnNetwork;

// These functions run before each round. The host takes the next map of its list and tells the players which it is. The
// players' machines find the same file, or get it from the host. Both return false if the game is over; the session's
// error text may say why.
CMwRoutineOf<bool> HostNextMap(CGameCtnNetwork& session);
CMwRoutineOf<bool> FetchMapOfServer(CGameCtnNetwork& session);
