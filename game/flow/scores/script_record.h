#pragma once

#include "game/session/mode_script/playground_script.h"

class CGameCtnApp;

// The medal that a mode's script gives to who plays alone on the current map. Kinds of games add what else their scores
// hold.
void KeepScriptRecord(const CGameCtnApp& app, const CGamePlaygroundScript::SSoloRecord& record);
