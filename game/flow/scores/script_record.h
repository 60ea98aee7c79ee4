#pragma once

#include "game/session/mode_script/playground_script.h"

class CGameCtnApp;

// Keeps the medal that the script of a mode gives to a player who plays alone on the current map, if it is better than
// the player's former one.
void StoreScriptMedal(const CGameCtnApp& app, const CGamePlaygroundScript::SSoloRecord& record);
