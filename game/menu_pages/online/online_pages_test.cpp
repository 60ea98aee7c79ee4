#include "control/label.h"
#include "core/text/i18n.h"
#include "game/application/account/buddies.h"
#include "game/cards/kinds/ladder_ranking.h"
#include "game/cards/kinds/league.h"
#include "game/cards/kinds/server.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/chapter.h"
#include "game/map/lists/challenge_info.h"
#include "game/menu_pages/online/internet_page.h"
#include "game/menu_pages/online/ladder_lists.h"
#include "game/menu_pages/online/session_menus.h"
#include "game/menu_pages/online/zone_rankings_strip.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/scores/league_manager.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/map_list.h"
#include "game/session/tools/kept_settings.h"
#include "game/session/tools/vote_rules.h"
#include "tests/online_menus.h"

#include <set>

namespace {

using FNames = std::vector<std::string>;
using FSteps = CFastBuffer<CFastStringInt>;

// The online pages, as seen by a player whose zone is Rennes, in Bretagne, in France.
struct OnlinePages : testing::Test, SOnlineMenus {
    OnlinePages()
    {
        // Each line gives the name of a frame, a colon, and then its controls by kind and name. A
        // frame may have none, and grids are added later by the tests that need them.
        Menus->Menus = NewMenu(R"(
            FrameNetworkLan: Button CardBack, Button CardCreate, Button CardRefresh
            FrameNetworkCreate: Button CardBack, Button CardOk, Button CardAdvanced, Button CardLoadSettings,
            FramePlayChallenge2: Button CardBack, Button ButtonOk
            FrameInternetLeague: Button CardAll, Button CardFavorites, Button CardRankings, Button CardCreate, Button ButtonFilterEnvironment
            FrameLoadingChallengeInfo:)");
        Menus->Dialogs = NewMenu(R"(
            FrameDialogInternetBrowse: Button ButtonClose
            FrameDialogJoin: Button ButtonJoin, Button ButtonSpectator, Button ButtonCancel, Label LabelPlayersTotal
            FrameDialogChooseEnvironmentFilter:)");
        Menus->Network = static_cast<CGameCtnNetwork*>(Game->Network.Get());
        // Grids ask for cards by name, so a name has to be registered here before a grid can show
        // such a card. "ClassicServer", "ClassicPlayer" and "ClassicLeague" are names that
        // NameOnlineCard returns.
        AddCardType("ClassicServer", ClassIdOf<CGameControlCardCtnNetServerInfo>, { "ButtonSelection" });
        AddCardType("ClassicPlayer", ClassIdOf<CGameControlCardCtnNetServerInfo>, { "ButtonSelection" });
        AddCardType("Server", ClassIdOf<CGameControlCardCtnNetServerInfo>, { "ButtonSelection" });
        AddCardType("ClassicLeague", ClassIdOf<CGameControlCardLeague>, { "ButtonSelection" });
        for (const char* row : { "Environment", "CardRankingBig" })
            AddCardType(row, ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection", "QuadBg" });
        for (const char* ranking : { "LeagueRanking", "PlayerRanking" })
            AddCardType(ranking, ClassIdOf<CGameControlCardLadderRanking>, { "ButtonSelection" });
        // One step for each level, from the world down to the player's own zone. Tests replace
        // these steps before Open, which works out the first zone path from them.
        Account.LeagueSteps = { u"World", u"France", u"Bretagne", u"Rennes" };
    }

    // AddLists fills these members by position, so their order here must match the order of its
    // return statement.
    struct SLists {
        CGameControlGridCard *Servers, *Players, *Zones, *Favourites, *ZonesLadder, *PlayersLadder, *Searched;
    };
    // The raw pointer outlives the local reference, so it is good for as long as the container
    // holds the frame.
    CControlContainer* AddFrame(CControlContainer* around, const char* name) const
    {
        const CMwNodRef<CControlFrame> frame = CreateControl<CControlFrame>();
        frame->Id = CMwId(name);
        around->AddControl(*frame);
        return frame.Get();
    }
    // The seven grids all have the name "CardsGrid", so the frame around each one tells them
    // apart. Call this before Open if the test needs the lists, and after the constructor has made
    // the pages.
    SLists AddLists()
    {
        CGameMenuFrame* const page = Menus->FindPage("FrameInternetLeague");
        CControlContainer *const all = AddFrame(page, "FrameServersAll"), *const ladders =
                                                                              AddFrame(page, "FrameLadders");
        const auto add = [&](CControlContainer* around, const char* name) {
            return &AddGrid(AddFrame(around, name), "CardsGrid");
        };
        return { add(all, "FrameServers"),
                 add(all, "FramePlayers"),
                 add(all, "FrameZones"),
                 add(page, "FrameServersSimple"),
                 add(ladders, "FrameZonesLadder"),
                 add(ladders, "FramePlayersLadder"),
                 &AddGrid(Menus->FindDialog("FrameDialogInternetBrowse"), "CardsGrid") };
    }
    // Passing true starts the page afresh, with a zone path worked out again. That is why a test
    // can call Open repeatedly with other league steps. ShowInternetPage(false) keeps the zone
    // that was open.
    CInternetPage& Open()
    {
        Client.IsPlayingOnline = true;
        Menus->Part<CSessionMenus>().ShowInternetPage(true);
        return Menus->Part<CInternetPage>();
    }
    // Waits for an exact count, not a minimum. In a list with pages, it is the count of the
    // current page: 25 zones give 10 on the first page and 5 on the last.
    void AwaitItems(const CGameControlGridCard* grid, u32 count)
    {
        FramesUntil([&] { return grid->GetItemCount() == count; });
    }
    // Numbers start at 0, so Items(25, "Zone") makes Zone0 to Zone24, and the number in a name is
    // also its index in the whole list.
    static std::string Items(int count, const std::string& name)
    {
        std::string items;
        for (int i = 0; i < count; ++i) items += "<i><n>" + name + std::to_string(i) + "</n><cc>1</cc></i>";
        return items;
    }
    // Gives "none" for a parameter that is missing from the request, so that a test can tell it
    // from one that is sent without text.
    static CFastString Param(const CGameControlGridCard* grid, const char* name)
    {
        const CFastString* const text = grid->GetRemoteParams().GetText(name);
        return text ? *text : "none";
    }
    // Chooses two maps, as if the player had picked them in the browser.
    void ChooseMaps()
    {
        auto& browser = Menus->Part<CMapBrowser>();
        // A test may choose maps twice. The grid, the card type and the two maps are only added
        // the first time, or the page would get a second grid and the selection would have four
        // maps.
        if (browser.ExtraMaps.empty()) {
            AddGrid(Menus->FindPage("FramePlayChallenge2"), "GridChallenges");
            AddCardType("ClassicChallengeInfo", ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
            for (const char16_t* name : { u"Bay", u"Oasis" })
                browser.ExtraMaps.emplace_back(new CGameCtnChallengeInfo)->Name = name;
        }
        // The order counts: the parameters first, then the action that shows the browser with
        // them, and at last the selection of all maps that it lists.
        Menus->MapBrowserParams = {
            .MultiSelect = true, .FlatOnly = true, .UseExtraList = true, .CheckPlayable = true
        };
        Menus->RunAction("MenuChooseChallenge_Show");
        WriteMember(*Menus, "SelectAll", true);
        // ASSERT_EQ leaves the function in which it stands, which is why this helper has to return
        // void.
        ASSERT_EQ(browser.GetSelection().size(), 2u);
    }

    // These references are set after the base classes are built and before the body of the
    // constructor runs, so the constructor can already use Account.
    CGamePlayerProfileChunk_AccountSettings& Account = Profile->EnsureAccountSettings();
    CGameCtnNetwork& Session = static_cast<CGameCtnNetwork&>(*Game->Network);
};

} // namespace

TEST_F(OnlinePages, ServersAreFoundByAddressOrName)
{
    const SLists lists = AddLists();
    Open();
    Menus->RunAction("MenuInternetLeague_BrowseServers");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::SearchInternet);
    // A text counts as an address if it has four numbers up to 255 and, if given, a port up to
    // 65535. Without a port, 0 is sent. Everything else is searched as a name, whole and
    // unchanged: 256 and 70000 are too large, and a sign or more text after the numbers also makes
    // it a name.
    const struct {
        const char16_t* Text;
        const char *Address, *Port, *Name;
    } cases[] = {
        { u"12.34.56.78:2350", "12.34.56.78", "2350", "none" },
        { u"12.34.56.78", "12.34.56.78", "0", "none" },
        { u"256.1.1.1", "none", "none", "256.1.1.1" },
        { u"1.1.1.1:70000", "none", "none", "1.1.1.1:70000" },
        { u"-1.2.3.4", "none", "none", "-1.2.3.4" },
        { u"1.2.3.4 Pro", "none", "none", "1.2.3.4 Pro" },
    };
    for (const auto& [text, address, port, name] : cases) {
        SCOPED_TRACE(ToUtf8(text));
        // Writing the text is enough to change the request of the grid. The parameters are read
        // below without running the find action.
        WriteMember(*Menus, "DialogRemoteBrowser_ToFind", CFastStringInt(text));
        EXPECT_EQ(Param(lists.Searched, "is"), address);
        EXPECT_EQ(Param(lists.Searched, "ps"), port);
        EXPECT_EQ(Param(lists.Searched, "ns"), name);
        EXPECT_EQ(Param(lists.Searched, "t"), "s");
    }

