#pragma once

#include "game/session/tools/method.h"

class CGameCtnNetwork;

// What a tool may ask and set of a server of games on maps.
std::span<const SToolMethod> GetServerMethods();        // one setting each
std::span<const SToolMethod> GetServerOptionMethods();  // all settings together
std::span<const SToolMethod> GetForcedContentMethods(); // what maps and players wear and play
std::span<const SToolMethod> GetReplayMethods();
std::span<const SToolMethod> GetModeScriptMethods(); // of the script that rules the game

void AutoSaveReplay(CGameCtnNetwork& session); // of the round that ends, where that is wanted
