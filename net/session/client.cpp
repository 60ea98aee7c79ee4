/*
 * Drives the connections of a client to its servers: it opens sockets, queues the forms that
 * arrive, stamps and sends forms, and ends connections that fail. Tick reads and writes the
 * sockets at high frequency, while ReceiveAndDispatch also passes queued forms to OnForm. While
 * m_DefersDisconnects is set, an unforced Disconnect merely marks a connection, and
 * EndMarkedConnection ends it once its queued forms are handled. m_Main is the connection used
 * when none is given, and time synchronization and the pending RPC calls depend on it.
 */
#include "net/session/client.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/text/format.h"
#include "net/form/timed.h"
#include "net/session/handle_queue.h"
#include "net/session/server.h"
#include "net/socket/address.h"

#include <algorithm>

MW_CLASS_TABLE(CNetClient) = {
    .ClassId = 0x1200D000,
    .Members = {
        NODE(Connections, CNetConnection, .Access = kRead),
        VALUE(u32, NbrNewConnections, .Access = kRead, GET(GetNewConnectionCount)),
        VALUE(u32, NbrConnections, .Access = kRead, GET(GetConnectionCount)),
        FIELD_AS(NbrConnectionsInProgress, NbrConnectionsPending, .Access = kRead),
        FIELD(NbrConnectionsDone, .Access = kRead),
        FIELD(NbrConnectionsDisconnecting, .Access = kRead),
        NET_RATE_ROWS,
        NET_TRAFFIC_ROWS,
        FIELD_AS(TimeLatestHumanPing, TimeSync.HumanPing, .Access = kRead),
        FIELD_AS(TimeLatestGamePing, TimeSync.GamePing, .Access = kRead),
        FIELD_AS(TimeLatestEpsilon, TimeSync.LatestEpsilon, .Access = kRead),
        FIELD_AS(TimeSmoothedEpsilon, TimeSync.SmoothedEpsilon, .Access = kRead),
        FIELD_AS(LatestTimeSynchronization, TimeSync.LatestSynchronization, .Access = kRead),
        FIELD_AS(LatestTimeSyncReception, TimeSync.LatestReception, .Access = kRead),
        FIELD_AS(TimeNotifyDiscontinuity, TimeSync.NotifyDiscontinuity),
        FIELD_AS(PrevDiscontinuityTime, TimeSync.PrevDiscontinuityTime, .Access = kRead),
        FIELD_AS(TimeCorrectionWeight, TimeSync.UnusedCorrectionWeight, SET(SetTimeCorrectionWeight)),
        FIELD_AS(TimeThreshold, TimeSync.Threshold),
        FIELD_AS(TimeSmoothing, TimeSync.UnusedSmoothing),
        FIELD_AS(TimeLookahead, TimeSync.Lookahead),
    },
};

CNetClient::CNetClient(CFastString gameId, CFastString gameVersion)
    : Info(std::move(gameId), std::move(gameVersion)), TimeSync(m_Core)
{
}

CNetClient::~CNetClient()
{
    for (const CMwNodRef<CNetConnection>& connection : GetConnections()) connection->CloseSockets();
    // Start has bound these calls to this object, so they must not run after its end.
    m_Core.RemoveHighFreqFastCall(MwBind<&CNetClient::Tick>(*this));
    m_Core.UnregisterResyncCall(MwBind<&CNetClient::ResetTimeSync>(*this));
    if (m_JumpCommand) m_JumpCommand->Stop();
}

bool CNetClient::Start(const SNetSessionConfig& config)
{
    Config = config;
    Info.Local = { ChooseLocalAddress(config.BindAddress, &Info.HostName).Ip };
    u16 udpPort = config.ClientUdpPort;
    // Opened before the port goes into Info, because Open gets a pointer to the port and can
    // change it. On failure this returns before the calls are registered.
    if (config.UseUdp && !Udp.Open(&udpPort, config.BindAddress)) return false;
    Info.Local.Port = udpPort;
    m_FirstTcpPortToTry = config.ClientTcpPort;
    // A second start takes the new config and port but must not register the calls again.
    if (IsStarted()) return true;
    m_Core.AddHighFreqFastCall(MwBind<&CNetClient::Tick>(*this));
    m_Core.RegisterResyncCall(MwBind<&CNetClient::ResetTimeSync>(*this));
    m_JumpCommand = &m_Core.GetBuffer(kMomentClockJumps).AddFastCall(MwBind<&CNetClient::ApplyClockJump>(*this));
    StartTrimming();
    return true;
}

