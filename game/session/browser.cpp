/*
 * Searches for servers, asks them for their data, and sends the request to join one. A search
 * sends questions to a range of ports, and AddLanServer makes a record for each new answer and
 * opens a query, which is a connection of its own listed in m_Queries. The query ends in
 * HandleQueryAnswer or HandleQueryFailure, and both lead to UpdateListing. OnlinePlayers holds the
 * records and so keeps them alive, while OnlineServers only links to those that are shown.
 * m_ServerToJoin may outlive a search, and its query can stay open for pings.
 */
#include "game/session/browser.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "game/online/master_server.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/game_client.h"
#include "game/session/network.h"
#include "game/session/role.h"
#include "game/session/tuning.h"
#include "net/form/timed.h"
#include "net/socket/address.h"
#include "platform/networks.h"
#include "system/engine.h"

#include <algorithm>

// Times the search. Round trips use the client's clock instead, because the time that a server
// sends back was taken from it.
static u32 BrowserNow() { return CMwCmdBufferCore::s_Instance->Timer.NowMs; }

// Returns the time since `sent`, or 0 if the engine's clock was set back in between, as CMwTimer::AdvanceBy may do.
static u32 GetRoundTrip(const CGameNetClient& client, u32 sent)
{
    // The subtraction also works when the counter overflows: sent at 0xFFFFFFF0 and back at 0x10
    // gives 32 ms. If the clock was set back from 1000 to 900, the result is -100 as a signed
    // number, and so counts as 0.
    const u32 trip = client.GetNow() - sent;
    return s32(trip) < 0 ? 0 : trip;
}

// Searches at one address or, for kBroadcastAddress, in all networks of this computer. It goes on
// over many frames, so `destination` is a copy: a reference could outlive the caller's variable.
CMwRoutine CGameServerBrowser::FindServers(SSockAddr destination)
{
    for (const auto& server : m_Session.OnlinePlayers) CancelQuery(*server);
    m_Session.OnlineServers.clear();
    m_Session.OnlinePlayers.clear();
    // Has to be done apart from the loop above, as this record may come from an older search and
    // no longer be in OnlinePlayers.
    ForgetServerToJoin();
    m_SearchStart = BrowserNow();
    const u32 first = m_Session.Config.UdpPort;
    // Keeps the ports within 16 bits: 65530 and 10 further ones end at 65535. The loop counts in
    // u32, because a u16 would wrap to 0 after 65535 and the loop would not end.
    const u32 last = std::min(first + m_Session.Settings.FurtherSearchPorts, 0xFFFFu);
    std::vector<u32> places{ destination.Ip };
    if (destination.Ip == kBroadcastAddress) {
        places = ListBroadcastAddresses(); // kBroadcastAddress alone reaches only the network of the default route
        // servers on this computer are found even without a network
        places.insert(places.end(), { kBroadcastAddress, kLoopbackAddress });
    }
    // Looks at the client again for each port, because it may have gone while the routine was
    // waiting for the next frame.
    for (u32 port = first; port <= last && m_Session.Client; ++port) {
        for (const u32 ip : places) m_Session.Client->QuerySessions({ ip, u16(port) });
        const u32 sent = BrowserNow();
        while (BrowserNow() - sent < g_GameNetTuning.SearchPortInterval) co_await NextFrame();
    }
}

// Returns the place of the record in OnlineServers, which holds only until that list changes. Port
// 0 stands for any port when looking for a known server, and for the configured TCP port when
// adding a new one.
u32 CGameServerBrowser::AddServerAddress(const SSockAddr& address)
{
    auto& servers = m_Session.OnlineServers;
    const auto known = std::ranges::find_if(servers, [&](const auto& each) {
        return each->Address.Ip == address.Ip && (address.Port == 0 || each->Address.Port == address.Port);
    });
    if (known != servers.end()) {
        // clears the name, because another server may have this address by now
        (*known)->SetNames({}, (*known)->TitleIdName);
        return u32(known - servers.begin());
    }
    const CMwNodRef<CGameNetServerInfo> server = m_Session.CreateServerInfo();
    server->SetAddress({ address.Ip, address.Port ? address.Port : m_Session.Config.TcpPort });
    server->UpdateServerInfo();
    // This list holds the record. The entry in `servers` is only a link, and would be left empty
    // when `server` goes out of scope.
    m_Session.OnlinePlayers.push_back(server);
    servers.push_back(server.Get());
    return u32(servers.size() - 1);
}

