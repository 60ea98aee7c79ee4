#pragma once

#include "game/session/network.h"

class CModeRules;

// A round by the script of a mode, on one of its machines. The host has the rules; the others are shown what the script
// says, as long as he plays.
CMwRoutineOf<CGameNetwork::ENext> PlayModeRound(CMwNodRef<CGameCtnNetwork> session, CModeRules* rules);
