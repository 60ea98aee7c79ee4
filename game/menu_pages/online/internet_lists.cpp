/*
 * Sets up and refreshes the lists of zones, servers and players on the internet page, and the
 * search dialogs for them. SetUp gives the grids their callbacks, requests and remote pool.
 * MakeParams builds the requests from filters kept in CInternetPage and CServerFilters, so a
 * changed filter takes effect once new parameters are handed to a grid. Picked servers and players
 * go to CInternetPage to be joined, while a picked zone runs a menu action. Cards report focus
 * back here, which fills or hides the card with a player's details.
 */
#include "game/menu_pages/online/internet_lists.h"

#include "control/values/enum.h"
#include "game/application/account/buddies.h"
#include "game/application/translated.h"
#include "game/cards/kinds/server.h"
#include "game/dialogs/remote_browser.h"
#include "game/menu_pages/fixed_actions.h"
#include "game/menu_pages/online/internet_page.h"
#include "game/menu_pages/online/online_grids.h"
#include "game/menu_pages/online/server_filters.h"
#include "game/menu_pages/online/session_menus.h"
#include "game/menu_pages/page_grids.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/online/remote_buffer_pool.h"
#include "game/online/search_request.h"
#include "net/socket/address.h"

// clang-format off
MW_PART_TABLE(CInternetLists, MenusPart<CInternetLists>) = { 0x4A8, {
    AtNumber(0x12B, MENUS_ACTION(MenuInternetLeague_OnServerSelected, OnPicked<kServers>)),
    AtNumber(0x12C, MENUS_ACTION(MenuInternetLeague_OnPlayerSelected, OnPicked<kPlayers>)),
    AtNumber(0x12F, ACTION(MenuInternetLeague_BrowseServers)),
    AtNumber(0x130, ACTION(MenuInternetLeague_BrowsePlayers)),
    AtNumber(0x133, ACTION(MenuInternetLeague_SwitchServersPlayers)),
    MENUS_ACTION(MenuInternetLeague_OnSimpleServerSelected, OnPicked<kSimpleServers>),
    ROW(MenuInternetLeague_OnChangeBuddyState, EMwParam::Proc, .FixedId = 0x030C9131, .Access = kWrite,
        .Call = CallOf<&Self::MenuInternetLeague_OnChangeBuddyState>(&Self::MenuInternetLeague_OnChangeBuddyState),
        .ArgNames = {"Player", "IsBuddy"}),
} };
// clang-format on

struct CInternetLists::SList {
    // Names the frame on the internet page; the same name also finds the grid of the list.
    const char* Frame;
    void (CInternetLists::*OnPick)();
    // Null leaves the label as it is, as for the zones. The title of the simple list depends on
    // what it shows, so MenuInternetLeague_ShowServersSimple sets it.
    const char16_t* Title;
    // A feature that the master server may offer, and the action that uses it.
    const char *Feature = "", *Search = "";
};
// Indexed by EList, so the rows must follow the order of that enum.
const CInternetLists::SList CInternetLists::kLists[] = {
    { "FrameZones", &CInternetLists::OnZonePicked, nullptr },
    { "FrameServers", &CInternetLists::OnPicked<kServers>, u"Servers", "FindServers",
      "MenuInternetLeague_BrowseServers" },
    { "FramePlayers", &CInternetLists::OnPicked<kPlayers>, u"Players", "FindPlayers",
      "MenuInternetLeague_BrowsePlayers" },
    { "FrameServersSimple", &CInternetLists::OnPicked<kSimpleServers>, u"" },
};

// May return null, so callers test the result before they use it.
static const CGameMasterServer* GetMasterServer() { return CurrentGame().MasterServer.Get(); }

// Requests.

