/*
 * Fills the game's lists of content at the start and keeps them up to date later. The three
 * coroutines give up a frame between pieces of work, so that the wait message can show the
 * progress. AddContent, WithdrawContent and DropGoneContent instead finish their work within the
 * call. The results lie in shared places: the caches of maps and replays, the catalog, and
 * BaseDynamicCampaigns, which ScanCampaigns builds anew each time.
 */
#include "game/application/content/start_up.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/content/caches.h"
#include "game/application/content/catalog.h"
#include "game/application/content/countries.h"
#include "game/application/content/media.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/application/translated.h"
#include "game/drovalink/host.h"
#include "game/map/catalog/catalog.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menus/dialogs.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/scene/stage/shadows.h"
#include "game/user_folders.h"
#include "hms/view/viewport.h"
#include "system/archive_nod.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

CMwRoutine LoadStartUpData(CMwNodRef<CGameCtnApp> app)
{
    ScanAvatars(*app);
    app->Countries->Load();
    co_await NextFrame();
}

static void ShowProgress(CGameCtnApp& app, float progress, const char16_t* text)
{
    app.BasicDialogs->SetWaitProgress(app.Flow->ContentLoadingMessage, progress, Translated(text));
}

CMwRoutine InstallPacksAfterProfiles(CMwNodRef<CGameCtnApp> app)
{
    app->Countries->Load(); // the list's file may have changed since LoadStartUpData
    if (app->Viewport) ConfigureMenuShadowGroups(*app->Viewport);
    ShowProgress(*app, 0, u"|LoadingProgress|(scanning titles)");
    co_await NextFrame();
    UpdateUserFidCache(*app);
}

static void ScanMaps(CGameCtnApp& app)
{
    MwHighFreqTick(0);
    MapInfoCache().RefreshCache();
    // Loops over a copy of the list, because RemoveFromCache changes the cache's own list during
    // the loop. The maps for which FilterChallengeInfo returns true are the ones that get removed.
    for (const auto& info : CGameFid::List(MapInfoCache().GetInfos())) {
        const auto& map = static_cast<const CGameCtnChallengeInfo&>(*info);
        if (!map.IsFolder() && app.FilterChallengeInfo(map)) MapInfoCache().RemoveFromCache(map);
    }
}

static void ScanCampaigns(CGameCtnApp& app)
{
    MwHighFreqTick(0);
    ReplayRecordInfos().UpdateReplayInfos(UserFolders().ListFids(kCampaignsFolder, ClassIdOf<CGameCtnReplayRecord>));
    const auto& official = app.BaseOfficialCampaigns;
    auto& found = app.BaseDynamicCampaigns;
    found.clear();
    for (CSystemFid* const file : UserFolders().ListFids(kCampaignsFolder, ClassIdOf<CGameCtnCampaign>)) {
        const auto campaign = LoadNodRefFromFid<CGameCtnCampaign>(*file);
        // Leaves out files that fail to load, campaigns whose CollectionIdVersion is 0, and those
        // that are already among the official campaigns, which would otherwise be in both lists.
        if (!campaign || campaign->CollectionIdVersion == 0 || std::ranges::find(official, campaign) != official.end())
            continue;
        campaign->IsInternal = true;
        found.push_back(campaign);
    }
    // Campaigns with the same Index keep the order in which ListFids gave them: indices 2, 1, 2
    // become 1, 2, 2, with the two last ones in their old order.
    std::ranges::stable_sort(found, {}, [](const auto& campaign) { return campaign->Index; });
}

static void OfferFoundCampaigns(CGameCtnApp& app)
{
    // The selection must come after the scan, because the scan empties and refills
    // BaseDynamicCampaigns. AddContent and DropGoneContent call ScanCampaigns alone, and so leave
    // out SelectOfficialCampaigns.
    ScanCampaigns(app);
    SelectOfficialCampaigns(app, nullptr);
}

static void ScanReplays(CGameCtnApp&) { ReplayRecordInfos().RefreshReplayInfos(); }

static void PreparePages(CGameCtnApp&)
{
    if (SGameDrovalinkWeb* const web = SGameDrovalinkWeb::s_Web) web->InstallDrovalinkResourcePacks(true);
}

CMwRoutine ScanContent(CMwNodRef<CGameCtnApp> app)
{
    constexpr struct {
        float Progress; // the progress that the wait message shows during this step
        const char16_t* Text;
        void (*Scan)(CGameCtnApp&) = nullptr;
    } kSteps[] = {
        { 0.1f, u"|LoadingProgress|(scanning packs)" },
        { 0.2f, u"|LoadingProgress|(scanning blocks)", BuildCatalog },
        { 0.4f, u"|LoadingProgress|(scanning skins)", ScanUserMedia },
        { 0.45f, u"|LoadingProgress|(scanning lightmaps)", [](CGameCtnApp&) { ScanLightMapCache(); } },
        { 0.55f, u"|LoadingProgress|(scanning maps)", ScanMaps },
        { 0.7f, u"|LoadingProgress|(scanning maps)" },
        { 0.8f, u"|LoadingProgress|(scanning campaigns)", OfferFoundCampaigns },
        { 0.85f, u"|LoadingProgress|(scanning replays)", ScanReplays },
        { 0.9f, u"|LoadingProgress|(preload drovalinks)", PreparePages },
        { 1, u"" },
    };
    for (const auto& [progress, text, scan] : kSteps) {
        ShowProgress(*app, progress, text);
        // A scan blocks until it is done. The frame in between lets the message for this step
        // appear first; without it, the player would see the text of the step before. Steps
        // without a function only move the progress on.
        co_await NextFrame();
        if (scan) scan(*app);
    }
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance) {
        packs->LoadLocatorList();
        packs->SaveCache();
    }
    if (app->Game.Profile) RandomizeMissingVehicleSkins(*app, *app->Game.Profile);
    // Set last, after all steps have run, because the routine is spread over many frames and other
    // code runs in between.
    app->HasScannedContent = true;
}

void AddContent(CGameCtnApp& app, std::span<CSystemFid* const> files)
{
    RegisterNewFiles(files);
    AddCollectors(app, files);
    ScanUserMedia(app);
    ScanCampaigns(app);
}

void WithdrawContent(CGameCtnApp& app, std::span<CSystemFid* const> files)
{
    for (CSystemFid* const file : files) {
        if (const CGameCtnChallengeInfo* const map = MapInfoCache().FindByFid(file))
            MapInfoCache().RemoveFromCache(*map);
        // An article only loses its file here and stays in its chapter. The loop at the end then
        // removes all such articles, once for each chapter instead of once for each file.
        for (const auto& chapter : app.GlobalCatalog->Chapters)
            if (CGameCtnArticle* const article = chapter->FindArticleByCollectorFid(file))
                article->CollectorFid = nullptr;
    }
    for (const auto& chapter : app.GlobalCatalog->Chapters) chapter->RemoveArticlesWithoutCollector();
}

void DropGoneContent(CGameCtnApp& app)
{
    MapInfoCache().RefreshCache();
    ReplayRecordInfos().RefreshReplayInfos();
    for (const auto& chapter : app.GlobalCatalog->Chapters) chapter->RemoveArticlesWithoutCollector();
    ScanCampaigns(app);
}