    // A click on a server that was found ends the search with the request to join this server.
    const auto find = [&](const char16_t* text, const char* answer) {
        // The answer has to be in place before the action, because the action sends the request.
        Server.Answers["Find"] = answer;
        WriteMember(*Menus, "DialogRemoteBrowser_ToFind", CFastStringInt(text));
        Menus->RunAction("DialogRemoteBrowser_OnFind");
    };
    constexpr const char* kFound = "<c><n>1</n><i><i><lo>s1</lo><r>1</r><i>Home</i></i></i></c>";
    find(u"Hom", kFound);
    AwaitItems(lists.Searched, 1);
    // This answer holds no list. The count is checked without waiting, so the item of the search
    // before has to be gone as soon as the new search begins.
    find(u"Homes", "<e><v>5</v></e>");
    EXPECT_EQ(lists.Searched->GetItemCount(), 0u) << "that was found before";
    find(u"Home", kFound);
    AwaitItems(lists.Searched, 1);
    // Holds the server for the comparison after the click, whatever the click does to the list.
    const CMwNodRef<CMwNod> server = lists.Searched->GetNodToDisplay(0);
    static_cast<CGameCtnNetServerInfo&>(*server).SetAddress({ 1, 2350 });
    PressOnCard(*lists.Searched, 0);
    EXPECT_EQ(ResultOf(Menus->Part<CSessionMenus>().ShowServerInfoCard()), EMenuResult::JoinServer);
    EXPECT_EQ(Menus->Part<CSessionMenus>().GetSelectedServer().Get(), server.Get());
    EXPECT_EQ(GetShown(Menus->Dialogs), "");

