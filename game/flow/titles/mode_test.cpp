// A mode that is a script, as players see it in local games.
#include "audio/sound.h"
#include "control/editors/script_editor.h"
#include "core/commands/clock.h"
#include "game/application/menu_sounds.h"
#include "game/application/profiles/profiles.h"
#include "game/clips/cameras/camera_simple.h"
#include "game/clips/clip.h"
#include "game/drovalink/browser.h"
#include "game/drovalink/elements/control.h"
#include "game/flow/mode_play.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map_editor/editor_common.h"
#include "game/menus/menu_controls.h"
#include "game/play_actions.h"
#include "game/playground/interface.h"
#include "game/playground/podium.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "game/session/mode_script/playground_script.h"
#include "game/session/tools/mode_settings.h"
#include "input/device.h"
#include "plug/sound/file_snd.h"
#include "plug/sound/sound_multi.h"
#include "system/packs/pack_desc.h"
#include "tests/fixtures.h"
#include "tests/hands.h"
#include "tests/pad.h"
#include "tests/pages.h"
#include "tests/played_clip.h"
#include "tests/shown_mode.h"
#include "tests/web_server.h"

#include <gtest/gtest.h>

#include <semaphore>

namespace {

// A game in which the first button of a pad drives the car, and the third one sets the camera free.
class CPadPlayground : public CTestPlayground {
    SInputActionMap* CreateActionMap(CInputPort& port) override
    {
        SInputActionMap* const map = CTestPlayground::CreateActionMap(port);
        // The index i becomes part of the binding, so each pad gets bindings of its own, while
        // other devices keep what the base class has bound. A pad that is connected after this
        // loop gets none from it, which is why the pads of a test are created before its game
        // begins.
        for (u32 i = 0; i < port.ConnectedDevices.size(); ++i)
            if (const CInputDevice& device = *port.ConnectedDevices[i]; device.GetKind() == EInputDeviceKind::Pad)
                for (const auto& [action, button] :
                     { std::pair(Input("_Up"), 0), { GetCommonPlayAction("Camera free"), 2 } })
                    port.AddBinding(*map, action, i, device.FindObject(EInputObjectKind::Button, button));
        return map;
    }
};

// Makes the playground of the title a CPadPlayground. The tests rely on this when they cast
// CurrentPlayground to CTestPlayground.
class CDrivingCore : public CGameDrovaTitleCore {
public:
    CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule() override { return new CPadPlayground; }
};

// The tests share this fixture: a title with two maps, a script as its mode, and one piece of
// music each for races and menus. What the game reads while it opens, such as Pages, Dialogs,
// OnCreate and script files, has to be set before Start. After Start, a map is played with Play,
// or with Share and Choose for several players, and Leave brings the game back to the menus so
// that the next round can begin there.
struct ShownMode : testing::Test, STitleGame {
    ShownMode() : STitleGame(new CDrivingCore)
    {
        Pages += "\nFrameSplitScreen: Button CardBack, Button ButtonContinue\nFramePlayChallenge2: Button CardBack";
        Dialogs = "FrameDialogEditorAdditionalMenu: Button ButtonPlayMapWithMode";
        // Both maps go to one folder below Maps\Cup. A campaign made from that folder lists Bay at
        // index 0 and Oasis at index 1, and the campaign tests count on this order.
        for (const auto& [name, type] : { std::pair(u"Bay", u"Duel"), { u"Oasis", u"Race" } }) {
            const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
            map->MapName = name;
            map->ChallengeParameters->MapType = type;
            map->ChallengeParameters->IsValidatedForScriptModes = true;
            // The uid must exist before the map is saved, or the file would lack it.
            map->CreateUid();
            CSystemArchiveNod::SaveNodToFile(CFastStringInt(u"Maps\\Cup\\A\\") + name + u".Map.Kvz", *map,
                                             CSystemEngine::s_Instance->GetUserFolder());
        }
    }
    // Opens the game, makes the script its mode and launches the title, in this order. It throws
    // on failure because an ASSERT would leave only this helper and let the test run on; gtest
    // reports the exception as a failure of the test.
    void Start(const char* script = kShownMode)
    {
        Open();
        UseModeScript(*this, *Screen, script);
        if (!Launch()) throw std::runtime_error(GetState());
        // Loading the script here brings up its errors with their text. Otherwise a script that
        // does not compile would show itself only later, as a wait that ends in vain.
        const CFastString error = LoadModeScriptInfo(*Game, Game->SoloModeScriptName).Error;
        if (!error.empty()) throw std::runtime_error(error);
        // With a single piece in each list, Hears can tell from the piece whether the music of the
        // races or that of the menus plays.
        Game->Sounds->SlotZeroList.Musics = { OfRaces };
        Game->Sounds->SlotThreeList.Musics = { OfMenus };
    }
    static CMwNodRef<CPlugMusic> NewMusic()
    {
        const CMwNodRef<CPlugMusic> music = new CPlugMusic;
        music->PlugFile = new CPlugFileSndGen;
        // A looping piece does not end while a test runs its frames, so the result of Hears does
        // not depend on the length of the sound.
        music->IsLooping = true;
        return music;
    }
    // Compares the objects themselves, so two pieces from NewMusic count as different although
    // they are made alike. A piece that is set as the main music but does not play is not heard.
    bool Hears(const CMwNodRef<CPlugMusic>& music) const
    {
        const CAudioSound* const heard = Game->Sounds->GetMainMusic().Get();
        return heard && heard->IsActuallyPlaying() && heard->PlugSound.Get() == music.Get();
    }
    // Takes the bare name, such as "Bay", and adds folder and extension. The file must exist,
    // because the result of FindFid is dereferenced unchecked.
    CMwNodRef<CGameCtnChallengeInfo> FindMap(const char16_t* name) const
    {
        return MapInfoCache().GetOrCreateForFid(
            *UserFolders().FindFid(kMapsFolder, CFastStringInt(u"Cup\\A\\") + name + u".Map.Kvz"));
    }
    // The page decides what happens to the chosen map, so it is set first: from the main page or
    // the page of maps the map is played, while from the page of editors it is opened for editing.
    void Play(EMenuPage page, const char16_t* map = u"Oasis")
    {
        Game->Menus->CurrentPage = page;
        ChooseMap(FindMap(map));
    }
    void Share(u32 count = 2) // prepares the next map for `count` players at one screen: Ann, Bob, and so on
    {
        // All three profiles are made whatever the count is, but each only if it is missing. So
        // Share can be called again with another count, as ControlsAllPlayersOfASplitScreen does
        // with 2 and then 4.
        for (const auto& [name, login] : { std::pair(u"Bob", "bob"), { u"Cid", "cid" }, { u"Dan", "dan" } })
            if (!FindPlayerProfile(*Game, login)) CreatePlayerProfile(*Game, name);
        Game->Menus->ShowPage(EMenuPage::SplitScreenControls);
        // The number of players is part of the member's name: a count of 2 sets
        // SplitScreen_2Players.
        WriteMember(*Game->Menus, Format("SplitScreen_%uPlayers", count).c_str(), true);
        // Each press must lead one page further, first to the page of the split screen, then to
        // the one where a map is chosen. The map is set there, and the caller starts it with
        // EMenuResult::PlayMap.
        for (const char* const next : { "FrameSplitScreen", "FramePlayChallenge2" }) {
            Answer(Game->Menus->Menus, "ButtonContinue");
            EXPECT_EQ(GetPage(), next);
        }
        Game->Menus->SelectedChallengeInfo = FindMap(u"Oasis");
    }
    // Waits for the playground and returns false if it does not come in time, so callers put the
    // call into ASSERT_TRUE before they touch CurrentPlayground.
    bool IsPlayed()
    {
        return RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); });
    }
    CFastString Read()
    {
        // The result of this wait is not needed. The screen is read once more below, so that a
        // comparison that fails shows the texts that were really there.
        RunUntil([&] { return ReadScreen(*this, *Screen) == kShownTexts; }, 600);
        return ReadScreen(*this, *Screen);
    }
    // Presses Escape and checks that the game is back in the menus, with no playground left and
    // the music of the menus playing. It fits only games that a single Escape ends, not a map that
    // is tried from the editor or a title with an in-game menu.
    void Leave()
    {
        Press(SDL_SCANCODE_ESCAPE);
        EXPECT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
        EXPECT_FALSE(Game->CurrentPlayground);
        EXPECT_TRUE(Hears(OfMenus));
    }

    const CMwNodRef<CScene2d> Screen = SPlayedGame<>::MakeScreen();
    const CMwNodRef<CPlugMusic> OfRaces = NewMusic(), OfMenus = NewMusic();
};

} // namespace

