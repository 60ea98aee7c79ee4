/*
 * Runs the menus as a coroutine on a platform that lives in memory, and checks what the start page
 * does with keys, buttons and menu actions. The fixture starts this coroutine and advances it
 * frame by frame; a test sends input, lets some frames pass, and then looks at the shown frame,
 * the focused group, the platform's log or the menu result. Changes of stations go to the log and
 * the station records, which tests may also fill beforehand. Tests that create a scene of their
 * own end the coroutine first. The news address is checked without any menus.
 */
#include "game/menu_pages/platform/start_page.h"

#include "control/entry.h"
#include "control/label.h"
#include "game/menu_pages/main_page.h"
#include "game/menu_pages/net_pages.h"
#include "game/menu_pages/platform/station_grid.h"
#include "game/menus/menu_frame.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "input/keys.h"
#include "motion/weather/time_of_day.h"
#include "plug/skin/game_skin.h"
#include "scene/environment/weather_managers.h"
#include "scene/scene2d.h"
#include "tests/game_menus.h"
#include "tests/members.h"
#include "tests/pages.h"

namespace {

// Three stations, of which the first is the platform's own and holds "Forest"; the titles are "Forest" and "Desert".
struct CTestPlatform : SGameMenusPlatform {
    // The order of the two lists matters, because tests pick titles and stations by index: title 1
    // is "Desert", and stations 1 and 2 start without a title.
    CTestPlatform()
    {
        for (const char* name : { "Forest", "Desert" }) {
            const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
            title->Id = CMwId(name);
            title->Name = Widen(name);
            Titles.push_back(title);
        }
        for (s32 i = 0; i < 3; ++i) {
            const CMwNodRef<CGameStation> station = new CGameStation;
            // The record must exist before the next line writes to it. The tests and the methods
            // below use it without a check for null.
            station->ProfileRecord = std::make_shared<SGameStationDesc>();
            // The comma puts both assignments under the `if`, so the other stations keep the
            // default record.
            if (i == 0) station->ProfileRecord->State = 1, station->ProfileRecord->TitleId = CMwId("Forest");
            SetStationPlace(*station, { i, 0 });
            Stations.push_back(station);
        }
    }

    // Compares the ids one after the other and returns the first match, or a null reference if
    // there is none.
    CMwNodRef<CGameDrovaTitle> FindTitle(CMwId id) override
    {
        const auto title = std::ranges::find(Titles, id, [](const auto& each) { return each->Id; });
        return title == Titles.end() ? CMwNodRef<CGameDrovaTitle>() : *title;
    }
    CMwNodRef<CGameDrovaTitle> GetLoadedTitle() override { return {}; }
    // Loading always fails here, and no title ever counts as loaded. A test that needs a loaded
    // title sets the one of the game instead.
    CMwRoutineOf<bool> LoadTitle(CMwNodRef<CGameDrovaTitle>) override { co_return false; }
    CMwNodRef<CGameCtnChallenge> GetBackgroundMap() override { return {}; }
    SWaitingGame GetWaitingGame() override { return {}; }
    void RefuseWaitingGame() override {}
    CMwRoutine AddBuddy(CFastString) override { return {}; }
    CMwRoutine RemoveBuddy(CFastString) override { return {}; }
    CMwRoutine InviteAsBuddy(CFastString) override { return {}; }
    void AddFavourite(const CFastString&) override {}

    CGameCoverFlowDesc* GetCoverFlowDesc() const override { return Desc.Get(); }
    // Hands out the list itself and not a copy, so the menus and the tests work on the same
    // titles. The same goes for the stations below.
    CFastBuffer<CMwNodRef<CGameDrovaTitle>>* GetKnownTitles() override { return &Titles; }
    CFastBuffer<CMwNodRef<CGameStation>>* GetStations() override { return &Stations; }
    // Changes the record at once and reports success. The log entry ends with a space, so that
    // several entries stay apart: putting in "Desert" adds "load Desert ".
    CMwRoutineOf<bool> InstallTitleInStation(CMwNodRef<CGameDrovaTitle> title, CMwNodRef<CGameStation> station) override
    {
        Log += "load " + title->GetTitleId() + ' ';
        station->ProfileRecord->TitleId = title->Id;
        co_return true;
    }
    CMwRoutineOf<bool> RemoveTitleFromStation(CMwNodRef<CGameStation> station) override
    {
        // The log entry needs the id of the title, so it must be written before the next line
        // clears that id.
        Log += "unload " + station->ProfileRecord->TitleId.GetText() + ' ';
        station->ProfileRecord->TitleId = {};
        co_return true;
    }
    bool OffersOnlyOneTitle() const override { return IsForOneTitle; }
    bool IsLocked() const override { return IsOnShow; }
    bool IsTitleTested() const override { return IsTested; }