    // A link leads the player away from the list of servers.
    Menus->RunAction("MenuInternetLeague_BrowseServers");
    Menus->CurrentPage = EMenuPage::Servers;
    EXPECT_TRUE(Menus->ResumeMenus());
    // The search was opened a second time and no server was clicked. The result must therefore be
    // LeaveServers, and not the JoinServer of the first search.
    EXPECT_EQ(ResultOf(Menus->Part<CSessionMenus>().ShowServerInfoCard()), EMenuResult::LeaveServers);
}

TEST_F(OnlinePages, BeginInTheCountryOfThePlayer)
{
    AddLists();
    // The lists begin at the country, and for France and Germany one step deeper, at the region.
    // Case counts, so "france" stops at the second step. The position counts too: with "Europe" as
    // the second step, the France behind it changes nothing. A player with the single step "World"
    // begins there.
    const struct {
        FSteps Steps;
        const char16_t* Path;
    } cases[] = {
        { { u"World", u"France", u"Bretagne", u"Rennes" }, u"World|France|Bretagne" },
        { { u"World", u"Germany", u"Bayern", u"Hof" }, u"World|Germany|Bayern" },
        { { u"World", u"france", u"Bretagne", u"Rennes" }, u"World|france" },
        { { u"World", u"Europe", u"France", u"Bretagne" }, u"World|Europe" },
        { { u"World" }, u"World" },
        { {}, u"" },
    };
    for (const auto& [steps, path] : cases) {
        Account.LeagueSteps = steps;
        EXPECT_EQ(Open().MenuInternet_BrowseZonePath, path);
        EXPECT_EQ(Menus->Part<CLadderLists>().MenuInternet_LadderZonePath, path);
    }
    // An initial ladder path switches off the rule for countries. The ladder begins at World|Asia,
    // and the servers, for which this test sets no initial path, begin at the player's full path
    // of four steps instead of three.
    Client.InitialLadderZonePath = u"World|Asia";
    Account.LeagueSteps = { u"World", u"France", u"Bretagne", u"Rennes" };
    EXPECT_EQ(Open().MenuInternet_BrowseZonePath, u"World|France|Bretagne|Rennes");
    EXPECT_EQ(Menus->Part<CLadderLists>().MenuInternet_LadderZonePath, u"World|Asia");
}

TEST_F(OnlinePages, FollowThePlayerToAnotherCountry)
{
    AddLists();
    Server.Answers["MoveFromLeague"] = "<c/>";
    // Both initial paths lie in the old country. If they still counted after the move, the pages
    // would open in France.
    Client.InitialLadderZonePath = u"World|France";
    Client.InitialBrowseZonePath = u"World|France|Bretagne";
    auto moving = AskMasterServer(Client.MoveFromLeague(u"World|Spain|Madrid"));
    EXPECT_EQ(RunUntilDialog(moving), "");
    // The answer to the move carries no zone, so the test sets the new steps itself. Spain has no
    // deeper start, which makes World|Spain out of the three steps.
    Account.LeagueSteps = { u"World", u"Spain", u"Madrid" };
    EXPECT_EQ(Open().MenuInternet_BrowseZonePath, u"World|Spain");
    EXPECT_EQ(Menus->Part<CLadderLists>().MenuInternet_LadderZonePath, u"World|Spain");
}

TEST_F(OnlinePages, NewFavouritesAreListedAtOnce)
{
    AddLists();
    Server.Answers["AddFavourite"] = "<c/>";
    Server.Answers["Search"] = "<c><n>0</n></c>";
    Open();
    // Opens the favourites and counts the searches that this causes. Older requests are thrown
    // away first. The number of rounds is fixed, because one cannot wait for a request that should
    // not come.
    const auto look = [&] {
        Server.TakeRequests();
        Menus->RunAction("MenuInternetLeague_OnFavorites");
        for (int i = 0; i < 100; ++i) PerformWebTransfers(1), Frame();
        return std::ranges::count(Server.TakeRequestNames(), "Search");
    };
    look(); // the player opens the favourites for the first time
    EXPECT_EQ(look(), 0) << "nothing has changed";
    const CMwNodRef<CGameCtnNetServerInfo> server = new CGameCtnNetServerInfo;
    server->NetHostName = "home";
    StartFavouriteSwitch(*Game, server);
    // The switch needs an answer from the master server, so the flag turns true some frames later.
    // Looking before that would not show whether the list is loaded again.
    FramesUntil([&] { return server->IsFavourite; });
    // Exactly one search: the change makes the known list out of date, but must not cause repeated
    // requests.
    EXPECT_EQ(look(), 1);
}

TEST_F(OnlinePages, ZoneCardsAndUpButtonChangeTheZone)
{
    const SLists lists = AddLists();
    // The zone comes as the path of its parent and its own name. Together they make
    // World|France|Bretagne|Brest, the path that a click on the card has to open.
    Server.Answers["Search"] = "<c><n>1</n><i><i><p>World|France|Bretagne</p><n>Brest</n><d>By the sea</d></i></i></c>";
    // An hour between clicks makes sure that the second click below comes too soon, however slowly
    // the test runs. The first click is not held back.
    g_OnlineSettings.ZoneClickInterval = 3600; // in seconds
    const CInternetPage& page = Open();
    AwaitItems(lists.Zones, 1);
    const auto getName = [&] { return Member<CFastStringInt>(*Menus, "MenuInternetLeague_CurrentLeagueName"); };
    EXPECT_EQ(getName(), u"Bretagne");
    PressOnCard(*lists.Zones, 0);
    EXPECT_EQ(page.MenuInternet_BrowseZonePath, u"World|France|Bretagne|Brest");
    EXPECT_EQ(Param(lists.Servers, "f"), "World|France|Bretagne|Brest");
    EXPECT_EQ(getName(), u"Brest");
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "MenuInternetLeague_CurrentLeagueDescription"), u"By the sea");
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "MenuInternet_Path"), u"World / France / Bretagne / Brest");
    Menus->Part<CInternetPage>().Clean(); // the player looks at a server, and does not join
    // With false, the page returns to the zone that the player left, Brest, and not to Bretagne,
    // where it began.
    Menus->Part<CSessionMenus>().ShowInternetPage(false);
    EXPECT_EQ(getName(), u"Brest");
    AwaitItems(lists.Zones, 1);
    Menus->RunAction("MenuInternetLeague_OnHierarchyUp");
    // The grid needs its card again before the click. Otherwise, the click would fail for lack of
    // a card and say nothing about the interval.
    AwaitItems(lists.Zones, 1);
    PressOnCard(*lists.Zones, 0);
    EXPECT_EQ(getName(), u"Bretagne") << "too soon after the last click";
    // From World|France|Bretagne there are just two steps up. The other three must leave the path
    // at World.
    for (int i = 0; i < 5; ++i) Menus->RunAction("MenuInternetLeague_OnHierarchyUp");
    EXPECT_EQ(page.MenuInternet_BrowseZonePath, u"World");
}

