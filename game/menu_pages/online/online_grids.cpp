/*
 * Gives the grids of the online pages their cards and their requests. SetUpOnlineGrid prepares an
 * empty grid for remote items and hands it NameOnlineCard to choose a card by the class of each
 * item. SetOnlineGridRequestForReload later swaps the request.
 */
#include "game/menu_pages/online/online_grids.h"

#include "game/menu_pages/page_grids.h"
#include "game/online/ctn_server_info.h"
#include "game/online/ladder_rankings.h"
#include "game/online/online_event.h"
#include "game/scores/league.h"

CFastString NameOnlineCard(CMwNod* nod)
{
    if (!nod) return "Empty";
    if (const auto* const server = NodAs<CGameCtnNetServerInfo>(nod))
        return server->IsServer() ? "ClassicServer" : "ClassicPlayer";
    constexpr std::pair<u32, const char*> kCards[] = {
        { ClassIdOf<CGameLeague>, "ClassicLeague" },
        { ClassIdOf<CGameLadderRankingPlayer>, "PlayerRanking" },
        { ClassIdOf<CGameLadderRankingLeague>, "LeagueRanking" },
        { ClassIdOf<CGameLadderRanking>, "ClassicRanking" },
        { ClassIdOf<CGameNetOnlineEvent>, "ClassicInfo" },
    };
    // The first row that matches wins, and an object of no listed class falls through to "Empty".
    for (const auto& [shownClass, card] : kCards)
        if (nod->IsKindOf(shownClass)) return card;
    return "Empty";
}

void SetUpOnlineGrid(CGameControlGridCard& grid)
{
    grid.SetDataMode(CGameControlGrid::kRemoteItems);
    grid.RemoveCards();
    grid.CleanCaches();
    grid.SetCardManager(MakePageCards(grid, NameOnlineCard).Get());
}

void SetOnlineGridRequestForReload(CGameControlGridCard* grid, const CGameMasterServerRequestParams& params)
{
    if (!grid) return;
    grid->SetDataMode(CGameControlGrid::kRemoteItems); // also returns to the first page
    // UpdateFromDatas comes last, so that it already works with the new parameters.
    grid->SetRemoteParams(params);
    grid->UpdateFromDatas();
}
