#pragma once

#include "control/lists/list_item.h"
#include "game/cards/grid_card.h"

class CGameCtnApp;
class CGameCtnCampaign;

// Campaigns to choose from, as pages list them: those of the game that are meant for one player, or for two together.
using FCampaignRows = std::vector<CMwNodRef<CControlListItem>>;
FCampaignRows ListCampaigns(const CGameCtnApp* app, bool areCoop);
void ShowCampaigns(CGameControlGridCard* grid, const FCampaignRows& rows, const CMwNodCall<>& onSelect);
CGameCtnCampaign* GetPickedCampaign(const CGameControlGridCard* grid); // null: nothing, or a row without campaign