// Lists that are not in view send no requests to the master server.
TEST_F(OnlinePages, RequestOnlyTheListsInView)
{
    const SLists lists = AddLists();
    // An empty list is an answer too. Once it has come, the list counts as known and is not asked
    // for again when the player returns to it.
    Server.Answers["Search"] = Server.Answers["GetRankings"] = "<c><n>0</n></c>";
    // Checks which lists were asked for: the first letter of the request, the kind of the list, and "f" for favourites.
    // Requests may arrive in any order, because each has a connection of its own.
    const auto expectAsked = [&](const std::multiset<std::string>& expected) {
        // A multiset keeps duplicates, so a list that is asked for twice makes the comparison
        // fail.
        std::multiset<std::string> asked;
        // Runs until as many requests have come as are expected, then 30 frames more to catch
        // surplus ones. If none are expected, these 30 frames start at once. The limit of 10000
        // frames ends the wait for a request that never comes.
        for (int frames = 10000, rest = 30; frames > 0 && rest > 0; --frames) {
            PerformWebTransfers(1);
            Frame();
            for (const auto& each : Server.TakeRequests()) {
                if (each.Name != "Search" && each.Name != "GetRankings") continue;
                const bool isFavourite = each.Body.find("<y>1</y>") != std::string::npos;
                // A Search of kind 2 with the mark for favourites becomes "S2f", and a GetRankings
                // of kind 1 becomes "G1". The first letter is a char, but substr returns a string,
                // so the + joins text.
                asked.insert(each.Name[0] + each.Body.substr(each.Body.find("<t>") + 3, 1) + (isFavourite ? "f" : ""));
            }
            if (asked.size() >= expected.size()) --rest;
        }
        EXPECT_EQ(asked, expected);
    };
    Open();
    expectAsked({ "S2", "S1" }); // servers and zones
    Menus->RunAction("MenuInternetLeague_SwitchServersPlayers");
    expectAsked({ "S6" });
    Menus->RunAction("MenuInternetLeague_OnFavorites");
    expectAsked({ "S2f" });
    // The chosen view is stored in the profile.
    EXPECT_EQ(Profile->Get<CGamePlayerProfileChunk_InterfaceSettings>()->MenuInternetView, 1u);
    Menus->RunAction("MenuInternetLeague_OnRankings");
    expectAsked({ "G1", "G0" }); // asks for the rankings of zones and, as there are none, also for those of players
    Menus->RunAction("MenuInternetLeague_OnAll");
    // Players were in view before the favourites and the rankings. Returning to all lists shows
    // the servers again.
    EXPECT_TRUE(Menus->Part<CInternetPage>().IsListVisible("FrameServers"));
    EXPECT_FALSE(Menus->Part<CInternetPage>().IsListVisible("FramePlayers"));
    expectAsked({}); // nothing is asked, because all lists are known already
    Menus->RunAction("MenuInternetLeague_OnCreate");
    EXPECT_EQ(GetShown(Menus->Menus), "FrameNetworkCreate");
    Press(Menus->Menus, "CardBack");
    EXPECT_EQ(GetShown(Menus->Menus), "FrameInternetLeague");
    // The way to the page for new servers and back must not lose the zone.
    EXPECT_EQ(Param(lists.Servers, "f"), "World|France|Bretagne");
}

