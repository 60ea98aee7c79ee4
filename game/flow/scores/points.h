#pragma once

#include "game/map/lists/challenge_info.h"
#include "game/scores/known_scores.h"

#include <span>

class CGameCampaignsScoresManager;
class CGameCtnCampaign;

// Stores the record, rank and skill points of the signed-in player on a map. If it is another player's turn, the map
// keeps the medal of that player.
void StoreOfficialResults(CGameCtnChallengeInfo& map, const CGameCtnChallengeInfo::SRanking& ranking);

// The player's scores, computed from the medals and the ranks on the maps. The Update functions return false if data
// for this is missing, such as the player's own scores.
u32 CountMedalsOnMapsOfKind(const CGameCtnCampaign& campaign, u32 kind);
bool UpdateCampaignMedalScores(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign);

// UpdateCampaignSkillPoints and UpdateMapSkillPoints update the skill points on maps, and add the difference to the
// sums for the campaign and for the whole title. `told`: the points that the master server has told for the map. They
// count if the points cannot be computed here.
bool UpdateCampaignSkillPoints(CGameCampaignsScoresManager& scores, const CGameCtnCampaign& campaign);
bool UpdateMapSkillPoints(CGameCampaignsScoresManager& scores, std::span<const CMwNodRef<CGameCtnCampaign>> campaigns,
                          CGameCtnChallengeInfo& map, std::optional<u32> told = {});
