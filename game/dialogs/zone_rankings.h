#pragma once

#include "control/lists/list_item.h"

class CGamePlayerOfficialScores;
class CGameZoneScoresList;

// The player in each of his zones: where he stands, and where he stood with his former points of that kind.
std::vector<CMwNodRef<CControlListItem>> BuildZoneRankingRows(const CGamePlayerOfficialScores& player,
                                                              CGameZoneScoresList& zones, u32 kind, u32 formerPoints);
