/*
 * Holds a player's data as a list of chunks, identified by class, chunk name and game name, and
 * keeps typed members as shortcuts into that list. Reading a profile stores the chunks' bytes; a
 * chunk is loaded when a lookup such as FindChunk by name needs it. The shortcuts must be set anew
 * after reading, by LinkPlatformChunks for chunks that titles share and by BindTitle for those of
 * one title. Saved state and removed chunks are remembered, so that changes from another copy of
 * the file can be merged and uploads can report removals.
 */
#include "game/profile/profile.h"

#include "core/chunk_rows.h"
#include "core/class_registry.h"
#include "game/local_game.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/editor_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/global_interface_settings.h"
#include "game/profile/chunks/held_objects.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/chunks/stations.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "input/bindings_config.h"
#include "script/traits/containers.h"

#include <algorithm>
#include <unordered_set>

MW_CLASS_TABLE(CGamePlayerProfile) = {
    .ClassId = 0x0308C000,
    .Factory = MwNew<CGamePlayerProfile>,
    .Members = {
        FIELD(ProfileName, .Access = kRead),
        VALUE(CFastStringInt, DisplayProfileName, .Access = kRead, GET(GetDisplayProfileName)),
        FIELD(TotalPlayTime, .Access = kRead),
        NODE(Chunks, CGamePlayerProfileChunk, .Access = kRead),
        NODE(AccountSettings, CGamePlayerProfileChunk_AccountSettings, .Access = kRead),
        NODE(GameSettings, CGamePlayerProfileChunk_GameSettings, .Access = kRead),
        NODE(GameScores, CGamePlayerProfileChunk_GameScores, .Access = kRead),
        NODE(GameStats, CGamePlayerProfileChunk_GameStats, .Access = kRead),
        NODE(GlobalInterfaceSettings, CGamePlayerProfileChunk_GlobalInterfaceSettings, .Access = kRead),
        NODE(InterfaceSettings, CGamePlayerProfileChunk_InterfaceSettings, .Access = kRead),
        NODE(VehiclesSettings, CGamePlayerProfileChunk_VehiclesSettings, .Access = kRead),
        VALUE(CFastBuffer<CMwNodRef<CInputBindingsConfig>>, InputBindingsConfigs, .Access = kRead, GET(ListInputBindings)),
        VALUE(CFastBuffer<CMwNodRef<CGameCtnCampaign>>, CustomCampaigns, .Access = kRead, GET(ListCampaigns)),
        NODE(PackagesInfosChunks, CMwNod, .Access = kRead),
        NODE(ScriptPersistentTraits_NoTitle, CScriptTraitsPersistent, .Access = kRead),
        FIELD(AskOpponents),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveProfile(archive))},
    },
};

CGamePlayerProfile::CGamePlayerProfile() = default;

// Creates the chunks that a new profile has from the start. GetChunk puts them into the list;
// LinkPlatformChunks has to follow, because it looks up AccountSettings and its like without
// creating them.
void CGamePlayerProfile::Init()
{
    for (const u32 classId :
         { ClassIdOf<CGamePlayerProfileChunk_AccountSettings>, ClassIdOf<CGamePlayerProfileChunk_VehiclesSettings>,
           ClassIdOf<CGamePlayerProfileChunk_DrovaSphereStations>,
           ClassIdOf<CGamePlayerProfileChunk_GlobalInterfaceSettings> })
        GetChunk(classId);
    LinkPlatformChunks();
    ScriptPersistentTraits_NoTitle = new CScriptTraitsPersistent;
    ScriptPersistentTraits_NoTitle->Limit = kTraitsContainerLimit;
}

void CGamePlayerProfile::OnArchiveRead()
{
    // The snapshot comes first, so that it shows the profile as the file had it, before
    // LinkPlatformChunks loads chunks and adds logins. BindTitle with an empty title drops the
    // shortcuts to chunks from before the read.
    RememberSavedState();
    BindTitle({});
    LinkPlatformChunks();
}

