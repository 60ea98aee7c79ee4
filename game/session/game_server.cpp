#include "game/session/game_server.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "game/online/master_server.h"
#include "game/online/server_info.h"
#include "game/peer_versions.h"
#include "game/session/admission.h"
#include "game/session/file_transfer.h"
#include "game/session/messages/game_form.h"
#include "game/session/messages/time_sync_form.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/receiving.h"
#include "game/session/role.h"
#include "game/session/tuning.h"
#include "net/form/sessions.h"
#include "net/master/account_rules.h"
#include "net/transfer/form.h"
#include "net/transfer/peer.h"
#include "system/engine.h"

#include <algorithm>
#include <unordered_set>

static constexpr const char* kCorruptedLogin = "Corrupted login.";

CGameNetServer::CGameNetServer(CGameNetwork& session)
    : CNetServer(session.GameName, session.GameVersion), KnownLogins(session), m_Session(session)
{
    OnRemoteCall = [this](SNetServerConnection& client, const CFastString& request, CFastString* response) {
        return RunRemoteCall(client, request, response);
    };
    m_Receive = &m_Core.GetBuffer(kMomentReceive).AddFastCall(MwBind<&CGameNetServer::ReceiveAndDispatch>(*this));
    m_Send = &m_Core.GetBuffer(kMomentSend).AddFastCall(MwBind<&CGameNetServer::SendAndMaintain>(*this));
}

CGameNetServer::~CGameNetServer()
{
    m_Receive->Stop();
    m_Send->Stop();
}

SNetServerConnectionRef CGameNetServer::FindPlayer(u8 playerId) const
{
    if (playerId == SNetPlayerIdPool::kNone) return nullptr;
    const auto found = std::ranges::find(Players, playerId, [](const auto& each) { return InfoOf(*each).PlayerId; });
    return found == Players.end() ? nullptr : *found;
}

void CGameNetServer::SendToAll(CNetNod& form, const SNetServerConnection* except)
{
    std::vector<SNetServerConnectionRef> others(Players);
    std::erase_if(others, [&](const SNetServerConnectionRef& player) { return player.get() == except; });
    if (!others.empty()) SendForm(others, form);
}

bool CGameNetServer::IsLineFull() const
{
    const auto isWaiting = [](const auto& player) { return player->Connection->GetWaiting().Bytes != 0; };
    return !Players.empty() && std::ranges::all_of(Players, isWaiting);
}

bool CGameNetServer::SendLongAnswer(SNetServerConnection& client, CGameNetForm& form)
{
    SGameConnectionInfo& info = InfoOf(client);
    if (!info.LongAnswer.expired()) return false;
    // The message keeps `onItsWay` alive until it has been sent. Then LongAnswer expires.
    const auto onItsWay = std::make_shared<char>();
    info.LongAnswer = onItsWay;
    form.Sender = CGameNetForm::kServer;
    form.Target = info.PlayerId;
    return SendForm(client, form, [onItsWay](u32, ENetChannel) {});
}

void CGameNetServer::Dismiss(SNetServerConnection& client, const CFastString& reason)
{
    u32 budget = 4096;
    SendStep(*client.Connection, &budget);
    DisconnectClient(client, reason);
}

std::unique_ptr<SNetServerConnection::SData> CGameNetServer::CreateConnectionData(CNetConnection&)
{
    return std::make_unique<SGameConnectionInfo>();
}

// Returns the reason why two programs cannot play together.
static CFastString GetVersionText(const CFastString& server, const CFastString& client)
{
    float wanted = 0, given = 0;
    ParseReal(server, &wanted);
    ParseReal(client, &given);
    return given < wanted ? "Please upgrade: your exe version does not match the server version."
                          : "This server has not been upgraded to the current version.";
}

bool CGameNetServer::CheckIdentityRequest(CNetConnection& connection, CFastString* answer)
{
    const CNetClientInfo& client = *connection.ClientInfo;
    const bool isOfGame = client.GameID == Info->GameID;
    if (isOfGame && client.GameVersion == Info->GameVersion) return true;
    *answer = isOfGame ? GetVersionText(Info->GameVersion, client.GameVersion) : "This is a server for:" + Info->GameID;
    return false;
}

