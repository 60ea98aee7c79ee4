/*
 * Does the work that connections share: they send in turn, are read, ended and counted. SendAll
 * gets a budget from Pace and passes it from one connection to the next, while
 * GetReadableConnections picks those for which ReceiveTcp has something to do. A CNetSystemError
 * from TCP is caught for each connection, so the others still get their turn. SendAll and
 * MaintainConnections share m_NextToSend, which must be corrected when a connection leaves the
 * list. The rates rely on TrimWindows, which runs only after StartTrimming.
 */
#include "net/session/endpoint.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "net/session/connection.h"

#include <algorithm>

CNetEndpoint::CNetEndpoint() : m_Core(*CMwCmdBufferCore::s_Instance) {}

CNetEndpoint::~CNetEndpoint()
{
    // The command calls TrimWindows on this object, so it must not outlive it. It is null if
    // StartTrimming was never called.
    if (m_TrimCommand) m_TrimCommand->Stop();
}

void CNetEndpoint::StartTrimming()
{
    m_TrimCommand = &m_Core.GetBuffer(kMomentHousekeeping).AddFastCall(MwBind<&CNetEndpoint::TrimWindows>(*this));
}

bool CNetEndpoint::IsStarted() const { return m_TrimCommand.Get(); }

u32 CNetEndpoint::GetNow() const { return m_Core.Timer.GetClockTimeMs(); }

void CNetEndpoint::OnPacketSent(u32 bytes, ENetChannel channel)
{
    m_Sent.Push(bytes, channel, GetNow());
    Traffic.PacketsOut.Add(channel);
}

void CNetEndpoint::OnFormSent(ENetChannel channel) { Traffic.FormsOut.Add(channel); }

void CNetEndpoint::OnPacketReceived(u32 bytes, ENetChannel channel)
{
    m_Received.Push(bytes, channel, GetNow());
    Traffic.PacketsIn.Add(channel);
}

void CNetEndpoint::OnFormReceived(CNetNod&, u32, ENetChannel channel) { Traffic.FormsIn.Add(channel); }

void CNetEndpoint::GetSaturation(bool* tcp, bool* udp) const
{
    *tcp = *udp = false;
    for (const CMwNodRef<CNetConnection>& connection : GetConnections()) {
        if (!connection->IsUsable()) continue;
        *tcp |= connection->IsTCPSaturated;
        *udp |= connection->WasUDPPacketDropped;
    }
}

SNetWaiting CNetEndpoint::GetWaiting() const
{
    SNetWaiting all;
    for (const CMwNodRef<CNetConnection>& connection : GetConnections()) {
        const SNetWaiting waiting = connection->GetWaiting();
        if (waiting.Bytes == 0) continue;
        // Since is 0 at first, and std::min would keep that 0, so the first queue with bytes sets
        // it. With 900 and then 700 the result is 700.
        all.Since = all.Bytes == 0 ? waiting.Since : std::min(all.Since, waiting.Since);
        all.Bytes += waiting.Bytes;
    }
    return all;
}

std::vector<CMwNodRef<CNetConnection>> CNetEndpoint::GetReadableConnections() const
{
    std::vector<CMwNodRef<CNetConnection>> connections = GetConnections();
    // 0xFC covers the states from Greeting (4) to Disconnecting (128), so Created, Closed and
    // Connecting drop out.
    std::erase_if(connections, [](const CMwNodRef<CNetConnection>& connection) {
        return connection->DisconnectPending || !(connection->State & 0xFC);
    });
    std::vector<const CHostSocket*> sockets;
    for (const CMwNodRef<CNetConnection>& connection : connections) sockets.push_back(&connection->Tcp.GetHostSocket());
    const std::vector<bool> isReadable = FindReadableSockets(sockets);
    size_t index = 0;
    // isReadable has the same order as the list, so index must advance for every connection and
    // stands before the &&. Bytes already in the frame reader don't show at the socket, so
    // HasUnreadBytes is asked, too.
    std::erase_if(connections, [&](const CMwNodRef<CNetConnection>& connection) {
        return !isReadable[index++] && !connection->HasUnreadBytes();
    });
    return connections;
}

