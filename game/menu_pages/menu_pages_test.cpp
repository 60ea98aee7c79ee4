/*
 * Drives the real menus with small made-up frames and checks where they lead. The fixture sets up
 * the menus and a scripted platform. A test queues link actions with Ask or sets a page, then lets
 * Run step the routine of the menus frame by frame while a callback presses buttons. The outcome
 * is read from the result, the shown frame and the platform's log. Game, profile and menus keep
 * their state between the runs of one test, so the order of the runs matters.
 */
#include "control/label.h"
#include "control/quad.h"
#include "game/application/links.h"
#include "game/application/pending_actions.h"
#include "game/application/settings.h"
#include "game/dialogs/player/profile_page.h"
#include "game/drovalink/browser.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menu_pages/main_page.h"
#include "game/menu_pages/net_pages.h"
#include "game/menu_pages/title_dialog.h"
#include "game/menus/system_overlay.h"
#include "game/online/ctn_server_info.h"
#include "game/online/master_server.h"
#include "game/online/official_record.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/replays/replay_record.h"
#include "game/titles/title.h"
#include "plug/engine.h"
#include "plug/file/bitmap.h"
#include "system/config/config.h"
#include "system/file_operations.h"
#include "tests/game_menus.h"
#include "tests/map_files.h"
#include "tests/pages.h"
#include "tests/tiny_picture.h"

namespace {

// A platform with one title. It writes most of the menus' requests into `Log`.
struct CScriptedPlatform : SGameMenusPlatform {
    CMwNodRef<CGameDrovaTitle> FindTitle(CMwId id) override
    {
        // The search is logged even if it finds nothing, so a test can tell a title that was not
        // found from one that was never looked for. Which title is returned does not depend on the
        // id.
        Log += "find " + id.GetText() + ' ';
        return HasTitles ? Title : CMwNodRef<CGameDrovaTitle>();
    }
    CMwNodRef<CGameDrovaTitle> GetLoadedTitle() override { return Title; }
    // Ends without waiting. Whatever title is passed, IsLoadable alone decides the result.
    CMwRoutineOf<bool> LoadTitle(CMwNodRef<CGameDrovaTitle>) override { co_return IsLoadable; }
    CMwNodRef<CGameCtnChallenge> GetBackgroundMap() override { return {}; }
    SWaitingGame GetWaitingGame() override { return Request; }
    // Clearing the request keeps a later run from meeting the refused game again.
    void RefuseWaitingGame() override { Request = {}, Log += "refused "; }
    CMwRoutine AddBuddy(CFastString login) override
    {
        // Waits for one frame before it writes to the log, unlike RemoveBuddy, which writes at
        // once. If the menus did not wait for one action before they start the next, the order of
        // the log would show it.
        co_await NextFrame();
        Log += "add " + login + ' ';
    }
    CMwRoutine RemoveBuddy(CFastString login) override
    {
        Log += "remove " + login + ' ';
        // This makes the function a coroutine although it never waits.
        co_return;
    }
    CMwRoutine InviteAsBuddy(CFastString address) override
    {
        Log += "invite " + address + ' ';
        co_return;
    }
    void AddFavourite(const CFastString& server) override { Log += "favourite " + server + ' '; }

    CMwNodRef<CGameDrovaTitle> Title;
    bool HasTitles = true, IsLoadable = true;
    SWaitingGame Request;
    CFastString Log;
};

struct CTestBackground : SGameMenuBackground {
    void SetEnabled(bool isEnabled) override { IsEnabled = isEnabled; }
    void Update() override {}
    void SetupFrame(CGameMenuFrame&, EMenuPage) override {}
    bool IsEnabled = false;
};

struct MenuPages : testing::Test, SGameMenus {
    MenuPages()
    {
        // A plain node stands for the title here. It can be held and compared, but members of
        // CGameDrovaTitle must not be read from it. Tests that need such members create a title of
        // their own.
        Platform.Title.SetNod(new CMwNod);
        Menus->Platform = &Platform;
        Menus->Menus = NewMenu(R"(FrameMain: Button CardSolo, Button CardEditor, Button CardBack
            FrameEditors: Button CardBack, Button CardCreateTrack, Button CardAnimEditor, Button CardReplayEditor
            FrameChallengeSlots: Button CardSlot3
            FrameConfigureInputs:)");
        Menus->Dialogs = NewMenu("FrameDialogChooseEditor: Button ButtonSimple, Button ButtonAdvanced");
    }
    // Both lists live outside the fixture, so entries left in them would reach the next test.
    ~MenuPages() override { MapInfoCache().ClearCache(), ReplayRecordInfos().DeleteAll(); }

