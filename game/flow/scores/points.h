#pragma once

#include "game/map/lists/challenge_info.h"
#include "game/scores/known.h"

#include <span>

class CGameCampaignsScoresManager;
class CGameCtnCampaign;

// The place on a map of who has signed in. Another one who sits here keeps his medal.
void TakeOwnRanking(CGameCtnChallengeInfo& map, const CGameCtnChallengeInfo::SRanking& ranking);

// The player's scores follow his medals and his places on the maps. False while there is nothing to rank him by.
u32 CountRankedMedals(const CGameCtnCampaign& campaign, u32 kind);
bool UpdateCampaignMedalScores(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign);

// Skill points count for the campaign and for all of the title: those of a map are always the ones that these sums
// hold. The master server may have told others of it since; they count where his place is not known here.
bool UpdateCampaignSkillPoints(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign);
bool UpdateMapSkillPoints(CGameCampaignsScoresManager& scores, std::span<const CMwNodRef<CGameCtnCampaign>> campaigns,
                          CGameCtnChallengeInfo& map, std::optional<u32> told = {});