void CGameServerBrowser::AddLanServer(CNetServerInfo& answer)
{
    constexpr u32 kSearchTime = 3000;
    constexpr size_t kMaxQueries = 250; // each query takes a connection
    auto& servers = m_Session.OnlinePlayers;
    const SSockAddr& address = answer.RemoteTcp;
    const bool isKnown = std::ranges::any_of(servers, [&](const auto& each) { return each->Address == address; });
    // The 3 s count from the start of the whole search and not from the question to each port, so
    // later answers are dropped.
    if (BrowserNow() - m_SearchStart > kSearchTime || isKnown || m_Queries.size() >= kMaxQueries) return;
    // A server on this computer may answer at several addresses. The port tells whether it is the same one.
    const auto isHere = [own = ListHostAddresses()](const SSockAddr& place) {
        return SockAddrIsLoopback(place) || std::ranges::find(own, place.Ip) != own.end();
    };
    // For example, a server may answer first from the loopback address and then from the
    // computer's address in the network, both with the same port. The later answer replaces the
    // earlier record. With different ports, they are two servers.
    const auto former = std::ranges::find_if(servers, [&](const auto& each) {
        return each->Address.Port == address.Port && isHere(each->Address) && isHere(address);
    });
    // the player has chosen this server, so its record stays
    if (former != servers.end() && former->Get() == m_ServerToJoin.Get()) return;
    if (former != servers.end()) Forget(**former);
    const CMwNodRef<CGameNetServerInfo> server = m_Session.CreateServerInfo();
    server->CopyFromServerInfo(answer);
    // Must come before Query. If the connection fails at once, Query already calls UpdateListing,
    // which shows only records that it finds in OnlinePlayers.
    servers.push_back(server);
    m_Session.OnServerInfoUpdated(*server, true);
    Query(*server);
}

void CGameServerBrowser::Forget(CGameNetServerInfo& server)
{
    // Keeps the record alive to the end of the function, as the list below may hold the last other
    // reference to it.
    const CMwNodRef<CGameNetServerInfo> held(&server);
    CancelQuery(server);
    if (m_ServerToJoin.Get() == &server) ForgetServerToJoin();
    std::erase_if(m_Session.OnlineServers, [&](const auto& each) { return each.Get() == &server; });
    std::erase(m_Session.OnlinePlayers, held);
}

// Queries

static auto IsQueryBy(const CNetConnection& connection)
{
    // Refers to `connection` without holding it, so use the result at once and do not store it.
    return [&](const auto& query) { return query.Connection.Get() == &connection; };
}

// A server has at most one query, so an earlier one is cancelled first. A connection that fails at
// once does not enter m_Queries, and the server counts as unanswered. Needs m_Session.Client.
void CGameServerBrowser::Query(CGameNetServerInfo& server)
{
    CancelQuery(server);
    const CMwNodRef<CNetConnection> connection(&m_Session.Client->Connect(*server.ServerInfo, nullptr));
    if (!connection->IsUsable()) return SetUnanswered(server, {});
    m_Queries.push_back({ &server, connection });
}

void CGameServerBrowser::CancelQuery(const CGameNetServerInfo& server)
{
    const auto query = std::ranges::find(m_Queries, &server, [](const SQuery& each) { return each.Server.Get(); });
    if (query == m_Queries.end()) return;
    // Takes its own reference, because erasing the entry destroys the one in it before Disconnect
    // needs the connection.
    const CMwNodRef<CNetConnection> connection = query->Connection;
    m_Queries.erase(query); // erased first, because the end of a connection in this list counts as a failed query
    if (m_Session.Client) m_Session.Client->Disconnect(connection.Get());
}

// The loop ends because each call removes the entry that it was given the server of.
void CGameServerBrowser::CancelServerQueries()
{
    ForgetServerToJoin();
    while (!m_Queries.empty()) CancelQuery(*m_Queries.back().Server);
}

bool CGameServerBrowser::IsQuery(const CNetConnection& connection) const
{
    return std::ranges::any_of(m_Queries, IsQueryBy(connection));
}

void CGameServerBrowser::OnQueryEstablished(CNetConnection& connection)
{
    CNetFormConnectionAdmin question(ENetAdmin::Value);
    question.QueryTime = m_Session.Client->GetNow(); // the server sends this value back
    m_Session.Client->Send(question, &connection);
}

