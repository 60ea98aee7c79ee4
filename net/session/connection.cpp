/*
 * Moves messages between the program and one peer, over a TCP stream of length-prefixed frames or
 * over the owner's datagram socket. Send encodes a message and either sends it at once as
 * datagrams or queues a frame, which TcpSend later writes as far as the socket and the budget
 * allow. TcpReceive and ReadDatagram go the other way and take no more messages while
 * UnhandledBytes is at its limit. State decides what the TCP paths may do, and a damaged stream or
 * an overfull queue throws CNetSystemError. Disconnect first ends sending; a second call closes
 * the socket.
 */
#include "net/session/connection.h"

#include "core/log.h"

#include <algorithm>
#include <cstring>

// State values are tested as bits, so one mask covers several states. The masks for receiving also
// contain 0x80, which those for sending lack.
MW_CLASS_TABLE(CNetConnection) = {
    .ClassId = 0x1200F000,
    .Members = {
        FIELD(ClientToServer, .Access = kRead),
        VALUE(CNetNod*, Info, .Access = kRead, GET(GetInfo)),
        VALUE(u32, TCPPort, .Access = kRead, GET(GetTCPPort)),
        VALUE(u32, UDPPort, .Access = kRead, GET(GetUDPPort)),
        FIELD(State, .Access = kRead),
        VALUE(bool, Broken, .Access = kRead, GET(HasState<Closed>)),
        VALUE(bool, ConnectionTCP, .Access = kRead, GET(HasState<Connecting>)),
        VALUE(bool, ConnectionWaiting, .Access = kRead, GET(HasState<Challenged>)),
        VALUE(bool, ConnectionRequest, .Access = kRead, GET(HasState<Requested>)),
        VALUE(bool, TestingUDP, .Access = kRead, GET(HasState<TestingUdp>)),
        VALUE(bool, Synchronisation, .Access = kRead, GET(HasState<0>)), // always false: there is no such state now
        VALUE(bool, Connected, .Access = kRead, GET(HasState<Connected>)),
        VALUE(bool, CanReceiveTCP, .Access = kRead, GET(HasState<0xFC>)),
        VALUE(bool, CanSendTCP, .Access = kRead, GET(HasState<0x7C>)),
        VALUE(bool, CanReceiveUDP, .Access = kRead, GET(HasStateAndUdp<0xFE>)),
        VALUE(bool, CanSendUDP, .Access = kRead, GET(HasStateAndUdp<0x7E>)),
        VALUE(u32, TCPEmissionQueue, .Access = kRead, GET(GetQueueLength)),
        FIELD(WasUDPPacketDropped, .Access = kRead),
        FIELD(IsTCPSaturated, .Access = kRead),
        FIELD(LatestNetworkActivity, .Access = kRead),
        FIELD(LatestUDPActivity, .Access = kRead),
        NET_TRAFFIC_ROWS,
        FIELD_AS(ReceptionPacketLoss, Numbering.Received.Lost, .Access = kRead),
        FIELD_AS(ReceptionPacketTotalWithoutLoss, Numbering.Received.Total, .Access = kRead),
        FIELD_AS(ReceptionCounter, Numbering.Received.Expected, .Access = kRead),
        FIELD_AS(SendingCounter, Numbering.SendingCounter, .Access = kRead),
        ACTION(Disconnect),
    },
};

CNetConnection::CNetConnection(CNetEndpoint& owner, CNetServerInfo& server)
    : ClientToServer(true), ServerInfo(&server), Numbering(owner.Config.SequenceWindow), m_Owner(owner),
      m_Frames(owner.Config.MaxPacketSize)
{
}

// The server's side gets a socket that is already connected, so it begins at Greeting and skips
// Connecting. ClientInfo is set here and not in the other constructor, and GetMaxUnhandledBytes
// relies on that to recognize this side.
CNetConnection::CNetConnection(CNetEndpoint& owner, CNetClientInfo& client, CNetTcpConnectedSocket socket)
    : ClientToServer(false), ClientInfo(&client), State(Greeting), Tcp(std::move(socket)),
      Numbering(owner.Config.SequenceWindow), m_Owner(owner), m_Frames(owner.Config.MaxPacketSize)
{
}

