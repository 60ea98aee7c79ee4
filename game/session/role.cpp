/*
 * Moves this machine between the roles of guest, host and relay, and keeps the things that depend
 * on the role in step: player ids, the published address, the router's ports, rates and the way of
 * remote calls. EnableNetwork makes or drops `Server` and `Client` as a pair, and a null `Client`
 * means that the network is off. SetHosting goes through SetIsServer, while StartRelay makes a
 * server of a machine that stays a guest of another one. LeaveServer and OnDisconnected clear away
 * what belonged to the joined server. KeepReachable is made for repeated calls and publishes the
 * address again when it changes. The functions at the end answer questions about the resulting
 * state.
 */
#include "game/session/role.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/cmd_container.h"
#include "game/application/ctn_app.h"
#include "game/hud/ui_config_mgr.h"
#include "game/online/master_server.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/browser.h"
#include "game/session/file_transfer.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/network.h"
#include "game/session/play/chat.h"
#include "game/session/play/players_ui.h"
#include "game/session/players.h"
#include "game/session/sending.h"
#include "game/session/server_lists.h"
#include "game/session/server_log.h"
#include "game/session/tools/bills.h"
#include "game/session/tools/status.h"
#include "game/session/tools/tunnel.h"
#include "game/session/tools/votes.h"
#include "game/session/tuning.h"
#include "net/http/upnp.h"
#include "net/remote/server_calls.h"
#include "net/socket/address.h"
#include "script/traits/storage.h"

#include <algorithm>

static constexpr const char* kServerTarget = "kvz://server"; // the target of remote calls to the game's server

// True also means that `MasterServer` is not null, and callers use the pointer on the strength of
// this.
static bool IsConnectedToMasterServer(const CGameNetwork& session)
{
    return session.MasterServer && session.MasterServer->IsConnected;
}

// Registers the same target name for both roles, so callers need not know whether the server is
// this machine or another one.
static void RouteRemoteCalls(CGameNetwork& session, bool toServer)
{
    // Calls of the host itself run with all rights, without a login.
    const auto runHere = [](u32 handle, const CFastString&, const CFastString& request) {
        SRpcUser host{ .Level = kRpcSuperAdmin };
        CFastString response;
        // A request that fails still counts as delivered: its failure travels in the answer, and
        // the transport returns true.
        const bool isDone = RpcProcessRequest(request, &response, host);
        RpcDeliverAnswer(handle, isDone, response);
        return true;
    };
    if (toServer) return RpcRegisterTransport(kServerTarget, runHere);
    // The function holds a reference to the session and looks up `Client` at each call, because
    // the client can be gone by then. EnableNetwork removes the registration when the network goes
    // off.
    RpcRegisterTransport(kServerTarget, [&session](u32 handle, const CFastString&, const CFastString& request) {
        return session.Client && session.Client->CallRpc(handle, request);
    });
}

// Opens the ports, or opens them again. The server then has the address that `Config.BindAddress` names, or else one of
// the computer's own.
static bool OpenPorts(CGameNetwork& session, EPorts ports)
{
    // A copy, so that asking for any ports does not overwrite the ports in the session's settings.
    SNetSessionConfig config = session.Config;
    // Port 0 lets the system choose a free port.
    if (ports == EPorts::Any)
        config.TcpPort = config.UdpPort = config.P2PPort = config.ClientTcpPort = config.ClientUdpPort = 0;
    // The server starts first, and nothing here stops it if the client then fails. StartSides
    // drops both in that case; EnableNetwork tries again with any ports.
    if (!session.Server->Start(false, config) || !session.Client->Start(config)) return false;
    CNetServerInfo& info = *session.Server->Info;
    const u32 told = config.BindAddress.Ip;
    // The ports come from `info` and not from the settings, because the system may have chosen
    // them.
    if (told != 0 && told != info.LocalTcp.Ip) info.SetAddresses(told, info.LocalTcp.Port, info.LocalUdp.Port);
    return true;
}

static bool StartSides(CGameNetwork& session, EPorts ports)
{
    session.Server = new CGameNetServer(session);
    session.Client = new CGameNetClient(session);
    if (OpenPorts(session, ports)) return true;
    session.ServerInfo->ClearServerHostName();
    // EnableNetwork tells by `Client` whether the network is on, so a failed start must not leave
    // one behind.
    session.Client = nullptr;
    session.Server = nullptr;
    return false;
}

