#pragma once

#include "net/form/codec.h"
#include "net/form/connection_admin.h"
#include "net/session/endpoint.h"
#include "net/session/frame_reader.h"

// One end of the connection between a server and a client. Messages that must arrive are sent by TCP. The others are
// sent as datagrams through the owner's socket if datagrams get through, and otherwise by TCP, too.
class CNetConnection : public CMwNod {
    MW_CLASS(CNetConnection, CMwNod)

    enum EState : u32 {
        Created = 0,
        Closed = 1,
        Connecting = 2, // the connection by TCP is being made
        Greeting = 4,   // connected by TCP; the client has yet to send its request
        Challenged = 8,
        Requested = 16, // at the client: the request is sent; at the server: it is accepted
        TestingUdp = 32,
        Connected = 64,
        Disconnecting = 128, // nothing more is sent; what the peer sent before is still read
    };

    CNetConnection(CNetEndpoint& owner, CNetServerInfo& server);
    CNetConnection(CNetEndpoint& owner, CNetClientInfo& client, CNetTcpConnectedSocket socket);
    ~CNetConnection() override;

    // Returns false if the message is invalid or too long, or if the connection is ending or closed. Returns true even
    // if the system drops a datagram, because datagrams may get lost anyway. Throws a CNetSystemError if the socket for
    // datagrams fails, or if too much waits to be sent by TCP.
    bool Send(CNetNod& form, FNetSent onBytesSent = {});
    bool Send(const CNetNod& form, const SNetEncodedForm& encoded, FNetSent onBytesSent = {});
    bool TcpSend(u32* budget); // returns true if more messages wait
    // When so many bytes of messages wait to be handled, no more are read. By TCP the rest then waits at the sender.
    static constexpr u32 kMaxUnhandledBytes = 0x400000;
    u32 UnhandledBytes = 0;
    // Adds the memory that the latest message takes to UnhandledBytes, and returns this size.
    u32 AddLatestToUnhandledBytes();
    // Each time the connections are read, about this many bytes at most are received from one peer, and unpacked for
    // it. So the other peers have their turn, however much one of them sends.
    static constexpr u32 kReceiveBudget = 0x100000;
    // Some messages contain compressed data, which is only unpacked when they are handled. This is how many bytes were
    // unpacked for this peer in the latest call of HandleShareOfQueue.
    u32 UnpackedByForms = 0;
    // To be called with the size of data that was unpacked from the message that is being handled. Adds `bytes`, but at
    // most kReceiveBudget, to UnpackedByForms of the connection that the message came from. Does nothing if no message
    // is being handled.
    static void CountUnpacked(u32 bytes);
    class CHandling {
    public:
        explicit CHandling(CNetConnection& connection) : m_Outer(std::exchange(s_Handled, &connection)) {}
        CHandling(const CHandling&) = delete;
        ~CHandling() { s_Handled = m_Outer; }

    private:
        CNetConnection* const m_Outer;
    };
    CMwNodRef<CNetNod> TcpReceive(u32* budget);
    CMwNodRef<CNetNod> ReadDatagram(FNetPacket& datagram);
    bool HasUnreadBytes() const { return m_Frames.GetSize() != 0; }

    void Disconnect();
    void CloseSockets();

    enum EStateClass { SettingUp, Established, Ending };
    EStateClass GetStateClass() const;
    bool IsUsable() const { return !DisconnectPending && GetStateClass() != Ending; }
    SSockAddr GetPeerAddress() const { return ServerInfo ? ServerInfo->RemoteUdp : ClientInfo->Remote; }
    float GetLossRatio() const;
    SNetWaiting GetWaiting() const { return m_Queue.GetWaiting(); }

    bool ClientToServer;
    // describes the other end if that is a server; null if it is a client, which has a ClientInfo instead
    const CMwNodRef<CNetServerInfo> ServerInfo;
    const CMwNodRef<CNetClientInfo> ClientInfo;
    u32 State = Created;
    bool UdpOk = false;
    bool WasUDPPacketDropped = false, IsTCPSaturated = false;
    u32 LatestNetworkActivity = 0, LatestUDPActivity = 0;
    u32 UnansweredTimeRequests = 0; // how many a client has sent since the latest answer
    u32 DisconnectDeadline = 0;     // 0: no time limit runs
    bool DisconnectPending = false; // MaintainConnections will end the connection
    CFastString DisconnectReason;
    std::shared_ptr<CNetRequestData> RequestData;
    u32 ConnectionId = 0; // given by the server; datagrams name it in the UDP test
    u32 NextUdpTest = 0;
    bool WantsUdpTest = false;
    CNetTcpConnectedSocket Tcp;
    SNetTraffic Traffic;
    SNetMessageState Numbering;

private:
    static inline CNetConnection* s_Handled = nullptr;

    template <u32 Mask> bool HasState() const { return State & Mask; }
    template <u32 Mask> bool HasStateAndUdp() const { return State & Mask && UdpOk; }
    CNetNod* GetInfo() const { return ServerInfo ? static_cast<CNetNod*>(ServerInfo.Get()) : ClientInfo.Get(); }
    u32 GetTCPPort() const { return Tcp.GetLocalPort(); }
    // returns 0 for a closed connection, because its owner may no longer exist
    u32 GetUDPPort() const { return State == Closed ? 0 : m_Owner.Udp.GetLocalPort(); }
    u32 GetQueueLength() const { return m_Queue.GetCount(); }
    bool SendUdp(const std::vector<FNetPacket>& packets, const FNetSent& onBytesSent);
    u32 GetMaxUnhandledBytes() const;
    bool MayUnpackMore();
    void CountSent(u32 bytes, ENetChannel channel, const FNetSent& onBytesSent);
    void CountFormSent(ENetChannel channel);
    void CountReceived(u32 bytes, ENetChannel channel);
    void CountFormReceived(CNetNod& form, u32 bytes, ENetChannel channel);

    CNetEndpoint& m_Owner;
    CNetSendQueue m_Queue;
    CNetFrameReader m_Frames;
    u32 m_UnreadableCount = 0, m_UnreadableSince = 0;
    // These limit how many bytes datagrams unpack in one call of ReceiveUdp: the number of the latest call in which a
    // datagram came, and how many bytes had been unpacked before this call.
    u32 m_LatestUdpPass = 0, m_UnpackedBefore = 0;
};
