#pragma once

#include "net/session/connection.h"

class CNetFileTransfer;
class CNetFileTransferForm;
class CNetFileTransferUpload;
class CNetIPSource;
class CNetSource;

// A transfer as its peer sees it. It uses a connection that the two have, which others may use too.
class CNetPeerUser {
public:
    virtual void OnConnected() = 0;
    virtual void OnFailure() = 0; // of the connection, or of an attempt
    virtual CMwNod& GetNod() = 0;

    enum EWay { NotConnected, Incoming, Outgoing };
    EWay GetWay() const { return m_Way; }

    CMwNodRef<CNetIPSource> Peer; // always there
    CMwNodRef<CNetConnection> Connection;
    u32 TimeOut = 0; // when the present wait ends; 0: none
    u32 MsgAttempt = 0;
    bool IsConnecting = false;
    bool FirstToConnect = false; // it is this side that opened the connection
    bool ForceCancel = false;    // goes with the next update

protected:
    explicit CNetPeerUser(CNetIPSource& peer);
    ~CNetPeerUser();
    bool IsWaiting(); // the time-out is still to come; one that has passed is cleared
    void Connect(bool isUpload, u32 timeout);
    void UseConnection(EWay way);
    void DropConnection();

private:
    EWay m_Way = NotConnected;
};

// Another player, as far as files are concerned: where he is, and what ways lead to him. Besides connections of their
// own the two may have the session, which passes messages on.
class CNetIPSource : public CMwNod {
    MW_CLASS(CNetIPSource, CMwNod)

    CNetIPSource(CNetFileTransfer& manager, const SSockAddr& address, u32 key);

    bool IsOwnServer() const { return IsServer && GameConnection && GameConnection->ClientToServer; }
    bool IsGuest() const { return GameConnection && !GameConnection->ClientToServer; } // of this server
    bool IsReachableDirectly() const { return !ConnectionTested || ConnectionPossible; }
    bool IsReachable() const { return IsReachableDirectly() || CanBeConnectedBy; }
    bool CanRelay() const;
    bool CanBeCalled() const; // he connects as soon as he hears through the session that he is to
    bool IsExpired();
    // All players know his key. He speaks over the connections that the two have, or the server names him.
    bool IsSenderOf(const CNetFileTransferForm& form, const CNetConnection& connection) const;
    bool SetPlayer(u8 playerId, CNetConnection* gameConnection); // true when anything changed
    void RestartConnectionTest();
    void ForgetPlayer(); // he has left

    void OnConnectFailed();
    void OnRelayFailed(); // what was sent through the session is not answered
    void CallAfterAll();  // he does not come himself
    void OnMessage(CNetConnection& connection);
    bool OnConnectionEstablished(const CNetConnection& connection); // false when it is not one of his
    bool OnConnectionClosed(const CNetConnection& connection);
    void UpdateConnections();
    void Close(); // for good
    u32 CountUsers(u32 classId) const;

    CNetFileTransfer& Manager;
    SSockAddr Address;
    u32 P2PKey;
    u32 DownloadRate = 0, UploadRate = 0;
    bool IsServer = false, IsUploadEnabled = true;
    bool IsStranger = false; // the session does not name him
    u8 PlayerUId = 255;      // none
    CMwNodRef<CNetConnection> GameConnection, ConnectionFrom, ConnectionTo;
    u32 ConnectTimeOut = 0; // no attempt before
    u32 LastConnectionTime = 0, LastContactTime = 0;
    u32 LastSourceMessage = 0, LastUploadMessage = 0; // when each was last sent directly
    u32 LastServedTime = 0;                           // when he last had channels
    u32 LastDataTime = 0;                             // when he last took something
    u32 ComesLastUntil = 0;                           // he had channels, and took nothing
    bool IsConnecting = false;
    bool ConnectionTested = false, ConnectionPossible = true;
    bool ThroughServerTested = false, ThroughServerPossible = true;
    bool CanBeConnectedBy = true;
    bool HasConnected = false; // so that he can, whether he can be connected to or not
    bool ForceCancel = false;

private:
    friend CNetPeerUser;
    void FailUsers(CNetPeerUser::EWay way);
    CFastString GetRemoteIP() const;
    u32 GetPlayerUId() const { return PlayerUId; }
    template <class T, CNetPeerUser::EWay Way> const CFastBuffer<T*>& ListUsers() const;

    std::vector<CNetPeerUser*> m_Users;
    u32 ConnectionFromTimeOut = 0; // kept for tools
    u32 ConnectionToTimeOut = 0;   // when the connection is closed that nobody uses; 0: somebody does
    u32 ConnectionAttempt = 0, ThroughServerAttempt = 0;
};