// Returns whether the connection was a query at all, so true also for a damaged or missing answer.
// `sent` is the time that OnQueryEstablished put into the question.
bool CGameServerBrowser::HandleQueryAnswer(CNetConnection& connection, u32 sent, std::vector<u8> record)
{
    constexpr u32 kNoAnswer = 0xFFFFFFFF;
    const auto query = std::ranges::find_if(m_Queries, IsQueryBy(connection));
    if (query == m_Queries.end()) return false;
    // Held from here on, because CancelQuery erases the entry, after which `query` must not be
    // used.
    const CMwNodRef<CGameNetServerInfo> server = query->Server;
    // The query normally ends with its answer. It stays open only for the server to join, if
    // QueryServer was told to stay in touch, so that PingServer has a connection to use.
    if (!m_StaysInTouch || server.Get() != m_ServerToJoin.Get()) CancelQuery(*server);
    if (sent == kNoAnswer) return SetUnanswered(*server, {}), true;
    const SSockAddr address = server->Address; // the address at which the server was reached
    // Taken before the answer is read, because Archive overwrites the names in the record.
    const CFastString listedName = IsPlayingOnInternet(m_Session) ? server->NetHostName : "";
    CClassicBufferMemory buffer(std::move(record));
    buffer.HidesDamageFromLog = true;
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    try {
        server->Archive(archive);
    } catch (const CClassicBufferException&) {
        // Reading may have stopped halfway and left a foreign address in the record, so the known
        // one is put back here too.
        server->SetAddress(address);
        return SetUnanswered(*server, {}), true;
    }
    server->SetAddress(address);
    if (!listedName.empty()) server->SetNames(listedName, server->TitleIdName); // the name that the master server knows
    server->UpdateServerInfo();
    server->RoundTrip = GetRoundTrip(*m_Session.Client, sent);
    const CFastString& version = server->ServerInfo->GameVersion;
    // A server that names no version is taken to fit. With another version it stays in the list,
    // but with the reason why it cannot be joined.
    const bool isOurs = version.empty() || version == m_Session.GameVersion;
    server->CannotJoinReason = isOurs ? "" : "Your exe version does not match the server version.";
    UpdateListing(*server, false);
    return true;
}

bool CGameServerBrowser::HandleQueryFailure(CNetConnection& connection, const CFastString& reason)
{
    const auto query = std::ranges::find_if(m_Queries, IsQueryBy(connection));
    if (query == m_Queries.end()) return false;
    const CMwNodRef<CGameNetServerInfo> server = query->Server;
    // Erased without Disconnect, since the connection has already ended. `server` keeps the record
    // for the call below.
    m_Queries.erase(query);
    SetUnanswered(*server, reason);
    return true;
}

// Marks the data as received although none came, so that the server counts as done and not as
// still being asked.
void CGameServerBrowser::SetUnanswered(CGameNetServerInfo& server, const CFastString& reason)
{
    server.QuickInfoReceived = true;
    server.RoundTrip = CGameNetServerInfo::kNoRoundTrip;
    server.CannotJoinReason = reason;
    UpdateListing(server, false);
}

void CGameServerBrowser::UpdateListing(CGameNetServerInfo& server, bool isNew)
{
    auto& shown = m_Session.OnlineServers;
    // Drops the links whose records are gone, so that only living records remain to be compared
    // and shown.
    std::erase_if(shown, [](const auto& each) { return !each; });
    const auto place = std::ranges::find(shown, &server, &CMwNodLink<CGameNetServerInfo>::Get);
    // `server` may be the record of an older search, if the player wants to join that server. An old record does not
    // come back into the list, because the new search makes a record of its own.
    const bool isKnown =
        std::ranges::any_of(m_Session.OnlinePlayers, [&](const auto& each) { return each.Get() == &server; });
    // The list follows this value both ways: a record that becomes ready is added once, and one
    // that is no longer ready is taken out.
    const bool isReady = isKnown && m_Session.IsServerInfoReady(server);
    if (isReady && place == shown.end()) shown.push_back(&server);
    if (!isReady && place != shown.end()) shown.erase(place);
    m_Session.OnServerInfoUpdated(server, isNew);
}

// Joining a server.

void CGameServerBrowser::QueryServer(CGameNetServerInfo& serverToJoin, bool staysInTouch)
{
    // The measured times belong to one server, so they must not mix with those of the next.
    RoundTrips.clear();
    m_StaysInTouch = staysInTouch;
    m_Session.ServerInfo->State = m_Session.ServerInfo->ChallengeSequenceNumber = 0;
    m_Session.IsPlayingOrWatchingGuest = false;
    if (!m_Session.Client) return;
    // Set before the query starts, because HandleQueryAnswer compares with it to decide whether
    // the connection stays open.
    m_ServerToJoin = &serverToJoin;
    Query(serverToJoin);
}

// Returns null if the server has no open query. A null `server` finds nothing, as each entry has a
// server.
CNetConnection* CGameServerBrowser::FindQuery(const CGameNetServerInfo* server) const
{
    const auto query = std::ranges::find(m_Queries, server, [](const SQuery& each) { return each.Server.Get(); });
    return query == m_Queries.end() ? nullptr : query->Connection.Get();
}

