#pragma once

#include "control/lists/list_item.h"

class CGamePlayerOfficialScores;
class CGameZoneScoresList;

// Returns a row for each zone in which the player has a rank. `Nat2` is this rank, and `Nat1` is the rank that the
// player would have with `formerPoints`. The zone's ranking curve for `mapTypeCode` tells which rank a number of points
// is worth.
std::vector<CMwNodRef<CControlListItem>> BuildZoneRankingRows(const CGamePlayerOfficialScores& player,
                                                              CGameZoneScoresList& zones, u32 mapTypeCode,
                                                              u32 formerPoints);
