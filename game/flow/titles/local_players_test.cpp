// Several players at one computer, from the menus to their results.
#include "game/application/flow.h"
#include "game/application/maps/load.h"
#include "game/application/maps/running_map.h"
#include "game/application/maps/save.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/input_bindings.h"
#include "game/application/profiles/profiles.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/cameras/camera_custom.h"
#include "game/clips/clip_group.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/list_rows.h"
#include "game/play_actions.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/game_stats.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/replays/replay_record.h"
#include "game/resources.h"
#include "game/scores/player_scores.h"
#include "game/scores/scores.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/sdl/port.h"
#include "plug/skin/game_skin.h"
#include "script/traits/containers.h"
#include "tests/cards.h"
#include "tests/fixtures.h"
#include "tests/full_disk.h"
#include "tests/pad.h"
#include "tests/played_clip.h"
#include "tests/short_race.h"
#include "tests/shown_mode.h"
#include "tests/title_game.h"

#include <gtest/gtest.h>

namespace {

// A race in which pads drive by their first button.
class CPadRace : public CShortRace {
    // Goes over the devices that are connected at the time of this call, and names each pad by its
    // index `i` in that list. A pad that comes later gets no binding here, so tests plug in their
    // pads and run a few frames before the race begins.
    SInputActionMap* CreateActionMap(CInputPort& port) override
    {
        SInputActionMap* const map = CShortRace::CreateActionMap(port);
        for (u32 i = 0; i < port.ConnectedDevices.size(); ++i)
            if (const CInputDevice& device = *port.ConnectedDevices[i]; device.GetKind() == EInputDeviceKind::Pad)
                port.AddBinding(*map, Input("_Up"), i, device.FindObject(EInputObjectKind::Button, 0));
        return map;
    }
};

// Creates a CPadRace for each playground. ShareScreen relies on this when it casts the current
// playground without a check. A core that is passed in instead has to create a CPadRace or a class
// derived from it, as CPedalCore does.
class CPadCore : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CPadRace; }
};

// Ann is the player who starts the program, and Bob is the guest. The fixture keeps their profiles
// and the infos of two maps, all of which belong to one run of the program. Start drops them and
// finds them again, so a test must not keep its own pointers to them across Start.
struct LocalPlayers : testing::Test, STitleGame {
    explicit LocalPlayers(CMwNodRef<CGameDrovaTitleCore> core = new CPadCore) : STitleGame(std::move(core))
    {
        // Pages and Dialogs describe the frames that the menus get. They take effect when the
        // program starts, so a test that needs more controls first appends them and then calls
        // Start again.
        Pages += "\nFrameConfigureInputs: ListCard ListCardInputs"
                 "\nFrameSplitScreen: Button CardBack, Button ButtonContinue\nFramePlayChallenge2: Button CardBack";
        // Both maps have to be on the disk before Start, which builds the campaign from their
        // folder and looks them up by name.
        for (const char16_t* const map : { u"Cup\\A\\Bay", u"Cup\\A\\Oasis" }) Environment.SaveRaceMap(map);
        Start(u"Ann");
        // Start finds no Bob on the first run. Later, it finds him if the test has quit before, as
        // his profile is on the disk then. Tests that start anew without Quit create him again.
        Bob = CreatePlayerProfile(*Game, u"Bob");
    }
    // Close is called here, while the members of this class still exist, so that their nodes are
    // released before the game is closed.
    ~LocalPlayers() override { Close(); }

    // Starts the program for this player.
    void Start(const char16_t* player)
    {
        // The nodes of the former run have to go before Open begins the next one.
        Forget();
        PlayerName = player;
        Open();
        CSystemFids* const maps = CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\Cup\\");
        // Takes the maps under Maps\Cup, thus Bay and Oasis, as the title's campaign. Maps saved
        // elsewhere do not belong to it.
        Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(maps, {}, Title->Id);
        // Throws because Start also runs in the constructor of the fixture, where the fatal
        // assertions of the test library cannot be used.
        if (!Launch()) throw std::runtime_error(GetState());
        Ann = FindPlayerProfile(*Game, "ann");
        // Null if Bob has no profile on the disk.
        Bob = FindPlayerProfile(*Game, "bob");
        Bay = MapInfoCache().FindByStrippedName(u"Bay");
        Oasis = MapInfoCache().FindByStrippedName(u"Oasis");
    }
    void Close()
    {
        Forget();
        STitleGame::Close();
    }
    void Forget()
    {
        Title->GeneratedCampaign = {};
        Bay = Oasis = {};
        Ann = Bob = {};
    }
    // Null if the player has no scores at all or none on this map, so callers have to check the
    // result.
    static const SGamePlayerMapScore* FindRecord(const CGamePlayerProfile& player, const CGameCtnChallengeInfo& map)
    {
        return player.GameScores ? player.GameScores->Maps.Find(map.MapIdent.Id) : nullptr;
    }
    // Looks only at the map that the member Oasis refers to. Tests swap Bay and Oasis to let this
    // method, PlayHotSeat and ShareScreen all work with the other map. Without a time, the result
    // is kNoScore, which is why tests can write "less than kNoScore" for "has arrived".
    u32 GetRecord(const CGamePlayerProfile& player) const
    {
        const SGamePlayerMapScore* const score = FindRecord(player, *Oasis);
        return score ? score->BestTime : kNoScore;
    }
    // The result is a second profile, apart from the one in memory. It shows what has reached the
    // disk up to now, and not what the program still intends to save.
    CMwNodRef<CGamePlayerProfile> ReadFileOf(const std::string& player) const // reads the saved profile
    {
        const std::string file = Environment.Files.Disk.Read("user/Config/" + player + ".Profile.Kvz");
        return LoadFile<CGamePlayerProfile>({ file.begin(), file.end() });
    }
    u32 GetSavedRecord(const std::string& player) const
    {
        // A profile that cannot be read counts as one without a time.
        const auto saved = ReadFileOf(player);
        if (!saved) return kNoScore;
        // A profile that comes straight from its file has not been bound to the title yet, unlike
        // those that the running program holds.
        saved->BindTitle(Title->GetTitleId());
        return GetRecord(*saved);
    }
    // Runs the game until the message that calls a player to the computer is shown. The text has
    // to be the name alone. A warning of a full disk would stay in the way until the wait fails,
    // so DriveInTurn uses RunWithWarnings first.
    bool IsCalled(const char* name)
    {
        return RunUntil([&] { return GetDialog() == "FrameMessage" && GetMessage() == name; });
    }
    // Does not only ask but runs the game until the menus are back. Tests also use it to let the
    // rest of a turn or a race go by.
    bool IsInMenus()
    {
        return RunUntil([&] { return !Game->CurrentPlayground && Game->Menus->Menus->IsDisplayed; });
    }
    // The settings are written into Ann's profile, so she has to be the current player. Tests that
    // have switched to somebody else switch back to her first. When this returns, no turn has
    // begun: BeginTurn has to follow for the first player.
    void PlayHotSeat(u8 mode, u32 rounds = 2)
    {
        Ann->HotSeat.Players = Turns;
        Ann->HotSeat.Mode = mode;
        Ann->HotSeat.Rounds = rounds;
        Ann->HotSeat.Time = 8000;
        Game->Menus->CurrentPage = EMenuPage::HotSeat;
        ChooseMap(Oasis);
    }
    // Runs an action of the menu over the game, and answers "Yes" to the question that follows.
    void Confirm(const char* action)
    {
        Press(SDL_SCANCODE_ESCAPE);
        Do(action);
        // If this fails, only Confirm is left, and the calling test goes on. The same holds for
        // the assertions in BeginTurn, DriveInTurn and DriveTogether.
        ASSERT_EQ(GetDialog(), "FrameAskYesNo");
        Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
        Frames(10);
    }
    void BeginAnew() { Confirm("DialogInGameMenu_OnRestart"); }
    // Waits for the call of this player, however long the former turn still takes, and confirms
    // it. The player can drive after that.
    void BeginTurn(const char* name)
    {
        ASSERT_TRUE(IsCalled(name)) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        Frames(5);
    }
    // Walks through the pages as players would: from the choice of controls to the split screen,
    // then to the page of maps, and into the race on Oasis. Pads and the choice of devices have to
    // be settled before. The reference that is returned is only good until this race is left.
    CPadRace& ShareScreen()
    {
        Game->Menus->ShowPage(EMenuPage::SplitScreenControls);
        for (const char* const next : { "FrameSplitScreen", "FramePlayChallenge2" }) {
            Answer(Game->Menus->Menus, "ButtonContinue");
            EXPECT_EQ(GetPage(), next);
        }
        Game->Menus->SelectedChallengeInfo = Oasis;
        Choose(EMenuResult::PlayMap);
        if (!RunWithWarnings([&] { return IsIn(CGameSwitcher::EMode::Playground); }))
            throw std::runtime_error(GetState());
        Frames(5);
        return static_cast<CPadRace&>(*Game->CurrentPlayground);
    }