    // Only the reference is const. The object behind it can still be changed, which the test of
    // the time of day relies on.
    const CMwNodRef<CGameCoverFlowDesc> Desc = new CGameCoverFlowDesc;
    CFastBuffer<CMwNodRef<CGameDrovaTitle>> Titles;
    CFastBuffer<CMwNodRef<CGameStation>> Stations;
    CFastString Log;
    // Switches for the tests. They are read whenever the menus ask, so a test can change them
    // during a run.
    bool IsOnShow = false, IsForOneTitle = false, IsTested = false;
};

// The constructor has already run the menus for four frames when a test begins, so the start page
// and its scene are there from the first line of a test.
struct StartPage : testing::Test, SGameMenus {
    StartPage()
    {
        // The menus keep a plain pointer to the platform, and it must be set before Start runs
        // them.
        Menus->Platform = &Platform;
        Game->Game.Resources = Resources.Get();
        // Tests find these frames and buttons by name, so a name changed here must be changed
        // there too.
        Menus->Menus = NewMenu(R"(FrameDrovaSphereMain: Button ButtonBack, Button ButtonEdit, Button ButtonTitlesEditor
            FrameEditors: Button CardBack
            FrameProfile: Button CardBack
            FrameMain: Button CardBack)");
        Menus->Dialogs = NewMenu("FrameDialogDrovaTitle: Button ButtonLoad, Button ButtonOk, Button ButtonCancel");
        Start();
    }
    // Ends the coroutine while Result and Platform still exist, since it holds a pointer to the
    // one and its menus use the other.
    ~StartPage() override { Routine = {}; }

    // Begins a new run of the menus, which replaces the one before. Tests call it again to act out
    // the return from a title or from the editor.
    void Start()
    {
        // The lambda takes parameters instead of captures because it is a coroutine: parameters
        // are copied into its frame, while captures would be gone when Start returns and the
        // coroutine is still suspended.
        const auto run = [](CMwNodRef<CGameCtnMenus> menus, EMenuResult* result) -> CMwRoutine {
            *result = co_await menus->DoMenus();
        };
        // Clears the result of the former run, which would otherwise look like a result of the new
        // one.
        Result = EMenuResult::None;
        Routine = run(Menus.Get(), &Result);
        Play();
    }
    // Each pass resumes the menus first and then plays one frame. With 0 frames nothing happens.
    void Play(u32 frames = 4)
    {
        while (frames-- > 0) Routine.Resume(), Frame();
    }
    // Dereferences the scene without a check, so it may be called only while the start page has
    // one.
    CPlatformScene& GetScene() { return *Menus->Part<CStartPage>().GetScene(); }
    // Frames follow the event because input may only leave a request, which the page's routine
    // takes up later.
    void Press(const SInputDesc* key) { Menus->Menus->OnInputEvent({ key, 1 }), Play(); }
    // For keys given as a number. The key goes into the upper 16 bits of the value, which is also
    // the form in which page scripts receive it.
    void Press(u32 key) { Menus->Menus->OnInputEvent({ ::Input("_TextChar"), key << 16 }), Play(); }
    // Gives the focus to one item of the group and confirms it with Return, as a player would with
    // the keyboard.
    void Choose(CMenuSceneGroup* group, s32 item)
    {
        GetScene().MenuScene.FocusGroup(group, item);
        Press(::Input("_Return"));
    }
    // Presses a button of the shown message or question. Returns the name of its frame, or "" if none is shown.
    CFastString Answer(const char* button)
    {
        // The name is read before the button is pressed, because the press may close the dialog or
        // bring up the next one.
        const CFastString frame = GetShown(Game->BasicDialogs->Dialogs);
        SGameMenus::Press(Game->BasicDialogs->Dialogs, button);
        Play();
        return frame;
    }