TEST_F(OnlinePages, GoingUpInTheLadderShowsTheZoneThatWasLeft)
{
    const SLists lists = AddLists();
    for (const char16_t* name : { u"World", u"World|Zone22" }) {
        const CMwNodRef<CGameLeague> zone = new CGameLeague;
        // SplitZonePath cuts at the last bar: World|Zone22 gives the parent World and the name
        // Zone22. World itself has no parent.
        zone->Path = SplitZonePath(name).Parent;
        zone->Name = SplitZonePath(name).Name;
        Client.LeaguesManager->AddLeague(zone);
    }
    Client.InitialLadderZonePath = u"World";
    Account.LeagueSteps.clear();
    // With 10 zones on a page, 25 zones fill pages 0, 1 and 2. Page 2 holds Zone20 to Zone24, so
    // the card at index 2 there is Zone22, from 2 * 10 + 2.
    Server.Answers["GetRankings"] = "<c><n>25</n><i>" + Items(25, "Zone") + "</i></c>";
    Open();
    const auto& ladder = Menus->Part<CLadderLists>();
    Menus->RunAction("MenuInternetLeague_OnRankings");
    AwaitItems(lists.ZonesLadder, 10);
    lists.ZonesLadder->SetCurrentPage(2);
    AwaitItems(lists.ZonesLadder, 5);
    // From here on, zones have no rankings below them. Zone22 therefore comes up empty, and the
    // ladder changes from zones to players, which the wait below looks for.
    Server.Answers["GetRankings"] = "<c><n>0</n></c>";
    PressOnCard(*lists.ZonesLadder, 2);
    EXPECT_EQ(ladder.MenuInternet_LadderZonePath, u"World|Zone22");
    FramesUntil([&] { return !ladder.IsZonesLadder(); });
    Menus->RunAction("MenuInternetLeague_OnLadderHierarchyUp");
    EXPECT_TRUE(ladder.IsZonesLadder());
    // Page 2 is the one with Zone22. Page 0 would show the ladder from its start, without the zone
    // that the player came from.
    EXPECT_EQ(lists.ZonesLadder->GetCurrentPage(), 2u);
    Menus->RunAction("MenuInternetLeague_OnLadderHierarchyUp");
    // World is the top, so a further step up changes nothing.
    EXPECT_EQ(ladder.MenuInternet_LadderZonePath, u"World");
}

TEST_F(OnlinePages, AreFilteredByEnvironment)
{
    const SLists lists = AddLists();
    CGameControlGridCard& environments =
        AddGrid(Menus->FindDialog("FrameDialogChooseEnvironmentFilter"), "GridEnvironments");
    CSystemFid& file = CSystemEngine::s_Instance->GetDataFolder()->AddFid(u"Any.Collection.Kvz");
    // Adds a chapter to the catalog. Chapters that have a file share a single one, because the
    // list just needs to find that a file is set.
    const auto add = [&](const char* name, bool isUnlocked, bool hasFile = true) {
        const CMwNodRef<CGameCtnChapter> chapter = CGameCtnChapter::CreateForCollectionId(FindCollectionIdByName(name));
        chapter->Unlocked = isUnlocked;
        if (hasFile) chapter->CollectionFid = &file;
        Game->GlobalCatalog->Chapters.push_back(chapter);
    };
    Game->GlobalCatalog->Chapters.clear();
    Game->GlobalCatalog->CommonCollectionId = FindCollectionIdByName("Common");
    // Just one of these four may be listed: Vorrit is locked, Vehicles has no file, and Common is
    // the common collection. With the first cell, which stands for all environments, Kyrel makes
    // the 2 items expected below.
    add("Vorrit", false);
    add("Vehicles", true, false);
    add("Common", true);
    add("Kyrel", true); // Files know this environment by a number, but servers send its name.
    Open();
    // Cell 0 removes the filter and cell 1 chooses Kyrel. The loop ends with Kyrel, so that the
    // filter is still set for the check after it.
    for (const auto& [cell, sent] : { std::pair(0, ""), std::pair(1, "Kyrel") }) {
        Menus->RunAction("MenuInternetLeague_OnFilterEnvironment");
        ASSERT_EQ(environments.GetItemCount(), 2u);
        PressOnCard(environments, cell);
        EXPECT_EQ(GetShown(Menus->Dialogs), "");
        EXPECT_EQ(Param(lists.Servers, "w"), sent);
        EXPECT_EQ(TextOf(*Menus->FindPage("FrameInternetLeague"), "ButtonFilterEnvironment"),
                  *sent ? u"Filter environment [Kyrel]" : u"Filter environment [All]");
        // The filter does not touch the favourites, which ask for all environments in both rounds.
        EXPECT_EQ(Param(lists.Favourites, "w"), "All");
        EXPECT_EQ(Param(lists.Servers, "x"), "none");
    }
    // Kyrel was added last, so it is at the back. When the page is shown again, it must drop a
    // filter that the player can no longer choose.
    Game->GlobalCatalog->Chapters.back()->Unlocked = false; // as in a title that lacks this environment
    Menus->Part<CSessionMenus>().ShowInternetPage(true);
    EXPECT_EQ(Param(lists.Servers, "w"), "");
}

