/*
 * Sets up, configures and shuts down a session, and gives tools a view of its state. The
 * constructor creates the helpers and registers the calls for each frame, InitNetwork then creates
 * the server's record and loads caches and lists, and ShutdownNetwork undoes this once, with
 * FileTransfer as the mark that it has not run yet. ApplySystemConfig turns the user's settings
 * into Config and Settings, from which the rates are applied. The getters at the end compute their
 * values when asked and return 0, null or an empty list if the object they need is gone.
 */
#include "game/session/network.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/cmd_container.h"
#include "core/commands/cmd_fiber.h"
#include "core/commands/frame_moments.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/profiles/profiles.h"
#include "game/application/translated.h"
#include "game/menus/system_overlay.h"
#include "game/online/master_server.h"
#include "game/online/master_server_session.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/profile/identity.h"
#include "game/session/browser.h"
#include "game/session/file_transfer.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/messages/types.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/server_lists.h"
#include "game/session/tools/bills.h"
#include "game/session/tools/methods.h"
#include "game/session/tools/tunnel.h"
#include "game/session/tuning.h"
#include "game/session/visit.h"
#include "net/http/upnp.h"
#include "system/file.h"

#include <algorithm>
#include <cmath>

// Functions that return a rate or a number of connections, for the client or for the server. SumOfSides adds up the
// results of both.
static constexpr auto kSent = [](const CNetEndpoint& side) { return side.GetSendingRate(); };
static constexpr auto kReceived = [](const CNetEndpoint& side) { return side.GetReceivingRate(); };
template <ENetChannel C>
static constexpr auto kSentBy = [](const CNetEndpoint& side) { return side.GetSendingRateOf<C>(); };
template <ENetChannel C>
static constexpr auto kReceivedBy = [](const CNetEndpoint& side) { return side.GetReceivingRateOf<C>(); };
static constexpr auto kDone = [](const CNetEndpoint& side) { return side.NbrConnectionsDone; };
static constexpr auto kEnding = [](const CNetEndpoint& side) { return side.NbrConnectionsDisconnecting; };

// The rate function is a template argument, so each entry of the class table gets a getter of its
// own without further code.
template <auto Rate> u32 CGameNetwork::SumOfSides() const
{
    return Client && Server ? Rate(*Server) + Rate(*Client) : 0;
}

