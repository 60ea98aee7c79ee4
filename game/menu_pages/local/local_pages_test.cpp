/*
 * Tests the pages for local games, from menu actions to the game that starts: replays, hot seat,
 * split screen with its input devices, and coop campaigns. The fixtures build small frames from
 * text and register card types. The tests then press controls or run actions by name, and read
 * back the shown page, the items of a grid or MenuResult. LocalPages provides the menus and one
 * profile, ReplayPages adds files on the disk, and SplitScreen adds a preview and four grids. The
 * infos of replays and maps are reached through global functions, so they are cleared after use.
 */
#include "control/values/enum.h"
#include "game/application/flow.h"
#include "game/application/profiles/profiles.h"
#include "game/cards/kinds/profile.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/local_game.h"
#include "game/map/document/map_kinds.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menu_pages/local/hot_seat_page.h"
#include "game/menu_pages/local/replay_browser.h"
#include "game/menu_pages/local/screen_devices.h"
#include "game/menu_pages/local/split_screen_pages.h"
#include "game/menus/list_rows.h"
#include "game/profile/chunks/account_settings.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "input/device.h"
#include "tests/online_menus.h"
#include "tests/pad.h"

namespace {

// Ann is the player, and has the only profile. AddPlayers adds profiles of others.
struct LocalPages : testing::Test, SOnlineMenus {
    LocalPages()
    {
        // The frames hold just the controls that the tests press or look at. Grids are missing
        // here: a test adds the ones it needs with AddPageGrid before it opens the page.
        Menus->Menus = NewMenu(R"(FrameMain:
            FrameEditors: Button CardBack
            FrameConfigureInputs: Button CardBack
            FramePlayChallenge2: Button CardBack, Button ButtonOk
            FrameMultiLocal: Button ButtonCancel, Button ButtonOk, Button ButtonPlayersCount2, Button ButtonPlayersCount3
            FrameHotSeatCreate: Button CardBack, Button CardOk, Frame FrameTimeLimit, Frame FrameRounds
            FrameCoopCampaign: Button CardBack
            FrameSolo: Button CardBack
            FrameSplitScreen: Button CardBack, Button ButtonContinue, Frame FrameGridProfiles, Frame FrameScreens, Label LabelKeyboardWarning
            FrameViewReplay2: Button CardBack, Button CardOk, Button ButtonSelectAll, Button ButtonRefresh)");
        Profile->ProfileName = "ann";
        Game->PlayerProfiles = { Profile };
        // Free seats use the same card class as taken ones, so a page that looks for
        // CGameControlCardProfile finds both.
        for (const char* card :
             { "Profile", "ProfileAsk", "ProfileVerySmall", "ProfileVerySmallAsk", "MultiLocalPlayer" })
            AddCardType(card, ClassIdOf<CGameControlCardProfile>, { "ButtonSelection", "ButtonRemove" });
        for (const char* card : { "Replay", "ReplayDir" })
            AddCardType(card, ClassIdOf<CGameControlCardCtnReplayRecordInfo>, { "ButtonSelection" });
        AddCardType("ClassicChallengeInfo", ClassIdOf<CGameControlCardCtnChallengeInfo>, { "ButtonSelection" });
        AddCardType("InputDevice", ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
    }
    // The infos do not belong to the fixture. If they stayed, the replays of one test could turn
    // up in the next.
    ~LocalPages() override { ReplayRecordInfos().DeleteAll(); }

    CGameControlGridCard& AddPageGrid(const char* frame, const char* name)
    {
        return AddGrid(Menus->FindPage(frame), name);
    }
    // Adds the profiles behind those already there, so a test can reach them by index: after Ann,
    // "bob" is 1 and "eve" is 2.
    void AddPlayers(std::initializer_list<const char*> names)
    {
        for (const char* name : names) {
            const CMwNodRef<CGamePlayerProfile> player = new CGamePlayerProfile;
            player->Init();
            player->ProfileName = name;
            Game->PlayerProfiles.push_back(player);
        }
    }
    // Writes the players in order, with "- " for a free seat: Ann, nobody and Bob give "ann - bob
    // ". The list must hold profiles, because the cast is not checked.
    template <class List> static std::string Names(const List& players)
    {
        std::string names;
        for (const auto& player : players)
            names += player ? static_cast<const CGamePlayerProfile&>(*player.Get()).ProfileName + ' ' : "- ";
        return names;
    }
    CFastString GetPage() const { return GetShown(Menus->Menus); }
    void PressPage(const char* control) { Press(Menus->Menus, control); }
};

// The replays a and b, and c in a folder of its own.
struct ReplayPages : LocalPages {
    // The base has built the frames by now, and the grid is added in the initialiser list, so it
    // exists when the body shows the page.
    ReplayPages() : Grid(AddPageGrid("FrameViewReplay2", "GridReplays"))
    {
        // One saved empty record serves as the content of the three files, which differ in their
        // path alone.
        const std::vector<u8> file = SaveFile(*CMwNodRef(new CGameCtnReplayRecord));
        for (const char* name : { "a", "b", "Cup/c" })
            Disk.Write("user/Replays/" + std::string(name) + ".Replay.Kvz",
                       { reinterpret_cast<const char*>(file.data()), file.size() });
        // Must come after the files are written, since it is what turns them into infos.
        ReplayRecordInfos().RefreshReplayInfos();
        Menus->ShowPage(EMenuPage::Replays);
    }
    // Folders and replays are both listed as CGameFid. The name of a folder ends in a backslash,
    // which tells "Cup\" from a replay.
    std::string GetListed() const
    {
        std::string names;
        for (const auto& replay : Grid.GetNodsToDisplay()) names += ToUtf8(static_cast<CGameFid&>(*replay).Name) + ' ';
        return names;
    }
    std::string GetChosen() const
    {
        std::string names;
        for (const auto& replay : Menus->ChosenReplays) names += ToUtf8(replay->Name) + ' ';
        return names;
    }
    // Looks at the infos and not at the grid, so a mark on a replay that is not listed at the
    // moment would show up too.
    std::string GetMarked() const
    {
        std::string names;
        for (const auto& info : ReplayRecordInfos().GetInfos())
            if (info->Selected) names += ToUtf8(info->Name) + ' ';
        return names;
    }

