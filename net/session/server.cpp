/*
 * Runs the server end of a session, from opening the ports to forgetting the last client. Start
 * opens the UDP socket and the TCP listeners; accepted sockets become entries of m_Clients, and
 * m_ByUdpAddress finds the same entries by the source of a datagram. Poll reads both channels and
 * puts messages into m_Queue, which ReceiveAndDispatch empties through HandleForm. Tick also polls
 * and sends between those calls, but it neither accepts clients nor handles the queue, and a
 * disconnect during it is only marked. Network failures reach DisconnectClient through
 * OnNetworkError. Queue and map share ownership of a client, so it can outlive its place in
 * m_Clients.
 */
#include "net/session/server.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "core/text/format.h"
#include "net/form/timed.h"
#include "net/session/handle_queue.h"
#include "net/socket/address.h"

#include <algorithm>

// A write to AcceptConnections goes through SetAcceptConnections, so that the listeners change
// together with the flag.
MW_CLASS_TABLE(CNetServer) = {
    .ClassId = 0x1200C000,
    .Members = {
        FIELD(P2PPort, .Access = kRead),
        FIELD(AcceptConnections, SET(SetAcceptConnections)),
        VALUE(u32, NbrNewConnections, .Access = kRead, GET(GetNewConnectionCount)),
        VALUE(u32, NbrConnections, .Access = kRead, GET(GetConnectionCount)),
        FIELD(NbrConnectionsDone, .Access = kRead),
        FIELD(NbrConnectionsPending, .Access = kRead),
        FIELD(NbrConnectionsDisconnecting, .Access = kRead),
        NET_RATE_ROWS,
        NET_TRAFFIC_ROWS,
    },
};

CNetServer::CNetServer(CFastString gameId, CFastString gameVersion)
    : Info(new CNetServerInfo(std::move(gameId), std::move(gameVersion)))
{
    s_Servers.push_back(this);
}

CNetServer::~CNetServer()
{
    // The list holds raw pointers, so the server must leave it before it is gone. The core's two
    // calls are bound to this object and must end here for the same reason.
    std::erase(s_Servers, this);
    m_Core.RemoveHighFreqFastCall(MwBind<&CNetServer::Tick>(*this));
    m_Core.UnregisterResyncCall(MwBind<&CNetServer::MarkGameTimeChange>(*this));
}

// May be called again on a running server: the ports are opened anew, while the clients stay.
// P2PPort and the remote addresses change only on success.
bool CNetServer::Start(bool hasFixedPorts, const SNetSessionConfig& config)
{
    CloseUdpAndListeners(); // closes the ports of an earlier start
    Config = config;
    const SSockAddr local = ChooseLocalAddress(config.BindAddress, &Info->HostName);
    Info->LocalTcp = Info->LocalUdp = { local.Ip };
    // OpenTcpListener writes the port it really got into this copy, so Config keeps the wish and
    // P2PPort gets the result.
    u16 p2pPort = config.P2PPort;
    // The order decides the places in m_Listeners: first the players' socket, then the one for
    // P2P. If the second cannot be opened, the first is closed too, so no half-open server
    // remains.
    if (!OpenSockets(hasFixedPorts) || !OpenTcpListener(&p2pPort, hasFixedPorts)) {
        CloseUdpAndListeners();
        return false;
    }
    P2PPort = p2pPort;
    // Must follow OpenSockets, which fills in the local ports.
    Info->RemoteTcp = Info->LocalTcp;
    Info->RemoteUdp = Info->LocalUdp;
    // A second Start must not register the same calls again.
    if (!IsStarted()) {
        m_Core.AddHighFreqFastCall(MwBind<&CNetServer::Tick>(*this));
        m_Core.RegisterResyncCall(MwBind<&CNetServer::MarkGameTimeChange>(*this));
        StartTrimming();
    }
    // Acts on the listeners that exist now, so it has to come after they are opened.
    SetAcceptConnections(config.AcceptConnections);
    return true;
}

