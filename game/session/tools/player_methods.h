#pragma once

#include "game/session/tools/method.h"

std::span<const SToolMethod> GetPlayerMethods(); // methods for kicks, bans, and the black, guest and ignore lists

// Returns why the method "Kick" or "Ban" refuses a player. Both methods refuse the server, the local player and
// referees. Returns an empty text for all other players, for other methods, and if there is no such player. Works on
// all machines.
CFastString CheckKickOrBan(const CGameNetwork& session, const CFastString& method, const CFastString& login);