TEST_F(ShownMode, ShowsItsTextsToASinglePlayer)
{
    Start();
    // The second round shows that a race which was left does not keep the next one from starting
    // with its texts and music.
    for (int i = 0; i < 2; ++i) {
        Play(EMenuPage::Main);
        ASSERT_TRUE(IsPlayed()) << GetState();
        EXPECT_EQ(Read(), kShownTexts) << GetState();
        EXPECT_TRUE(Hears(OfRaces));
        Leave();
    }
}

// The player drives with the skin and the horn that were chosen a moment ago, on the pages of the profile.
TEST_F(ShownMode, UsesTheSkinAndHornOfTheProfile)
{
    Start();
    // The second colour would fail if the game kept the skin or the horn of the first race.
    for (const char16_t* const color : { u"Red", u"Blue" }) {
        auto& vehicles = *Game->Game.Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>();
        const CFastStringInt skin = CFastStringInt(u"Skins\\Vehicles\\") + color + u".zip",
                             horn = color + CFastStringInt(u".wav");
        // The checksums are made from letters of the colour, so that all four differ: 82 (R) and
        // 101 (e) for Red, 66 (B) and 108 (l) for Blue.
        vehicles.GetVehicle(Environment.Ident(CMwId("Car"))).Skin = { skin, SSha256{ u8(color[0]) } };
        vehicles.Horn = { horn, SSha256{ u8(color[1]) } };
        Play(EMenuPage::Main);
        ASSERT_TRUE(IsPlayed()) << GetState();
        EXPECT_EQ(Game->Game.LocalPlayer->Horn.Name, horn);
        // This has to stop the test if it fails, since the loop below reads the first ghost.
        ASSERT_EQ(Game->CurrentPlayground->ReplayRecord->Ghosts.size(), 1u);
        std::vector<CFastStringInt> worn;
        for (const CMwNodRef<CSystemPackDesc>& each : Game->CurrentPlayground->ReplayRecord->Ghosts[0]->Driver.Skins)
            worn.push_back(each->Name);
        EXPECT_EQ(worn, (std::vector{ skin, horn }));
        Leave();
    }
}