    CGameControlGridCard& Grid;
};

} // namespace

TEST_F(ReplayPages, ChosenReplaysKeepTheOrderOfTheList)
{
    ASSERT_EQ(GetListed(), "Cup\\ a b ");
    PressPage("CardOk");
    EXPECT_EQ(GetMessage(), "You must select at least one replay!");
    // The message has to be answered before the page is used again.
    Reply("ButtonOk");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::None);
    // Card 0 is the folder, 1 is a and 2 is b. They are clicked in the order b, a, yet the choice
    // must come out as "a b ".
    PressOnCard(Grid, 2);
    PressOnCard(Grid, 1);
    PressPage("CardOk");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::WatchReplays);
    EXPECT_EQ(GetChosen(), "a b ");
    // The marks are gone once the choice is made, so the page opens without them the next time.
    EXPECT_EQ(GetMarked(), "");

    Menus->ShowPage(EMenuPage::Replays);
    // Marks the replays of the folder that is shown: c lies in Cup and stays unmarked. With
    // everything marked, the same button takes the marks back.
    PressPage("ButtonSelectAll");
    EXPECT_EQ(GetMarked(), "a b ");
    PressPage("ButtonSelectAll");
    EXPECT_EQ(GetMarked(), "");
    PressPage("CardBack");
    EXPECT_EQ(GetPage(), "FrameEditors");
}

// The player chooses a replay to race against. A second click takes the choice back, and a third one chooses it again.
TEST_F(ReplayPages, OnlyOneReplayCanBeChosenToRaceAgainst)
{
    Menus->CurrentPage = EMenuPage::LocalGames;
    // Opened like this, the browser keeps one mark at a time, and CardOk gives RaceReplay instead
    // of WatchReplays.
    Menus->Part<CReplayBrowser>().MenuReplay_Open(false, false);
    for (const char* marked : { "b ", "", "b " }) {
        PressOnCard(Grid, 2);
        EXPECT_EQ(GetMarked(), marked);
    }
    // The mark moves from b to a without a click that takes it off b first.
    PressOnCard(Grid, 1);
    EXPECT_EQ(GetMarked(), "a ");
    PressPage("CardOk");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::RaceReplay);
    // The race is prepared through PendingReplayInfo, not through the list of chosen replays.
    EXPECT_EQ(Game->PendingReplayInfo->Name, u"a");
}

TEST_F(ReplayPages, FoldersAreWalkedThroughOrListedAsOne)
{
    // The folder is the first card, and a click on it opens it instead of marking it.
    PressOnCard(Grid, 0);
    EXPECT_EQ(GetListed(), "c ");
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "MenuReplay_CurPath"), u"Cup\\");
    // The first call leaves Cup. The second one is made at the top, where there is nothing above,
    // and must change nothing.
    Menus->RunAction("MenuReplay_OnPathUp");
    Menus->RunAction("MenuReplay_OnPathUp");
    EXPECT_EQ(GetListed(), "Cup\\ a b ");

    // In the flat list the folder has no card of its own, and c stands after the replays of the
    // top folder.
    EXPECT_EQ(Menus->SetMemberText("MenuReplay_Flatten", u"1"), kParamDone);
    EXPECT_EQ(GetListed(), "a b c ");
    PressOnCard(Grid, 2); // moves the focus to c
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "MenuReplay_CurPath"), u"Cup\\");
    // The current path is now Cup. A refresh that listed that folder alone would give "c ", so
    // this checks that the list stays flat.
    PressPage("ButtonRefresh");
    EXPECT_EQ(GetListed(), "a b c ");
    EXPECT_EQ(Member<u32>(*Menus, "MenuReplay_ReplaysCount"), 3u);
}

// What can be done with a replay.

