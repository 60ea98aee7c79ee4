/*
 * Steers the lists through which players look for servers and for each other in a zone. The
 * present zone is held twice, as a path for the requests and as a stack whose last entry gives the
 * name and description on the page, so both must change together. A click on a zone, or on the way
 * up, changes the two, hands the zone to CInternetLists and reloads the visible lists.
 * MenuInternetLeague_Init has to run first, because it binds the controls and fills the stack.
 * Joining a server, creating one and going back each call Clean before they choose the next step.
 */
#include "game/menu_pages/online/internet_page.h"

#include "core/commands/clock.h"
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/menu_pages/fixed_actions.h"
#include "game/menu_pages/online/internet_lists.h"
#include "game/menu_pages/online/ladder_lists.h"
#include "game/menu_pages/online/server_creation_page.h"
#include "game/menu_pages/online/server_filters.h"
#include "game/menu_pages/online/session_menus.h"
#include "game/menu_pages/online/zone_rankings_strip.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/ctn_server_info.h"
#include "game/online/master_server.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CInternetPage, MenusPart<CInternetPage>) = { 0x498, {
    AtNumber(0x122, ACTION(MenuInternetLeague_OnAll)),
    AtNumber(0x123, ACTION(MenuInternetLeague_OnFavorites)),
    AtNumber(0x124, ACTION(MenuInternetLeague_OnRankings)),
    AtNumber(0x125, ACTION(MenuInternetLeague_OnCreate)),
    AtNumber(0x126, ACTION(MenuInternetLeague_OnBack)),
    AtNumber(0x127, ACTION(MenuInternetLeague_OnRefresh)),
    AtNumber(0x128, ACTION(MenuInternetLeague_OnRefreshSimple)),
    AtNumber(0x129, ACTION(MenuInternetLeague_OnHierarchyUp)),
    AtNumber(0x12A, ACTION(MenuInternetLeague_OnHierarchyItemSelected)),
    ACTION(MenuInternetLeague),
    FIELD(MenuInternet_Path),
    VALUE(CFastStringInt, MenuInternetLeague_CurrentLeagueName, .Access = kRead, GET(GetZoneName)),
    VALUE(CFastStringInt, MenuInternetLeague_CurrentLeagueDescription, .Access = kRead, GET(GetZoneDescription)),
} };
// clang-format on

CControlBase* CInternetPage::Find(const char* control) const { return FindControlByName(GetFrame(), control); }
// The grids share the name CardsGrid, so the search starts at the frame of one list; from the
// frame of the page, the name would not tell which list is meant. The result can be null.
CGameControlGridCard* CInternetPage::FindGrid(const char* list) const
{
    return FindNamed<CGameControlGridCard>(Find(list), "CardsGrid");
}

bool CInternetPage::IsListVisible(const char* list) const
{
    const CControlBase* const frame = Find(list);
    // The frame directly around a list can hide it too, so it is tested as well. The frame of the
    // page is left out of the test, because MenuInternetLeague_Init loads the lists before it
    // shows the page.
    const CControlBase* const around = frame && frame->GetParent() != GetFrame() ? frame->GetParent() : nullptr;
    return frame && frame->GetIsVisible() && (!around || around->GetIsVisible());
}

void CInternetPage::ReloadIfVisible(const char* list)
{
    // The grid is set to the page that it already has, so the player keeps the place in the list.
    // Hidden lists are skipped; code that makes one visible has to load it afterwards.
    CGameControlGridCard* const grid = IsListVisible(list) ? FindGrid(list) : nullptr;
    if (grid) grid->SetCurrentPage(grid->GetCurrentPage(), true);
}

// The page.

static float GetPlayerLadderPoints()
{
    const CGamePlayerInfo* const player = CurrentGame().LocalPlayer.Get();
    const float points = player ? player->Ladder.LadderScore : 0;
    return points > 0 ? points : 0; // also returns 0 if `points` is not a number
}

void CInternetPage::MenuInternetLeague() { MenuInternetLeague_Init(false); }