// Asks the router to forward the ports of this server, or not to do so any more. Only servers ask: any other player
// could take the ports from a server behind the same router.
static void MapPorts(CGameNetwork& session, bool on, bool isRenewal = false)
{
    // Init is called only to open ports. Removing entries depends on IsAvailable alone.
    if (!session.Server || !session.Settings.UsesUPnP || (on && !session.UPnP->Init()) || !session.UPnP->IsAvailable())
        return;
    const CNetServerInfo& info = *session.Server->Info;
    // File transfers have a TCP port of their own at the same Ip, so the server needs three
    // entries.
    const SSockAddr transfers{ info.LocalTcp.Ip, u16(session.Server->GetP2PPort()) };
    for (const auto& [protocol, address] :
         { std::pair(CNetUPnP::Tcp, info.LocalTcp), { CNetUPnP::Udp, info.LocalUdp }, { CNetUPnP::Tcp, transfers } })
        if (!on)
            session.UPnP->RemovePortMapping(protocol, address.Port);
        else if (isRenewal)
            session.UPnP->AddPortMapping(protocol, address.Port, address, CSystemEngine::kProductName);
        else
            session.UPnP->SetPortMapping(protocol, address.Port, address, CSystemEngine::kProductName);
}

// Switches the network on or off. If it is on already, switching it on opens the ports again. The
// result tells whether the wanted ports are open.
bool EnableNetwork(CGameNetwork& session, bool on, EPorts ports)
{
    if (on == bool(session.Client)) {
        const bool isDone = !on || OpenPorts(session, ports);
        // If the wanted ports cannot be opened, downloads may still work with any other ones.
        if (!isDone) OpenPorts(session, EPorts::Any);
        // Still false if only the second attempt worked, so that the caller learns that the wanted
        // ports are not open.
        return isDone;
    }
    ClearChatHistory(session);
    if (on) {
        if (!StartSides(session, ports)) return false;
        session.FileTransfer->SetServerAndClient(session.Server.Get(), session.Client.Get());
        session.IsInNetworkGame = false;
        RouteRemoteCalls(session, false);
        // Needs `Client` and the transfer ports, so it comes after StartSides.
        PublishServerAddress(session);
        session.Commands->EnableCommands();
        session.Browser->ForgetServerToJoin();
        return true;
    }
    session.PlayersUI->Pages.Hide();
    session.Browser->CancelServerQueries();
    // Both sides close their connections while the objects still exist; they are dropped further
    // down.
    session.Server->DisconnectAll();
    session.Client->Disconnect();
    session.Commands->DisableCommands();
    session.FileTransfer->ClearAll();
    // File transfer has plain pointers to both objects, so it must let go of them before they are
    // dropped.
    session.FileTransfer->SetServerAndClient(nullptr, nullptr);
    session.Client = nullptr;
    session.Server = nullptr;
    session.ServerInfo->ClearServerHostName();
    RpcUnregisterTransport(kServerTarget);
    return true;
}

// The last id for players. There are a few more ids than places, for players who come while others leave.
static u8 GetLastPlayerId(const CGameNetwork& session)
{
    if (!session.Settings.AreApplied) return g_PlayerIds.kLastOffered;
    u32 players = 0, spectators = 0;
    session.ServerInfo->GetMaxCounts(&players, &spectators);
    // At least 2, because std::clamp needs an upper bound that is not below the lower one. With 0
    // players and 200 spectators the difference is -50, and the limit becomes 2. The conversion to
    // signed keeps the difference from wrapping around.
    const s32 limit = std::max((players == 0 ? 150 : 50) - s32(spectators), 2);
    const s32 withGuests = s32(players + session.Lists->Guests.Get().size());
    // Counts places for invited guests, up to the limit, but never lowers the number of players.
    // With 40 players, 20 spectators and 5 guests, 45 is cut to 30, and 40 remains.
    players = std::max(players, u32(std::clamp(withGuests, 1, limit)));
    // Adds a tenth, rounded up: 16 players become 18. With 8 spectators the last id is then 26, if
    // `kLastOffered` allows it.
    players += (players + 9) / 10;
    return u8(std::clamp<u32>(players + spectators, 20, g_PlayerIds.kLastOffered));
}

