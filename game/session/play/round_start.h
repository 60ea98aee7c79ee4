#pragma once

#include "core/commands/routine.h"

class CGameCtnNetwork;
class CGameNetwork;

// Called before each round. Makes the player watch until the server begins the round: once all players are there, or
// have had enough time. Returns false if the connection is lost; then the player watches on.
CMwRoutineOf<bool> NetLoop_Synchronize(CGameCtnNetwork& session);

// Returns whether the server has ended the round, so that guests leave it. A round that the server is still preparing
// is not over.
bool IsRoundOver(const CGameNetwork& session);