// After a campaign, other maps must not be played in its mode, whatever page the player comes back to.
TEST_F(ShownMode, TheModeOfACampaignIsNotUsedForOtherMaps)
{
    Pages += "\nFrameMenuCustom: Frame FrameDrovalinkPageContainer";
    Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(
        CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\Cup\\"), {}, Title->Id);
    // The campaign names another mode than the title's solo mode, so the last check can tell which
    // of the two is in use.
    Title->GeneratedCampaign->ModeScriptName = u"Cup";
    Start();
    // With this page set, the way back from the campaign must lead to FrameMenuCustom, which is
    // why that frame was added to Pages above.
    Title->MenuMainDrovalinkUrl = "file://Home.xml";
    Do("MenuDrovaSphere_OnCardSolo");
    ASSERT_EQ(GetPage(), "FrameSolo");
    Answer(Game->Menus->Menus, "CardBack");
    ASSERT_EQ(GetPage(), "FrameMenuCustom");
    Play(EMenuPage::Maps);
    ASSERT_TRUE(IsPlayed()) << GetState();
    EXPECT_EQ(GetModeScriptName(*Game), Game->SoloModeScriptName);
}

TEST_F(ShownMode, ShowsItsTextsOnASplitScreen)
{
    Start();
    Share();
    Choose(EMenuResult::PlayMap);
    ASSERT_TRUE(IsPlayed()) << GetState();
    EXPECT_EQ(Game->CurrentPlayground->Players.size(), 2u);
    EXPECT_EQ(Read(), kShownTexts) << GetState();
    EXPECT_TRUE(Hears(OfRaces));
    Key(SDL_SCANCODE_TAB, true);
    Frames(3);
    // The score table may hold rows that are not in use. Labels whose parent is hidden are
    // therefore skipped, and the rest must spell the two names, each followed by a space.
    std::vector<CControlBase*> labels;
    FindNamed<CControlContainer>(static_cast<CControlContainer*>(Screen->GetInterfaceRoot()), "FrameScores")
        ->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
    std::string names;
    for (CControlBase* const label : labels)
        if (label->GetParent()->GetIsVisible()) names += ToUtf8(static_cast<CControlLabel*>(label)->Label) + " ";
    EXPECT_EQ(names, "Ann Bob ");
    Key(SDL_SCANCODE_TAB, false);
    Leave();
}

// Two players share one screen, and the mode gets the time limit that they have set in the menus.
TEST_F(ShownMode, APartyLeadsTwoPlayersToOneScreen)
{
    Pages += "\nFrameMultiLocal: Button ButtonOk, Button ButtonPlayersCount2"
             "\nFrameSplitScreenMode: Button CardBack, Button ButtonOk, "
             "Button ButtonParty, Button ButtonTeam, Entry EntryTime";
    // The controls can get the names of their members only once the menus exist, so this waits in
    // OnCreate until Start opens the game. The names tie the buttons and the entry to the members
    // of the menus that handle them.
    OnCreate = [this] {
        NameMembers(Game->Menus->FindPage("FrameSplitScreenMode"),
                    { { "ButtonParty", "MenuSplitScreenMode_OnParty" },
                      { "ButtonTeam", "MenuSplitScreenMode_OnTeam" },
                      { "EntryTime", "MenuSplitScreenMode_PartyTime" } });
    };
    // The script puts the setting into its status text. Its default of 5 differs from both limits
    // used below, so "Until 90000" can appear only if the value from the menus has reached the
    // mode.
    Start(R"(#Setting PartyTime 5
        main() {
            RequestLoadMap();
            while (!MapLoaded) yield;
            UIManager.UIAll.StatusMessage = "Until " ^ PartyTime;
            while (True) yield;
        })");
    CreatePlayerProfile(*Game, u"Bob");
    const CMwNodRef<CGameMenu> menus = Game->Menus->Menus;
    CGameMenuFrame* const page = Game->Menus->FindPage("FrameSplitScreenMode");
    Game->Menus->ShowPage(EMenuPage::LocalGames);
    for (const char* const shown : { "FrameSplitScreenMode", "FrameSplitScreen" }) {
        Answer(menus, "ButtonOk");
        EXPECT_EQ(GetPage(), shown) << "players need not choose a mode";
    }
    // The two limits differ, so the second round cannot pass with a value left over from the
    // first.
    for (const u32 limit : { 90000, 60000 }) {
        Game->Menus->ShowPage(EMenuPage::LocalGames);
        Frames(3);
        EXPECT_TRUE(FindControlByName(menus->GetCurrentFrame(), "ButtonPlayersCount2")->IsVisualSelect());
        Answer(menus, "ButtonOk");
        ASSERT_EQ(GetPage(), "FrameSplitScreenMode");
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_EQ(GetPage(), "FrameMultiLocal");
        Answer(menus, "ButtonOk");
        // The team choice comes first so that ButtonOk is seen locked. The party must then unlock
        // it, or the test could not get on to the next page.
        Answer(menus, "ButtonTeam");
        EXPECT_TRUE(FindControlByName(menus->GetCurrentFrame(), "ButtonOk")->IsReadOnly) << "there is no such game";
        Answer(menus, "ButtonParty");
        ASSERT_TRUE(FindControlByName(page, "EntryTime")->GetMemberOwner()) << "players could not change the limit";
        WriteMember(*Game->Menus, "MenuSplitScreenMode_PartyTime", limit);
        Answer(menus, "ButtonOk");
        Press(SDL_SCANCODE_ESCAPE);
        EXPECT_EQ(GetPage(), "FrameSplitScreenMode") << "it is still a party";
        for (const char* const button : { "ButtonOk", "ButtonContinue" }) Answer(menus, button);
        ASSERT_EQ(GetPage(), "FramePlayChallenge2") << GetState();
        Game->Menus->SelectedChallengeInfo = FindMap(u"Oasis");
        Choose(EMenuResult::PlayMap);
        ASSERT_TRUE(IsPlayed()) << GetState();
        EXPECT_EQ(Game->CurrentPlayground->Players.size(), 2u);
        // A party has one terminal for both players, whereas a split screen has one for each of
        // them.
        EXPECT_EQ(Game->CurrentPlayground->GameTerminals.size(), 1u);
        // Without this, the list of rumble requests could be empty merely because the device
        // cannot rumble, and the check below would prove nothing.
        Input->ConnectedDevices[0]->CanRumble = true;
        const CFastString text = "Until " + std::to_string(limit);
        EXPECT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen).ends_with(text); }, 600)) << GetState();
        EXPECT_TRUE(Input->ConnectedDevices[0]->RumbleRequests.empty()) << "it may be the pad of the other player";
        Leave();
    }
}

// The map Oasis is a race map, which counts as validated because its author has driven it.
TEST_F(ShownMode, ShowsItsTextsWhenAnEditedMapIsTried)
{
    // Replaces the map that the constructor has saved under the same name. This must happen before
    // Start, so that the game sees the new file.
    Environment.SaveRaceMap(u"Cup\\A\\Oasis");
    Start();
    for (const char16_t* const map : { u"Bay", u"Oasis" }) {
        Play(EMenuPage::Editors, map);
        ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Editor); })) << GetState();
        Frames(10);
        // Writing to this member works like a click on the tools button: the dialog with the
        // further choices comes up. The value itself is null because the click carries no data.
        WriteMember(*Game->Editor, "ButtonAdditionalToolsOnClick", static_cast<CMwNod*>(nullptr));
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
        Answer(Game->Menus->Dialogs, "ButtonPlayMapWithMode");
        ASSERT_TRUE(RunUntil([&] { return GetDialog() == "FrameDialogSaveAs"; })) << GetState();
        // The dialog asks for the script to play. This is the file in which the mode of the
        // fixture is stored.
        Game->BasicDialogs->String = u"Show.Script.txt";
        Answer(Game->BasicDialogs->Dialogs, "ButtonSave");
        ASSERT_TRUE(IsPlayed()) << GetState();
        EXPECT_EQ(Read(), kShownTexts) << GetState();
        EXPECT_TRUE(Hears(OfRaces));
        // One Escape leads from the trial back to the editor, and the next one, further down, from
        // the editor to the menus. Leave cannot be used here because it expects the menus after
        // the first press.
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Editor); })) << GetState();
        Frames(10);
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    }
}

// Two players at one screen can play in teams, too.
TEST_F(ShownMode, BalancesTheTeamsOfASplitScreen)
{
    Start(R"(main() {
        IsTeamMode = True;
        RequestLoadMap();
        while (!MapLoaded) yield;
        AutoTeamBalance();
        UIManager.UIAll.StatusMessage = "Teams " ^ Users[0].PlaygroundTeamRequested ^ Users[1].PlaygroundTeamRequested;
        while (!MatchEndRequested) yield;
    })");
    Share();
    Choose(EMenuResult::PlayMap);
    ASSERT_TRUE(IsPlayed()) << GetState();
    // The digits are the teams of the first and the second user, written side by side. "Teams 12"
    // means one player in each team, whereas "Teams 11" would mean that both were put into the
    // same one.
    EXPECT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen).ends_with("Teams 12"); }, 600))
        << ReadScreen(*this, *Screen);
}

// A shared screen shows only Ann's sequence. The mode must not wait until Bob has seen his own.
TEST_F(ShownMode, EndsTheRoundOfOnePlayerOfASplitScreen)
{
    Start(R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        UIManager.GetUI(Users[1]).UISequence = CGamePlaygroundUIConfig::EUISequence::EndRound;
        while (!UIManager.GetUI(Users[1]).UISequenceIsCompleted) yield;
        UIManager.UIAll.StatusMessage = "Bob is out";
        while (!MatchEndRequested) yield;
    })");
    Share();
    Choose(EMenuResult::PlayMap);
    ASSERT_TRUE(IsPlayed()) << GetState();
    // If the sequence of the second user never counted as completed, the script would stay in its
    // inner loop and this text would not come. The limit of the wait turns that into a failure.
    EXPECT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen).ends_with("Bob is out"); }, 600));
}

