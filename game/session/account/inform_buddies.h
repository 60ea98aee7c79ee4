#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameNetwork;

struct SServerWithBuddies {
    CMwNodRef<CNetServerInfo> Server;
    std::vector<CFastString> Buddies; // who plays there
};

// Friends are told, by the servers that they play on, that the player has come online. Servers that do not answer are
// passed over.
CMwRoutine InformBuddies(CMwNodRef<CGameNetwork> session, CFastString login, CFastStringInt nickName,
                         std::vector<SServerWithBuddies> servers);
