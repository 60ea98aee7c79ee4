#include "game/session/rounds/map_content.h"

#include "core/archive_fields.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/timer.h"
#include "core/log.h"
#include "game/application/content/map_items.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/catalog.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/challenge_info.h"
#include "game/players/avatar.h"
#include "game/players/player_info.h"
#include "game/players/player_services.h"
#include "game/session/ctn_network.h"
#include "game/session/file_transfer.h"
#include "game/session/messages/ctn_form.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/rounds/map_file.h"
#include "game/session/rounds/map_list.h"
#include "game/session/sending.h"
#include "game/session/tuning.h"
#include "game/session/wait.h"
#include "platform/files.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/author_files.h"
#include "system/packs/sharing.h"
#include "system/paths.h"

#include <algorithm>

CGameMapNeeds::CGameMapNeeds(CGameCtnNetwork& session) : m_Session(session)
{
    session.FileTransfer->GetUrgencyRank = [this](const SSha256& checksum) { return GetUrgencyRank(checksum); };
}
CGameMapNeeds::~CGameMapNeeds() = default;

std::vector<SGameCtnIdentifier> CGameMapNeeds::GetVehicles() const
{
    std::vector<SGameCtnIdentifier> vehicles;
    for (const SGameCtnIdentifier& vehicle : { m_Current.Vehicle, m_Next.Vehicle })
        if (vehicle.Id.IsAssigned() && std::ranges::find(vehicles, vehicle) == vehicles.end())
            vehicles.push_back(vehicle);
    return vehicles;
}

void CGameMapNeeds::Forget()
{
    m_Current = {};
    m_Next = {};
    m_FilesOfMapAsGuest.reset();
    m_FileListRound.reset();
    m_IsListArriving = false;
    m_Arriving = {};
    m_Unread.clear();
    for (const auto& [key, need] : std::exchange(m_Needs, {}))
        if (m_Session.FileTransfer) m_Session.FileTransfer->SetBackgroundPriority(*need.Pack);
    OnNeedsChanged();
    ForgetUnusedFileNames(0);
}

// Once there are `maxNewNames` new file names, removes those whose files are not on this machine, and that nobody needs
// any more. Otherwise the names would pile up, because hosts and guests may name any number of files.
void CGameMapNeeds::ForgetUnusedFileNames(u32 maxNewNames)
{
    CSystemPackManager* const packs = m_Session.PackManager.Get();
    if (packs && !m_FileNameCountAtStart && m_Session.IsInNetworkGame)
        m_FileNameCountAtStart = m_CreatedNameCountAtLastCleanup = packs->GetCreatedCount();
    if (!packs || !m_FileNameCountAtStart || packs->GetCreatedCount() - m_CreatedNameCountAtLastCleanup < maxNewNames)
        return;
    packs->RemovePackDescsWithoutFile(*m_FileNameCountAtStart);
    m_CreatedNameCountAtLastCleanup = packs->GetCreatedCount();
    if (maxNewNames == 0) m_FileNameCountAtStart.reset();
}

// The host's part: which files its guests need for the map.

// Returns whether guests must not get a file because it lies behind a symbolic link. Otherwise, a stranger's map could
// name a link that an archive from the web has brought, and guests would get a private file of the host.
static bool IsKeptFromGuests(const CSystemPackDesc& content)
{
    CSystemFid* const file = content.WasReferredToByChecksum ? nullptr : content.GetFid();
    if (!file || ExplainLinkThatBlocksSharing(*file).empty()) return false;
    LogUnsharedFile(*file, "the map");
    return true;
}