TEST_F(LocalPages, EachReplayActionGivesItsAnswerCode)
{
    // The same answer has the same code in both dialogs: 57 to play against the replay, 58 to
    // watch it, 30 to go back.
    const std::pair<const char*, u32> cases[] = { { "DialogReplayLoaded_OnPlayAgainst", 57 },
                                                  { "DialogReplayLoaded_OnWatch", 58 },
                                                  { "DialogReplayLoaded_OnCancel", 30 },
                                                  { "DialogViewReplay_OnView", 58 },
                                                  { "DialogViewReplay_OnEdit", 64 },
                                                  { "DialogViewReplay_OnSimpleEdit", 65 },
                                                  { "DialogViewReplay_OnValidate", 60 },
                                                  { "DialogViewReplay_OnPlay", 57 },
                                                  { "DialogViewReplay_OnBench", 61 },
                                                  { "DialogViewReplay_OnShootVideo", 63 },
                                                  { "DialogViewReplay_OnBack", 30 },
                                                  { "DialogViewReplay_OnExportToValidate", 59 },
                                                  { "DialogViewReplay_OnExportChallengeAndReplay", 62 } };
    // One frame is enough, because the actions are run by name and not through buttons. The
    // waiting dialog ends with the code of either group of actions.
    Menus->Dialogs = NewMenu("FrameDialogReplayLoaded:");
    for (const auto& [action, answer] : cases) {
        // A routine is finished once it has its answer, so each case starts a new one.
        CMwRoutineOf<u32> dialog = Game->Flow->DialogReplayLoaded();
        EXPECT_EQ(RunUntilDialog(dialog), "FrameDialogReplayLoaded");
        Menus->RunAction(action);
        EXPECT_EQ(ResultOf(std::move(dialog)), answer) << action;
    }
}

// A replay may hold the inputs of a single race, but not the positions of the car. It can then only be validated, and
// not watched.
TEST_F(LocalPages, NotEveryReplayCanBeWatched)
{
    // The order matters: each digit in Usable stands for the control at the same position, 1 if it
    // can be used. In "000000101" these are the seventh and the ninth, ButtonValidate and
    // ButtonBack.
    const char* const controls[] = { "ButtonView",  "ButtonEdit",       "ButtonSimpleEdit", "ButtonPlay",
                                     "ButtonBench", "ButtonShootVideo", "ButtonValidate",   "ButtonExportToValidate",
                                     "ButtonBack" };
    std::string frame = "FrameDialogViewReplay2: Button ButtonExportChallengeAndReplay, Label LabelTitle";
    for (const char* control : controls) frame += std::string(", Button ") + control;
    Menus->Dialogs = NewMenu(frame);
    // Validation needs exactly one ghost, so the two buttons for it are off for none and for two.
    // A single ghost without samples leaves just ButtonValidate and the way back.
    const struct {
        int GhostCount;
        bool HasSamples;
        const char* Usable;
    } cases[] = {
        { 0, false, "111111001" }, { 1, false, "000000101" }, { 1, true, "111111111" }, { 2, true, "111111001" }
    };
    for (const auto& [ghostCount, hasSamples, usable] : cases) {
        Game->CurrentReplay = new CGameCtnReplayRecord;
        for (int i = 0; i < ghostCount; ++i) {
            CGameCtnGhost& ghost = *Game->CurrentReplay->Ghosts.emplace_back(new CGameCtnGhost);
            ghost.Events.Duration = 1000;
            // A single sample is enough for the ghost to count as one with positions.
            if (hasSamples) ghost.EditSamples().Add(std::array<u8, 4>());
        }
        CMwRoutineOf<u32> dialog = Game->Flow->DialogViewReplay();
        ASSERT_EQ(RunUntilDialog(dialog), "FrameDialogViewReplay2");
        std::string seen;
        for (const char* control : controls) seen += Find(Menus->Dialogs, control)->IsReadOnly ? '0' : '1';
        EXPECT_EQ(seen, usable) << ghostCount;
        EXPECT_EQ(Find(Menus->Dialogs, "LabelTitle")->GetIsVisible(), ghostCount == 1);
        EXPECT_FALSE(Find(Menus->Dialogs, "ButtonExportChallengeAndReplay")->GetIsVisible());
        // Ends the routine, so that the next case does not meet a dialog that is still open.
        Press(Menus->Dialogs, "ButtonBack");
        EXPECT_EQ(ResultOf(std::move(dialog)), CGameFlow::kBack);
    }
}

// Taking turns.

