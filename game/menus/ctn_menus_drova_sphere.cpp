#include "game/menus/ctn_menus_drova_sphere.h"

#include "game/map/lists/campaign.h"
#include "system/fid.h"
#include "system/fids.h"

MW_CLASS_TABLE(CGameCtnMenusDrovaSphere) = {
    .ClassId = 0x030FA000,
    .Members = {
        VALUE(CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>>, ChallengeInfosCampaign, .Access = kRead, GET(ListCampaignMaps)),
        VALUE(CGameCtnCampaign*, CurrentCampaign, .Access = kRead, GET(GetCurrentCampaign)),
    },
};

CGameCtnMenusDrovaSphere::CGameCtnMenusDrovaSphere() = default;
CGameCtnMenusDrovaSphere::~CGameCtnMenusDrovaSphere() = default;

const CFastBuffer<CMwNodRef<CGameCtnChallengeInfo>>& CGameCtnMenusDrovaSphere::ListCampaignMaps() const
{
    m_ListedCampaignMaps.clear();
    if (const CGameCtnCampaign* const campaign = GetCurrentCampaign())
        for (const auto& group : campaign->ChallengeGroups)
            m_ListedCampaignMaps.insert(m_ListedCampaignMaps.end(), group->Maps.begin(), group->Maps.end());
    return m_ListedCampaignMaps;
}