CGameMasterServerRequestParams CInternetLists::MakeParams(EList list) const
{
    const auto& page = Menus.Part<CInternetPage>();
    CGameMasterServerRequestParams params;
    // Sets the fields that the kinds of search share, then writes the whole search into `params`.
    // FillParams must come last, or the fields set here would be missing from the request. The
    // simple list skips the zone and the environment, so its servers do not depend on where the
    // player is browsing.
    const auto fill = [&](CGameNetSearchRequest&& search) {
        search.LadderPoints = page.LadderPoints;
        if (list != kSimpleServers) {
            search.FilterText = page.MenuInternet_BrowseZonePath;
            search.Environment = Menus.Part<CServerFilters>().MenuInternet_EnvironmentFilter;
        }
        search.FillParams(params);
    };
    if (list == kZones)
        fill(CGameNetSearchRequest_Leagues());
    else if (list == kPlayers) {
        CGameNetSearchRequest_Players players;
        players.Oo = true;
        fill(std::move(players));
    } else {
        CGameNetSearchRequest_Servers servers;
        // For kServers both flags are false. For the simple list exactly one is true: suggested if
        // m_ShowsSuggested is set, favourite otherwise.
        servers.IsSuggested = list == kSimpleServers && m_ShowsSuggested;
        servers.IsFavourite = list == kSimpleServers && !m_ShowsSuggested;
        fill(std::move(servers));
    }
    return params;
}

void CInternetLists::MenuInternetLeague_UpdateRequests()
{
    // kSimpleServers is absent because its request uses neither the zone path nor the environment
    // filter; MenuInternetLeague_ShowServersSimple renews it.
    for (const EList list : { kZones, kPlayers, kServers })
        SetOnlineGridRequestForReload(Menus.Part<CInternetPage>().FindGrid(kLists[list].Frame), MakeParams(list));
}

// The lists of servers and players.

void CInternetLists::SetUpFrame(EList list)
{
    const SList& values = kLists[list];
    CControlBase* const frame = Menus.Part<CInternetPage>().Find(values.Frame);
    if (values.Title) SetControlText(FindControlByName(frame, "LabelTitle"), Translated(values.Title));
    // Servers and players share a layout with a search button, which is hidden if the feature is
    // not offered online, and a button that swaps the two lists. Zones get a button to go up and a
    // disabled entry with the current league; the simple list shows a count taken from its grid.
    if (list == kServers || list == kPlayers) {
        BindMenuControls(Menus, frame,
                         { { "ButtonSearch", values.Search, { .IsHidden = !IsOfferedOnline(values.Feature) } },
                           { "ButtonChange", "MenuInternetLeague_SwitchServersPlayers" } });
        SetControlVisible(FindControlByName(frame, "EntryCount"), false);
    } else if (list == kZones)
        BindMenuControls(Menus, frame,
                         { { "ButtonUp", "MenuInternetLeague_OnHierarchyUp" },
                           { "EntryCurrentLeague", "MenuInternetLeague_CurrentLeagueName", { .IsDisabled = true } } });
    else
        BindControlMemberAndState(FindControlByName(frame, "EntryCount"),
                                  Menus.Part<CInternetPage>().FindGrid(values.Frame), "Remote_SpecificOverTotalCount",
                                  { .IsDisabled = true });
}

void CInternetLists::SetUpList(EList list, bool reset)
{
    SetUpFrame(list);
    CGameControlGridCard* const grid = Menus.Part<CInternetPage>().FindGrid(kLists[list].Frame);
    // The frame has its texts and buttons by now, even if it holds no grid.
    if (!grid) return;
    // Without `reset` the grid keeps its callbacks and its request, and just the pool below is set
    // again.
    if (reset) {
        SetUpOnlineGrid(*grid);
        grid->SetSelectCallback({ *this, kLists[list].OnPick });
        // Cards of zones get no hooks for favourites or buddies, and do not affect the card with a
        // player's details.
        if (list != kZones)
            grid->GetCardManager()->CardCreatedCallback = { *this,
                                                            &CInternetLists::MenuInternetLeague_SetupServerCard };
        grid->SetRemoteParams(MakeParams(list));
    }
    // Fetched anew on each set-up, with null if there is no master server. Search dialogs use
    // another pool, "Finds".
    grid->SetRemotePool(GetMasterServer() ? GetMasterServer()->GetRemotePool("Searchs") : nullptr);
}