TEST_F(LocalPages, HotSeatIsStoredWithoutEmptySeats)
{
    AddPlayers({ "bob", "eve" });
    CGameControlGridCard& grid = AddPageGrid("FrameHotSeatCreate", "GridPlayerProfiles");
    AddPageGrid("FramePlayChallenge2", "GridChallenges");
    // No mode has this number. It must be read as rounds, which is 1.
    Profile->HotSeat.Mode = 7;
    Menus->RunAction("MenuHotSeatCreate_Start");
    // Nobody is stored yet, so Ann, whose profile is the current one, gets the first of the eight
    // seats.
    EXPECT_EQ(Names(grid.GetNodsToDisplay()), "ann - - - - - - - ");
    EXPECT_EQ(Member<u32>(*Menus, "HotSeatGameMode"), 1u);
    EXPECT_TRUE(Find(Menus->Menus, "FrameRounds")->GetIsVisible());
    PressPage("CardOk");
    EXPECT_EQ(GetMessage(), "You need to select at least two players!");
    Reply("ButtonOk");
    PressPage("CardBack");
    EXPECT_EQ(GetPage(), "FrameMultiLocal");

    auto& stored = Profile->HotSeat.Players;
    // Seat 0 is taken, so Ann stays at 3. Seat 6 names a player without a profile and seat 7 names
    // Bob again, so both must come out free.
    stored[0] = "eve", stored[3] = "ann", stored[5] = "bob", stored[6] = "gone", stored[7] = "bob";
    Menus->RunAction("MenuHotSeatCreate_Start");
    EXPECT_EQ(Names(grid.GetNodsToDisplay()), "eve - - ann - bob - - ");
    // Removing a player frees the seat and does not move Bob, who stays at 5.
    PressOnCard(grid, 3, "ButtonRemove");
    EXPECT_EQ(Names(grid.GetNodsToDisplay()), "eve - - - - bob - - ");
    PressOnCard(grid, 3);
    // Reads the result and clears it at once, so that it does not stay pending for the steps that
    // follow.
    EXPECT_EQ(std::exchange(Menus->MenuResult, EMenuResult::None), EMenuResult::SeatInHotSeat);
    // Ann may sit down again because her seat was removed just before. With a seat of her own she
    // would be refused.
    EXPECT_TRUE(Menus->Part<CHotSeatPage>().GivePickedSeat(*Profile));
    Menus->ShowPage(Menus->CurrentPage);
    EXPECT_EQ(Names(grid.GetNodsToDisplay()), "eve - - ann - bob - - ");
    PressPage("CardOk");
    // The gaps are closed when the game is confirmed: eve, ann and bob move to 0, 1 and 2, and the
    // other five names are empty.
    EXPECT_EQ(stored, (std::array<CFastString, 8>{ "eve", "ann", "bob" }));
    EXPECT_EQ(Profile->HotSeat.Mode, 1u);
    EXPECT_EQ(GetPage(), "FramePlayChallenge2");
    EXPECT_TRUE(Menus->MapBrowserParams.MultiSelect);
    // The browser shows its own frame but leaves the current page alone, so the menus still know
    // which page it was opened from.
    EXPECT_EQ(Menus->CurrentPage, EMenuPage::HotSeat);
}

// Goes from the page through the map browser to the flow, to check that maps are played in the
// order of the clicks and not in that of the list.
TEST_F(LocalPages, HotSeatPlaylistFollowsTheOrderOfChoice)
{
    AddPlayers({ "bob" });
    // Seat 0 is left empty for Ann, who gets it when the page starts. Together with Bob that makes
    // the two players CardOk asks for.
    Profile->HotSeat.Players[1] = "bob";
    CGameControlGridCard& grid = AddPageGrid("FramePlayChallenge2", "GridChallenges");
    for (const char16_t* name : { u"Bay", u"Oasis", u"Reef" }) {
        const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
        // Gives the map a place in the folder of the user's maps, so that it has a file entry like
        // a map found on the disk.
        map->SetFid(&UserFolders().GetFolder(SSystemStdFolders::kOfUser, kMapsFolder)->AddFid(name));
        map->Name = name;
        map->Kind = EMapKind::Custom;
        MapInfoCache().AddToCache(*map);
    }
    Menus->Part<CMapBrowser>().SetSource(CMapBrowser::kDefaultMaps);
    Menus->RunAction("MenuHotSeatCreate_Start");
    PressPage("CardOk");
    ASSERT_EQ(grid.GetItemCount(), 3u);
    // The cards are Bay, Oasis and Reef. Reef is clicked before Bay, so it must be the first in
    // the playlist.
    PressOnCard(grid, 2);
    PressOnCard(grid, 0);
    PressPage("ButtonOk");
    ASSERT_EQ(Menus->MenuResult, EMenuResult::PlayMap);
    // MenuResult alone starts nothing: the flow turns it into a local game and a playlist.
    EXPECT_EQ(ResultOf(Game->Flow->UpdateGame_ExecMenuResult(EMenuResult::PlayMap)), CGameFlow::EMenuNext::LocalPlay);
    EXPECT_EQ(Game->LocalGame.Kind, kLocalHotSeat);
    ASSERT_EQ(Game->Flow->Playlist.size(), 2u);
    EXPECT_EQ(Game->Flow->Playlist[0]->Name, u"Reef");
    // The cache outlives the fixture, and these maps would otherwise be listed in later tests.
    MapInfoCache().ClearCache();
}

// Sharing the screen.