    // Runs the menus until they have a result. Returns None if there is no result after `frames` frames.
    EMenuResult Run(const std::function<void()>& play = {}, int frames = 5)
    {
        EMenuResult result = EMenuResult::None;
        // The menus and the result are passed as parameters, because a coroutine copies its
        // parameters into its own frame, while captures would stay in the lambda object.
        const auto run = [](CMwNodRef<CGameCtnMenus> menus, EMenuResult* result) -> CMwRoutine {
            *result = co_await menus->DoMenus();
        };
        // Declared after `result`, so a routine that has not finished is destroyed before the
        // variable to which it points.
        CMwRoutine routine = run(Menus.Get(), &result);
        // The count is checked before the routine is resumed, so `frames` is the greatest number
        // of steps. With the default of 5 and menus that never finish, there are five steps and
        // five calls of `play`. After the step that ends the routine, neither `play` nor Frame
        // runs.
        while (frames-- > 0 && routine.Resume()) {
            if (play) play();
            Frame();
        }
        return result;
    }
    CFastString GetPage() const { return GetShown(Menus->Menus); }
    void Ask(SGamePendingAction action) { Game->PendingDrovaCodeActions.push_back(std::move(action)); }

    CScriptedPlatform Platform;
};

using EKind = SGamePendingAction::EKind;

// Counts how often the menus tell the editor to quit.
class CEditorToClose : public CMwNod {
    MW_CLASS(CEditorToClose, CMwNod)

    void Quit() { ++QuitCount; }
    u32 QuitCount = 0;
};

} // namespace
// The menus know nothing of this class and Quit is not virtual, so the entry in this table is what
// lets them reach it.
MW_CLASS_TABLE(CEditorToClose) = { .ClassId = 0x01FFE000, .Members = { ACTION(Quit) } };

TEST_F(MenuPages, AreShownByTheirIds)
{
    // The order of the rows matters. The last id belongs to no page, so the frame of the row
    // before it has to stay.
    const struct {
        EMenuPage Id;
        const char* Frame;
    } cases[] = { { EMenuPage::Main, "FrameMain" },
                  { EMenuPage::Editors, "FrameEditors" },
                  { EMenuPage::MapSlots, "FrameChallengeSlots" },
                  { EMenuPage::Inputs, "FrameConfigureInputs" },
                  { EMenuPage(99), "FrameConfigureInputs" } };
    for (const auto& [id, frame] : cases) {
        Menus->ShowPage(id);
        EXPECT_EQ(GetPage(), frame) << u32(id);
    }
    Menus->ShowPage(EMenuPage::MapSlots);
    // The press alone sets the result, without a run of the menus.
    Press(Menus->Menus, "CardSlot3");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::MakeMap);
    // A page that cannot be shown is replaced by the main page.
    Menus->CurrentPage = EMenuPage(99);
    EXPECT_EQ(Run(), EMenuResult::None);
    EXPECT_EQ(GetPage(), "FrameMain");
}

TEST_F(MenuPages, EditorsPageStartsTheChosenEditor)
{
    Menus->CurrentPage = EMenuPage::Editors;
    // The second round checks that the menus can be used again after a result and do not end at
    // once with the former one.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Run([&] {
                      EXPECT_EQ(GetPage(), "FrameEditors");
                      Press(Menus->Menus, "CardAnimEditor");
                  }),
                  EMenuResult::EditAnimations);
        Game->HideMenu(Menus->Menus.Get(), false);
    }
    // With ProposeSimpleEditor in the profile, the player has to choose the simple or the advanced editor first.
    auto& game = *Profile->Get<CGamePlayerProfileChunk_GameSettings>();
    game.ProposeSimpleEditor = true;
    // The press opens the question and nobody answers it, so the five frames pass without a
    // result. The next run presses the card and the answer within the same frame, so the dialog
    // has to be there at once.
    EXPECT_EQ(Run([&] { Press(Menus->Menus, "CardCreateTrack"); }), EMenuResult::None);
    EXPECT_EQ(Run([&] {
                  Press(Menus->Menus, "CardCreateTrack");
                  Press(Menus->Dialogs, "ButtonSimple");
              }),
              EMenuResult::MakeMap);
    EXPECT_TRUE(Game->IsEditorSimple);
    game.ProposeSimpleEditor = false;
    // IsEditorSimple is still true from the run before, so this run also checks that it is set
    // back.
    EXPECT_EQ(Run([&] { Press(Menus->Menus, "CardCreateTrack"); }), EMenuResult::MakeMap);
    EXPECT_FALSE(Game->IsEditorSimple);
}

