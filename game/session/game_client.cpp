/*
 * Links the client's network connections to the rest of the game session. Receiving and sending
 * run as two calls at separate moments of a frame, and what arrives is sorted by connection:
 * events of the main connection go to the session, those of other connections to the server
 * browser or else to the file transfer. On the main connection, a challenge of the server is
 * signed, its answer is checked for an old build, and once connected, the local player's record is
 * sent. The browser and the session are used without a check for null, while the file transfer may
 * be absent.
 */
#include "game/session/game_client.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/log.h"
#include "game/online/master_server.h"
#include "game/peer_versions.h"
#include "game/players/net_player_info.h"
#include "game/session/browser.h"
#include "game/session/file_transfer.h"
#include "game/session/messages/admin_form.h"
#include "game/session/network.h"
#include "game/session/receiving.h"
#include "game/session/sending.h"
#include "game/session/tuning.h"
#include "game/session/visit.h"
#include "net/form/timed.h"
#include "net/remote/server_calls.h"
#include "net/socket/address.h"
#include "net/transfer/form.h"

CGameNetClient::CGameNetClient(CGameNetwork& session)
    : CNetClient(session.GameName, session.GameVersion), m_Session(session)
{
    OnRemoteAnswer = RpcDeliverAnswer;
    // The returned calls are kept, because the destructor needs them to end the registration.
    m_Receive = &m_Core.GetBuffer(kMomentReceive).AddFastCall(MwBind<&CGameNetClient::ReceiveAndDispatch>(*this));
    m_Send = &m_Core.GetBuffer(kMomentSend).AddFastCall(MwBind<&CGameNetClient::SendAndMaintain>(*this));
}

CGameNetClient::~CGameNetClient()
{
    // Both calls are bound to this object. If they stayed registered, the next frame would call a
    // destroyed client.
    m_Receive->Stop();
    m_Send->Stop();
}

bool CGameNetClient::IsServerConnectionEstablished() const
{
    // False as well when there is no main connection, or when it is still being set up.
    const CNetConnection* const main = GetMainConnection();
    return main && main->State == CNetConnection::Connected;
}

// Two connections may lead to the same server: the main one, which carries the game, and one by which the browser asks
// for the server's record. Datagrams from the server belong to the main one.
CNetConnection* CGameNetClient::FindConnectionByAddress(const SSockAddr& address) const
{
    CNetConnection* const main = GetMainConnection();
    // A main connection that is no longer usable does not take the datagrams. The general search
    // then decides.
    return main && main->IsUsable() && main->GetPeerAddress() == address ? main
                                                                         : CNetClient::FindConnectionByAddress(address);
}

void CGameNetClient::OnForm(CNetNod& form, CNetConnection& connection)
{
    // The browser only takes note of the answered ping. The form still goes through the normal
    // handling below.
    if (const auto* const ping = NodAs<CNetFormPing>(&form); ping && ping->IsAnswer)
        m_Session.Browser->OnPingAnswered(connection, ping->OriginValue);
    try {
        // Timed forms go straight to the base class. Others are offered to the session first, and
        // the base class gets those that it does not handle.
        if (form.IsKindOf(ClassIdOf<CNetFormTimed>) || !OnFormFromServer(m_Session, form, connection))
            CNetClient::OnForm(form, connection);
    } catch (const CClassicBufferException&) {
        // Damaged data costs only the connection on which it came. The exception goes no further,
        // so the frame continues.
        Disconnect(&connection, true, "The server sent damaged data.");
    }
}

void CGameNetClient::OnFormReceived(CNetNod& form, u32 bytes, ENetChannel channel)
{
    CNetClient::OnFormReceived(form, bytes, channel);
    // Bytes of file transfers are also reported to the transfer itself, in addition to what the
    // base class does with each form.
    if (m_Session.FileTransfer && form.IsKindOf(ClassIdOf<CNetFileTransferForm>))
        m_Session.FileTransfer->AccountReceived(bytes, channel);
}

