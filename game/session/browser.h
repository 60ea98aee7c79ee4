#pragma once

#include "core/commands/routine.h"
#include "core/nod_link.h"
#include "game/session/handshake.h"

class CGameNetServerInfo;
class CGameNetwork;
class CNetConnection;
class CNetServerInfo;

// Finds servers, asks each for its record, and joins the one that the player chooses. The session's OnlinePlayers holds
// the servers and players that were found. OnlineServers holds the servers that the player can choose.
class CGameServerBrowser {
public:
    explicit CGameServerBrowser(CGameNetwork& session) : m_Session(session) {}

    // Searches the whole local network or one address, port after port.
    CMwRoutine FindServers(SSockAddr destination = { 0xFFFFFFFF });
    // Returns the server's index in OnlineServers. With port 0, a known server at any port will do.
    u32 AddServerAddress(const SSockAddr& address);
    // Adds the server or player whose `answer` has come. Does nothing if the answer comes too long after the start of
    // the search, if its address is known, or if too many servers are being asked already.
    void AddLanServer(CNetServerInfo& answer);

    // Asks the server that the player wants to join for its record. With `staysInTouch` the connection stays open until
    // ForgetServerToJoin, so that PingServer can measure the round trip.
    void QueryServer(CGameNetServerInfo& serverToJoin, bool staysInTouch = false);
    bool IsConnectedToServerToJoin() const; // the server's answer may still be missing
    // sends a ping, whose round trip comes into RoundTrips; false if there is no connection
    bool PingServer(bool viaTcp);
    std::vector<u32> RoundTrips; // the round trips that PingServer has measured, in ms
    void ForgetServerToJoin();
    void CancelServerQueries();
    // Asks the server to let the player in. The session gets the answer by OnAnswer or OnConnectFailed. Returns false
    // if the server plays another title.
    bool JoinServer(CGameNetServerInfo& server, EGameRole role, const CFastString& password);

    // Events of connections. Functions with a result return false if the connection is none of the browser's queries.
    bool IsQuery(const CNetConnection& connection) const;
    void OnQueryEstablished(CNetConnection& connection);
    bool HandleQueryAnswer(CNetConnection& connection, u32 sent, std::vector<u8> record);
    void OnPingAnswered(const CNetConnection& connection, u32 sent);
    bool HandleQueryFailure(CNetConnection& connection, const CFastString& reason);

private:
    struct SQuery {
        CMwNodRef<CGameNetServerInfo> Server;
        CMwNodRef<CNetConnection> Connection;
    };

    void Query(CGameNetServerInfo& server);
    CNetConnection* FindQuery(const CGameNetServerInfo* server) const;
    void CancelQuery(const CGameNetServerInfo& server);
    void SetUnanswered(CGameNetServerInfo& server, const CFastString& reason);
    void UpdateListing(CGameNetServerInfo& server, bool isNew);
    void Forget(CGameNetServerInfo& server);

    CGameNetwork& m_Session;
    std::vector<SQuery> m_Queries;
    CMwNodLink<CGameNetServerInfo> m_ServerToJoin;
    bool m_StaysInTouch = false; // the connection to m_ServerToJoin stays open
    u32 m_SearchStart = 0;
    u32 m_JoinCount = 0;
};