// Opens the socket for TCP and, if Config.UseUdp is set, the one for datagrams. Without `hasFixedPorts`, both sockets
// get the same port, which is easier to open at a router. With `hasFixedPorts`, they get the ports of Config, where 0
// stands for any free port, or the function fails.
bool CNetServer::OpenSockets(bool hasFixedPorts)
{
    u16 udpPort = Config.UdpPort, tcpPort = Config.TcpPort;
    // Without fixed ports, each round tries to get one number for both sockets. If UDP gets 5000
    // but TCP gets 5003, both are closed and the next round asks for 5003 twice.
    for (;;) {
        if (Config.UseUdp) {
            if (!Udp.Open(&udpPort, Config.BindAddress)) return Log("UDP initialization failed."), false;
            if (hasFixedPorts && Config.UdpPort != 0 && udpPort != Config.UdpPort)
                return Log("UDP initialization failed. (port already in use)"), false;
            Info->LocalUdp.Port = udpPort;
            // With fixed ports, a TCP port of 0 stays 0 here, so the two numbers may differ.
            if (tcpPort == 0 && !hasFixedPorts) tcpPort = udpPort;
        }
        if (!OpenTcpListener(&tcpPort, hasFixedPorts)) return false;
        Info->LocalTcp.Port = tcpPort;
        if (hasFixedPorts || !Config.UseUdp || udpPort == tcpPort) return true;
        // Needed before the next round, because OpenTcpListener refuses a port that is already in
        // m_Listeners.
        CloseUdpAndListeners();
        // The larger number makes the search go upwards instead of returning to a port that has
        // just failed for one of the sockets.
        udpPort = tcpPort = std::max(udpPort, tcpPort);
    }
}

// `port` holds the wanted port on entry and the port really opened on success. The listener joins
// m_Listeners only after all checks, so a failure leaves the list as it was.
bool CNetServer::OpenTcpListener(u16* port, bool isFixed)
{
    const u16 wanted = *port;
    // Catches a P2P port equal to the players' TCP port, even if the ports are not fixed. 0 is
    // exempt, since it asks for any port.
    if (wanted != 0 && std::ranges::find(m_Listeners, wanted, &CNetSocket::GetLocalPort) != m_Listeners.end())
        return false;
    CNetTcpUnconnectedServerSocket listener;
    if (!listener.Open(Config.TcpNoDelay, port, Config.BindAddress)) return Log("TCP initialization failed."), false;
    if (isFixed && wanted != 0 && *port != wanted)
        return Log("TCP initialization failed. (port already in use)"), false;
    m_Listeners.push_back(std::move(listener));
    return true;
}

// Connected clients are not touched, because each has a socket of its own.
void CNetServer::CloseUdpAndListeners()
{
    Udp.Close();
    m_Listeners.clear();
}

// Clients that are already connected stay. The flag also makes ReceiveAndDispatch skip Accept.
void CNetServer::SetAcceptConnections(bool accept)
{
    for (CNetTcpUnconnectedServerSocket& listener : m_Listeners)
        listener.Listen(accept ? g_NetSettings.ListenBacklog : 0);
    AcceptConnections = accept;
}

// The local address of a client's socket is the peer address that its server saw when it accepted.
// If the two match for one server in s_Servers, both ends are in this process.
bool CNetServer::IsServedByThisProcess(const CNetSocket& client)
{
    SSockAddr address;
    const auto isServing = [&](const CNetServer* server) {
        return std::ranges::find(server->m_Clients, address, [](const auto& known) { return known->TcpAddress; }) !=
               server->m_Clients.end();
    };
    // The address must be read first, because isServing refers to it. If it cannot be read, the
    // answer is false.
    return client.GetHostSocket().GetLocalAddress(&address) == 0 && std::ranges::any_of(s_Servers, isServing);
}

void CNetServer::Tick()
{
    // While this is set, DisconnectClient only marks connections, so OnDisconnected is not called
    // from here.
    m_DefersDisconnects = true;
    Poll();
    SendAll();
    m_DefersDisconnects = false;
}

void CNetServer::ReceiveAndDispatch()
{
    // Accepts before polling, so that the first bytes of a new client can be read in the same
    // frame.
    if (AcceptConnections) Accept();
    Poll();
    HandleShareOfQueue(m_Queue, [this](const SQueued& message) { HandleForm(*message.Form, *message.Client); });
}

void CNetServer::SendAndMaintain()
{
    SendAll();
    MaintainConnections(CNetConnection::Connected);
}

