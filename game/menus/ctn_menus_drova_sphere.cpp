#include "game/menus/ctn_menus_drova_sphere.h"

MW_CLASS_TABLE(CGameCtnMenusDrovaSphere) = {
    .ClassId = 0x030FA000,
    .Members = {
        NODE(ChallengeInfosCampaign, CGameCtnChallengeInfo),
        NODE(CurrentCampaign, CGameCtnCampaign),
    },
};

CGameCtnMenusDrovaSphere::CGameCtnMenusDrovaSphere() = default;
CGameCtnMenusDrovaSphere::~CGameCtnMenusDrovaSphere() = default;