void CInternetLists::SetUp(bool reset)
{
    auto& page = Menus.Part<CInternetPage>();
    BindMenuControls(Menus, page.Find("FrameCurrentZoneDescription"),
                     { { "EntryZoneDesc", "MenuInternetLeague_CurrentLeagueDescription", { .IsDisabled = true } } });
    // Empties the details card first, so that it does not go on showing a player from an earlier
    // visit.
    MenuInternetLeague_HideFocusedServer();
    for (const EList list : { kSimpleServers, kServers, kPlayers, kZones }) SetUpList(list, reset);
}

void CInternetLists::MenuInternetLeague_CleanGrids()
{
    // Goes beyond kLists: frames for infos, ladders and rankings are emptied too. Names without a
    // grid on the page are skipped.
    for (const char* list : { "FrameZones", "FrameInfos", "FrameServers", "FrameServersSimple", "FramePlayers",
                              "FramePlayersLadder", "FrameZonesLadder", "FramePlayerRanking", "FrameLeagueRanking" })
        if (CGameControlGridCard* const grid = Menus.Part<CInternetPage>().FindGrid(list)) {
            // The grid has no remote pool after this until SetUpList, or other code, gives it one
            // again.
            grid->ClearRemotePool();
            grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
            grid->ClearLocalData();
        }
}

void CInternetLists::MenuInternetLeague_ShowServersOrPlayers(bool servers)
{
    auto& page = Menus.Part<CInternetPage>();
    CControlBase *const serversFrame = page.Find("FrameServers"), *const playersFrame = page.Find("FramePlayers");
    // Both frames are required before either is changed, so a page with one of them never ends up
    // with its single list hidden by this call.
    if (!serversFrame || !playersFrame) return;
    SetControlVisible(serversFrame, servers);
    SetControlVisible(playersFrame, !servers);
    // Must follow the two calls above, because the reload depends on the list being visible. The
    // list that has just been hidden is not reloaded.
    page.ReloadIfVisible(servers ? "FrameServers" : "FramePlayers");
}

void CInternetLists::MenuInternetLeague_SwitchServersPlayers()
{
    const CControlBase* const players = Menus.Part<CInternetPage>().Find("FramePlayers");
    // The visibility of the players is passed as `servers`, which swaps the lists: if players are
    // visible, the argument is true and servers replace them.
    if (players) MenuInternetLeague_ShowServersOrPlayers(players->GetIsVisible());
}

void CInternetLists::MenuInternetLeague_ShowServersSimple(bool showsSuggested)
{
    auto& page = Menus.Part<CInternetPage>();
    constexpr const char* kFrame = "FrameServersSimple";
    // Must be set before MakeParams is called below, which reads it to choose between suggested
    // and favourite servers.
    m_ShowsSuggested = showsSuggested;
    SetControlText(FindControlByName(page.Find(kFrame), "LabelTitle"),
                   Translated(showsSuggested ? u"Suggested Servers" : u"Favorite Servers"));
    if (auto* const icon = FindNamed<CControlEnum>(page.Find(kFrame), "EnumIcon")) {
        // The flag serves as the index of the icon: 0 for favourites, 1 for suggested servers.
        icon->SetEnumIndex(showsSuggested);
        icon->Draw();
    }
    CGameControlGridCard* const grid = page.FindGrid(kFrame);
    if (!grid) return;
    // The new request is in place before the old cards are removed and the list reloads. A hidden
    // list is not reloaded here, but keeps the new request.
    grid->SetRemoteParams(MakeParams(kSimpleServers));
    grid->PopNodsToDisplay(CGameControlGrid::kUnknown, true);
    page.ReloadIfVisible(kFrame);
}