// Clients of both listeners are treated alike. A system error ends the round for all listeners,
// and the next frame tries again.
void CNetServer::Accept()
{
    for (CNetTcpUnconnectedServerSocket& listener : m_Listeners) {
        CNetTcpConnectedSocket socket;
        SSockAddr peer;
        try {
            while (listener.Accept(Config.TcpNoDelay, &socket, &peer)) AddClient(std::move(socket), peer);
        } catch (const CNetSystemError&) {
            return;
        }
    }
}

// Returns whether a new client can be accepted. The number of clients that are not admitted yet is limited, because
// each takes a file handle, and the process has few.
bool CNetServer::HasRoomFor(const SSockAddr& peer) const
{
    // Counts clients that are still in the handshake or on their way out, in total and for the
    // peer's IP. With MaxPendingOfAddress at 4, a fifth pending client from one IP is refused,
    // while another IP may still get in.
    u32 pending = 0, ofAddress = 0;
    for (const SNetServerConnectionRef& client : m_Clients) {
        const u32 state = client->Connection->State;
        if (state == CNetConnection::Closed) continue;
        // Refuses a second connection from the same address and port.
        if (client->TcpAddress == peer && client->Connection->IsUsable()) return false;
        // The deadline is set in AddClient and cleared in Establish, so a connected client with a
        // deadline still counts as pending.
        const bool isAdmitted = state == CNetConnection::Connected && client->Connection->DisconnectDeadline == 0;
        if (isAdmitted) continue;
        ++pending;
        ofAddress += client->TcpAddress.Ip == peer.Ip;
    }
    return pending < g_NetSettings.MaxPending && ofAddress < g_NetSettings.MaxPendingOfAddress;
}

void CNetServer::AddClient(CNetTcpConnectedSocket socket, const SSockAddr& peer)
{
    // A refused client gets no message: its socket ends with the parameter.
    if (!HasRoomFor(peer)) return;
    const CMwNodRef<CNetClientInfo> info(new CNetClientInfo);
    const auto client = std::make_shared<SNetServerConnection>();
    client->TcpAddress = peer;
    client->Connection = new CNetConnection(*this, *info, std::move(socket));
    // Poll disconnects a client that has not finished the handshake by then. Establish clears the
    // deadline.
    client->Connection->DisconnectDeadline = GetNow() + g_NetSettings.HandshakeTimeout;
    client->Data = CreateConnectionData(*client->Connection);
    info->Remote = peer;
    // A client may send datagrams from the same port as its TCP messages.
    SNetServerConnectionRef& known = m_ByUdpAddress[peer];
    // If another client already uses this address for its datagrams, the entry stays with that client.
    if (!known || !known->Connection->IsUsable()) known = client;
    m_Clients.push_back(client);
    m_NewConnectionTimes.push_back(GetNow());
}

void CNetServer::SetAddress(const SNetServerConnectionRef& client, const SSockAddr& address)
{
    SSockAddr& current = client->Connection->ClientInfo->Remote;
    // Must come before `current` is overwritten, since it is a reference to the old address. The
    // entry may belong to another client, as AddClient leaves a used one alone, and then it must
    // stay.
    if (const auto known = m_ByUdpAddress.find(current); known != m_ByUdpAddress.end() && known->second == client)
        m_ByUdpAddress.erase(known);
    current = address;
    m_ByUdpAddress[address] = client;
}

void CNetServer::Poll()
{
    const std::vector<CMwNodRef<CNetConnection>> readable = GetReadableConnections();
    auto next = readable.begin(); // `readable` has the order of m_Clients, so that one loop walks both
    // Walks a copy, because handling a message may disconnect clients and change m_Clients.
    for (const SNetServerConnectionRef& client : std::vector(m_Clients)) {
        CNetConnection& connection = *client->Connection;
        if (next != readable.end() && *next == client->Connection) {
            ++next;
            ReceiveTcp(connection, [&](CNetNod& form) { QueueReceivedForm(client, form, ENetChannel::Tcp); });
        }
        // Reads first and checks deadlines after that, because messages may have come while the server was busy for
        // long.
        const bool isLate =
            connection.DisconnectDeadline != 0 && IsTimeReached(GetNow(), connection.DisconnectDeadline);
        // A client with queued messages is spared for now, as one of them may be the end of its
        // handshake.
        if (connection.IsUsable() && isLate && connection.UnhandledBytes == 0)
            OnNetworkError(connection, { CNetSystemError::CallFailed, "CNetServer::Poll(4)", 10904 });
    }
    ReceiveUdp([this](FNetPacket& datagram, const SSockAddr& sender) { ReceiveDatagram(datagram, sender); });
}

