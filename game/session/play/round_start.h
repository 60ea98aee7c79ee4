#pragma once

#include "core/commands/routine.h"

class CGameCtnNetwork;
class CGameNetwork;

// Before each round the player watches until the server begins it: once everybody is there, or has had his time. False:
// the connection is lost, and he watches on.
CMwRoutineOf<bool> NetLoop_Synchronize(CGameCtnNetwork& session);

// On the server, which may not have begun it yet. Its guests leave it then, and not before.
bool IsRoundOver(const CGameNetwork& session);
