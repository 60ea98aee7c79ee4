#include "net/transfer/peer.h"

#include "core/commands/clock.h"
#include "net/socket/address.h"
#include "net/transfer/file_transfer.h"
#include "net/transfer/source.h"
#include "net/transfer/upload.h"

#include <algorithm>

// clang-format off
#define USERS(name, type, way) \
    VALUE(CFastBuffer<type*>, name, .Access = kRead, .Get = GetterOf<&Self::ListUsers<type, CNetPeerUser::way>>(&Self::ListUsers<type, CNetPeerUser::way>))
// clang-format on

MW_CLASS_TABLE(CNetIPSource) = {
    .ClassId = 0x12028000,
    .Members = {
        VALUE(CFastString, RemoteIP, .Access = kRead, GET(GetRemoteIP)),
        FIELD(DownloadRate, .Access = kRead),
        FIELD(UploadRate, .Access = kRead),
        FIELD(IsServer, .Access = kRead),
        FIELD(IsUploadEnabled, .Access = kRead),
        FIELD(P2PKey, .Access = kRead),
        VALUE(u32, PlayerUId, .Access = kRead, GET(GetPlayerUId)),
        NODE(GameConnection, CNetConnection, .Access = kRead),
        NODE(ConnectionFrom, CNetConnection, .Access = kRead),
        NODE(ConnectionTo, CNetConnection, .Access = kRead),
        FIELD(ConnectTimeOut, .Access = kRead),
        FIELD(LastConnectionTime, .Access = kRead),
        FIELD(LastContactTime, .Access = kRead),
        FIELD(ConnectionFromTimeOut, .Access = kRead),
        FIELD(ConnectionToTimeOut, .Access = kRead),
        FIELD(IsConnecting, .Access = kRead),
        FIELD(ConnectionAttempt, .Access = kRead),
        FIELD(ConnectionTested, .Access = kRead),
        FIELD(ConnectionPossible, .Access = kRead),
        FIELD(ThroughServerAttempt, .Access = kRead),
        FIELD(ThroughServerTested, .Access = kRead),
        FIELD(ThroughServerPossible, .Access = kRead),
        FIELD(CanBeConnectedBy, .Access = kRead),
        USERS(SourcesUsingConnectionFrom, CNetSource, Incoming),
        USERS(UploadsUsingConnectionFrom, CNetFileTransferUpload, Incoming),
        USERS(SourcesUsingConnectionTo, CNetSource, Outgoing),
        USERS(UploadsUsingConnectionTo, CNetFileTransferUpload, Outgoing),
        FIELD(ForceCancel, .Access = kRead),
    },
};

static u32 Now() { return CNetFileTransfer::GetNow(); }

static void End(CMwNodRef<CNetConnection>& connection)
{
    if (connection && connection->IsUsable()) connection->Disconnect();
    connection = nullptr;
}

CNetPeerUser::CNetPeerUser(CNetIPSource& peer) : PeerRecord(&peer) { peer.m_Users.push_back(this); }
CNetPeerUser::~CNetPeerUser() { std::erase(PeerRecord->m_Users, this); }

bool CNetPeerUser::IsBeforeTimeOut()
{
    if (TimeOut != 0 && !IsTimeReached(Now(), TimeOut)) return true;
    TimeOut = 0;
    return false;
}

void CNetPeerUser::UseConnection(EConnectionDirection direction)
{
    m_ConnectionDirection = direction;
    Connection = direction == Outgoing ? PeerRecord->ConnectionTo : PeerRecord->ConnectionFrom;
    IsConnecting = direction == Outgoing && PeerRecord->IsConnecting;
    if (direction == Incoming) FirstToConnect = false;
    MsgAttempt = 0;
}

void CNetPeerUser::DropConnection()
{
    m_ConnectionDirection = NotConnected;
    Connection = nullptr;
    IsConnecting = FirstToConnect = false;
    MsgAttempt = 0;
}

