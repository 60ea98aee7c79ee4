/*
 * Keeps stored knowledge about files in step with the disk: the saved cache of the user's folders,
 * the lists of maps and replays, the folder of lightmaps and the size of the download cache. The
 * functions do not call one another, except that `RegisterNewFiles` starts with
 * `ScanLightMapCache` and `CheckCacheSize` leaves its arithmetic to `ProposeCacheLimit`. They work
 * on shared managers, so their results are seen by the whole program.
 */
#include "game/application/content/caches.h"

#include "core/class_registry.h"
#include "core/ref_buffer.h"
#include "game/application/ctn_app.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/user_folders.h"
#include "hms/lightmap/cache/container.h"
#include "platform/machine.h"
#include "plug/container/file_fid_cache.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

// Builds a new list with one cache for each user folder that exists, and reuses the former cache
// of a folder where there is one. The file is written only if something differs. The result is
// also false if saving fails.
bool UpdateUserFidCache(const CGameCtnApp& app)
{
    CSystemFids* const root = UserFolders().GetFolder(SSystemStdFolders::kOfUser, SSystemStdFolders::kRoots);
    // If the user's root is the data folder itself, there is no separate user folder to cache.
    if (!root || root == UserFolders().GetFolder(SSystemStdFolders::kInData, SSystemStdFolders::kRoots) ||
        app.CommandLine.GetOptionBool("/noscancache", false))
        return false;
    CSystemFid& file = *root->GetOrCreateFidByPath(u"Config\\User.FidCache.Kvz");
    const CMwNodRef<CMwRefBuffer> former = file.Exists() ? LoadNodRefFromFid<CMwRefBuffer>(file) : nullptr;
    const auto findFormer = [&](const CFastStringInt& folder) -> CMwNodRef<CPlugFileFidCache> {
        for (u32 i = 0; former && i < former->GetCount(); ++i) {
            const CMwNodRef<CPlugFileFidCache> cache = NodAs<CPlugFileFidCache>(former->GetAt(i));
            // Matching by folder name keeps the result independent of the order and number of
            // entries in the old file.
            if (cache && cache->FolderName == folder) return cache;
        }
        return {};
    };
    const CMwNodRef<CMwRefBuffer> caches = new CMwRefBuffer(ClassIdOf<CPlugFileFidCache>);
    bool isChanged = !former;
    for (const s32 kind : { kMapsFolder, kReplaysFolder, kMediaFolder, kSkinsFolder, kBlocksFolder }) {
        const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kind);
        if (!folder) continue;
        CMwNodRef<CPlugFileFidCache> cache = findFormer(folder->GetFullDirName(true));
        if (!cache) cache = new CPlugFileFidCache;
        // `|=` does not short-circuit, so `Update` runs for each folder even after a change has
        // been found.
        isChanged |= cache->Update(*folder);
        caches->Add(cache.Get());
    }
    // Catches a folder that has vanished: with five former caches and four now, the file is saved
    // although the four are unchanged.
    isChanged |= former && former->GetCount() != caches->GetCount();
    return isChanged && CSystemArchiveNod::SaveNodToFid(file, *caches, kSaveWithoutEditorData | kSaveCompressed);
}

void ScanLightMapCache()
{
    CSystemFids* const folder = CSystemEngine::s_Instance->GetDataFolder()->GetFolderByPath(u"LightmapsCache");
    // Set even if the folder is missing, so that no earlier folder stays in use.
    CHmsLightMapContainer::s_TitleLightMapFolder = folder;
    if (folder && CSystemPackManager::s_Instance) CSystemPackManager::s_Instance->ScanFolder(*folder, true);
}

