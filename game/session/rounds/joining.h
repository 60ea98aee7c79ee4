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
    bool SkipsRoleQuestion = false; // the player is not asked to choose a role, only for a missing password
    bool IsOfTool = false;          // a tool has asked to join: there may be no player here who could cancel
    // Returns true if the player is called away, for example by a link. PrepareJoining calls this while it waits for
    // the server. May be null.
    std::function<bool()> IsWantedElsewhere = nullptr;
};
// Contacts a server, measures the way there, and asks in which role the player wants to join. Returns nothing if the
// server does not answer, or if the player cancels or is called away.
CMwRoutineOf<std::optional<SGameJoining>> PrepareJoining(CMwNodRef<CGameCtnNetwork> session, SGameJoining joining);