void EnsureEnoughPlayerIds(const CGameNetwork& session)
{
    const u8 last = GetLastPlayerId(session);
    // The ids from 0 to `last` are one more than `last`, so a range of 27 ids suffices for 26 but
    // not for 27. The range only grows here, so ids in use stay valid.
    if (last >= g_PlayerIds.GetRangeSize()) g_PlayerIds.SetRange(0, last);
}

// Turns the server's role on or off. A call that changes nothing returns at once and leaves bans,
// ids and statistics alone.
void SetIsServer(CGameNetwork& session, bool on)
{
    if (session.IsServer == on) return;
    CGameNetPlayerInfo& local = *session.LocalPlayer;
    CancelCallVote(session);
    session.IsServer = session.FileTransfer->IsServer = on;
    session.PlayersUI->Variables.Reset();
    session.Lists->Banned.clear();
    session.Lists->Ignored.Clear();
    session.Tunnel->ResetBudget();
    // StartRelay may have set an offset, which must not outlast the change of role.
    if (session.Server) session.Server->NetTimeOffset = 0;
    session.Statistics = { .Start = CMwCmdBufferCore::s_Instance->Timer.NowMs };
    // The local player gives up its id before the range is cleared, and gets one from the new
    // range below.
    local.SetPlayerId(SNetPlayerIdPool::kNone);
    session.ServerInfo->UpdateServerMode(on);
    if (on) {
        g_PlayerIds.ClearRange();
        // The range is empty at this point, so this call sets a new one in any case.
        EnsureEnoughPlayerIds(session);
        local.SetPlayerId(g_PlayerIds.TakeId(0));
        // Comes after the new id is taken, because Publish copies the local player's id into the
        // file transfer.
        PublishServerAddress(session);
    } else {
        session.IsHosting = false;
        g_PlayerIds.ClearRange();
        local.SetPlayerId(0);
    }
    local.IsServer = on;
    MapPorts(session, on);
    RouteRemoteCalls(session, on);
    // The closing line must be written before the log is dropped on the next line.
    LogServerLine(session, {}, on ? "========== Server started. ==========" : "========== Server stopped. ==========");
    if (!on) session.ServerLog = nullptr;
    ApplyNetRates(session);
    if (IsConnectedToMasterServer(session))
        session.MasterServer->RequestLiveUpdate({ .EvenIfSignedOut = true, .IsImmediate = true });
}

void SetHosting(CGameNetwork& session, bool on)
{
    session.IsHosting = on;
    // StartRelay does nothing while this flag is false, so whoever wants a relay has to set it
    // after this call.
    session.IsRelay = false;
    SetIsServer(session, on);
}

void LeaveHosting(CGameNetwork& session)
{
    session.IsInNetworkGame = false;
    SetHosting(session, false);
    // SetIsServer leaves the id 0 when it stops a server, and the old id when there was nothing to
    // stop. Neither was taken from the default range, so the player gives it up and takes a new
    // one.
    session.LocalPlayer->SetPlayerId(SNetPlayerIdPool::kNone);
    g_PlayerIds.SetDefaultRange();
    session.LocalPlayer->SetPlayerId(g_PlayerIds.TakeId(0));
}

// Unlike SetIsServer, this keeps the local player's id, the bans and the way of remote calls to
// the joined server. `IsHosting` stays false, by which OnAdminFormReceived knows that messages
// still come from above.
void CGameNetwork::StartRelay()
{
    if (!IsRelay) return;
    IsServer = FileTransfer->IsServer = true;
    ServerInfo->UpdateServerMode(true);
    ServerInfo->RefereesCount = 0;
    PublishServerAddress(*this);
    ApplyNetRates(*this);
    LocalPlayer->IsServer = true;
    MapPorts(*this, true);
    constexpr u32 kUsualDelay = 250;
    Server->NetTimeOffset = Settings.AreApplied ? kUsualDelay : g_GameNetTuning.RelayDelay;
    LogServerLine(*this, {}, "========== Relay started. ==========");
    if (IsConnectedToMasterServer(*this))
        MasterServer->RequestLiveUpdate({ .EvenIfSignedOut = true, .IsImmediate = true });
}

void ResetLocalPlayer(CGameNetwork& session)
{
    // The state tells what this machine is doing, and not what a server knows about the player, so
    // it is carried over the reset.
    const u32 state = session.LocalPlayer->State;
    session.LocalPlayer->Reset();
    session.LocalPlayer->State = state;
    if (SScriptTraitsSet* const variables = session.LocalPlayer->GetScriptTraits()) variables->Local.Clear();
}