    const CMwNodRef<CGameResources> Resources = new CGameResources;
    CTestPlatform Platform;
    EMenuResult Result = EMenuResult::None;
    CMwRoutine Routine;
};

} // namespace

TEST_F(StartPage, PutsATitleIntoAStation)
{
    EXPECT_EQ(GetShown(Menus->Menus), "FrameDrovaSphereMain");
    Choose(GetScene().GetStations(), 1);
    EXPECT_EQ(Answer("ButtonYes"), "FrameAskYesNo");
    // Saying yes at an empty station leads to the titles. The test stops here if it did not, since
    // the next choice would mean nothing.
    ASSERT_EQ(GetScene().MenuScene.GetCurrentGroup(), GetScene().GetBoxCases());
    Choose(GetScene().GetBoxCases(), 1);
    ASSERT_EQ(GetShown(Menus->Dialogs), "FrameDialogDrovaTitle");
    SGameMenus::Press(Menus->Dialogs, "ButtonLoad");
    Play();
    EXPECT_EQ(Platform.Log, "load Desert ");
    EXPECT_EQ(Platform.Stations[1]->ProfileRecord->TitleId, CMwId("Desert"));
    EXPECT_EQ(GetScene().MenuScene.GetCurrentGroup(), GetScene().GetStations());
}

TEST_F(StartPage, HintAtEmptyStationsEndsAfterSixUses)
{
    const auto& uses = *Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>();
    // Each round agrees to the question but picks no title, so station 1 is still empty in the
    // next round and the hint counts once more. The counter is below its limit before rounds 0 to
    // 5, and no longer after the sixth.
    for (u32 i = 0; i < 6; ++i) {
        EXPECT_TRUE(uses.IsStationsCounterBelowLimit()) << i;
        Choose(GetScene().GetStations(), 1);
        Answer("ButtonYes");
    }
    EXPECT_FALSE(uses.IsStationsCounterBelowLimit());
}

TEST_F(StartPage, AsksTwiceBeforeAStationIsEmptied)
{
    Platform.Stations[1]->ProfileRecord->TitleId = CMwId("Desert");
    // The focus comes first because Delete acts on the station that has it.
    const auto clear = [this](s32 station) {
        GetScene().MenuScene.FocusGroup(GetScene().GetStations(), station);
        Press(SInputKey("DELETE"));
    };
    clear(0); // station 0 belongs to the platform itself, and cannot be emptied
    EXPECT_EQ(Answer("ButtonOk"), "FrameMessage");
    clear(1);
    EXPECT_EQ(Answer("ButtonNo"), "FrameAskYesNo");
    clear(1);
    EXPECT_EQ(Answer("ButtonYes"), "FrameAskYesNo");
    // This is the second question, shown after the first yes. A no here must still leave the
    // station as it was, which the empty log confirms.
    EXPECT_EQ(Answer("ButtonNo"), "FrameAskYesNo");
    EXPECT_EQ(Platform.Log, "");
    clear(1);
    // The comma keeps the order: the first answer brings up the question that the second one
    // answers.
    Answer("ButtonYes"), Answer("ButtonYes");
    EXPECT_EQ(Platform.Log, "unload Desert ");
}

TEST_F(StartPage, MouseWheelEnlargesTheFocusedStation)
{
    GetScene().MenuScene.FocusGroup(GetScene().GetStations(), 1);
    const CMwNodRef<CGameStation> station = Platform.Stations[1];
    // The control key is held while the wheel turns by two steps, and released afterwards. The
    // focused station ends at size 3, while the others stay at 1.
    Menus->Menus->OnInputEvent({ ::Input("_LControl"), 1 });
    for (u32 i = 0; i < 2; ++i) Menus->Menus->OnInputEvent(RealInput(::Input("_MouseZ"), 1));
    Menus->Menus->OnInputEvent({ ::Input("_LControl"), 0 });
    Play(8);
    for (const auto& each : Platform.Stations) EXPECT_EQ(each->ProfileRecord->Size, each == station ? 3u : 1u);
}

