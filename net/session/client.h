#pragma once

#include "net/form/sessions.h"
#include "net/session/clock_sync.h"
#include "net/session/connection.h"

// Joins a game. The main connection leads to the server that the player plays on. This server sets the game clock and
// answers remote calls.
class CNetClient : public CNetEndpoint {
    MW_CLASS(CNetClient, CNetEndpoint)

    CNetClient(CFastString gameId, CFastString gameVersion);
    ~CNetClient() override;

    bool Start(const SNetSessionConfig& config);
    struct SConnectionUse {
        bool TestUdp; // whether to test if datagrams get through; UDP is only used after a successful test
        bool IsMain;
    };
    // If `request` is null, the client does not ask to join, but only tells the server that it is connected.
    CNetConnection& Connect(CNetServerInfo& server, std::shared_ptr<CNetRequestData> request, SConnectionUse use = {});
    // Ends `connection`, or the main one if that is null. While m_DefersDisconnects is set, the connection is
    // only marked, and ends later, unless `force` is set.
    virtual void Disconnect(CNetConnection* connection = nullptr, bool reportFailure = true,
                            const CFastString& message = {}, bool force = false);
    bool Send(CNetNod& form, CNetConnection* connection = nullptr);
    bool FlushConnection(CNetConnection& connection, u32 budget); // returns true while more waits to be sent
    bool CallRpc(u32 callId, CFastString request);
    void QuerySessions(const SSockAddr& address);

    void ReceiveAndDispatch(); // called by the game in each frame
    void SendAndMaintain();    // called by the game in each frame, after ReceiveAndDispatch

    void GetBusyFlags(bool* saturated, bool* dropped) const { GetSaturation(saturated, dropped); }
    CNetConnection* GetMainConnection() const { return m_Main.Get(); }
    u32 GetConnectionCount() const { return u32(Connections.size()); }
    void SetTimeCorrectionWeight(float weight) { TimeSync.SetUnusedCorrectionWeight(weight); }

    // Called with the server's answer to a remote call, or with the reason why there is none.
    std::function<void(u32 callId, bool isAnswered, const CFastString& text)> OnRemoteAnswer;

    CNetClientInfo Info;
    CNetClockSync TimeSync;

protected:
    virtual CNetConnection* FindConnectionByAddress(const SSockAddr& address) const;
    virtual void OnForm(CNetNod& form, CNetConnection& connection);
    virtual void OnUnconnectedForm(CNetNod& form, const SSockAddr& sender);
    virtual void OnTcpConnected(CNetConnection& connection);
    virtual void OnConnectionAccepted(CNetConnection& connection, const CNetAnswerData& answer);
    virtual void OnConnectionRefused(CNetConnection& connection, const CNetAnswerData* answer);
    virtual void OnChallenge(CNetConnection&, const CNetConnectChallengeData*) {}
    virtual void OnUdpTestSucceeded(CNetConnection& connection) { EndUdpTest(connection, true); }
    virtual void OnUdpTestFailed(CNetConnection& connection) { EndUdpTest(connection, false); }
    virtual void OnConnected(CNetConnection& connection);
    virtual void OnConnectionFailed(CNetConnection&, const CFastString& /*message*/) {}
    virtual void OnDisconnected(CNetConnection&, const CFastString& /*message*/) {}
    virtual void OnSessionFound(CNetServerInfo&, u32 /*ping*/) {}

private:
    void StartConnection(CNetConnection& connection);
    bool OpenTcp(CNetConnection& connection);
    void Tick();
    void Receive();
    void ReceiveDatagram(FNetPacket& datagram, const SSockAddr& sender);
    void QueueReceivedForm(CNetNod& form, CNetConnection& connection, ENetChannel channel);
    void GoOnConnecting(CNetConnection& connection);
    bool IsTestingUdp(const CNetConnection& connection) const;
    void EndUdpTest(CNetConnection& connection, bool isUdpWorking);
    void Establish(CNetConnection& connection);
    void HandleAdmin(const CNetFormConnectionAdmin& form, CNetConnection& connection);
    void HandleRemoteAnswer(const CNetFormRpcCall& call);
    void ApplyClockJump() { TimeSync.ApplyJump(); }
    void ResetTimeSync() { TimeSync.Reset(); }
    std::vector<CMwNodRef<CNetConnection>> GetConnections() const override { return Connections; }
    void OnNetworkError(CNetConnection& connection, const CNetSystemError& error) override;
    void EndMarkedConnection(CNetConnection& connection) override;
    void ForgetConnection(u32 place) override { Connections.erase(Connections.begin() + place); }

    CFastBuffer<CMwNodRef<CNetConnection>> Connections;
    CMwNodRef<CNetConnection> m_Main;
    struct SQueued {
        CMwNodRef<CNetNod> Form;
        CMwNodRef<CNetConnection> Connection;
        u32 Size;
        CNetConnection& GetConnection() const { return *Connection; }
    };
    std::deque<SQueued> m_Queue; // messages that ReceiveAndDispatch will handle
    std::deque<std::pair<CMwNodRef<CNetNod>, SSockAddr>> m_UnconnectedForms;
    std::vector<u32> m_PendingCalls;
    CMwNodRef<CMwCmdFastCall> m_JumpCommand;
    u16 m_FirstTcpPortToTry = 0; // where the search for a free port begins
};