// Returns the files that guests may need for a map, also those of a title, because guests may have another version of
// the title. Guests who have the same version fetch nothing.
static std::vector<CGameMapNeeds::FPack> FindFilesOf(const CGameCtnNetwork& session, const CGameCtnChallenge& map)
{
    std::optional<CInstalledMapItems> items; // the blocks and items that have come with the map
    if (session.App) items.emplace(*session.App, map);
    const SGameCtnMapOverrides* const overrides = session.GetMapOverrides();
    CGameCtnChallenge::SDependencies all = map.CollectDependencies(overrides ? *overrides : SGameCtnMapOverrides());
    std::erase_if(all.Packs, [&](const auto& content) {
        const bool isOfTool = overrides && overrides->Music == content;
        return !isOfTool && IsKeptFromGuests(*content);
    });
    for (const auto& file : all.Files) {
        CSystemPackDesc* const content = items ? items->FindContent(*file) : nullptr;
        const bool isOfGame = file->HasBytesElsewhere() && !CSystemEngine::s_Instance->IsInUserFolders(*file);
        if (content)
            all.Packs.emplace_back(content);
        else if (session.PackManager && !isOfGame) // the game's own files are left out, because all players have them
            all.Packs.emplace_back(&session.PackManager->GetPackDescForFid(*file));
    }
    return std::move(all.Packs);
}

// Returns the description of the pack that contains the decoration, or null if there is none.
static CSystemPackDesc* FindDecorationPack(const CGameCtnNetwork& session, const SGameCtnIdentifier& decoration)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    const CGameCtnArticle* const article = catalog ? catalog->FindArticle(decoration) : nullptr;
    const bool isInPack = article && article->CollectorFid && article->CollectorFid->HasBytesElsewhere();
    return isInPack && session.PackManager ? session.PackManager->FindByFid(&article->CollectorFid->GetFidOnDisk())
                                           : nullptr;
}

CGameMapNeeds::SNextMap CGameMapNeeds::ReadNextMap()
{
    const CGameServerMaps::SMap* const next = m_Session.Maps->GetNextMap();
    CSystemFid* const file = next ? next->Info->GetFid() : nullptr;
    if (!file) return {};
    u64 time = 0;
    GetFileLastWriteTime(file->GetFidOnDisk().GetFullFileName(), &time);
    if (m_LastRead.File.Get() == file && m_LastRead.Time == time) return m_LastRead.Needs;

    m_LastRead = { .File = file, .Time = time };
    const SGameMapFile read = ReadMapFile(file, CGameCtnNetForm::kMaxMapFile);
    if (!read.Map) return {};
    SNextMap& needs = m_LastRead.Needs;
    needs.Files = FindFilesOf(m_Session, *read.Map);
    needs.Vehicle = read.Map->GetEffectiveVehicle();
    needs.Name = read.Map->MapName;
    needs.Map = read.Map->Identifier;
    needs.Decoration = read.Map->GetDecorationIdentifier();
    if (m_Session.PackManager) needs.OwnFile = &m_Session.PackManager->GetPackDescForFid(*file);
    if (const CSystemPackDesc* const pack = FindDecorationPack(m_Session, needs.Decoration))
        needs.DecorationChecksum = pack->Checksum;
    return needs;
}

// How many seconds of a frame may be spent on checksums, or on reading the lists of files.
static constexpr float kMaxSecondsPerFrame = 0.05f;

CMwRoutine CGameMapNeeds::ComputeChecksums()
{
    const CMwNodRef<CGameCtnChallenge> map = m_Session.MapFile->Map;
    std::vector<FPack> files = ReadNextMap().Files;
    if (map) std::ranges::copy(FindFilesOf(m_Session, *map), std::back_inserter(files));
    u64 start = GetPerfTicks();
    for (const FPack& file : files) {
        file->GetOrComputeChecksum();
        if (TicksToSeconds(GetPerfTicks() - start) < kMaxSecondsPerFrame) continue;
        co_await NextFrame();
        start = GetPerfTicks();
    }
}