TEST_F(MenuPages, CanBeUsedWithKeysAlone)
{
    CGameMenuFrame& frame = *Menus->FindPage("FrameEditors");
    float y = 0.5f;
    // Puts the cards one below another, so that the down key can move through them. With steps of
    // 0.2 from 0.5, the four controls stand at 0.3, 0.1, -0.1 and -0.3. The loop walks over a copy
    // of the list, because removing and adding controls changes the original.
    for (const CMwNodRef<CControlBase>& card : CFastArray(frame.GetChilds())) {
        frame.RemoveControl(*card);
        frame.AddControl(*card, { 0, y -= 0.2f, 0 });
    }
    Menus->CurrentPage = EMenuPage::Editors;
    bool isPressed = false;
    const auto play = [&] {
        const CControlBase* const focused = Menus->Menus->GetCurrentFocusedControl();
        const bool isThere = focused && focused->GetIdName() == "CardAnimEditor";
        // The key goes down in one frame and up in the next, so a full stroke takes two frames.
        // The 40 frames of the run leave room for 20 strokes.
        Key(isThere ? SDL_SCANCODE_RETURN : SDL_SCANCODE_DOWN, isPressed = !isPressed);
    };
    EXPECT_EQ(Run(play, 40), EMenuResult::EditAnimations);
}

// An action without a result leaves the player on the same page.
TEST_F(MenuPages, RunLinkActionsAndStayOnTheSamePage)
{
    Menus->CurrentPage = EMenuPage::Editors;
    // Only the prefix between asterisks asks for a removal, in upper case as well. The login
    // "remove bob" has no asterisks and is added as it stands. The four actions therefore write
    // "add bob ", "remove bob ", "add remove bob " and "favourite home " in the order in which
    // they were asked.
    Ask({ .Kind = EKind::AddBuddy, .Texts = { "bob" } });
    Ask({ .Kind = EKind::AddBuddy, .Texts = { "*REMOVE*bob" } });
    Ask({ .Kind = EKind::AddBuddy, .Texts = { "remove bob" } });
    Ask({ .Kind = EKind::AddFavourite, .Texts = { "home" } });
    const auto agree = [&] { Press(Game->BasicDialogs->Dialogs, "ButtonYes"); };
    EXPECT_EQ(Run(agree, 30), EMenuResult::None);
    EXPECT_EQ(Platform.Log, "add bob remove bob add remove bob favourite home ");
    EXPECT_TRUE(Game->PendingDrovaCodeActions.empty());
    EXPECT_TRUE(ReplayRecordInfos().GetInfos().empty());
    EXPECT_EQ(GetPage(), "FrameEditors");
    Ask({ .Kind = EKind::AddBuddy, .Texts = { "eve" } });
    // The result is set in the first frame only, while the action for "eve" is still under way.
    // The end of an action that has no result must not clear or replace it.
    EXPECT_EQ(Run([&, isFirst = true]() mutable {
                  if (std::exchange(isFirst, false)) Menus->MenuResult = EMenuResult::Quit;
                  agree();
              }),
              EMenuResult::Quit)
        << "what the player chooses meanwhile";

    Platform.HasTitles = false;
    // A waiting game whose title cannot be found is looked up once and refused, and the player
    // stays on the page.
    Platform.Request = { true, CMwId("Nowhere") };
    EXPECT_EQ(Run(), EMenuResult::None);
    EXPECT_TRUE(Platform.Log.ends_with("find Nowhere refused ")) << Platform.Log;
    EXPECT_EQ(GetPage(), "FrameEditors");
    // Without a title in the request, nothing has to be found. HasTitles is still false, so the
    // title to launch can only come from GetLoadedTitle.
    Platform.Request = { true };
    EXPECT_EQ(Run(), EMenuResult::PlayAsAsked);
    EXPECT_EQ(Menus->TitleToLaunch, Platform.Title);
}

// When a link asks for something, the menus go back from most pages to their main page. An open editor is only asked to
// quit, so that no work is lost.
TEST_F(MenuPages, ReturnToTheMainPageForLinks)
{
    Menus->ShowPage(EMenuPage::Editors);
    EXPECT_TRUE(Menus->ResumeMenus());
    EXPECT_EQ(GetPage(), "FrameMain");
    // The removal is dropped when it arrives by a link, so just the action for "eve" is queued.
    for (const char* const login : { "*remove*bob", "eve" }) Game->OnLinkAddBuddy(login);
    EXPECT_EQ(Game->PendingDrovaCodeActions.size(), 1u) << "only the menus themselves remove friends";

    const CMwNodRef<CEditorToClose> editor = new CEditorToClose;
    Game->Editor.SetNod(editor.Get());
    // The count rises to one, which shows that the editor was asked and asked only once.
    EXPECT_TRUE(Menus->ResumeMenus());
    EXPECT_EQ(editor->QuitCount, 1u);
    Game->Editor = {};
    Game->Game.Profile = {};
    EXPECT_FALSE(Menus->ResumeMenus()) << "nobody plays yet";
}