bool CGameServerBrowser::IsConnectedToServerToJoin() const
{
    const CNetConnection* const connection = FindQuery(m_ServerToJoin.Get());
    return connection && connection->State > CNetConnection::Connecting;
}

// Returns false if the query has ended, which happens at its answer unless QueryServer was called
// with staysInTouch.
bool CGameServerBrowser::PingServer(bool viaTcp)
{
    CNetConnection* const connection = FindQuery(m_ServerToJoin.Get());
    CNetFormPing ping(false, viaTcp);
    return connection && m_Session.Client->Send(ping, connection);
}

void CGameServerBrowser::OnPingAnswered(const CNetConnection& connection, u32 sent)
{
    const auto query = std::ranges::find_if(m_Queries, IsQueryBy(connection));
    // Pings of other queries are ignored, as RoundTrips describes only the server to join.
    if (query != m_Queries.end() && query->Server.Get() == m_ServerToJoin.Get())
        RoundTrips.push_back(GetRoundTrip(*m_Session.Client, sent));
}

void CGameServerBrowser::ForgetServerToJoin()
{
    if (m_ServerToJoin) CancelQuery(*m_ServerToJoin);
    m_ServerToJoin = {};
}

// Makes an id that tells nothing about the player, from `joinCount` and the session at the master server.
static SSha256 MakePlayerUid(u32 joinCount, const CGameMasterServer* masterServer)
{
    // The count takes eight hexadecimal digits, so 26 becomes "0000001a", followed by the session.
    // Without a master server, the count stands alone.
    CFastString text = Format("%.8x", joinCount) + (masterServer ? masterServer->Session : CFastString());
    std::ranges::transform(text, text.begin(), [](char c) { return 'A' <= c && c <= 'Z' ? char(c + 32) : c; });
    if (CNetMasterServer::s_UsesSha256) return ComputeSha256(text);
    // MD5 gives 16 bytes, so the second half of the 32 stays zero.
    SSha256 uid = {};
    std::ranges::copy(ComputeMd5(text), uid.begin());
    return uid;
}

static std::vector<u8> ToBytes(const CFastString& text) { return { text.begin(), text.end() }; }

// Returns false only for a wrong title. True does not mean that the player is in: the request may
// just have been sent, and the answer comes later. Without a client, nothing is sent and the
// result is still true.
bool CGameServerBrowser::JoinServer(CGameNetServerInfo& server, EGameRole role, const CFastString& password)
{
    if (server.TitleIdName != GetCurrentTitleId()) {
        m_Session.IsConnectionGone = true;
        m_Session.ErrorText = u"Wrong title.";
        return false;
    }
    CGameNetServerInfo& joined = *m_Session.ServerInfo;
    joined.AdvertisingSuffix = server.AdvertisingSuffix;
    joined.State = joined.ChallengeSequenceNumber = 0;
    m_Session.IsPlayingOrWatchingGuest = false;
    if (!m_Session.Client) return true;

    CGameNetPlayerInfo& local = *m_Session.LocalPlayer;
    const CGameMasterServer* const masterServer = m_Session.MasterServer.Get();
    const auto request = std::make_shared<SGameRequestData>();
    request->Login = local.GetLogin();
    request->PasswordProof = MakeCheckValue(password);
    request->Role = role;
    request->NetVersion = m_Session.GameVersion;
    request->ExeBuild = Format("v%s (%s)", CSystemEngine::kBuildDate, CSystemEngine::s_Version.c_str());
    if (masterServer) {
        CFastString key;
        // The key is exported as Base64 text, but the request carries raw bytes. The two
        // signatures below are bytes already.
        Base64Decode(masterServer->AccountKey.Export(CRsaKey::PublicKey), &key);
        request->PublicKey = ToBytes(key);
        request->LoginCertificate = ToBytes(masterServer->LoginSignature);
        request->CertificateSignature = ToBytes(masterServer->CertificateSignature);
        // Tells the server which of the master server's keys to check the certificate with.
        request->KeyId = masterServer->CertificateKeyId;
    }
    // The count rises with each attempt, so two attempts in the same session get different ids.
    request->PlayerUid = MakePlayerUid(++m_JoinCount, masterServer);
    // These flags record the wish before the server has agreed. A referee has no player's place
    // and counts as a spectator too, so the three become false, true and true.
    local.HasPlayerPlace = role == EGameRole::Player;
    local.WishSpectator = role != EGameRole::Player;
    local.IsReferee = role == EGameRole::Referee;
    // IsMain sets this connection apart from the queries, which also go through Connect but carry
    // no request.
    m_Session.Client->Connect(*server.ServerInfo, request, { .TestUdp = m_Session.Config.UseUdp, .IsMain = true });
    return true;
}