void CNetServer::ReceiveDatagram(FNetPacket& datagram, const SSockAddr& sender)
{
    const auto known = m_ByUdpAddress.find(sender);
    // An unusable connection counts as unknown, so that a new connection from the same address can
    // still register by a UDP test.
    if (known == m_ByUdpAddress.end() || !known->second->Connection->IsUsable()) {
        OnPacketReceived(u32(datagram.size()), ENetChannel::Udp);
        return HandleUnknownDatagram(datagram, sender);
    }
    // A copy, because handling the message may erase the map entry.
    const SNetServerConnectionRef client = known->second;
    if (const CMwNodRef<CNetNod> form = client->Connection->ReadDatagram(datagram))
        QueueReceivedForm(client, *form, ENetChannel::Udp);
}

void CNetServer::QueueReceivedForm(const SNetServerConnectionRef& client, CNetNod& form, ENetChannel channel)
{
    const bool isTcp = channel == ENetChannel::Tcp;
    // Datagrams can overtake the end of the handshake, which goes by TCP. Before the handshake has ended, only its own
    // datagrams are accepted.
    const bool isEarly = !isTcp && client->Connection->GetStateClass() == CNetConnection::SettingUp;
    if (isEarly && !form.IsKindOf(ClassIdOf<CNetFormConnectionAdmin>)) return;
    // The times are taken on arrival and not on handling, or the wait in the queue would distort
    // the client's clock.
    if (const auto* const timed = NodAs<CNetFormTimed>(&form);
        timed && (isTcp ? Config.StampTcpTimedForms : Config.StampUdpTimedForms)) {
        client->OriginTime = timed->OriginTime;
        client->OriginValue = timed->OriginValue;
        client->ReceiveNetTime = SubtractNetTimeOffset(m_Core.ScaledTimer.ValueNow());
        client->ReceiveClock = GetNow();
    }
    // AnswerPing uses this to answer through the same channel.
    if (auto* const ping = NodAs<CNetFormPing>(&form)) ping->ViaTcp = isTcp;
    // These messages skip the queue, so they are handled even during Tick and do not count in
    // UnhandledBytes here.
    if (form.IsHandledAtOnce()) return HandleFormAtOnce(form, *client);
    m_Queue.push_back({ &form, client, client->Connection->AddLatestToUnhandledBytes() });
}

// Writes the times by which the client sets its clock into a message. Returns false if the client has sent no
// CNetFormTimed in the last 5 s, or none since the game time last jumped, because the client would set its clock wrong.
bool CNetServer::StampTimedForm(CNetFormTimed& form, const SNetServerConnection& client) const
{
    constexpr u32 kLongest = 5000;
    const u32 now = SubtractNetTimeOffset(m_Core.ScaledTimer.ValueNow());
    // A client that never sent a timed message has a ReceiveClock of 0, which the first test
    // always refuses. An age of 4999 ms passes, 5000 does not. The last test catches a game time
    // that ran backwards, for example after NetTimeOffset was raised.
    if (client.ReceiveClock <= m_GameTimeLastJumpedAt || GetNow() - client.ReceiveClock >= kLongest ||
        now < client.ReceiveNetTime)
        return false;
    form.OriginTime = client.OriginTime;
    form.OriginValue = client.OriginValue;
    // The difference of both times is how long the server held the client's message: received at
    // 1200 and sent at 1230 gives 30 ms.
    form.PeerReceiveTime = client.ReceiveNetTime;
    form.PeerSendTime = now;
    form.ClockRate = m_Core.GetSimulationRelativeSpeed();
    return true;
}

bool CNetServer::SendForm(SNetServerConnection& client, CNetNod& form, FNetSent onBytesSent)
{
    CNetConnection& connection = *client.Connection;
    if (!connection.IsUsable()) return false;
    // A timed message that cannot be stamped is not sent at all, and the caller gets false.
    if (auto* const timed = NodAs<CNetFormTimed>(&form); timed && !StampTimedForm(*timed, client)) return false;
    try {
        return connection.Send(form, std::move(onBytesSent));
    } catch (const CNetSystemError& error) {
        OnNetworkError(connection, error);
        return false;
    }
}