void CNetPeerUser::Connect(bool isUpload, u32 timeout)
{
    if (!PeerRecord->ConnectionTo) {
        if (!PeerRecord->Manager.CanOpenConnection(*PeerRecord, isUpload) ||
            !IsTimeReached(Now(), PeerRecord->ConnectTimeOut))
            return;
        FirstToConnect = PeerRecord->Manager.OpenPeerConnection(*PeerRecord, isUpload);
        if (!FirstToConnect) PeerRecord->OnConnectFailed();
    }
    IsConnecting = true;
    if (!PeerRecord->ConnectionTo || !PeerRecord->ConnectionTo->IsUsable()) return OnFailure();
    UseConnection(Outgoing);
    if (Connection->GetStateClass() == CNetConnection::Established)
        OnConnected();
    else
        TimeOut = Now() + timeout;
}

CNetIPSource::CNetIPSource(CNetFileTransfer& manager, const SSockAddr& address, u32 key)
    : Manager(manager), Address(address), P2PKey(key)
{
}

CFastString CNetIPSource::GetRemoteIP() const { return SockAddrToString(Address); }

template <class T, CNetPeerUser::EConnectionDirection Way> const CFastBuffer<T*>& CNetIPSource::ListUsers() const
{
    static CFastBuffer<T*> s_Users;
    s_Users.clear();
    for (CNetPeerUser* user : m_Users)
        if (T* const nod = NodAs<T>(&user->GetNod()); nod && user->GetConnectionDirection() == Way)
            s_Users.push_back(nod);
    return s_Users;
}

u32 CNetIPSource::CountUsers(u32 classId) const
{
    return u32(std::ranges::count_if(m_Users, [=](CNetPeerUser* user) { return user->GetNod().IsKindOf(classId); }));
}

bool CNetIPSource::IsReachableThroughSession() const
{
    return g_NetTransferParams.RelayEnabled && PlayerUId != CNetFileTransferForm::kNoPlayer &&
           (!ThroughServerTested || ThroughServerPossible);
}

bool CNetIPSource::CanBeAskedToReconnect() const
{
    return HasConnected && CanBeConnectedBy && IsReachableThroughSession();
}

bool CNetIPSource::IsExpired()
{
    const bool isHere = PlayerUId != CNetFileTransferForm::kNoPlayer && GameConnection && GameConnection->IsUsable();
    // a player of this session is not forgotten, because perhaps no later message names the player again
    if (isHere) return ForceCancel;
    const bool isLost = !ConnectionFrom && !IsReachableDirectly();
    ForceCancel |= isLost || LastContactTime + g_NetTransferParams.PeerLifetime < Now();
    return ForceCancel;
}

bool CNetIPSource::IsSenderOf(const CNetFileTransferForm& form, const CNetConnection& connection) const
{
    if (Manager.IsSessionConnection(connection))
        return PlayerUId != CNetFileTransferForm::kNoPlayer && PlayerUId == form.SenderPlayerId;
    if (&connection == ConnectionTo.Get() || &connection == ConnectionFrom.Get()) return true;
    // Over a new connection, a message can only come from this peer if the other side has opened the connection, the
    // message names the peer's key, and the peer is not the server that this side has joined. All players know the key,
    // so the address is checked, too.
    if (connection.ClientToServer || IsJoinedServer() || form.SenderKey != P2PKey) return false;
    // Several players can have the same address. An answer comes from the right one, because it names the id of the
    // source that has asked, which nobody else knows. Other messages do not prove this, so they only count if this
    // player has not already opened another connection to this side.
    using enum CNetFileTransferForm::EKind;
    const bool isAnswer = form.Kind != Request && form.Kind != SourceAnswer && form.Kind != Completion;
    if (!isAnswer && ConnectionFrom && ConnectionFrom->IsUsable()) return false;
    const u32 seen = connection.GetPeerAddress().Ip;
    return seen == Address.Ip || (IsGuest() && seen == GameConnection->GetPeerAddress().Ip);
}

bool CNetIPSource::SetPlayer(u8 playerId, CNetConnection* gameConnection)
{
    if (!gameConnection) {
        PlayerUId = CNetFileTransferForm::kNoPlayer;
        return false;
    }
    if (playerId == PlayerUId && gameConnection == GameConnection.Get()) return false;
    ThroughServerAttempt = 0;
    ThroughServerTested = false;
    ThroughServerPossible = true;
    PlayerUId = playerId;
    GameConnection = gameConnection;
    RestartConnectionTest();
    return true;
}

void CNetIPSource::BecomeStranger()
{
    PlayerUId = CNetFileTransferForm::kNoPlayer;
    IsStranger = true;
}

