/*
 * Shows the servers and players that the session has found on the local network, in two grids with
 * their counts. Opening the page sets m_IsActive, and while this is set,
 * MenuMultiPlayerNetworkLan_UpdateGrids carries the lists of the session over to the grids. Clean
 * ends this and empties the grids; it runs before a server is joined or created, before a new
 * search and on the way back. What happens next is then left to Menus.MenuResult or to another
 * part.
 */
#include "game/menu_pages/online/lan_page.h"

#include "game/menu_pages/online/server_creation_page.h"
#include "game/menu_pages/online/session_menus.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/session/ctn_network.h"

// clang-format off
MW_PART_TABLE(CLanPage, MenusPart<CLanPage>) = { 0x484, {
    FIELD(MenuMultiPlayerNetworkLan_ServersCount, .Access = kRead),
    FIELD(MenuMultiPlayerNetworkLan_PlayersCount, .Access = kRead),
    ACTION(MenuMultiPlayerNetworkLan),
    ACTION(MenuMultiPlayerNetworkLan_OnSel),
    ACTION(MenuMultiPlayerNetworkLan_OnRefresh),
    ACTION(MenuMultiPlayerNetworkLan_OnCreate),
    ACTION(MenuMultiPlayerNetworkLan_OnBack),
} };
// clang-format on

template <bool AreServers> static CFastString NameLanCard(CMwNod* nod)
{
    // Servers and players pass the same class test, so the object cannot tell which card it needs;
    // the grid says it through AreServers. Null is tested first, as IsKindOf needs an object.
    return !nod || !nod->IsKindOf(ClassIdOf<CGameCtnNetServerInfo>) ? "Empty" : AreServers ? "Server" : "Player";
}

CGameMenuFrame* CLanPage::GetFrame() const
{
    // The first of these pages that exists is used, in this order. Null if there is none.
    for (const char* name : { "FrameNetworkLan", "FrameMultiPlayerNetwork", "FrameMultiplayerServers" })
        if (CGameMenuFrame* const frame = Menus.FindPage(name)) return frame;
    return nullptr;
}

void CLanPage::MenuMultiPlayerNetworkLan()
{
    CGameMenuFrame* const frame = GetFrame();
    Menus.SetupCardHeader(frame, {}, {}, {});
    BindMenuControls(Menus, frame,
                     { { "CardBack", "MenuMultiPlayerNetworkLan_OnBack" },
                       { "CardCreate", "MenuMultiPlayerNetworkLan_OnCreate" },
                       { "CardRefresh", "MenuMultiPlayerNetworkLan_OnRefresh" } });
    for (const auto& [list, count] : { std::pair("FrameServers", "MenuMultiPlayerNetworkLan_ServersCount"),
                                       std::pair("FramePlayers", "MenuMultiPlayerNetworkLan_PlayersCount") })
        BindMenuControls(Menus, FindControlByName(frame, list), { { "EntryCount", count, { .IsDisabled = true } } });
    SetUpPageGrid(FindNamed<CGameControlGridCard>(frame, "GridServers"), NameLanCard<true>,
                  { *this, &CLanPage::MenuMultiPlayerNetworkLan_OnSel });
    // This grid gets no callback for a selection, so picking a player does not join a server.
    SetUpPageGrid(FindNamed<CGameControlGridCard>(frame, "GridPlayers"), NameLanCard<false>);
    // Has to come before the update, which returns at once while the page is not active.
    m_IsActive = true;
    MenuMultiPlayerNetworkLan_UpdateGrids();
    Menus.Part<CSessionMenus>().ForgetResult();
    Menus.ShowPageFrame(frame);
}

void CLanPage::MenuMultiPlayerNetworkLan_UpdateGrids()
{
    const CGameCtnNetwork* const session = Menus.Network.Get();
    // After Clean, a late call stops here and cannot fill the emptied grids again.
    if (!m_IsActive || !session) return;
    MenuMultiPlayerNetworkLan_ServersCount = u32(session->OnlineServers.size());
    MenuMultiPlayerNetworkLan_PlayersCount = u32(session->OnlinePlayers.size());
    FillPageGrid(FindNamed<CGameControlGridCard>(GetFrame(), "GridServers"), session->OnlineServers);
    FillPageGrid(FindNamed<CGameControlGridCard>(GetFrame(), "GridPlayers"), session->OnlinePlayers);
}

void CLanPage::Clean()
{
    m_IsActive = false;
    for (const char* grid : { "GridServers", "GridPlayers" })
        EmptyPageGrid(FindNamed<CGameControlGridCard>(GetFrame(), grid));
}

void CLanPage::MenuMultiPlayerNetworkLan_OnSel()
{
    // Held in a CMwNodRef because Clean empties the grid that showed the server before the server
    // is passed on. An empty card gives null, and the page stays open.
    const CMwNodRef<CGameCtnNetServerInfo> picked =
        NodAs<CGameCtnNetServerInfo>(GetFocusedNod(FindNamed<CGameControlGridCard>(GetFrame(), "GridServers")));
    if (!picked) return;
    Clean();
    Menus.Part<CSessionMenus>().SetResultToJoinServer(*picked);
}

// Empties the lists, which fill again while the session searches for servers.
void CLanPage::MenuMultiPlayerNetworkLan_OnRefresh()
{
    Clean();
    // The page stays open during the search, but Clean has just made it inactive. Without this
    // line, the servers found would not reach the grids.
    m_IsActive = true;
    Menus.MenuResult = EMenuResult::SearchLan;
}

void CLanPage::MenuMultiPlayerNetworkLan_OnCreate()
{
    Clean();
    Menus.Part<CServerCreationPage>().OpenPageOrCreateServer();
}

void CLanPage::MenuMultiPlayerNetworkLan_OnBack()
{
    Clean();
    Menus.MenuResult = EMenuResult::LeaveServers;
}
