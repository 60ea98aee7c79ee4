/*
 * Keeps the lists of peers, uploads and downloads of shared files and decides which message,
 * connection or request belongs to which of them. A missing file enters through RequestDownload,
 * gets its sources from the known peers and a web address, and stays in `Downloads`, which is
 * sorted by priority level. When its data is complete, OnDownloadReady queues it, and
 * StoreTerminatedDownloads has it checked later. Messages from other players enter through
 * OnFormReceived, which finds the upload or source by its id, checks the sender and passes the
 * message on. An upload may begin while its file is still being downloaded here; it then waits
 * without a `File` until the download ends.
 */
#include "net/transfer/file_transfer.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/gm/gm_random.h"
#include "net/socket/address.h"

#include <algorithm>

// Each entry is read-only. The FIELD_AS entries give flat names to values that live inside `Send`,
// `Receive` and `Limits`, so a member renamed in one of those has to be renamed here too.
MW_CLASS_TABLE(CNetFileTransfer) = {
    .ClassId = 0x12018000,
    .Members = {
        NODE(IPSources, CNetIPSource, .Access = kRead),
        NODE(Uploads, CNetFileTransferUpload, .Access = kRead),
        NODE(Downloads, CNetFileTransferDownload, .Access = kRead),
        NODE(TerminatedDownloads, CNetFileTransferDownload, .Access = kRead),
        FIELD(DownloadEnabled, .Access = kRead),
        FIELD(UploadEnabled, .Access = kRead),
        FIELD(LocatorsEnabled, .Access = kRead),
        FIELD(WaitForDownload, .Access = kRead),
        VALUE(CFastString, IPAddress, .Access = kRead, GET(GetIPAddress)),
        FIELD(P2PKey, .Access = kRead),
        VALUE(u32, PlayerUId, .Access = kRead, GET(GetPlayerUId)),
        FIELD(IsServer, .Access = kRead),
        FIELD(UploadRate, .Access = kRead),
        FIELD(DownloadRate, .Access = kRead),
        FIELD(NbOfCurrentUls, .Access = kRead),
        FIELD(NbOfCurrentDls, .Access = kRead),
        FIELD_AS(SendBandwidthLimit, Send.BandwidthLimit, .Access = kRead),
        FIELD_AS(ReceiveBandwidthLimit, Receive.BandwidthLimit, .Access = kRead),
        VALUE(u32, TotalSendingSize, .Access = kRead, GET(GetSendingSize)),
        VALUE(u32, TotalReceivingSize, .Access = kRead, GET(GetReceivingSize)),
        FIELD_AS(NbSendChannelLeft, Send.Left, .Access = kRead),
        FIELD_AS(NbSendChannelToRestore, Send.ToRestore, .Access = kRead),
        FIELD_AS(NbSendChannelUsed, Send.Used, .Access = kRead),
        FIELD_AS(NbReceiveChannelLeft, Receive.Left, .Access = kRead),
        FIELD_AS(NbReceiveChannelToRestore, Receive.ToRestore, .Access = kRead),
        FIELD_AS(NbReceiveChannelUsed, Receive.Used, .Access = kRead),
        FIELD_AS(FirstTimeNotEnoughSendBandwidth, Send.FirstShortage, .Access = kRead),
        FIELD_AS(FirstTimeNotEnoughReceiveBandwidth, Receive.FirstShortage, .Access = kRead),
        FIELD(IsEmissionSaturated, .Access = kRead),
        FIELD_AS(MaxDownloadRateLeft, Limits.MaxDownloadRateLeft, .Access = kRead),
        FIELD_AS(MaxDownloadChannelLeft, Limits.MaxDownloadChannelLeft, .Access = kRead),
        FIELD_AS(MaxUploadRateLeft, Limits.MaxUploadRateLeft, .Access = kRead),
        FIELD_AS(MaxUploadChannelLeft, Limits.MaxUploadChannelLeft, .Access = kRead),
        FIELD_AS(MinSizeTransfer, Limits.MinSizeTransfer, .Access = kRead),
        FIELD_AS(MaxSizeTransfer, Limits.MaxSizeTransfer, .Access = kRead),
        FIELD_AS(MaxDownloads, Limits.MaxDownloads, .Access = kRead),
        FIELD_AS(MaxUploads, Limits.MaxUploads, .Access = kRead),
        FIELD_AS(MaxChannelPerTransfer, Limits.MaxChannelPerTransfer, .Access = kRead),
        FIELD(NewConnectionTimeoutForDownload, .Access = kRead),
        FIELD(NewConnectionTimeoutForUpload, .Access = kRead),
        FIELD(SendMsgThroughServerTimeoutForDownload, .Access = kRead),
        FIELD(SendMsgThroughServerTimeoutForUpload, .Access = kRead),
        FIELD(LastUpdateTime, .Access = kRead),
        FIELD(UpdateDelta, .Access = kRead),
        FIELD(WriteOnDiskError, .Access = kRead),
        NODE(Server, CNetServer, .Access = kRead),
        NODE(Client, CNetClient, .Access = kRead),
        NODE(MasterServer, CNetMasterServer, .Access = kRead),
        NODE(PackManager, CSystemPackManager, .Access = kRead),
        NODE(DiskCacheDir, CSystemFids, .Access = kRead),
    },
};

// Added to the priority of the file's kind, with the sum capped at 255. A smaller level goes
// first, so these downloads come after the requests made with 0 or 100 for the same kind.
static constexpr u32 kBackground = 200;

// The comparison is strict: a time equal to the present one has not passed yet. A time of 0 counts
// as passed as soon as the clock has left 0.
static bool HasPassed(u32 time) { return time < CNetFileTransfer::GetNow(); }

// The limits start from rates of 0 and are computed anew when SetNetworkRates tells the real ones.
CNetFileTransfer::CNetFileTransfer(CNetMasterServer* masterServer)
    : Limits(ComputeTransferLimits(0, 0)), MasterServer(masterServer)
{
    // Draws again if the random key happens to be 0, so that P2PKey is never 0.
    do RandomBytes({ reinterpret_cast<u8*>(&P2PKey), sizeof P2PKey });
    while (P2PKey == 0);
    // The command calls back into this object, so it must not outlive it; the destructor stops it.
    m_TrimCommand = &CMwCmdBufferCore::s_Instance->GetBuffer(kMomentHousekeeping)
                         .AddFastCall(MwBind<&CNetFileTransfer::TrimWindows>(*this));
}