// All clients get the same bytes, so no times are stamped for a single client here. One client's
// failure does not stop the others.
void CNetServer::SendForm(std::span<const SNetServerConnectionRef> clients, CNetNod& form)
{
    const std::unique_ptr<SNetEncodedForm> encoded = CNetForm::Encode(form, Config);
    if (!encoded) return;
    // The span may view m_Clients itself, which a disconnect can change.
    for (const SNetServerConnectionRef& client : std::vector(clients.begin(), clients.end())) {
        try {
            client->Connection->Send(form, *encoded);
        } catch (const CNetSystemError& error) {
            OnNetworkError(*client->Connection, error);
        }
    }
}

void CNetServer::OnNetworkError(CNetConnection& connection, const CNetSystemError& error)
{
    const CFastString name = "Connection from " + SockAddrToString(connection.GetPeerAddress());
    const SNetServerConnectionRef client = FindClient(connection);
    // The connection may already have left m_Clients, and then there is nobody to disconnect.
    if (!client) return;
    DisconnectClient(*client, error.Kind == CNetSystemError::CallFailed
                                  ? name + Format(" disconnected from client (%u)", error.Code)
                              : error.Kind == CNetSystemError::ClosedByPeer ? name + " closed by client"
                                                                            : name + " : Unknown error");
}

// Outside Tick it ends the connection at once. The reason goes to OnDisconnected, not to the
// client.
void CNetServer::DisconnectClient(SNetServerConnection& client, const CFastString& unsentReason)
{
    CNetConnection& connection = *client.Connection;
    // Also clears the mark when a deferred disconnect is finally carried out.
    connection.DisconnectPending = m_DefersDisconnects;
    if (m_DefersDisconnects) {
        connection.DisconnectReason = unsentReason;
        return;
    }
    // Must be read before Disconnect() changes it. OnDisconnected runs only for established
    // clients, the counterpart of OnConnected, and not twice for one that is already ending.
    const CNetConnection::EStateClass before = connection.GetStateClass();
    if (before == CNetConnection::Ending) return;
    connection.Disconnect();
    if (before == CNetConnection::Established) OnDisconnected(client, unsentReason);
}

void CNetServer::DisconnectAll()
{
    const std::vector clients(m_Clients);
    for (const SNetServerConnectionRef& client : clients)
        DisconnectClient(*client, "Disconnection of all clients from server");
    if (m_DefersDisconnects) return; // the connections are only marked here: SendAndMaintain() ends them
    for (const SNetServerConnectionRef& client : clients) client->Connection->CloseSockets();
    // Queued messages still refer to the clients, so they must go as well.
    m_Queue.clear();
    m_Clients.clear();
    m_ByUdpAddress.clear();
    NbrConnectionsDone = NbrConnectionsPending = NbrConnectionsDisconnecting = 0;
}

void CNetServer::EndMarkedConnection(CNetConnection& connection)
{
    // The reason is passed as a copy, because DisconnectClient works on the connection that owns
    // the original.
    if (const SNetServerConnectionRef client = FindClient(connection))
        DisconnectClient(*client, CFastString(connection.DisconnectReason));
}

void CNetServer::ForgetConnection(u32 place)
{
    // Goes before the erase below, which would put another client at `place`.
    std::erase_if(m_ByUdpAddress, [&](const auto& entry) { return entry.second == m_Clients[place]; });
    m_Clients.erase(m_Clients.begin() + place);
}

// From now on StampTimedForm refuses each client until it sends a new timed message.
void CNetServer::MarkGameTimeChange() { m_GameTimeLastJumpedAt = GetNow(); }

// Must keep the order of m_Clients, because Poll walks both in step.
std::vector<CMwNodRef<CNetConnection>> CNetServer::GetConnections() const
{
    std::vector<CMwNodRef<CNetConnection>> connections;
    for (const SNetServerConnectionRef& client : m_Clients) connections.push_back(client->Connection);
    return connections;
}

SNetServerConnectionRef CNetServer::FindClient(const CNetConnection& connection) const
{
    const auto found =
        std::ranges::find(m_Clients, &connection, [](const auto& client) { return client->Connection.Get(); });
    return found == m_Clients.end() ? nullptr : *found;
}