// Each button of the page, and a click on a server, gives its own MenuResult. CardCreate only gives its result if maps
// are chosen already. After CardRefresh, the page goes on listing the servers that are found. After the other buttons
// or a click on a server, the player leaves the page, and the list of the page stays empty.
TEST_F(OnlinePages, LanPageListsServersAndReturnsTheChoice)
{
    CGameControlGridCard& grid = AddGrid(Menus->FindPage("FrameNetworkLan"), "GridServers");
    const CMwNodRef<CGameCtnNetServerInfo> server = new CGameCtnNetServerInfo;
    server->SetServerHostName("#SRV#o");
    server->SetAddress({ 1, 2350 });
    const struct {
        const char* Button;
        EMenuResult Result;
        u32 Count;
    } cases[] = { { "CardRefresh", EMenuResult::SearchLan, 1 },
                  { "CardBack", EMenuResult::LeaveServers, 0 },
                  { "", EMenuResult::JoinServer, 0 },
                  { "CardCreate", EMenuResult::CreateServer, 0 } };
    for (const auto& [button, result, count] : cases) {
        SCOPED_TRACE(button);
        if (result == EMenuResult::CreateServer) ChooseMaps();
        // The session knows the server before the page is shown, so the page has to list it at
        // once, without waiting for a search.
        Session.OnlineServers = { server.Get() };
        Menus->Part<CSessionMenus>().ShowLanPage();
        EXPECT_EQ(grid.GetItemCount(), 1u);
        EXPECT_EQ(Member<u32>(*Menus, "MenuMultiPlayerNetworkLan_ServersCount"), 1u);
        if (*button)
            Press(Menus->Menus, button);
        else
            PressOnCard(grid, 0);
        // This call tells an open page from one that was left. The open page fills its grid again,
        // and the other must ignore the news.
        Menus->Part<CSessionMenus>().OnServersChanged();
        EXPECT_EQ(grid.GetItemCount(), count);
        EXPECT_EQ(Menus->MenuResult, result);
        // The case after JoinServer also proves that a selected server is not carried over to the
        // next visit.
        EXPECT_EQ(Menus->Part<CSessionMenus>().GetSelectedServer().Get(),
                  result == EMenuResult::JoinServer ? server.Get() : nullptr);
    }
}

// The pages lead from the list of servers to the player's own server. The player is online, but makes a server in the
// local network, and has chosen maps for another game before.
TEST_F(OnlinePages, PlayersCreateServersWithPasswordsAndMaps)
{
    auto& settings = *Profile->Get<CGamePlayerProfileChunk_GameSettings>();
    ChooseMaps();
    const CGameNetServerInfo& server = *Session.ServerInfo;
    {
        // What changes while the keeper lives counts as set by a tool, so the block limits this to
        // the password and the comment. The spectator password below is set outside it. The page
        // therefore offers the first password, but not the second.
        const CServerSettingsKeeper tool(&Session);
        Session.ServerInfo->SetPlayerPassword("of a tool");
        Session.GetCtnServerInfo().Comment = u"Welcome";
    }
    Session.ServerInfo->SetSpectatorPassword("of the last server");
    // The object needs a name to live until the end of the test. Without one, it would be
    // destroyed at the end of this line.
    const CSessionMenus::CMenusLentToSession use(*Menus, Session);
    Menus->CurrentPage = EMenuPage::Servers;
    CGameNetwork::SMenuChoice choice;
    // The lambda captures nothing, because a coroutine keeps its parameters but not the lambda
    // object. The session and the choice that they refer to outlive the routine.
    const auto run = [](CGameCtnNetwork& session, CGameNetwork::SMenuChoice* choice) -> CMwRoutine {
        *choice = co_await session.MainLoop_Menus();
    };
    CMwRoutine routine = run(Session, &choice);
    // Runs one frame and then the routine up to its next wait. The result is true as long as the
    // routine has not ended.
    const auto goOn = [&] {
        Frame();
        return routine.Resume();
    };
    ASSERT_TRUE(goOn());
    // Opens the page, leaves it and opens it again. The comment typed on the first visit must not
    // reach the session when CardBack is pressed.
    for (const auto& [button, page] : { std::pair("CardCreate", "FrameNetworkCreate"),
                                        { "CardBack", "FrameNetworkLan" },
                                        { "CardCreate", "FrameNetworkCreate" } }) {
        Press(Menus->Menus, button);
        ASSERT_TRUE(goOn());
        ASSERT_EQ(GetShown(Menus->Menus), page);
        // The conversion makes this a comparison of texts. Two plain pointers would be compared by
        // address.
        if (button == CFastString("CardBack")) continue;
        EXPECT_EQ(Session.GetCtnServerInfo().Comment, u"Welcome") << "the page was left";
        WriteMember(*Menus, "MenuMultiPlayerNetworkCreate_ServerInfo.Comment", CFastStringInt(u"Small"));
    }
    WriteMember(*Menus, "MenuMultiPlayerNetworkCreate_ServerInfo.ServerName", CFastStringInt(u"A"));
    // No error follows from 0 players: the page raises the number to 1, which the settings show
    // after CardOk. The ladder limit of 2 is refused instead, with a message.
    WriteMember(*Menus, "MenuMultiPlayerNetworkCreate_ServerInfo.NextMaxPlayerCount", 0u);
    WriteMember(*Menus, "MenuMultiPlayerNetworkCreate_ServerInfo.LadderServerLimitMin", 2.f);
    EXPECT_EQ(Menus->PasswordString, u"of a tool");
    EXPECT_EQ(Menus->PasswordString2, u"");
    // Letters outside ASCII show that the password is turned into UTF-8 for the session and back
    // again for the page.
    WriteMember(*Menus, "PasswordString2", CFastStringInt(u"\u0433\u043E\u043D\u043A\u0430"));
    {
        const CServerSettingsKeeper tool(&Session); // a tool changes a password while the page is open
        // The player leaves the referee password alone, so CardOk must keep this one. An old value
        // from the page would overwrite it.
        Session.ServerInfo->SetRefereePassword("judge");
    }
    Press(Menus->Menus, "CardOk");
    EXPECT_NE(GetMessage().find("'ladder limit max'"), std::string::npos);
    Reply("ButtonOk");
    // Refused input must not reach the profile either, not even the fields that were valid.
    EXPECT_EQ(settings.ServerName, u"");
    WriteMember(*Menus, "MenuMultiPlayerNetworkCreate_ServerInfo.LadderServerLimitMin", 0.f);
    Press(Menus->Menus, "CardOk");
    ASSERT_EQ(GetShown(Menus->Menus), "FramePlayChallenge2");
    EXPECT_EQ(settings.ServerName, u"A");
    EXPECT_EQ(settings.MaxPlayerCount, 1u);
    EXPECT_FALSE(IsSetByTools(Session, "SetServerComment")) << "the player has the last word, also at the next start";
    // Unlike the comment, the password was not changed by the player, so it still belongs to the
    // tool.
    EXPECT_TRUE(IsSetByTools(Session, "SetServerPassword"));
    // The way back leads through the list of servers to the same page. What the player typed for
    // this server has to be there still.
    Menus->RunAction("MenuChooseChallenge_OnBack");
    ASSERT_TRUE(goOn());
    Press(Menus->Menus, "CardCreate");
    EXPECT_EQ(Menus->PasswordString2, u"\u0433\u043E\u043D\u043A\u0430") << "it would be open to all";
    EXPECT_EQ(Menus->PasswordString3, u"judge");
    Press(Menus->Menus, "CardOk");
    // The maps chosen at the start of the test were for another game, so they are chosen again for
    // this server.
    ChooseMaps();
    ASSERT_TRUE(goOn());
    Press(Menus->Menus, "ButtonOk");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::CreateServer);
    FramesUntil([&] { return !goOn(); }); // first, the search in the network has to end
    EXPECT_EQ(choice.Action, CGameNetwork::EMenuAction::Host);
    // Three sources come together here: a tool before the page opened, the player, and a tool
    // while the page was open.
    EXPECT_EQ(server.GetPlayerPassword(), "of a tool");
    EXPECT_EQ(FromUtf8(server.GetSpectatorPassword()), u"\u0433\u043E\u043D\u043A\u0430");
    EXPECT_EQ(server.GetRefereePassword(), "judge");
    EXPECT_EQ(Session.Maps->Get().size(), 2u);
    EXPECT_TRUE(Menus->Part<CMapBrowser>().GetSelection().empty()) << "the next server is another one";
    Menus->RunAction("MenuMultiPlayerNetworkCreate");
    // For the next server, the password of the tool is offered again, while the one that the
    // player typed for spectators is forgotten.
    EXPECT_EQ(Menus->PasswordString, u"of a tool");
    EXPECT_EQ(Menus->PasswordString2, u"");
    // Clearing the field is a choice as well: this server starts without a password, although a
    // tool has set one.
    WriteMember(*Menus, "PasswordString", CFastStringInt());
    Press(Menus->Menus, "CardOk");
    EXPECT_EQ(server.GetPlayerPassword(), "");
    Session.ResetForMenus();
    // The password of the tool returns after the reset, because the player's change was for one
    // server. The comment stays "Small", because there the player replaced the value of the tool
    // for good.
    EXPECT_EQ(server.GetPlayerPassword(), "of a tool") << "the next one may be started by it";
    EXPECT_EQ(Session.GetCtnServerInfo().Comment, u"Small");
}