CNetFileTransfer::~CNetFileTransfer()
{
    // Transfers go first, because uploads and sources refer to peers. RemovePeer then erases from
    // `IPSources` itself, which is why the loop takes the last entry until none is left instead of
    // iterating.
    ClearAll();
    while (!IPSources.empty()) RemovePeer(*IPSources.back());
    m_TrimCommand->Stop();
    if (!PackManager) return;
    // These functions have captured `this`. The pack manager may live longer than this object, so
    // each of them has to be taken back.
    PackManager->OnContentMissing = PackManager->OnPackDescRemoved = PackManager->OnPackDescUnused = nullptr;
    PackManager->IsPackDescFetched = nullptr;
    PackManager->KeepCacheFile = nullptr;
}

u32 CNetFileTransfer::GetNow() { return CMwCmdBufferCore::s_Instance->Timer.NowMs; }

void CNetFileTransfer::TrimWindows()
{
    constexpr u32 kWindow = 1000;
    // Subtracts no more than the clock shows, because the unsigned result would wrap in the first
    // second. At 400 ms the limit is 0, and at 5000 ms it is 4000.
    const u32 oldest = GetNow() - std::min(GetNow(), kWindow);
    m_Sent->Expire(oldest);
    m_Received.Expire(oldest);
}

bool CNetFileTransfer::IsDiskFailing() const
{
    // A download for which the game waits only pauses after the disk had no room for it. Smaller files may still fit.
    const auto isPausing = [](const auto& each) {
        return each->IsAwaited && !IsTimeReached(GetNow(), each->EarliestActivationTime);
    };
    // Three signs count: a recorded write error, a running pause of the downloads from players,
    // and an awaited download that is put off. MarkDownloadAwaited sets the activation time to 0,
    // so an awaited download with a time still to come has been put off after that.
    return WriteOnDiskError != 0 || m_PeerDownloadPauseEnd != 0 || std::ranges::any_of(Downloads, isPausing);
}

CFastString CNetFileTransfer::GetIPAddress() const { return SockAddrToString(Address); }

void CNetFileTransfer::SetServerAndClient(CNetServer* server, CNetClient* client)
{
    Server = server;
    Client = client;
}

// Connects the pack manager with the transfers. The functions capture `this`, and the destructor
// clears them again. Both directions get the same bandwidth limit.
void CNetFileTransfer::AttachPackManager(CSystemPackManager& packManager, CSystemFids* diskCacheDir, u32 bandwidth)
{
    PackManager = &packManager;
    DiskCacheDir = diskCacheDir;
    // Priority 0 is the most urgent one. It also sets kWasUrgent, so that a later call of
    // SetBackgroundPriority does not push the download back.
    packManager.OnContentMissing = [this](CSystemPackDesc& desc) { RequestDownload(desc, 0); };
    packManager.OnPackDescRemoved = [this](CSystemPackDesc& desc) { CancelDownloadOfPack(desc); };
    packManager.OnPackDescUnused = [this](CSystemPackDesc& desc) { SetBackgroundPriority(desc); };
    // This is also true for a download that is already done, as long as it has not been removed
    // from the list.
    packManager.IsPackDescFetched = [this](const CSystemPackDesc& desc) { return FindDownload(desc) != nullptr; };
    packManager.KeepCacheFile = [this](CSystemFid& file) { return IsFileTransferred(file); };
    Send.BandwidthLimit = Receive.BandwidthLimit = bandwidth;
}

void CNetFileTransfer::SetNetworkRates(u32 downloadRate, u32 uploadRate)
{
    DownloadRate = downloadRate;
    UploadRate = uploadRate;
    // Replaces all limits at once, so a value that was changed singly in `Limits` is lost here.
    Limits = ComputeTransferLimits(downloadRate, uploadRate);
}

void CNetFileTransfer::SetDownloadEnabled(bool enableFromPeers)
{
    DownloadEnabled = enableFromPeers;
    // Switching in either direction also ends a pause that was running for downloads from players.
    m_PeerDownloadPauseEnd = 0;
    // The condition on `enableFromPeers` skips the loop when downloads are switched on. The size
    // is read anew in each round, because the call may change what the downloads do.
    for (size_t i = 0; i < Downloads.size() && !enableFromPeers; ++i) Downloads[i]->RemovePeerSources();
    if (enableFromPeers) AddKnownSourcesToAll();
}

void CNetFileTransfer::SetUploadEnabled(bool enable)
{
    UploadEnabled = enable;
    if (enable) return;
    // Each upload is shut down while the list still holds it; clearing the list then gives up
    // these references.
    for (const auto& upload : Uploads) upload->Shutdown();
    Uploads.clear();
}

void CNetFileTransfer::SetLocatorsEnabled(bool enable)
{
    LocatorsEnabled = enable;
    // Only the web sources go; the players remain as sources. Switching on again brings back the
    // address of the pack, through AddKnownSources.
    for (size_t i = 0; i < Downloads.size() && !enable; ++i) Downloads[i]->RemoveUrlSources();
    if (enable) AddKnownSourcesToAll();
}

void CNetFileTransfer::SetKindSwitches(const CSystemConfig* config)
{
    // Without a configuration the switches and LocatorsEnabled keep their present values.
    if (!config) return;
    std::ranges::copy(config->Transfers, m_Switches);
    SetLocatorsEnabled(config->EnableLocators);
}

const CSystemConfig::STransfer& CNetFileTransfer::GetSwitches(const CSystemPackDesc& desc) const
{
    // Kinds count from 1 and the table from 0, so kind 1 uses entry 0. Kind 0 wraps to 0xFFFFFFFF
    // as an unsigned number and is cut to the entry for unknown kinds, as is a kind beyond the
    // table.
    return m_Switches[std::min<u32>(desc.ContentKind - 1, CSystemConfig::UnknownType)];
}

u8 CNetFileTransfer::GetKindPriority(const CSystemPackDesc& desc) const
{
    const SNetFileTransferParams& params = g_NetTransferParams;
    // The order must follow the numbers of ContentKind, beginning with kind 1, because the kind
    // minus 1 is the index. It is cut off in the same way as in GetSwitches.
    const u8 priorities[] = { params.KindPriorityAvatar,  params.KindPriorityMap,     params.KindPriorityMapMod,
                              params.KindPriorityMapSkin, params.KindPriorityTagSkin, params.KindPriorityVehicleSkin,
                              params.KindPriorityUnknown };
    return priorities[std::min<u32>(desc.ContentKind - 1, CSystemConfig::UnknownType)];
}