void CGameMapNeeds::AnnounceNeeds(bool hasOnlyNextMapChanged)
{
    const std::vector<SGameCtnIdentifier> known = GetVehicles();
    const CGameCtnChallenge* const map = m_Session.MapFile->Map.Get();
    if (!hasOnlyNextMapChanged) m_Current = {};
    if (!hasOnlyNextMapChanged && map) m_Current = { FindFilesOf(m_Session, *map), map->GetEffectiveVehicle() };
    m_Next = ReadNextMap();
    const auto isNew = [&](const SGameCtnIdentifier& vehicle) {
        return vehicle.Id.IsAssigned() && std::ranges::find(known, vehicle) == known.end();
    };
    const bool isSame = m_Next.Vehicle == m_Current.Vehicle;
    SendFileList(CGameNetForm::kToAll, hasOnlyNextMapChanged);
    SendVehicles(CGameNetForm::kToAll, hasOnlyNextMapChanged, isNew(m_Current.Vehicle),
                 !isSame && isNew(m_Next.Vehicle));
    LastAnnounceTime = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    OnNeedsChanged();
}

void CGameMapNeeds::SendTo(u8 player)
{
    SendFileList(player, false);
    SendVehicles(player, false, true, m_Next.Vehicle != m_Current.Vehicle);
}

// The messages that list files and skins.

static constexpr u32 kMaxContentForm = 0xFFFF, kRestOfFiles = 8192;

template <class Count, class T, class F>
// Writes as many elements as fit into the message, and returns their number.
static size_t WriteWhatFits(CClassicBuffer& payload, std::span<const T> list, u32 end, F write)
{
    CClassicBufferMemory all;
    Count count = 0;
    for (const T& each : list) {
        CClassicBufferMemory one;
        CClassicArchive archive(one, CClassicArchive::Writes);
        write(archive, each);
        if (count == Count(~Count(0)) || payload.GetSize() + all.GetSize() + one.GetSize() + sizeof count > end) break;
        all.WriteAll(one.Bytes.data(), one.GetSize());
        ++count;
    }
    payload.WriteAll(&count, sizeof count);
    payload.WriteAll(all.Bytes.data(), all.GetSize());
    return count;
}

// Bits in the first byte of a message that lists files. kHasOnlyNextMapChanged: only the list for the next map is new.
// Large maps need several messages: all but the first one have kGoesOn, and all but the last one kIsNotAll, so that
// guests wait for the rest.
static constexpr u8 kHasOnlyNextMapChanged = 1, kGoesOn = 2, kIsNotAll = 4;

void CGameMapNeeds::SNextMap::Archive(CClassicArchive& archive)
{
    DoFields(archive, Name, Map, Decoration, UnusedDecorationValues);
    CSystemPackManager::ArchivePackDescRef(archive, &OwnFile, false);
    DoFields(archive, DecorationChecksum);
}

void CGameMapNeeds::SendFileList(u8 player, bool hasOnlyNextMapChanged)
{
    const auto write = [](CClassicArchive& one, FPack pack) {
        CSystemPackManager::ArchivePackDescRef(one, &pack, false);
    };
    std::span<const FPack> current(m_Current.Files), next(m_Next.Files);
    for (u8 mark = 0; mark == 0 || !current.empty() || !next.empty(); mark = kGoesOn) {
        CGameCtnNetForm form(CGameCtnNetForm::MapResources);
        CClassicArchive archive(form.Payload, CClassicArchive::Writes);
        DoFields(archive, u8());
        const size_t before = current.size() + next.size();
        for (auto* const files : { &current, &next }) {
            const size_t count = WriteWhatFits<u16>(form.Payload, *files, kMaxContentForm - kRestOfFiles, write);
            *files = files->subspan(count);
        }
        if (current.size() + next.size() == before) // leaves out a file that fits into no message
            if (auto& files = current.empty() ? next : current; !files.empty()) files = files.subspan(1);
        form.Payload.Bytes[0] = mark | (hasOnlyNextMapChanged ? kHasOnlyNextMapChanged : 0) |
                                (current.empty() && next.empty() ? 0 : kIsNotAll);
        m_Next.Archive(archive);
        SendGameForm(m_Session, form, player, true);
    }
}