void LeaveServer(CGameNetwork& session)
{
    CGameNetServerInfo& server = *session.ServerInfo;
    if (session.Client) session.Client->Disconnect(nullptr, false); // without a message, because the player knows why
    session.Lists->Banned.clear();
    session.Lists->Ignored.Clear();
    if (session.Tunnel->Pipe) session.Tunnel->ResetBudget();
    // Must be read before UpdateServerMode below changes the record that it depends on.
    const bool wasListed = !server.IsIdle() && !server.IsKindValid();
    ResetLocalPlayer(session);
    server.UpdateServerMode(false);
    server.AdvertisingSuffix.clear();
    // The reason is empty, so `ErrorText` keeps what TakeMessage may have stored, or stays empty.
    session.OnDisconnected({});
    if (wasListed && IsConnectedToMasterServer(session))
        session.MasterServer->RequestLiveUpdate({ .EvenIfSignedOut = true });
}

void CGameNetwork::OnDisconnected(const CFastString& reason)
{
    // With the state at 0, IsInGame is false for a guest from here on.
    ServerInfo->State = ServerInfo->ChallengeSequenceNumber = 0;
    IsPlayingOrWatchingGuest = false;
    UIConfigMgr->SetMode(false);
    PlayersUI->Variables.Reset();
    PlayersUI->Pages.Hide();
    Bills->OnServerLost();
    CancelCallVote(*this);
    // A reason that the server sent earlier is more exact than the one from the connection, so it
    // is not replaced.
    if (ErrorText.empty()) ErrorText = WidenLatin1(reason);
    IsConnectionGone = true;
    // Loops over a copy, because RemovePlayer changes the list while the loop runs.
    for (const auto& player : std::vector(PlayerInfos.begin(), PlayerInfos.end()))
        if (player->PlayerType != CGameNetPlayerInfo::EPlayerType::Human) RemovePlayer(*this, *player);
    // RefereeIds may still name the local player, whom the loop above does not remove.
    RefereeIds.clear();
}

void ApplyNetRates(CGameNetwork& session)
{
    constexpr u32 kLocalNetwork = 100'000'000;
    // In a local network the configured rates give way to a fixed high one. The switches for
    // upload and download at the end apply in both cases.
    const bool isLan = session.Client && IsLanMode(session);
    const u32 download = isLan ? kLocalNetwork : session.Settings.DownloadRate;
    const u32 upload = isLan ? kLocalNetwork : session.Settings.UploadRate;
    // Can run before the parts of the session exist, hence the checks for null here and below. A
    // local player that is a relay keeps its own rates.
    if (session.LocalPlayer && !session.LocalPlayer->IsRelay) session.LocalPlayer->SetRates(download, upload);
    if (session.Server) session.Server->Pace.SendRateLimit = upload;
    if (session.Client) session.Client->Pace.SendRateLimit = upload;
    if (session.ServerInfo && session.ServerInfo->IsKindValid()) session.ServerInfo->SetRates(download, upload);
    session.FileTransfer->SetNetworkRates(download, upload);
    session.FileTransfer->SetUploadEnabled(session.Settings.AllowsUpload);
    session.FileTransfer->SetDownloadEnabled(session.Settings.AllowsDownload);
}

static bool HasForcedPublicAddress(const CGameNetwork& session)
{
    const CGameNetwork::SSettings& settings = session.Settings;
    // Only the beginning is compared, so the empty address also counts as unset when a port
    // follows it.
    return !settings.ForcedPublicAddress.empty() && !settings.ForcedPublicAddress.starts_with("0.0.0.0") &&
           !settings.PublishesLocalAddress;
}

static void TakeForcedPublicAddress(CGameNetwork& session)
{
    const std::optional<SSockAddr> found = session.ForcedPublicAddress.Lookup.TakeResult();
    // A lookup that is unfinished or has failed leaves the last good address in use.
    if (found && found->Ip != 0) session.ForcedPublicAddress.Address = *found;
}