// Fields with SET go through a setter, which can refuse or adjust what a tool writes. Entries with
// GET are computed at each read. Some names share one getter, such as NbrConnectionsInProgress and
// NbrConnectionsPending, so they show the same number.
MW_CLASS_TABLE(CGameNetwork) = {
    .ClassId = 0x0300F000,
    .Members = {
        FIELD(ServerInfo, SET(SetServerInfo)),
        FIELD(MasterServer, .Access = kRead),
        FIELD(FileTransfer, .Access = kRead),
        VALUE(CFastBuffer<CMwNodRef<CSystemPackDesc>>, PackDescs, .Access = kRead, GET(GetPackDescs)),
        VALUE(CMwNod*, LocationPacksContent, .Access = kRead, GET(GetLocationPacksContent)),
        VALUE(bool, IsMultiInternet, .Access = kRead, GET(IsMultiInternet)),
        VALUE(bool, IsEnabled, .Access = kRead, GET(IsEnabled)),
        FIELD(IsServer, .Access = kRead),
        VALUE(CNetServer*, Server, .Access = kRead, GET(GetServer)),
        VALUE(CNetClient*, Client, .Access = kRead, GET(GetClient)),
        FIELD(OnlineServers, .Access = kRead),
        FIELD(OnlinePlayers, .Access = kRead),
        FIELD(PlayerInfos, .Access = kRead),
        FIELD(PlayingPlayers, .Access = kRead),
        ACTION(FindServers),
        FIELD(UIConfigMgr, .Access = kRead),
        FIELD_AS(VoteDefaultRatio, VoteRules.DefaultRatio),
        FIELD_AS(CallVoteTimeOut, VoteRules.TimeOut),
        VALUE(u32, CallVotePercent, GET(GetCallVotePercent), SET(SetCallVotePercent)),
        FIELD_AS(InCallvote, CallVote.IsOpen, .Access = kRead),
        FIELD_AS(VoteNbYes, CallVote.Yes, .Access = kRead),
        FIELD_AS(VoteNbNo, CallVote.No, .Access = kRead),
        VALUE(CFastBuffer<CFastStringInt>, ChatHistoryText, .Access = kRead, GET(GetChatHistoryText)),
        VALUE(CFastBuffer<u32>, ChatHistoryUid, .Access = kRead, GET(GetChatHistoryUid)),
        VALUE(CFastBuffer<CFastStringInt>, ChatHistoryLines, .Access = kRead, GET(GetChatHistoryLines)),
        FIELD(RecvNetRate, .Access = kRead),
        FIELD(SendNetRate, .Access = kRead),
        VALUE(float, PacketLossRate, .Access = kRead, GET(GetPacketLossRate)),
        VALUE(CFastString, RecvNetRatePretty, .Access = kRead, GET(GetRecvNetRatePretty)),
        VALUE(CFastString, SendNetRatePretty, .Access = kRead, GET(GetSendNetRatePretty)),
        VALUE(u32, CanDoUDP, .Access = kRead, GET(CanDoUDP)),
        VALUE(s32, LatestGamePing, .Access = kRead, GET(GetGamePing)),
        VALUE(s32, LatestHumanPing, .Access = kRead, GET(GetHumanPing)),
        VALUE(float, LatestEpsilon, .Access = kRead, GET(GetLatestEpsilon)),
        VALUE(float, SmoothedEpsilon, .Access = kRead, GET(GetSmoothedEpsilon)),
        VALUE(u32, TotalSendingSize, .Access = kRead, GET(SumOfSides<kSent>)),
        VALUE(u32, TotalReceivingSize, .Access = kRead, GET(SumOfSides<kReceived>)),
        VALUE(u32, TotalHttpReceivingSize, .Access = kRead, GET(GetHttpReceivingRate)),
        VALUE(u32, TotalTcpUdpReceivingSize, .Access = kRead, GET(SumOfSides<kReceived>)),
        VALUE(u32, TcpReceivingSize, .Access = kRead, GET(SumOfSides<kReceivedBy<ENetChannel::Tcp>>)),
        VALUE(u32, UdpReceivingSize, .Access = kRead, GET(SumOfSides<kReceivedBy<ENetChannel::Udp>>)),
        VALUE(u32, TcpSendingSize, .Access = kRead, GET(SumOfSides<kSentBy<ENetChannel::Tcp>>)),
        VALUE(u32, UdpSendingSize, .Access = kRead, GET(SumOfSides<kSentBy<ENetChannel::Udp>>)),
        VALUE(u32, NbrTotalConnection, .Access = kRead, GET(GetConnectionCount)),
        VALUE(u32, NbrConnectionsDone, .Access = kRead, GET(SumOfSides<kDone>)),
        VALUE(u32, NbrConnectionsDisconnecting, .Access = kRead, GET(SumOfSides<kEnding>)),
        VALUE(u32, NbrConnectionsInProgress, .Access = kRead, GET(GetPendingCount)),
        VALUE(u32, NbrConnectionsPending, .Access = kRead, GET(GetPendingCount)),
        VALUE(u32, NbrAcceptPerSecond, .Access = kRead, GET(GetAcceptsPerSecond)),
        VALUE(u32, NbrNewConnectionPerSecond, .Access = kRead, GET(GetConnectsPerSecond)),
    },
};

// The session, as the client of the master server knows it.
struct SGameSessionForMasterServer final : CGameMasterServerSession {
    // Keeps a plain reference. That is enough because the session owns this object, but the master
    // server has to let go of it before the session ends.
    explicit SGameSessionForMasterServer(CGameNetwork& session) : Session(session) {}