CNetConnection& CNetClient::Connect(CNetServerInfo& server, std::shared_ptr<CNetRequestData> request,
                                    SConnectionUse use)
{
    const CMwNodRef<CNetConnection> connection(new CNetConnection(*this, server));
    // The identity comes from this client, whatever the caller filled in.
    if (request) {
        request->Client.GameID = Info.GameID;
        request->Client.GameVersion = Info.GameVersion;
        request->Client.HostName = Info.HostName;
        request->Client.Local = Info.Local;
        request->Client.Remote = Info.Remote;
        connection->RequestData = std::move(request);
    }
    connection->WantsUdpTest = use.TestUdp;
    m_NewConnectionTimes.push_back(GetNow());
    Connections.push_back(connection);
    if (use.IsMain) {
        // Forced, even while disconnects are deferred: Disconnect fails the pending RPC calls just
        // while m_Main still points to the old connection.
        if (m_Main) Disconnect(m_Main.Get(), false, {}, true);
        m_Main = connection;
    }
    StartConnection(*connection);
    return *connection;
}

void CNetClient::StartConnection(CNetConnection& connection)
{
    // Also reached from OnNetworkError for a retry, so a connection that is past Connecting is
    // left alone.
    if (connection.State <= CNetConnection::Connecting && !OpenTcp(connection))
        Disconnect(&connection, true, "TCP initialization failed.");
}

bool CNetClient::OpenTcp(CNetConnection& connection)
{
    // Limits the search for a free port. After 100 attempts that end with a port in use, the
    // connection fails.
    constexpr int kAttempts = 100;
    for (int i = 0; i < kAttempts; ++i) {
        CNetTcpUnconnectedClientSocket socket;
        if (!socket.Open(Config.TcpNoDelay, &m_FirstTcpPortToTry, Config.BindAddress)) return false;
        try {
            connection.Tcp = socket.Connect(connection.ServerInfo->RemoteTcp);
        } catch (const CNetSystemError& error) {
            if (error.Kind != CNetSystemError::AddressInUse) return false;
            ++m_FirstTcpPortToTry; // tries the next port, because this one still has a connection to the server
            continue;
        }
        connection.State = CNetConnection::Connecting;
        ++NbrConnectionsPending;
        return true;
    }
    return false;
}

void CNetClient::Tick()
{
    // Covers sending too, so a failure in this frequent call just marks the connection, and its
    // queued forms stay for ReceiveAndDispatch.
    m_DefersDisconnects = true;
    Receive();
    SendAll();
    m_DefersDisconnects = false;
}

void CNetClient::ReceiveAndDispatch()
{
    // While this is set, a connection that fails is not ended at once. The messages that have come from it are handled
    // first, because they may say why it failed.
    m_DefersDisconnects = true;
    Receive();
    // Cleared before the handlers run, so a Disconnect called by them takes effect at once.
    m_DefersDisconnects = false;
    HandleShareOfQueue(m_Queue, [this](const SQueued& message) { OnForm(*message.Form, *message.Connection); });
    while (!m_UnconnectedForms.empty()) {
        const auto [form, sender] = std::move(m_UnconnectedForms.front());
        // Taken out before it is handled, so a handler that changes the queue does not touch this
        // form.
        m_UnconnectedForms.pop_front();
        OnUnconnectedForm(*form, sender);
    }
}

void CNetClient::SendAndMaintain()
{
    SendAll();
    MaintainConnections(CNetConnection::Greeting);
}