TEST(ScreenPlaces, FollowTheWayTheScreenIsDivided)
{
    using enum EScorePosition;
    // The preview is 2 wide and 1 high around its centre, and x grows to the left: the score is at
    // 1 on the left and at -1 on the right. A place is the corner with the largest x and y. Two
    // screens side by side are 1 by 1, so the first reaches from x 1 to 0 and the second from 0 to
    // -1. Stacked ones are 2 by 0.5 and start at y 0.5 and 0. Three players get the quarters of
    // four, one of which stays free.
    const struct {
        SPlayScreens Screens;
        std::vector<GmVec2> Places;
        GmVec2 Size, ScorePlace;
    } cases[] = {
        { { 2, false, Left }, { { 1, 0.5f }, { 0, 0.5f } }, { 1, 1 }, { 1, 0.5f } },
        { { 2, true, Right }, { { 1, 0.5f }, { 1, 0 } }, { 2, 0.5f }, { -1, 0.5f } },
        { { 3, false, Middle }, { { 1, 0.5f }, { 1, 0 }, { 0, 0.5f }, { 0, 0 } }, { 1, 0.5f }, { 0, 0.5f } },
    };
    for (const auto& [screens, expected, size, scorePlace] : cases) {
        const SPreviewPlaces places = PlaceScreensInPreview({ 2, 1 }, screens);
        EXPECT_EQ(places.Screens, expected);
        EXPECT_EQ(places.ScreenSize, size);
        EXPECT_EQ(places.Score, scorePlace);
    }
}

namespace {

struct SplitScreen : LocalPages {
    // Adds what the short frame text does not describe: two quads in the preview, which the page
    // must leave in place, and one grid of profiles for each of the four screens.
    SplitScreen()
    {
        auto& screens = *FindNamed<CControlContainer>(Menus->FindPage("FrameSplitScreen"), "FrameScreens");
        for (const auto& [type, id] : { std::pair("Quad", "QuadBgScreens"), { "Quad", "QuadInactiveStyle" } }) {
            const CMwNodRef<CControlBase> control = screens.CreateControlByTypeName(type);
            control->Id = CMwId(id);
            control->SetSize({ 2, 1 });
            screens.AddControl(*control);
        }
        Screens = &screens;
        auto* const grids = FindNamed<CControlContainer>(Menus->FindPage("FrameSplitScreen"), "FrameGridProfiles");
        for (const char* name : { "Grid1", "Grid2", "Grid3", "Grid4" }) Grids.push_back(&AddGrid(grids, name));
    }
    // Hidden grids add nothing. On the page with the controls this gives "", while a visible grid
    // with a free seat gives "- ".
    std::string GetSeats() const
    {
        std::string names;
        for (const CGameControlGridCard* grid : Grids)
            names += grid->GetIsVisible() ? Names(grid->GetNodsToDisplay()) : "";
        return names;
    }
    // Writes the member as text, as a control bound to it would, so that the page reacts to the
    // choice.
    void Choose(const char* member) { EXPECT_EQ(Menus->SetMemberText(member, u"1"), kParamDone); }

    // Points into the frames of Menus->Menus, like Grids below. A test may replace Menus->Dialogs,
    // but replacing the pages would leave these pointers dangling.
    CControlContainer* Screens = nullptr;
    std::vector<CGameControlGridCard*> Grids;
};

} // namespace

TEST_F(SplitScreen, APlayerSitsAtOneScreenOnly)
{
    AddPlayers({ "bob" });
    Menus->ShowPage(EMenuPage::LocalGames);
    PressPage("ButtonOk");
    EXPECT_EQ(GetPage(), "FrameSplitScreen");
    // The frame is shared by the pages for the controls and for the players. The first of them is
    // open here, with the grids hidden.
    EXPECT_EQ(GetSeats(), "");
    PressPage("ButtonContinue");
    // Opening the page with the players seats the known profiles in order, without a click.
    EXPECT_EQ(GetSeats(), "ann bob ");

    AddPlayers({ "eve", "joe" });
    Choose("SplitScreen_4Players");
    // More screens alone bring free seats. They are not filled until the page is shown again, so
    // the two new players are still missing.
    EXPECT_EQ(GetSeats(), "ann bob - - ");
    PressPage("ButtonContinue");
    EXPECT_EQ(GetMessage(), "Every Player must select a Profile before continuing!");
    Reply("ButtonOk");
    PressOnCard(*Grids[3], 0);
    EXPECT_EQ(std::exchange(Menus->MenuResult, EMenuResult::None), EMenuResult::SeatAtScreen);
    auto& pages = Menus->Part<CSplitScreenPages>();
    // Ann already sits at the first screen.
    EXPECT_FALSE(pages.GivePickedSeat(*Profile));
    // Profile 2 is Eve, who gets the picked fourth screen. When the page is shown again, the third
    // goes to Joe, the one player left without a screen.
    EXPECT_TRUE(pages.GivePickedSeat(*Game->PlayerProfiles[2]));
    Menus->ShowPage(EMenuPage::SplitScreenPlayers); // the menus show the page again when they come back
    EXPECT_EQ(GetSeats(), "ann bob joe eve ");

    // Eve's fourth screen is hidden from here on. Her seat there must not keep her from taking the
    // second one, where she replaces Bob.
    Choose("SplitScreen_2Players");
    PressOnCard(*Grids[1], 0);
    EXPECT_TRUE(pages.GivePickedSeat(*Game->PlayerProfiles[2])) << "nobody sees the player's former screen";
    Game->PlayerProfiles.erase(Game->PlayerProfiles.begin()); // Ann's profile is removed
    Menus->ShowPage(EMenuPage::SplitScreenPlayers);
    // Ann's screen became free with her profile, and Bob, who had lost his to Eve, takes it.
    EXPECT_EQ(GetSeats(), "bob eve ");

    // Clears the result of the click on the grid above.
    Menus->MenuResult = EMenuResult::None;
    PressPage("ButtonContinue");
    EXPECT_EQ(GetPage(), "FramePlayChallenge2");
    const CGameFlow::SSplitScreen& game = Game->Flow->SplitScreen;
    ASSERT_EQ(game.ProfilesBySeat.size(), 2u);
    // The first index is the screen. Each screen holds a list of profiles, whose first entry is
    // checked here.
    EXPECT_EQ(game.ProfilesBySeat[1][0]->ProfileName, "eve");
    // No division was chosen in this test, so stacked screens are what the page starts with.
    EXPECT_TRUE(game.ScreenLayout.Count == 2 && game.ScreenLayout.AreStacked);
}

