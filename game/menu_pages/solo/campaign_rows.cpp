/*
 * Builds the rows of a campaign grid, fills the grid with them, and finds the campaign behind the
 * focused row. ListCampaigns stores the campaign in Nod1 of its row, and GetFocusedCampaign reads
 * it from there.
 */
#include "game/menu_pages/solo/campaign_rows.h"

#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/cards/card_generic.h"
#include "game/cards/kinds/row_types.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/page_grids.h"
#include "system/fids.h"

FCampaignRows ListCampaigns(const CGameCtnApp* app, bool areCoop)
{
    constexpr u32 kIcon = 49, kStarIcon = 50;
    using enum CGameCtnCampaign::EPlayers;
    FCampaignRows rows;
    const auto campaigns = app ? app->Scores->CollectCampaigns() : std::vector<CMwNodRef<CGameCtnCampaign>>();
    for (u32 i = 0; i < campaigns.size(); ++i) {
        const CMwNodRef<CGameCtnCampaign>& campaign = campaigns[i];
        const auto players = campaign->RequiredPlayersCount;
        // The conditional operator binds last, so each form has its own test. A campaign with
        // DuoOnly fails both and is in neither list.
        if (areCoop ? players != MultiOnly : players != SoloOnly && players != All) continue;
        CControlListItem& row = *rows.emplace_back(new CControlListItem);
        row.StrInt1 = campaign->Name;
        row.Nat1 = !areCoop && MatchWildcard(campaign->IconId.GetText(), "*DrovaStar*", false) ? kStarIcon : kIcon;
        // The index counts skipped campaigns too, so it can be greater than the row's own
        // position.
        row.Nat2 = i;
        row.Nod1.SetNod(campaign.Get());
    }
    return rows;
}

static CFastString NameCampaignCard(const CControlListItem* row) { return row ? "Campaign" : ""; }

// Makes a card of the list show the campaign of its row, and not data of its own.
static void ShapeCampaignCard(CControlBase* card)
{
    if (auto* const generic = NodAs<CGameControlCardGeneric>(card)) generic->SetUseOwnData(false);
}

void ShowCampaigns(CGameControlGridCard* grid, const FCampaignRows& rows, const CMwNodCall<>& onSelect)
{
    SetUpPageGrid(grid, {}, onSelect);
    if (grid) SetRowTypes<NameCampaignCard, ShapeCampaignCard>(*grid);
    FillPageGrid(grid, rows);
}

CGameCtnCampaign* GetFocusedCampaign(const CGameControlGridCard* grid)
{
    const CMwNod* const row = GetFocusedNod(grid);
    // The casts check nothing: the grid must hold rows as ListCampaigns makes them.
    return row ? static_cast<CGameCtnCampaign*>(static_cast<const CControlListItem*>(row)->Nod1.Get()) : nullptr;
}
