#pragma once

#include "game/application/flow.h"

class CModeRules;

// Local games by the rules of their mode.

CFastStringInt GetModeScriptName(const CGameCtnApp& app); // returns an empty name if the game names no mode

// Plays the current map by its mode script, until the script wants another map or is over, or the player leaves or
// restarts the map. The game's own rules hold if there is no script, if the script asks for no map, and on some race
// maps: see IsForMode. `nextMap` is the place in the playlist of the map that comes next, unless the script chooses
// another one.
CMwRoutineOf<CGameFlow::SPlayed> PlayMapByMode(CGameCtnApp& app, CModeRules& rules, u32 nextMap);
