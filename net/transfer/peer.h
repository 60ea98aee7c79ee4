#pragma once

#include "net/session/connection.h"

class CNetFileTransfer;
class CNetFileTransferForm;
class CNetFileTransferUpload;
class CNetIPSource;
class CNetSource;

// A transfer to or from another player: an upload, or a source from which a download gets its file. Several transfers
// can share a connection.
class CNetPeerUser {
public:
    virtual void OnConnected() = 0;
    virtual void OnFailure() = 0; // the connection, or an attempt to connect, has failed
    virtual CMwNod& GetNod() = 0;

    enum EConnectionDirection { NotConnected, Incoming, Outgoing };
    EConnectionDirection GetConnectionDirection() const { return m_ConnectionDirection; }

    CMwNodRef<CNetIPSource> PeerRecord; // never null
    CMwNodRef<CNetConnection> Connection;
    u32 TimeOut = 0; // until then the transfer waits for an answer, or before another attempt; 0: it does not wait
    u32 MsgAttempt = 0;
    bool IsConnecting = false;
    bool FirstToConnect = false; // this transfer has opened `Connection`, not another transfer or the player
    bool ForceCancel = false;    // this transfer is to be ended and removed

protected:
    explicit CNetPeerUser(CNetIPSource& peer);
    ~CNetPeerUser();
    bool IsBeforeTimeOut(); // returns whether TimeOut is still to come; clears a time that has passed
    void Connect(bool isUpload, u32 timeout);
    void UseConnection(EConnectionDirection direction);
    void DropConnection();

private:
    EConnectionDirection m_ConnectionDirection = NotConnected;
};

// Another player, as far as files are concerned: the address and the connections. The player can be reached directly,
// or through the session, which may pass messages on.
class CNetIPSource : public CMwNod {
    MW_CLASS(CNetIPSource, CMwNod)

    CNetIPSource(CNetFileTransfer& manager, const SSockAddr& address, u32 key);

    bool IsJoinedServer() const { return IsServer && GameConnection && GameConnection->ClientToServer; }
    // True if this program is a server, and the player plays on it.
    bool IsGuest() const { return GameConnection && !GameConnection->ClientToServer; }
    bool IsReachableDirectly() const { return !ConnectionTested || ConnectionPossible; }
    bool CanEitherSideConnect() const { return IsReachableDirectly() || CanBeConnectedBy; }
    bool IsReachableThroughSession() const;
    // Returns whether this player has connected to this machine before, and can be asked through the session to do so
    // again.
    bool CanBeAskedToReconnect() const;
    bool IsExpired();
    // Returns whether a message comes from this player. If it came through the session, the server has put the sender's
    // player id into it. Otherwise the connection tells who has sent it. The key alone proves nothing, because all
    // players know it.
    bool IsSenderOf(const CNetFileTransferForm& form, const CNetConnection& connection) const;
    // Returns true if the player or the connection has changed. Without `gameConnection`, only clears PlayerUId, and
    // returns false.
    bool SetPlayer(u8 playerId, CNetConnection* gameConnection);
    void RestartConnectionTest();
    void BecomeStranger(); // makes the peer a stranger, because its player has left, or GameConnection is lost

    void OnConnectFailed();
    void OnRelayFailed(); // a message that was sent through the session got no answer
    // Lets this side try to connect to a player who has never connected to it. Does nothing after a failed attempt.
    void AssumeReachableIfUntried();
    void OnMessage(CNetConnection& connection);
    // Returns false if `connection` is not the one that this side has opened to the player.
    bool OnConnectionEstablished(const CNetConnection& connection);
    bool OnConnectionClosed(const CNetConnection& connection);
    void UpdateConnections();
    void Close(); // ends the transfers with this player and their connections for good, but not the session's
    u32 CountUsers(u32 classId) const;

    CNetFileTransfer& Manager;
    SSockAddr Address;
    u32 P2PKey;
    u32 DownloadRate = 0, UploadRate = 0;
    bool IsServer = false, IsUploadEnabled = true;
    bool IsStranger = false; // this is no player of the session, or not any more
    u8 PlayerUId = 255;      // 255: none
    CMwNodRef<CNetConnection> GameConnection, ConnectionFrom, ConnectionTo;
    u32 ConnectTimeOut = 0; // no attempt to connect is made before this time
    u32 LastConnectionTime = 0, LastContactTime = 0;
    // When a download last sent this player a message, and an upload last sent an answer about the queue. Refusals, and
    // what went through the session, do not count.
    u32 LastSourceMessageSentTime = 0, LastQueueAnswerSentTime = 0;
    u32 LastServedTime = 0;     // when uploads to this player last had channels
    u32 LastDataSentTime = 0;   // when this player was last sent data
    u32 DeprioritizedUntil = 0; // until then this player is served last, because it had channels, but took nothing
    // until this time, offers of this player are refused, because the player sent next to nothing while others could
    // have sent
    u32 OffersRefusedUntil = 0;
    bool IsConnecting = false;
    bool ConnectionTested = false, ConnectionPossible = true;
    bool ThroughServerTested = false, ThroughServerPossible = true;
    bool CanBeConnectedBy = true;
    bool HasConnected = false; // the player has connected to this side, and so can do it again
    bool ForceCancel = false;

private:
    friend CNetPeerUser;
    void FailUsers(CNetPeerUser::EConnectionDirection direction);
    CFastString GetRemoteIP() const;
    u32 GetPlayerUId() const { return PlayerUId; }
    template <class T, CNetPeerUser::EConnectionDirection Direction> const CFastBuffer<T*>& ListUsers() const;

    std::vector<CNetPeerUser*> m_Users;
    u32 ConnectionFromTimeOut = 0; // always 0; tools may ask for it
    u32 ConnectionToTimeOut = 0;   // when ConnectionTo is closed because no transfer uses it; 0: not planned
    u32 ConnectionAttempt = 0, ThroughServerAttempt = 0;
};
