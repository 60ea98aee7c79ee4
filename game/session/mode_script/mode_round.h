#pragma once

#include "game/session/network.h"

class CModeRules;

// Plays a round by the script of a mode, on one machine of the session. Only the host has `rules`. The other machines
// play until the host ends the round.
CMwRoutineOf<CGameNetwork::ENext> PlayModeRound(CMwNodRef<CGameCtnNetwork> session, CModeRules* rules);