// Writes the skins, each with all players who wear it. Skins that do not fit into the message are left out.
void CGameMapNeeds::WriteSkins(CClassicBuffer& payload, const SGameCtnIdentifier& vehicle) const
{
    struct SGroup {
        SGameSkinRef Skin;
        std::vector<u8> Players;
    };
    std::vector<SGroup> groups;
    for (const auto& player : m_Session.PlayerInfos) {
        const auto& info = static_cast<const CGamePlayerInfo&>(*player);
        const s32 index = info.FindSkinIndex(vehicle);
        const bool isWorn = index >= 0 && info.Skins[index].Skin.Checksum != SSha256();
        if (!isWorn || info.GetPlayerId() == SNetPlayerIdPool::kNone) continue;
        const SGameSkinRef& skin = info.Skins[index].Skin;
        const auto same = [&](const SGroup& group) { return group.Skin.Checksum == skin.Checksum; };
        auto group = std::ranges::find_if(groups, same);
        if (group == groups.end()) group = groups.insert(group, { skin, {} });
        group->Players.push_back(info.GetPlayerId());
    }
    const auto write = [](CClassicArchive& archive, SGroup group) {
        DoFields(archive, group.Skin, u8(group.Players.size()));
        for (u8& player : group.Players) DoFields(archive, player);
    };
    WriteWhatFits<u8>(payload, std::span<const SGroup>(groups), kMaxContentForm - kRestOfFiles, write);
}

void CGameMapNeeds::ReadSkins(CClassicArchive& archive, const SGameCtnIdentifier& vehicle)
{
    u8 groupCount = 0;
    DoFields(archive, groupCount);
    while (groupCount--) {
        SGameSkinRef skin;
        u8 playerCount = 0;
        DoFields(archive, skin, playerCount);
        while (playerCount--) {
            u8 id = 0;
            DoFields(archive, id);
            CGameNetPlayerInfo* const player = FindPlayerInfoById(m_Session, id);
            if (player && player != m_Session.LocalPlayer.Get())
                static_cast<CGamePlayerInfo&>(*player).StoreReceivedSkin(vehicle, skin);
        }
    }
}

void CGameMapNeeds::SendVehicles(u8 player, bool hasOnlyNextMapChanged, bool withCurrentSkins, bool withNextSkins)
{
    CGameCtnNetForm form(CGameCtnNetForm::Vehicles);
    CClassicArchive archive(form.Payload, CClassicArchive::Writes);
    DoFields(archive, u8(hasOnlyNextMapChanged), m_Current.Vehicle);
    withCurrentSkins ? WriteSkins(form.Payload, m_Current.Vehicle) : DoFields(archive, u8(0));
    DoFields(archive, m_Next.Vehicle);
    withNextSkins ? WriteSkins(form.Payload, m_Next.Vehicle) : DoFields(archive, u8(0));
    SendGameForm(m_Session, form, player, true);
}

// What the other machines do with the host's messages

void CGameMapNeeds::OnFileList(CClassicArchive& archive)
{
    constexpr size_t kMaxParts = 1000;
    std::vector<u8> bytes = archive.ReadBlock(archive.Buffer->GetSize() - archive.Buffer->GetPosition());
    if (bytes.empty()) return;
    if (!(bytes[0] & (kGoesOn | kHasOnlyNextMapChanged))) m_Unread.clear(); // a new list replaces the last one
    if (m_Unread.size() < kMaxParts)
        m_Unread.push_back({ std::move(bytes), m_Session.ServerInfo->ChallengeSequenceNumber });
}