void CNetClient::Receive()
{
    for (const CMwNodRef<CNetConnection>& connection : GetReadableConnections())
        ReceiveTcp(*connection, [&](CNetNod& form) { QueueReceivedForm(form, *connection, ENetChannel::Tcp); });
    ReceiveUdp([this](FNetPacket& datagram, const SSockAddr& sender) { ReceiveDatagram(datagram, sender); });
    // Reads first and checks deadlines after that, because answers may have come while the client was busy for long.
    for (const CMwNodRef<CNetConnection>& connection : GetConnections())
        if (connection->IsUsable()) GoOnConnecting(*connection);
}

void CNetClient::ReceiveDatagram(FNetPacket& datagram, const SSockAddr& sender)
{
    // Bounds the memory for forms from senders without a connection, which wait until
    // ReceiveAndDispatch empties the list. Further datagrams are counted as traffic and dropped.
    constexpr u32 kMaxUnconnected = 1000;
    const CMwNodRef<CNetConnection> connection = FindConnectionByAddress(sender);
    // Datagrams are also read before `UdpOk` is set, because the answer to the UDP test is one.
    if (connection && connection->IsUsable() && (connection->UdpOk || IsTestingUdp(*connection))) {
        if (const CMwNodRef<CNetNod> form = connection->ReadDatagram(datagram))
            QueueReceivedForm(*form, *connection, ENetChannel::Udp);
        return;
    }
    OnPacketReceived(u32(datagram.size()), ENetChannel::Udp);
    if (m_UnconnectedForms.size() >= kMaxUnconnected) return;
    if (CMwNodRef<CNetNod> form = CNetForm::DecodePacket(datagram, Config, nullptr, false))
        m_UnconnectedForms.emplace_back(std::move(form), sender);
}

void CNetClient::QueueReceivedForm(CNetNod& form, CNetConnection& connection, ENetChannel channel)
{
    const bool isTcp = channel == ENetChannel::Tcp;
    const bool isStamped = isTcp ? Config.StampTcpTimedForms : Config.StampUdpTimedForms;
    // Only forms of the main connection feed the time synchronization. The sample is taken on
    // arrival, not after the form has waited in the queue.
    if (const auto* const timed = NodAs<CNetFormTimed>(&form); timed && isStamped && &connection == m_Main.Get()) {
        connection.UnansweredTimeRequests = 0;
        TimeSync.AddSample(*timed, isTcp, CNetServer::IsServedByThisProcess(connection.Tcp));
    }
    if (auto* const ping = NodAs<CNetFormPing>(&form)) ping->ViaTcp = isTcp;
    // Admin forms skip the queue and overtake forms that came earlier, also during Tick.
    // ServerDetails and Value keep their place in it.
    if (const auto* const admin = NodAs<CNetFormConnectionAdmin>(&form))
        if (admin->Type != ENetAdmin::ServerDetails && admin->Type != ENetAdmin::Value) return OnForm(form, connection);
    m_Queue.push_back({ &form, &connection, connection.AddLatestToUnhandledBytes() });
}

bool CNetClient::Send(CNetNod& form, CNetConnection* connection)
{
    if (!connection) connection = m_Main.Get();
    if (!connection || !connection->IsUsable()) return false;
    if (auto* const timed = NodAs<CNetFormTimed>(&form);
        timed && (form.IsReliable() ? Config.StampTcpTimedForms : Config.StampUdpTimedForms)) {
        timed->OriginTime = m_Core.ScaledTimer.ValueNow();
        timed->OriginValue = GetNow();
        // Clears what an earlier trip of the same form may have left.
        timed->PeerReceiveTime = timed->PeerSendTime = 0;
        timed->ClockRate = 0;
        // QueueReceivedForm sets this back to 0 when a timed form arrives on the main connection.
        ++connection->UnansweredTimeRequests;
    }
    try {
        return connection->Send(form);
    } catch (const CNetSystemError& error) {
        OnNetworkError(*connection, error);
        return false;
    }
}

bool CNetClient::FlushConnection(CNetConnection& connection, u32 budget)
{
    SendStep(connection, &budget);
    return connection.IsTCPSaturated;
}

