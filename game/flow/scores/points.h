#pragma once

#include "game/map/lists/challenge_info.h"
#include "game/scores/known_scores.h"

#include <span>

class CGameCampaignsScoresManager;
class CGameCtnCampaign;

// Stores the rank of the signed-in player on a map. If it is another player's turn, the map keeps the medal of that
// player.
void SetPlayerRanking(CGameCtnChallengeInfo& map, const CGameCtnChallengeInfo::SRanking& ranking);

// The player's scores follow from the medals and the places on the maps. The Update functions return false while there
// is nothing to rank the player by.
u32 CountRankedMedals(const CGameCtnCampaign& campaign, u32 kind);
bool UpdateCampaignMedalScores(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign);

// Skill points count for the campaign and for the whole title. The points of a map are always those that these two sums
// hold. `told` are points that the master server has told since: they count if the player's place is not known here.
bool UpdateCampaignSkillPoints(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign);
bool UpdateMapSkillPoints(CGameCampaignsScoresManager& scores, std::span<const CMwNodRef<CGameCtnCampaign>> campaigns,
                          CGameCtnChallengeInfo& map, std::optional<u32> told = {});