// Reading takes only a part of each frame, because each name is looked up on the disk, and a host may tell any number
// of names.
void CGameMapNeeds::ReadFileList()
{
    const u64 start = GetPerfTicks();
    while (!m_Unread.empty() && TicksToSeconds(GetPerfTicks() - start) < kMaxSecondsPerFrame) {
        const SUnread part = std::move(m_Unread.front());
        m_Unread.pop_front();
        CClassicBufferMemory bytes(part.Bytes);
        CClassicArchive archive(bytes, CClassicArchive::Reads);
        try {
            ReadFileList(archive, part.Round);
        } catch (const CClassicBufferException& error) {
            Log("[Net] The list of the map's files is damaged: " + ToUtf8(error.Text));
            m_IsListArriving = false;
        }
    }
}

void CGameMapNeeds::ReadFileList(CClassicArchive& archive, u32 round)
{
    constexpr size_t kMaxFiles = 20000; // the most files that a map may need
    u8 marks = 0;
    DoFields(archive, marks);
    if (!(marks & kGoesOn))
        m_Arriving = {};
    else if (!m_IsListArriving)
        return; // this guest has missed the beginning of the list
    m_IsListArriving = marks & kIsNotAll;
    for (std::vector<FPack>* files : { &m_Arriving.Current, &m_Arriving.Next }) {
        u16 count = 0;
        DoFields(archive, count);
        while (count--) {
            if (files->size() >= kMaxFiles) return;
            FPack pack;
            CSystemPackManager::ArchivePackDescRef(archive, &pack, false);
            if (!pack) continue;
            pack->ContentKind = CSystemConfig::MapSkin + 1;
            files->push_back(pack);
        }
    }
    if (m_IsListArriving) return;
    SNextMap next;
    next.Files = std::move(m_Arriving.Next);
    next.Vehicle = m_Next.Vehicle;
    next.Archive(archive);
    if (next.OwnFile) next.OwnFile->ContentKind = CSystemConfig::Map + 1;
    m_Current.Files = std::move(m_Arriving.Current);
    m_Next = std::move(next);
    if (!(marks & kHasOnlyNextMapChanged)) m_FileListRound = round;
    OnNeedsChanged();
}

void CGameMapNeeds::OnVehicles(CClassicArchive& archive)
{
    u8 hasOnlyNextMapChanged = 0;
    DoFields(archive, hasOnlyNextMapChanged);
    for (SGameCtnIdentifier* vehicle : { &m_Current.Vehicle, &m_Next.Vehicle }) {
        DoFields(archive, *vehicle);
        ReadSkins(archive, *vehicle);
    }
    // If the record of this player has no room for all skins, the host may lack those for the new vehicles.
    auto& own = static_cast<CGamePlayerInfo&>(*m_Session.LocalPlayer);
    if (own.Skins.size() > SGamePlayerServices::kMaxSkinsSent) {
        own.NetLevel = kPlayerAll;
        own.MarkChanged();
    }
    OnNeedsChanged();
}

void CGameMapNeeds::OnDecorationChecksum(CClassicArchive& archive)
{
    CMwId map, decoration;
    SSha256 checksum = {};
    DoFields(archive, map, decoration, checksum);
    if (map != m_Next.Map.Id || decoration != m_Next.Decoration.Id) return;
    m_Next.DecorationChecksum = checksum;
    OnNeedsChanged();
}

static bool IsMissingItem(const CMwNodRef<CSystemPackDesc>& file)
{
    return !file->GetFid() && CInstalledMapItems::BelongsToBlockOrItem(*file);
}

// Returns whether no item is waited for any more. Items that cannot come, because they are switched off or because
// nobody has them, do not count.
bool CGameMapNeeds::HaveItemsComeOrFailed()
{
    bool isAwaited = !m_AreNeedsKnown || m_IsListArriving || !m_Unread.empty();
    for (const FPack& file : m_Current.Files)
        if (IsMissingItem(file)) isAwaited |= m_Session.FileTransfer->MarkDownloadAwaited(*file);
    return !isAwaited;
}

