#pragma once

#include "control/lists/list_item.h"

class CGameChallengeScores;
class CGamePlayerOfficialScores;

// The player in each of his zones: where he stood, and where another score on the map would put him.
std::vector<CMwNodRef<CControlListItem>> BuildZoneRankingRows(const CGamePlayerOfficialScores& player,
                                                              const CGameChallengeScores& map, u32 score);