// Returns the address at which others reach this machine, as far as it is known.
static SSockAddr FindPublicAddress(const CGameNetwork& session)
{
    const SSockAddr& own = session.Server->Info->LocalTcp;
    // Past this line `MasterServer` cannot be null, because IsPlayingOnInternet has checked it.
    if (!IsPlayingOnInternet(session)) return own;
    const CGameMasterServer& masterServer = *session.MasterServer;
    SSockAddr address;
    if (HasForcedPublicAddress(session))
        address = session.ForcedPublicAddress.Address;
    else if (session.Settings.PublishesLocalAddress || masterServer.IsPublicAddressUnknown())
        address = own;
    // Reached with no Ip if a forced address is not resolved yet, or if nothing above applies.
    // Then the address that the master server reports is used, and after that our own.
    if (address.Ip == 0) ParseDottedAddress(masterServer.ReturnedIP, &address);
    if (address.Ip == 0) address.Ip = own.Ip;
    // An address can come without a port. If our own port is 2350, it is published with 2350.
    if (address.Port == 0) address.Port = own.Port;
    return address;
}

CFastString GetCurrentTitleId()
{
    const CMwNod* const title = CurrentGame().Title.Nod();
    return title ? title->GetId().GetText() : CFastString();
}

// Writes the address and the title into the server's record, and from there into the local player
// and the file transfer. The first part must come first, because `local.Address` is taken from its
// result.
static void Publish(CGameNetwork& session)
{
    const CFastString titleId = GetCurrentTitleId();
    if (IsConnectedToMasterServer(session)) {
        session.ServerInfo->SetAddress(FindPublicAddress(session));
        session.ServerInfo->SetNames(session.MasterServer->Login, titleId);
    } else {
        session.Server->Info->SessionTitleId = titleId;
        session.ServerInfo->CopyFromServerInfo(*session.Server->Info);
    }
    CGameNetPlayerInfo& local = *session.LocalPlayer;
    CGameNetFileTransfer& transfer = *session.FileTransfer;
    local.Address = session.ServerInfo->Address;
    local.TransferPort = u16(session.Server->GetP2PPort());
    local.TransferKey = transfer.P2PKey;
    // Others reach file transfers at the public Ip, but at the transfer port and not at the game's
    // port.
    transfer.Address = { local.Address.Ip, local.TransferPort };
    transfer.PlayerUId = local.GetPlayerId();
}

// Looks up the address in the settings: a host name may lead elsewhere by now.
static void AskForForcedAddress(CGameNetwork& session)
{
    if (HasForcedPublicAddress(session)) session.ForcedPublicAddress.Lookup.Start(session.Settings.ForcedPublicAddress);
    TakeForcedPublicAddress(session); // takes the address at once if it is a number, which needs no lookup
}

void PublishServerAddress(CGameNetwork& session)
{
    // Publish uses `Server` without a check. It exists whenever `Client` does.
    if (!session.Client) return;
    AskForForcedAddress(session);
    Publish(session);
}

// Gives the server another address of this computer if the computer no longer has the present one. Returns false, and
// changes nothing, if the computer still has the address, or if `Config.BindAddress` names one.
static bool TakeNewAddress(CGameNetwork& session)
{
    CNetServerInfo& info = *session.Server->Info;
    const std::vector<u32> own = ListHostAddresses();
    if (session.Config.BindAddress.Ip != 0 || std::ranges::find(own, info.LocalTcp.Ip) != own.end()) return false;
    // Only the Ip changes; the ports stay as they were opened.
    info.SetAddresses(ChooseLocalAddress({}, own).Ip, info.LocalTcp.Port, info.LocalUdp.Port);
    return true;
}

void KeepReachable(CGameNetwork& session)
{
    // In ms: every ten minutes as a rule, but every ten seconds while the server has only a
    // loopback address.
    constexpr u32 kRenewal = 600'000, kRetry = 10'000;
    TakeForcedPublicAddress(session);
    if (!session.Client) return;
    const bool hasAddress = session.Config.BindAddress.Ip != 0 || !SockAddrIsLoopback(session.Server->Info->LocalTcp);
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    // The unsigned difference stays right when the clock wraps around: from 4294967290 to 5 it
    // gives 11.
    if (now - session.LastLocalAddressCheck >= (hasAddress ? kRenewal : kRetry)) {
        session.LastLocalAddressCheck = now;
        // if the address has changed, the router gets new entries instead of renewing the old ones
        const bool isRenewal = !TakeNewAddress(session);
        // MapPorts reads the server's address, so it has to run after TakeNewAddress.
        if (session.IsServer) MapPorts(session, true, isRenewal);
        AskForForcedAddress(session);
    }
    // Notices a change from any source: a finished lookup, the master server's report or a new
    // address of the computer. If nothing has changed, nothing is sent.
    if (session.LocalPlayer->Address == FindPublicAddress(session)) return;
    Publish(session);
    if (session.IsServer && IsConnectedToMasterServer(session))
        session.MasterServer->RequestLiveUpdate({ .EvenIfSignedOut = true, .IsImmediate = true });
}