// Sets the members for chunks that all titles share, such as AccountSettings.
void CGamePlayerProfile::LinkPlatformChunks()
{
    const auto link = [this]<class T>(CMwNodRef<T>& ref) { ref = static_cast<T*>(FindChunk(ClassIdOf<T>, {}, {})); };
    link(AccountSettings);
    link(VehiclesSettings);
    link(GlobalInterfaceSettings);
    if (!AccountSettings) return;
    // Without a chunk for logins in the list, the one that AccountSettings holds is added to it
    // and is saved from then on. On later calls the chunk found here is that very one; the loop
    // then changes nothing, as Add skips logins that are in the list.
    if (auto* const known = static_cast<CGamePlayerProfileChunk_Logins*>(
            FindChunk(ClassIdOf<CGamePlayerProfileChunk_Logins>, {}, {}))) {
        // Older programs store the logins in the account settings. If one of them has saved this profile, its logins
        // are added to the chunk for logins.
        for (const CFastString& login : AccountSettings->Logins->Own) known->Add(login);
        AccountSettings->Logins = known;
    } else
        Chunks.emplace_back(AccountSettings->Logins.Get())->GameName = kNoTitleGameName;
}

void CGamePlayerProfile::SChunkName::Archive(CClassicArchive& archive)
{
    DoFields(archive, ClassId, ChunkName, GameName);
}

void CGamePlayerProfile::ArchiveProfile(CClassicArchive& archive)
{
    DoFields(archive, ProfileName, TotalPlayTime, AskOpponents, HotSeat.Players, HotSeat.Mode, HotSeat.Carried,
             HotSeat.Time, HotSeat.Rounds);
    // Older programs saved another mode with each profile, also if nobody had ever set up a hot seat.
    if (!archive.IsWriting && HotSeat.Players == SHotSeat().Players) HotSeat.Mode = SHotSeat().Mode;
    DoList(archive, m_Removed, 12);
    std::vector<SStoredChunk> stored;
    if (archive.IsWriting) {
        if (AccountSettings) AccountSettings->NoteLogins();
        for (const auto& chunk : Chunks) stored.push_back({ chunk->GetClassId(), chunk });
        // Chunks of classes that this program does not know are written back with the id they were
        // read with, so that saving does not lose them.
        stored.insert(stored.end(), m_Unknown.begin(), m_Unknown.end());
    }
    DoList(archive, stored, 36);
    if (archive.IsWriting) return;
    Chunks.clear();
    m_Unknown.clear();
    for (const SStoredChunk& each : stored)
        if (GetClassInfoById(each.ClassId))
            Chunks.push_back(each.Chunk);
        else
            m_Unknown.push_back(each);
    std::unordered_set<CFastString> names;
    for (const auto& chunk : Chunks) {
        // The zero bytes keep chunk name and game name apart: ab with c and a with bc give
        // different keys. Game names are compared without regard to ASCII case, T (84) becoming t
        // (116), and names that stand for no title become empty. Lookups by name return the first
        // match, so a second chunk with the same name could not be reached.
        CFastString name = std::to_string(chunk->GetClassId()) + '\0' + chunk->ChunkName + '\0';
        for (const char c : IsSameGame(chunk->GameName, {}) ? CFastString() : chunk->GameName)
            name += c >= 'A' && c <= 'Z' ? char(c + 32) : c;
        if (!names.insert(name).second) archive.ThrowCorrupted("Two chunks of a profile have the same name");
    }
}

static CMwNodRef<CGamePlayerProfileChunk> MakeChunk(u32 classId)
{
    const CMwClassInfo* const info = GetClassInfoById(classId);
    // The class id may come from a file, so the class must exist, be creatable and derive from
    // CGamePlayerProfileChunk; the cast below relies on the last.
    if (!info || !info->Factory || !info->IsKindOf(ClassIdOf<CGamePlayerProfileChunk>)) return nullptr;
    return static_cast<CGamePlayerProfileChunk*>(info->Factory());
}