// What an author chooses for a map is still there on the next day. The type of this map has a script, which knows the
// objectives.
TEST_F(ShownMode, KeepsTheDifficultyAndObjectivesOfAnEditedMap)
{
    Dialogs += ", Button ButtonReturn, Button ButtonSetDifficulty, Button ButtonChallengeObjectives\n"
               "FrameDialogEditorSetDifficulty: Enum EnumDifficulty, Button ButtonOk";
    // The type of Bay is Duel, so this is the script that belongs to it. It answers the request to
    // edit the objectives by writing "Win twice" for gold, the text that must be found again after
    // the restart.
    Environment.Files.Disk.Write("user/Scripts/MapTypes/Duel.Script.txt", R"(
        #RequireContext CGameCtnEditorMapTypeScriptHandler
        main() {
            while (True) {
                foreach (Event in PendingEvents)
                    if (Event.Type == CGameCtnEditorPluginScriptEvent::Type::EditObjectives)
                        Map.ObjectiveTextGold = "Win twice";
                yield;
            }
        })");
    // Opens Bay in the editor and returns the map that is loaded there. It uses EXPECT because
    // ASSERT leaves a function with a plain return, which does not compile in one that returns a
    // value.
    const auto edit = [&] {
        Play(EMenuPage::Editors, u"Bay");
        EXPECT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Editor); })) << GetState();
        Frames(10);
        return Game->GetChallenge();
    };
    const auto choose = [&](const char* button) {
        WriteMember(*Game->Editor, "ButtonAdditionalToolsOnClick", static_cast<CMwNod*>(nullptr));
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); })) << GetState();
        Answer(Game->Menus->Dialogs, button);
        Frames(5);
    };
    Start();
    const CMwNodRef<CGameCtnChallenge> map = edit();
    // The map must begin unmodified, or the same check after the objectives would not show that
    // the script's change was noticed.
    EXPECT_FALSE(map->IsModified);
    choose("ButtonChallengeObjectives");
    EXPECT_TRUE(map->IsModified);
    choose("ButtonSetDifficulty");
    FocusControl(*FindControlByName(Game->Menus->Dialogs->GetCurrentFrame(), "EnumDifficulty"));
    Press(SDL_SCANCODE_RIGHT); // from "Blue", which the dialog proposes
    Answer(Game->Menus->Dialogs, "ButtonOk");
    Frames(5);
    Answer(Game->Menus->Dialogs, "ButtonReturn"); // the menu comes again after most choices
    Frames(5);
    ASSERT_TRUE(SaveMap(u"Bay")) << GetState();
    static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod()).Press(EMapAction::Menu);
    ASSERT_TRUE(RunUntil([&] { return GetPage() == "FrameMain"; })) << GetState();
    ASSERT_TRUE(Quit()) << GetState();
    // Start is not called a second time, so no mode is set up again. The second game needs none,
    // as it only opens the editor.
    Title->SoloModeFid = Title->NetModeFid = Title->SplitScreenModeFid = {};
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    const CMwNodRef<CGameCtnChallenge> reopened = edit();
    // The variable map still holds the old object, so its address cannot have been used again.
    // Different pointers therefore mean that the map was loaded anew, and that the values below
    // come from what was saved.
    ASSERT_NE(reopened, map);
    EXPECT_EQ(reopened->Difficulty, EMapDifficulty::Red);
    CFastStringInt gold;
    reopened->GetTitleTimesText(&gold, EMedal::Gold);
    EXPECT_EQ(gold, u"Win twice");
}

