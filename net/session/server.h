#pragma once

#include "net/form/sessions.h"
#include "net/session/connection.h"

#include <map>

class CNetFormTimed;
class CNetFormPing;

// One client of a server.
struct SNetServerConnection {
    // Games derive from this structure to keep data of their own for each client.
    struct SData {
        virtual ~SData() = default;
    };

    CMwNodRef<CNetConnection> Connection;
    SSockAddr TcpAddress; // the client's address for TCP
    std::unique_ptr<SData> Data;
    u32 OriginTime = 0, OriginValue = 0; // the client's game time and real time, from its latest message that has them
    // The server's own times when OriginTime came: the game time, less NetTimeOffset, and the real time.
    u32 ReceiveNetTime = 0, ReceiveClock = 0;
};
using SNetServerConnectionRef = std::shared_ptr<SNetServerConnection>;

// Accepts the players of a game, and answers clients that look for servers. The game's own class derives from this one,
// and passes on what it does not handle itself.
class CNetServer : public CNetEndpoint {
    MW_CLASS(CNetServer, CNetEndpoint)

    CNetServer(CFastString gameId, CFastString gameVersion);
    ~CNetServer() override;

    // Returns false if the ports could not be opened. With `hasFixedPorts` there is no search for free ones.
    bool Start(bool hasFixedPorts, const SNetSessionConfig& config);
    void SetAcceptConnections(bool accept);

    void ReceiveAndDispatch(); // called by the game early in each frame
    void SendAndMaintain();    // called by the game in each frame, after ReceiveAndDispatch

    bool SendForm(SNetServerConnection& client, CNetNod& form, FNetSent onBytesSent = {});
    // Encodes the message only once for all clients.
    void SendForm(std::span<const SNetServerConnectionRef> clients, CNetNod& form);
    void DisconnectClient(SNetServerConnection& client, const CFastString& unsentReason = {});
    void DisconnectAll();
    const std::vector<SNetServerConnectionRef>& GetClients() const { return m_Clients; }
    u32 GetP2PPort() const { return P2PPort; }
    static bool IsServedByThisProcess(const CNetSocket& client);

    // Runs a remote call of a client. Returns false if it could not be processed. The answer may be as long as
    // CNetFormRpcCall allows.
    std::function<bool(SNetServerConnection& client, const CFastString& request, CFastString* response)> OnRemoteCall;

    // Runs a remote call in this program itself, with the rights of "SuperAdmin". RpcDeliverAnswer gets the answer and
    // `handle`.
    static bool RunRemoteCallAsSuperAdmin(u32 handle, const CFastString& unusedTarget, const CFastString& request);

    const CMwNodRef<CNetServerInfo> Info;
    u32 NetTimeOffset = 0; // in ms: clients are told a game time that is so much earlier than the server's

protected:
    virtual void OnConnectionRequest(CNetRequestData& request, SNetServerConnection& client);
    virtual void OnChallengeResponse(CNetRequestData&, CNetConnectResponseData&, SNetServerConnection&) {}
    virtual void OnConnected(SNetServerConnection&) {}
    virtual void OnDisconnected(SNetServerConnection&, const CFastString& /*reason*/) {}
    virtual bool CheckRequest(CNetConnection&, const CNetRequestData&, CFastString* /*answer*/) { return true; }
    virtual bool CheckIdentityRequest(CNetConnection&, CFastString* /*answer*/) { return true; }
    virtual void HandleForm(CNetNod& form, SNetServerConnection& client);
    // Called instead of HandleForm if form.IsHandledAtOnce().
    virtual void HandleFormAtOnce(CNetNod& form, SNetServerConnection& client);
    virtual std::unique_ptr<SNetServerConnection::SData> CreateConnectionData(CNetConnection&) { return nullptr; }

    // Copies the client's game, version, computer name and local address from the request to the connection.
    static void KeepClientInfo(CNetConnection& connection, const CNetRequestData& request);
    static u32 NewConnectionId(); // hard to guess
    void SendAnswer(std::shared_ptr<CNetAnswerData> answer, SNetServerConnection& client);
    void SendChallenge(std::shared_ptr<CNetConnectChallengeData> challenge, SNetServerConnection& client);

private:
    bool OpenSockets(bool hasFixedPorts);
    bool OpenTcpListener(u16* port, bool isFixed);
    void CloseUdpAndListeners();
    void Tick();
    void Accept();
    bool HasRoomFor(const SSockAddr& peer) const;
    void AddClient(CNetTcpConnectedSocket socket, const SSockAddr& peer);
    void Poll();
    void ReceiveDatagram(FNetPacket& datagram, const SSockAddr& sender);
    void QueueReceivedForm(const SNetServerConnectionRef& client, CNetNod& form, ENetChannel channel);
    void HandleUnknownDatagram(FNetPacket& datagram, const SSockAddr& sender);
    void HandleAdmin(CNetFormConnectionAdmin& form, SNetServerConnection& client);
    void HandleRemoteCall(const CNetFormRpcCall& call, SNetServerConnection& client);
    void AnswerPing(const CNetFormPing& ping, SNetServerConnection& client);
    void AnswerUdpTest(SNetServerConnection& client);
    bool MayJoinWithoutRequest(CNetConnection& connection);
    void Establish(SNetServerConnection& client);
    void RejectClient(SNetServerConnection& client);
    bool StampTimedForm(CNetFormTimed& form, const SNetServerConnection& client) const;
    u32 SubtractNetTimeOffset(u32 gameTime) const
    {
        return gameTime - (s32(NetTimeOffset) <= 0 || NetTimeOffset <= gameTime ? NetTimeOffset : 0);
    }
    void SetAddress(const SNetServerConnectionRef& client, const SSockAddr& address);
    void MarkGameTimeChange();
    std::vector<CMwNodRef<CNetConnection>> GetConnections() const override;
    void OnNetworkError(CNetConnection& connection, const CNetSystemError& error) override;
    void EndMarkedConnection(CNetConnection& connection) override;
    void ForgetConnection(u32 place) override;
    SNetServerConnectionRef FindClient(const CNetConnection& connection) const;
    u32 GetConnectionCount() const { return u32(m_Clients.size()); }

    static inline std::vector<const CNetServer*> s_Servers;
    u32 P2PPort = 0;
    bool AcceptConnections = false;
    std::vector<SNetServerConnectionRef> m_Clients;
    std::map<SSockAddr, SNetServerConnectionRef> m_ByUdpAddress; // clients by the address of their datagrams
    // The first socket listens at Info->LocalTcp.Port for players, the second one at P2PPort for file transfers between
    // players.
    std::vector<CNetTcpUnconnectedServerSocket> m_Listeners;
    struct SQueued {
        CMwNodRef<CNetNod> Form;
        SNetServerConnectionRef Client;
        u32 Size;
        CNetConnection& GetConnection() const { return *Client->Connection; }
    };
    std::deque<SQueued> m_Queue;    // messages that ReceiveAndDispatch will handle
    u32 m_GameTimeLastJumpedAt = 0; // in real time
};