// If a title cannot be started, the player comes back to the start page, and can choose again.
TEST_F(StartPage, WorksAgainAfterAFailedLaunch)
{
    for (u32 round = 0; round < 2; ++round) {
        Choose(GetScene().GetStations(), 0);
        EXPECT_EQ(Result, EMenuResult::None) << "the station flies to the camera";
        // Choose has played only four frames, too few for the flight. The result is expected after
        // these further frames.
        Play(100);
        EXPECT_EQ(Result, EMenuResult::UseTitle);
        EXPECT_EQ(Menus->TitleToLaunch, Platform.Titles[0]);
        // The frame attached for the flight must be gone, or it would still be there when the
        // menus run again.
        EXPECT_FALSE(Menus->Menus->CustomAttachFrame);
        // Acts out the return from the failed launch. The second round then shows that nothing
        // left by the first one blocks another choice.
        Start();
        EXPECT_EQ(GetShown(Menus->Menus), "FrameDrovaSphereMain");
    }
    SGameMenus::Press(Menus->Menus, "ButtonBack");
    Play();
    EXPECT_EQ(Answer("ButtonYes"), "FrameAskYesNo");
    EXPECT_EQ(Result, EMenuResult::Quit);
}

TEST_F(StartPage, BackButtonLeavesTheTitleOrAsksToQuit)
{
    // Opens the main page of a title and presses its back button. What follows depends on whether
    // the platform offers only one title.
    const auto goBack = [this] {
        Menus->Part<CMainPage>().ShowUsualMainPage(), Play();
        SGameMenus::Press(Menus->Menus, "CardBack"), Play();
    };
    Platform.IsForOneTitle = true; // the program runs no other title, so going back means quitting
    goBack();
    EXPECT_EQ(Answer("ButtonNo"), "FrameAskYesNo");
    // The answer no keeps the same run going, so the second half of the test can go on without a
    // new Start.
    EXPECT_EQ(Result, EMenuResult::None);
    Platform.IsForOneTitle = false;
    goBack();
    EXPECT_EQ(Result, EMenuResult::LeaveTitle);
}

TEST_F(StartPage, MenuPagesAreShownInTheScene)
{
    CGameMenuFrame *const a = Menus->FindPage("FrameEditors"), *const b = Menus->FindPage("FrameProfile");
    const auto getGroup = [this] { return GetScene().MenuScene.GetCurrentGroup(); };
    Menus->ShowPageFrame(a), Play();
    const CMenuSceneGroup* const ofA = getGroup();
    EXPECT_EQ(a->Scene, GetScene().MenuScene.GetScene());
    Menus->ShowPageFrame(b), Play();
    const CMenuSceneGroup* const ofB = getGroup();
    EXPECT_NE(ofA, ofB);
    EXPECT_TRUE(a->IsInScene) << "until the next change";
    Menus->ShowPageFrame(a), Play();
    // A page gets its former group back when it is shown again, and not a new one.
    EXPECT_EQ(getGroup(), ofA);
    Menus->ShowPageFrame(b), Play();
    EXPECT_EQ(getGroup(), ofB);
    Menus->ShowPageFrame(Menus->FindPage("FrameDrovaSphereMain")), Play();
    EXPECT_EQ(getGroup(), GetScene().GetStations());
    Menus->ShowPageFrame(a), Play();
    // The page shown before the start page has left the scene by now, after two further changes.
    EXPECT_FALSE(b->IsInScene);

    // Ending the menus destroys the scene, so the page must move to the overlay. A page shown
    // afterwards goes there directly.
    Routine = {};
    EXPECT_EQ(a->Scene, Menus->Menus->Overlay.Get());
    Menus->ShowPageFrame(b);
    EXPECT_EQ(b->Scene, Menus->Menus->Overlay.Get());
}

TEST_F(StartPage, ANewSceneTakesThePageThatIsShown)
{
    CGameMenuFrame* const page = Menus->FindPage("FrameEditors");
    Menus->ShowPageFrame(page), Play();
    Routine = {}; // ends the menus; the page that they have shown stays
    const auto scene = CPlatformScene::Create(*Menus);
    EXPECT_EQ(page->Scene, scene->MenuScene.GetScene());
    EXPECT_EQ(scene->MenuScene.GetCurrentGroup()->PageCard, page);
}

