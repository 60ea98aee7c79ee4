#pragma once

#include "core/commands/routine.h"
#include "core/nod_link.h"
#include "game/session/handshake.h"

class CGameNetServerInfo;
class CGameNetwork;
class CNetConnection;
class CNetServerInfo;

// Finds servers, asks each for its record, and joins the one that the player chooses. What it knows stands in the
// session: OnlinePlayers and OnlineServers.
class CGameServerBrowser {
public:
    explicit CGameServerBrowser(CGameNetwork& session) : m_Session(session) {}

    // The whole local network, or one address, port after port.
    CMwRoutine FindServers(SSockAddr destination = { 0xFFFFFFFF });
    u32 AddServerAddress(const SSockAddr& address); // its place among OnlineServers; without a port any will do
    void AddLanServer(CNetServerInfo& answer);      // one that was found

    // It is the one to join. Kept in touch, the way there and back can be measured until it is forgotten.
    void QueryServer(CGameNetServerInfo& server, bool staysInTouch = false);
    bool HasReachedServer() const; // its machine has taken the connection, whenever it answers
    bool PingServer(bool viaTcp);  // false: it is out of reach
    std::vector<u32> RoundTrips;   // ms
    void ForgetServerToJoin();
    void CancelServerQueries();
    // Its answer comes to the session. False: it plays another title.
    bool JoinServer(CGameNetServerInfo& server, EGameRole role, const CFastString& password);

    // What the network says of a connection. False: it is none of the browser's.
    bool IsQuery(const CNetConnection& connection) const;
    void OnQueryEstablished(CNetConnection& connection);
    bool OnQueryAnswered(CNetConnection& connection, u32 time, std::vector<u8> record);
    void OnPingAnswered(const CNetConnection& connection, u32 sent);
    bool OnQueryFailed(CNetConnection& connection, const CFastString& reason);

private:
    struct SQuery {
        CMwNodRef<CGameNetServerInfo> Server;
        CMwNodRef<CNetConnection> Connection;
    };

    void Query(CGameNetServerInfo& server);
    CNetConnection* FindQuery(const CGameNetServerInfo* server) const;
    void CancelQuery(const CGameNetServerInfo& server);
    void SetUnanswered(CGameNetServerInfo& server, const CFastString& reason);
    void UpdateList(CGameNetServerInfo& server, bool isNew);
    void Forget(CGameNetServerInfo& server);

    CGameNetwork& m_Session;
    std::vector<SQuery> m_Queries;
    CMwNodLink<CGameNetServerInfo> m_ServerToJoin;
    bool m_StaysInTouch = false; // with that one
    u32 m_SearchStart = 0;
    u32 m_JoinCount = 0;
};