    // Runs until `isDone`, and closes warnings of a full disk meanwhile.
    template <class F> bool RunWithWarnings(F isDone)
    {
        // In a frame in which a warning is shown, the warning is closed and the condition is not
        // asked at all. It is asked again once no warning is in the way, so `isDone` may itself
        // look for a dialog.
        return RunUntil([&] {
            const bool isWarning = GetDialog() == "FrameMessage" && GetMessage().starts_with("Warning!");
            if (isWarning) Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
            // Stays true once a warning has been seen. A test that wants to know about a later one
            // has to reset it.
            IsWarned |= isWarning;
            return !isWarning && isDone();
        });
    }
    // Waits for the player's first time on Oasis. If the player already had one, the wait would
    // end at once and nothing would be driven, so each player needs a map without a time.
    void DriveInTurn(const char* name, const CGamePlayerProfile& player)
    {
        // BeginTurn cannot close warnings. They are cleared away here, so that it finds the call
        // of the player already shown.
        ASSERT_TRUE(RunWithWarnings([&] { return GetDialog() == "FrameMessage" && GetMessage() == name; }))
            << GetState();
        BeginTurn(name);
        Key(SDL_SCANCODE_UP, true);
        ASSERT_TRUE(RunWithWarnings([&] { return GetRecord(player) != kNoScore; })) << GetState();
        Key(SDL_SCANCODE_UP, false);
    }
    // Ann drives with the arrow key and Bob with the pad until both have a time on Oasis. As in
    // DriveInTurn, the map must be new to them, or the wait ends too early.
    void DriveTogether()
    {
        // The pad is unplugged when the method returns, so its button need not be released. The
        // frames that follow let the program find it before the race creates its bindings.
        const SPad pad;
        Frames(5);
        ShareScreen();
        Key(SDL_SCANCODE_UP, true);
        pad.SetButton(0, true);
        const auto isThere = [&](const auto& each) { return GetRecord(*each.Profile) != kNoScore; };
        const auto players = Game->Flow->SplitScreen.Players;
        ASSERT_TRUE(RunWithWarnings([&] { return std::ranges::all_of(players, isThere); })) << GetState();
        Key(SDL_SCANCODE_UP, false);
    }
    // Like IsInMenus, but for tests with a full disk, where a warning may come up on the way back.
    bool ComesBack()
    {
        return RunWithWarnings([&] { return !Game->CurrentPlayground && Game->Menus->Menus->IsDisplayed; });
    }

    // Set by Start and released by Forget.
    CMwNodRef<CGameCtnChallengeInfo> Bay, Oasis;
    CMwNodRef<CGamePlayerProfile> Ann, Bob;
    // The logins of the players in the order of their turns. PlayHotSeat copies them into Ann's
    // settings. The places that are not needed stay empty.
    std::array<CFastString, 8> Turns = { "ann", "bob" };
    bool IsWarned = false;
};

// The accelerator of the cars in CPedalRace. It has two keys, so that two players can share a keyboard.
const SInputDesc kPedal{ .Name = "Accelerate", .DeviceIndex = 0, .ObjectIndex = 0x201 };
// Takes the gas from the same GetInputState that the tests ask, so what a test sees for a player
// is what moves that player's car. The gas is either off or full.
class CPedalRace : public CPadRace {
    void MovePlayers() override
    {
        for (const auto& driver : Drivers) driver->Car->SetInputGas(GetInputState(*driver, &kPedal).Value != 0);
    }
};
class CPedalCore : public CGameDrovaTitleCore {
    void Attach(CGameDrovaSphere& app) override
    {
        CGameDrovaTitleCore::Attach(app);
        // Called with one device at a time. On a keyboard, the arrow key gets the number 0 and W
        // the number 1. Without pads, the first player drives with the keys of number 0 and the
        // second one with those of number 1. Devices that are neither pad nor keyboard get
        // nothing.
        const auto bind = [](CInputBindingsConfig& keys, const CInputDevice& device) {
            if (device.GetKind() == EInputDeviceKind::Pad)
                keys.Bind(&kPedal, device, 0, device.FindObject(EInputObjectKind::Button, 0));
            if (device.GetKind() != EInputDeviceKind::Keyboard) return;
            keys.Bind(&kPedal, device, 0, SInputKey("UP"));
            keys.Bind(&kPedal, device, 1, SInputKey("W"));
        };
        // The set is registered under the name that GetPlayBindingSet returns. Tests ask a profile
        // for its bindings by the same name, "Pedals", so both must stay equal.
        RegisterInputBindingSet(app, { GetPlayBindingSet(), "PlaygroundCommon", 1,
                                       [](CInputBindingsConfig& keys) { keys.AddAction(&kPedal); }, bind });
    }
    const char* GetPlayBindingSet() const override { return "Pedals"; }
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CPedalRace; }
};
struct LocalPedals : LocalPlayers {
    LocalPedals() : LocalPlayers(new CPedalCore) {}
    // Starts the game anew, with the dialog in which players choose their devices.
    void StartWithDevices()
    {
        // Has to be added before Start, which builds the dialogs.
        Dialogs += "\nFrameDialogChooseInputDevice: Button ButtonCancel";
        Devices->Id = CMwId("GridCollection");
        // Called in the course of Start, when the menus exist already, because the grid is put
        // into one of their dialogs. The card type gives each device a card with the button that
        // LetAnnTake needs.
        OnCreate = [&] {
            const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
            type->Name = "InputDevice";
            type->CardTemplate = NewCard({ "ButtonSelection" }).Get();
            const CMwNodRef<CGameResources> resources = new CGameResources;
            resources->GeneralCardManager = new CGameControlCardManager;
            resources->GeneralCardManager->DataTypes.push_back(type);
            Game->SetResources(resources.Get());
            Game->Menus->FindDialog("FrameDialogChooseInputDevice")->AddControl(*Devices);
        };
        Start(u"Ann");
        Bob = CreatePlayerProfile(*Game, u"Bob");
    }
    // Chooses a device for the first screen by the number of its card. The keyboard has card 0,
    // and the pads follow in the order in which they were plugged in: with two pads, 2 is the
    // second one. Call it after the pads have been found and before ShareScreen.
    void LetAnnTake(u32 device)
    {
        Do("MenuSplitScreenControls_OnScreen1");
        ASSERT_TRUE(FocusControl(*FindControlByName(Devices->GetCard(device), "ButtonSelection")));
        Do("DialogChooseInputDevice_OnCardSelected");
    }

    // Created once for the fixture, while the dialog that holds it is made anew by each start.
    const CMwNodRef<CGameControlGridCard> Devices = CreateControl<CGameControlGridCard>();
};

} // namespace

TEST_F(LocalPedals, KeyBindingsAreListedAndSaved)
{
    // Opens the page anew on each call, so the row shows the bindings of that moment. It joins the
    // name of the action and its keys.
    const auto listed = [&] {
        Do("MenuConfigureInputs");
        const auto row = Member<CControlListItems>(*Game->Menus, "InputsList_Actions").at(0);
        return ToUtf8(row->StrInt1 + u": " + row->StrInt2);
    };
    EXPECT_EQ(listed(), "Accelerate: Up, W");
    // In the first round, Ann drives with the arrow key. The end of that round gives her J
    // instead, with which she drives in the second round. Bob keeps W.
    for (const SDL_Scancode first : { SDL_SCANCODE_UP, SDL_SCANCODE_J }) {
        ShareScreen();
        for (const SDL_Scancode key : { first, SDL_SCANCODE_W }) Key(key, true);
        // The race ends when both cars have arrived, so coming back to the menus means that both
        // keys work.
        ASSERT_TRUE(IsInMenus()) << GetState();
        for (const SDL_Scancode key : { first, SDL_SCANCODE_W }) Key(key, false);
        for (const auto& player : { Ann, Bob }) EXPECT_LT(GetRecord(*player), kNoScore) << player->ProfileName;
        const CInputDevice& keyboard = *Input->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
        // The keys of both players at one keyboard come from Ann's bindings. Only number 0 is
        // changed here, which leaves Bob's key alone.
        const auto keys = Ann->GetInputBindings("Pedals", false);
        keys->Unbind(&kPedal, keyboard.InstanceId, 0);
        keys->Bind(&kPedal, keyboard, 0, SInputKey("J"));
    }
    ASSERT_TRUE(Quit()) << GetState();
    Start(u"Ann");
    // W comes first although J has the number 0, since the list does not go by these numbers.
    EXPECT_EQ(listed(), "Accelerate: W, J") << "the next day";
}