// A tool has forbidden votes, for which the page shows 0. With a ratio of 0, a single player would win each vote.
TEST_F(OnlinePages, VotesStayForbiddenUntilThePlayerChangesTheirPercentage)
{
    EXPECT_EQ(SetCallVoteRatio(*Menus->Network, -1), "");
    // The order matters. The first 0 equals what the page already shows, so nothing changes and
    // votes stay forbidden at -1. After 60 has given 0.6, the same 0 is a real change and gives
    // the ratio 0.
    for (const auto& [typed, ratio] : { std::pair(0u, -1.f), { 60u, 0.6f }, { 0u, 0.f } }) {
        WriteMember(*Menus->Network, "CallVotePercent", typed);
        EXPECT_EQ(Menus->Network->VoteRules.DefaultRatio, ratio); // a little less would let exactly 60 % win
    }
}

TEST_F(OnlinePages, JoinDialogReturnsTheChosenRole)
{
    const CMwNodRef<CGameCtnNetServerInfo> server = new CGameCtnNetServerInfo;
    for (const auto& [button, role] : { std::pair("ButtonJoin", std::optional(EGameRole::Player)),
                                        std::pair("ButtonSpectator", std::optional(EGameRole::Spectator)),
                                        std::pair("ButtonCancel", std::optional<EGameRole>()) }) {
        auto question = Menus->Part<CSessionMenus>().AskHowToJoin(server.Get(), EGameRole::Player, true);
        // No button returns Referee, so an answer that was never written cannot pass for a right
        // one.
        std::optional<EGameRole> answer = EGameRole::Referee;
        // The question is moved into the parameter, and so lives in the routine for as long as it
        // waits. The answer is written through the pointer when the dialog ends.
        const auto wait = [](auto inner, auto* out) -> CMwRoutine { *out = co_await std::move(inner); };
        CMwRoutine waiting = wait(std::move(question), &answer);
        // True means that the dialog still waits. After the button, Resume returns false, as the
        // routine has run to its end.
        EXPECT_TRUE(waiting.Resume());
        EXPECT_EQ(FindNamed<CControlLabel>(Menus->FindDialog("FrameDialogJoin"), "LabelPlayersTotal")->GetText(),
                  u"/16");
        Press(Menus->Dialogs, button);
        EXPECT_FALSE(waiting.Resume());
        EXPECT_EQ(answer, role) << button;
    }
}