TEST_F(StartPage, TimeOfDayComesFromTheCoverFlowDesc)
{
    Routine = {};
    Platform.Desc->GameSkin = new CPlugGameSkin;
    Platform.Desc->TimeRemapped = 0.1f;
    // The scene of the fixture was made before the desc got its skin and time, so a new one is
    // created from the changed desc.
    const auto scene = CPlatformScene::Create(*Menus);
    const CScene3d& shown = *scene->MenuScene.GetScene();
    // The class id determines the type, which makes the cast valid. A null result stays null and
    // is caught by the assertion below.
    const auto* const weathers =
        static_cast<const CMotionManagerWeathers*>(shown.FindMotionManager(ClassIdOf<CMotionManagerWeathers>));
    ASSERT_TRUE(weathers && shown.GetManager<CSceneMgrWeather>());
    EXPECT_NEAR(weathers->GetTimer()->GetTimeIn01(), GetDayFraction(0.1f), 0.001f);
}

// The scene behind the menus is destroyed when the menus give a result, and made anew when they run again. The page
// moves to the new scene, where the same control has the focus as before.
TEST_F(StartPage, FocusStaysOnItsControlInNewScenes)
{
    CGameMenuFrame& page = *Menus->FindPage("FrameEditors");
    for (const char* name : { "One", "Two", "Three" }) {
        const CMwNodRef<CControlBase> button = page.CreateControlByTypeName("Button");
        button->Id = CMwId(name);
        button->SetSize({ 0.2f, 0.1f });
        // The second letter of the name gives the height, so the buttons lie at different places:
        // 'n' is 110 and gives 0.55, 'w' gives 0.595 and 'h' gives 0.52.
        page.AddControl(*button, { 0, float(name[1]) / 200, 0 });
    }
    Menus->ShowPageFrame(&page), Play();
    CControlBase& chosen = *FindControlByName(&page, "Two");
    FocusControl(chosen);
    Routine = {};
    // Each pass creates a scene and destroys it at its end. The first scene goes before any frame
    // is played, the second after two frames, so the focus must survive both a short and a longer
    // visit.
    for (int visit = 0; visit < 2; ++visit) {
        const auto scene = CPlatformScene::Create(*Menus);
        EXPECT_EQ(page.Scene, scene->MenuScene.GetScene());
        for (int i = 0; i < visit; ++i) Frame(), Frame();
    }
    // No scene is left at this point, and the button must have the focus in the overlay as well.
    Frame(), Frame();
    EXPECT_TRUE(chosen.HasFocus());
}

// Keys move the station that has the focus while the player edits the stations. The station stays at its new place when
// the editing ends.
TEST_F(StartPage, AStationStaysWhereTheKeysHaveMovedIt)
{
    GetScene().MenuScene.FocusGroup(GetScene().GetStations(), 1);
    const CMwNodRef<CGameStation> station = Platform.Stations[1];
    // The place before the move is checked too, so that the 2 at the end proves a step of one.
    ASSERT_EQ(GetStationPlace(*station).Y, 1);
    // Editing is switched directly through the member of the menus, and must be on when the key
    // arrives.
    WriteMember(*Menus, "MenuDrovaSphere_IsEditingStations", true);
    Press(::Input("_Down"));
    WriteMember(*Menus, "MenuDrovaSphere_IsEditingStations", false);
    Play(8);
    EXPECT_EQ(GetStationPlace(*station).Y, 2);
}

TEST_F(StartPage, HomePageCommandsSetTheMenuResult)
{
    auto& pages = Menus->Part<CDrovalinkPages>();
    // The last command is known, but sets no result by itself.
    const std::pair<const char*, EMenuResult> commands[] = { { "menu_solo", EMenuResult::Solo },
                                                             { "menu_local", EMenuResult::LocalGames },
                                                             { "menu_internet", EMenuResult::Online },
                                                             { "menu_editors", EMenuResult::Editors },
                                                             { "menu_group", EMenuResult::None } };
    for (const auto& [command, result] : commands) {
        // Without this, "menu_group" would be compared with the result that "menu_editors" left
        // behind.
        Menus->MenuResult = EMenuResult::None;
        EXPECT_TRUE(pages.RunCommand(CDrovalinkPages::kHome, command));
        EXPECT_EQ(Menus->MenuResult, result) << command;
    }
    // Commands are matched with their case: a capital letter makes this one unknown.
    EXPECT_FALSE(pages.RunCommand(CDrovalinkPages::kHome, "Menu_solo"));
}