static bool IsLoginOfPlayer(const CFastString& login)
{
    CFastString harmless = login;
    SanitizeLogin(harmless);
    // A login has to be valid UTF-8, because the files with lists of logins are written in it.
    const bool isText = ToUtf8(FromUtf8(login)) == login;
    return isText && harmless == login && !NormalizeLogin(login, false).empty();
}

bool CGameNetServer::CheckRequest(CNetConnection& connection, const CNetRequestData& request, CFastString* answer)
{
    if (request.Kind == 0) return true; // the client does not want to play: it looks for servers, or delivers a message
    if (!CheckIdentityRequest(connection, answer) || request.Kind != SGameRequestData::kKind) return false;
    const auto& player = static_cast<const SGameRequestData&>(request);
    if (player.NetVersion != m_Session.GameVersion)
        *answer = GetVersionText(m_Session.GameVersion, player.NetVersion);
    else if (IsOlderBuild(player.ExeBuild, kOldestClientBuild) ||
             IsOlderBuild(player.ExeBuild, g_GameNetTuning.MinClientBuild))
        *answer = "Please upgrade: your exe version does not match the server version.";
    // Logins that are blank or have forbidden characters are refused, because the player's record could turn them into
    // the login of somebody else.
    else if (!IsLoginOfPlayer(player.Login))
        *answer = kCorruptedLogin;
    else
        *answer = m_Session.CheckJoinRequest(*connection.ClientInfo, player);
    return answer->empty();
}

void CGameNetServer::OnConnectionRequest(CNetRequestData& request, SNetServerConnection& client)
{
    if (request.Kind != SGameRequestData::kKind) return CNetServer::OnConnectionRequest(request, client);
    CNetConnection& connection = *client.Connection;
    KeepClientInfo(connection, request);
    connection.ConnectionId = NewConnectionId();

    const auto& player = static_cast<const SGameRequestData&>(request);
    CFastString refusal;
    if (!CheckRequest(connection, request, &refusal)) return Answer(player, client, &refusal);
    if (!IsPlayingOnInternet(m_Session)) return Answer(player, client, nullptr);
    const auto challenge = std::make_shared<SGameSignatureChallenge>();
    challenge->Make(m_Session.MasterServer->Login);
    InfoOf(client).Challenge = challenge->Challenge;
    SendChallenge(challenge, client);
}

static std::string_view AsText(const std::vector<u8>& bytes)
{
    return { reinterpret_cast<const char*>(bytes.data()), bytes.size() };
}

// A player's login is proven if the master server has signed that a key belongs to the login, and if the player has
// just used that key.
static bool IsLoginProven(const SGameRequestData& request, const std::vector<u8>& response,
                          const std::vector<u8>& challenge, const CGameMasterServer* masterServer)
{
    CRsaKey key;
    CFastString login, signedBytes;
    const CRsaKey* const masterKey = masterServer ? masterServer->FindKey(request.KeyId) : nullptr;
    return masterKey && key.Import(Base64Encode(AsText(request.PublicKey)), CRsaKey::PublicKey) &&
           key.DecryptString(AsText(request.LoginCertificate), CRsaKey::Public, &login) &&
           EqualsNoCase(login, request.Login) &&
           masterKey->VerifySha1Signature(AsText(request.LoginCertificate), AsText(request.CertificateSignature)) &&
           key.DecryptString(AsText(response), CRsaKey::Public, &signedBytes) && !challenge.empty() &&
           signedBytes == AsText(challenge);
}

void CGameNetServer::OnChallengeResponse(CNetRequestData& request, CNetConnectResponseData& response,
                                         SNetServerConnection& client)
{
    if (request.Kind != SGameRequestData::kKind || response.Kind != SGameSignatureChallenge::kKind) return;
    const auto& player = static_cast<const SGameRequestData&>(request);
    const auto& answer = static_cast<const SGameResponseData&>(response);
    const CFastString refusal = kCorruptedLogin;
    const std::vector<u8> challenge = std::move(InfoOf(client).Challenge); // a challenge can be answered only once
    const bool isProven = IsLoginProven(player, answer.Response, challenge, m_Session.MasterServer.Get());
    Answer(player, client, isProven ? nullptr : &refusal);
}

// Takes back the id of a player who was let in, but whose record has not come, and ends the connection. The record may
// never come.
static void TakeBackId(CGameNetServer& server, SNetServerConnection& client)
{
    SGameConnectionInfo& info = InfoOf(client);
    info.OwnsId = false;
    g_PlayerIds.ReleaseId(std::exchange(info.PlayerId, SNetPlayerIdPool::kNone));
    g_PlayerIds.FlushReleasedIds();
    server.DisconnectClient(client);
}

