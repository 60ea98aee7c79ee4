#include "game/session/tools/status.h"

#include "game/players/net_player_info.h"
#include "game/session/listener.h"
#include "game/session/network.h"

#include <utility>

SGameServerStatus GetServerStatus(const CGameNetwork& session)
{
    switch (session.LocalPlayer ? session.LocalPlayer->State : 0) {
    case 1:
    case 2:
    case 4:
        return { 1, "Waiting" };
    case 0x100:
    case 0x400:
        return { 2, "Launching" };
    case 0x2000:
        return { 3, "Running - Synchronization" };
    case 0x800:
    case 0x4000:
        return { 4, "Running - Play" };
    case 0x1000:
    case 0x8000:
        return { 6, "Running - Exit" };
    case 5:
    case 6:
    case 7:
    case 8:
    case 11:
    case 12:
        return { 7, "Local" };
    default:
        return {};
    }
}

void ReportStatusChange(CGameNetwork& session)
{
    static u32 s_LastCode = 0;
    const SGameServerStatus status = GetServerStatus(session);
    if (std::exchange(s_LastCode, status.Code) == status.Code || !session.Listener) return;
    session.Listener->OnStatusChanged(status.Name, status.Code);
}
