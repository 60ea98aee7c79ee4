/*
 * Offers the current campaign and its maps to controls as readable members of the menus. The list
 * of maps is built from the campaign each time it is read.
 */
#include "game/menus/ctn_menus_drova_sphere.h"

#include "game/map/lists/campaign.h"
#include "system/fid.h"
#include "system/fids.h"

MW_CLASS_TABLE(CGameCtnMenusDrovaSphere) = {
    .ClassId = 0x030FA000,
    .Members = {
        VALUE(CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>>, ChallengeInfosCampaign, .Access = kRead,
              GET(ListCampaignMaps)),
        VALUE(CGameCtnCampaign*, CurrentCampaign, .Access = kRead, GET(GetCurrentCampaign)),
    },
};

CGameCtnMenusDrovaSphere::CGameCtnMenusDrovaSphere() = default;
CGameCtnMenusDrovaSphere::~CGameCtnMenusDrovaSphere() = default;

const CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>>& CGameCtnMenusDrovaSphere::ListCampaignMaps() const
{
    // Callers get a reference to this one buffer, so the next read also changes what they hold.
    // Without a campaign it stays empty.
    m_ListedCampaignMaps.clear();
    if (const CGameCtnCampaign* const campaign = GetCurrentCampaign())
        for (u32 i = 0; i < campaign->GetMapCount(); ++i)
            m_ListedCampaignMaps.emplace_back(campaign->GetMapByGlobalIndex(i));
    return m_ListedCampaignMaps;
}