// A message that the mode shows to everybody reaches all players of a split screen, each of whom drives with keys or a
// pad of their own.
TEST_F(ShownMode, ControlsAllPlayersOfASplitScreen)
{
    // The script walks through four phases, each with a status text that the test waits for. The
    // checks of a phase have to be done before its sleep is over: those under "All drive" within
    // sleep(20000), the two others within sleep(10000) each. A longer check would run into the
    // rules of the next phase and fail for that reason.
    Start(R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        UIManager.UIAll.NoticesFilter_HidePlayerInfoIfNotMe = True;
        UIManager.UIAll.SendNotice("Go, Bob", CGamePlaygroundUIConfig::ENoticeLevel::PlayerInfo, Users[1],
            CGamePlaygroundUIConfig::EAvatarVariant::Default, CGamePlaygroundUIConfig::EUISound::Silence, 0);
        UIManager.UIAll.StatusMessage = "All drive";
        sleep(20000);
        UIManager.UIAll.ForceSpectator = True;
        UIManager.UIAll.StatusMessage = "All are out";
        sleep(10000);
        UIManager.UIAll.ForceSpectator = False;
        UIManager.GetUI(Users[Users.count - 1]).ForceSpectator = True;
        UIManager.UIAll.StatusMessage = "The last one is out";
        sleep(10000);
        UIManager.UIAll.UISequence = CGamePlaygroundUIConfig::EUISequence::Podium;
        UIManager.UIAll.StatusMessage = "Podium";
        while (True) yield;
    })");
    // The first player uses the keyboard, and player i uses pads[i - 1]. So three pads are enough
    // for four players, and with two players only pads[0] is pressed. They are connected before
    // the first game because its bindings are made for the devices that are there.
    const SPad pads[3];
    Frames(5);
    for (const u32 count : { 2u, 4u }) {
        SCOPED_TRACE(count);
        Share(count);
        Choose(EMenuResult::PlayMap);
        ASSERT_TRUE(IsPlayed()) << GetState();
        auto& game = static_cast<CTestPlayground&>(*Game->CurrentPlayground.Nod());
        ASSERT_EQ(game.Drivers.size(), count);
        ASSERT_EQ(game.GameTerminals.size(), count);
        const auto reads = [&](const char* text) {
            // ASSERT leaves only this lambda. A missing text is recorded as a failure, but the
            // checks that follow the call still run.
            ASSERT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen).ends_with(text); }, 3000)) << text;
        };
        const auto press = [&](u32 player, SDL_Scancode key, int button, bool isPressed) {
            player == 0 ? Key(key, isPressed) : pads[player - 1].SetButton(button, isPressed);
            Frames(3);
        };
        // Returns a digit for each player: 1 if `isIt` is true for the player, otherwise 0.
        const auto forEach = [&](auto&& isIt) {
            std::string all;
            for (u32 i = 0; i < count; ++i) all += isIt(i) ? '1' : '0';
            return all;
        };
        const auto carOf = [&](u32 i) { return game.Drivers[i]->Car->GetLocationPtr()->Transl; };
        const auto viewOf = [&](u32 i) -> CSceneCamera& { return *game.GameTerminals[i]->GameCamera->SceneCamera; };
        // Tells whether holding the drive control moves something, which placeOf chooses: the car
        // or the eye of the camera. The control is released first for 100 frames, so that speed
        // from an earlier step dies down and is not taken for a reaction. Then it is held for 50
        // frames, and a way of more than 0.5 counts as a move.
        const auto moves = [&](auto&& placeOf, u32 i) {
            press(i, SDL_SCANCODE_UP, 0, false), Frames(100);
            const GmVec3 start = placeOf(i);
            press(i, SDL_SCANCODE_UP, 0, true), Frames(50);
            press(i, SDL_SCANCODE_UP, 0, false);
            return Length(placeOf(i) - start) > 0.5f;
        };
        const auto eyeOf = [&](u32 i) { return viewOf(i).GetLocation().Transl; };
        // With four players these are "1111", "0000" and "1110". Comparing whole strings shows at
        // once which player differs.
        const std::string all(count, '1'), none(count, '0'), allButOne = std::string(count - 1, '1') + '0';

        reads("Go, Bob, All drive");
        // A view must have the proportions of its part of the screen, or its picture would be
        // stretched. With a viewport aspect of 1.6 and a part twice as wide as high, the ratio has
        // to be 1.6 * 2 / 1 = 3.2.
        EXPECT_EQ(forEach([&](u32 i) {
                      const CHmsCamera& view = viewOf(i).GetHmsCamera();
                      const GmVec2 size = view.DrawRect.GetSize();
                      return std::fabs(view.GetRatioXY() - Viewport.GetAspect() * size.x / size.y) < 0.01f;
                  }),
                  all);
        EXPECT_EQ(forEach([&](u32 i) { return moves(carOf, i); }), all);
        Press(SDL_SCANCODE_2);
        EXPECT_GT(eyeOf(0).y - carOf(0).y, 1.5f) << "the driver sees out of the car, which the others see";
        Press(SDL_SCANCODE_1);
        // The players press in turn, and the table is looked up while the key or button is still
        // down. It is released before the next player's turn, since otherwise a table left open
        // would pass for the next player's own.
        EXPECT_EQ(forEach([&](u32 i) {
                      press(i, SDL_SCANCODE_TAB, 1, true);
                      const bool isShown =
                          FindControlByName(static_cast<CControlContainer*>(Screen->GetInterfaceRoot()), "FrameScores")
                              ->GetIsVisible();
                      press(i, SDL_SCANCODE_TAB, 1, false);
                      return isShown;
                  }),
                  all);
        // Each player sets the camera free with key 7 or the third button of the pad. From then on
        // the control that drove the car must move the eye, and the next check makes sure that the
        // car stays where it is.
        EXPECT_EQ(forEach([&](u32 i) {
                      press(i, SDL_SCANCODE_7, 2, true), press(i, SDL_SCANCODE_7, 2, false);
                      return moves(eyeOf, i);
                  }),
                  all);
        EXPECT_EQ(forEach([&](u32 i) { return moves(carOf, i); }), none) << "they fly";
        // Takes the cameras out of free flight. If they stayed free, the cars would stand still
        // anyway, and the check under "All are out" would not show that the mode has stopped the
        // players.
        for (u32 i = 0; i < count; ++i) game.GameTerminals[i]->SelectCameraType(CGameTerminal::kPlaying, 1, false);
        reads("All are out");
        EXPECT_EQ(forEach([&](u32 i) { return moves(carOf, i); }), none);
        reads("The last one is out");
        EXPECT_EQ(forEach([&](u32 i) { return moves(carOf, i); }), allButOne);

        // The clip has to be in the map before the script begins the podium, so it is put there
        // while the last one is out. Its keys lie at a height of 500, far above the cars, so an
        // eye at exactly that height can come only from this clip.
        const CMwNodRef<CGameCtnMediaBlockCameraSimple> camera = new CGameCtnMediaBlockCameraSimple;
        camera->OnCreate();
        for (auto& key : camera->Keys.Keys) key.View.Location.Transl = { 0, 500, 0 };
        Game->GetChallenge()->ClipPodium = MakeClip(*camera);
        reads("Podium");
        Frames(20);
        EXPECT_EQ(forEach([&](u32 i) { return eyeOf(i).y == 500; }), all);
        Leave();
    }
}

// While the player pauses the game, the mode and its page stand still. Afterwards they go on as if no time had passed.
TEST_F(ShownMode, StandsStillWhileThePlayerPauses)
{
    // The status adds the time the mode has counted with Period to the time read from Now. After
    // three steps of 10, Left is 99970 and Now - Begin is 30, which gives 100000 again. If a pause
    // were counted by one of them and not by the other, the sum would change and stay wrong. The
    // label of the page counts up with sleep(100) and shows whether the page runs.
    Start(R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        declare Layer <=> UIManager.UILayerCreate();
        Layer.DrovalinkPage = """<label id="Count" text="0"/><script>
            main() {
                for (I, 1, 1000) { sleep(100); (Page.GetFirstChild("Count") as CYvLabel).SetText("" ^ I); }
            }</script>""";
        UIManager.UIAll.UILayers.add(Layer);
        declare Left = 100000;
        declare Begin = Now;
        while (True) {
            yield;
            Left -= Period;
            UIManager.UIAll.StatusMessage = "" ^ (Left + Now - Begin);
        }
    })");
    Play(EMenuPage::Main);
    ASSERT_TRUE(IsPlayed()) << GetState();
    Frames(300);
    const auto read = [&] { return ReadScreen(*this, *Screen); };
    Press(SDL_SCANCODE_PAUSE);
    const u32 time = MwGetTime(EMwClock::Game);
    const CFastString before = read();
    EXPECT_TRUE(before.ends_with("100000")) << before;
    // The pause lasts far longer than the page's sleep of 100, so a page that still ran would have
    // changed its number by now.
    Frames(6000);
    EXPECT_EQ(read(), before);
    Press(SDL_SCANCODE_PAUSE);
    // The clock may gain a little around the two key presses, but not the length of the pause.
    EXPECT_LT(MwGetTime(EMwClock::Game) - time, 200u);
    Frames(100);
    EXPECT_NE(read(), before);
    EXPECT_TRUE(read().ends_with("100000")) << read();
}

