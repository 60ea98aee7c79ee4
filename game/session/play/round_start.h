#pragma once

#include "core/commands/routine.h"

class CGameCtnNetwork;
class CGameNetwork;

// Before each round: the player watches until everybody is there, or has had his time. False: the connection is lost,
// and he watches on.
CMwRoutineOf<bool> NetLoop_Synchronize(CGameCtnNetwork& session);

bool IsOnServersMap(const CGameNetwork& session); // else it plays the next one already