u32 CNetFileTransfer::GetMaxDownloadFileSize() const
{
    // Without a pack manager the largest u32 stands for no limit.
    return PackManager ? PackManager->GetMaxDownloadFileSize() : 0xFFFFFFFF;
}

// Peers

// Finds a player of this session by the id that the server has given to the player, and any other peer by address and
// key. These do not count for players of this session, because anybody may claim to have them.
CNetIPSource* CNetFileTransfer::FindPeer(const SPeer& info) const
{
    constexpr u8 kNone = CNetFileTransferForm::kNoPlayer;
    const auto isPlayer = [&](const auto& peer) { return info.PlayerId != kNone && peer->PlayerUId == info.PlayerId; };
    const auto isOther = [&](const auto& peer) {
        return peer->PlayerUId == kNone && peer->P2PKey == info.Key && peer->Address == info.Address;
    };
    auto found = std::ranges::find_if(IPSources, isPlayer);
    // This second search also runs if a player id was given but nobody has it yet. A peer that was
    // known only by address and key is found this way, and AddIPSource then makes it a player
    // instead of adding it twice.
    if (found == IPSources.end()) found = std::ranges::find_if(IPSources, isOther);
    return found == IPSources.end() ? nullptr : found->Get();
}

CNetIPSource* CNetFileTransfer::AddPeer(const SSockAddr& address, u32 key)
{
    constexpr size_t kMaxPeers = 1000;
    // If there are too many peers, one has to go: a stranger, or else the one that was silent for longest. Players of
    // this session stay.
    if (IPSources.size() >= kMaxPeers) {
        // Tuples compare from left to right, and false comes before true. So strangers are
        // smallest, then known peers that are not in the session, then players; within a group the
        // earliest contact is smallest.
        const auto oldest = std::ranges::min_element(IPSources, {}, [](const auto& each) {
            return std::tuple(each->PlayerUId != CNetFileTransferForm::kNoPlayer, !each->IsStranger,
                              each->LastContactTime);
        });
        // If even the smallest entry is a player, all entries are players. Nobody can go then, and
        // the new peer is not added.
        if ((*oldest)->PlayerUId != CNetFileTransferForm::kNoPlayer) return nullptr;
        RemovePeer(**oldest);
    }
    // The list owns the peer. The plain pointer that is returned stays valid only while somebody
    // holds a reference to it.
    return IPSources.emplace_back(new CNetIPSource(*this, address, key)).Get();
}

// Returns whether a player can have this address. 127.0.0.1 always leads to this computer, so that a player can only
// have it if `connection` uses it, too.
static bool CanBePeer(const SSockAddr& address, const CNetConnection* connection)
{
    // An address on this computer passes if the connection itself comes from there, as with two
    // instances of the game on one machine. Without a connection it is refused.
    return (address.Ip != kLoopbackAddress && address.Ip != kBroadcastAddress && address.Ip != 0) ||
           (connection && connection->GetPeerAddress().Ip == address.Ip);
}

CNetIPSource* CNetFileTransfer::AddIPSource(const SPeer& info)
{
    if (!CanBePeer(info.Address, info.GameConnection)) return nullptr;
    CNetIPSource* peer = FindPeer(info);
    // Remembers whether the peer is new, because the code below would no longer show it. SetPlayer
    // may set this as well.
    bool hasChanged = !peer;
    if (!peer) peer = AddPeer(info.Address, info.Key);
    if (!peer) return nullptr;
    // The exchange stores the new address and yields the old one for the comparison. A peer that
    // was just added already has this address and so has not moved.
    const bool hasMoved = std::exchange(peer->Address, info.Address) != info.Address;
    // An earlier test says nothing about a new address. A peer that turns out to be the server
    // also gets another try if it was not reachable directly. This must come before IsServer is
    // overwritten below, because it needs the old value.
    if (hasMoved || (!peer->IsReachableDirectly() && !peer->IsServer && info.IsServer)) peer->RestartConnectionTest();
    peer->P2PKey = info.Key;
    peer->DownloadRate = info.DownloadRate;
    peer->UploadRate = info.UploadRate;
    peer->IsUploadEnabled = info.IsUploadEnabled;
    peer->IsServer = info.IsServer;
    peer->IsStranger = false;
    peer->LastContactTime = GetNow();
    hasChanged |= peer->SetPlayer(info.PlayerId, info.GameConnection);
    // A peer that was known and has not changed keeps its connection time, and the downloads do
    // not get it as a source again.
    if (!hasChanged) return peer;
    // Waits for a random time, so that not all players connect at once when many hear of each other. Only the server is
    // asked at once, if the game waits for a file.
    const bool isAwaited =
        info.IsServer && std::ranges::any_of(Downloads, [](const auto& each) { return each->IsAwaited; });
    peer->ConnectTimeOut = isAwaited ? 0 : GetNow() + u32(GmRandReal(0, float(g_NetTransferParams.ConnectJitter)));
    // Players are asked for a file by its checksum, so a download that has none cannot use them.
    for (const auto& download : Downloads)
        if (download->Checksum != SSha256()) download->AddSource(*peer);
    return peer;
}

bool CNetFileTransfer::SetIPSourcePlayer(const SPeer& info)
{
    CNetIPSource* const peer = FindPeer(info);
    // False means either that nobody fits the description or that SetPlayer reported no change.
    return peer && peer->SetPlayer(info.PlayerId, info.GameConnection);
}

void CNetFileTransfer::RemovePeer(CNetIPSource& peer)
{
    // The caller's reference may be to an object that only the list keeps alive. `held` lets it
    // live through Close and the erasing, and is also the value that the list is searched for.
    const CMwNodRef<CNetIPSource> held(&peer);
    peer.Close();
    std::erase(IPSources, held);
}

void CNetFileTransfer::OnConnectionEstablished(CNetConnection& connection)
{
    // A connection belongs to one peer at most, so the first that takes it ends the search.
    for (const auto& peer : IPSources)
        if (peer->OnConnectionEstablished(connection)) return;
}

