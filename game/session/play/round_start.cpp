#include "game/session/play/round_start.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/online/ctn_server_info.h"
#include "game/players/player_info.h"
#include "game/session/ctn_network.h"
#include "game/session/play/input_relay.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/update_rates.h"

namespace {

u32 Now() { return CMwCmdBufferCore::s_Instance->Timer.NowMs; }

CGameCtnNetServerInfo& ServerOf(const CGameCtnNetwork& session)
{
    return static_cast<CGameCtnNetServerInfo&>(*session.ServerInfo);
}

// Every machine does so by itself, unless it already knows the server's number of a round that its player has not seen.
void AdvanceRound(const CGameCtnNetwork& session, const CGamePlayerInfo& player)
{
    constexpr u32 kLead = 1500, kSimulationRate = 0;
    CGameCtnNetServerInfo& server = ServerOf(session);
    const bool isClient = session.IsInNetworkGame && !session.IsHosting;
    const bool isBehind = isClient && player.PlaygroundRoundNum < server.PlaygroundRoundNum;
    if (server.PlaygroundRoundNum >= server.PlaygroundRoundNumToPlay && !isBehind)
        server.PlaygroundRoundNumToPlay = server.PlaygroundRoundNum + 1;
    server.PlaygroundRoundNum = server.PlaygroundRoundNumToPlay;
    const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    server.RoundStartTime = core.RoundUpToPeriod(kSimulationRate, core.GetGameTime() + kLead);
    server.UpgradeInfoLevel(EServerInfoUpdate::State);
}

bool IsRoundKnown(const CGameCtnNetServerInfo& server)
{
    return server.PlaygroundRoundNum != 0 && server.PlaygroundRoundNum == server.PlaygroundRoundNumToPlay;
}

struct SArrivals {
    bool Any = false;
    std::vector<SGameNetMember*> Missing;
};
SArrivals CountArrivals(CGameCtnNetwork& session)
{
    SArrivals arrivals;
    const CGameCtnNetServerInfo& server = ServerOf(session);
    for (const auto& each : session.PlayerInfos) {
        const auto& player = static_cast<const CGamePlayerInfo&>(*each);
        if (player.WishSpectator) continue;
        SGameNetMember& member = MemberOf(session, player);
        // Who has arrived watches until the round starts.
        if (player.PlaygroundRoundNum >= server.PlaygroundRoundNum)
            arrivals.Any = true;
        else if (!player.ForcedSpectator && IsSyncState(player.State) && member.IsAwaited &&
                 player.ChallengeSequenceNumber == server.ChallengeSequenceNumber)
            arrivals.Missing.push_back(&member);
    }
    return arrivals;
}

// Whoever aborts the start may go on with another game: there the player does not have to watch any more.
struct SWaitingPlayer {
    explicit SWaitingPlayer(const CGameCtnNetwork& session)
        : Info(static_cast<CGamePlayerInfo*>(session.LocalPlayer.Get()))
    {
        SetForcedSpectator(*Info, true);
    }
    SWaitingPlayer(const SWaitingPlayer&) = delete;
    ~SWaitingPlayer()
    {
        if (!WatchesOn) SetForcedSpectator(*Info, false);
    }
    const CMwNodRef<CGamePlayerInfo> Info;
    bool WatchesOn = false;
};

// False: the connection is lost.
CMwRoutineOf<bool> WaitForPlayers(CGameCtnNetwork& session, CMwNodRef<CGamePlayerInfo> player)
{
    constexpr u32 kForRound = 45000, kAtLeast = 4000, kForAnybody = 120'000, kForOthers = 15000; // ms
    const bool isOnline = session.PlayersUI->IsOnline();
    const u32 start = Now();
    while (isOnline && IsPlaying(session) && !IsRoundKnown(ServerOf(session))) {
        if (Now() - start >= kForRound) co_return false;
        co_await NextFrame();
    }
    if (isOnline && !IsPlaying(session)) co_return false;
    player->PlaygroundRoundNum = ServerOf(session).PlaygroundRoundNum;
    player->MarkChanged();

    for (u32 firstArrival = 0; isOnline; co_await NextFrame()) {
        const SArrivals arrivals = CountArrivals(session);
        const u32 now = Now();
        if (arrivals.Any && firstArrival == 0) firstArrival = now;
        if (arrivals.Missing.empty() && now - start >= kAtLeast) break;
        if (firstArrival != 0 ? now - firstArrival > kForOthers : now - start > kForAnybody) {
            for (SGameNetMember* const member : arrivals.Missing) member->IsAwaited = false;
            break;
        }
        if (!IsPlaying(session)) co_return false;
        if (!IsOnServersMap(session)) break; // it has gone on meanwhile
    }
    co_return true;
}

} // namespace

bool IsOnServersMap(const CGameNetwork& session)
{
    return session.LocalPlayer->ChallengeSequenceNumber == session.ServerInfo->ChallengeSequenceNumber;
}

CMwRoutineOf<bool> NetLoop_Synchronize(CGameCtnNetwork& session)
{
    SWaitingPlayer player(session);
    if (session.PlayersUI->IsOnline()) {
        g_NetUpdateRates.SelectUpdateRateSet(IsLanMode(session) ? 1 : 2);
        session.InputRelay->Start();
    }
    AdvanceRound(session, *player.Info);
    co_await NextFrame();
    const bool isReady = co_await WaitForPlayers(session, player.Info);
    player.WatchesOn = !isReady;
    co_return isReady;
}