TEST_F(SplitScreen, PreviewHasAUsableButtonForEachPlayer)
{
    Menus->ShowPage(EMenuPage::SplitScreenControls);
    // Counts the direct children of the preview that have the given class. A read-only control
    // counts as not usable.
    const auto count = [&](u32 classId, bool isUsable) {
        return std::ranges::count_if(Screens->GetChilds(), [&](const auto& control) {
            return control->IsKindOf(classId) && !control->IsReadOnly == isUsable;
        });
    };
    // Three players use the layout of four screens, so one button is left over and must be
    // read-only. With two or four players no button is left over.
    const struct {
        const char* Members[2];
        int Usable, Free;
    } cases[] = { { { "SplitScreen_3Players", "SplitScreen_ScoreMiddle" }, 3, 1 },
                  { { "SplitScreen_4Players", "SplitScreen_SplitVertical" }, 4, 0 },
                  { { "SplitScreen_2Players", "SplitScreen_SplitHorizontal" }, 2, 0 } };
    for (const auto& [members, usable, free] : cases) {
        for (const char* const member : members) Choose(member);
        EXPECT_EQ(count(ClassIdOf<CControlButton>, true), usable);
        EXPECT_EQ(count(ClassIdOf<CControlButton>, false), free);
        EXPECT_TRUE(FindControlByName(Screens, "QuadInactiveStyle")) << "the looks stay";
    }
    // The score was put in the middle for three players, and now there are two with a horizontal
    // split. The choice falls back to the left.
    EXPECT_TRUE(Member<bool>(*Menus, "SplitScreen_ScoreLeft")) << "in the middle both screens meet";
    // The buttons belong to the page with the controls and must be gone when the players are shown
    // in the same frame.
    Menus->ShowPage(EMenuPage::SplitScreenPlayers);
    EXPECT_EQ(count(ClassIdOf<CControlButton>, true), 0);
}

// If another screen has the chosen device, the two screens swap their devices.
TEST_F(SplitScreen, ChoosingAUsedDeviceSwapsTheDevices)
{
    Menus->Dialogs = NewMenu("FrameDialogChooseInputDevice: Button ButtonCancel");
    CGameControlGridCard& grid = AddGrid(Menus->FindDialog("FrameDialogChooseInputDevice"), "GridCollection");
    Menus->ShowPage(EMenuPage::SplitScreenControls);
    // No pad is connected yet, so both screens are on the keyboard and the page warns about it.
    EXPECT_TRUE(Find(Menus->Menus, "LabelKeyboardWarning")->GetIsVisible()) << "there is but one, which two share";
    const auto& devices = Menus->Part<CSplitScreenInputDevices>();
    // Opens the dialog for the second screen, which has part 1 of the keyboard. Card 0 is part 0,
    // held by the first screen, so after the click the first has part 1 and the second part 0.
    Menus->RunAction("MenuSplitScreenControls_OnScreen2");
    EXPECT_EQ(GetShown(Menus->Dialogs), "FrameDialogChooseInputDevice");
    PressOnCard(grid, 0);
    EXPECT_EQ(devices.GetDevice(0).Part, 1u);
    EXPECT_EQ(devices.GetDevice(1).Part, 0u);
    EXPECT_EQ(GetShown(Menus->Dialogs), "");
    // Stays connected until the end of the test. The frames that follow let the input notice it.
    const SPad pad;
    Frames(4);
    Menus->ShowPage(EMenuPage::SplitScreenPlayers);
    EXPECT_TRUE(devices.GetDevice(0).Part == 1 && devices.CountKeyboards(2) == 2) << "the players keep their choice";

    // The device of a player who leaves is free for another one.
    Choose("SplitScreen_3Players");
    // The third screen takes part 0 and then leaves. The second screen can take that part, since
    // nobody at a visible screen has it.
    Menus->RunAction("MenuSplitScreenControls_OnScreen3");
    PressOnCard(grid, 0);
    Choose("SplitScreen_2Players");
    Menus->RunAction("MenuSplitScreenControls_OnScreen2");
    PressOnCard(grid, 0);
    Choose("SplitScreen_3Players");
    Menus->ShowPage(EMenuPage::SplitScreenPlayers);
    // With three screens again there are two keyboard parts and a pad to share. A count of 3 would
    // mean that two screens hold the same part.
    EXPECT_EQ(devices.CountKeyboards(3), 2u);
}