CNetConnection::~CNetConnection() = default;

CNetConnection::EStateClass CNetConnection::GetStateClass() const
{
    if (State == Connected) return Established;
    // Whatever is neither Connected nor ending counts as SettingUp, so the stricter limits for
    // incoming data also hold during the UDP test.
    return State == Closed || State == Disconnecting ? Ending : SettingUp;
}

float CNetConnection::GetLossRatio() const
{
    const CNetReceivedNumbers& received = Numbering.Received;
    // Before anything has been counted, the ratio is 0 instead of a division by zero. With 5 lost
    // of 200, it is 0.025.
    return received.Total ? float(received.Lost) / float(received.Total) : 0;
}

bool CNetConnection::Send(CNetNod& form, FNetSent onBytesSent)
{
    if (!IsUsable()) return false;
    const std::unique_ptr<SNetEncodedForm> encoded = CNetForm::Encode(form, m_Owner.Config);
    return encoded && Send(form, *encoded, std::move(onBytesSent));
}

bool CNetConnection::Send(const CNetNod& form, const SNetEncodedForm& encoded, FNetSent onBytesSent)
{
    if (!IsUsable()) return false;
    // The UDP test must be sent as a datagram, although it is not known yet whether datagrams get through.
    const bool isUdpOpen = m_Owner.Udp.IsOpen() && (UdpOk || form.IsKindOf(ClassIdOf<CNetFormConnectionAdmin>));
    // An unreliable message falls through to the TCP queue while datagrams cannot be used.
    if (!form.IsReliable() && isUdpOpen) return SendUdp(CNetForm::BuildPackets(encoded, &Numbering, true), onBytesSent);
    FNetPacket frame = std::move(CNetForm::BuildPackets(encoded, &Numbering, false, sizeof(u32)).front());
    // The length leaves out its own four bytes: a frame of 104 bytes begins with 100.
    const u32 length = u32(frame.size() - sizeof length);
    std::memcpy(frame.data(), &length, sizeof length);
    m_Queue.Push(form.GetSendPriority(), std::move(frame), std::move(onBytesSent), m_Owner.GetNow());
    if (m_Queue.GetMemorySize() > g_NetSettings.MaxUnsentBytes)
        throw CNetSystemError{ CNetSystemError::CallFailed, "CNetConnection::Send", kSocketNoRoom };
    return true;
}

// True means that the datagrams were handed to the socket, not that they were accepted. One that
// the socket refuses is still counted and is not sent again.
bool CNetConnection::SendUdp(const std::vector<FNetPacket>& packets, const FNetSent& onBytesSent)
{
    if (packets.empty() || packets.front().size() > kMaxDatagramSize) {
        Log("[Net] Message refused: too long for datagrams");
        return false;
    }
    for (const FNetPacket& packet : packets) {
        WasUDPPacketDropped = !m_Owner.Udp.SendTo(GetPeerAddress(), packet);
        CountSent(u32(packet.size()), ENetChannel::Udp, onBytesSent);
        CountFormSent(ENetChannel::Udp);
    }
    return true;
}