void CGamePlayerProfile::SStoredChunk::Archive(CClassicArchive& archive)
{
    archive.DoNat32(&ClassId);
    // A class that is not registered gets a base chunk, which can carry the bytes unread. A
    // registered class that is no profile chunk leaves Chunk null, and the profile is rejected.
    if (!archive.IsWriting) Chunk = GetClassInfoById(ClassId) ? MakeChunk(ClassId) : new CGamePlayerProfileChunk;
    if (!Chunk) archive.ThrowCorrupted("An object in a profile is not a profile chunk");
    CGamePlayerProfileChunk* const chunk = Chunk.Get();
    // A chunk that cannot be prepared marks the whole write as failed, but is still written, so
    // that the list keeps its structure.
    if (archive.IsWriting && !chunk->PrepareForFile()) archive.HasWriteFailed = true;
    constexpr u32 kIsSynchronized = 1, kIsModified = 2, kIsOnlineSave = 4;
    // The three flags share one number: synchronized and online save, but not modified, gives 1 +
    // 4 = 5. On reading, 5 & 2 is 0, so IsModified becomes false.
    u32 marks = (chunk->IsSynchronizedFromMS ? kIsSynchronized : 0) | (chunk->IsModified ? kIsModified : 0) |
                (chunk->IsOnlineSave ? kIsOnlineSave : 0);
    u32 size = u32(chunk->Buffer.size());
    DoFields(archive, chunk->ChunkName, chunk->GameName, chunk->Checksum, chunk->TitleStationValue, chunk->TimeStamp,
             marks, chunk->PackedUnansweredChecksums, size);
    if (archive.IsWriting) return archive.DoData(chunk->Buffer.data(), size);
    chunk->Buffer = archive.ReadBlock(size);
    chunk->IsSynchronizedFromMS = marks & kIsSynchronized;
    chunk->IsModified = marks & kIsModified;
    chunk->IsOnlineSave = marks & kIsOnlineSave;
    // The buffer holds the bytes as stored; LoadIfNeeded has to run before the chunk's members are
    // used.
    chunk->IsLoaded = false;
}

void CGamePlayerProfile::RememberSavedState()
{
    for (const auto& chunk : Chunks) chunk->RememberSavedState();
    m_InFile = { TotalPlayTime, AskOpponents, HotSeat };
}

// Merges a newer state of the file into this profile by comparing with m_InFile, the state
// remembered here. `saved` must have its own snapshot taken, as OnArchiveRead does, because its
// m_InFile becomes the base for the next merge.
void CGamePlayerProfile::MergeSavedChanges(const CGamePlayerProfile& saved)
{
    // Adds the time that others have added: with 100 in the file before, 130 here and 150 saved
    // now, the sum is 130 + 50 = 180.
    TotalPlayTime += saved.TotalPlayTime - m_InFile.TotalPlayTime;
    // A value changed here wins; an unchanged one follows the file.
    if (AskOpponents == m_InFile.AskOpponents) AskOpponents = saved.AskOpponents;
    if (HotSeat == m_InFile.HotSeat) HotSeat = saved.HotSeat;
    m_InFile = saved.m_InFile;
    m_Unknown = saved.m_Unknown;
    for (const auto& theirs : saved.Chunks) {
        const auto isSame = [&](const auto& chunk) {
            return chunk->IsFor(theirs->GetClassId(), theirs->ChunkName, theirs->GameName);
        };
        const auto own = std::ranges::find_if(Chunks, isSame);
        if (own == Chunks.end()) {
            // A chunk that was removed here must not return from the file.
            if (!IsChunkRemoved(theirs->GetClassId(), theirs->ChunkName, theirs->GameName)) Chunks.push_back(theirs);
        } else if ((*own)->IsLoaded)
            (*own)->MergeSavedChanges(*theirs);
        else
            *own = theirs; // this program has never loaded the chunk, and so has not changed it
    }
}

CGamePlayerProfileChunk* CGamePlayerProfile::FindChunk(u32 classId) const
{
    const auto found = std::ranges::find(Chunks, classId, [](const auto& chunk) { return chunk->GetClassId(); });
    return found == Chunks.end() ? nullptr : found->Get();
}