void CNetFileTransfer::OnConnectionClosed(CNetConnection& connection)
{
    // The peer may give up its reference to the connection while it handles the loss, so one more
    // is held until the search is over.
    const CMwNodRef<CNetConnection> held(&connection);
    for (const auto& peer : IPSources)
        if (peer->OnConnectionClosed(connection)) return;
}

// Returns whether a connection to `peer` may be opened now. The limits for the number of connections do not count for
// the server that this side has joined, because it does answer, while many others may not.
bool CNetFileTransfer::CanOpenConnection(const CNetIPSource& peer, bool isUpload) const
{
    // The waiting time between two new connections does count for the joined server; it is kept
    // separately for uploads and downloads. Without a client no connection can be opened.
    return HasPassed(isUpload ? NewConnectionTimeoutForUpload : NewConnectionTimeoutForDownload) && Client &&
           (peer.IsJoinedServer() ||
            (Client->NbrConnectionsDone < g_NetTransferParams.MaxClientConnections &&
             Client->NbrConnectionsPending < g_NetTransferParams.MaxClientConnectionsInProgress));
}

bool CNetFileTransfer::OpenPeerConnection(CNetIPSource& peer, bool isUpload)
{
    // Set before the attempt, so that a failed one also has to wait before this peer is tried
    // again. `Client` must not be null here; CanOpenConnection checks that.
    peer.ConnectTimeOut = GetNow() + g_NetTransferParams.ConnectRetryDelay;
    const CMwNodRef<CNetServerInfo> info(new CNetServerInfo(Client->Info.GameID, Client->Info.GameVersion));
    info->SetAddresses(peer.Address.Ip, peer.Address.Port, peer.Address.Port);
    auto request = std::make_shared<CNetRequestData>();
    request->Kind = CNetRequestData::kGameIdentity;
    const CMwNodRef<CNetConnection> connection(&Client->Connect(*info, std::move(request)));
    // A failed attempt does not start the waiting time for other peers, which is only set below,
    // once the connection is usable.
    if (!connection->IsUsable()) return false;
    peer.ConnectionTo = connection;
    peer.IsConnecting = true;
    if (isUpload)
        NewConnectionTimeoutForUpload = GetNow() + g_NetTransferParams.NewConnectionDelayForUpload;
    else
        NewConnectionTimeoutForDownload = GetNow() + g_NetTransferParams.NewConnectionDelayForDownload;
    return true;
}

bool CNetFileTransfer::IsRelayDelayOver(bool isUpload) const
{
    return HasPassed(isUpload ? SendMsgThroughServerTimeoutForUpload : SendMsgThroughServerTimeoutForDownload);
}

void CNetFileTransfer::NoteRelayedMessage(CNetIPSource& peer, bool isUpload)
{
    // Noted for the peer itself, while the waiting time below applies to all peers in the same
    // direction.
    peer.ThroughServerTested = true;
    if (isUpload)
        SendMsgThroughServerTimeoutForUpload = GetNow() + g_NetTransferParams.RelayDelayForUpload;
    else
        SendMsgThroughServerTimeoutForDownload = GetNow() + g_NetTransferParams.RelayDelayForDownload;
}

// Downloads

CNetFileTransferDownload* CNetFileTransfer::FindDownload(const CSystemPackDesc& desc) const
{
    // The key is the address of the pack description, not its content. Two descriptions with the
    // same checksum can therefore have a download each, which is why GiveFileToOtherDownloads
    // exists.
    const auto found = m_DownloadsOfPacks.find(&desc);
    return found == m_DownloadsOfPacks.end() ? nullptr : found->second;
}

static void AddPackDescUrl(CNetFileTransferDownload& download, const CSystemPackDesc& desc)
{
    // A web address is used only together with a name for the file.
    if (download.AcceptUrl && !desc.Url.empty() && !desc.Name.empty()) download.AddUrlSource(desc.Url);
}

// Sets which kinds of sources the download may use, and adds those that are known by now.
void CNetFileTransfer::AddKnownSources(CNetFileTransferDownload& download)
{
    const CSystemPackDesc& desc = *download.PackDesc;
    const CSystemConfig::STransfer& switches = GetSwitches(desc);
    // A checksum that was never set equals a default SSha256. Without one, players cannot be told
    // which file is meant, and only the web address remains.
    const bool hasChecksum = download.Checksum != SSha256();
    download.AcceptP2P = IsDownloadEnabled() && switches.Download && hasChecksum;
    download.AcceptUrl = IsLocatorsEnabled() && switches.Locators;
    // AddPackDescUrl reads AcceptUrl, so both switches must be set before this.
    AddPackDescUrl(download, desc);
    // Players are asked even if only web addresses are accepted, because a player can answer with
    // a Locator message that names one.
    if (hasChecksum && (download.AcceptP2P || download.AcceptUrl)) download.AddSourcesFromPeers(IPSources);
}

void CNetFileTransfer::AddKnownSourcesToAll()
{
    for (const auto& download : Downloads) AddKnownSources(*download);
}

static void MarkPriority(CNetFileTransferDownload& download, u32 priority)
{
    // Only exactly 0 and 100 leave a mark. The marks add up, and SetDownloadPriority uses them to
    // refuse a later, less urgent priority.
    if (priority == 0) download.PriorityFlags |= CNetFileTransferDownload::kWasUrgent;
    if (priority == 100) download.PriorityFlags |= CNetFileTransferDownload::kWasNormal;
}

CNetFileTransferDownload* CNetFileTransfer::RequestDownload(CSystemPackDesc& desc, u32 priority)
{
    if (CNetFileTransferDownload* const download = FindDownload(desc)) {
        // Each repeated request prolongs the life of the download, so one that is still wanted
        // does not expire.
        download->ExpiryTime = GetNow() + g_NetTransferParams.DownloadLifetime;
        SetDownloadPriority(*download, priority);
        const bool hasNoSource = download->DownloadState == CNetFileTransferDownload::EState::WaitingSources;
        if (hasNoSource) AddPackDescUrl(*download, desc);
        // The call itself begins the next pause if the old one is over, so it must be made only
        // where the players are then really asked again.
        if (download->RenewSearchPauseIfOver()) download->AddSourcesFromPeers(IPSources);
        return download;
    }
    // The limit concerns new downloads only, because those in the list were handled above. In a
    // full list there is still room for a priority number that is small enough.
    const bool hasRoom =
        Downloads.size() < g_NetTransferParams.DownloadDropIndex || priority < g_NetTransferParams.DownloadDropPriority;
    return hasRoom ? CreateDownload(desc, priority) : nullptr;
}

