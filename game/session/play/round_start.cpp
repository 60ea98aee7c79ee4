#include "game/session/play/round_start.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/online/ctn_server_info.h"
#include "game/players/player_info.h"
#include "game/session/ctn_network.h"
#include "game/session/play/input_relay.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/wait.h"
#include "game/update_rates.h"

#include <algorithm>
#include <optional>

namespace {

CGameCtnNetServerInfo& ServerOf(const CGameCtnNetwork& session)
{
    return static_cast<CGameCtnNetServerInfo&>(*session.ServerInfo);
}

// Sets the number and the RoundStartTime of the next round. Does nothing on the computer of a guest, who gets these
// values from the host.
void AdvanceRound(const CGameCtnNetwork& session)
{
    if (session.IsInNetworkGame && !session.IsHosting) return;
    constexpr u32 kLead = 1500, kSimulationRate = 0;
    CGameCtnNetServerInfo& server = ServerOf(session);
    if (server.PlaygroundRoundNum >= server.PlaygroundRoundNumToPlay)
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
    bool IsAnybodyHere = false, IsAnybodyMissing = false;
};
SArrivals FindArrivals(const CGameCtnNetwork& session)
{
    SArrivals arrivals;
    const CGameCtnNetServerInfo& server = ServerOf(session);
    for (const auto& each : session.PlayerInfos) {
        const auto& player = static_cast<const CGamePlayerInfo&>(*each);
        if (player.WishSpectator) continue;
        if (player.PlaygroundRoundNum >= server.PlaygroundRoundNum) arrivals.IsAnybodyHere = true;
        // A player with ForcedSpectator has arrived already, and only watches until the round starts. In
        // kNetRoundStart, the player may still look at the map.
        else if ((!player.ForcedSpectator || player.State == kNetRoundStart) && IsSyncState(player.State) &&
                 player.ChallengeSequenceNumber == server.ChallengeSequenceNumber)
            arrivals.IsAnybodyMissing = true;
    }
    return arrivals;
}

// Makes the player watch until the round starts. If the start is aborted, the player stops watching, too, because
// another game may follow. If the connection is lost, `WatchesOn` is set, and the player goes on watching.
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

// Decides how long a server waits for its players. IsOver has to be called in each frame.
class CArrivalWait {
public:
    bool IsOver(const CGameCtnNetwork& session)
    {
        // In ms: the shortest wait, the longest wait for the first player, and then the longest wait for the others.
        constexpr u32 kAtLeast = 4000, kForAnybody = 120'000, kForOthers = 15000;
        const SArrivals arrivals = FindArrivals(session);
        const u32 waited = m_Waited.Get();
        if (arrivals.IsAnybodyHere && !m_FirstArrival) m_FirstArrival = waited;
        if (!arrivals.IsAnybodyMissing) return waited >= kAtLeast;
        return m_FirstArrival ? waited - *m_FirstArrival > kForOthers : waited > kForAnybody;
    }

private:
    CWaitTimer m_Waited;
    std::optional<u32> m_FirstArrival;
};

// Returns whether the server has begun the round. Guests look at the server's own player, who watches until the round
// begins, like all others.
bool HasServerBegun(const CGameCtnNetwork& session, u32 round)
{
    return std::ranges::any_of(session.PlayerInfos, [&](const auto& each) {
        return each->IsServer && !each->ForcedSpectator &&
               static_cast<const CGamePlayerInfo&>(*each).PlaygroundRoundNum >= round;
    });
}

// Marks the guests who have arrived as racers, because the mode may look for racers as soon as the round begins. Their
// own machines say the same, but only a moment later.
void LetGuestsRace(CGameCtnNetwork& session)
{
    for (const auto& each : session.PlayerInfos) {
        const auto& player = static_cast<const CGamePlayerInfo&>(*each);
        if (each == session.LocalPlayer || player.PlaygroundRoundNum < ServerOf(session).PlaygroundRoundNum) continue;
        each->ForcedSpectator = false;
        session.UpdatePlayingPlayers(*each);
    }
}

// Returns false if the connection is lost.
CMwRoutineOf<bool> WaitForPlayers(CGameCtnNetwork& session, CMwNodRef<CGamePlayerInfo> player)
{
    const bool isOnline = session.PlayersUI->IsOnline();
    const auto isWaiting = [&] { return isOnline && IsPlaying(session) && !IsRoundOver(session); };
    CArrivalWait arrivals;
    while (isWaiting() && !IsRoundKnown(ServerOf(session))) co_await NextFrame();
    player->PlaygroundRoundNum = ServerOf(session).PlaygroundRoundNum;
    player->MarkChanged();
    const auto hasBegun = [&] {
        return session.IsHosting ? arrivals.IsOver(session) : HasServerBegun(session, player->PlaygroundRoundNum);
    };
    while (isWaiting() && !hasBegun()) co_await NextFrame();
    co_return !isOnline || IsPlaying(session);
}

} // namespace

bool IsRoundOver(const CGameNetwork& session)
{
    return !IsServerStateIn(session, kNetInRound) ||
           session.LocalPlayer->ChallengeSequenceNumber != session.ServerInfo->ChallengeSequenceNumber;
}

CMwRoutineOf<bool> NetLoop_Synchronize(CGameCtnNetwork& session)
{
    SWaitingPlayer player(session);
    if (session.PlayersUI->IsOnline()) {
        g_NetUpdateRates.SelectUpdateRateSet(IsLanMode(session) ? 1 : 2);
        session.InputRelay->Start();
    }
    AdvanceRound(session);
    co_await NextFrame();
    const bool isReady = co_await WaitForPlayers(session, player.Info);
    player.WatchesOn = !isReady;
    if (isReady && session.IsHosting) LetGuestsRace(session);
    co_return isReady;
}
