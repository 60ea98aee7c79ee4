#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/session/handshake.h"

#include <functional>
#include <optional>

class CGameCtnNetwork;
class CGameNetServerInfo;

struct SGameJoining {
    CMwNodRef<CGameNetServerInfo> Server = {};
    EGameRole Role = EGameRole::Player;
    CFastString Password = {};
    bool IsSilent = false; // the player has answered all questions before
    bool IsOfTool = false; // there may be no player here who could cancel
    // Returns true if a link or a tool wants the player in another game, which ends the joining. Can be null.
    std::function<bool()> IsWantedElsewhere = nullptr;
};
// Contacts a server, measures the way there, and asks in which role the player wants to join. Returns nothing if the
// server does not answer, or if the player has cancelled.
CMwRoutineOf<std::optional<SGameJoining>> ContactServer(CMwNodRef<CGameCtnNetwork> session, SGameJoining joining);