CNetFileTransferDownload* CNetFileTransfer::CreateDownload(CSystemPackDesc& desc, u32 priority)
{
    static u16 s_LastId = 0;
    const CSystemConfig::STransfer& switches = GetSwitches(desc);
    const bool hasFile = desc.GetFid() && desc.GetFid()->Exists(), hasUrl = !desc.Url.empty();
    const bool mayUseUrl = IsLocatorsEnabled() && switches.Locators;
    // Nothing to fetch if the file is known by its place, or if neither a checksum nor a web
    // address tells what to ask for.
    if (desc.IsKnownByPlace() || (desc.Checksum == SSha256() && !hasUrl)) return nullptr;
    // Marks the checksum as valid, unless the web can be asked for a newer version of the file that is here.
    desc.IsValid |= !(mayUseUrl && hasUrl && hasFile) || desc.IsUrlForChecksum;
    // The id must differ from those in `Downloads`, because OnFormReceived finds the download by
    // it. The reference also frees the object if the function returns early below.
    const CMwNodRef<CNetFileTransferDownload> download(
        new CNetFileTransferDownload(*this, desc, NextId(&s_LastId, [this](u16 id) {
            return std::ranges::any_of(Downloads, [=](const auto& each) { return each->IdDownload == id; });
        })));
    // If the checksum is not known to be valid, the download stays without one. AddKnownSources
    // then allows no players, only the web.
    if (desc.IsValid) download->Checksum = desc.Checksum;
    download->Name = desc.Name;
    download->ExpiryTime = GetNow() + g_NetTransferParams.DownloadLifetime;
    // The level is a u8, so the sum is capped: 200 for the background plus a kind priority of 60
    // gives 255, not 4.
    download->PriorityLevel = u8(std::min(priority + GetKindPriority(desc), 255u));
    MarkPriority(*download, priority);
    download->PackDescUpToDateChecked = desc.IsValid;
    // For kinds with a small enough priority number, the server may be asked without letting the
    // other players go first.
    if (GetKindPriority(desc) <= g_NetTransferParams.SkipServerPriorityThreshold) download->SkipServerSource = false;
    // A valid file that is already here gets a finished download without sources, so that
    // FindDownload still finds an entry for the pack.
    if (hasFile && desc.IsValid) {
        download->File = desc.GetFid();
        download->DownloadState = CNetFileTransferDownload::EState::Done;
    } else {
        if (download->Checksum != SSha256())
            download->EarliestActivationTime = GetNow() + g_NetTransferParams.ActivationDelay;
        AddKnownSources(*download);
        // If neither kind of source is allowed, the download is dropped before it has entered the
        // list or the map.
        if (!download->AcceptP2P && !download->AcceptUrl) return nullptr;
    }
    InsertDownload(download);
    return download.Get();
}

void CNetFileTransfer::InsertDownload(CMwNodRef<CNetFileTransferDownload> download)
{
    // Must come before the move below, which empties `download`.
    m_DownloadsOfPacks[download->PackDesc.Get()] = download.Get();
    // `Downloads` must always be sorted by level for this search to work. A new entry goes behind
    // those of the same level, so that among equals the earlier one stays first.
    const auto place = std::ranges::upper_bound(Downloads, download->PriorityLevel, {},
                                                [](const auto& each) { return each->PriorityLevel; });
    Downloads.insert(place, std::move(download));
}

void CNetFileTransfer::RemoveDownload(CNetFileTransferDownload& download)
{
    const CMwNodRef<CNetFileTransferDownload> held(&download);
    // Must run while the download still has its File, name and size, because uploads that wait for
    // it take these over.
    ReleaseDownloadPackLink(download);
    // The map may already lead to another download of the same pack, or to none after ClearAll;
    // such an entry stays as it is.
    if (FindDownload(*download.PackDesc) == &download) m_DownloadsOfPacks.erase(download.PackDesc.Get());
    std::erase(Downloads, held);
    std::erase(TerminatedDownloads, held);
}

// Changes the priority of a download. The download does not become less urgent if its PriorityFlags tell of a more
// urgent request for the file, or if a player has sent nearly all of it.
void CNetFileTransfer::SetDownloadPriority(CNetFileTransferDownload& download, u32 priority)
{
    // The mark is kept even if the level does not change below, so the request still counts when
    // somebody later asks for less urgency.
    MarkPriority(download, priority);
    // An awaited file loses the share of its kind, so that priority 0 gives level 0, ahead of all
    // kinds with a priority above 0.
    const u8 kind = download.IsAwaited ? 0 : GetKindPriority(*download.PackDesc);
    const u8 level = u8(std::min(priority + kind, 255u));
    if (level == download.PriorityLevel) return;
    // A request with 100 yields to an earlier urgent one, and a background request yields to
    // either mark. For example, a file of kind priority 10 that was requested with 0 has level 10;
    // a request with 200 would make it 210, but kWasUrgent keeps it at 10.
    const u8 keeping = priority == 100 ? CNetFileTransferDownload::kWasUrgent
                       : priority >= kBackground
                           ? CNetFileTransferDownload::kWasUrgent | CNetFileTransferDownload::kWasNormal
                           : 0;
    if (level > download.PriorityLevel &&
        (download.PriorityFlags & keeping || (download.ActiveSource && download.IsNearlyFinished())))
        return;
    // The level must not change while the download is in the list, because that would break the
    // sorting that InsertDownload relies on. `held` keeps the object alive between the two steps.
    const CMwNodRef<CNetFileTransferDownload> held(&download);
    std::erase(Downloads, held);
    download.ApplyPriorityLevel(level);
    InsertDownload(held);
}

void CNetFileTransfer::SetDownloadPriorityFromSession(const CSystemPackDesc& desc)
{
    CNetFileTransferDownload* const download = FindDownload(desc);
    if (!download) return;
    // With the marks gone, only a nearly finished transfer can still keep the download from going
    // to the background. Levels below 100 count as urgent and get their mark back.
    download->PriorityFlags = 0;
    if (download->PriorityLevel < 100)
        MarkPriority(*download, 0);
    else
        SetDownloadPriority(*download, kBackground);
}