void CInternetPage::MenuInternetLeague_Init(bool startsAtInitialZones)
{
    // An empty stack means that there is no zone to return to, as on the first visit or after
    // ForgetAccount. SetInitialZones leaves at least one entry, so later visits can keep their
    // zone.
    startsAtInitialZones |= MenuInternet_ZoneStack.empty();
    CGameMenuFrame* const frame = GetFrame();
    Menus.SetupCardHeader(frame, {}, {}, {});
    BindMenuControls(Menus, frame,
                     { { "CardAll", "MenuInternetLeague_OnAll" },
                       { "CardFavorites", "MenuInternetLeague_OnFavorites" },
                       { "CardRankings", "MenuInternetLeague_OnRankings" },
                       { "CardCreate", "MenuInternetLeague_OnCreate" },
                       { "CardBack", "MenuInternetLeague_OnBack" },
                       { "ButtonRefresh", "MenuInternetLeague_OnRefresh" },
                       { "CardRefresh", "MenuInternetLeague_OnRefreshSimple" } });
    Menus.Part<CServerFilters>().ShowFiltersOnButtons(); // drops a filter of another title before the lists use it
    auto& lists = Menus.Part<CInternetLists>();
    // This has to come before the two SetUp calls: CLadderLists::SetUp puts
    // MenuInternet_LadderZonePath, which SetInitialZones sets, into the requests of its grids.
    if (startsAtInitialZones) {
        lists.MenuInternetLeague_CleanGrids();
        LadderPoints = GetPlayerLadderPoints();
        SetInitialZones();
    }
    lists.SetUp(startsAtInitialZones);
    Menus.Part<CLadderLists>().SetUp(startsAtInitialZones);

    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const u32 view = profile ? profile->GetInterfaceSettings().MenuInternetView : 0;
    // The page does not reopen on the rankings but on the view stored in the profile: 1 gives the
    // favourites, and other values or a missing profile give All. A player who chose the
    // favourites, then the rankings, and left comes back to the favourites.
    if (startsAtInitialZones || m_View == EView::Rankings) m_View = view == 1 ? EView::Favourites : EView::All;
    // The view is set before the lists are loaded, because ReloadIfVisible passes over those that
    // are hidden at that moment.
    MenuInternetLeague_SetView(m_View);
    if (startsAtInitialZones) lists.MenuInternetLeague_ShowServersOrPlayers(true);
    lists.MenuInternetLeague_RefreshServersSimple();
    MenuInternetLeague_OnRefresh();

    Menus.Part<CSessionMenus>().ForgetResult();
    if (Menus.App) Menus.App->Scores->StartUpdateLadderScores();
    Menus.ShowPageFrame(frame);
    // Has to follow ShowPageFrame, since it does nothing while the page is not shown. It uses the
    // rankings known so far; OnScoresChanged calls it again when there are new ones.
    MenuInternetLeague_UpdateRankings();
}

void CInternetPage::MenuInternetLeague_OnRefresh()
{
    // This text is derived from the browse path and is renewed nowhere else, so a change of zone
    // has to end with this function.
    MenuInternet_Path = MakeDisplayablePath(MenuInternet_BrowseZonePath);
    for (const char* list : { "FrameZones", "FramePlayers", "FrameServers", "FrameZonesLadder", "FramePlayersLadder" })
        ReloadIfVisible(list);
}
void CInternetPage::MenuInternetLeague_OnRefreshSimple() { ReloadIfVisible("FrameServersSimple"); }

void CInternetPage::MenuInternetLeague_UpdateRankings()
{
    CGameMenuFrame* const frame = GetFrame();
    // OnScoresChanged calls this too, so a call does not prove that the page is in front.
    if (!Menus.IsPageShown(frame) || (Menus.Dialogs && Menus.Dialogs->IsDisplayed)) return;
    ZoneRankings_ShowStrip(Menus, frame, ZoneRankings_FillLadderRows());
    BindControlMemberAndState(Find("EntryMedals"), CurrentGame().LocalPlayer.Nod(), "StrLadderScoreRounded",
                              { .IsDisabled = true });
}

