#pragma once

#include "core/text/text.h"

// What the application is busy with: in menus, in a map of its own, on a server. As players see it in each other's
// records.
CFastString GetGameStateName(u32 state);

// A map that the player has for himself: he edits it, drives on it, or looks at a replay.
constexpr bool IsLocalChallengeGameState(u32 state) { return state == 6 || state == 7 || state == 9; }
constexpr bool IsLocalChallengeEndState(u32 state) { return state == 12; }
constexpr bool IsStartUpState(u32 state) { return state == 1; }
