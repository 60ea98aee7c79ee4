/*
 * Fills a grid with zones, marks one as chosen and reports when the player picks another.
 * `ZoneGrid_Fill` gets the zones from `ListZones` and must run before the selection can be read. A
 * pick first moves the selection and then calls the owner's callback.
 */
#include "game/dialogs/player/zone_grid.h"

#include "control/lookup.h"
#include "game/current_game.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"

#include <algorithm>

MW_PART_TABLE(CZoneGrid, MenusPart<CZoneGrid>) = { 0x376, {} };

using FZones = std::vector<CMwNodRef<CGameLeague>>;

static FZones ListZones(const CZoneGrid::SZones& wanted)
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    // The zones of the master server take precedence. If there is a server without a league
    // manager, the world's zones are not used instead, and just `ExtraZone` can be listed.
    const CGameLeagueManager* const known = server ? server->LeaguesManager.Get() : CurrentGame().WorldZones.Get();
    const auto* const account = GetSignedInOrCurrentAccount();
    FZones zones;
    if (known && !wanted.ZonePath.empty())
        zones = known->GetLeaguesOfZonePath(wanted.ZonePath, false);
    else if (known) {
        const FZones around = known->GetLeaguesOfZonePath(account ? account->OnlinePath : CFastStringInt(), false);
        zones = around;
        for (const auto& outermost : known->FindLeaguesWithPath({}))
            if (std::ranges::find(around, outermost) == around.end()) zones.push_back(outermost);
    }
    if (wanted.ExtraZone) zones.push_back(wanted.ExtraZone);
    return zones;
}

bool CZoneGrid::ZoneGrid_Fill(CControlBase* root, const SZones& wanted, const CMwNodCall<>& onChosen)
{
    auto* const grid = FindNamed<CGameControlGridCard>(root, "GridZones");
    // Stored before the check, so a page without a grid also clears the link to the former one.
    m_Grid = grid;
    m_OnChosen = onChosen;
    if (!grid) return false;
    const FZones zones = ListZones(wanted);
    const auto chosen = std::ranges::find(zones, wanted.ChosenPath, &CGameLeague::GetPathAndName);
    // An index past the end becomes the last one: with 3 zones, 7 becomes 2. For no zones, the
    // subtraction wraps around, but the index is not used then.
    const u32 index =
        chosen != zones.end() ? u32(chosen - zones.begin()) : std::min(wanted.ChosenIndex, u32(zones.size()) - 1);
    grid->SetSelectCallback({ *this, &CZoneGrid::ZoneGrid_OnSelect });
    grid->Setup(CGameControlGrid::kLocalItems, MakeCardManager([](CMwNod*) -> CFastString { return "League"; }).Get(),
                zones);
    grid->SetSelectedIndex(zones.empty() ? kNoPlace : index);
    // With 5 items per page, the index 7 is on page 1. `std::max` prevents a division by zero.
    grid->SetCurrentPage(zones.empty() ? 0 : index / std::max(grid->GetItemsPerPage(), 1u), true);
    return true;
}

CGameLeague* CZoneGrid::ZoneGrid_GetSelected() const
{
    return m_Grid ? static_cast<CGameLeague*>(m_Grid->GetNodToDisplay(m_Grid->GetSelectedIndex())) : nullptr;
}

void CZoneGrid::ZoneGrid_OnSelect()
{
    if (!m_Grid) return;
    // Comes before the callback, so that `ZoneGrid_GetSelected` already returns the new zone
    // there.
    m_Grid->SetSelectedIndex(m_Grid->GetFocusedItemIndex());
    m_OnChosen();
}
