#pragma once

#include "core/commands/routine.h"

class CGameCtnNetwork;
class CGameNetwork;

// Before each round the player watches until the server begins it: once all players are there, or have had enough time.
// Returns false if the connection is lost; then the player watches on.
CMwRoutineOf<bool> NetLoop_Synchronize(CGameCtnNetwork& session);

// Returns whether the round is over on the server, which may not have begun it yet. Guests leave the round then, and
// not before.
bool IsRoundOver(const CGameNetwork& session);