// Escape opens the menu over the game, if the menus have one. The game waits meanwhile.
TEST_F(ShownMode, CanBeResumedRestartedOrQuitFromTheMenu)
{
    Dialogs +=
        "\nFrameDialogInGameMenu: Button ButtonResume, Button ButtonQuit, Button ButtonRestart, Button ButtonRetire";
    OnCreate = [this] {
        NameMembers(Game->Menus->FindDialog("FrameDialogInGameMenu"),
                    { { "ButtonResume", "DialogInGameMenu_OnResume" },
                      { "ButtonRestart", "DialogInGameMenu_OnRestart" },
                      { "ButtonRetire", "DialogInGameMenu_OnRetire" },
                      { "ButtonQuit", "DialogInGameMenu_OnQuit" } });
    };
    const auto getTime = [] { return MwGetTime(EMwClock::Game); };
    // Opens the in-game menu, checks that the game clock does not move for 100 frames, and then
    // presses the button. The clock is read only after the dialog has come, because the game may
    // still run until then.
    const auto choose = [&](const char* button) {
        Press(SDL_SCANCODE_ESCAPE);
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->Dialogs->GetCurrentFrame()); }, 100)) << GetState();
        const u32 time = getTime();
        Frames(100);
        EXPECT_EQ(getTime(), time);
        Answer(Game->Menus->Dialogs, button);
    };
    for (const bool isRuled : { false, true }) { // once with the game's own rules, once with those of a mode
        SCOPED_TRACE(isRuled);
        // Start launches the title itself, while after Open the launch is still due. The next line
        // calls Launch only in that case.
        isRuled ? Start() : Open();
        ASSERT_TRUE(isRuled || Launch()) << GetState();
        Play(EMenuPage::Main);
        ASSERT_TRUE(IsPlayed()) << GetState();
        Frames(50);
        // The replay record tells one run from another: resuming must keep this object, and
        // restarting must replace it. Holding a reference keeps the old record alive, so a new one
        // cannot get the same address.
        const CMwNodRef<CGameCtnReplayRecord> run = Game->CurrentPlayground->ReplayRecord;
        choose("ButtonResume");
        const u32 time = getTime();
        Frames(100);
        EXPECT_GT(getTime(), time);
        EXPECT_EQ(Game->CurrentPlayground->ReplayRecord, run);
        // The camera is changed before the restart, so that the check below can show that the
        // player's choice outlives the run it was made in.
        Press(SDL_SCANCODE_2);
        choose("ButtonRestart");
        Frames(100);
        ASSERT_TRUE(Game->CurrentPlayground) << GetState();
        EXPECT_NE(Game->CurrentPlayground->ReplayRecord, run);
        EXPECT_EQ(Game->CurrentPlayground->GetCameraSet()->GetCurrentCam()->Id, kCameraFirstPerson) << "as before";
        if (isRuled) EXPECT_EQ(Read(), kShownTexts) << GetState();
        choose(isRuled ? "ButtonQuit" : "ButtonRetire");
        EXPECT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
    }
}

TEST_F(ShownMode, SaysThatItsMapCannotBeShown)
{
    // The map file stays whole, so the map can still be chosen in the menus. The damaged scene
    // makes it fail only when the mode asks for the map, and the player must then get a message
    // and not a mode that waits forever.
    Environment.Files->GetDataFolder()->GetFidByPath(u"Day.Scene3d.Kvz")->WriteContent("damaged");
    Start();
    Play(EMenuPage::Main);
    EXPECT_TRUE(RunUntil([&] { return GetMessage() == "Could not load map!"; })) << GetState();
    Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
    EXPECT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
}

// The mode hears the buttons and scripts of its pages.
TEST_F(ShownMode, ReceivesActionsAndVariablesFromItsPages)
{
    // The page includes this library. Next(6) gives 7, the number that the mode must report below.
    Environment.Files.Disk.Write("user/Scripts/Libs/Sum.Script.txt", "Integer Next(Integer N) { return N + 1; }");
    // The page writes two variables for the UI, and the mode reads them under the same names and
    // repeats them in its status. The status therefore shows that the values have made their way
    // from the page to the mode, and that the login seen by the page is that of the first user.
    Start(R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        declare Layer <=> UIManager.UILayerCreate();
        Layer.DrovalinkPage = """<label id="Go" text="Go" action="It's me &amp; &lt;you&gt;"/><script>
            #Include "Libs/Sum.Script.txt" as Sum
            main() {
                declare netwrite Integer Net_Sum for UI;
                declare netwrite Text Net_Login for UI;
                Net_Sum = Sum::Next(6);
                Net_Login = LocalPlayerInfo.Login;
            }</script>""";
        UIManager.UIAll.UILayers.add(Layer);
        declare UI <=> UIManager.UI[1];
        declare netread Integer Net_Sum for UI;
        declare netread Text Net_Login for UI;
        while (True) {
            UIManager.UIAll.StatusMessage = MapList.count ^ " map, " ^ Net_Sum ^ " " ^ (Net_Login == Users[0].Login) ^
                " " ^ UI.GetLayerDrovalinkAction(Layer);
            yield;
        }
    })");
    for (const bool isShared : { false, true }) {
        SCOPED_TRACE(isShared);
        if (isShared) Share();
        isShared ? Choose(EMenuResult::PlayMap) : Play(EMenuPage::Main);
        const auto reads = [&](const char* text) {
            EXPECT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen).ends_with(text); }, 600))
                << ReadScreen(*this, *Screen) << GetState();
        };
        // The text ends with a space because no action has been received yet. The action is
        // appended there once the label is used.
        reads("1 map, 7 True ");
        const auto& layers = Game->Network->UIConfigMgr->GetLocalPlayerConfig().GetLayers();
        ASSERT_EQ(layers.size(), 1u);
        // Calls the command of the label as a click would. The size was checked before, so that
        // the index is valid.
        layers[0]->LocalPage->GetFirstChild("Go")->Control->GetCommandTarget()->OnAction();
        // The action is written with entities in the page, and the mode must get it decoded: &amp;
        // has become & and &lt;you&gt; has become <you>.
        reads("1 map, 7 True It's me & <you>");
        Leave();
    }
}

// Variables that a mode keeps for a player stay with the player: alone, beside others, and in every seat.
TEST_F(ShownMode, KeepsPersistentVariablesForEachPlayer)
{
    // Each game adds one to the counter of each user in it, and the status lists names and
    // counters. Ann plays alone (Ann1), then Bob does (Bob1), then both together, which must give
    // Ann2 and Bob2. A counter kept for the seat or for the whole game would give other numbers.
    Start(R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        declare All = "";
        foreach (User in Users) {
            declare persistent Integer Visits for User;
            Visits += 1;
            All = All ^ User.Name ^ Visits ^ " ";
        }
        UIManager.UIAll.StatusMessage = All;
        while (!MatchEndRequested) yield;
    })");
    // Looks for each text anywhere on the screen, because the order of the players does not
    // matter. The space at the end of "Ann1 " keeps it from matching a counter such as 12.
    const auto reads = [&](std::initializer_list<const char*> players) {
        const auto has = [&](const char* player) {
            return ReadScreen(*this, *Screen).find(player) != CFastString::npos;
        };
        EXPECT_TRUE(RunUntil([&] { return std::ranges::all_of(players, has); }, 600))
            << ReadScreen(*this, *Screen) << GetState();
        Leave();
    };
    Play(EMenuPage::Main);
    reads({ "Ann1 " });
    SetAndRememberProfile(*Game, *CreatePlayerProfile(*Game, u"Bob"));
    Play(EMenuPage::Main);
    reads({ "Bob1 " });
    Game->Game.Profile->AccountSettings->SetAccount("robert"); // the player has signed in
    Share();
    Choose(EMenuResult::PlayMap);
    reads({ "Ann2 ", "Bob2 " });
}