void CGameNetClient::OnConnectionAccepted(CNetConnection& connection, const CNetAnswerData& answer)
{
    // Has to come before the cast below, which is valid only for answers of this kind. Answers on
    // other connections, such as queries of the browser, need none of the game's checks.
    if (answer.Kind != SGameRequestData::kKind || &connection != GetMainConnection())
        return CNetClient::OnConnectionAccepted(connection, answer);
    const auto& game = static_cast<const SGameAnswerData&>(answer);
    // Either minimum is enough to refuse the server: the fixed one or the one from the tuning.
    // This happens before the session takes over anything from the answer.
    if (IsOlderBuild(game.ExeBuild, kOldestServerBuild) || IsOlderBuild(game.ExeBuild, g_GameNetTuning.MinServerBuild))
        return Disconnect(&connection, true, "This server has not been upgraded to the current version.");
    connection.ConnectionId = game.ConnectionId;
    m_Session.OnAnswer(game);
    CNetClient::OnConnectionAccepted(connection, answer);
}

void CGameNetClient::OnChallenge(CNetConnection& connection, const CNetConnectChallengeData* challenge)
{
    if (!challenge || challenge->Kind != SGameSignatureChallenge::kKind || &connection != GetMainConnection()) return;
    // A new main connection is a different object, so a challenge can be answered again after
    // reconnecting.
    if (m_ChallengeAnsweredOn.Get() == &connection) return;
    const auto& asked = static_cast<const SGameSignatureChallenge&>(*challenge);
    const std::vector<u8>& bytes = asked.Challenge;
    if (bytes.size() != SGameSignatureChallenge::kSize) return; // else a server could get texts of any length signed
    // Must come before signing, because a signed challenge of another server would prove the
    // player's login there.
    if (!asked.MayBeOf(connection.ServerInfo->HostName))
        return Disconnect(&connection, true, "This server pretends to be another one.");
    m_ChallengeAnsweredOn = &connection;
    if (m_Session.Visit) m_Session.Visit->HasSentLoginProof = true;
    const auto response = std::make_shared<SGameResponseData>();
    CFastString cipher;
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // Encrypting with the private key acts as the signature: the server decrypts with the public
    // key and compares the result with its challenge. Without a master server, the response stays
    // empty, and a server that checks it refuses the login.
    if (m_Session.MasterServer) m_Session.MasterServer->AccountKey.EncryptString(text, CRsaKey::Private, &cipher);
    response->Response.assign(cipher.begin(), cipher.end());
    CNetFormConnectionAdmin form(ENetAdmin::Response);
    form.Response = response;
    Send(form, &connection);
}

void CGameNetClient::OnConnected(CNetConnection& connection)
{
    CNetClient::OnConnected(connection);
    if (&connection == GetMainConnection()) {
        Log("NetEngine (client):  successfully connected to '" + connection.ServerInfo->HostName +
            "' (IP = " + SockAddrToString(connection.GetPeerAddress()) + ")");
        // The server ends the connection after a timeout unless this record has come, so it is
        // sent at once and in full.
        SendLocalPlayerInfo(m_Session, kPlayerAll);
        // Everything has just been sent, so the earlier changes need no further message.
        m_Session.LocalPlayer->Changed = false;
        CGameNetFormAdmin greeting(CGameNetFormAdmin::IdRangeRequest);
        if (m_Session.IsRelay) Send(greeting);
    } else if (m_Session.Browser->IsQuery(connection))
        m_Session.Browser->OnQueryEstablished(connection);
    else if (m_Session.FileTransfer)
        m_Session.FileTransfer->OnConnectionEstablished(connection);
}

void CGameNetClient::OnConnectionFailed(CNetConnection& connection, const CFastString& message)
{
    if (&connection == GetMainConnection()) return m_Session.OnConnectFailed(message);
    // HandleQueryFailure returns true if the connection was a query of the browser. Only otherwise
    // does the file transfer hear of the failure.
    if (!m_Session.Browser->HandleQueryFailure(connection, message) && m_Session.FileTransfer)
        m_Session.FileTransfer->OnConnectionClosed(connection);
}

void CGameNetClient::OnDisconnected(CNetConnection& connection, const CFastString& message)
{
    // The session gets its own call for this, distinct from a connection that never came about.
    // The rest is sorted as in OnConnectionFailed.
    if (&connection == GetMainConnection()) return m_Session.OnDisconnected(message);
    if (!m_Session.Browser->HandleQueryFailure(connection, message) && m_Session.FileTransfer)
        m_Session.FileTransfer->OnConnectionClosed(connection);
}

void CGameNetClient::OnSessionFound(CNetServerInfo& server, u32) { m_Session.Browser->AddLanServer(server); }