void CNetFileTransfer::SetBackgroundPriority(const CSystemPackDesc& desc)
{
    // Unlike SetDownloadPriorityFromSession, this respects the marks of earlier requests.
    if (CNetFileTransferDownload* const download = FindDownload(desc)) SetDownloadPriority(*download, kBackground);
}

bool CNetFileTransfer::MarkDownloadAwaited(const CSystemPackDesc& desc)
{
    CNetFileTransferDownload* const download = FindDownload(desc);
    // False tells the caller that there is nothing to wait for.
    if (!download) return false;
    WaitForDownload = false; // while this is true, neither players nor the server are asked for files
    // The steps inside are done only at the first call; repeated calls just return whether waiting
    // still makes sense. IsAwaited has to be true before SetDownloadPriority, which reads it to
    // leave out the priority of the kind.
    if (!std::exchange(download->IsAwaited, true)) {
        download->SkipServerSource = false;
        download->EarliestActivationTime = 0;
        SetDownloadPriority(*download, 0); // goes before all files for which the game does not wait
        for (const auto& peer : IPSources)
            if (peer->IsServer && !peer->ConnectionTested) peer->ConnectTimeOut = 0;
    }
    // A file that the server has refused may still come from another source.
    return !download->IsRefusedByServer || download->DownloadState != CNetFileTransferDownload::EState::WaitingSources;
}

void CNetFileTransfer::ResetDownloadPriorities()
{
    // Changes all levels in place and sorts afterwards. SetDownloadPriority cannot be used in this
    // loop, because it takes entries out of the list and puts them back. The stable sorting keeps
    // the order among equal levels.
    ClearPriorityFlags();
    for (const auto& download : Downloads)
        download->ApplyPriorityLevel(u8(std::min(kBackground + GetKindPriority(*download->PackDesc), 255u)));
    std::ranges::stable_sort(Downloads, {}, [](const auto& each) { return each->PriorityLevel; });
}

void CNetFileTransfer::ClearPriorityFlags()
{
    for (const auto& download : Downloads) download->PriorityFlags = 0;
}

void CNetFileTransfer::RevalidateDownloads()
{
    // Goes through a copy, because RemoveDownload erases from `Downloads`. The copy also holds a
    // reference to each download during its round.
    for (const auto& download : std::vector(Downloads.begin(), Downloads.end())) {
        if (download->IsNearlyFinished()) continue;
        download->Cancel();
        RemoveDownload(*download);
    }
    ResetDownloadPriorities();
}

void CNetFileTransfer::CancelDownloadOfPack(CSystemPackDesc& desc)
{
    if (CNetFileTransferDownload* const download = FindDownload(desc)) {
        download->Cancel();
        RemoveDownload(*download);
    }
    // Uploads of this content end even if there was no download of it.
    CancelUploadsOf(desc.Checksum);
}

void CNetFileTransfer::CancelUploadsOf(const SSha256& checksum)
{
    // Only marks the uploads, and so can be called while somebody goes through the list.
    // FindUpload ignores marked ones from now on. An upload that was marked before stays marked.
    for (const auto& upload : Uploads) upload->ForceCancel |= upload->Checksum == checksum;
}

bool CNetFileTransfer::IsFileTransferred(const CSystemFid& file) const
{
    // Compares the file objects by identity, not by name or content.
    const auto isOfFile = [&](const auto& transfer) { return transfer->File.Get() == &file; };
    return std::ranges::any_of(Downloads, isOfFile) || std::ranges::any_of(Uploads, isOfFile);
}

void CNetFileTransfer::OnDownloadReady(CNetFileTransferDownload& download)
{
    // Only queues the download here; the check of the file waits for StoreTerminatedDownloads.
    TerminatedDownloads.emplace_back(&download);
    OnDownloadTerminated(download);
}

// Tells the uploads that wait for this download whether the file has come.
void CNetFileTransfer::ReleaseDownloadPackLink(const CNetFileTransferDownload& download)
{
    // Uploads are matched by checksum, so a download without one has none waiting for it.
    if (download.Checksum == SSha256()) return;
    for (const auto& upload : Uploads) {
        if (upload->File || upload->Checksum != download.Checksum) continue;
        // A download that ends without a file cannot serve anybody, so the waiting uploads are
        // cancelled. Otherwise they get the file together with its name and size.
        upload->ForceCancel |= !download.File;
        upload->Name = download.Name;
        upload->File = download.File;
        upload->TotalSize = download.TotalSize;
    }
}

// Gives a file that was stored in the cache to the other downloads for the cache that wait for the same content. There
// can be several, because a content can have several names. Light maps are not shared.
void CNetFileTransfer::GiveFileToOtherDownloads(const CNetFileTransferDownload& stored)
{
    // A pack without a folder counts as one for the cache.
    const auto isForCache = [&](const CSystemFids* folder) { return !folder || folder == DiskCacheDir.Get(); };
    if (!stored.File || !isForCache(stored.File->Folder) || IsLightMapName(stored.PackDesc->Name)) return;
    for (const auto& download : Downloads) {
        // Finished downloads are left alone. The others stop their own transfer and then take over
        // the file, so the same content is not fetched twice.
        if (download->Checksum != stored.Checksum || !isForCache(download->PackDesc->Folder.Get()) ||
            download->DownloadState == CNetFileTransferDownload::EState::Done)
            continue;
        download->Cancel();
        download->File = stored.File;
    }
}

void CNetFileTransfer::StoreTerminatedDownloads()
{
    if (TerminatedDownloads.empty()) return;
    // Takes the whole queue first. A download that ends while these are checked goes into the new,
    // empty list and waits for the next call, without disturbing this loop.
    for (const auto& download : std::exchange(TerminatedDownloads, {})) {
        // The state may have changed since the download was queued, for instance because an
        // earlier one in this loop had the same content and gave it its file.
        if (download->DownloadState != CNetFileTransferDownload::EState::OnTermination) continue;
        download->VerifyAndStore();
        GiveFileToOtherDownloads(*download);
    }
    if (PackManager) PackManager->TrimCache(true); // somebody may be driving
}