// Returns a number that changes whenever one of the map's files, or more of an item, has arrived. It also changes with
// time while the server has promised an item, because many guests may have their turn before this one.
u64 CGameMapNeeds::MeasureItemProgress() const
{
    u64 sum = 0;
    for (const FPack& file : m_Current.Files) {
        const CNetFileTransferDownload* const download =
            IsMissingItem(file) ? m_Session.FileTransfer->FindDownload(*file) : nullptr;
        u32 done = 0, total;
        if (download) download->GetProgress(&done, &total);
        if (download && download->IsPromisedByServer()) done += CMwCmdBufferCore::s_Instance->Timer.NowMs;
        sum += file->GetFid() ? 1 : done;
    }
    return sum;
}

SGameMapFile CGameMapNeeds::ReadMap(std::vector<u8> bytes) const
{
    const CAuthorFiles files(m_Current.Files);
    return ReadMapFile(std::move(bytes));
}

CMwRoutineOf<bool> CGameMapNeeds::FetchItems()
{
    constexpr u32 kQuietTime = 1000; // in ms: how long the player waits for items before a message is shown
    m_FilesOfMapAsGuest.reset();
    if (!m_Session.App) co_return true;
    const CMwId uid = m_Session.GetCtnServerInfo().MapUid;
    const auto isOver = [&] { return !IsPlaying(m_Session) || m_Session.GetCtnServerInfo().MapUid != uid; };
    const auto isDone = [&] { return HaveItemsComeOrFailed() || isOver(); };
    // The uid of a map may come before the list of its files. The list here is then still that of the last map.
    const auto areFilesKnown = [&] { return m_FileListRound == m_Session.ServerInfo->ChallengeSequenceNumber; };
    if (!co_await WaitForServer(m_Session, [&] { return areFilesKnown() || isOver(); })) co_return false;
    if (!co_await WaitUntil(isDone, kQuietTime)) { // after this time, a message lets the player cancel
        const CMwNodRef<CGameDialogs> dialogs = GetDialogs();
        const CShownDialog shown(*dialogs, dialogs->DoWaitMessage({ .Message = Translated(u"Please wait..."),
                                                                    .Abort = Translated(u"Cancel") }));
        const auto isCancelled = [&] { return shown.IsWaitCancelled(); };
        CStallTimer standstill(g_GameNetTuning.MapStallTime);
        co_await WaitUntil([&] { return isDone() || isCancelled() || standstill.IsOver(MeasureItemProgress()); });
        if (isCancelled() && !isDone()) co_return false;
    }
    if (isOver()) co_return true;
    for (const FPack& file : m_Current.Files)
        if (IsMissingItem(file)) Log("[Net] A file of the map has not arrived: " + ToUtf8(file->Name));
    m_FilesOfMapAsGuest = m_Current.Files;
    co_return true;
}

CFastStringInt CGameMapNeeds::ExplainMissingItems() const
{
    CFastStringInt names;
    for (const FPack& file : m_FilesOfMapAsGuest.value_or(std::vector<FPack>()))
        if (IsMissingItem(file)) names += u"\n - " + PathGetFileName(file->Name);
    if (names.empty()) return {};
    const bool isDiskFailing = m_Session.FileTransfer->IsDiskFailing();
    return Translated(u"Unable to download data: ") + names +
           (isDiskFailing ? u'\n' + Translated(u"Nothing can be written to the disk.") : u"");
}

u32 CGameMapNeeds::GetUrgencyRank(const SSha256& checksum) const
{
    const auto isIt = [&](const FPack& file) { return file && file->Checksum == checksum; };
    if (std::ranges::any_of(m_Current.Files, isIt)) return 0;
    const bool isOfNext =
        isIt(m_Next.OwnFile) || checksum == m_Next.DecorationChecksum || std::ranges::any_of(m_Next.Files, isIt);
    return isOfNext ? 1 : 2;
}

// Which files are fetched, and in which order

static constexpr u32 kNeededNow = 0, kNeededNext = 100;