// Ends older requests to join with the same login. Outside of the Internet, they stay: logins are not proven there, and
// different players may come with the same one at the same time.
void CGameNetServer::EndOlderJoinRequests(const CFastString& login)
{
    if (!IsPlayingOnInternet(m_Session)) return;
    for (const SNetServerConnectionRef& each : std::vector(GetClients()))
        if (InfoOf(*each).OwnsId && InfoOf(*each).Login == login) TakeBackId(*this, *each);
}

// Finds a connection that can be ended: the oldest one of the address that has most of them, because only few players
// share an address. Null if each address has only one.
template <class F> static SNetServerConnectionRef FindSuperfluous(const CGameNetServer& server, F isCounted)
{
    std::map<u32, std::vector<SNetServerConnectionRef>> counted;
    for (const SNetServerConnectionRef& each : server.GetClients())
        if (isCounted(each)) counted[each->TcpAddress.Ip].push_back(each);
    const auto most = std::ranges::max_element(counted, {}, [](const auto& each) { return each.second.size(); });
    return most == counted.end() || most->second.size() < 2 ? nullptr : most->second.front();
}

static bool MakeRoom(CGameNetServer& server)
{
    const SNetServerConnectionRef request =
        FindSuperfluous(server, [](const auto& each) { return InfoOf(*each).OwnsId; });
    if (request) TakeBackId(server, *request);
    return bool(request);
}

void CGameNetServer::Answer(const SGameRequestData& request, SNetServerConnection& client, const CFastString* refusal)
{
    const CFastString login = NormalizeLogin(request.Login, false);
    if (!refusal) EndOlderJoinRequests(login);
    if (m_Session.IsHosting && !m_Session.Settings.AllowsSpectatorRelays) EnsureEnoughPlayerIds(m_Session);
    const auto answer = std::make_shared<SGameAnswerData>();
    answer->ConnectionId = client.Connection->ConnectionId;
    answer->ExeBuild = CSystemEngine::kBuildDate;
    const auto takeId = [&] {
        answer->PlayerId = KnownLogins.TakeId(login, client.TcpAddress);
        return answer->PlayerId != SNetPlayerIdPool::kNone;
    };
    if (refusal)
        answer->Message = *refusal;
    else if (!takeId() && !(MakeRoom(*this) && takeId()))
        answer->Message = "There are too many players.";
    else {
        answer->Accepted = true;
        SGameConnectionInfo& info = InfoOf(client);
        info.PlayerId = answer->PlayerId;
        info.OwnsId = true;
        info.Role = request.Role;
        info.Login = login;
        info.ExeBuild = request.ExeBuild;
        info.PlayerUid = request.PlayerUid;
    }
    SendAnswer(answer, client);
}

// Limits the number of connections that belong to no player, because each takes a file handle. A connection that only
// asks a question ends after HandshakeTimeout, but a file transfer may take longer.
void CGameNetServer::LimitNonPlayerConnections(SNetServerConnection& client)
{
    std::unordered_set<const CNetConnection*> ofPlayers; // the connections through which players exchange files
    for (const auto& peer : m_Session.FileTransfer->IPSources)
        if (peer->IsGuest()) ofPlayers.insert(peer->ConnectionFrom.Get());
    const auto isNonPlayer = [&](const SNetServerConnectionRef& each) {
        return each->Connection->State == CNetConnection::Connected &&
               InfoOf(*each).PlayerId == SNetPlayerIdPool::kNone && !ofPlayers.contains(each->Connection.Get());
    };
    if (std::ranges::count_if(GetClients(), isNonPlayer) > g_NetSettings.MaxPending) {
        const SNetServerConnectionRef other = FindSuperfluous(*this, isNonPlayer);
        if (!other) return DisconnectClient(client);
        DisconnectClient(*other);
    }
    CNetConnection& connection = *client.Connection;
    if (!connection.RequestData) connection.DisconnectDeadline = GetNow() + g_NetSettings.HandshakeTimeout;
}