TEST_F(StartPage, NetPageScriptsGetKeysOnlyWhileShown)
{
    CTestPageHost host;
    // The script adds the value of each event and a space to the label, so the label holds a full
    // record of what the page has heard.
    host.Documents["http://h.x/home.xml"] =
        "<drovalink version='1'><label id='out'/><script>main() { declare Out &lt;=&gt; (Page.GetFirstChild(\"out\") "
        "as "
        "CYvLabel); while (True) { foreach (Event, PendingEvents) Out.Value = Out.Value ^ Event.CharPressed ^ \" \"; "
        "yield; } }</script></drovalink>";
    // The page needs this container to be shown in, and the menus of the fixture do not have it.
    Menus->Menus->AddFrame(NewMenu("FrameMenuCustom: Frame FrameDrovalinkPageContainer")->GetFrames()[0].Get());
    ASSERT_TRUE(Menus->Part<CDrovalinkPages>().ShowDrovalinkPage(CDrovalinkPages::kHome, u"http://h.x/home.xml"));
    Play(8);
    const auto& room = static_cast<CControlContainer&>(*Find(Menus->Menus, "FrameDrovalinkPageContainer"));
    std::vector<CControlBase*> labels;
    room.CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
    ASSERT_EQ(labels.size(), 1u);
    Press(SInputKey("A"));
    const CFastStringInt heard = static_cast<CControlLabel*>(labels[0])->Label;
    EXPECT_EQ(ToUtf8(heard), std::to_string(SInputKey("A") << 16) + " ");
    // The net page is left but its label still exists, so the label can show whether the second
    // key reached the script.
    Menus->ShowPage(EMenuPage::Editors);
    Press(SInputKey("B"));
    EXPECT_EQ(static_cast<CControlLabel*>(labels[0])->Label, heard) << "it was typed elsewhere";
}

TEST_F(StartPage, PagesThatCannotBeLoadedNeverLeaveTheScreenEmpty)
{
    CTestPageHost host;
    Menus->Menus->AddFrame(NewMenu("FrameMenuCustom: Frame FrameDrovalinkPageContainer")->GetFrames()[0].Get());
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    title->MenuMainDrovalinkUrl = "http://h.x/home.xml";
    // The game gets a plain pointer, while the reference above keeps the title alive. It is
    // therefore reset before the test ends.
    Game->Game.Title = title.Get();
    Menus->RunAction("MenuHome"), Play(8);
    // The address has no document yet, so the usual main page appears in place of the home page.
    EXPECT_EQ(GetShown(Menus->Menus), "FrameMain");
    host.Documents["http://h.x/home.xml"] = "<drovalink version='1'><label id='a'/></drovalink>";
    Menus->RunAction("MenuHome"), Play(8);
    // This time a page is already shown when loading fails, and it must stay with its contents.
    Menus->ShowDrovalinkPage(kPageOfTitle, u"http://h.x/missing.xml"), Play(8);
    EXPECT_EQ(GetShown(Menus->Menus), "FrameMenuCustom");
    EXPECT_FALSE(static_cast<CControlFrame*>(Find(Menus->Menus, "FrameDrovalinkPageContainer"))->GetChilds().empty());
    Game->Game.Title = nullptr;
}

TEST_F(StartPage, EscapeEndsTextEntryBeforeLeavingTheTitle)
{
    CTestPageHost host;
    host.Documents["http://h.x/home.xml"] = "<drovalink version='1'><entry name='who'/></drovalink>";
    Menus->Menus->AddFrame(NewMenu("FrameMenuCustom: Frame FrameDrovalinkPageContainer")->GetFrames()[0].Get());
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    title->MenuMainDrovalinkUrl = "http://h.x/home.xml";
    Game->Game.Title = title.Get();
    Menus->RunAction("HomePage_Open"), Play(8);
    std::vector<CControlBase*> entries;
    Menus->Menus->GetCurrentFrame()->CollectDescendantsOfClass(ClassIdOf<CControlEntry>, entries);
    ASSERT_EQ(entries.size(), 1u);
    ASSERT_TRUE(FocusControl(*entries[0]));
    // The first Escape only ends the text entry and gives no result; the second one leaves the
    // title.
    for (const EMenuResult result : { EMenuResult::None, EMenuResult::LeaveTitle }) {
        Press(::Input("_Escape"));
        EXPECT_EQ(Result, result);
    }
    Game->Game.Title = nullptr;
}

