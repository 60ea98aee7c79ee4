#pragma once

#include "game/session/tools/method.h"

class CGameCtnNetwork;

// Methods by which tools ask and control a server whose games are played on maps.
std::span<const SToolMethod> GetServerMethods();
std::span<const SToolMethod> GetServerOptionsStructMethods(); // methods for all settings of server_settings.h at once
std::span<const SToolMethod> GetForcedContentMethods();       // mods, music and skins that a server forces on players
std::span<const SToolMethod> GetReplayMethods();
std::span<const SToolMethod> GetModeScriptMethods(); // methods for the script of the game mode

void AutoSaveReplay(CGameCtnNetwork& session); // saves the replay of the round that ends, if the settings want it