void CNetFileTransfer::ClearAll()
{
    for (const auto& upload : Uploads) upload->Shutdown();
    Uploads.clear();
    // The map is emptied and the list exchanged before Cancel runs, so that nothing called from
    // there finds a download that is about to go.
    m_DownloadsOfPacks.clear();
    for (const auto& download : std::exchange(Downloads, {})) download->Cancel();
    TerminatedDownloads.clear();
    // Sets every value of both directions back to its default, including the BandwidthLimit that
    // AttachPackManager has set. The peers stay in their list.
    Send = Receive = {};
    SendBudget = NbOfCurrentUls = NbOfCurrentDls = m_SourceMessages = m_QueueAnswers = 0;
}

// Messages

bool CNetFileTransfer::SendForm(CNetFileTransferForm& form, CNetConnection& connection)
{
    // Filled in here for all messages, so callers only set who receives them. The other side uses
    // the key and player id to recognise the sender.
    form.SenderKey = P2PKey;
    form.SenderPlayerId = PlayerUId;
    form.TimeStamp = GetNow();
    try {
        // The function that counts the bytes has its own copy of `m_Sent` and does not capture
        // `this`, so it needs nothing from the manager when the connection calls it.
        return connection.Send(
            form, [sent = m_Sent](u32 bytes, ENetChannel channel) { sent->Push(bytes, channel, GetNow()); });
    } catch (const CNetSystemError&) {
        // A failure in the network becomes a plain false, like a message that could not be sent.
        return false;
    }
}

bool CNetFileTransfer::SendToPeer(const CNetIPSource& peer, CNetFileTransferForm& form, CNetConnection* connection)
{
    form.DestKey = peer.P2PKey;
    form.DestPlayerId = peer.PlayerUId;
    // A null connection is allowed and counts as not sent.
    return connection && SendForm(form, *connection);
}

void CNetFileTransfer::Answer(CNetFileTransferForm& answer, const CNetFileTransferForm& to, CNetConnection& connection)
{
    // Sends the ids back as they came, because the receiver finds its own source or upload by
    // them. An upload id is only meaningful in a SourceAnswer, which goes to the uploader.
    answer.DestKey = to.SenderKey;
    answer.DestPlayerId = to.SenderPlayerId;
    answer.IdUpload = answer.Kind == EKind::SourceAnswer ? to.IdUpload : 0;
    answer.IdDownload = to.IdDownload;
    answer.IdSource = to.IdSource;
    // A connection that cannot carry the answer is treated as closed, so the peer that uses it
    // learns of the loss.
    if (!SendForm(answer, connection)) OnConnectionClosed(connection);
}

void CNetFileTransfer::Refuse(CNetConnection& connection, const CNetFileTransferForm& to, EReason reason)
{
    // The kind depends on the role of the other side. Whoever sends TransferStart or Data is
    // uploading and expects a SourceAnswer; anybody else gets an Answer.
    const bool isFromUploader = to.Kind == EKind::TransferStart || to.Kind == EKind::Data;
    CNetFileTransferForm form(isFromUploader ? EKind::SourceAnswer : EKind::Answer);
    form.Reason = reason;
    Answer(form, to, connection);
}

// Tells the peer through the session that neither side can connect to the other.
void CNetFileTransfer::RefuseThroughSession(const CNetFileTransferUpload& upload)
{
    // Without a way through the session there is no means to tell the peer, because the direct
    // connection is what has failed.
    if (!upload.PeerRecord->IsReachableThroughSession()) return;
    CNetFileTransferForm form(CNetFileTransferForm::Answer);
    form.IdDownload = upload.IdDownload;
    form.IdSource = upload.IdSource;
    form.Reason = EReason::Unreachable;
    SendToPeer(*upload.PeerRecord, form, upload.PeerRecord->GameConnection.Get());
}

CNetFileTransferUpload* CNetFileTransfer::FindUpload(const CNetFileTransferForm& form,
                                                     const CNetConnection& connection) const
{
    // The id alone is not enough, because ids are small and get used again. The upload must also
    // be running, the message must come from its peer, and it must be addressed to the key of this
    // side.
    const auto found = std::ranges::find(Uploads, form.IdUpload, [](const auto& each) { return each->IdUpload; });
    const bool isKnown =
        found != Uploads.end() && !(*found)->ForceCancel && (*found)->PeerRecord->IsSenderOf(form, connection);
    return isKnown && form.DestKey == P2PKey ? found->Get() : nullptr;
}

void CNetFileTransfer::OnFormReceived(const CNetFileTransferForm& form, CNetConnection& connection)
{
    if (form.Kind == EKind::Request) return OnDownloadRequest(form, connection);
    if (form.Kind == EKind::SourceAnswer || form.Kind == EKind::Completion) {
        // The reference keeps the upload alive if it is taken out of the list while it handles the
        // message.
        const CMwNodRef<CNetFileTransferUpload> upload(FindUpload(form, connection));
        if (upload && form.Kind == EKind::Completion)
            upload->OnCompletion(form, connection);
        else if (upload)
            upload->OnSourceAnswer(form, connection);
        else if (form.NbChannelsAccepted > 0 || form.Reason == EReason::NotNow)
            Refuse(connection, form, form.DestKey == P2PKey ? EReason::UnknownUpload : EReason::UnknownKey);
        // Both kinds end here, known or not. An unknown upload is reported only if the other side
        // has accepted channels or asks to wait, since it then still counts on the upload; a plain
        // refusal needs no reply.
        return;
    }
    const auto found = std::ranges::find(Downloads, form.IdDownload, [](const auto& each) { return each->IdDownload; });
    const CMwNodRef<CNetFileTransferDownload> download = found == Downloads.end() ? nullptr : *found;
    // Source and download are both held, because handling a message can end either of them.
    const CMwNodRef<CNetSource> source(download ? download->FindSource(form.IdSource) : nullptr);
    const bool isKnown =
        form.DestKey == P2PKey && source && !source->ForceCancel && source->PeerRecord->IsSenderOf(form, connection);
    // These are replies themselves. An unknown one is dropped silently, so that two sides do not
    // go on refusing each other's refusals.
    if (form.Kind == EKind::Answer || form.Kind == EKind::Locator) {
        if (!isKnown) return;
        return form.Kind == EKind::Answer ? source->OnAnswer(form, connection) : source->OnLocator(form, connection);
    }
    if (!connection.IsUsable() || (form.Kind == EKind::Data && form.Bytes.empty())) return;
    // What remains here comes from an uploader that should stop sending to a source that is gone
    // or done. The reason names the first thing that does not fit: the key, then the download,
    // then the source.
    if (!isKnown || source->SourceState == CNetSource::EState::Done)
        Refuse(connection, form,
               form.DestKey != P2PKey ? EReason::UnknownKey
               : !download            ? EReason::UnknownDownload
                                      : EReason::UnknownSource);
    else if (form.Kind == EKind::Data)
        source->OnData(form, connection);
    else
        source->OnTransferStart(form, connection);
}

