/*
 * Copies results from the profiles into the entries of the map list, and selects the campaigns
 * whose medals are counted from them. UpdateRecords rebuilds one entry from the current profile,
 * the signed-in one and then all profiles. UpdateCampaignMedals must run after it, because
 * campaign sums follow from the medals of the maps. The other functions apply this pair to one
 * file, one map or the whole list.
 */
#include "game/application/profiles/local_scores.h"

#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/profiles.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"
#include "system/fids.h"

#include <algorithm>
#include <ranges>

static const SGamePlayerMapScore* FindLocalScore(const CGamePlayerProfile* profile, const CGameCtnChallengeInfo& map)
{
    // The result points into the profile's own scores. It is null without a profile, without
    // scores, or if the map has none.
    return profile && profile->GameScores ? profile->GameScores->Maps.Find(map.MapIdent.Id) : nullptr;
}

static void UpdateRecords(const CGameCtnApp& app, CGameCtnChallengeInfo& map)
{
    if (map.IsFolder()) return;
    // Clears the former record first, because the current profile may have no score on this map
    // and would then leave the old one standing.
    map.SetPlayerRecord(nullptr);
    // Removes the scores of players who are gone, or have driven the map only in another title.
    std::erase_if(map.SoloScores,
                  [&](const auto& score) { return !FindLocalScore(FindPlayerProfile(app, score->Login), map); });
    // If the player has at least a gold medal, SetPlayerRecord adds the author's time to the scores of a race map. If
    // the author has a record in a profile on this machine, the loop below replaces this time by it.
    if (const SGamePlayerMapScore* const own = FindLocalScore(app.Game.Profile.Get(), map)) map.SetPlayerRecord(own);
    // The signed-in profile may be another than the current one, so its score is looked up
    // separately.
    if (const SGamePlayerMapScore* const official = FindLocalScore(GetSignedInOrCurrentProfile(), map))
        map.SetFromScoreRecord(*official);
    const CFastString author = map.MapIdent.Author.GetText(true);
    // Begins with the profile that was saved first, because each time is listed below its equals.
    for (const CMwNodRef<CGamePlayerProfile>& profile : app.PlayerProfiles | std::views::reverse) {
        const SGamePlayerMapScore* const score = FindLocalScore(profile.Get(), map);
        if (!score) continue;
        CGamePlayerProfileChunk_AccountSettings& account = profile->EnsureAccountSettings();
        if (map.Medal >= EMedal::Gold && account.IsOwnLogin(author))
            std::erase_if(map.SoloScores, [](const auto& each) { return each->Login.empty(); });
        // The profile name given here is what the clean-up above looks up as `Login`, to tell
        // whether the score still has an owner.
        map.AddSoloScore(account.NickName, score->BestTime, profile->ProfileName);
    }
}

void UpdateCampaignMedals(const CGameCtnApp& app, const CGameCtnChallengeInfo* map)
{
    // The campaigns are refreshed before the profile, whose own update comes last. A negative
    // index means that the campaign lacks the map.
    for (const auto* campaigns : { &app.DynamicCampaigns, &app.OfficialCampaigns })
        for (const auto& campaign : *campaigns)
            if (campaign && (!map || campaign->GetMapGlobalIndex(map) >= 0))
                app.Scores->RefreshCampaignPlayerScores(*campaign);
    if (app.Game.Profile) app.Game.Profile->UpdateCampaignMedals();
}

void UpdateChallengeInfoLocalScores(const CGameCtnApp& app, CGameCtnChallengeInfo& map)
{
    const auto update = [&app](CGameCtnChallengeInfo& info) {
        UpdateRecords(app, info);
        UpdateCampaignMedals(app, &info);
    };
    // `map` is updated even if the list does not hold it. The loop then skips it, so that it is
    // not updated twice.
    update(map);
    // the same map may lie in several files, each of which has an entry of its own
    for (const auto& item : MapInfoCache().GetInfos()) {
        auto& other = static_cast<CGameCtnChallengeInfo&>(*item);
        if (&other != &map && !other.IsFolder() && other.MapIdent.Id == map.MapIdent.Id) update(other);
    }
}

void RefreshChallengeInfos(const CGameCtnApp& app)
{
    for (const auto& info : MapInfoCache().GetInfos()) UpdateRecords(app, static_cast<CGameCtnChallengeInfo&>(*info));
    // Runs once, after all records are written, instead of once for each map.
    UpdateCampaignMedals(app);
}

CGameCtnChallengeInfo* GetChallengeInfoForFile(const CGameCtnApp& app, CSystemFid& file)
{
    const CMwNodRef<CGameCtnChallengeInfo> map = MapInfoCache().GetOrCreateForFid(file);
    // `map` holds the entry while the list is sorted and refreshed. The returned pointer does not
    // hold it.
    if (!map) return nullptr;
    MapInfoCache().SortAndRefreshCache();
    UpdateRecords(app, *map);
    UpdateCampaignMedals(app, map.Get());
    return map.Get();
}

CGameCtnCampaign* FindCampaign(const CGameCtnApp& app, CMwId campaign, bool ofUserToo)
{
    const auto findIn = [&](const auto& campaigns) -> CGameCtnCampaign* {
        for (const auto& each : campaigns)
            if (each && each->CampaignId == campaign) return each.Get();
        return nullptr;
    };
    CGameCtnCampaign* const official = findIn(app.OfficialCampaigns);
    // An official campaign wins if both lists have this id. The dynamic ones are searched only if
    // `ofUserToo` is true and no official one was found.
    return official || !ofUserToo ? official : findIn(app.DynamicCampaigns);
}

void SelectOfficialCampaigns(CGameCtnApp& app, CGameCtnCampaign* titleCampaign)
{
    auto& official = app.OfficialCampaigns;
    const auto offer = [&](const CMwNodRef<CGameCtnCampaign>& campaign) {
        // Skips null and campaigns already listed, so that repeated calls add no duplicates.
        if (campaign && std::ranges::find(official, campaign) == official.end()) official.push_back(campaign);
    };
    app.DynamicCampaigns.clear();
    if (titleCampaign) {
        // Erasing comes before offering, so that `titleCampaign` stays listed even if it is one of
        // the base campaigns. The dynamic campaigns remain empty in this case.
        for (const auto& campaign : app.BaseOfficialCampaigns) std::erase(official, campaign);
        offer(titleCampaign);
    } else {
        for (const auto& campaign : app.BaseOfficialCampaigns) offer(campaign);
        app.DynamicCampaigns = app.BaseDynamicCampaigns;
    }
    // Campaigns with equal indices keep their order, and null counts as 0: indices 2, 0, 2 become
    // 0, 2, 2, with the first 2 still ahead of the second.
    std::ranges::stable_sort(official, {}, [](const auto& campaign) { return campaign ? campaign->Index : 0; });
}

void RefreshCampaigns(const CGameCtnApp& app)
{
    for (const auto* campaigns : { &app.DynamicCampaigns, &app.OfficialCampaigns })
        for (const auto& campaign : *campaigns)
            if (campaign) campaign->LoadMaps(true);
    // The profile is linked again only after the loop has reloaded the maps of both lists.
    if (app.Game.Profile) app.Game.Profile->RelinkCampaigns();
}
