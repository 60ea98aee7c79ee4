#pragma once

#include "control/lists/list_item.h"
#include "game/cards/grid_card.h"

class CGameCtnApp;
class CGameCtnCampaign;

// Rows of a grid, one for each campaign that the player can choose.
using FCampaignRows = std::vector<CMwNodRef<CControlListItem>>;
// Lists the campaigns for several players (MultiOnly) if `areCoop`, else those that one player can play.
FCampaignRows ListCampaigns(const CGameCtnApp* app, bool areCoop);
void ShowCampaigns(CGameControlGridCard* grid, const FCampaignRows& rows, const CMwNodCall<>& onSelect);
// Returns null if no row is picked, or if the row has no campaign.
CGameCtnCampaign* GetFocusedCampaign(const CGameControlGridCard* grid);