bool CNetConnection::TcpSend(u32* budget)
{
    constexpr u32 kMax = 16384;
    WasUDPPacketDropped = false;
    // A socket becomes writable when its TCP connection is made, so this ends the wait in
    // Connecting.
    if (State == Connecting && Tcp.Writable()) {
        State = Greeting;
        LatestNetworkActivity = m_Owner.GetNow();
    }
    const bool isLimited = g_NetSettings.SendRateLimitEnabled;
    const u32 limit = isLimited ? std::min(*budget, kMax) : kMax;
    // Without the rate limit, this can grow beyond the budget, so the subtraction below stops at 0
    // and the unsigned value cannot wrap.
    u32 total = 0;
    // Tested anew before each piece, because a callback run by CountSent can change the state or
    // mark the connection.
    const auto maySend = [&] { return State & 0x7C && !DisconnectPending; };
    while (maySend() && m_Queue.GetFirst() && (!isLimited || total < limit)) {
        CNetSendQueue::SEntry& entry = *m_Queue.GetFirst();
        // A message may need several writes. With a limit of 16384, one of 20000 bytes goes out as
        // 16384 and then 3616 if the socket takes all that is offered; Sent remembers the place,
        // also between calls.
        const auto rest = std::span(entry.Bytes).subspan(entry.Sent);
        const u32 sent = Tcp.Send(rest.first(std::min<size_t>(rest.size(), limit)));
        if (sent == 0) break;
        total += sent;
        entry.Sent += sent;
        const bool isWhole = entry.Sent == entry.Bytes.size();
        // Copied because PopFirst destroys the entry. Popping has to come before the callback,
        // which may clear the queue through Disconnect and leave `entry` dangling.
        const FNetSent onBytesSent = entry.OnBytesSent;
        if (isWhole) m_Queue.PopFirst();
        CountSent(sent, ENetChannel::Tcp, onBytesSent); // the callback may end the connection
        if (isWhole) CountFormSent(ENetChannel::Tcp);
    }
    *budget -= std::min(*budget, total);
    return IsTCPSaturated = m_Queue.GetFirst() && IsUsable();
}

// Returns how many received bytes may wait. A client that is not admitted yet only has to say who it is, so it gets
// little room.
u32 CNetConnection::GetMaxUnhandledBytes() const
{
    constexpr u32 kOfStrangers = 0x10000;
    return ClientInfo && GetStateClass() == SettingUp ? kOfStrangers : kMaxUnhandledBytes;
}

// Returns one message per call, or null when the state, a limit, the budget or a lack of data
// stops it. Frames already buffered are used up before the socket is read again.
CMwNodRef<CNetNod> CNetConnection::TcpReceive(u32* budget)
{
    // After the handshake, so many messages may be unreadable within a minute, because a newer program may send some
    // that are unknown here.
    constexpr u32 kMaxUnreadable = 16;
    // At the limit, bytes stay in the socket, and TCP's flow control then slows the peer down.
    while (State & 0xFC && UnhandledBytes < GetMaxUnhandledBytes() && *budget != 0) {
        FNetPacket frame;
        const CNetFrameReader::EResult result = m_Frames.Next(&frame);
        if (result == CNetFrameReader::Damaged)
            throw CNetSystemError{ CNetSystemError::CallFailed, "CNetConnection::TcpReceive(1)", 10000 };
        if (result == CNetFrameReader::Complete) {
            const u32 size = u32(sizeof(u32) + frame.size());
            // The budget is also charged for unpacked bytes, since a short message can unpack to a
            // long one. If the counter goes from 1000 to 51000, the budget loses 50000.
            const u32 before = Numbering.UnpackedBytes;
            const CMwNodRef<CNetNod> form = CNetForm::DecodePacket(frame, m_Owner.Config, &Numbering, true);
            *budget -= std::min(*budget, Numbering.UnpackedBytes - before);
            if (form) {
                CountFormReceived(*form, size, ENetChannel::Tcp);
                return form;
            }
            if (const u32 now = m_Owner.GetNow(); now - m_UnreadableSince > 60'000) {
                m_UnreadableSince = now;
                m_UnreadableCount = 0;
            }
            // During the handshake, the first unreadable message ends the connection. Later, 16
            // are tolerated and the 17th within the period throws.
            if (GetStateClass() == SettingUp || ++m_UnreadableCount > kMaxUnreadable)
                throw CNetSystemError{ CNetSystemError::CallFailed, "CNetConnection::TcpReceive(2)", 10001 };
            continue; // the unreadable message is skipped
        }
        if (m_Frames.GetSize() >= GetMaxUnhandledBytes()) break;
        u8 room[16384];
        // Reading no more than the budget keeps the subtraction below from wrapping.
        const std::span<const u8> received = Tcp.Receive(std::span(room).first(std::min<size_t>(sizeof room, *budget)));
        if (received.empty()) break;
        *budget -= u32(received.size());
        LatestNetworkActivity = m_Owner.GetNow();
        CountReceived(u32(received.size()), ENetChannel::Tcp);
        m_Frames.Add(received);
    }
    return {};
}