// A pad is connected as long as its SPad lives, so the inner block ends with the pad being
// unplugged.
TEST_F(SplitScreen, DisconnectedPadIsReplacedByTheKeyboard)
{
    // Lets the input notice a change, opens the page anew and tells whether both screens are on
    // the keyboard. Each call also checks that the warning is visible exactly then.
    const auto shareKeyboard = [&] {
        Frames(4);
        Menus->ShowPage(EMenuPage::SplitScreenControls);
        EXPECT_EQ(Menus->Part<CSplitScreenInputDevices>().CountKeyboards(2) == 2,
                  Find(Menus->Menus, "LabelKeyboardWarning")->GetIsVisible());
        return Menus->Part<CSplitScreenInputDevices>().CountKeyboards(2) == 2;
    };
    {
        const SPad pad;
        EXPECT_FALSE(shareKeyboard());
    }
    EXPECT_TRUE(shareKeyboard());
}

TEST_F(SplitScreen, EachPlayerNeedsADevice)
{
    AddPlayers({ "bob", "eve" });
    Menus->ShowPage(EMenuPage::SplitScreenPlayers);
    Choose("SplitScreen_3Players");
    // Fills the third seat, which the choice of three players left free. Otherwise the message
    // would be about the missing profile and not about the device.
    Menus->ShowPage(EMenuPage::SplitScreenPlayers);
    PressPage("ButtonContinue");
    EXPECT_EQ(GetMessage(), "Every player needs a keyboard or a pad!") << "only two can share the keyboard";
    Reply("ButtonOk");
    EXPECT_EQ(GetPage(), "FrameSplitScreen");
    const SPad pad;
    Frames(4);
    // The page is not shown again after the pad is connected. Pressing the button has to look at
    // the devices anew and find one for each of the three players.
    PressPage("ButtonContinue");
    EXPECT_EQ(GetPage(), "FramePlayChallenge2");
}

// Two players can share a keyboard, which the dialog lists as two devices. The second device has no key for "Camera 1"
// until the player chooses one.
TEST_F(SplitScreen, TheKeysOfEachDeviceAreListed)
{
    Menus->Dialogs = NewMenu("FrameDialogChooseInputDevice: Button ButtonCancel\n"
                             "FrameDialogSetInputDevice: Button ButtonOk");
    CGameControlGridCard& grid = AddGrid(Menus->FindDialog("FrameDialogChooseInputDevice"), "GridCollection");
    SetAndRememberProfile(*Game, *Profile);
    Menus->ShowPage(EMenuPage::SplitScreenControls);
    Menus->RunAction("MenuSplitScreenControls_OnScreen1");
    // The text chooses the card as well: the comparison gives 0 for "1, Keypad 1" and 1 for
    // "<None>", so the second pass looks at the second keyboard device.
    for (const char16_t* const keys : { u"1, Keypad 1", u"<None>" }) {
        // The card is focused and not clicked, because a click would choose the device and close
        // the dialog. The action below works on the focused card.
        ASSERT_TRUE(FocusControl(*FindControlByName(grid.GetCard(*keys == u'<'), "ButtonSelection")));
        Menus->RunAction("DialogChooseInputDevice_OnSet");
        ASSERT_EQ(GetShown(Menus->Dialogs), "FrameDialogSetInputDevice");
        const auto rows = Member<CControlListItems>(*Menus, "InputsList_Actions");
        // StrInt1 holds the name of the action and StrInt2 its keys. The row is searched by name,
        // so its position in the list does not matter.
        const auto camera = std::ranges::find(rows, u"Camera 1", [](const auto& row) { return row->StrInt1; });
        ASSERT_NE(camera, rows.end());
        EXPECT_EQ((*camera)->StrInt2, keys);
        // Closes the list of keys, so that the next pass can open it for the other device.
        Press(Menus->Dialogs, "ButtonOk");
    }
}

// A pad is unplugged while its player is asked for a new key.
TEST_F(SplitScreen, NoKeysAreListedForADisconnectedPad)
{
    Menus->Dialogs = NewMenu("FrameDialogChooseInputDevice: Button ButtonCancel\n"
                             "FrameDialogSetInputDevice: Button ButtonOk");
    CGameControlGridCard& grid = AddGrid(Menus->FindDialog("FrameDialogChooseInputDevice"), "GridCollection");
    SetAndRememberProfile(*Game, *Profile);
    // Held by a pointer, so that the pad can be unplugged in the middle of the test.
    auto pad = std::make_unique<SPad>();
    Frames(4);
    Menus->ShowPage(EMenuPage::SplitScreenControls);
    Menus->RunAction("MenuSplitScreenControls_OnScreen2");
    ASSERT_TRUE(FocusControl(*FindControlByName(grid.GetCard(1), "ButtonSelection")));
    Menus->RunAction("DialogChooseInputDevice_OnSet");
    // The expected dialog also tells the pass what to do. In the first one the pad is there and
    // the dialog comes back. The empty name unplugs the pad, after which no dialog may open.
    for (const char* const shown : { "FrameDialogSetInputDevice", "" }) {
        if (!*shown) pad = nullptr;
        Frames(4);
        Menus->ShowPage(EMenuPage::DeviceKeys); // the menus come back with this page
        EXPECT_EQ(GetShown(Menus->Dialogs), shown);
        // In both passes the page behind the dialog is the one for the split screen, so the player
        // is not left without a page.
        EXPECT_EQ(GetPage(), "FrameSplitScreen");
    }
}