// Ann has taken the pad, so all keys are Bob's, also those of a second player at the keyboard.
TEST_F(LocalPedals, AllKeysBelongToThePlayerWithTheKeyboard)
{
    StartWithDevices();
    const SPad pad;
    // Card 1 is the only pad, as card 0 is the keyboard. Bob, in the second seat, is left with the
    // keyboard.
    LetAnnTake(1);
    const CPadRace& race = ShareScreen();
    for (const SDL_Scancode key : { SDL_SCANCODE_UP, SDL_SCANCODE_W }) {
        Key(key, true);
        Frames(3);
        // Otherwise the arrow key would be number 0 and so belong to the first player. Here both
        // keys must reach player 1, who is Bob, and none may reach Ann.
        for (const u32 player : { 0, 1 })
            EXPECT_EQ(race.GetInputState(*race.Players[player], &kPedal).Value != 0, player == 1) << key;
        Key(key, false);
        Frames(3);
    }
}

TEST_F(LocalPedals, ArrowKeysFlyTheFirstCameraIfBothPlayersHavePads)
{
    StartWithDevices();
    const SPad bobs, anns;
    Frames(5);
    // Card 2 is the pad that was plugged in second, so the first one is left for Bob.
    LetAnnTake(2);
    ShareScreen();
    Press(SDL_SCANCODE_7);
    Frames(3);
    const auto getPlace = [&] { return Game->GameCamera->SceneCamera->GetLocation().Transl; };
    // No button of a pad is held during the test, so the cars stand still, and the camera cannot
    // move by following one.
    const GmVec3 before = getPlace();
    Key(SDL_SCANCODE_UP, true);
    Frames(50);
    Key(SDL_SCANCODE_UP, false);
    EXPECT_GT(Length(getPlace() - before), 1);
}

// Ann has the keyboard, but may also drive with the spare pad.
TEST_F(LocalPedals, ASparePadIsForWhoeverNeedsItFirst)
{
    CreatePlayerProfile(*Game, u"Carl");
    WriteMember(*Game->Menus, "SplitScreen_3Players", true);
    // The order in which the pads are plugged in matters: the first two go to Bob and Carl, who
    // sit in seats 1 and 2, and the other two belong to nobody yet. Bob's and Carl's are pointers
    // so that the test can unplug them by setting them to null.
    auto bobs = std::make_unique<SPad>(), carls = std::make_unique<SPad>();
    const SPad spare, other;
    Frames(5);
    const CPadRace& race = ShareScreen();
    const auto isDriving = [&](u32 player) { return race.GetInputState(*race.Players[player], &kPedal).Value != 0; };
    bobs = nullptr;
    // Held until the end of the test. Whoever drives by it at a given moment is the one who has
    // the spare pad.
    spare.SetButton(0, true);
    Frames(5);
    EXPECT_TRUE(!isDriving(0) && isDriving(1)) << "Bob has lost his";
    // Plugging his pad in again is not enough. Bob keeps the spare one until he presses a button
    // on his own.
    bobs = std::make_unique<SPad>();
    Frames(5);
    EXPECT_TRUE(!isDriving(0) && isDriving(1)) << "Bob still has it in his hands";
    // Now Bob drives with his own pad, which frees the spare one. Its button is still held, so it
    // moves Ann's car at once.
    bobs->SetButton(0, true);
    Frames(5);
    EXPECT_TRUE(isDriving(0) && isDriving(1)) << "Ann need not take the keyboard";
    // Bob is without a pad again, but cannot get the spare one back, because Ann has it now. He
    // needs the pad `other`.
    bobs = nullptr;
    Press(SDL_SCANCODE_UP);
    Frames(5);
    EXPECT_TRUE(isDriving(0) && !isDriving(1)) << "Ann goes on with it, though she has touched a key";
    other.SetButton(0, true);
    Frames(5);
    EXPECT_TRUE(isDriving(0) && isDriving(1)) << "Bob has found another one";
    carls = nullptr;
    bobs = std::make_unique<SPad>();
    // A new pad starts with its button released. Pressing it brings Bob back to his own pad, and
    // `other`, which is still held, passes to Carl, who has just lost his.
    bobs->SetButton(0, true);
    Frames(5);
    EXPECT_TRUE(isDriving(1) && isDriving(2)) << "Bob has handed it to Carl";
}

// Bob's pad falls asleep between two races. Ann drives with the keyboard, and later with another pad.
TEST_F(LocalPedals, ASleepingPadKeepsItsDriver)
{
    std::vector<std::unique_ptr<SPad>> pads; // the first one is Bob's
    // The first round has one pad, so only Bob's is tried. The second round adds a pad for Ann,
    // and Bob's pad comes back as the last one to be plugged in. The order of the devices has then
    // changed, and both must still find their drivers.
    while (pads.size() < 2) {
        pads.push_back(std::make_unique<SPad>());
        Frames(5);
        ShareScreen();
        // No menu over the game has been added to Dialogs here, so Escape leaves the race at once.
        // In tests with FrameDialogInGameMenu, Escape opens that menu, and leaving takes
        // DialogInGameMenu_OnQuit as well.
        Press(SDL_SCANCODE_ESCAPE);
        // Taken away before the race starts, so that the race begins without a pad for Bob.
        pads[0] = nullptr;
        const CPadRace& race = ShareScreen();
        Press(SDL_SCANCODE_W); // Ann may hit a key that is Bob's while he has no pad
        pads[0] = std::make_unique<SPad>();
        for (size_t i = 0; i < pads.size(); ++i) {
            Frames(5);
            pads[i]->SetButton(0, true);
            Frames(5);
            for (const u32 player : { 0, 1 })
                EXPECT_EQ(race.GetInputState(*race.Players[player], &kPedal).Value != 0, player != i);
            pads[i]->SetButton(0, false);
        }
        Press(SDL_SCANCODE_ESCAPE);
    }
}

TEST_F(LocalPlayers, TakeTurns)
{
    // PlayHotSeat asks for two rounds by default, hence the four turns below.
    PlayHotSeat(Ann->HotSeat.Mode); // in the mode of a new profile, everybody can finish
    for (const char* const name : { "Ann", "Bob", "Ann", "Bob" }) {
        BeginTurn(name);
        EXPECT_EQ(ToUtf8(Game->Game.LocalPlayer->Name), name);
        Key(SDL_SCANCODE_UP, true);
        // A turn ends with the call of the next player. After the last turn no call comes: the
        // first wait then runs out, and IsInMenus decides whether the game has ended as it should.
        ASSERT_TRUE(RunUntil([&] { return Game->CurrentPlayground && Game->BasicDialogs->IsDialogShown(); }) ||
                    IsInMenus())
            << GetState();
        Key(SDL_SCANCODE_UP, false);
    }
    ASSERT_TRUE(IsInMenus()) << GetState();
    // Each turn makes its player the current one. After the game it has to be Ann again, who
    // started the program.
    EXPECT_EQ(Game->Game.Profile.Get(), Ann.Get());
    for (const auto& player : { Ann, Bob }) {
        // Two bounds make sure that there is a real time: without one, the value would be kNoScore
        // and exceed the upper bound.
        EXPECT_GT(GetRecord(*player), 500u) << player->ProfileName;
        EXPECT_LT(GetRecord(*player), 10000u) << player->ProfileName;
        EXPECT_GT(player->TotalPlayTime, 0u) << player->ProfileName;
    }
}

