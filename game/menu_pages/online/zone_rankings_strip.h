#pragma once

#include "control/lists/list_item.h"

class CGameCtnCampaign;
class CGameCtnMenus;

// Where the player stands in each of his zones: one line at a time, from the world to where he lives. Pages show it by
// medals, by skill points and by the ladder.
using FRankingRows = std::vector<CMwNodRef<CControlListItem>>;
FRankingRows ZoneRankings_FillMedalRows(const CGameCtnCampaign* campaign);
FRankingRows ZoneRankings_FillSkillRows();
FRankingRows ZoneRankings_FillLadderRows();

void ZoneRankings_ShowStrip(const CGameCtnMenus& menus, CControlBase* frame, const FRankingRows& rows);
void ZoneRankings_ClearStrip(CControlBase* frame);