CGamePlayerProfileChunk* CGamePlayerProfile::FindChunk(u32 classId, std::string_view chunkName,
                                                       std::string_view gameName) const
{
    const auto found =
        std::ranges::find_if(Chunks, [&](const auto& chunk) { return chunk->IsFor(classId, chunkName, gameName); });
    if (found == Chunks.end()) return nullptr;
    (*found)->LoadIfNeeded(); // the chunk must be loaded before the caller changes it
    return found->Get();
}

CGamePlayerProfileChunk* CGamePlayerProfile::GetChunk(u32 classId, const CFastString& chunkName,
                                                      const CFastString& gameName)
{
    if (CGamePlayerProfileChunk* const known = FindChunk(classId, chunkName, gameName)) return known;
    const CMwNodRef<CGamePlayerProfileChunk> chunk = MakeChunk(classId);
    if (!chunk) return nullptr;
    chunk->ChunkName = chunkName;
    chunk->GameName = gameName.empty() ? kNoTitleGameName : gameName;
    Chunks.push_back(chunk);
    // A chunk that exists again is no longer reported as removed, or an upload could list it both
    // ways.
    std::erase_if(m_Removed,
                  [&](const SChunkName& each) { return chunk->IsFor(each.ClassId, each.ChunkName, each.GameName); });
    return chunk.Get();
}

bool CGamePlayerProfile::RemoveChunk(CGamePlayerProfileChunk& chunk)
{
    // Keeps the chunk alive: erasing it from the list may drop the last other reference, and its
    // names are read afterwards.
    const CMwNodRef<CGamePlayerProfileChunk> held(&chunk);
    if (&chunk == AccountSettings.Nod() || (AccountSettings && &chunk == AccountSettings->Logins.Nod()) ||
        std::erase(Chunks, held) == 0)
        return false;
    m_Removed.push_back({ chunk.GetClassId(), chunk.ChunkName, chunk.GameName });
    UnlinkChunk(chunk);
    return true;
}

void CGamePlayerProfile::UnlinkChunk(const CGamePlayerProfileChunk& chunk)
{
    const auto forget = [&](auto&... refs) { ((refs.Nod() == &chunk ? void(refs = nullptr) : void()), ...); };
    forget(GameSettings, GameScores, GameStats, GlobalInterfaceSettings, InterfaceSettings, VehiclesSettings,
           EditorSettings, ScriptPersistentTraits);
    const auto forgetIn = [&](auto& maps) {
        auto chunks = std::vector(maps.Chunks.begin(), maps.Chunks.end());
        if (std::erase_if(chunks, [&](const auto& each) { return each.Nod() == &chunk; })) maps.Bind(std::move(chunks));
    };
    // If the chunk was GameScores or GameStats itself, the member is null by now, and its map
    // records need no change.
    if (GameScores) forgetIn(GameScores->Maps);
    if (GameStats) forgetIn(GameStats->Maps);
}

bool CGamePlayerProfile::IsChunkRemoved(u32 classId, std::string_view chunkName, std::string_view gameName) const
{
    return std::ranges::any_of(m_Removed, [&](const SChunkName& each) {
        return each.ClassId == classId && each.ChunkName == chunkName && IsSameGame(each.GameName, gameName);
    });
}

void CGamePlayerProfile::ClearRemovedChunks(std::span<const SChunkName> uploaded)
{
    // Removals made since the upload was collected stay in the list. Entries from
    // CollectChunksToUpload are copies of m_Removed, so the names can be compared exactly, without
    // IsSameGame.
    std::erase_if(m_Removed, [&](const SChunkName& each) {
        return std::ranges::any_of(uploaded, [&](const SChunkName& other) {
            return each.ClassId == other.ClassId && each.ChunkName == other.ChunkName &&
                   each.GameName == other.GameName;
        });
    });
}