// If a document from the in-game browser has led the player to a server, the browser opens again after the game. It
// stays closed while the player only passes through the menus, because the server needs another title.
TEST_F(MenuPages, BrowserReopensAfterAGameJoinedFromIt)
{
    const CTestPageHost web;
    const auto add = [](CControlContainer& parent, CMwNodRef<CControlBase> control, const char* name) {
        control->Id = CMwId(name);
        parent.AddControl(*control);
    };
    // The browser needs a frame to attach to. This is a small one: "QuadBg" inside "FramePage"
    // inside an outer frame without a name.
    const CMwNodRef<CControlFrame> frame = CreateControl<CControlFrame>(), page = CreateControl<CControlFrame>();
    add(*frame, page.Get(), "FramePage");
    add(*page, CreateControl<CControlQuad>().Get(), "QuadBg");
    CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    browser.Attach(frame.Get());
    browser.SetOpen(true);
    ASSERT_TRUE(browser.IsOpen());
    Ask({ .Kind = EKind::Join,
          .ReopensDrovalinkBrowser = 1,
          .Server = { .Kind = SGameServerRequest::Join, .Server = "home" } });
    EXPECT_TRUE(Menus->ResumeMenus());
    // Joining is no result of the menus themselves. It leaves a request in the application, and
    // the platform has to report the waiting game before a run ends with PlayAsAsked.
    EXPECT_EQ(Run(), EMenuResult::None);
    EXPECT_EQ(Game->ServerRequest.Server, "home");
    // The wish to open the browser again has to outlast two runs that end with PlayAsAsked, and is
    // fulfilled in the third, in which no game waits.
    for (const bool isOnItsWay : { true, true, false }) {
        Platform.Request = { isOnItsWay };
        bool isOpen = false; // whether the browser was open while the menus ran
        // Collected over all frames, because the browser may open in a later frame than the first.
        EXPECT_EQ(Run([&] { isOpen |= browser.IsOpen(); }), isOnItsWay ? EMenuResult::PlayAsAsked : EMenuResult::None);
        EXPECT_EQ(isOpen, !isOnItsWay);
    }
    // Detached before the local frame and the page host go out of scope.
    browser.Attach(nullptr);
}

// The program that starts the game can name the picture that players see while they wait.
TEST_F(MenuPages, StartUpPageShowsThePictureOfTheProgram)
{
    // The menu of the fixture has no start-up frame, so the test brings its own with the label
    // that receives the picture.
    Menus->Menus = NewMenu("FrameMenuStartUp: Label QuadBg");
    Disk.Write("user/Welcome.tga", TinyPicture());
    auto& engine = static_cast<CPlugEngine&>(*Engines->GetEngine(CPlugEngine::kId));
    engine.StartUpPicture = CSystemEngine::s_Instance->GetUserFolder()->GetFidByPath(u"Welcome.tga");
    Menus->Part<CMainPage>().MenuStartUp();
    const auto* const background = NodAs<CControlLabel>(Find(Menus->Menus, "QuadBg"));
    ASSERT_TRUE(background && background->Bitmap);
    EXPECT_EQ(background->Bitmap->Image->Fid->FileName, u"Welcome.tga");
}

TEST_F(MenuPages, WarnOnceIfANewerVersionChangedTheAccount)
{
    auto& account = Profile->EnsureAccountSettings();
    account.IsOnlineSave = true;
    ASSERT_TRUE(account.SaveToBuffer());
    const std::vector<u8> newer = Hex("09 C0 12 03  50 49 4B 53  01 00 00 00  07");
    // The account is saved first to get a buffer that can be loaded. The extra bytes then go in
    // front of its last four bytes. Loading must still succeed, but it leaves the account marked
    // as read only in part, and this mark causes the warning.
    account.Buffer.insert(account.Buffer.end() - 4, newer.begin(), newer.end());
    ASSERT_TRUE(account.LoadFromBuffer(true));
    Run();
    EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "FrameMessage");
    Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    // The account is still marked as before. The second run stays silent because the menus
    // remember the profile they have warned.
    Run();
    EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "");
}