CGameMapNeeds::FNeeds CGameMapNeeds::FindNeeds() const
{
    FNeeds needs;
    const auto add = [&](CSystemPackDesc* pack, u32 priority) {
        if (!pack) return;
        SNeed& need = needs.try_emplace(pack, SNeed{ pack, priority }).first->second;
        need.Priority = std::min(need.Priority, priority);
    };
    for (const FPack& file : m_Current.Files) add(file.Get(), kNeededNow);
    for (const FPack& file : m_Next.Files) add(file.Get(), kNeededNext);
    // If the next map is the current one, FetchMapOfServer fetches it.
    const FPack& next = m_Next.OwnFile;
    if (next && (next->IsReady() || next->Checksum != m_Session.GetCtnServerInfo().MapChecksum))
        add(next.Get(), kNeededNow);
    if (m_Session.PackManager && m_Next.DecorationChecksum != SSha256())
        add(m_Session.PackManager->GetOrCreatePackDesc(m_Next.DecorationChecksum, u""), kNeededNext);
    if (const SGameCtnMapOverrides* const overrides = m_Session.GetMapOverrides()) {
        for (const SGameCtnMapOverrides::SMod& mod : overrides->Mods) add(mod.Pack.Get(), kNeededNext);
        add(overrides->Music.Get(), kNeededNext);
    }
    // Also adds the skins that tools force upon players, because some of the players may join later.
    if (m_Session.IsServer) {
        for (const auto& remap : g_PlayerServices.SkinRemaps) add(remap.Skin.Get(), kNeededNext);
        for (const auto& skin : g_PlayerServices.RandomForcedSkins) add(skin.Get(), kNeededNext);
    }
    if (!m_Session.IsServer && CurrentGame().RefusesCustomData) return needs;
    for (const auto& player : m_Session.PlayerInfos) {
        if (player == m_Session.LocalPlayer) continue;
        for (const auto& [vehicle, priority] :
             { std::pair(&m_Current.Vehicle, kNeededNow), { &m_Next.Vehicle, kNeededNext } }) {
            std::vector<CSystemPackDesc*> skins;
            static_cast<const CGamePlayerInfo&>(*player).CollectSkinPacks(skins, *vehicle);
            for (CSystemPackDesc* const skin : skins) add(skin, priority);
        }
        if (player->Avatar) add(player->Avatar->GetPack(), kNeededNow);
    }
    return needs;
}

void CGameMapNeeds::UpdateDownloads()
{
    constexpr u32 kMaxNewNames = 20000;
    // In ms: requests are renewed after this time, because players who did not have a file may have it by now.
    constexpr u32 kRenewal = 10000;
    ReadFileList();
    ForgetUnusedFileNames(kMaxNewNames);
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.NowMs;
    if (std::exchange(m_AreNeedsKnown, true) && now - m_UpdateTime < kRenewal) return;
    m_UpdateTime = now;
    const FNeeds former = std::exchange(m_Needs, FindNeeds());
    CGameNetFileTransfer& transfer = *m_Session.FileTransfer;
    // Lets a running download become less urgent, unless other code waits for the same file.
    const auto release = [&](const CSystemPackDesc& pack) {
        CNetFileTransferDownload* const running = transfer.FindDownload(pack);
        if (running && !m_Session.PackManager->HasPendingRequest(pack)) running->PriorityFlags = 0;
    };
    for (const auto& [key, need] : former) {
        const auto now = m_Needs.find(key);
        if (now == m_Needs.end() || now->second.Priority > need.Priority) release(*need.Pack);
        if (now == m_Needs.end()) transfer.SetBackgroundPriority(*need.Pack);
    }
    for (const auto& [key, need] : m_Needs)
        if (need.Pack->IsReady())
            need.Pack->MarkUsed(); // otherwise the cache may delete the pack to make room for new files
        else
            transfer.RequestDownload(*need.Pack, need.Priority);
}
