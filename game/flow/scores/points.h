#pragma once

#include "core/nod.h"

#include <span>

class CGameCampaignsScoresManager;
class CGameCtnCampaign;
class CGameCtnChallengeInfo;

// The player's scores follow his medals and his places on the maps. False while there is nothing to rank him by.
bool UpdateCampaignMedalScores(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign);

// Skill points count for the campaign and for all of the title.
bool UpdateCampaignSkillPoints(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign);
bool UpdateMapSkillPoints(CGameCampaignsScoresManager& scores, std::span<const CMwNodRef<CGameCtnCampaign>> campaigns,
                          CGameCtnChallengeInfo& map);