std::vector<CMwNodRef<CGamePlayerProfileChunk>> CGamePlayerProfile::CollectChunks(std::string_view title) const
{
    std::vector<CMwNodRef<CGamePlayerProfileChunk>> chunks;
    std::ranges::copy_if(Chunks, std::back_inserter(chunks),
                         [&](const auto& chunk) { return IsSameGame(chunk->GameName, title); });
    for (const auto& chunk : chunks) chunk->LoadIfNeeded();
    return chunks;
}

CGamePlayerProfile::SUpload CGamePlayerProfile::CollectChunksToUpload(std::string_view title) const
{
    // The removals are those of the whole profile, whatever the title, whereas the chunks are
    // limited to this title and those without one.
    SUpload upload{ {}, m_Removed };
    for (const auto& chunk : Chunks) {
        if (!IsSameGame(chunk->GameName, title) && !IsSameGame(chunk->GameName, {})) continue;
        if (!chunk->IsSynchronizedFromMS) continue;
        chunk->LoadIfNeeded();
        // UpdateChecksum returns false if the chunk has not changed since its upload, or could not be read in full.
        if (chunk->UpdateChecksum()) upload.Chunks.push_back(chunk);
    }
    return upload;
}

bool CGamePlayerProfile::HasChangesForTitle(std::string_view title) const
{
    // Builds the full upload for the answer, so it loads chunks and updates their checksums.
    const SUpload upload = CollectChunksToUpload(title);
    return !upload.Chunks.empty() || !upload.Removed.empty();
}

CGamePlayerProfileChunk_AccountSettings& CGamePlayerProfile::EnsureAccountSettings()
{
    if (!AccountSettings) {
        GetChunk(ClassIdOf<CGamePlayerProfileChunk_AccountSettings>);
        // Sets the member that is dereferenced below; GetChunk alone just puts the chunk into the
        // list.
        LinkPlatformChunks();
    }
    return *AccountSettings;
}

void CGamePlayerProfile::BindTitle(const CFastString& title)
{
    // Get creates a missing chunk, so these members are set once a title is bound; BindMapRecords
    // relies on that for GameScores and GameStats.
    const auto bind = [&]<class T>(CMwNodRef<T>& ref) { ref = title.empty() ? nullptr : Get<T>({}, title); };
    bind(GameSettings);
    bind(GameScores);
    bind(GameStats);
    bind(InterfaceSettings);
    bind(EditorSettings);
    bind(ScriptPersistentTraits);
    if (title.empty()) return;
    BindMapRecords(title);
    RefreshScoresAndStats();
}

CGamePlayerProfileChunk_GameSettings& CGamePlayerProfile::GetGameSettings()
{
    return GameSettings ? *GameSettings : *Get<CGamePlayerProfileChunk_GameSettings>();
}

CGamePlayerProfileChunk_InterfaceSettings& CGamePlayerProfile::GetInterfaceSettings()
{
    return InterfaceSettings ? *InterfaceSettings : *Get<CGamePlayerProfileChunk_InterfaceSettings>();
}

void CGamePlayerProfile::BindMapRecords(const CFastString& title)
{
    const auto bind = [&]<class T>(CMapRecords<T>& maps) {
        std::vector<CMwNodRef<T>> chunks;
        // CollectChunks returns loaded chunks of various classes; Bind then sorts those of class T
        // by the number in their name, so 10 comes after 2. CMapRecords::Get adds records to the
        // last one, and therefore needs at least one chunk.
        for (const auto& chunk : CollectChunks(title))
            if (T* const found = NodAs<T>(chunk.Get())) chunks.emplace_back(found);
        if (chunks.empty()) chunks.emplace_back(Get<T>("0", title));
        maps.Bind(std::move(chunks));
    };
    bind(GameScores->Maps);
    bind(GameStats->Maps);
}

void CGamePlayerProfile::RefreshScoresAndStats()
{
    if (GameScores) GameScores->MergePendingRecords();
    if (GameStats) GameStats->MergeAddedStatsAndRefresh();
}

