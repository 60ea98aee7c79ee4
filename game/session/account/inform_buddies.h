#pragma once

#include "core/commands/routine.h"
#include "core/text/text.h"
#include "platform/sockets.h"

class CGameNetwork;

struct SServerWithBuddies {
    SSockAddr Address;
    std::vector<CFastString> Buddies; // the logins of the friends who play on this server
};
// Tells friends who play on other servers that the player has come online. If a server cannot be reached, the friends
// there are not told.
CMwRoutine InformBuddies(CMwNodRef<CGameNetwork> session, CFastString login, CFastStringInt nickName,
                         std::vector<SServerWithBuddies> servers);