// Empties what the page shows but keeps the zone stack, the paths and m_View, from which the next
// visit continues.
void CInternetPage::Clean()
{
    auto& lists = Menus.Part<CInternetLists>();
    lists.MenuInternetLeague_HideFocusedServer();
    lists.MenuInternetLeague_CleanGrids();
    ZoneRankings_ClearStrip(GetFrame());
}

// Switching between the views of the page.

void CInternetPage::MenuInternetLeague_SetView(EView view)
{
    m_View = view;
    // The ladder itself remembers whether it ranks zones or players, so coming back to the
    // rankings shows the same half as before. Nothing is loaded here; that is left to the caller.
    const bool isZonesLadder = Menus.Part<CLadderLists>().IsZonesLadder();
    for (const auto& [name, isShown] : { std::pair("FrameLadders", view == EView::Rankings),
                                         std::pair("FrameZonesLadder", view == EView::Rankings && isZonesLadder),
                                         std::pair("FramePlayersLadder", view == EView::Rankings && !isZonesLadder),
                                         std::pair("FrameServersAll", view == EView::All),
                                         std::pair("FrameServersSimple", view == EView::Favourites) })
        SetControlVisible(Find(name), isShown);
    SetControlSelected(Find("CardAll"), view == EView::All);
    SetControlSelected(Find("CardFavorites"), view == EView::Favourites);
}

void CInternetPage::RememberView() const
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    // Stores 0 for All and 1 for the favourites, as MenuInternetLeague_Init expects.
    // MenuInternetLeague_OnRankings does not call this, so -1 is not turned into a huge u32 and
    // the last choice between the other two views stays in the profile.
    if (profile) profile->GetInterfaceSettings().MenuInternetView = u32(m_View);
}

void CInternetPage::MenuInternetLeague_OnAll()
{
    MenuInternetLeague_SetView(EView::All);
    RememberView();
    Menus.Part<CInternetLists>().MenuInternetLeague_ShowServersOrPlayers(true);
    MenuInternetLeague_OnRefresh();
}

void CInternetPage::MenuInternetLeague_OnFavorites()
{
    MenuInternetLeague_SetView(EView::Favourites);
    RememberView();
    Menus.Part<CInternetLists>().MenuInternetLeague_ShowServersSimple(false);
}

void CInternetPage::MenuInternetLeague_OnRankings()
{
    MenuInternetLeague_SetView(EView::Rankings);
    MenuInternetLeague_OnRefresh();
}

// Ways out of the page.

void CInternetPage::MenuInternetLeague_OnCreate()
{
    Clean();
    Menus.Part<CServerCreationPage>().OpenPageOrCreateServer();
}

void CInternetPage::MenuInternetLeague_OnBack()
{
    Clean();
    Menus.MenuResult = EMenuResult::LeaveServers;
}

bool CInternetPage::MenuInternetLeague_JoinServer(CMwNod& item)
{
    // The type is tested before Clean, so an item of another class leaves the page as it is. The
    // CMwNodRef holds the server while Clean empties the grids that showed it.
    const CMwNodRef<CGameCtnNetServerInfo> server = NodAs<CGameCtnNetServerInfo>(&item);
    if (!server) return false;
    Clean();
    Menus.Part<CSessionMenus>().SetResultToJoinServer(*server);
    return true;
}

// The zones among which the player chooses.

static CFastStringInt JoinSteps(std::span<const CFastStringInt> steps)
{
    // World, Spain and Madrid become World|Spain|Madrid. No steps give an empty path.
    CFastStringInt path;
    for (const CFastStringInt& step : steps) path += (path.empty() ? u"" : u"|") + step;
    return path;
}

// `steps` names the player's zones, the largest first, such as World, Spain, Madrid. Returns the zones down to the
// country: World, Spain. For players in France and Germany, returns all zones but the last one, because these countries
// are divided into further zones.
static std::span<const CFastStringInt> CutToCountry(std::span<const CFastStringInt> steps)
{
    // With fewer than two steps there is no steps[1] to look at. World, France, Normandy, Calvados
    // has four steps, so first(3) drops Calvados. The result is a view into the caller's steps and
    // must not outlive them.
    if (steps.size() < 2) return steps;
    const bool isDivided = steps[1] == u"France" || steps[1] == u"Germany";
    return steps.first(isDivided ? steps.size() - 1 : 2);
}

