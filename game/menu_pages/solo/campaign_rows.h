#pragma once

#include "control/lists/list_item.h"
#include "game/cards/grid_card.h"

class CGameCtnApp;
class CGameCtnCampaign;

// Rows for the campaigns that the player can choose from: with `areCoop` those of the kind MultiOnly, else those that
// one player can play.
using FCampaignRows = std::vector<CMwNodRef<CControlListItem>>;
FCampaignRows ListCampaigns(const CGameCtnApp* app, bool areCoop);
void ShowCampaigns(CGameControlGridCard* grid, const FCampaignRows& rows, const CMwNodCall<>& onSelect);
// Returns null if no row is picked, or if the row has no campaign.
CGameCtnCampaign* GetPickedCampaign(const CGameControlGridCard* grid);