// Lets the connections send. Begins with the connection whose turn is next, because the budget may not last for all.
void CNetEndpoint::SendAll()
{
    const u32 now = GetNow();
    const CNetSendPace::SRound round = Pace.BeginRound(now);
    if (round.Budget == 0) return;
    const std::vector<CMwNodRef<CNetConnection>> connections = GetConnections();
    u32 left = round.Budget;
    for (size_t i = 0; i < connections.size() && left != 0; ++i) {
        // The list may have shrunk since the last call, so the index is wrapped before use. With 3
        // connections and m_NextToSend at 2, the order is 2, 0, 1.
        m_NextToSend %= connections.size();
        SendStep(*connections[m_NextToSend++], &left);
    }
    Pace.EndRound(round, left, now);
}

void CNetEndpoint::SendStep(CNetConnection& connection, u32* budget)
{
    if (!connection.IsUsable()) return;
    try {
        connection.TcpSend(budget);
    } catch (const CNetSystemError& error) {
        OnNetworkError(connection, error);
    }
}

void CNetEndpoint::ReceiveTcp(CNetConnection& connection, const std::function<void(CNetNod&)>& take)
{
    u32 budget = CNetConnection::kReceiveBudget;
    try {
        while (!connection.DisconnectPending) {
            const CMwNodRef<CNetNod> form = connection.TcpReceive(&budget);
            if (!form) break;
            take(*form);
        }
    } catch (const CNetSystemError& error) {
        if (connection.State == CNetConnection::Disconnecting)
            connection.CloseSockets();
        else
            OnNetworkError(connection, error);
    }
}

void CNetEndpoint::ReceiveUdp(const std::function<void(std::vector<u8>&, const SSockAddr&)>& take)
{
    if (!Config.UseUdp) return;
    ++m_UdpPollCount;
    std::vector<u8> datagram;
    SSockAddr sender;
    try {
        for (u32 i = 0; i < g_NetSettings.MaxUdpPacketsPerPoll && Udp.ReceiveFrom(&datagram, &sender); ++i)
            take(datagram, sender);
    } catch (const CNetSystemError&) {
        return; // the next call reads the remaining datagrams
    }
}

void CNetEndpoint::MaintainConnections(u32 firstDoneState)
{
    NbrConnectionsPending = NbrConnectionsDone = NbrConnectionsDisconnecting = 0;
    for (const CMwNodRef<CNetConnection>& connection : GetConnections()) {
        if (connection->DisconnectPending && connection->State != CNetConnection::Closed)
            EndMarkedConnection(*connection);
        if (connection->State == CNetConnection::Disconnecting &&
            IsTimeReached(GetNow(), connection->DisconnectDeadline))
            connection->CloseSockets();
        if (connection->State != CNetConnection::Closed) {
            // Disconnecting has the highest value and would pass the comparison with
            // firstDoneState, so it is tested first.
            ++(connection->State == CNetConnection::Disconnecting ? NbrConnectionsDisconnecting
               : connection->State >= firstDoneState              ? NbrConnectionsDone
                                                                  : NbrConnectionsPending);
            continue;
        }
        // The list is fetched again because each removal shifts the places behind it. A closed
        // connection stays while its messages wait, since HandleShareOfQueue still lowers its
        // UnhandledBytes.
        const std::vector<CMwNodRef<CNetConnection>> all = GetConnections();
        const u32 place = u32(std::ranges::find(all, connection) - all.begin());
        if (connection->UnhandledBytes != 0 || place == all.size()) continue;
        // Keeps the turn with the same connection: if place 1 goes while m_NextToSend is 3, that
        // connection moves to 2.
        if (place < m_NextToSend) --m_NextToSend;
        ForgetConnection(place);
    }
}

void CNetEndpoint::TrimWindows()
{
    constexpr u32 kWindow = 1000;
    // The min keeps the subtraction from wrapping in the first second: at 400 ms oldest is 0, at
    // 5000 ms it is 4000.
    const u32 now = m_Core.Timer.NowMs, oldest = now - std::min(now, kWindow);
    m_Sent.Expire(oldest);
    m_Received.Expire(oldest);
    while (!m_NewConnectionTimes.empty() && m_NewConnectionTimes.front() <= oldest) m_NewConnectionTimes.pop_front();
}
