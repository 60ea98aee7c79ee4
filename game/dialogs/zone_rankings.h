#pragma once

#include "control/lists/list_item.h"

class CGamePlayerOfficialScores;
class CGameZoneScoresList;

// Returns a row for each zone in which the player has a rank: the present rank, and the one that `formerPoints` would
// give on the ranking curve `mapTypeCode` of the zone.
std::vector<CMwNodRef<CControlListItem>> BuildZoneRankingRows(const CGamePlayerOfficialScores& player,
                                                              CGameZoneScoresList& zones, u32 mapTypeCode,
                                                              u32 formerPoints);