void CGamePlayerProfile::MergeScoreRecords(std::span<const SGamePlayerMapScore> records)
{
    // Without a title there is no place for the records, and they are dropped.
    if (!GameScores) return;
    GameScores->AddPendingRecords(records);
    GameScores->MergePendingRecords();
}

void CGamePlayerProfile::AddPlayStatistics(const SPlayed& played)
{
    // Added in 64 bits and capped: 4294967290 + 10 gives 4294967295 instead of wrapping to 4. This
    // total also counts play without a title, when GameStats is null.
    TotalPlayTime = u32(std::min<u64>(u64(TotalPlayTime) + played.PlayTime + played.EditTime, 0xFFFFFFFF));
    if (!GameStats) return;
    // Editing is counted apart from playing: 300 played in hot seat with 20 edited gives InHotSeat
    // 300 and InEditChallenge 20, while TotalPlayTime grows by 320.
    SGamePlayTimes times{ .InEditChallenge = played.EditTime };
    if (played.LocalGameKind == kLocalSplitScreen)
        times.InSplitScreen = played.PlayTime;
    else if (played.LocalGameKind == kLocalHotSeat)
        times.InHotSeat = played.PlayTime;
    else
        times.InSolo = (played.IsRaceMapType ? times.InSoloRace : times.InSoloScript) = played.PlayTime;
    GameStats->Add({ played.Map, played.Name, { times, played.Resets, played.Finishes } });
    GameStats->MergeAddedStatsAndRefresh();
}

CMwNodRef<CInputBindingsConfig> CGamePlayerProfile::GetInputBindings(const CFastString& setName, bool create)
{
    constexpr u32 kClass = ClassIdOf<CGamePlayerProfileChunk_InputBindingsConfig>;
    auto* const chunk = static_cast<CGamePlayerProfileChunk_InputBindingsConfig*>(
        create ? GetChunk(kClass, setName) : FindChunk(kClass, setName, {}));
    if (!chunk) return nullptr;
    // A chunk can exist without a configuration; without `create` the result is then null,
    // although the set has a chunk.
    if (!chunk->Config && create) {
        chunk->Config = new CInputBindingsConfig;
        chunk->Config->Name = setName;
    }
    return chunk->Config;
}

CFastStringInt CGamePlayerProfile::GetDisplayProfileName() const
{
    const bool hasNickName = AccountSettings && !AccountSettings->NickName.empty();
    return hasNickName ? AccountSettings->NickName : Widen(ProfileName);
}

bool CGamePlayerProfile::HasOnlineAccount() const { return AccountSettings && AccountSettings->HasOnlineAccount(); }

// Lists the objects that the chunks of a class hold.
template <class Chunk, class T>
static void ListHeld(const CFastBuffer<CMwNodRef<CGamePlayerProfileChunk>>& chunks, CMwNodRef<T> Chunk::*held,
                     CFastBuffer<CMwNodRef<T>>& list)
{
    // The list is refilled at each call, so a caller that walks the reference returned by
    // ListInputBindings or ListCampaigns must not call the same function again meanwhile.
    list.clear();
    for (const auto& chunk : chunks) {
        Chunk* const holder = NodAs<Chunk>(chunk.Get());
        if (!holder) continue;
        // The held object comes from the chunk's bytes, so it may be missing until the chunk is
        // loaded.
        holder->LoadIfNeeded();
        if (const CMwNodRef<T>& object = holder->*held) list.push_back(object);
    }
}

const CFastBuffer<CMwNodRef<CInputBindingsConfig>>& CGamePlayerProfile::ListInputBindings() const
{
    ListHeld(Chunks, &CGamePlayerProfileChunk_InputBindingsConfig::Config, m_ListedInputBindings);
    return m_ListedInputBindings;
}

const CFastBuffer<CMwNodRef<CGameCtnCampaign>>& CGamePlayerProfile::ListCampaigns() const
{
    ListHeld(Chunks, &CGamePlayerProfileChunk_Campaign::Campaign, m_ListedCampaigns);
    return m_ListedCampaigns;
}