// The state of the game

void SetGameState(CGameNetwork& session, u32 localPlayerState, bool isRoundRunning)
{
    session.LocalPlayer->State = localPlayerState;
    session.LocalPlayer->StateTime = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    session.LocalPlayer->MarkChanged();
    // Only the host decides the server's state. On a guest or a relay `isRoundRunning` has no
    // effect, because their server's record comes from the joined server.
    if (session.IsHosting) {
        session.ServerInfo->State = localPlayerState;
        session.IsRoundRunning = isRoundRunning;
        session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::State);
        SendServerInfo(session);
    }
    ReportStatusChange(session);
}

bool IsServerStateIn(const CGameNetwork& session, u32 mask)
{
    // Also true without a network or a server's record, so that nobody waits for a server that is
    // not there. Otherwise one common bit is enough.
    return !session.ServerInfo || !session.Client || session.ServerInfo->State & mask;
}

bool IsSyncState(u32 state)
{
    // Both ranges include their ends. Any bit of `kNetBeyondMenus` is enough by itself.
    return (kStateLocalInit <= state && state <= kStateLocalPlayingEnd) ||
           (kStateLocalEnd <= state && state <= kStateModeScript) || state & kNetBeyondMenus;
}

bool IsInRoundOfServer(const CGameNetwork& session)
{
    const CGameNetPlayerInfo* const local = session.LocalPlayer.Get();
    // A player can still be in a round that the server has already left behind, so the sequence
    // numbers must agree, too. Without a server's record the local state decides.
    return local && IsSyncState(local->State) &&
           (!session.ServerInfo || local->ChallengeSequenceNumber == session.ServerInfo->ChallengeSequenceNumber);
}

bool IsInGame(const CGameNetwork& session)
{
    // Settles two cases at once: without a client the result is false, and for a host with a
    // client it is true. Only guests go on to the next line.
    if (!session.Client || session.IsHosting) return session.IsHosting && session.Client;
    return session.ServerInfo && session.ServerInfo->State != 0 && session.Client->IsServerConnectionEstablished();
}

bool IsPlaying(const CGameNetwork& session)
{
    // A host plays as soon as it is in the game. A guest must first have received the server's
    // Play message.
    return IsInGame(session) && (session.IsHosting || session.IsPlayingOrWatchingGuest);
}

bool IsLanMode(const CGameNetwork& session)
{
    if (!IsPlayingOnInternet(session)) return true;
    return session.App && session.App->CommandLine.GetOptionBool("/lan", false);
}

bool IsServerInLocalNetwork(const CGameNetwork& session)
{
    // A host has joined no other server, so the result is false for it.
    const CNetConnection* const server =
        session.Client && !session.IsHosting ? session.Client->GetMainConnection() : nullptr;
    return server && SockAddrIsPrivate(server->ServerInfo->RemoteTcp);
}

bool IsPlayingOnInternet(const CGameNetwork& session)
{
    return IsConnectedToMasterServer(session) && session.MasterServer->IsPlayingOnline;
}

bool IsRelayReady(const CGameNetwork& session)
{
    // StartRelay has run if `IsServer` is true without `IsHosting`. Without ids it still could not
    // take in guests.
    return session.IsServer && !session.IsHosting && session.IsRelay && g_PlayerIds.GetRangeSize() != 0;
}

bool HasProgramStalled(const CMwCmdBufferCore& core)
{
    constexpr u32 kLate = 300;
    // The first test finds a last step that was too long, the second a present step that is
    // already late. With `NowMs` at 10000 and the clock at 10350, the program has stalled even if
    // the last step took 16 ms.
    return core.Timer.RealStepMs >= kLate || core.Timer.GetClockTimeMs() - core.Timer.NowMs >= kLate;
}

void NoteTimeSync(CGameNetwork& session, u8 playerId)
{
    const CGameNetPlayerInfo* const player = FindPlayerInfoById(session, playerId);
    // A message can still arrive after its player has left, and is then not counted.
    if (!player) return;
    SGameNetMember& member = MemberOf(session, *player);
    ++member.TimeSyncCount;
    member.LastTimeSync = CMwCmdBufferCore::s_Instance->Timer.NowMs;
}