void CGameNetServer::OnConnected(SNetServerConnection& client)
{
    if (InfoOf(client).PlayerId == SNetPlayerIdPool::kNone) return LimitNonPlayerConnections(client);
    // after HandshakeTimeout, the connection ends, unless the player's record has come
    client.Connection->DisconnectDeadline = GetNow() + g_NetSettings.HandshakeTimeout;
    if (m_Session.IsServer) ++m_Session.Statistics.Connections;
    const auto& all = GetClients();
    Players.push_back(*std::ranges::find(all, &client, &SNetServerConnectionRef::get));
}

void CGameNetServer::OnDisconnected(SNetServerConnection& client, const CFastString&)
{
    const SNetServerConnectionRef held = [&] {
        const auto player = std::ranges::find(Players, &client, &SNetServerConnectionRef::get);
        return player == Players.end() ? nullptr : *player;
    }();
    std::erase(Players, held);
    if (m_Session.FileTransfer) m_Session.FileTransfer->OnConnectionClosed(*client.Connection);
    KnownLogins.OnDisconnected(client);
    const u8 id = InfoOf(client).PlayerId;
    if (held && m_Session.IsServer && id != SNetPlayerIdPool::kNone) OnPlayerConnectionClosed(m_Session, id);
}

void CGameNetServer::HandleForm(CNetNod& form, SNetServerConnection& client)
{
    const bool isUp = client.Connection->GetStateClass() == CNetConnection::Established;
    if (const auto* const admin = NodAs<CNetFormConnectionAdmin>(&form);
        isUp && admin && admin->Type == ENetAdmin::Value)
        return AnswerInfoRequest(admin->QueryTime, client);
    // A program that tells its player's friends "I am online" disconnects soon after that. So the connection may have
    // ended before this message is handled.
    const bool isGreeting =
        form.IsKindOf(ClassIdOf<CGameNetFormBuddy>) && client.Connection->GetStateClass() == CNetConnection::Ending;
    if (!isUp && !isGreeting) return CNetServer::HandleForm(form, client);
    try {
        if (!OnFormFromClient(m_Session, form, client)) CNetServer::HandleForm(form, client);
    } catch (const CClassicBufferException&) {
        DisconnectClient(client); // the message is damaged, or this client may not send it, or not so often
    }
}

// Runs a remote call of a client. Such calls take the server's time, so a client that makes too many, or sends more
// than 64 KB in one, is disconnected.
bool CGameNetServer::RunRemoteCall(SNetServerConnection& client, const CFastString& request, CFastString* response)
{
    constexpr u32 kMaxBytes = 0x10000;
    SGameConnectionInfo& info = InfoOf(client);
    if (request.size() > kMaxBytes || !info.Calls.Take(GetNow()))
        throw CClassicBufferException{ 0, u"Too many remote calls" };
    return RpcProcessRequest(request, response, info.Caller);
}

void CGameNetServer::HandleFormAtOnce(CNetNod& form, SNetServerConnection& client)
{
    if (!form.IsKindOf(ClassIdOf<CGameNetFormTimeSync>)) return CNetServer::HandleFormAtOnce(form, client);
    const u8 id = InfoOf(client).PlayerId;
    if (id == SNetPlayerIdPool::kNone || !m_Session.IsServer || HasProgramStalled(m_Core)) return;
    NoteTimeSync(m_Session, id);
    CGameNetFormTimeSync answer;
    SendForm(client, answer);
}

void CGameNetServer::OnFormReceived(CNetNod& form, u32 bytes, ENetChannel channel)
{
    CNetServer::OnFormReceived(form, bytes, channel);
    if (m_Session.FileTransfer && form.IsKindOf(ClassIdOf<CNetFileTransferForm>))
        m_Session.FileTransfer->AccountReceived(bytes, channel);
}

// Answers a program that looks for servers. `time` is the clock of that program. If this machine is a server, it sends
// the time back, so that the program can measure the round trip.
void CGameNetServer::AnswerInfoRequest(u32 time, SNetServerConnection& client)
{
    CNetFormConnectionAdmin answer(ENetAdmin::ServerDetails);
    answer.QueryTime = 0xFFFFFFFF;
    if (m_Session.IsServer) {
        CClassicBufferMemory record;
        CClassicArchive archive(record, CClassicArchive::Writes);
        m_Session.ServerInfo->Archive(archive);
        answer.QueryTime = time;
        answer.ServerRecord = std::move(record.Bytes);
    }
    SendForm(client, answer);
}
