#pragma once

#include "control/lists/list_item.h"
#include "game/cards/grid_card.h"

class CGameCtnApp;
class CGameCtnCampaign;

// Campaigns to choose from, as pages list them.
struct SCampaignRows {
    // A row for each that is meant for so many players.
    static std::vector<CMwNodRef<CControlListItem>> List(const CGameCtnApp* app, bool isCoop);
    static void Show(CGameControlGridCard* grid, const std::vector<CMwNodRef<CControlListItem>>& rows,
                     const CMwNodCall<>& onSelect);
    static CGameCtnCampaign* GetPicked(const CGameControlGridCard* grid); // null: nothing, or a row without campaign
};
