/*
 * Manages the campaigns that a profile holds in chunks of their own, one for each collection, with
 * the text of the collection id as chunk name. Lookups, removal and medals go over ListCampaigns,
 * which rebuilds its list at each call.
 */
#include "game/map/lists/campaign.h"
#include "game/profile/chunks/held_objects.h"
#include "game/profile/profile.h"
#include "system/fids.h"

CMwNodRef<CGameCtnCampaign> CGamePlayerProfile::GetOwnCampaign(CMwId collection)
{
    constexpr u32 kGroupCount = 5;
    auto* const chunk = Get<CGamePlayerProfileChunk_Campaign>(collection.GetText());
    if (chunk->Campaign) return chunk->Campaign;
    chunk->Campaign = new CGameCtnCampaign;
    chunk->Campaign->CollectionId = collection;
    while (chunk->Campaign->ChallengeGroups.size() < kGroupCount) chunk->Campaign->AddChallengeGroup();
    return chunk->Campaign;
}

s32 CGamePlayerProfile::IndexOfCampaign(const CGameCtnCampaign& campaign) const
{
    // The index counts within this list, which leaves out chunks without a campaign.
    const auto& campaigns = ListCampaigns();
    for (size_t i = 0; i < campaigns.size(); ++i)
        if (campaigns[i].Get() == &campaign) return s32(i);
    return -1;
}

bool CGamePlayerProfile::IsInOwnCampaign(const CGameCtnChallengeInfo& map) const
{
    for (const auto& campaign : ListCampaigns())
        if (campaign->FindGroupOfMap(&map) >= 0) return true;
    return false;
}

void CGamePlayerProfile::RemoveMap(CGameCtnChallengeInfo& map)
{
    // RemoveMap is repeated until it returns false, because a campaign may hold the map more than
    // once.
    for (const auto& campaign : ListCampaigns())
        while (campaign->RemoveMap(map)) {
        }
    UpdateCampaignMedals();
}

void CGamePlayerProfile::UpdateCampaignMedals()
{
    for (const auto& campaign : ListCampaigns()) campaign->UpdateMedals();
}

void CGamePlayerProfile::RelinkCampaigns()
{
    for (const auto& campaign : ListCampaigns()) campaign->LoadMaps(true);
    UpdateCampaignMedals();
}