    std::vector<CFastString> GetPlayerLogins() const override
    {
        std::vector<CFastString> logins;
        for (const auto& player : Session.PlayerInfos) logins.push_back(player->GetLogin());
        return logins;
    }
    void OnPlayerOnlineInfos(const SGamePlayerOnlineInfos& infos) override { Session.OnPlayerOnlineInfos(infos); }
    // The master server sends each letter only once, so the profile is saved before the player hears of new letters.
    void OnNewMessages() override
    {
        if (CGamePlayerProfile* const profile = GetSignedInOrCurrentProfile()) SaveNewLetters(*profile);
        // The letters are saved even without an application; only the tool bar needs one.
        if (Session.App) Session.App->SystemOverlay->SetToolBarForced(true, CGameSystemOverlay::kForcedByNewMessages);
    }
    void OnSessionRenewalRefused(const CFastStringInt& reason) override
    {
        Session.PlayersUI->ShowServerChat(Translated(u"You are not connected to an online account.") + u" " + reason);
    }

    CGameNetwork& Session;
};

// Members are initialised in the order of their declaration in the class, not of this list.
// PlayersUI must stay declared before UIConfigMgr, which takes its pointer, and the helpers that
// get `*this` here receive a session that is not complete yet.
CGameNetwork::CGameNetwork(CGameMasterServer* masterServer, CGameCtnApp* app)
    : App(app), MasterServer(masterServer), PackManager(CSystemPackManager::s_Instance), UPnP(new CNetUPnP),
      Commands(new CMwCmdContainer), Members(new SGameNetMembers), Lists(new SGameServerLists),
      Browser(new CGameServerBrowser(*this)), PlayersUI(new CGamePlayersUI(*this)),
      UIConfigMgr(new CGamePlaygroundUIConfigMgr(PlayersUI.get())), Tunnel(new CGameTunnel(*this)),
      Bills(new CGameBills(*this)), m_SessionForMasterServer(new SGameSessionForMasterServer(*this))
{
    constexpr u16 kServerPort = 2350;
    // These ports hold until ApplySystemConfig replaces them.
    Config.TcpPort = Config.UdpPort = kServerPort;
    Config.FormTypes = GetGameFormTypes();
    // Pending players are handled at a moment of their own, apart from the rest of the work of a
    // frame in Tick.
    Commands->AddFastCall(MwBind<&CGameNetwork::HandlePendingPlayers>(*this), kMomentInputRouting);
    Commands->AddFastCall(MwBind<&CGameNetwork::Tick>(*this), kMomentSession);
    FileTransfer = new CGameNetFileTransfer(*this);
    // The master server gets a plain pointer to an object that this session owns, so
    // ShutdownNetwork has to clear it.
    if (MasterServer) MasterServer->GameSession = m_SessionForMasterServer.get();
    InstallGameHandshake();
    RegisterToolMethods(*this);
}

CGameNetwork::~CGameNetwork()
{
    // Virtual calls no longer reach derived classes here, and the qualified name makes that plain.
    // A derived class that has to shut down more must do so before this destructor runs. After an
    // earlier shutdown, the call returns at once.
    CGameNetwork::ShutdownNetwork();
    // UIConfigMgr is held by reference and may outlive the session, so it must not keep a pointer
    // to it.
    UIConfigMgr->Session = nullptr;
}