// Opened files that belong to the player stay. Files that were only downloaded to be played once are deleted.
TEST_F(MenuPages, DeleteOpenedFilesOnlyIfTemporary)
{
    const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
    const std::vector<u8> map = SaveFile(*CMapFiles::MakeMap("map1", u"Bay")), record = SaveFile(*replay);
    const auto write = [&](const std::string& path, const std::vector<u8>& bytes) {
        Disk.Write("user/" + path, { reinterpret_cast<const char*>(bytes.data()), bytes.size() });
        return Disk.Path + u"user\\" + FromUtf8(path);
    };
    const auto open = [&](EKind kind, const CFastStringInt& file) {
        Ask({ .Kind = kind, .Title = CMwId("Race"), .Wides = { file } });
        return Run();
    };
    const struct {
        EKind Kind;
        const char* Path;
        const std::vector<u8>& File;
        EMenuResult Result;
        bool Stays;
    } cases[] = {
        { EKind::PlayDownloadedMap, "Maps/Mine.Map.Kvz", map, EMenuResult::PlayMap, true },
        { EKind::PlayDownloadedMap, "Cache/Fetched.Map.Kvz", map, EMenuResult::PlayMap, false },
        { EKind::ViewReplay, "Replays/Mine.Replay.Kvz", record, EMenuResult::OpenReplay, true },
        { EKind::PlayReplay, "Cache/Fetched.Replay.Kvz", record, EMenuResult::RaceReplay, false },
    };
    // The first run opens the file, which has to exist as long as the game may need it. The second
    // run stands for the return to the menus, and only then may a fetched file disappear. Files
    // below Maps and Replays stay, those below Cache go.
    for (const auto& [kind, path, bytes, result, stays] : cases) {
        SCOPED_TRACE(path);
        const CFastStringInt file = write(path, bytes);
        EXPECT_EQ(open(kind, file), result);
        EXPECT_TRUE(FileExists(file));
        Run(); // the player is back in the menus
        EXPECT_EQ(FileExists(file), stays);
        // If one of these choices survived, a later game could start with the former map or
        // replay.
        EXPECT_FALSE(Menus->SelectedChallengeInfo || Game->PendingReplayInfo || !Menus->ChosenReplays.empty());
    }
    // Four files were opened and two stayed, one map and one replay. The fetched ones must have
    // left the lists together with their files.
    EXPECT_EQ(MapInfoCache().GetInfos().size(), 1u);
    EXPECT_EQ(ReplayRecordInfos().GetInfos().size(), 1u);

    // A downloaded map is opened by one action, and then as an installed map by the next one (PlayMap). Neither action
    // deletes the file.
    const CFastStringInt file = write("Cache/Fetched.Map.Kvz", map);
    open(EKind::PlayDownloadedMap, file);
    EXPECT_EQ(open(EKind::PlayMap, file), EMenuResult::PlayMap);
    Run();
    EXPECT_TRUE(FileExists(file)) << "it was installed";
}

TEST_F(MenuPages, MapsArePlayedWithTheirTitleAndRecord)
{
    const CMwNodRef<CGameCtnChallenge> map = CMapFiles::MakeMap("map1", u"Bay");
    map->ChallengeParameters->MapType = u"Race";
    // The title is bound before the record is written, so that the record belongs to the title
    // with which the map is opened.
    Profile->BindTitle("Race");
    Profile->GameScores->Maps.Get(map->Identifier)->BestTime = 5000;
    CFastString message;
    const auto open = [&](const char* title) {
        // The same path is written again with another title. Information cached from the former
        // content would hide the change.
        MapInfoCache().ClearCache();
        map->TitleId = *title ? CMwId(title) : CMwId();
        const std::vector<u8> bytes = SaveFile(*map);
        Disk.Write("user/Maps/Mine.Map.Kvz", { reinterpret_cast<const char*>(bytes.data()), bytes.size() });
        Ask({ .Kind = EKind::PlayMap, .Wides = { Disk.Path + u"user\\Maps\\Mine.Map.Kvz" } });
        // Cleared right before the run, so that the log holds nothing but the searches of this
        // map.
        Platform.Log.clear();
        // Overwritten in each frame, so it ends up with the dialog of the last frame in which the
        // callback ran.
        return Run([&] { message = GetShown(Game->BasicDialogs->Dialogs); });
    };
    // A title left over from earlier. Opening a map has to clear it.
    Menus->TitleToLaunch.SetNod(new CMwNod);
    EXPECT_EQ(open("Race"), EMenuResult::PlayMap);
    EXPECT_EQ(Menus->SelectedChallengeInfo->BestTime, 5000u) << "otherwise, a slower run would count as a new record";
    EXPECT_EQ(Platform.Log, "find Race ");
    EXPECT_FALSE(Menus->TitleToLaunch) << "the menus would go back to the former title";

    // The action names another server for the records of this map. The game uses this server until the player is back
    // in the menus.
    CGameMasterServer server;
    Game->Game.MasterServer = &server;
    Ask({ .Kind = EKind::PlayMap,
          .Texts = { "http://a.b/upload" },
          .Wides = { Disk.Path + u"user\\Maps\\Mine.Map.Kvz", u"Ada's" } });
    EXPECT_EQ(Run(), EMenuResult::PlayMap);
    EXPECT_TRUE(Game->OfficialRunTerms->CustomEnabled);
    Run();
    EXPECT_FALSE(Game->OfficialRunTerms->CustomEnabled);
    // A map without a title is played without any search, so the log stays empty. A map whose
    // title cannot be found is not played, and the player gets a message instead.
    EXPECT_EQ(open(""), EMenuResult::PlayMap);
    EXPECT_EQ(Platform.Log, "");
    Platform.HasTitles = false;
    EXPECT_EQ(open("Race"), EMenuResult::None);
    EXPECT_EQ(message, "FrameMessage");
}