// Players may drive as often as they can within their time. The game only ends earlier if a player leaves.
TEST_F(LocalPlayers, MayRaceAgainUntilTheirTimeIsUp)
{
    const auto getView = [&] { return Game->CurrentPlayground->GetCameraSet()->GetCurrentCam()->Id; };
    PlayHotSeat(0);
    BeginTurn("Ann");
    Press(SDL_SCANCODE_2);
    // Ann does not drive at all. This waits until her time has run out and Bob is called.
    BeginTurn("Bob");
    EXPECT_NE(getView(), kCameraFirstPerson) << "Ann has chosen it";
    Press(SDL_SCANCODE_2);
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(RunUntil([&] { return GetRecord(*Bob) != kNoScore; })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    // Gives the game some frames to end the turn by mistake after Bob's arrival.
    Frames(20);
    ASSERT_TRUE(Game->CurrentPlayground && !Game->BasicDialogs->IsDialogShown())
        << "it is still the same player's turn";
    // The view that Bob has chosen outlasts the start of his next attempt.
    EXPECT_EQ(getView(), kCameraFirstPerson);
    EXPECT_EQ(GetRecord(*Ann), kNoScore);
    // Nobody leaves here. The wait lasts until the rest of Bob's time is over.
    ASSERT_TRUE(IsInMenus()) << GetState();
    PlayHotSeat(0);
    BeginTurn("Ann");
    Press(SDL_SCANCODE_ESCAPE);
    // Ann leaves during the first turn, and Bob is not called any more. Retiring, in the next
    // test, only ends the turn.
    EXPECT_TRUE(IsInMenus()) << GetState();
}

TEST_F(LocalPlayers, RetireOnlyFromTheirOwnTurn)
{
    Dialogs += "\nFrameDialogInGameMenu: Button ButtonRetire";
    Start(u"Ann");
    Bob = CreatePlayerProfile(*Game, u"Bob");
    PlayHotSeat(0);
    BeginTurn("Ann");
    Press(SDL_SCANCODE_ESCAPE);
    Do("DialogInGameMenu_OnRetire");
    EXPECT_TRUE(IsCalled("Bob")) << GetState();
}

// The car got its skin after Bob had last played.
TEST_F(LocalPlayers, EachGetASkinOnASplitScreen)
{
    // Bob's profile has to be on the disk before the car gets a skin, so that it knows of none
    // when it is read again.
    ASSERT_TRUE(SavePlayerProfile(*Bob) && Quit()) << GetState();
    Car->Skin = new CPlugGameSkin;
    Car->Skin->DirName = "Vehicles\\Car";
    Car->Skin->AddEntry(nullptr, "Diffuse", ClassIdOf<CPlugFileImg>);
    Environment.Files.Disk.Write("user/Skins/Vehicles/Car/Red.tga", "Red");
    Start(u"Ann");
    const SPad pad;
    Frames(5);
    // Keeps the replay by itself, apart from the race. Each of its two ghosts belongs to one
    // driver.
    const CMwNodRef<CGameCtnReplayRecord> replay = ShareScreen().ReplayRecord;
    ASSERT_EQ(replay->Ghosts.size(), 2u);
    for (const auto& ghost : replay->Ghosts) EXPECT_EQ(ghost->Driver.Skins.size(), 1u);
}

// All pads have the same dead zone, so it must be large enough for Bob's worn stick.
TEST_F(LocalPlayers, ShareTheLargestDeadZoneOnASplitScreen)
{
    constexpr s32 kMiddle = 32767, kBelowHalf = 16000;
    // Only Bob's profile is changed. ShapeAxis is a static function without a player or a pad
    // among its arguments, so the value it uses is shared by all of them.
    Bob->Get<CGamePlayerProfileChunk_VehiclesSettings>()->GetVehicle(Car->Ident).AnalogDeadZone = 0.5f;
    const SPad pad;
    Frames(5);
    ShareScreen();
    // The stick is 16000 of 32767 away from the middle, which is about 0.49 and so just within the
    // dead zone of 0.5. The result has to be zero.
    EXPECT_EQ(CInputPortDx8::ShapeAxis(kMiddle - kBelowHalf), 0);
}

TEST_F(LocalPlayers, DriveTheirOwnCarsOnASplitScreen)
{
    const SPad pad;
    Frames(5);
    CPadRace& race = ShareScreen();
    ASSERT_EQ(race.Players.size(), 2u);
    ASSERT_EQ(race.GameTerminals.size(), 2u);
    // Screen `i` must belong to player `i`, because the checks below use one index for both.
    for (u32 i = 0; i < 2; ++i) EXPECT_EQ(race.GameTerminals[i]->ControlledPlayer.Get(), race.Players[i].Get());
    const auto placeOf = [&](u32 player) { return race.Drivers[player]->Car->GetLocationPtr()->Transl; };

    const GmVec3 starts[] = { placeOf(0), placeOf(1) };
    // The pad is Bob's, so only car 1 may drive off. The limit of 2 leaves room for small
    // movements of Ann's waiting car.
    pad.SetButton(0, true);
    Frames(100);
    EXPECT_LT(Length(placeOf(0) - starts[0]), 2);
    EXPECT_GT(Length(placeOf(1) - starts[1]), 2);
    const auto eyeOf = [&](u32 screen) {
        return race.GameTerminals[screen]->GameCamera->SceneCamera->GetLocation().Transl;
    };
    for (u32 i = 0; i < 2; ++i) {
        // Bob's car has left the start by now. A camera that followed the wrong car would be too
        // far away from its own.
        EXPECT_LT(Length(eyeOf(i) - placeOf(i)), 12) << i;
        EXPECT_TRUE(race.GameTerminals[i]->GameCamera->SceneCamera->GetIsActive()) << i;
    }
    // The pad's button is still held, so both drive now. Ann starts 100 frames after Bob, and her
    // time must therefore be the longer one.
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(IsInMenus()) << GetState();
    Key(SDL_SCANCODE_UP, false);
    EXPECT_LT(GetRecord(*Bob), GetRecord(*Ann));
    EXPECT_LT(GetRecord(*Ann), kNoScore);
    // The guest's player info is removed after the race, and only that of the local player stays.
    EXPECT_EQ(Game->Network->PlayerInfos.size(), 1u);
}

namespace {

// A race for two, with a table of scores that shows names and times.
struct LocalScores : LocalPlayers {
    LocalScores()
    {
        // The labels are added to the model of the card from which the table makes its rows, so
        // each row gets a name and a score.
        const auto card = static_cast<CControlContainer*>(Member<CMwNod*>(Table, "CardModelPlayer"));
        const auto score = CreateControl(ClassIdOf<CControlLabel>);
        score->Id = CMwId("LabelScore");
        card->AddControl(*score);
        for (const auto& part : card->GetChilds()) part->SetSize({ 0.2f, 0.1f });
        Frames(5); // finds the pad
    }
    // Lets only Bob drive, whose ghost is the second one, and notes in Shown what the table must
    // contain. The race goes on, as Ann has not moved. The table must be hidden until somebody
    // arrives.
    void LetBobArrive(CPadRace& race)
    {
        Frames(20);
        EXPECT_FALSE(Table.GetIsVisible());
        Pad.SetButton(0, true);
        // The ghost is kept by a reference of its own. Its time stays unknown until Bob crosses
        // the finish.
        const CMwNodRef<CGameCtnGhost> run = race.ReplayRecord->Ghosts[1];
        ASSERT_TRUE(RunUntil([&] { return run->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown; })) << GetState();
        Pad.SetButton(0, false);
        Frames(5);
        // Bob comes first, with his time. Ann has none, so her label is hidden and adds nothing.
        // Read puts one space after each visible label, which explains the one at the end.
        Shown = "Bob " + FormatScoreValue(run->Result.RaceTime, true) + " Ann ";
    }
    std::string Read()
    {
        std::string seen;
        std::vector<CControlBase*> labels;
        Table.CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
        for (CControlBase* const label : labels)
            if (!label->IsActuallyHidden()) seen += ToUtf8(static_cast<CControlLabel*>(label)->Label) + " ";
        return seen;
    }
    void HoldTab(bool isHeld) { Key(SDL_SCANCODE_TAB, isHeld), Frames(3); }

    const SPad Pad;
    // The order of these members matters, because they are initialised from top to bottom: Root is
    // taken from Screen, and Table is searched in Root.
    const CMwNodRef<CScene2d> Screen = SPlayedGame<>::MakeScreen();
    CControlFrame& Root = static_cast<CControlFrame&>(*Screen->GetInterfaceRoot());
    CControlContainer& Table = *FindNamed<CControlContainer>(&Root, "FrameScores");
    std::string Shown; // what the table should show
};

} // namespace

// Once Bob has arrived, the table of scores hangs where the players have chosen, until the race ends.
TEST_F(LocalScores, HangWhereThePlayersHaveChosen)
{
    Game->SetResources(CMwNodRef<CGameResources>(new CGameResources).Get());
    Game->Resources->RaceInterfaceFid.Fid = &Environment.Files->GetDataFolder()->AddFid(u"Race.Scene2d.Kvz");
    // Attaches the screen to the file entry, so the game takes this very object as its race
    // interface, and the test can look at the table through its own references.
    Game->Resources->RaceInterfaceFid.Fid->AttachNod(*Screen);
    Root.Box = { {}, { 1, 1, 0 } };
    // Keeps the box that has just been set, since the corners below are computed from it.
    Root.IsBoxFromContent = false;
    Table.Layout = new CControlLayout; // aligns the table in other games
    // The place among the children and the layout are what the split screen changes and has to put
    // back afterwards.
    const auto getPlace = [&] { return std::pair(Root.GetChildPlace(Root.FindIndex(&Table)), Table.Layout); };
    const auto usualPlace = getPlace();
    using enum CHmsZoneOverlay::EAdaptRatio;
    const struct {
        const char* Button;
        SHmsNat2 Window;
        CHmsZoneOverlay::EAdaptRatio AdaptRatio;
        GmVec2 Corner; // of the screen and the table; x grows to the left
    } cases[] = {
        { "SplitScreen_ScoreLeft", { 640, 480 }, None, { 1, 1 } },
        { "SplitScreen_ScoreRight", { 1600, 900 }, ReSizeX, { -16 / 9.f, 1 } },
        { "SplitScreen_ScoreLeft", { 640, 480 }, ReSizeY, { 1, 0.75f } },
    };
    for (const auto& [button, window, adaptRatio, corner] : cases) {
        SCOPED_TRACE(adaptRatio);
        // The size of the window and the way it is adapted have to be set before the race places
        // the table.
        Viewport.Device.WindowSize = window;
        Screen->GetZone()->AdaptRatio = adaptRatio;
        Game->Menus->ShowPage(EMenuPage::SplitScreenControls);
        WriteMember(*Game->Menus, button, true);
        LetBobArrive(ShareScreen());
        EXPECT_EQ(Read(), Shown);
        const GmBoxAligned box = Table.ComputeBox().Transform(Table.GetLocation());
        // A table on the left touches the edge with its largest x, and a table on the right with
        // its smallest, because x grows to the left.
        EXPECT_NEAR(corner.x > 0 ? box.Max().x : box.Min().x, corner.x, 1e-4f);
        EXPECT_NEAR(box.Max().y, corner.y, 1e-4f);
        // Once Bob has arrived, the key works the other way round: it hides the table as long as
        // it is held.
        HoldTab(true);
        EXPECT_FALSE(Table.GetIsVisible()) << "the table may hide the road";
        HoldTab(false);
        EXPECT_TRUE(Table.GetIsVisible());
        // Ann's arrival ends the race, and with it the time during which the table is moved.
        Key(SDL_SCANCODE_UP, true);
        ASSERT_TRUE(IsInMenus()) << GetState();
        Key(SDL_SCANCODE_UP, false);
        EXPECT_EQ(getPlace(), usualPlace) << "for a race alone";
    }
}

// A mode may let the players drive several rounds on one map, and the table would hide the road.
TEST_F(LocalScores, AreShownOnDemandInAMode)
{
    // The script keeps running until the end of the match is requested, so no arrival ends the
    // game by itself.
    OnCreate = [this] {
        UseModeScript(*this, *Screen, "main() { RequestLoadMap(); while (!MatchEndRequested) yield; }");
    };
    Start(u"Ann");
    Bob = CreatePlayerProfile(*Game, u"Bob");
    LetBobArrive(ShareScreen());
    // Unlike in a plain race, Bob's arrival does not bring up the table. Here the key shows it.
    EXPECT_FALSE(Table.GetIsVisible());
    HoldTab(true);
    EXPECT_EQ(Read(), Shown);
    HoldTab(false);
}

TEST_F(LocalPlayers, GoOnToTheNextMapTogether)
{
    const SPad pad;
    Frames(5);
    Config->InputsCaptureKeyboard = true;
    ShareScreen();
    EXPECT_TRUE(Window.IsKeyboardGrabbed);
    // Oasis is being played already, so Bay is the one that follows.
    Game->Flow->Playlist = { Oasis, Bay }; // the maps that the players have marked
    Key(SDL_SCANCODE_UP, true);
    pad.SetButton(0, true);
    // The first map would meet the condition on the mode of the switcher too, so the name of the
    // map is needed to tell that the next one has begun. In each frame without a playground, the
    // keyboard must be free.
    EXPECT_TRUE(RunUntil([&] {
        if (!Game->CurrentPlayground) EXPECT_FALSE(Window.IsKeyboardGrabbed) << "while the next map loads";
        return IsIn(CGameSwitcher::EMode::Playground) && Game->GetChallenge() &&
               Game->GetChallenge()->MapName == u"Bay";
    })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    pad.SetButton(0, false);
    // The times on Oasis are read from the files while Bay is being played, so they were saved
    // without a return to the menus.
    for (const char* const player : { "ann", "bob" }) EXPECT_LT(GetSavedRecord(player), kNoScore) << player;
    Press(SDL_SCANCODE_ESCAPE);
    EXPECT_TRUE(IsInMenus()) << GetState();
}

// One player has arrived when the other one begins the race anew. The time of the player who has arrived stays.
TEST_F(LocalPlayers, KeepTheirTimesWhenTheyBeginAnew)
{
    Dialogs += "\nFrameDialogInGameMenu: Button ButtonRestart";
    Start(u"Ann");
    Bob = CreatePlayerProfile(*Game, u"Bob");
    const SPad pad;
    Frames(5);
    const CPadRace& race = ShareScreen();
    // Keeps the ghost of the first attempt, whose time is compared below after the race has begun
    // anew.
    const CMwNodRef<CGameCtnGhost> run = race.ReplayRecord->Ghosts[1];
    pad.SetButton(0, true);
    ASSERT_TRUE(RunUntil([&] { return run->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown; })) << GetState();
    pad.SetButton(0, false);
    BeginAnew();
    EXPECT_TRUE(Game->CurrentPlayground);
    // Ann never arrived, so the race never came to its normal end. Bob's time still has to be
    // recorded, both in memory and in his file.
    EXPECT_EQ(GetRecord(*Bob), run->Result.RaceTime);
    EXPECT_EQ(GetSavedRecord("bob"), run->Result.RaceTime);
    Press(SDL_SCANCODE_ESCAPE);
    Do("DialogInGameMenu_OnQuit");
    ASSERT_TRUE(IsInMenus()) << GetState();
    for (const auto& [player, finishes] : { std::pair(Ann, 0u), { Bob, 1u } }) {
        const SGamePlayerMapStats* const stats = player->GameStats->Maps.Find(Oasis->MapIdent.Id);
        ASSERT_TRUE(stats);
        EXPECT_EQ(stats->Played.Finishes, finishes) << player->ProfileName;
        // Beginning anew counts for both players, whoever has asked for it, while only Bob has a
        // finish.
        EXPECT_EQ(stats->Played.Resets, 1u) << player->ProfileName;
    }
}

// A clip of the map only plays on the part of the screen whose player has come into its trigger.
TEST_F(LocalPlayers, SeeTheClipsOfTheirOwnWay)
{
    const CMwNodRef<CGameCtnMediaBlockCameraCustom> camera = new CGameCtnMediaBlockCameraCustom;
    camera->OnCreate();
    camera->SetEnd(0.3f);
    // The clip lifts the camera to a height of 700. No camera that follows a car gets above 600,
    // so the height alone tells who sees the clip.
    for (auto& key : camera->Keys.Keys) key.Value.Pos = { 0, 700, 0 };
    const CMwNodRef<CGameCtnChallenge> map = Environment.SaveRaceMap(u"Cup\\A\\Oasis");
    map->ClipGroupInGame = new CGameCtnMediaClipGroup;
    // The reference points into the list of triggers, so no other clip may be added while it is in
    // use.
    SGameCtnMediaClipTrigger& trigger =
        map->ClipGroupInGame->Triggers[map->ClipGroupInGame->AddClip(MakeClip(*camera).Get())];
    // Covers x from 0 to 7 and y from 0 to 15 at z = 1: `i` = 0 gives (0, 0, 1) and `i` = 127
    // gives (7, 15, 1). A car cannot pass without touching the trigger.
    for (u32 i = 0; i < 8 * 16; ++i) trigger.Coords.push_back({ i % 8, i / 8, 1 }); // all cells across the way
    trigger.UpdateBox();
    // Replaces the map that the fixture has saved. The restart that follows lets the program read
    // the new file.
    CSystemArchiveNod::SaveNodToFile(u"Maps\\Cup\\A\\Oasis.Map.Kvz", *map, Environment.Files->GetUserFolder());
    Start(u"Ann");
    Bob = CreatePlayerProfile(*Game, u"Bob");
    const SPad pad;
    Frames(5);
    // The cameras are held here because the last call of `watch` may go on until the race is over.
    std::vector<CMwNodRef<CGameCamera>> views;
    for (const auto& screen : ShareScreen().GameTerminals) views.push_back(screen->GameCamera);
    const auto watch = [&] { // returns who sees the clip within the next frames
        bool seen[2] = {};
        // Stops early when the race ends. A player counts as a viewer if the clip was seen in at
        // least one frame.
        for (u32 i = 0; i < 200 && IsIn(CGameSwitcher::EMode::Playground); ++i, Frame())
            for (const u32 player : { 0, 1 }) seen[player] |= views[player]->SceneCamera->GetLocation().Transl.y > 600;
        return std::pair(seen[0], seen[1]);
    };
    pad.SetButton(0, true);
    EXPECT_EQ(watch(), std::pair(false, true));
    pad.SetButton(0, false);
    Key(SDL_SCANCODE_UP, true);
    // Bob's clip ended long ago, so only Ann may see hers now.
    EXPECT_EQ(watch(), std::pair(true, false));
    Key(SDL_SCANCODE_UP, false);
    EXPECT_TRUE(IsInMenus()) << GetState();
}

TEST_F(LocalPlayers, CanRestartSkipOrQuitAMap)
{
    Dialogs += "\nFrameDialogInGameMenu: Button ButtonRestart";
    Start(u"Ann");
    Bob = CreatePlayerProfile(*Game, u"Bob");
    PlayHotSeat(1, 2);
    BeginTurn("Ann");
    // In this mode, each player has a number of tries. Beginning anew uses up one of them, and so
    // the turn passes to Bob.
    BeginAnew();
    EXPECT_TRUE(IsCalled("Bob")) << "it was one of her tries";
    BeginTurn("Bob");
    const auto isOnBay = [&] { return Game->GetChallenge() && Game->GetChallenge()->MapName == u"Bay"; };
    Game->Flow->Playlist = { Oasis, Bay };
    // Skipping the map during Bob's turn does not go on with Bob: the order starts again with the
    // first player, on the new map.
    Confirm("DialogInGameMenu_OnNextMap");
    BeginTurn("Ann");
    EXPECT_TRUE(isOnBay());
    Press(SDL_SCANCODE_ESCAPE);
    Do("DialogInGameMenu_OnQuit");
    ASSERT_TRUE(IsInMenus()) << GetState();

    const SPad pad;
    Frames(5);
    ShareScreen();
    Game->Flow->Playlist = { Oasis, Bay };
    // Only Bob has the pad, so he arrives while Ann stays at the start.
    const auto arrive = [&] {
        pad.SetButton(0, true);
        Frames(400);
        pad.SetButton(0, false);
    };
    arrive();
    // With Bob at the finish and Ann retired, nobody is left to drive, and the next map of the
    // playlist follows.
    Confirm("DialogInGameMenu_OnRetire"); // the player who has not arrived gives up
    ASSERT_TRUE(RunUntil([&] { return isOnBay() && IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    arrive();
    Press(SDL_SCANCODE_ESCAPE);
    Do("DialogInGameMenu_OnQuit");
    EXPECT_TRUE(IsInMenus()) << GetState();
    // Quitting before Ann's arrival must not cost Bob his time on Bay.
    EXPECT_TRUE(FindRecord(*Bob, *Bay)) << "one of them had arrived";

    Frames(5);
    ShareScreen();
    // No playlist is set for this race, so going on to the next map leads back to the menus.
    Confirm("DialogInGameMenu_OnNextMap");
    EXPECT_TRUE(IsInMenus()) << "there is no other map";
}

// A key can also be bound for the second player at the keyboard.
TEST_F(LocalPlayers, ShareAKeyboard)
{
    const CInputDevice& keyboard = *Input->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
    // The number 1 makes it a key of the second player, even though it is stored in Ann's
    // bindings. The first player keeps the usual key.
    Ann->GetInputBindings("PlaygroundCommon", false)
        ->Bind(GetCommonPlayAction("Camera 1"), keyboard, 1, SInputKey("W"));
    const CPadRace& race = ShareScreen();
    const auto getHeld = [&] {
        std::string held;
        for (const auto& player : race.Players)
            held += race.GetInputState(*player, GetCommonPlayAction("Camera 1")).Value ? '1' : '0';
        return held;
    };
    // Each text has one digit per player, in the order of the seats: "10" means that only the
    // first player's action is active, and "01" only the second one's.
    for (const auto& [key, held] : { std::pair(SDL_SCANCODE_1, "10"), { SDL_SCANCODE_W, "01" } }) {
        Key(key, true);
        Frames(3);
        EXPECT_EQ(getHeld(), held);
        Key(key, false);
        Frames(3);
    }
}

// Each turn is played with the keys and the medals of the player whose turn it is.
TEST_F(LocalPlayers, UseTheirOwnKeysAndMedalsInTheirTurn)
{
    Dialogs += "\nFrameDialogReward: Label LabelScore";
    Start(u"Ann");
    Bob = CreatePlayerProfile(*Game, u"Bob");
    const auto win = [&] {
        Key(SDL_SCANCODE_UP, true);
        EXPECT_TRUE(RunUntil([&] { return Game->Menus->Dialogs->IsDisplayed; })) << GetState();
        Key(SDL_SCANCODE_UP, false);
        // Read before the dialog is closed by the action below. If the label is missing, an empty
        // text is returned, and the comparison in the test fails.
        const auto* const score = FindNamed<CControlLabel>(Game->Menus->Dialogs->GetCurrentFrame(), "LabelScore");
        const CFastString former = score ? ToUtf8(score->GetText()) : "";
        Do("DialogEndRaceSummary_OnReplay");
        return former;
    };
    // Ann first wins the medals of Bay alone. In her later turn, the dialog therefore has to start
    // from 4, while Bob still starts from 0.
    ChooseMap(Bay);
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    Frames(5);
    EXPECT_EQ(win(), "0");
    ASSERT_TRUE(IsInMenus()) << GetState();

    const struct {
        CGamePlayerProfile& Player;
        const char* Name;
        SInputKey Key;
        SDL_Scancode Code;
        const char* FormerMedals;
    } players[] = { { *Ann, "Ann", "J", SDL_SCANCODE_J, "4" }, { *Bob, "Bob", "N", SDL_SCANCODE_N, "0" } };
    const CInputDevice& keyboard = *Input->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
    for (const auto& [player, name, key, code, medals] : players) {
        SetAndRememberProfile(*Game, player);
        const auto keys = player.GetInputBindings("PlaygroundCommon", false);
        keys->Bind(GetCommonPlayAction("CameraUp"), keyboard, 0, key);
    }
    // The loop has left Bob as the current player, but PlayHotSeat needs Ann.
    SetAndRememberProfile(*Game, *Ann);
    PlayHotSeat(1, 1);
    for (const auto& [player, name, key, code, medals] : players) {
        BeginTurn(name);
        // Fetched in each turn, as a reference to the playground of a former turn might no longer
        // be good.
        const auto& race = static_cast<const CPadRace&>(*Game->CurrentPlayground);
        for (const SDL_Scancode each : { SDL_SCANCODE_J, SDL_SCANCODE_N }) {
            Key(each, true);
            Frames(3);
            // When players take turns, there is one player in the race at a time, always in the
            // first place. Both keys are tried, and only that of the player whose turn it is may
            // work.
            EXPECT_EQ(race.GetInputState(*race.Players[0], GetCommonPlayAction("CameraUp")).Value != 0, each == code)
                << name;
            Key(each, false);
            Frames(3);
        }
        EXPECT_EQ(win(), medals) << name;
    }
}

// Several players drive while the disk is full. Once the disk has room again, the profiles of all players are saved,
// and not only the current one.
TEST_F(LocalPlayers, LoseNothingToAFullDisk)
{
    for (const bool isShared : { false, true }) {
        IsWarned = false;
        {
            // The disk is full as long as this object exists. It is optional because the two ways
            // to play fill the disk at different moments, and it ends with the block, so the disk
            // has room again before Quit.
            std::optional<CFullDisk> disk;
            if (isShared) {
                disk.emplace(10);
                DriveTogether();
            } else {
                PlayHotSeat(1, 1);
                // Waits for the first call before the disk fills up, so that the warnings come
                // during the turns.
                ASSERT_TRUE(IsCalled("Ann")) << GetState();
                disk.emplace(10);
                DriveInTurn("Ann", *Ann);
                DriveInTurn("Bob", *Bob);
                EXPECT_TRUE(IsWarned) << "before the player's turn";
            }
            ASSERT_TRUE(ComesBack()) << GetState();
            // Returns at once if a warning has been seen during the race, and otherwise waits for
            // one.
            EXPECT_TRUE(RunWithWarnings([&] { return IsWarned; }));
        }
        ASSERT_TRUE(Quit()) << GetState();
        Start(u"Ann");
        for (const auto& player : { Ann, Bob }) {
            // Null if no profile has reached the disk.
            ASSERT_TRUE(player);
            EXPECT_LT(GetRecord(*player), kNoScore) << player->ProfileName;
        }
        // Oasis now stands for the other map, on which nobody has a time. DriveTogether needs
        // that, as it would otherwise stop at once.
        std::swap(Bay, Oasis);
    }
}

// The player who has started the program has the first seat, with the arrow keys, whoever has played last.
TEST_F(LocalPlayers, ThePlayerWhoStartedTheGameHasTheFirstSeat)
{
    // Makes Bob the last player whom the program remembers, before Ann starts it.
    Start(u"Bob");
    ASSERT_TRUE(Quit()) << GetState();
    Start(u"Ann");
    const CPadRace& race = ShareScreen();
    ASSERT_EQ(race.Players.size(), 2u);
    EXPECT_EQ(race.Players[0]->GetUser()->Name, u"Ann");
    EXPECT_EQ(race.Players[1]->GetUser()->Name, u"Bob");
}

// Variables that scripts keep for a player on a map are those of the player whose turn it is.
TEST_F(LocalPlayers, KeepTheirOwnVariablesOfAMap)
{
    PlayHotSeat(0);
    for (const auto& [name, player] : { std::pair("Ann", Ann), { "Bob", Bob } }) {
        BeginTurn(name);
        CGameCtnChallenge& map = *Game->GetChallenge();
        // Compares addresses, because an equal but separate container would lose what a script
        // writes into it.
        EXPECT_EQ(map.GetScriptTraits()->Persistent,
                  &GetPlayerVariables(player.Get())->GetContainer(map.Identifier.Id.GetText()))
            << name;
    }
}

// An option is changed only for the player who has changed it, at once and after a restart.
TEST_F(LocalPlayers, HaveTheirOwnOptions)
{
    constexpr const char* kOptions[][2] = { { "ButtonEnableAvatars", "EnableAvatars" },
                                            { "ButtonEnableChat", "EnableChat" },
                                            { "ButtonUnlimitedHorns", "EnableUnlimitedHorns" },
                                            { "ButtonAutoSaveReplayOnMulti", "AutoSaveReplayOnMulti" },
                                            { "ButtonAdvancedEditor", "ProposeSimpleEditor" } };
    Pages += "\nFrameProfileAdvanced: Button CardBack";
    // The buttons are appended to the line of the page that was added just before, so they all
    // belong to it.
    for (const auto& [button, option] : kOptions) Pages += CFastString(", Button ") + button;
    // Makes the player the current one and returns the options as a row of digits, such as
    // "10110". The player stays current, on which the test relies below.
    const auto choose = [&](const char* player) {
        SetAndRememberProfile(*Game, *FindPlayerProfile(*Game, player));
        std::string options;
        for (const auto& [button, option] : kOptions)
            options += Member<bool>(Game->Game.Profile->GetGameSettings(), option) ? '1' : '0';
        return options;
    };
    const std::string usual = choose("bob");
    std::string changed = usual;
    // The characters '0' and '1' differ only in their lowest bit, so this turns each one into the
    // other.
    for (char& option : changed) option ^= 1;
    for (const char16_t* const first : { u"Ann", u"Bob", u"Ann" }) {
        ASSERT_TRUE(Quit()) << GetState();
        Start(first);
        // Ann's options are changed in the first round only. In the third round they already
        // differ from the usual ones, so the buttons are not pressed again, which would change
        // them back. The call also makes Ann the current player before the page is opened.
        if (first[0] == u'A' && choose("ann") == usual) {
            Do("MenuProfileAdvanced");
            for (const auto& [button, option] : kOptions) Answer(Game->Menus->Menus, button);
        }
        EXPECT_EQ(choose("ann"), changed);
        EXPECT_EQ(choose("bob"), usual);
    }
}

// A medal is saved before the player is told of it, because the program may crash a moment later.
TEST_F(LocalPlayers, RecordsAreSavedRightAfterTheRace)
{
    ChooseMap(Oasis);
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) << GetState();
    Frames(5);
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(RunUntil([&] { return GetRecord(*Ann) != kNoScore; })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    // The file is read without running further frames, so the time must have been saved by the
    // moment it appeared in memory.
    EXPECT_EQ(GetSavedRecord("ann"), GetRecord(*Ann));
}

// The master server gives each letter only once, so the profile is saved as soon as a letter has come.
TEST_F(LocalPlayers, MessagesAreSavedAsSoonAsTheyArrive)
{
    SAccount account(u"ann");
    Account = &account;
    Start(u"Ann");
    // The answer is set after signing in, so the letter comes with the request below.
    account.Server.Answers["LiveUpdate"] = "<c><mail><i><f>joe</f><s>Hi</s></i></mail></c>";
    Game->Game.MasterServer->RequestLiveUpdate({ .EvenIfSignedOut = true, .IsImmediate = true });
    ASSERT_TRUE(RunUntil([&] { return !Ann->AccountSettings->InboxMessages.empty(); })) << GetState();
    EXPECT_EQ(ReadFileOf("ann")->AccountSettings->InboxMessages.size(), Ann->AccountSettings->InboxMessages.size());
    // The account is a local object, which ends before the fixture is destroyed. The game has to
    // be closed and the pointer reset while it still exists. The destructor then calls Close a
    // second time.
    Close();
    Account = nullptr;
}

// Ann is signed in while Bob drives at her computer. The medal that Bob wins must not count for Ann.
TEST_F(LocalPlayers, WinNoMedalsForEachOther)
{
    SAccount account(u"ann");
    Account = &account;
    Start(u"Ann");
    Bob = CreatePlayerProfile(*Game, u"Bob");
    ASSERT_TRUE(Game->Game.MasterServer->IsConnected) << GetState();
    // The server answers that Ann, who is signed in, has no record on Oasis.
    account.Server.Answers["GetChallengesScoresAndPlayerRecords"] =
        "<c><m><i><u>" + CFastString(Oasis->MapIdent.Id.GetText()) + "</u><r/></i></m></c>";
    PlayHotSeat(0);
    BeginTurn("Ann");
    // Ann does not drive, so she has no medal of her own on this map.
    BeginTurn("Bob");
    Key(SDL_SCANCODE_UP, true);
    ASSERT_TRUE(RunUntil([&] { return GetRecord(*Bob) != kNoScore; })) << GetState();
    Key(SDL_SCANCODE_UP, false);
    ASSERT_EQ(Oasis->Medal, EMedal::Author);
    Game->Scores->AddMapRecordsRequest(*Oasis);
    ASSERT_TRUE(RunUntil([&] { return !IsPackedTimeZero(Oasis->GeneralOfficialScores->FetchDate); })) << GetState();
    // The answer about Ann arrives during Bob's turn, and must not replace his medal.
    EXPECT_EQ(Oasis->Medal, EMedal::Author) << "it is still the same player's turn";
    Press(SDL_SCANCODE_ESCAPE);
    ASSERT_TRUE(IsInMenus()) << GetState();
    // After the game, the map shows the medal of the current player again. That is Ann, who has
    // none.
    EXPECT_EQ(Oasis->Medal, EMedal::None);
    const SGamePlayerMapScore* const record = FindRecord(*Ann, *Oasis);
    EXPECT_TRUE(!record || record->Medal == 0);
    Close();
    Account = nullptr;
}

// The rank of a player in the ladder is not passed on to the next player at this computer.
TEST_F(LocalPlayers, AreRankedByTheirOwnPoints)
{
    SAccount account(u"ann");
    Account = &account;
    // The answers have to be ready before Start, as signing in already asks for them.
    account.Server.Answers["GetOnlineProfile"] = "<c><nn>Ann</nn><z>World|Europe|France</z></c>";
    account.Server.Answers["LiveUpdate"] =
        "<c><pl><i><l>ann</l><n>Ann</n><z>World|Europe|France</z><r>7</r><v>1500</v></i></pl></c>";
    Start(u"Ann");
    EXPECT_TRUE(RunUntil([&] {
        // The record is missing until the server has answered, so it is checked in each frame.
        const auto& record = Ann->GameScores->LadderRecord;
        const CGameHighScore* const france = record ? record->FindZone(u"World|Europe|France") : nullptr;
        return france && france->Score == u"1500.00";
    }));
    EXPECT_EQ(Game->Game.LocalPlayer->Ladder.LadderRank, 7u);
    SetAndRememberProfile(*Game, *CreatePlayerProfile(*Game, u"Bob"));
    // Bob has never been ranked. If the rank were kept with the computer instead of the player,
    // Ann's 7 would still be here.
    EXPECT_EQ(Game->Game.LocalPlayer->Ladder.LadderRank, SPlayerLadderInfo::kUnknown);
    Close();
    Account = nullptr;
}

// Three players and three evenings, with all that goes wrong meanwhile. All players have their own keys, medals and
// maps.
TEST_F(LocalPlayers, KeepTheirOwnKeysMedalsAndMaps)
{
    Pages += "\nFrameProfile2: Button CardBack";
    SAccount account(u"ann");
    Account = &account;
    // Closes the dialogs that a failed connection brings up, as they would otherwise hold up the
    // start.
    OnStart = [&] { // if signing in fails, the player stays offline
        for (const auto& [dialog, button] : { std::pair("FrameAskYesNo", "ButtonNo"), { "FrameMessage", "ButtonOk" } })
            if (GetDialog() == dialog) Answer(Game->BasicDialogs->Dialogs, button);
    };
    // What the test expects of each player. It outlasts the restarts and is compared with the
    // program by `look`.
    struct SPlayer {
        const char* Name;
        SInputKey Key;
        const char16_t* Map;
        u32 Medals = 0;
    } players[] = { { "ann", "J", u"Anthill" }, { "bob", "N", u"Bog" }, { "eve", "K", u"Eyrie" } };
    const auto select = [&](const SPlayer& player) -> CGamePlayerProfile& {
        CGamePlayerProfile& profile = *FindPlayerProfile(*Game, player.Name);
        SetAndRememberProfile(*Game, profile);
        return profile;
    };
    // Tries all keys and maps against each player in turn: with three players, each has to have
    // one key and one map of nine combinations and must not have the others. As this changes the
    // current player, the former one is restored at the end.
    const auto look = [&] {
        const CMwNodRef<CGamePlayerProfile> current = Game->Game.Profile.Get();
        for (const SPlayer& player : players) {
            SCOPED_TRACE(player.Name);
            const auto keys = select(player).GetInputBindings("PlaygroundCommon", false);
            u32 pad = 0;
            for (const SPlayer& each : players) {
                const CInputDevice& keyboard = *Input->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
                const auto* const action = keys->FindActionForObject(keyboard.InstanceId, each.Key, &pad);
                EXPECT_EQ(action == GetCommonPlayAction("CameraUp"), &each == &player) << each.Name;
                const CGameCtnChallengeInfo* const map = MapInfoCache().FindByStrippedName(each.Map);
                ASSERT_TRUE(map);
                EXPECT_EQ(IsOwnLogin(*Game, map->Author.Login), &each == &player) << each.Name;
            }
            // The campaign counts the medals of the current player, so the number changes with
            // each `select`.
            EXPECT_EQ(Game->TitleCampaign->NbAuthorMedals, player.Medals);
        }
        SetAndRememberProfile(*Game, *current);
    };
    const auto count = [&](const CGamePlayerProfile& winner) {
        for (SPlayer& player : players) player.Medals += winner.ProfileName == player.Name;
    };

    // Ann is online, and Bob and Eve play at her computer. The disk is full while the three drive in turn.
    Start(u"Ann");
    ASSERT_TRUE(Game->Game.MasterServer->IsConnected) << GetState();
    for (const char16_t* const name : { u"Bob", u"Eve" }) CreatePlayerProfile(*Game, name);
    const CInputDevice& keyboard = *Input->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
    // Each player has to be current before the map is saved, because the map gets the login of the
    // current player as its author.
    for (const SPlayer& player : players) {
        const auto keys = select(player).GetInputBindings("PlaygroundCommon", false);
        keys->Bind(GetCommonPlayAction("CameraUp"), keyboard, 0, player.Key);
        CMwRoutineOf<bool> saves = SaveChallenge(*Game, Environment.NewMap(), { .Name = player.Map, .IsSilent = true });
        // The routine is resumed once per frame by the test itself, and Resume returns false when
        // it has finished.
        ASSERT_TRUE(RunUntil([&] { return !saves.Resume(); }));
    }
    select(players[0]);
    look();
    Turns = { "ann", "bob", "eve" };
    PlayHotSeat(1, 1);
    {
        ASSERT_TRUE(IsCalled("Ann")) << GetState();
        // Has room again at the end of the block, after the return to the menus. What could not be
        // written during the turns must be saved later.
        const CFullDisk disk(10);
        for (const auto& [name, login] : { std::pair("Ann", "ann"), { "Bob", "bob" }, { "Eve", "eve" } })
            DriveInTurn(name, *FindPlayerProfile(*Game, login));
        ASSERT_TRUE(ComesBack()) << GetState();
    }
    for (SPlayer& player : players) player.Medals = 1;
    look();
    ASSERT_TRUE(Quit()) << GetState();

    // Ann starts with a wrong password, and so stays offline. Then Ann takes another nickname, and shares the screen.
    account.Server.Answers["Connect"] = "<e><v>8</v><m>Wrong password</m></e>";
    Start(u"Ann");
    // Ann stays offline, but her keys, maps and medals must still be hers, which `look` checks
    // next.
    EXPECT_FALSE(Game->Game.MasterServer->IsConnected);
    look();
    Choose(EMenuResult::EditProfile);
    ASSERT_EQ(GetPage(), "FrameProfile2");
    ASSERT_EQ(Game->Menus->SetMemberText("OnlineAccount_NickName", u"Queen"), kParamDone);
    Do("MenuProfile_OnCheckModifications");
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
    EXPECT_EQ(Ann->AccountSettings->NickName, u"Queen");
    // All three have a time on Oasis, so the screen is shared on the other map.
    std::swap(Bay, Oasis);
    DriveTogether();
    const auto together = Game->Flow->SplitScreen.ProfilesBySeat;
    // Two of the three players share the screen, and only they win a medal. They are read from the
    // seats instead of being assumed. Ann must be one of them, which raises her count from 1 to 2.
    for (const auto& screen : together) count(*screen[0]);
    EXPECT_EQ(players[0].Medals, 2u);
    ASSERT_TRUE(ComesBack()) << GetState();
    look();
    ASSERT_TRUE(Quit()) << GetState();

    // No run uses the account from here on, so this test need not close the game before its end.
    Account = nullptr;
    Start(u"Eve");
    // Eve has started the program, yet Ann's profile must still hold the nickname that she chose
    // on the evening before.
    EXPECT_EQ(Ann->AccountSettings->NickName, u"Queen");
    look();
    ASSERT_TRUE(Quit()) << GetState();
}