// Must run before ShutdownNetwork, because it uses FileTransfer without a check.
void CGameNetwork::ApplySystemConfig(const CSystemConfig& config)
{
    // A port has 16 bits: 65535 is kept, while 70000 would be cut to 4464 and is replaced by the
    // usual port instead. 0 is passed on as it is.
    const auto toPort = [](u32 port, u16 usual) { return port > 0xFFFF ? usual : u16(port); };
    // Lower limits for the user's rates: a download rate of 1000 becomes 6272, while 8000 stays.
    constexpr u32 kSlowestDownload = 6272, kSlowestUpload = 3584;
    Config.TcpPort = Config.UdpPort = toPort(config.NetworkServerPort, 2350);
    Config.ClientTcpPort = Config.ClientUdpPort = toPort(config.NetworkClientPort, 0);
    Config.P2PPort = toPort(config.NetworkP2PServerPort, 3450);
    Config.BindAddress = {};
    // Replaces the whole struct. A setting that is not named here, such as AllowsSpectatorRelays,
    // goes back to its default with each call.
    Settings = { .AreApplied = true,
                 .DownloadRate = std::max(config.NetworkDownloadRate, kSlowestDownload),
                 .UploadRate = std::max(config.NetworkUploadRate, kSlowestUpload),
                 .FurtherSearchPorts = config.NetworkServerBroadcastLength,
                 .UsesUPnP = config.NetworkUseNatUPnP,
                 .PublishesLocalAddress = config.NetworkForceUseLocalAddress,
                 .ForcedPublicAddress = config.NetworkForceServerAddress,
                 .BlackListUrl = config.BlackListUrl,
                 .AllowsUpload = config.FileTransferEnableUpload,
                 .AllowsDownload = config.FileTransferEnableDownload };
    if (MasterServer) MasterServer->ApplySystemConfig(&config);
    FileTransfer->SetKindSwitches(&config);
    // Comes after the assignment to Settings, so that the new rates are in place.
    ApplyNetRates(*this);
}

void CGameNetwork::InitNetwork(CSystemFids* cacheFolder, u64 cacheBytes)
{
    constexpr u32 kFirstBandwidth = 10240;
    // The record comes from a pure virtual method of the derived class, so it cannot be created in
    // the constructor. The master server gets the same record, not one of its own.
    ServerInfo = CreateServerInfo();
    if (MasterServer) MasterServer->ServerInfo = ServerInfo.Get();
    ApplyNetRates(*this);
    // Without a folder or a pack manager, the cache is not loaded and FileTransfer gets no pack
    // manager. Otherwise the cache is loaded and rescanned before FileTransfer is attached to it.
    if (cacheFolder && PackManager) {
        PackManager->SetCacheFolder(cacheFolder, cacheBytes);
        PackManager->LoadCache();
        PackManager->RescanCache();
        FileTransfer->AttachPackManager(*PackManager, cacheFolder, kFirstBandwidth);
    }
    m_PlayerInfosCheckTime = m_ServerInfoTime = 0;
    Lists->Black.LoadDefault();
    Lists->Guests.LoadDefault();
    // Tells ShutdownNetwork that the lists may be saved. Without this mark, a session that never
    // loaded them would save empty lists over the user's.
    m_HasLoadedBlackAndGuestLists = true;
}

void CGameNetwork::ShutdownNetwork()
{
    // FileTransfer exists from the constructor until the first shutdown, so it serves as the mark.
    // The destructor relies on this when the application has already shut the network down.
    if (!FileTransfer) return; // the network is shut down already
    // The client exists only while networking is enabled, so without it there is no game to leave
    // and nothing to disable.
    if (Client) {
        SetIsServer(*this, false);
        IsInNetworkGame = false;
        EnableNetwork(*this, false);
    }
    Visit = nullptr;
    ClearPlayerLists(*this);
    // The exchange clears the mark in the same step, so the lists are saved once for each time
    // they are loaded.
    if (std::exchange(m_HasLoadedBlackAndGuestLists, false)) {
        Lists->Black.SaveDefault();
        Lists->Guests.SaveDefault();
    }
    // Queries end before the lists that hold the found servers are emptied. OnlineServers goes
    // first, because it only links to records that OnlinePlayers keeps.
    Browser->CancelServerQueries();
    OnlineServers.clear();
    OnlinePlayers.clear();
    if (m_Search) m_Search->Stop();
    Bills->Clear();
    FileTransfer = nullptr;
    if (MasterServer) {
        // Cleared before Shutdown, so that the master server cannot call back into a session that
        // is being taken apart, and keeps no dangling pointer if someone else still holds it.
        MasterServer->GameSession = nullptr;
        MasterServer->Shutdown();
        MasterServer = nullptr;
    }
    // The cache is saved while the link is still set. From here on GetPackDescs returns an empty
    // list.
    if (PackManager) PackManager->SaveCache();
    PackManager = {};
}