// Players open a map again and again if it has to wait, for example until a message is answered.
TEST_F(MenuPages, PlayOpenedMapsOnceEach)
{
    const auto open = [&](const CFastStringInt& name) {
        const CMwNodRef<CGameCtnChallenge> map = CMapFiles::MakeMap(ToUtf8(name).c_str(), name);
        map->TitleId = CMwId("Race");
        CSystemFid* const file = CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(name + u".Map.Kvz");
        // The map has to exist as a file before it is opened, because OpenFile receives just the
        // file.
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*file, *map));
        OpenFile(*Game, *file);
    };
    // Both kinds of dialogs are open before the first run, so the loop below can check that
    // playing a map closes them.
    Menus->ShowDialog(Menus->FindDialog("FrameDialogChooseEditor"));
    Menus->SystemDialogs = NewMenu("FrameDialogGraphicSettings:");
    Menus->ShowSystemDialog(Menus->FindSystemDialog("FrameDialogGraphicSettings"));
    // With no title, this link leads to a message, and the actions behind it have to wait until
    // the message is answered.
    const auto followLink = [&] { Game->OnLinkScore("ann:map:12:1F", {}); }; // no title is known for it
    followLink();
    bool isFirst = true;
    const auto answer = [&] {
        if (GetShown(Game->BasicDialogs->Dialogs) != "FrameMessage") return;
        // While the first message is open, the player opens Bay once, follows the link again and
        // opens Oasis three times. The flag keeps the message of the second link from opening
        // everything again.
        if (std::exchange(isFirst, false)) {
            open(u"Bay");
            followLink();
            for (int i = 0; i < 3; ++i) open(u"Oasis");
        }
        Press(Game->BasicDialogs->Dialogs, "ButtonOk");
    };
    // The maps are played in the order in which they were opened. Oasis was opened three times and
    // counts once, so the run after this loop finds nothing left to play.
    for (const char16_t* const name : { u"Bay", u"Oasis" }) {
        EXPECT_EQ(Run(answer, 20), EMenuResult::PlayMap);
        ASSERT_TRUE(Menus->SelectedChallengeInfo);
        EXPECT_EQ(Menus->SelectedChallengeInfo->Name, name);
        for (const auto& dialogs : { Menus->Dialogs, Menus->SystemDialogs })
            EXPECT_EQ(GetShown(dialogs), "") << "the dialog would stand over the race";
    }
    EXPECT_EQ(Run(), EMenuResult::None);
}

// The menus do not run while a question of the profile page is open, so they save the changes when they run again.
TEST_F(MenuPages, SaveAChangedProfileBeforeTheyFollowALink)
{
    Menus->Menus = NewMenu("FrameMain:\nFrameProfile2: Entry EntryNickName");
    Menus->ShowPage(EMenuPage::Profile);
    Frame();
    CControlBase& entry = *Find(Menus->Menus, "EntryNickName");
    ASSERT_TRUE(FocusControl(entry));
    // Nothing confirms the typed letter, so the name is complete only if the menus take over the
    // text of an entry that still has the focus.
    entry.OnInputEvent({ ::Input("_TextChar"), 'Z' }); // the player is still typing
    Game->OnLinkScore("ann:map:12:1F", CMwId("Race"));
    // The link has to wait. This run ends with SaveProfile, and the queued action gives its own
    // result only in the run after the page has been left.
    EXPECT_EQ(Run(), EMenuResult::SaveProfile);
    EXPECT_EQ(Menus->Part<CProfilePage>().GetPageContent().NickName, u"Z");
    Menus->CurrentPage = EMenuPage::Main;
    EXPECT_EQ(Run(), EMenuResult::TryScore);
}

TEST_F(MenuPages, KeepTheirBackgroundWhenNothingIsPlayed)
{
    CTestBackground background;
    Menus->Background = &background;
    Run();
    EXPECT_TRUE(background.IsEnabled);
    // The action is taken from the queue, but its title cannot be loaded. The background may be
    // switched off only once it is certain that something is played.
    Platform.IsLoadable = false;
    Ask({ .Kind = EKind::TryScore, .Title = CMwId("Race") });
    EXPECT_EQ(Run(), EMenuResult::None);
    EXPECT_TRUE(background.IsEnabled);
    Platform.IsLoadable = true;
    Ask({ .Kind = EKind::TryScore, .Title = CMwId("Race") });
    EXPECT_EQ(Run(), EMenuResult::TryScore);
    EXPECT_FALSE(background.IsEnabled);
    // The background is a local variable, so the menus must let go of it before the test ends.
    Menus->Background = nullptr;
}