// The menus give the focus to the next entry after Return, and to the same one after Escape.
TEST_F(StartPage, EntriesOfTheHomePageDoNotStopItsScript)
{
    CTestPageHost host;
    // Only the first entry reports its events to the script. When it is submitted, the script
    // starts the third entry, so the focus must end there and not at the second, which the menus
    // would choose themselves.
    host.Documents["http://h.x/home.xml"] =
        "<drovalink version='1'><label id='out'/><entry id='a' scriptevents='1'/><entry id='b'/><entry id='c'/><script>"
        "main() { while (True) { foreach (Event, PendingEvents) { (Page.GetFirstChild(\"out\") as CYvLabel).Value = "
        "Event.CharPressed; if (Event.Type == CYvEvent::Type::EntrySubmit) "
        "(Page.GetFirstChild(\"c\") as CYvEntry).StartEdition(); } yield; } }</script></drovalink>";
    Menus->Menus->AddFrame(NewMenu("FrameMenuCustom: Frame FrameDrovalinkPageContainer")->GetFrames()[0].Get());
    ASSERT_TRUE(Menus->Part<CDrovalinkPages>().ShowDrovalinkPage(CDrovalinkPages::kHome, u"http://h.x/home.xml"));
    Play(8);
    std::vector<CControlBase*> entries, labels;
    Menus->Menus->GetCurrentFrame()->CollectDescendantsOfClass(ClassIdOf<CControlEntry>, entries);
    Menus->Menus->GetCurrentFrame()->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
    ASSERT_EQ(entries.size(), 3u);
    ASSERT_TRUE(FocusControl(*entries[0]));
    Press(::Input("_Return"));
    EXPECT_TRUE(entries[2]->HasCapturedFocus());
    // Ends the text entry, so that the next key goes to the script and not into the entry.
    Press(::Input("_Escape"));
    Press(SInputKey("A"));
    // The script replaces the text of the label instead of adding to it, so the label holds the
    // last key alone, without a space.
    EXPECT_EQ(ToUtf8(static_cast<CControlLabel*>(labels[0])->Label), std::to_string(SInputKey("A") << 16));
}

TEST_F(StartPage, LockedPlatformForbidsQuittingAndEditingTitles)
{
    Platform.IsOnShow = true;
    Menus->RunAction("MenuDrovaSphere_OnButtonBack"), Play();
    GetScene().MenuScene.FocusGroup(GetScene().GetBoxCases());
    Menus->RunAction("MenuDrovaSphere_OnTitlesEditor"), Play();
    EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "");
    EXPECT_EQ(Result, EMenuResult::None);
    // The same action works once the lock is off, which shows that it was the lock that stopped it
    // before.
    Platform.IsOnShow = false;
    Menus->RunAction("MenuDrovaSphere_OnTitlesEditor"), Play();
    EXPECT_EQ(Result, EMenuResult::EditPacks);
}

// The editor makes the tested title anew.
TEST_F(StartPage, ForgetsATestedTitleOnTheWayBackToTheEditor)
{
    // Both values must be set before Start, because the page looks at them as the new run begins
    // and gives its result without any input.
    Platform.IsTested = true;
    Menus->TitleToLaunch = Platform.Titles[0];
    Start();
    EXPECT_EQ(Result, EMenuResult::EditPacks);
    EXPECT_FALSE(Menus->TitleToLaunch);
}

TEST(StartPageNews, AddressIncludesTheTitleId)
{
    // An address that already has a parameter is continued with '&', and one without gets '?'. An
    // empty address stays empty, so the id alone never makes an address.
    EXPECT_EQ(GetNewsAddress("http://x/n?a=1", "T1"), u"http://x/n?a=1&titleId=T1");
    EXPECT_EQ(GetNewsAddress("http://x/n", "T1"), u"http://x/n?titleId=T1");
    EXPECT_EQ(GetNewsAddress("", "T1"), u"");
}