TEST_F(SplitScreen, CoopCampaignMapStartsASplitScreenGame)
{
    AddPlayers({ "bob" });
    AddCardType("Campaign", ClassIdOf<CGameControlCardGeneric>, { "ButtonSelection" });
    AddCardType("ChallengeInfoPicture", ClassIdOf<CGameControlCardCtnChallengeInfo>, { "ButtonSelection" });
    CGameControlGridCard& campaigns = AddPageGrid("FrameCoopCampaign", "GridCampaigns");
    CGameControlGridCard& maps = AddPageGrid("FrameSolo", "GridChallenges");
    maps.TryToSetPageSize(3, 1);
    const CMwNodRef<CGameCtnCampaign> campaign = new CGameCtnCampaign;
    // Makes the campaign one for several players, which the coop page lists.
    campaign->RequiredPlayersCount = CGameCtnCampaign::EPlayers::MultiOnly;
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
    campaign->AddChallengeGroup();
    // The campaign needs a group first, because maps are added to a group and not to the campaign
    // itself.
    campaign->GetGroup(0)->AddChallenge(*map, false);
    Game->OfficialCampaigns = { campaign };

    Menus->ShowPage(EMenuPage::CoopCampaigns);
    PressOnCard(campaigns, 0);
    Menus->RunAction("MenuSolo_SetModeStart");
    for (int click = 0; click < 2; ++click) PressOnCard(maps, 0);
    ASSERT_EQ(Menus->MenuResult, EMenuResult::PlayMap);
    EXPECT_EQ(ResultOf(Game->Flow->UpdateGame_ExecMenuResult(EMenuResult::PlayMap)), CGameFlow::EMenuNext::LocalPlay);
    EXPECT_EQ(Game->LocalGame.Kind, kLocalSplitScreen);
    ASSERT_EQ(Game->Flow->Playlist.size(), 1u);
    ASSERT_EQ(Game->Flow->SplitScreen.ProfilesBySeat.size(), 2u);
    // The page with the players was never opened. Picking the campaign calls SetUpGame, which has
    // to seat Bob and hand out the devices by itself.
    EXPECT_EQ(Game->Flow->SplitScreen.ProfilesBySeat[1][0]->ProfileName, "bob");
    ASSERT_EQ(Game->Flow->SplitScreen.Devices.size(), 2u);
    EXPECT_EQ(Game->Flow->SplitScreen.Devices[1].Part, 1u) << "they share the keyboard";
}

TEST_F(LocalPages, TheWayBackLeadsToTheMainPage)
{
    AddPlayers({ "bob", "eve" });
    CGameControlGridCard& grid = AddPageGrid("FrameMultiLocal", "GridPlayers");
    // Starts at the far end, without the pages before it. The way back must therefore be known to
    // the pages and not depend on where the player came from.
    Menus->ShowPage(EMenuPage::SplitScreenControls);
    PressPage("CardBack");
    EXPECT_EQ(Menus->CurrentPage, EMenuPage::SplitScreenCompetition);
    PressPage("CardBack");
    EXPECT_EQ(Menus->CurrentPage, EMenuPage::LocalGames);
    // There are three profiles, but the grid shows as many as there are players, two at first. The
    // buttons change that number, and Eve appears and disappears with it.
    EXPECT_EQ(Names(grid.GetNodsToDisplay()), "ann bob ");
    PressPage("ButtonPlayersCount3");
    EXPECT_EQ(Names(grid.GetNodsToDisplay()), "ann bob eve ");
    PressPage("ButtonPlayersCount2");
    EXPECT_EQ(Names(grid.GetNodsToDisplay()), "ann bob ");
    // The page for the inputs is opened from the local games, and its back button must return
    // there and not to the main page.
    Menus->RunAction("MenuMultiLocal_OnConfigureInputs");
    PressPage("CardBack");
    EXPECT_EQ(GetPage(), "FrameMultiLocal");
    PressPage("ButtonCancel");
    EXPECT_EQ(GetPage(), "FrameMain");
}

// The page of the profile was never open, so its empty fields must not be stored.
TEST_F(LocalPages, ResumeMenusDoesNotStoreAnUnopenedProfilePage)
{
    // Gives the empty field of the page something to differ from.
    Profile->EnsureAccountSettings().NickName = u"Ann";
    Menus->ShowPage(EMenuPage::LocalGames);
    Menus->RunAction("MenuMultiLocal_OnConfigureInputs");
    EXPECT_EQ(GetPage(), "FrameConfigureInputs");
    // The menus are resumed while the page for the inputs is open. They must end on the main page
    // with no result pending.
    EXPECT_TRUE(Menus->ResumeMenus());
    EXPECT_EQ(Menus->MenuResult, EMenuResult::None);
    EXPECT_EQ(GetPage(), "FrameMain");
}