void CNetIPSource::RestartConnectionTest()
{
    ConnectionAttempt = 0;
    ConnectionTested = IsGuest(); // at first, a server does not try to reach its guests, but waits until they connect
    ConnectionPossible = !ConnectionTested;
}

void CNetIPSource::OnConnectFailed()
{
    ConnectionTested = true;
    IsConnecting = false;
    if (++ConnectionAttempt >= g_NetTransferParams.MaxConnectionAttempts) ConnectionPossible = IsJoinedServer();
}

// Lets this side connect to a player who has not connected to it, unless an attempt has already failed. A server
// normally waits until its players connect. Older programs may never manage to connect, because they try another port
// than the one at which they have joined the server.
void CNetIPSource::AssumeReachableIfUntried()
{
    if (!HasConnected && ConnectionAttempt == 0) ConnectionPossible = true;
}

void CNetIPSource::OnRelayFailed()
{
    AssumeReachableIfUntried();
    if (++ThroughServerAttempt >= g_NetTransferParams.MaxRelayAttempts) ThroughServerPossible = false;
}

void CNetIPSource::OnMessage(CNetConnection& connection)
{
    LastContactTime = Now();
    // Forgets that the session has failed to reach the player, whose program may only have been loading for minutes.
    ThroughServerAttempt = 0;
    ThroughServerPossible = true;
    if (!connection.IsUsable()) return;
    if (Manager.IsSessionConnection(connection)) {
        GameConnection = &connection;
        return;
    }
    if (connection.ClientToServer || ConnectionFrom.Get() == &connection) return;
    if (CMwNodRef<CNetConnection> old = ConnectionFrom) {
        OnConnectionClosed(*old);
        End(old);
    }
    ConnectionFrom = &connection;
    HasConnected = true;
}

bool CNetIPSource::OnConnectionEstablished(const CNetConnection& connection)
{
    if (&connection != ConnectionTo.Get()) return false;
    IsConnecting = false;
    ConnectionAttempt = 0;
    ConnectionTested = ConnectionPossible = true;
    LastConnectionTime = Now();
    for (size_t i = m_Users.size(); i-- != 0;)
        if (m_Users[i]->GetConnectionDirection() == CNetPeerUser::Outgoing) m_Users[i]->OnConnected();
    return true;
}

void CNetIPSource::FailUsers(CNetPeerUser::EConnectionDirection direction)
{
    for (size_t i = m_Users.size(); i-- != 0;)
        if (m_Users[i]->GetConnectionDirection() == direction) m_Users[i]->OnFailure();
}

bool CNetIPSource::OnConnectionClosed(const CNetConnection& connection)
{
    if (&connection == ConnectionFrom.Get()) {
        FailUsers(CNetPeerUser::Incoming);
        ConnectionFrom = nullptr;
        return true;
    }
    if (&connection != ConnectionTo.Get()) return false;
    FailUsers(CNetPeerUser::Outgoing);
    if (IsConnecting) OnConnectFailed();
    End(ConnectionTo);
    ConnectTimeOut = Now() + g_NetTransferParams.ConnectRetryDelay;
    return true;
}

void CNetIPSource::UpdateConnections()
{
    if (GameConnection && !GameConnection->IsUsable()) {
        GameConnection = nullptr;
        BecomeStranger();
    }
    for (const CMwNodRef<CNetConnection>& connection : { ConnectionFrom, ConnectionTo })
        if (connection && !connection->IsUsable()) OnConnectionClosed(*connection);
    const bool isIdle = ConnectionTo && std::ranges::none_of(m_Users, [](CNetPeerUser* user) {
                            return user->GetConnectionDirection() == CNetPeerUser::Outgoing;
                        });
    if (isIdle && ConnectionToTimeOut == 0)
        ConnectionToTimeOut = Now() + g_NetTransferParams.IdleConnectionTimeout;
    else if (!isIdle || IsTimeReached(Now(), ConnectionToTimeOut)) {
        ConnectionToTimeOut = 0;
        // the connection was still being made, but no transfer needs it any more
        if (isIdle && IsConnecting) OnConnectFailed();
        if (isIdle) End(ConnectionTo);
    }
}

void CNetIPSource::Close()
{
    for (CNetPeerUser* user : m_Users) user->ForceCancel = true;
    End(ConnectionFrom);
    End(ConnectionTo);
    GameConnection = nullptr;
}
