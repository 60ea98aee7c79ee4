#pragma once

#include "control/lists/list_item.h"

class CGameCtnCampaign;
class CGameCtnMenus;

// The ranks of the player: first in the outermost zones, then in the player's own zones, from the smallest one up. One
// line is visible at a time. Pages show the ranks by medals, by skill points and by the ladder.
using FRankingRows = std::vector<CMwNodRef<CControlListItem>>;
FRankingRows ZoneRankings_FillMedalRows(const CGameCtnCampaign* campaign);
FRankingRows ZoneRankings_FillSkillRows();
FRankingRows ZoneRankings_FillLadderRows();

void ZoneRankings_ShowStrip(const CGameCtnMenus& menus, CControlBase* frame, const FRankingRows& rows);
void ZoneRankings_ClearStrip(CControlBase* frame);