// An open question closes with the menus if the program ends before the player has answered.
TEST_F(MenuPages, CloseAnOpenQuestionWhenTheirRoutineEnds)
{
    // Ends the routine at four different points. Without a single step nothing has run yet, so no
    // question is open. From the first step on, the question is there.
    for (int waits = 0; waits < 4; ++waits) {
        Ask({ .Kind = EKind::AddBuddy, .Texts = { "bob" } });
        const auto run = [](CMwNodRef<CGameCtnMenus> menus) -> CMwRoutine { co_await menus->DoMenus(); };
        CMwRoutine routine = run(Menus.Get());
        for (int i = 0; i < waits; ++i) EXPECT_TRUE(routine.Resume());
        EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), waits == 0 ? "" : "FrameAskYesNo");
        // Assigning an empty routine destroys the suspended one together with its local objects.
        // This alone has to close the dialog, since no further code of the routine runs.
        routine = {};
        EXPECT_EQ(GetShown(Game->BasicDialogs->Dialogs), "");
        EXPECT_EQ(Menus->MenuResult, EMenuResult::None);
        // After a round without any step, the action is still queued and would be added to that of
        // the next round.
        Game->PendingDrovaCodeActions.clear();
    }
}

TEST_F(MenuPages, AdvancedOptionsChangeThePlayerProfile)
{
    Menus->Menus = NewMenu("FrameProfileAdvanced: Button ButtonEnableChat, Button ButtonAutoConnect, Button "
                           "ButtonDisconnectAccount, Button ButtonAskOpponents");
    const CMwNodRef<CSystemConfig> config = new CSystemConfig;
    Game->Config = config;
    // Chat has to be on again after each change of title, although the button was pressed under
    // the title before. This fails if the page changes settings that the titles share.
    for (const char* const title : { "", "T1", "T2" }) { // each title has its own settings
        Profile->BindTitle(title);
        Menus->RunAction("MenuProfileAdvanced");
        EXPECT_TRUE(CanDisplayChat(*Game)) << title;
        Frame();
        Press(Menus->Menus, "ButtonEnableChat");
        EXPECT_FALSE(CanDisplayChat(*Game)) << title;
    }
    // This button belongs to the account settings and the next one to the profile itself, so
    // together with the chat button all three owners on the page are covered.
    Press(Menus->Menus, "ButtonAutoConnect");
    EXPECT_TRUE(Profile->AccountSettings->AutoConnect);
    Press(Menus->Menus, "ButtonAskOpponents");
    EXPECT_TRUE(Profile->AskOpponents);
    EXPECT_TRUE(Find(Menus->Menus, "ButtonAskOpponents")->GetIsVisible());
    EXPECT_TRUE(Find(Menus->Menus, "ButtonDisconnectAccount")->IsReadOnly) << "the player has none";
    Profile->AccountSettings->OnlineLogin = "ann";
    // The state of the button is worked out when the page opens, so the new login shows only after
    // the page is opened again.
    Menus->RunAction("MenuProfileAdvanced");
    EXPECT_FALSE(Find(Menus->Menus, "ButtonDisconnectAccount")->IsReadOnly) << "it may be gone";

    config->RefusesCustomData = true;
    Game->SetConfig(config.Get());
    Menus->RunAction("MenuProfileAdvanced");
    // Chat is already off under "T2" from the loop above. A press that got through would turn it
    // on, so the value false shows that the button is disabled.
    Press(Menus->Menus, "ButtonEnableChat");
    EXPECT_FALSE(Profile->GetGameSettings().EnableChat);
}

TEST_F(MenuPages, MainPageOffersSoloIfThereIsACampaignOrAMap)
{
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    // Without a title, the card for solo games would be shown in any case, and the test could not
    // tell the cases apart.
    Game->Game.Title = title.Get();
    // without a campaign, a playlist brings no card for solo games, because no code plays the playlist
    title->SoloPlaylistFid.Fid = new CSystemFidMemory;
    const CMwNodRef<CGameCtnCampaign> campaign = new CGameCtnCampaign;
    // The last round goes back to no campaign, to show that a card that was visible is hidden
    // again.
    for (const bool hasCampaign : { false, true, false }) {
        Game->OfficialCampaigns.clear();
        if (hasCampaign) Game->OfficialCampaigns.push_back(campaign);
        Menus->ShowPage(EMenuPage::Main);
        EXPECT_EQ(Find(Menus->Menus, "CardSolo")->GetIsVisible(), hasCampaign);
    }
    // Information made this way is no folder, so it counts as a map even though nothing else is
    // filled in.
    const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo; // the first one of the player
    MapInfoCache().AddToCache(*map);
    Menus->ShowPage(EMenuPage::Main);
    EXPECT_TRUE(Find(Menus->Menus, "CardSolo")->GetIsVisible());
    Game->Game.Title = nullptr;
}

TEST_F(MenuPages, LeadToTheServersOfFriends)
{
    const CMwNodRef<CGameCtnNetServerInfo> server = new CGameCtnNetServerInfo;
    server->SetServerHostName("home");
    // The menus take the server at the start of their run, before the main page could forget it,
    // and turn its host name into a request.
    Menus->Part<CMainPage>().PendingServer = server;
    EXPECT_EQ(Run(), EMenuResult::PlayAsAsked);
    EXPECT_EQ(Game->ServerRequest.Server, "home");
}