// The mode gives a medal, which the player still has after a restart. A player who is alone waits for nobody.
TEST_F(ShownMode, GivesMedals)
{
    Start(R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        declare Begin = Now;
        declare Barrier = Synchro_AddBarrier();
        while (!Synchro_BarrierReached(Barrier)) yield;
        Solo_SetNewRecord(Scores[0], CGamePlaygroundScript::EMedal::Gold);
        UIManager.UIAll.StatusMessage = Scores[0].User.Name ^ " after " ^ Now - Begin;
        while (!MatchEndRequested) yield;
    })");
    Play(EMenuPage::Main);
    ASSERT_TRUE(IsPlayed()) << GetState();
    // The 0 is the time spent at the barrier. A single player must find it reached at once,
    // without waiting for a step of the game.
    EXPECT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen).ends_with("Ann after 0"); }, 600))
        << ReadScreen(*this, *Screen);
    // The id is noted while the map is still loaded, because after the restart it is the key to
    // the player's score.
    const CMwId map = Game->GetChallenge()->Identifier.Id;
    Leave();
    ASSERT_TRUE(Quit()) << GetState();
    // The second game runs without the mode, so the medal cannot be given again and must come from
    // the stored profile.
    Title->SoloModeFid = Title->NetModeFid = Title->SplitScreenModeFid = {};
    Open();
    ASSERT_TRUE(Launch()) << GetState();
    const auto& scores = Game->Game.Profile->GameScores;
    const SGamePlayerMapScore* const score = scores ? scores->Maps.Find(map) : nullptr;
    ASSERT_TRUE(score);
    EXPECT_EQ(score->Medal, u32(CGamePlaygroundScript::EMedal::Gold));
}

// The player edits the mode while playing it.
TEST_F(ShownMode, CanBeEditedWhileItIsPlayed)
{
    Start();
    Game->Menus->SystemDialogs = NewMenu("FrameDialogEditScript: Button ButtonOk, Button ButtonCancel");
    // The editor control is added by hand to the dialog. The test keeps a reference to it, so that
    // it can read and change the text the player would see.
    const auto editor = CreateControl<CControlScriptEditor>();
    editor->Id = CMwId("ScriptEditor");
    editor->SetSize({ 1, 1 });
    Game->Menus->FindSystemDialog("FrameDialogEditScript")->AddControl(*editor);
    Play(EMenuPage::Main);
    ASSERT_TRUE(IsPlayed()) << GetState();
    EXPECT_EQ(Read(), kShownTexts) << GetState();
    for (const char16_t* const name : { u"Round two", u"Round six" }) {
        Press(SDL_SCANCODE_F12);
        ASSERT_TRUE(RunUntil([&] { return bool(Game->Menus->SystemDialogs->GetCurrentFrame()); })) << GetState();
        CFastStringInt text = editor->GetText();
        // Replaces nine characters, the length of "Round two" as well as of "Round six". Because
        // all these names are equally long, the second round finds its place just as the first
        // did, and the text awaited on the screen can be put together with substr(9).
        text.replace(text.find(u"Round "), 9, name);
        editor->SetText(text);
        Answer(Game->Menus->SystemDialogs, "ButtonOk");
        const CFastString wanted = ToUtf8(name) + CFastString(kShownTexts).substr(9);
        EXPECT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen) == wanted; }, 600)) << ReadScreen(*this, *Screen);
        // The mode must start again with the new text without sending the player back to the
        // menus.
        EXPECT_TRUE(IsIn(CGameSwitcher::EMode::Playground));
    }
}

// The player is told of the error that has ended a mode, and can still debug it. Once the script is corrected, even by
// another program, the menus list its maps and the mode can be played.
TEST_F(ShownMode, KeepsItsErrorAndRunsAgainOnceFixed)
{
    const CFastString failing = "main() {\n    RequestLoadMap();\n    yield;\n    log(1 / (Now - Now));\n}";
    Start(failing.c_str());
    // Plays until the mode has failed with this message, confirms it and waits for the menus, so
    // that the next attempt starts from the same state.
    const auto fails = [&](const char* error) {
        Play(EMenuPage::Main);
        EXPECT_TRUE(RunUntil([&] { return GetMessage() == error; })) << GetState();
        Answer(Game->BasicDialogs->Dialogs, "ButtonOk");
        EXPECT_TRUE(RunUntil([&] { return Game->Menus->Menus->IsDisplayed; })) << GetState();
        Frames(50);
    };
    fails("[4, 23] Division by zero");
    // A mode that has ended with an error must still be listed for debugging, and must still stand
    // at the line that failed.
    const auto contexts = CScriptEngine::Get()->ListDebuggableContexts(0xFFFFFFFF);
    const auto failed = std::ranges::find_if(contexts, [](const auto* each) { return each->Name == u"Mode:Show"; });
    ASSERT_NE(failed, contexts.end());
    EXPECT_EQ((*failed)->GetPosition().Line, 4);
    Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt",
                                 "#Setting CompatibleMapTypes \"Race\"\n" + failing);
    EXPECT_EQ(LoadModeScriptInfo(*Game, Game->SoloModeScriptName).Info.MapTypes.size(), 2u);
    fails("[5, 23] Division by zero");
    Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", kShownMode);
    Play(EMenuPage::Main);
    ASSERT_TRUE(IsPlayed()) << GetState();
    EXPECT_EQ(Read(), kShownTexts) << GetState();
}

// On the next map, the mode may need some time until it ends the podium.
TEST_F(ShownMode, ShowsItsPodiumOnceForEachMap)
{
    Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(
        CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\Cup\\"), {}, Title->Id);
    Start(R"(main() {
        while (True) {
            RequestLoadMap();
            while (!MapLoaded) yield;
            sleep(1000);
            UIManager.UIAll.UISequence = CGamePlaygroundUIConfig::EUISequence::Playing;
            sleep(1000);
            UIManager.UIAll.UISequence = CGamePlaygroundUIConfig::EUISequence::Podium;
            sleep(1000);
            RequestUnloadMap();
            yield;
        }
    })");
    // Opens the page of the campaign first, because the next line takes its map from
    // CurrentCampaign.
    Do("MenuDrovaSphere_OnCardSolo");
    ChooseMap(Game->CurrentCampaign->GetMapByGlobalIndex(0));
    std::vector<CFastString> seen;
    // The condition also does the recording: it looks at the game again and again and notes the
    // map, with or without its podium, whenever this differs from the last entry. A podium that
    // came back on the next map would add an entry and spoil the order. Five entries are enough to
    // see both maps with their podiums and the return to the first.
    RunUntil([&] {
        if (const auto& played = Game->CurrentPlayground; played && played->IsRunning()) {
            const CFastString map = ToUtf8(Game->GetChallenge()->MapName);
            const CFastString now =
                map + (Member<CMwNodRef<CGamePodium>>(*played->GetInterface(), "Podium") ? ": podium" : "");
            if (seen.empty() || seen.back() != now) seen.push_back(now);
        }
        return seen.size() == 5;
    });
    EXPECT_EQ(seen, (std::vector<CFastString>{ "Bay", "Bay: podium", "Oasis", "Oasis: podium", "Bay" }));
}

