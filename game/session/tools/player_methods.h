#pragma once

#include "game/session/tools/method.h"

std::span<const SToolMethod> GetPlayerMethods(); // who has to go, may not come, comes as a guest or is not heard