void CInternetLists::MenuInternetLeague_RefreshServersSimple()
{
    // Showing the list again with the same choice drops its cards and sends a fresh request. A
    // hidden list is left alone.
    if (Menus.Part<CInternetPage>().IsListVisible("FrameServersSimple"))
        MenuInternetLeague_ShowServersSimple(m_ShowsSuggested);
}

void CInternetLists::OnZonePicked() { Menus.RunAction("MenuInternetLeague_OnHierarchyItemSelected"); }

template <CInternetLists::EList List> void CInternetLists::OnPicked()
{
    auto& page = Menus.Part<CInternetPage>();
    // The select callback passes no item, so the pick is read from the focus of the grid. Without
    // a focused item nothing happens.
    if (CMwNod* const picked = GetFocusedNod(page.FindGrid(kLists[List].Frame)))
        page.MenuInternetLeague_JoinServer(*picked);
}

// Searches.

static void MenuInternetLeague_FindServerParams(CGameMasterServerRequestParams& params, const CFastStringInt& text)
{
    SSockAddr address;
    // Text that parses as a dotted address fills "is" and "ps", with the port kept apart in "ps".
    // Any other text goes into "ns" unchanged.
    const bool isAddress = ParseDottedAddress(ToUtf8(text), &address);
    // `params` may still hold the values of an earlier text. If a name followed an address, "is"
    // and "ps" would otherwise stay and narrow the search for the name.
    for (const char* const name : { "is", "ps", "ns" }) params.Remove(name);
    if (isAddress) {
        params.Set("is", SockAddrToString(address, false));
        params.Set("ps", address.Port);
    } else
        params.Set("ns", text);
}

static void MenuInternetLeague_FindPlayerParams(CGameMasterServerRequestParams& params, const CFastStringInt& text)
{
    // The same two keys are set whatever the text is, so none has to be removed first, unlike in
    // the search for servers.
    params.Set("ls", text);
    params.Set("ns", text);
}

// Opens the dialog for a search. ChooseOnInternet, which waits for the player's choice, then also waits until the
// dialog is closed.
void CInternetLists::ShowSearchDialog(EList list, const char* type, FSetSearchText setSearchText)
{
    const CGameControlGridCard* const grid = Menus.Part<CInternetPage>().FindGrid(kLists[list].Frame);
    // The search starts from the request of the list, so it keeps the current zone path and
    // environment filter. "t" then sets the kind: "s" for servers, "p" for players.
    CGameMasterServerRequestParams params = MakeParams(list);
    params.Set("t", type);
    // Captures `this`, so the dialog must not call it after these lists are gone.
    const auto join = [this](CMwNod& item) { return Menus.Part<CInternetPage>().MenuInternetLeague_JoinServer(item); };
    Menus.Part<CSessionMenus>().SearchAnswer = Menus.Part<CMasterServerSearch>().ShowDialogRemoteBrowser(
        { .Title = Translated(kLists[list].Title),
          .Manager = grid ? grid->GetCardManager() : nullptr,
          .Pool = GetMasterServer() ? GetMasterServer()->GetRemotePool("Finds") : nullptr,
          .Params = std::move(params),
          .Select = join,
          .SetSearchText = setSearchText });
    // Set after SearchAnswer has been stored, so that code which reacts to the result finds the
    // answer in place.
    Menus.MenuResult = EMenuResult::SearchInternet;
}

void CInternetLists::MenuInternetLeague_BrowseServers()
{
    ShowSearchDialog(kServers, "s", MenuInternetLeague_FindServerParams);
}
void CInternetLists::MenuInternetLeague_BrowsePlayers()
{
    ShowSearchDialog(kPlayers, "p", MenuInternetLeague_FindPlayerParams);
}

