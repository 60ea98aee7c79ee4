/*
 * Ranks either the zones inside MenuInternet_LadderZonePath or the players in that zone, with one
 * grid for each, both fed from the "Rankings" pool of the master server. CInternetPage sets the
 * first path and calls SetUp, which gives the grids their requests and callbacks. A change of zone
 * gives both grids a new request but loads the visible one alone. When a page arrives, the
 * callbacks change from an empty list of zones to the players, or use the ranks received to
 * correct the curve in the online scores.
 */
#include "game/menu_pages/online/ladder_lists.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/translated.h"
#include "game/menu_pages/fixed_actions.h"
#include "game/menu_pages/online/internet_page.h"
#include "game/menu_pages/online/online_grids.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu_controls.h"
#include "game/online/ladder_rankings.h"
#include "game/online/master_server.h"
#include "game/online/remote_buffer_pool.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"
#include "game/scores/scores.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CLadderLists, MenusPart<CLadderLists>) = { 0x4B8, {
    AtNumber(0x132, ACTION(MenuInternetLeague_OnLadderHierarchyUp)),
    AtNumber(0x134, ACTION(MenuInternetLeague_SwitchLeaguesPlayersLadder)),
    VALUE(CFastStringInt, MenuInternet_LadderCurrentLeagueName, .Access = kRead, GET(GetZoneName)),
} };
// clang-format on

constexpr const char *kZonesLadder = "FrameZonesLadder", *kPlayersLadder = "FramePlayersLadder";

static CGameRemoteBufferPool* GetRankingsPool()
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    return server ? server->GetRemotePool("Rankings") : nullptr;
}

// Returns what the master server has sent for the list so far.
static CMwNodRef<CGameRemoteBuffer> FindRankings(const CGameControlGridCard* grid)
{
    // The pool finds a list by the parameters of its request, so the present parameters of the
    // grid lead to the list for the present zone. Callers have to expect null, for instance
    // without a master server.
    const CGameRemoteBufferPool* const pool = GetRankingsPool();
    return grid && pool ? pool->FindBuffer(grid->GetRemoteParams()) : nullptr;
}

CGameControlGridCard* CLadderLists::FindGrid(const char* frame) const
{
    return Menus.Part<CInternetPage>().FindGrid(frame);
}
CFastStringInt CLadderLists::GetZoneName() const { return SplitZonePath(MenuInternet_LadderZonePath).Name; }

// The lists.

static CGameMasterServerRequestParams MakeLadderParams(const char* frame, const CFastStringInt& zone)
{
    // This compares pointers, not text: `frame` has to be one of the two constants above, since an
    // equal string from elsewhere could be taken for the players' ladder.
    return { { "t", frame == kZonesLadder ? "1" : "0" }, { "st", "g" }, { "f", zone }, { "b", "0" } };
}

void CLadderLists::SetUp(bool reset)
{
    for (const char* const frame : { kZonesLadder, kPlayersLadder }) SetUpLadder(frame, reset);
}

void CLadderLists::SetUpLadder(const char* frame, bool reset)
{
    CControlBase* const ladder = Menus.Part<CInternetPage>().Find(frame);
    if (auto* const own = FindNamed<CGameControlCard>(ladder, "CardLocalRanking")) {
        own->SetSelectionEnabled(false);
        own->SetIsVisible(false);
    }
    SetControlText(FindControlByName(ladder, "LabelTitle"), Translated(u"Ladder"));
    BindMenuControls(Menus, ladder,
                     { { "EntryCurrentLeague", "MenuInternet_LadderCurrentLeagueName", { .IsDisabled = true } },
                       { "ButtonChange", "MenuInternetLeague_SwitchLeaguesPlayersLadder" },
                       { "ButtonUp", "MenuInternetLeague_OnLadderHierarchyUp" } });
    CGameControlGridCard* const grid = FindGrid(frame);
    if (!grid) return;
    BindControlMemberAndState(FindControlByName(ladder, "EntryCount"), grid, "Remote_SpecificOverTotalCount",
                              { .IsDisabled = true });
    // Callbacks stay with the grid, so they are set on a reset alone. The first visit is a reset,
    // because the zone stack of the page is empty then. The request and the pool are given on each
    // call, so that the grid follows the present path and master server.
    if (reset) {
        SetUpOnlineGrid(*grid);
        const bool isZonesLadder = frame == kZonesLadder;
        if (isZonesLadder) grid->SetSelectCallback({ *this, &CLadderLists::MenuInternetLeague_OnLadderZoneSelected });
        grid->SetRangeReadyCallback({ *this, isZonesLadder ? &CLadderLists::MenuInternetLeague_OnZonesLadderPage
                                                           : &CLadderLists::MenuInternetLeague_OnPlayersLadderPage });
    }
    grid->SetRemoteParams(MakeLadderParams(frame, MenuInternet_LadderZonePath));
    grid->SetRemotePool(GetRankingsPool());
}