// Returns the peer that has sent a request, and adds it if it is new. A new peer that is no player of this session
// becomes a stranger: this side does not connect to it, and so does not ask it for files.
CNetIPSource* CNetFileTransfer::FindOrAddSender(const CNetFileTransferForm& request, CNetConnection& connection)
{
    // The address that the request claims is checked against the connection it came through.
    if (!CanBePeer(request.Address, &connection)) return nullptr;
    const auto found =
        std::ranges::find_if(IPSources, [&](const auto& peer) { return peer->IsSenderOf(request, connection); });
    if (found != IPSources.end()) return found->Get();
    if (IsSessionConnection(connection)) // a player of this session who has not been passed to AddIPSource yet
        return AddIPSource({ .Address = request.Address,
                             .Key = request.SenderKey,
                             .DownloadRate = request.DownloadRate,
                             .UploadRate = request.UploadRate,
                             .IsUploadEnabled = request.UploadEnabled,
                             .PlayerId = request.SenderPlayerId,
                             .GameConnection = &connection });
    // For a stranger the address of the connection itself is stored, not the one named in the
    // request.
    CNetIPSource* const stranger = AddPeer(connection.GetPeerAddress(), request.SenderKey);
    if (!stranger) return nullptr;
    // Looks like a peer whose connection test is over and has failed, so no attempt to connect is
    // made.
    stranger->IsStranger = stranger->ConnectionTested = true;
    stranger->ConnectionPossible = false;
    return stranger;
}

void CNetFileTransfer::OnDownloadRequest(const CNetFileTransferForm& form, CNetConnection& connection)
{
    const auto refuse = [&](EReason reason) { Refuse(connection, form, reason); };
    if (!connection.IsUsable()) return;
    // The order of the checks below decides which reason the other side hears, because the first
    // one that applies is sent.
    if (form.DestKey != P2PKey) return refuse(EReason::UnknownKey);
    const CMwNodRef<CNetIPSource> peer(FindOrAddSender(form, connection));
    if (!peer) return refuse(EReason::UnknownKey);
    // Noted before the request is judged, so contact counts even if the request is refused.
    peer->OnMessage(connection);
    if (IsSessionConnection(connection))
        peer->AssumeReachableIfUntried();
    else
        peer->CanBeConnectedBy |= !connection.ClientToServer;
    if (form.Checksum == SSha256() || form.Checksum == CSystemPackDesc::kAdImage ||
        form.Checksum == CSystemPackDesc::kInContainer)
        return refuse(EReason::UnknownPack);
    // A peer that got no answer may ask again. The same peer, ids and checksum mean the same
    // request, which goes to the upload that exists instead of creating a second one.
    for (const auto& upload : Uploads)
        if (upload->PeerRecord == peer && upload->IdDownload == form.IdDownload && upload->IdSource == form.IdSource &&
            upload->Checksum == form.Checksum && !upload->ForceCancel)
            return CMwNodRef(upload)->OnRepeatedRequest(form, connection);

    CSystemPackDesc* const desc = PackManager ? PackManager->FindPackDescByChecksum(form.Checksum) : nullptr;
    // Comes before the checks for uploads, so a web address is given even while uploads are
    // disabled or neither side can connect to the other. The address must name a server that can
    // be parsed.
    if (form.AcceptUrl && desc && g_NetTransferParams.LocatorSwitch && !ParseHttpUrl(desc->Url).Server.empty()) {
        CNetFileTransferForm answer(CNetFileTransferForm::Locator);
        answer.Name = desc->Name;
        answer.Url = desc->Url;
        return Answer(answer, form, connection);
    }
    if (!IsUploadEnabled()) return refuse(EReason::UploadsDisabled);
    if (!peer->CanEitherSideConnect()) return refuse(EReason::Unreachable);
    if (!form.AcceptP2P) return refuse(EReason::OnlyUrlAccepted);
    const CNetFileTransferDownload* const download = desc ? FindDownload(*desc) : nullptr;
    const bool hasFile = desc && desc->GetFid() && desc->GetFid()->Exists();
    // A file that is still on its way can be offered too, as long as some source may have the
    // whole of it. ReleaseDownloadPackLink later gives the upload its file or cancels it.
    const bool isComing = download && download->DownloadState != CNetFileTransferDownload::EState::WaitingSources &&
                          download->NbOfEffectiveSources > 0;
    if (!desc || !GetSwitches(*desc).Upload || (!hasFile && !isComing)) return refuse(EReason::UnknownPack);
    // The most uploads for one player, for one stranger and for all together; further requests are ignored.
    constexpr u32 kMaxPerPlayer = 300, kMaxPerStranger = 20, kMaxInAll = 20000;
    const u32 most = peer->IsStranger ? kMaxPerStranger : kMaxPerPlayer;
    // The cheap check for one peer and the one for all uploads both come before the upload is
    // created, so requests beyond them take no further memory.
    if (peer->CountUsers(ClassIdOf<CNetFileTransferUpload>) >= most || Uploads.size() >= kMaxInAll) return;

    static u16 s_LastId = 0;
    const CMwNodRef<CNetFileTransferUpload> upload(
        new CNetFileTransferUpload(*this, *peer, form, connection, NextId(&s_LastId, [this](u16 id) {
            return std::ranges::any_of(Uploads, [=](const auto& each) { return each->IdUpload == id; });
        })));
    // Without the file, the checks above have made sure that `download` is not null, so name and
    // size can come from it. `File` then stays empty, which marks the upload as waiting.
    upload->Name = hasFile ? desc->Name : download->Name;
    upload->TotalSize = hasFile ? u32(desc->GetFid()->GetSize()) : download->TotalSize;
    if (hasFile) upload->File = desc->GetFid();
    Uploads.push_back(upload);
}
