#pragma once

#include "game/session/tools/method.h"

std::span<const SToolMethod> GetModeScriptMethods(); // to talk with the script that rules the game
