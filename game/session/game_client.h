#pragma once

#include "core/nod_link.h"
#include "net/session/client.h"

class CGameNetwork;

// Joins the game of a server, and asks other servers for their records. Passes on to the session what servers send.
class CGameNetClient : public CNetClient {
public:
    explicit CGameNetClient(CGameNetwork& session);
    ~CGameNetClient() override;

    bool IsServerConnectionEstablished() const;

protected:
    CNetConnection* FindConnectionByAddress(const SSockAddr& address) const override;
    void OnForm(CNetNod& form, CNetConnection& connection) override;
    void OnConnectionAccepted(CNetConnection& connection, const CNetAnswerData& answer) override;
    void OnChallenge(CNetConnection& connection, const CNetConnectChallengeData* challenge) override;
    void OnConnected(CNetConnection& connection) override;
    void OnConnectionFailed(CNetConnection& connection, const CFastString& message) override;
    void OnDisconnected(CNetConnection& connection, const CFastString& message) override;
    void OnSessionFound(CNetServerInfo& server, u32 ping) override;
    void OnFormReceived(CNetNod& form, u32 bytes, ENetChannel channel) override;

private:
    CGameNetwork& m_Session;
    // The connection on which a challenge of the server has been signed. Further challenges on it are ignored.
    CMwNodLink<CNetConnection> m_ChallengeAnsweredOn;
    CMwNodRef<CMwCmdFastCall> m_Receive, m_Send;
};