TEST_F(MenuPages, TitleDialogHasEitherALoadOrAnOkButton)
{
    Menus->Dialogs = NewMenu("FrameDialogDrovaTitle: Button ButtonLoad, Button ButtonOk, Button ButtonCancel");
    const auto isShown = [&](const char* button) { return Find(Menus->Dialogs, button)->GetIsVisible(); };
    auto& dialog = Menus->Part<CTitleDialog>();
    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    const auto answer = dialog.DialogDrovaTitle(*title, true);
    EXPECT_FALSE(isShown("ButtonOk"));
    Press(Menus->Dialogs, "ButtonLoad");
    EXPECT_EQ(*answer, 1u);
    // The same frame is used again, so the buttons hidden or shown by the first call have to be
    // set the other way round, not just left as they are.
    dialog.DialogDrovaTitle(*title, false);
    EXPECT_TRUE(isShown("ButtonOk"));
    EXPECT_FALSE(isShown("ButtonLoad") || isShown("ButtonCancel"));
}

// Needs no menus, because the function works on text alone. A bare word gives an empty text, a web
// address is enclosed in "$l" even with its scheme in capitals, text that already starts with "$h"
// stays as it is, and a path like "titles/x" is enclosed in "$h".
TEST(MenuLinks, FormatLinkTextMarksWebAndGameLinks)
{
    const std::pair<const char16_t*, const char16_t*> cases[] = {
        { u"home", u"" },
        { u"HTTP://a.b", u"$lHTTP://a.b$l" },
        { u"$habc", u"$habc" },
        { u"titles/x", u"$htitles/x$h" },
    };
    for (const auto& [address, text] : cases) EXPECT_EQ(FormatLinkText(address), text);
}

TEST_F(MenuPages, NetPagesShowDocumentsAndRunCommands)
{
    auto& pages = Menus->Part<CDrovalinkPages>();
    // Commands have to match exactly: "quit" and "0" are accepted, but "Quit", "00" and an empty
    // text are not.
    for (const char* command : { "quit", "back", "0" })
        EXPECT_TRUE(pages.RunCommand(CDrovalinkPages::kOfPlayer, command));
    for (const char* command : { "Quit", "00", "" })
        EXPECT_FALSE(pages.RunCommand(CDrovalinkPages::kOfPlayer, command));

    CTestPageHost host;
    host.Documents["http://h.x/home.xml"] = "<drovalink version='1'><quad action='menu_solo'/></drovalink>";
    Menus->Menus = NewMenu("FrameMenuCustom: Frame FrameDrovalinkPageContainer\nFrameMain:");
    EXPECT_TRUE(pages.ShowDrovalinkPage(CDrovalinkPages::kHome, u"http://h.x/home.xml"));
    EXPECT_EQ(GetPage(), "FrameMenuCustom");
    const auto& room = static_cast<const CControlFrame&>(*Find(Menus->Menus, "FrameDrovalinkPageContainer"));
    // The document does not have to be there at once. Four rounds of updates and frames give the
    // page time to load it and create its controls.
    for (int i = 0; i < 4; ++i) pages.Update(), Frame();
    EXPECT_FALSE(room.GetChilds().empty());
    pages.RunCommand(CDrovalinkPages::kHome, "menu_solo");
    EXPECT_EQ(Menus->MenuResult, EMenuResult::Solo);
    Menus->CleanAllPages();
    EXPECT_TRUE(room.GetChilds().empty());

    const CMwNodRef<CGameDrovaTitle> title = new CGameDrovaTitle;
    title->MenuMainDrovalinkUrl = "http://h.x/home.xml";
    Game->Game.Title = title.Get();
    Menus->Part<CMainPage>().PendingServer = new CGameCtnNetServerInfo;
    // The title names a document as its main page, so Home leads there instead of to the usual
    // page. This page has to forget the chosen server as well, which is the duty of each page that
    // serves as the main page.
    Menus->ShowPage(EMenuPage::Home);
    EXPECT_EQ(Menus->CurrentPage, EMenuPage::WebHome);
    EXPECT_FALSE(Menus->Part<CMainPage>().PendingServer) << "the main page forgets it";
    Game->Game.Title = nullptr;
    Menus->CleanAllPages();
}

TEST_F(MenuPages, CopyFilesFromElsewhereIntoTheCache)
{
    // Both files have the same name and come from different folders outside the user folder. The
    // second copy has to replace the first one in the cache. Otherwise the player would open the
    // former file under the new link.
    for (const char* const content : { "first", "second" }) {
        Disk.Write(std::string(content) + "/Mine.Map.Kvz", content);
        Game->LinkHandler->PendingWideLink = Disk.Path + Widen(content) + u"\\Mine.Map.Kvz";
        Game->OnPendingWideLink();
        EXPECT_EQ(Disk.Read("user/Cache/Mine.Map.Kvz"), content);
    }
}
