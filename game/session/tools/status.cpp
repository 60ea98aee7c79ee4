/*
 * Sums up the state of the local player in a status code and name for tools, and tells the
 * session's listener when that code differs from the last one.
 */
#include "game/session/tools/status.h"

#include "game/game_state.h"
#include "game/players/net_player_info.h"
#include "game/session/listener.h"
#include "game/session/network.h"

#include <utility>

SGameServerStatus GetServerStatus(const CGameNetwork& session)
{
    switch (session.LocalPlayer ? session.LocalPlayer->State : 0) {
    case kStateStartUp:
    case kStateMenus:
    case kStateQuit:
        return { 1, "Waiting" };
    case kNetMenus:
    case kNetRoundStart:
        return { 2, "Launching" };
    case kNetTitleSync:
        return { 3, "Running - Synchronization" };
    case kNetPlaying:
    case kNetTitlePlaying:
        return { 4, "Running - Play" };
    case kNetRoundEnd:
    case kNetTitleRoundEnd:
        return { 6, "Running - Exit" };
    case kStateLocalInit:
    case kStateLocalEditor:
    case kStateLocalPlaying:
    case kStateLocalPlayingEnd:
    case kStateReplay:
    case kStateLocalEnd:
        return { 7, "Local" };
    default:
        return {};
    }
}

void ReportStatusChange(CGameNetwork& session)
{
    static u32 s_LastCode = 0;
    const SGameServerStatus status = GetServerStatus(session);
    // The new code is stored before the listener is checked, so a change without a listener is not
    // reported later. The stored code is static, thus shared by all sessions of the process.
    if (std::exchange(s_LastCode, status.Code) == status.Code || !session.EventListener) return;
    session.EventListener->OnStatusChanged(status.Name, status.Code);
}