void CLadderLists::MenuInternetLeague_ShowLadder(bool isZonesLadder)
{
    auto& page = Menus.Part<CInternetPage>();
    // A change made through here counts as the player's choice, so the memory of an automatic
    // change is dropped. MenuInternetLeague_OnZonesLadderPage also comes through here and
    // therefore has to set the value after the call.
    m_WasZonesBeforeAutoSwitch.reset();
    m_IsZonesLadder = isZonesLadder;
    CControlBase *const zones = page.Find(kZonesLadder), *const players = page.Find(kPlayersLadder);
    if (!zones || !players) return;
    SetControlVisible(zones, isZonesLadder);
    SetControlVisible(players, !isZonesLadder);
    // Comes after the visibility is set, because a hidden list would not be loaded.
    page.ReloadIfVisible(isZonesLadder ? kZonesLadder : kPlayersLadder);
}

void CLadderLists::MenuInternetLeague_SwitchLeaguesPlayersLadder() { MenuInternetLeague_ShowLadder(!m_IsZonesLadder); }

// Moving between the zones of the ladder.

void CLadderLists::SetLadderZoneForReload(const CFastStringInt& path)
{
    MenuInternet_LadderZonePath = path;
    // The hidden grid gets the new zone too. Otherwise the switch between zones and players would
    // bring up the ranking of the zone that the player has left.
    for (const char* const frame : { kZonesLadder, kPlayersLadder })
        SetOnlineGridRequestForReload(FindGrid(frame), MakeLadderParams(frame, path));
}

void CLadderLists::MenuInternetLeague_OnLadderZoneSelected()
{
    const auto* const picked = NodAs<CGameLadderRanking>(GetFocusedNod(FindGrid(kZonesLadder)));
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    if (!picked || !server || !server->LeaguesManager) return;
    // A ranking gives the name of the zone but not its path, so the zone is looked up inside the
    // present one: Spain, picked in World, leads to World|Spain. This has to happen before the
    // path changes.
    const CGameLeague* const zone = server->LeaguesManager->FindLeague(MenuInternet_LadderZonePath, picked->Name);
    if (!zone) return;
    SetLadderZoneForReload(zone->GetPathAndName());
    // If the picked zone has no zones inside, the page that arrives is empty and
    // MenuInternetLeague_OnZonesLadderPage changes to the players.
    Menus.Part<CInternetPage>().ReloadIfVisible(kZonesLadder);
}

// Returns the index of the zone `name` in `list`, the ranking of the zones in its parent. Returns 0 if the zone is not
// in the part of the ranking that the master server has sent.
static u32 FindRankingOf(const CGameRemoteBuffer* list, const CFastStringInt& name)
{
    CMwNodRef<CMwNod> entry;
    // The search ends at the first missing entry, so a zone behind a gap counts as not found. The
    // 0 for this is also the index of the first zone; the caller can treat both alike, as both
    // lead to the first page.
    for (u32 i = 0; list && list->GetItem(i, &entry) && entry; ++i)
        if (const auto* const ranking = NodAs<CGameLadderRanking>(entry.Get()); ranking && ranking->Name == name)
            return i;
    return 0;
}

void CLadderLists::MenuInternetLeague_OnLadderHierarchyUp()
{
    auto& page = Menus.Part<CInternetPage>();
    const SZonePath zone = SplitZonePath(MenuInternet_LadderZonePath);
    if (zone.Parent.empty() || MenuInternet_LadderZonePath == page.MenuInternet_RootZonePath) return;
    SetLadderZoneForReload(zone.Parent);
    // Undoes an automatic change. If Madrid has no zones inside, opening it shows its players, and
    // going up to Spain shows zones again. The bool is passed by value, so the reset inside
    // MenuInternetLeague_ShowLadder does not disturb it.
    if (m_WasZonesBeforeAutoSwitch)
        MenuInternetLeague_ShowLadder(*m_WasZonesBeforeAutoSwitch);
    else
        page.ReloadIfVisible(m_IsZonesLadder ? kZonesLadder : kPlayersLadder);
    CGameControlGridCard* const grid = FindGrid(kZonesLadder);
    // Turns to the page with the zone just left: index 23 with 10 items per page gives page 2,
    // counted from 0. The lower limit of 1 prevents a division by zero. m_IsZonesLadder is read
    // here, after the possible change above.
    if (grid && m_IsZonesLadder)
        grid->SetCurrentPage(FindRankingOf(FindRankings(grid).Get(), zone.Name) /
                             std::max(grid->GetItemsPerPage(), 1u));
}

