#pragma once

#include "game/session/network.h"

class CModeRules;

// Plays a round by the script of a mode, on one machine of the session. Only the host has `rules`. The other machines
// show what the script says, as long as the host plays.
CMwRoutineOf<CGameNetwork::ENext> PlayModeRound(CMwNodRef<CGameCtnNetwork> session, CModeRules* rules);