void CGameNetwork::ApplyNetworkTuning(const SGameNetTuning& tuning)
{
    // A copy, not a reference: the next line overwrites the global, and the earlier builds are
    // still needed below.
    const SGameNetTuning former = g_GameNetTuning;
    g_GameNetTuning = tuning;
    // Parts of the tuning are copied into globals of the network code, so they apply to the whole
    // process and not only to this session. A later change of g_GameNetTuning alone would not
    // reach them.
    g_NetSettings = tuning.Network;
    g_NetTransferParams = tuning.Transfers;
    CNetHttpClient::s_Timeout = tuning.WebStallTime;
    // MinClientBuild and MinServerBuild do not change any more once they are set.
    if (!former.MinClientBuild.empty()) g_GameNetTuning.MinClientBuild = former.MinClientBuild;
    if (!former.MinServerBuild.empty()) g_GameNetTuning.MinServerBuild = former.MinServerBuild;
}

bool CGameNetwork::IsServerInfoReady(const CGameNetServerInfo& serverToList) const
{
    // IsServer is false if the record is that of a player, not of a server.
    return serverToList.QuickInfoReceived && serverToList.IsKindValid() && serverToList.IsServer();
}

// The reason is translated too, and then takes the place of %1 in the translated sentence. The
// text waits in ErrorText until the menus show it.
void CGameNetwork::OnConnectFailed(const CFastString& reason)
{
    const std::u16string_view text = CClassicI18n::s_Instance.Translate(u"Could not connect: \n%1");
    ErrorText = FormatArgs(text, { CClassicI18n::s_Instance.Translate(FromUtf8(reason)) });
    IsConnectionGone = true;
}

void CGameNetwork::OnAnswer(const SGameAnswerData& answer)
{
    // The id that the server has given goes to both the player's record and FileTransfer, which
    // must agree. LocalPlayer has to exist by now. The variables of PlayersUI are reset, so that
    // none remain from an earlier game.
    LocalPlayer->SetPlayerId(answer.PlayerId);
    PlayersUI->Variables.Reset();
    FileTransfer->PlayerUId = answer.PlayerId;
}

void CGameNetwork::ReadServerInfoKeepingLocal(CClassicArchive& archive, EServerInfoUpdate kind)
{
    // ArchiveState reads into the same record, so the own setting for votes is set aside first.
    // The rates need no copy, because Settings still has them.
    const bool hasVotes = ServerInfo->CallVoteEnabled;
    ServerInfo->ArchiveState(archive, kind);
    ServerInfo->CallVoteEnabled = hasVotes;
    ServerInfo->SetRates(Settings.DownloadRate, Settings.UploadRate);
}

// Wraps the free function in a member, so that the constructor can bind it to this session.
void CGameNetwork::HandlePendingPlayers() { ProcessPendingPlayers(*this); }

// Members for tools

void CGameNetwork::SetServerInfo(CGameNetServerInfo* server)
{
    // A tool can replace the record but not remove it, since other methods use ServerInfo without
    // a check.
    if (!server) return;
    ServerInfo = server;
    if (IsServer) ServerInfo->RefreshKind();
}

// Rebuilds the list at each call and returns a reference to the member that holds it, because the
// tools need an object that outlives the call. The next call changes the contents under an older
// reference.
const CFastBuffer<CMwNodRef<CSystemPackDesc>>& CGameNetwork::GetPackDescs() const
{
    m_AllPackDescs.clear();
    if (PackManager) m_AllPackDescs.assign(PackManager->PackDescs.begin(), PackManager->PackDescs.end());
    return m_AllPackDescs;
}

// True only while the connection stands; a master server that merely exists is not enough.
bool CGameNetwork::IsMultiInternet() const { return MasterServer && MasterServer->IsConnected; }
CNetServer* CGameNetwork::GetServer() const { return Server.Get(); }
CNetClient* CGameNetwork::GetClient() const { return Client.Get(); }

void CGameNetwork::FindServers()
{
    // At most one search runs at a time: a new one stops the former and takes its place. The
    // reference in m_Search also lets ShutdownNetwork stop it.
    if (m_Search) m_Search->Stop();
    m_Search = new CMwCmdFiber(Browser->FindServers());
    m_Search->SelectBuffer(kMomentUpdate);
    m_Search->Start();
}

