#pragma once

#include "core/commands/routine.h"

class CGameCtnApp;
class CModeRules;

// The player's menu over a game on this machine, as often as he likes: one who leaves by it asks to quit. The game
// waits meanwhile. Null rules: its own.
CMwRoutine UseLocalMenu(CGameCtnApp& app, CModeRules* rules = nullptr);