void RegisterNewFiles(std::span<CSystemFid* const> files)
{
    ScanLightMapCache();
    const auto isBelow = [](const CSystemFid& file, SSystemStdFolders::EPlace place, s32 kind) {
        const CSystemFids* const folder = UserFolders().GetFolder(place, kind);
        return folder && file.Folder && folder->IsAncestorOrSelfOf(*file.Folder);
    };
    std::vector<CSystemFid*> maps, replays;
    for (CSystemFid* const file : files) {
        // A file counts if it lies anywhere below the user's root, or in the maps folder of the
        // data. Others are skipped before their class is looked up.
        if (!isBelow(*file, SSystemStdFolders::kOfUser, SSystemStdFolders::kRoots) &&
            !isBelow(*file, SSystemStdFolders::kInData, kMapsFolder))
            continue;
        const u32 classId = file->GetContentClassId();
        if (IsClassIdKindOf(classId, ClassIdOf<CGameCtnReplayRecord>)) replays.push_back(file);
        if (IsClassIdKindOf(classId, ClassIdOf<CGameCtnChallenge>)) maps.push_back(file);
    }
    if (!maps.empty()) MapInfoCache().ReadFolder(maps);
    if (!replays.empty()) ReplayRecordInfos().UpdateReplayInfos(replays);
}

constexpr u64 kMiB = 1 << 20, kLeastBytes = 50 * kMiB;

// Returns a larger limit if the cache is nearly full, or nothing. With a limit of 200 MiB, a size
// of 170 leaves 30 MiB and gives nothing, while 180 leaves 20 MiB, is above four fifths (160), and
// gives 400 MiB.
std::optional<u64> ProposeCacheLimit(u64 limit, u64 size, u64 freeBytes)
{
    if (freeBytes < kLeastBytes) return {};
    // `min` keeps the unsigned difference at 0 if the cache is already larger than its limit.
    const u64 left = limit - std::min(limit, size);
    if (left >= 25 * kMiB || (left >= 10 * kMiB && size <= limit * 4 / 5)) return {};
    // Files already in the cache occupy disk space that the new limit may count again, so `size`
    // is added to the free bytes. Example: limit 1000, size 990 and 60 MiB free make 1050 MiB
    // possible, or 1,101,004,800 bytes, which is less than the wanted 2000 MiB and is rounded down
    // to 1,101,000,000.
    const u64 wanted = std::max(2 * limit, kLeastBytes), possible = size + freeBytes;
    constexpr u64 kUnit = 1'000'000;
    return wanted > possible ? possible / kUnit * kUnit : wanted;
}

// The routine holds `app` by a counted reference, because it can be suspended for as long as the
// player leaves the question open.
CMwRoutine CheckCacheSize(CMwNodRef<CGameCtnApp> app)
{
    CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (!packs) co_return;
    const CMwNodRef<CSystemConfig> config = app->Config;
    const u64 limit = packs->GetCacheMaxBytes(); // 0: the cache is to keep nothing
    if (config && config->ProposesLargerCache && limit != 0 && !app->Game.IsDedicatedServer) {
        const u64 freeBytes = packs->GetFreeBytesOfCacheDisk();
        std::optional<u64> proposed = ProposeCacheLimit(limit, packs->GetCacheSize(), freeBytes);
        // The limit only counts those cached files that no other file on this computer needs. Measuring them takes a
        // while, so the size of the whole cache is checked first.
        if (proposed) proposed = ProposeCacheLimit(limit, packs->MeasureSpareFiles(), freeBytes);
        if (proposed) {
            using enum CGameCtnApp::ELargerCache;
            const auto answer = co_await app->DialogAskIncreaseCacheSize(limit, freeBytes, *proposed);
            if (answer == Yes) {
                config->Change(&CSystemConfig::FileTransferMaxCacheSize, *proposed);
                packs->SetCacheMaxBytes(*proposed);
            }
            if (answer == NeverAskAgain) config->Change(&CSystemConfig::ProposesLargerCache, false);
            config->Flush();
        }
    }
    // Runs whether or not a question was asked, and after the answer, so that files which fit the
    // new limit are not deleted under the old one.
    packs->TrimCache();
}