// The cards of the lists.

void CInternetLists::MenuInternetLeague_SetupServerCard(CControlBase* serverOrPlayerCard)
{
    // Runs for cards created by the grids of servers, players and simple servers. A card of
    // another type is left as it is.
    auto* const card = NodAs<CGameControlCardCtnNetServerInfo>(serverOrPlayerCard);
    if (!card) return;
    // Cleared first, so that a card set up earlier does not keep a hook for a feature that is no
    // longer offered.
    card->FavouriteToggleHook = {};
    card->BuddyToggleHook = {};
    if (IsOfferedOnline("Favourites"))
        card->FavouriteToggleHook = { *this, &CInternetLists::MenuInternetLeague_OnChangeFavouriteState };
    if (IsOfferedOnline("Buddies"))
        card->BuddyToggleHook = { *this, &CInternetLists::MenuInternetLeague_OnChangeBuddyState };
    card->FocusGainedCallback = { *this, &CInternetLists::MenuInternetLeague_OnServerCardFocused };
    card->FocusLostCallback = { *this, &CInternetLists::HidePlayerDetails };
}

// Returns whether the record is the player's own. Players cannot be their own friends or favourites.
static bool IsOwnRecord(const CGameCtnNetServerInfo& record)
{
    // Logins are compared without regard to case. Without a master server the answer is false, so
    // callers must test for the server themselves before they rely on it.
    return GetMasterServer() && EqualsNoCase(record.Login, GetMasterServer()->GetLogin());
}

// The second argument is ignored: StartBuddySwitch receives just the player, not the wanted state.
// The parameter stays because the hook and the row in the part table pass it.
void CInternetLists::MenuInternetLeague_OnChangeBuddyState(CGameCtnNetServerInfo* player, bool)
{
    if (player && Menus.App && GetMasterServer() && !IsOwnRecord(*player)) StartBuddySwitch(*Menus.App, player);
}
void CInternetLists::MenuInternetLeague_OnChangeFavouriteState(CGameCtnNetServerInfo* server, bool)
{
    if (server && Menus.App && GetMasterServer() && !IsOwnRecord(*server)) StartFavouriteSwitch(*Menus.App, server);
}

// The player whose card has the focus is shown in full.

CGameControlCard* CInternetLists::FindPlayerDetailsCard() const
{
    // Looked up on each call instead of being stored, so no pointer outlives a change of the page.
    // Callers must expect null.
    CControlBase* const card = Menus.Part<CInternetPage>().Find("CardFocusedServer");
    return NodAs<CGameControlCard>(card);
}

void CInternetLists::MenuInternetLeague_OnServerCardFocused(CGameControlCard* serverOrPlayerCard)
{
    CGameControlCard* const shown = FindPlayerDetailsCard();
    CMwNod* const record = serverOrPlayerCard ? serverOrPlayerCard->GetDisplayedNod() : nullptr;
    // The search dialog may use the card manager of a list, so its cards can report focus here
    // too. While it is open, the details behind it stay as they are.
    if (!shown || !record || Menus.IsDialogFrameShown("FrameDialogInternetBrowse")) return;
    // The cast is unchecked. It relies on this callback being set on cards that passed the type
    // test in MenuInternetLeague_SetupServerCard, whose records are of this type.
    if (static_cast<const CGameCtnNetServerInfo*>(record)->IsServer()) return MenuInternetLeague_HideFocusedServer();
    // The record is set before the card becomes visible, so the previous player does not appear
    // for a moment.
    shown->SetDisplayedNod(record);
    SetControlVisible(shown, true);
}

void CInternetLists::MenuInternetLeague_HideFocusedServer()
{
    CGameControlCard* const shown = FindPlayerDetailsCard();
    // Hiding alone would leave the last player's record in the card.
    if (shown) shown->SetDisplayedNod(nullptr);
    SetControlVisible(shown, false);
}