void CNetConnection::CountUnpacked(u32 bytes)
{
    // The cap keeps one huge count from overflowing the sum.
    if (s_Handled) s_Handled->UnpackedByForms += std::min(bytes, kReceiveBudget);
}

u32 CNetConnection::AddLatestToUnhandledBytes()
{
    // Without this, a flood of tiny messages would hardly count against the limit, though each
    // takes memory. A message of 10 bytes counts as 266.
    constexpr u32 kOverhead = 256; // bytes for the object that holds the message
    const u32 size = Numbering.LatestReceivedSize + kOverhead;
    UnhandledBytes += size;
    return size;
}

bool CNetConnection::MayUnpackMore()
{
    // A changed poll count means that a new pass has begun, so the allowance starts again from the
    // present total. The test comes before decoding, so the last datagram of a pass may exceed it.
    if (std::exchange(m_LatestUdpPass, m_Owner.GetUdpPollCount()) != m_Owner.GetUdpPollCount())
        m_UnpackedBefore = Numbering.UnpackedBytes;
    return Numbering.UnpackedBytes - m_UnpackedBefore < kReceiveBudget;
}

CMwNodRef<CNetNod> CNetConnection::ReadDatagram(FNetPacket& datagram)
{
    const u32 size = u32(datagram.size());
    // Noted before the limits are checked, so even a datagram that is then dropped shows that the
    // peer is alive.
    LatestNetworkActivity = LatestUDPActivity = m_Owner.GetNow();
    CountReceived(size, ENetChannel::Udp);
    if (UnhandledBytes >= kMaxUnhandledBytes || !MayUnpackMore()) return {};
    CMwNodRef<CNetNod> form = CNetForm::DecodePacket(datagram, m_Owner.Config, &Numbering, false);
    if (form) CountFormReceived(*form, size, ENetChannel::Udp);
    return form;
}

void CNetConnection::Disconnect()
{
    DisconnectDeadline = 0;
    // Without an established TCP connection there is nothing to end gracefully, and a connection
    // that is already ending is closed at once.
    if (State == Created || State == Connecting || GetStateClass() == Ending) return CloseSockets();
    m_Queue.Clear();
    State = Disconnecting;
    DisconnectDeadline = m_Owner.GetNow() + g_NetSettings.DisconnectGraceTime;
    // After this the peer can still send, and TcpReceive can read the rest until the sockets are
    // closed.
    if (!Tcp.ShutdownSend()) CloseSockets();
}

void CNetConnection::CloseSockets()
{
    // The datagram socket stays open because it belongs to the owner, not to this connection.
    State = Closed;
    Tcp.Close();
}

void CNetConnection::CountSent(u32 bytes, ENetChannel channel, const FNetSent& onBytesSent)
{
    // Counts writes, not messages: a TCP message sent in two pieces adds two here and one in
    // CountFormSent. The callback comes last, when the totals are already right.
    Traffic.PacketsOut.Add(channel);
    m_Owner.OnPacketSent(bytes, channel);
    if (onBytesSent) onBytesSent(bytes, channel);
}

void CNetConnection::CountFormSent(ENetChannel channel)
{
    Traffic.FormsOut.Add(channel);
    m_Owner.OnFormSent(channel);
}

void CNetConnection::CountReceived(u32 bytes, ENetChannel channel)
{
    Traffic.PacketsIn.Add(channel);
    m_Owner.OnPacketReceived(bytes, channel);
}

void CNetConnection::CountFormReceived(CNetNod& form, u32 bytes, ENetChannel channel)
{
    Traffic.FormsIn.Add(channel);
    m_Owner.OnFormReceived(form, bytes, channel);
}