// Returns 0 also for a negative VoteRules.DefaultRatio, which disables all votes that have no ratio of their own.
u32 CGameNetwork::GetCallVotePercent() const
{
    // Rounds to the nearest percent: 0.625 gives 62.5 + 0.5 = 63. The ratio is raised to 0 first,
    // because a negative number cannot be converted to u32.
    return u32(std::floor(std::max(VoteRules.DefaultRatio, 0.f) * 100 + 0.5f));
}
// With a ratio of -1 the percentage reads 0, and writing 0 keeps -1. In the same way, 0.625 reads
// as 63 and survives when 63 is written back. Another number replaces the ratio: 60 gives 0.6, and
// 150 is limited to 1.
void CGameNetwork::SetCallVotePercent(const u32& percent)
{
    // A menu that shows the percentage may also write it back unchanged. A ratio that forbids votes must then stay.
    if (percent != GetCallVotePercent()) VoteRules.DefaultRatio = float(std::min(percent, 100u) * 0.01);
}

// The mean of the slots that hold a measurement. Soon after the start, two values of 2 and 4 give
// 3; dividing by all ten slots would give 0.6. With no measurement the result is 0, which avoids a
// division by zero.
float CGameNetwork::GetPacketLossRate() const
{
    float sum = 0;
    u32 count = 0;
    for (size_t i = 0; i < PacketLoss.Times.size(); ++i) {
        if (PacketLoss.Times[i] == SMeasuredPacketLoss::kNoTime) continue;
        sum += PacketLoss.Percent[i];
        ++count;
    }
    return count ? sum / float(count) : 0;
}

// Puts "$f00" before a rate that is below `enough`: with a limit of 4, a rate of 3 gives "$f003"
// and 4 gives "4".
static CFastString PrettyRate(u32 rate, u32 enough) { return (rate < enough ? "$f00" : "") + std::to_string(rate); }
CFastString CGameNetwork::GetRecvNetRatePretty() const { return PrettyRate(RecvNetRate, 4); }
CFastString CGameNetwork::GetSendNetRatePretty() const { return PrettyRate(SendNetRate, 2); }

// Returns 1 or 0. There may be a client without a main connection, so both are checked before
// UdpOk is read.
u32 CGameNetwork::CanDoUDP() const
{
    return Client && Client->GetMainConnection() && Client->GetMainConnection()->UdpOk;
}
// The four getters from here on return 0 without a client, so a reader cannot tell that from a
// measured 0.
s32 CGameNetwork::GetGamePing() const { return Client ? Client->TimeSync.GamePing : 0; }
s32 CGameNetwork::GetHumanPing() const { return Client ? Client->TimeSync.HumanPing : 0; }
float CGameNetwork::GetLatestEpsilon() const { return Client ? Client->TimeSync.LatestEpsilon : 0; }
float CGameNetwork::GetSmoothedEpsilon() const { return Client ? Client->TimeSync.SmoothedEpsilon : 0; }
// This rate is taken from the master server, so SumOfSides, which asks only Client and Server,
// does not contain it.
u32 CGameNetwork::GetHttpReceivingRate() const { return MasterServer ? MasterServer->GetReceivingRate() : 0; }
// Counts the connections of the client and the clients of the server: 1 and 5 give 6. As in
// SumOfSides, both sides must exist.
u32 CGameNetwork::GetConnectionCount() const
{
    return Client && Server ? Client->GetConnectionCount() + u32(Server->GetClients().size()) : 0;
}
u32 CGameNetwork::GetPendingCount() const { return Client ? Client->NbrConnectionsPending : 0; }
// Accepted connections are counted by the server and those it opens itself by the client, so these
// two getters each need only one side.
u32 CGameNetwork::GetAcceptsPerSecond() const { return Server ? Server->GetNewConnectionCount() : 0; }
u32 CGameNetwork::GetConnectsPerSecond() const { return Client ? Client->GetNewConnectionCount() : 0; }