void CNetClient::QuerySessions(const SSockAddr& address)
{
    CNetFormQuerrySessions query;
    query.GameID = Info.GameID;
    query.GameVersion = Info.GameVersion;
    query.QueryTime = GetNow();
    const auto encoded = CNetForm::Encode(query, Config);
    if (!encoded) return;
    try {
        // Answers from an address without a usable connection come back through OnUnconnectedForm.
        Udp.SendTo(address, CNetForm::BuildPackets(*encoded, nullptr, false).front());
    } catch (const CNetSystemError&) {
        return; // the error is not reported: to the caller, it is as if no server answered
    }
}

bool CNetClient::CallRpc(u32 callId, CFastString request)
{
    CNetFormRpcCall call;
    call.CallId = callId;
    call.Text = std::move(request);
    call.IsRequest = true;
    // Entered before sending, so that a main connection lost during Send finds the call in the
    // list. If Disconnect has already reported it, the erase below removes nothing.
    m_PendingCalls.push_back(callId);
    if (Send(call)) return true;
    std::erase(m_PendingCalls, callId);
    return false;
}

void CNetClient::OnNetworkError(CNetConnection& connection, const CNetSystemError& error)
{
    // The clash of ports can show up after OpenTcp has returned, so it is retried here with the
    // next port instead of ending the connection.
    if (error.Kind == CNetSystemError::AddressInUse) {
        ++m_FirstTcpPortToTry;
        return StartConnection(connection);
    }
    const CFastString name = "Connection to " + SockAddrToString(connection.GetPeerAddress());
    Disconnect(&connection, true,
               error.Kind == CNetSystemError::ClosedByPeer
                   ? name + " closed by server"
                   : name + Format(" failed or disconnected from server (%u)", error.Code));
}

void CNetClient::Disconnect(CNetConnection* connection, bool reportFailure, const CFastString& message, bool force)
{
    // Null means the main connection. The reference keeps the connection alive through the
    // callbacks and after m_Main is cleared.
    const CMwNodRef<CNetConnection> held(connection ? connection : m_Main.Get());
    if (!held) return;
    held->DisconnectPending = m_DefersDisconnects && !force;
    if (held->DisconnectPending) {
        // Just the reason is kept, not `reportFailure`, which EndMarkedConnection later passes as
        // true.
        held->DisconnectReason = message;
        return;
    }
    // Read before the state changes, because it decides what is reported: the loss of an
    // established connection, a failed setup if `reportFailure` is set, or nothing for another
    // class.
    const CNetConnection::EStateClass before = held->GetStateClass();
    held->Disconnect();
    // The list is emptied before the loop, so a callback can start a new call without disturbing
    // it. With no OnRemoteAnswer the calls are just forgotten.
    if (held == m_Main)
        for (const u32 callId : std::exchange(m_PendingCalls, {}))
            if (OnRemoteAnswer) OnRemoteAnswer(callId, false, "Disconnected");
    if (before == CNetConnection::Established)
        OnDisconnected(*held, message);
    else if (reportFailure && before == CNetConnection::SettingUp)
        OnConnectionFailed(*held, message.empty() ? "Server is unreachable." : message);
    // m_Main is cleared last, because the functions called above may ask whether this was the main connection.
    if (held == m_Main) m_Main = nullptr;
}

void CNetClient::EndMarkedConnection(CNetConnection& connection)
{
    // Messages that came before the connection ended are handled first, because they may say why it ended.
    const auto isOfIt = [&](const SQueued& message) { return message.Connection.Get() == &connection; };
    // Gives up for now while a form of this connection is waiting, so it has to be called again
    // until the queue holds none.
    if (std::ranges::any_of(m_Queue, isOfIt)) return;
    Disconnect(&connection, true, CFastString(connection.DisconnectReason));
}

CNetConnection* CNetClient::FindConnectionByAddress(const SSockAddr& address) const
{
    // An ended connection to the same address may still be listed, so the search goes on past
    // those that are not usable.
    for (const CMwNodRef<CNetConnection>& connection : Connections)
        if (connection->GetPeerAddress() == address && connection->IsUsable()) return connection.Get();
    return nullptr;
}