TEST_F(OnlinePages, RankingsStripShowsThePlayersRank)
{
    // The language is shared by the whole program. The old one is kept here and put back at the
    // end, so that other tests do not get English texts from this one.
    const CClassicI18n language = std::exchange(CClassicI18n::s_Instance, {});
    CClassicI18n::s_Instance.SetDictionary({}, "en");
    const CMwNodRef<CGameLeague> world = new CGameLeague;
    world->Name = u"World";
    Client.LeaguesManager->AddLeague(world);
    const CMwNodRef<CGamePlayerOfficialScores> record = new CGamePlayerOfficialScores;
    Profile->BindTitle("T1");
    // Both rankings share one record, so a single change of rank shows in the rows for skill and
    // in those for the ladder.
    Profile->GameScores->SoloRecord = Profile->GameScores->LadderRecord = record;
    CGameHighScore& score = record->EnsureZone(u"World");
    score.Count = 4567;
    // The ending follows the last digit, as in 21st, but 11 and 111 end in "th". A space parts the
    // thousands. kNoScore stands for a player without a rank.
    const struct {
        u32 Rank;
        const char16_t* Text;
    } cases[] = { { 1, u"1st" },   { 2, u"2nd" },     { 3, u"3rd" },        { 11, u"11th" },
                  { 21, u"21st" }, { 111, u"111th" }, { 1234, u"1 234th" }, { kNoScore, u"Not ranked" } };
    // The zone already has its number of players, but no rank was set. The number alone must not
    // make a row.
    EXPECT_TRUE(ZoneRankings_FillSkillRows().empty()) << "no ranking has come yet";
    for (const auto& [rank, text] : cases) {
        score.SetRank(rank);
        const FRankingRows rows = ZoneRankings_FillSkillRows();
        ASSERT_EQ(rows.size(), 2u);
        EXPECT_EQ(rows[0]->StrInt3, text);
        EXPECT_EQ(rows[1]->StrInt1, u"World");
        // The number of players is left out if the player has no rank among them.
        EXPECT_EQ(rows[0]->StrInt2, rank == kNoScore ? u"" : u"4 567 Players");
        EXPECT_EQ(ZoneRankings_FillLadderRows().size(), 2u);
    }

    CGameMenuFrame* const page = Menus->FindPage("FrameInternetLeague");
    CControlContainer* const strip = AddFrame(page, "SubFrameRankings");
    CGameControlGridCard& grid = AddGrid(strip, "GridRankings");
    ZoneRankings_ShowStrip(*Menus, page, ZoneRankings_FillSkillRows());
    EXPECT_TRUE(strip->GetIsVisible());
    EXPECT_EQ(grid.GetItemCount(), 2u);
    // Without rows, the strip is hidden, although it was filled and visible just before.
    ZoneRankings_ShowStrip(*Menus, page, {});
    EXPECT_FALSE(strip->GetIsVisible());
    CClassicI18n::s_Instance = language;
}

// The master server's answers may come late or never. Meanwhile, the profile or the page may be closed. A page only
// shows the answer to its latest request.
TEST_F(OnlinePages, SurviveLateMasterServerAnswers)
{
    const SLists lists = AddLists();
    Server.Answers["Search"] = "<c><n>1</n><i><i><n>Late</n></i></i></c>";
    // The rankings never get an answer, so their requests stay open while the pages are closed and
    // opened around them.
    Server.Mischief["GetRankings"] = CStandInMasterServer::Silence;
    // Rounds 0, 3, 6 and 9 ask for rankings, the others go up a zone. Each round waits 3 frames
    // longer than the last, from 0 to 33, so that the page is left at different moments of a
    // transfer. Even rounds leave by the back button, odd ones open the page again while it is
    // still shown.
    for (int i = 0; i < 12; ++i) {
        Open();
        Menus->RunAction(i % 3 == 0 ? "MenuInternetLeague_OnRankings" : "MenuInternetLeague_OnHierarchyUp");
        for (int frames = i * 3; frames > 0; --frames) PerformWebTransfers(1), Frame();
        if (i % 2 == 0) Menus->RunAction("MenuInternetLeague_OnBack");
        // The profile is missing during rounds 6 to 8 and returns at the end of round 8. Answers
        // to requests made with it may arrive in between.
        if (i == 5) Game->Game.Profile = {};
        if (i == 8) Game->Game.Profile = Profile.Get();
    }
    // The new name tells the answer to the last request from those of the rounds before. If an old
    // answer won, the list would show "Late".
    Server.Answers["Search"] = "<c><n>1</n><i><i><n>Last</n></i></i></c>";
    Client.ResetPools();
    Open();
    AwaitItems(lists.Zones, 1);
    EXPECT_EQ(static_cast<const CGameLeague*>(lists.Zones->GetNodToDisplay(0))->Name, u"Last");
    Menus->CleanAllPages();
    // Cleaning the pages empties the lists at once, without a frame in between.
    EXPECT_EQ(lists.Zones->GetItemCount(), 0u);
}
