/*
 * Passes messages between machines within a budget and links `Pipe` to them. Messages taken from
 * the pipe go through Send to the server. Messages from other machines come in by Receive, which
 * tells the event listener and then fills the pipe; what finds no room waits in m_WaitingForPipe
 * until Update or the next Receive. The pipe and the tools share one budget, which Send spends and
 * Update refills.
 */
#include "game/session/tools/tunnel.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/cmd_container.h"
#include "core/commands/frame_moments.h"
#include "game/players/net_player_info.h"
#include "game/session/listener.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/sending.h"
#include "game/session/tools/named_players.h"

#include <algorithm>

CGameTunnel::CGameTunnel(CGameNetwork& session) : m_Session(session)
{
    session.Commands->AddFastCall(MwBind<&CGameTunnel::Update>(*this), kMomentReceive);
}

const CGameTunnel::SPace& CGameTunnel::GetPace() const { return m_Session.IsServer ? kOfServer : kOfPlayer; }

void CGameTunnel::ResetBudget()
{
    m_NextRefill = 0;
    m_MessageBudget = GetPace().Most;
}

CFastString CGameTunnel::Send(const std::vector<u8>& data, u8 target)
{
    const CGameNetPlayerInfo* const player = FindPlayerInfoById(m_Session, target);
    const bool isForServer = target == CGameNetForm::kServer || (player && (player->IsServer || player->IsRelay));
    if (data.empty()) return "No data to send.";
    if (isForServer && data.size() > CGameNetFormTunnel::kMaxSize) return "Too much data to send! (max 256ko)";
    if (!isForServer && data.size() > CGameMessagePipe::kMaxSize) return "Too much data to send! (max 4ko)";
    if (m_MessageBudget == 0) return "bandwidth exceeded";
    // Only a message that has passed all checks costs budget; a refused one is free.
    --m_MessageBudget;
    CGameNetFormTunnel form;
    form.Data = data;
    SendGameForm(m_Session, form, target);
    return {};
}

void CGameTunnel::Receive(const std::vector<u8>& data, u8 sender)
{
    constexpr size_t kMaxWaiting = 1000;
    const CGameNetPlayerInfo* const player = FindPlayerInfoById(m_Session, sender);
    if (!player) return;
    // The listener gets the data even if there is no pipe, or if the message is too large for one.
    if (m_Session.EventListener) m_Session.EventListener->OnPlayerTunnelData(data, *player);
    if (!Pipe || data.empty() || data.size() > CGameMessagePipe::kMaxSize) return;
    FillPipe();
    // New data must not overtake waiting messages, so Put is tried only when the queue is empty.
    // While 1000 messages wait, further ones are dropped.
    if ((!m_WaitingForPipe.empty() || !Pipe->Put(data)) && m_WaitingForPipe.size() < kMaxWaiting)
        m_WaitingForPipe.push_back(data);
}

void CGameTunnel::FillPipe()
{
    while (!m_WaitingForPipe.empty() && Pipe->Put(m_WaitingForPipe.front())) m_WaitingForPipe.pop_front();
}

void CGameTunnel::Update()
{
    // The loop tests the budget before Take, because a message cannot be put back once it is
    // taken.
    std::vector<u8> message;
    while (Pipe && m_MessageBudget != 0 && Pipe->Take(&message)) Send(message, CGameNetForm::kServer);
    if (Pipe) FillPipe();
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    const SPace& pace = GetPace();
    if (!IsTimeReached(now, m_NextRefill)) return;
    // Missed periods are not made up one by one: with a period of 500, m_NextRefill at 1000 and
    // now at 9000, the next refill is due at 9000, not at 1500.
    m_NextRefill = std::max(m_NextRefill + pace.Period, now);
    m_MessageBudget = std::min(m_MessageBudget + pace.Refill, pace.Most);
}

// Methods for tools

static CFastString TunnelSendDataToId(CGameNetwork& session, s32 id, const std::vector<u8>& data)
{
    const CGameNetPlayerInfo* const player = FindNamedPlayer(session, id);
    return player ? session.Tunnel->Send(data, player->GetPlayerId()) : "Player unknown.";
}

static CFastString TunnelSendDataToLogin(CGameNetwork& session, const CFastString& logins, const std::vector<u8>& data)
{
    CFastString error;
    for (const CGameNetPlayerInfo* const player : FindNamedPlayers(session, logins, false, &error)) {
        const CFastString refusal = session.Tunnel->Send(data, player->GetPlayerId());
        // The loop goes on after a refusal, so the last refusal is the one returned. Each player
        // costs one message of the budget.
        if (!refusal.empty()) error = refusal;
    }
    return error;
}

std::span<const SToolMethod> GetTunnelMethods()
{
    static constexpr SToolMethod kMethods[] = {
        { 61, "TunnelSendDataToId", "b:i6", kRpcAdmin, kAnySession, kRun<TunnelSendDataToId>,
          "Send the data to the specified player. Only available to Admin." },
        { 62, "TunnelSendDataToLogin", "b:s6", kRpcAdmin, kAnySession, kRun<TunnelSendDataToLogin>,
          "Send the data to the specified player. Login can be a single login or a list of comma-separated logins. "
          "Only available to Admin." },
    };
    return kMethods;
}