// The mode chooses among the maps of the campaign.
TEST_F(ShownMode, ChoosesTheNextMap)
{
    constexpr const char* kScript = R"(main() {
        for (Round, 1, 9) {
            RequestLoadMap();
            while (!MapLoaded) yield;
            UIManager.UIAll.StatusMessage = Round ^ ": " ^ MapName ^ " of " ^ MapList.count ^ ", then " ^ NextMapIndex;
            sleep(500);
            NextMapIndex = 0;
            RequestUnloadMap();
            yield;
        }
    })";
    Title->GeneratedCampaign = CGameCtnCampaign::CreateFromFolder(
        CSystemEngine::s_Instance->GetUserFolder()->GetFolderByPath(u"Maps\\Cup\\"), {}, Title->Id);
    Start(kScript);
    Do("MenuDrovaSphere_OnCardSolo");
    CFastStringInt second;
    Game->Menus->GetMemberText("ChallengeInfosCampaign[1].NameForUi", &second);
    EXPECT_EQ(second, u"Oasis") << "for menus of titles";
    ChooseMap(Game->CurrentCampaign->GetMapByGlobalIndex(1));
    // The game starts with Oasis at index 1, the last of two maps, so the next index wraps to 0.
    // The script sets 0 itself, and Bay follows with 1 as its proposed successor. The script sets
    // 0 again, so Bay is played a third round, whereas the proposed order would have led to Oasis.
    for (const char* const text : { "1: Oasis of 2, then 0", "2: Bay of 2, then 1", "3: Bay of 2, then 1" }) {
        EXPECT_TRUE(RunUntil([&] { return ReadScreen(*this, *Screen).ends_with(text); }))
            << ReadScreen(*this, *Screen) << GetState();
        EXPECT_EQ(Game->Menus->SelectedChallengeInfo->Name, Game->GetChallenge()->MapName) << "as its card says";
    }
}

// The address line of the browser comes and goes with the tool bar, from the start of the game on.
TEST_F(ShownMode, TheAddressLineComesWithTheToolBar)
{
    const CMwNodRef<CScene2d> overlay = NewOverlay();
    const CControlBase* const addressLine =
        FindControlByName(NodAs<CControlBase>(overlay->Mobils[0].Get()), "FrameHeader");
    bool wasSeen = false;
    OnCreate = [&] { Game->SystemOverlay->Overlay = overlay; };
    // Collects with |=, so that a single moment in which the line was visible is remembered until
    // the check after Start.
    OnStart = [&] { wasSeen |= !addressLine->IsActuallyHidden(); };
    Start();
    EXPECT_FALSE(wasSeen);
    for (const bool isAtTop : { true, false }) {
        // A height of 1 is the upper edge, where the tool bar comes, and 0 is away from it. The
        // line must be shown in the first case and hidden again in the second.
        SHands<STitleGame>::Move({ 0, isAtTop ? 1.f : 0.f });
        EXPECT_TRUE(RunUntil([&] { return addressLine->IsActuallyHidden() != isAtTop; }));
    }
}

// A page of the web, and the dialog that is shown while the page loads, use the keys of the menus. When the player has
// closed the page, the keys drive the car or move the editor's cursor again.
TEST_F(ShownMode, APageOverARaceOrAnEditorCanBeReadAndClosed)
{
    // Holds back the answer of the server until the test allows it. Without this the page could be
    // there before the loading dialog was ever seen.
    std::counting_semaphore<> mayAnswer(0);
    CScriptedWebServer proxy([&](const std::string&) {
        mayAnswer.acquire();
        return WebAnswer("200 OK", "<drovalink version='1'><label/></drovalink>");
    });
    // Sends the requests for web pages to the scripted server, so that the test needs no network.
    // It is set before the game opens and removed at the end, because it holds for the whole
    // process and would reach other tests.
    setenv("http_proxy", proxy.GetUrl().c_str(), true);
    OnCreate = [this] { Game->SystemOverlay->Overlay = NewOverlay(); };
    Start(R"(main() {
        RequestLoadMap();
        while (!MapLoaded) yield;
        declare Layer <=> UIManager.UILayerCreate();
        Layer.DrovalinkPage = "<label text=\"News\" drovalink=\"http://home.example/\"/>";
        UIManager.UIAll.UILayers.add(Layer);
        while (!MatchEndRequested) yield; })");
    const CGameDrovalinkBrowser& browser = *Game->SystemOverlay->GetDrovalinkBrowser();
    // Waits for the loading dialog, lets the server answer, and waits until the page is there and
    // the dialog gone. The release comes before the check, so that the server does not stay
    // blocked if the dialog was missing. The Up key must then go to the page, and Escape must
    // close the page and not the game beneath it.
    const auto readPage = [&] {
        const bool hasDialog = RunUntil([&] { return GetDialog() == "FrameThrobber"; });
        mayAnswer.release();
        EXPECT_TRUE(hasDialog && RunUntil([&] { return browser.GetPage() && GetDialog().empty(); })) << GetState();
        Press(SDL_SCANCODE_UP);
        Press(SDL_SCANCODE_ESCAPE);
        EXPECT_FALSE(browser.IsOpen());
    };

    Play(EMenuPage::Main);
    std::vector<CControlBase*> links;
    const auto hasLink = [&] {
        static_cast<CControlContainer&>(*Screen->GetInterfaceRoot())
            .CollectDescendantsOfClass(ClassIdOf<CControlButton>, links);
        return !links.empty();
    };
    ASSERT_TRUE(IsPlayed() && RunUntil(hasLink)) << GetState();
    const auto& race = static_cast<CTestPlayground&>(*Game->CurrentPlayground.Nod());
    const auto isDriving = [&] { return race.GetInputState(*race.Drivers[0], ::Input("_Up")).Value != 0; };
    // The drive key is held while the page opens, and must stop counting at that moment. Pressing
    // Up in readPage ends with the key released, so the car must not drive after the page is
    // closed. The second round presses the key anew and shows that the car obeys again.
    for (int i = 0; i < 2; ++i) {
        Key(SDL_SCANCODE_UP, true), Frames(3);
        EXPECT_TRUE(isDriving());
        links[0]->GetCommandTarget()->OnAction();
        Frames(3);
        EXPECT_FALSE(isDriving());
        readPage();
        EXPECT_FALSE(isDriving());
    }
    Leave();

    Play(EMenuPage::Editors);
    ASSERT_TRUE(RunUntil([&] { return IsIn(CGameSwitcher::EMode::Editor); })) << GetState();
    const auto& editor = static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod());
    for (int i = 0; i < 2; ++i) {
        Frames(10);
        Game->LinkHandler->OpenLink(u"http://home.example/", CGameLinkHandler::Page);
        // The place of the cursor is noted before the page is read. It must not change through the
        // Up key that was meant for the page, but must change through the next one, which comes
        // after closing.
        const GmNat3 cursor = editor.LastCursorCoord;
        readPage();
        EXPECT_EQ(editor.LastCursorCoord, cursor);
        Press(SDL_SCANCODE_UP);
        EXPECT_NE(editor.LastCursorCoord, cursor);
    }
    unsetenv("http_proxy");
}