// Rankings that the master server has sent.

void CLadderLists::MenuInternetLeague_OnZonesLadderPage(bool isArrivedPageShown)
{
    const CMwNodRef<CGameRemoteBuffer> list = FindRankings(FindGrid(kZonesLadder));
    // A missing list may still be on its way, so it does not count as empty. The change needs a
    // list that has arrived, is visible and has a total of 0.
    if (!isArrivedPageShown || !Menus.Part<CInternetPage>().IsListVisible(kZonesLadder) || !list ||
        list->TotalCount != 0)
        return;
    // Read before MenuInternetLeague_ShowLadder, which drops the old value and sets
    // m_IsZonesLadder to false. A value from an earlier automatic change goes first, because it
    // tells what the player had chosen.
    const bool formerlyZones = m_WasZonesBeforeAutoSwitch.value_or(m_IsZonesLadder);
    MenuInternetLeague_ShowLadder(false);
    m_WasZonesBeforeAutoSwitch = formerlyZones;
}

static bool IsOwnZone(const CFastStringInt& name)
{
    const auto* const account = GetSignedInOrCurrentAccount();
    // Without an account, no zone counts as the player's own.
    return account && std::ranges::find(account->LeagueSteps, name) != account->LeagueSteps.end();
}

void CLadderLists::MenuInternetLeague_OnPlayersLadderPage(bool isArrivedPageShown)
{
    CGameControlGridCard* const grid = FindGrid(kPlayersLadder);
    const CMwNodRef<CGameRemoteBuffer> list = FindRankings(grid);
    // CorrectRankingCurve dereferences LocalData without a test of its own, so it relies on this
    // one.
    if (!isArrivedPageShown || !list || !list->LocalData ||
        !list->LocalData->IsKindOf(ClassIdOf<CGameLadderRankingPlayer>))
        return;
    // The player's own rank is only shown in zones to which the player belongs.
    if (!IsOwnZone(GetZoneName())) grid->ClearLocalData();
    CorrectRankingCurve(*list);
}

// Corrects the ranking curve of `zone`, which tells the rank for a number of points. `entry` is a player on the ladder
// of the zone, with points and rank. If the curve has a key for these points, the key gets this rank. Returns false if
// nothing has changed.
static bool MenuInternetLeague_StoreOwnLadderRanking(const CMwNod& entry, CGameLadderScores& scores,
                                                     const CFastStringInt& zone)
{
    const auto* const ranking = NodAs<CGameLadderRankingPlayer>(&entry);
    if (!ranking) return false;
    // The points come as text that may contain spaces: "12 345" becomes 12345. Text that is no
    // number, and points or ranks equal to kNoScore, are turned away so that they do not enter the
    // curve as real values.
    CFastString digits = ranking->ScoreStr;
    std::erase(digits, ' ');
    u32 points = 0;
    if (!ParseNatural(digits, &points) || points == kNoScore || ranking->Ranking == kNoScore) return false;
    return scores.CorrectKnownRank(zone, ranking->Ranking, float(points));
}

void CLadderLists::CorrectRankingCurve(const CGameRemoteBuffer& list)
{
    CGameOnlineScores* const online = Menus.App ? Menus.App->Scores.get() : nullptr;
    const CMwNodRef<CGameLadderScores> scores = online ? online->LadderScores : nullptr;
    if (!scores) return;
    const CFastStringInt zone = MenuInternet_LadderZonePath;
    bool hasChanged = MenuInternetLeague_StoreOwnLadderRanking(*list.LocalData, *scores, zone);
    CMwNodRef<CMwNod> entry;
    // With |= the function runs for each entry. A || would skip the remaining entries after the
    // first change. The rank is then computed once, after the whole list.
    for (u32 i = 0; list.GetItem(i, &entry) && entry; ++i)
        hasChanged |= MenuInternetLeague_StoreOwnLadderRanking(*entry, *scores, zone);
    if (hasChanged) online->RecomputeLadderRank();
}
