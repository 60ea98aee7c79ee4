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
    bool IsQuiet = false;  // the player has said all of it before
    bool IsOfTool = false; // nobody may sit here, who could cancel
    // Null: there is nothing else to do meanwhile.
    std::function<bool()> IsWantedElsewhere = nullptr;
};
// Contacts a server, measures the way there, and asks the player as what he comes. Nothing when it does not answer, or
// when he has changed his mind.
CMwRoutineOf<std::optional<SGameJoining>> ContactServer(CMwNodRef<CGameCtnNetwork> session, SGameJoining joining);