void CInternetPage::SetInitialZones()
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    const auto* const account = GetSignedInOrCurrentAccount();
    const std::span<const CFastStringInt> steps =
        account ? std::span(account->LeagueSteps) : std::span<const CFastStringInt>();
    const CFastStringInt country = JoinSteps(CutToCountry(steps));
    const bool hasLadderZone = server && !server->InitialLadderZonePath.empty();
    const bool hasBrowseZone = server && server->LeaguesManager && !server->InitialBrowseZonePath.empty() &&
                               server->LeaguesManager->FindLeagueByZonePath(server->InitialBrowseZonePath);
    MenuInternet_RootZonePath = steps.empty() ? u"" : steps[0];
    Menus.Part<CLadderLists>().MenuInternet_LadderZonePath = hasLadderZone ? server->InitialLadderZonePath : country;
    // A browse path from the master server counts if the leagues manager knows its zone. Otherwise
    // the ladder path decides: if the server sent one, the player starts in the smallest zone,
    // such as World|Spain|Madrid, and if not, in the country, World|Spain.
    MenuInternet_BrowseZonePath = hasBrowseZone   ? server->InitialBrowseZonePath
                                  : hasLadderZone ? JoinSteps(steps)
                                                  : country;

    MenuInternet_ZoneStack.clear();
    // A path holds names alone, so these levels have no description; levels opened by a click
    // bring theirs along. World|Spain gives two entries.
    for (const CFastStringInt& name : Split(MenuInternet_BrowseZonePath, u"|", false))
        MenuInternet_ZoneStack.push_back({ name, u"" });
    // An empty path still gets one nameless level. Without it, the next visit would take the empty
    // stack for a first visit and start over.
    if (MenuInternet_ZoneStack.empty()) MenuInternet_ZoneStack.emplace_back();
}

CFastStringInt CInternetPage::GetZoneName() const
{
    return MenuInternet_ZoneStack.empty() ? u"" : MenuInternet_ZoneStack.back().Name;
}
CFastStringInt CInternetPage::GetZoneDescription() const
{
    return MenuInternet_ZoneStack.empty() ? u"" : MenuInternet_ZoneStack.back().Description;
}

void CInternetPage::BrowseZone()
{
    Menus.Part<CInternetLists>().MenuInternetLeague_UpdateRequests();
    MenuInternetLeague_OnRefresh();
}

void CInternetPage::MenuInternetLeague_OnHierarchyItemSelected()
{
    const u32 now = MwGetTime(EMwClock::Computer);
    // The unsigned subtraction stays right when the clock wraps: from 4294967000 to 200 it gives
    // 496 ms, which is below an interval of 1 second, so the click is ignored. Without this test,
    // the second half of a double click could open a zone one level deeper.
    if (m_LastAcceptedZoneClick && now - *m_LastAcceptedZoneClick < g_OnlineSettings.ZoneClickInterval * 1000) return;
    m_LastAcceptedZoneClick = now;
    const auto* const zone = NodAs<CGameLeague>(GetFocusedNod(FindGrid("FrameZones")));
    if (!zone) return;
    MenuInternet_BrowseZonePath = zone->GetPathAndName();
    MenuInternet_ZoneStack.push_back({ zone->Name, zone->Description });
    BrowseZone();
}

void CInternetPage::MenuInternetLeague_OnHierarchyUp()
{
    // The way up ends at the root, the first of the player's zones. From World|Spain|Madrid the
    // path becomes World|Spain, and the stack loses its Madrid entry to match.
    if (MenuInternet_BrowseZonePath.empty() || MenuInternet_BrowseZonePath == MenuInternet_RootZonePath) return;
    MenuInternet_BrowseZonePath = SplitZonePath(MenuInternet_BrowseZonePath).Parent;
    if (!MenuInternet_ZoneStack.empty()) MenuInternet_ZoneStack.pop_back();
    if (MenuInternet_ZoneStack.empty()) MenuInternet_ZoneStack.emplace_back();
    BrowseZone();
}
