#include "game/menus/ctn_menus_drova_sphere.h"

#include "game/map/lists/campaign.h"
#include "system/fid.h"
#include "system/fids.h"

MW_CLASS_TABLE(CGameCtnMenusDrovaSphere) = {
    .ClassId = 0x030FA000,
    .Members = {
        NODE(ChallengeInfosCampaign, CGameCtnChallengeInfo),
        VALUE(CGameCtnCampaign*, CurrentCampaign, .Access = kRead, GET(GetCurrentCampaign)),
    },
};

CGameCtnMenusDrovaSphere::CGameCtnMenusDrovaSphere() = default;
CGameCtnMenusDrovaSphere::~CGameCtnMenusDrovaSphere() = default;
