#pragma once

#include "game/application/flow.h"

class CModeRules;

// Games on this machine in the mode of what is played.

CFastStringInt GetModeScriptName(const CGameCtnApp& app); // empty: the game's own rules

// On the current map, until the script wants another one or is over, or the player leaves. The game's own rules hold
// without a script, for one that asks for no map, and on maps for races. Unless the script chooses, the map at the
// place comes next.
CMwRoutineOf<CGameFlow::SPlayed> PlayByMode(CGameCtnApp& app, CModeRules& rules, u32 nextMap);
