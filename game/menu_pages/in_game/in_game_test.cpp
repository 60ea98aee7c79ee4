/*
 * Tests the menu over a running game together with the dialogs that open from it: settings, key
 * bindings, teams, votes and the map list. Each test builds only the frames and controls it needs,
 * then presses buttons or runs actions by name and reads the answer, the profile or a menu member.
 * An answer reads 0 until something sets it, so several tests check it both before and after the
 * decisive step. Dialogs written as routines are advanced by hand with Resume, which returns true
 * while they wait.
 */
#include "control/button.h"
#include "control/label.h"
#include "control/lists/list_card.h"
#include "game/application/profiles/input_bindings.h"
#include "game/map/document/challenge.h"
#include "game/menu_pages/in_game/input_settings.h"
#include "game/menu_pages/in_game/interface_settings.h"
#include "game/menu_pages/in_game/stereoscopy_settings.h"
#include "game/menus/in_game/change_team_dialog.h"
#include "game/menus/in_game/in_game_answers.h"
#include "game/menus/in_game/map_list_dialog.h"
#include "game/menus/in_game/vote_dialog.h"
#include "game/menus/list_rows.h"
#include "game/play_actions.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/vehicles_settings.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "tests/fixtures.h"
#include "tests/game_menus.h"
#include "tests/members.h"
#include "tests/pad.h"

namespace {

struct InGameMenus : testing::Test, SGameMenus {
    // Shows a dialog and returns its pending answer. The frame must already be in Menus->Dialogs,
    // so tests assign that first.
    CGameCtnMenus::CAnswer Open(const char* frame = "FrameDialogInGameMenu")
    {
        return Menus->ShowDialog(Menus->FindDialog(frame));
    }
    // Returns a reference into the profile, so tests can write through it as well as read. The
    // default identifier selects the settings that belong to no vehicle.
    auto& Vehicle(const SGameCtnIdentifier& model = {})
    {
        return Profile->Get<CGamePlayerProfileChunk_VehiclesSettings>()->GetVehicle(model);
    }
};

// Receives votes in place of the game. One sign is added for each call, so comparing the whole
// string checks the number of votes and their order too: "-" means exactly one vote, against.
class CVoter : public CMwNod {
public:
    void OnVote(bool vote) { Votes += vote ? '+' : '-'; }
    CFastString Votes;
};

} // namespace

// The code that opened the menu reads the answer. Some buttons also close the menu.
TEST_F(InGameMenus, EachButtonGivesItsAnswerCode)
{
    // The codes stand here as plain numbers, so changing the value of an answer constant makes a
    // case fail.
    const struct {
        const char* Action;
        u32 Code;
        bool Closes;
    } cases[] = {
        { "DialogInGameMenuAdvanced_OnBecomeReferee", 70, true },
        { "DialogRefereeStatus_OnCancel", 71, false },
        { "DialogInGameMenu_OnAdvanced", 72, false },
        { "DialogInGameMenuAdvanced_OnCancel", 73, false },
        { "DialogInGameMenu_OnResume", 75, true },
        { "DialogInGameMenu_Spectator", 79, true },
        { "DialogInGameMenu_Buddy", 80, true },
        { "DialogInGameMenu_Abuse", 81, true },
        { "DialogInGameMenu_Kick", 83, true },
        { "DialogInGameMenuAdvanced_OnSaveReplay", 84, true },
        { "DialogInGameMenuAdvanced_OnSavePrevReplay", 85, true },
        { "DialogInGameMenu_OnChangeTeam", 86, false },
        { "DialogInGameMenu_OnValidateBest", 87, false },
        { "DialogInGameMenu_OnQuit", 91, true },
        { "DialogInGameMenuAdvanced_OnSaveChallenge", 92, true },
        { "DialogInGameMenu_OnRetire", 93, false },
        { "DialogInGameMenu_OfficialMode", 94, true },
        { "DialogInGameMenuAdvanced_OnPlayerProfile", 95, true },
        { "DialogInGameMenu_Ban", 96, true },
        { "DialogInGameMenuAdvanced_OnVote", 97, true },
        { "DialogInGameMenu_SwitchFavourite", 109, false },
        { "DialogInGameMenu_OnSoloOfficialMode", 112, false },
        { "DialogInGameMenu_OnServerSettings", 116, false },
        { "DialogInGameMenu_OnRestart", 76, true },
        { "DialogInGameMenu_OnNextMap", 77, true },
        { "DialogInGameMenu_OnBalanceTeams", 78, true },
        { "DialogInGameMenu_OnVoteRestart", 100, true },
        { "DialogInGameMenu_OnVoteNextMap", 101, true },
        { "DialogInGameMenu_OnVoteBalanceTeams", 102, true },
        { "DialogInGameMenu_OnScriptSettings", 110, true },
        { "DialogInGameMenu_OnMapList", 111, true },
    };
    // A frame without controls is enough, because RunAction finds an action by its name and needs
    // no button.
    Menus->Dialogs = NewMenu("FrameDialogInGameMenu:");
    for (const auto& [action, code, closes] : cases) {
        // Opened anew for each case, since the case before may have closed the menu or left an
        // answer.
        const auto answer = Open();
        EXPECT_TRUE(Menus->RunAction(action)) << action;
        EXPECT_EQ(*answer, code) << action;
        EXPECT_EQ(IsInGameMenuShown(*Menus), !closes) << action;
    }
}

TEST_F(InGameMenus, ChangeTeamDialogShowsPlayersAndReturnsTheTeam)
{
    // Only some of the controls are present, for instance no label for the first team. The dialog
    // has to work with those it finds.
    Menus->Dialogs = NewMenu("FrameDialogChangeTeam: Button ButtonJoinTeam1, Button ButtonJoinTeam2, Label "
                             "LabelTeamName2, ListCard ListCardPlayers2");
    const auto answer = Menus->Part<CChangeTeamDialog>().DialogChangeTeam(
        { { { { .Name = u"Red", .DisplayName = u"$f00Red", .Players = {} },
              { .Name = u"Blue", .DisplayName = u"$00fBlue", .Players = { { u"Ann" }, { u"Bob" } } } } } });
    // The label reads "Blue", without the "$00f" that stands in front of it in DisplayName.
    EXPECT_EQ(FindNamed<CControlLabel>(Find(Menus->Dialogs, "LabelTeamName2"), "LabelTeamName2")->Label, u"Blue");
    // One card for each player of the second team, Ann and Bob.
    EXPECT_EQ(FindNamed<CControlListCard>(Menus->Dialogs->GetCurrentFrame(), "ListCardPlayers2")->GetListCardCount(),
              2u);
    Press(Menus->Dialogs, "ButtonJoinTeam2");
    EXPECT_EQ(*answer, 89u);
}

TEST_F(InGameMenus, VoteIsCastOnceAndNotWhenTimeRunsOut)
{
    Menus->Dialogs = NewMenu("FrameDialogVote: Button ButtonVoteYes, Button ButtonVoteNo");
    const CMwNodRef<CVoter> voter = new CVoter;
    CMwRoutine vote = CVoteDialog::DialogVote(Menus.Get(), u"Kick Bob?", { *voter, &CVoter::OnVote });
    // True, because nobody has voted yet and the time has not run out.
    EXPECT_TRUE(vote.Resume());
    // Both buttons are pressed before the routine runs again. Only the first press may count, so
    // the later "Yes" must neither replace the "No" nor add a second vote.
    Press(Menus->Dialogs, "ButtonVoteNo");
    Press(Menus->Dialogs, "ButtonVoteYes");
    EXPECT_FALSE(vote.Resume());
    EXPECT_EQ(voter->Votes, "-");

    // Makes each frame last 1000 ms, so that one pass of the loop below stands for one second.
    Core->SetFixedStep(true, 1000);
    vote = CVoteDialog::DialogVote(Menus.Get(), u"Kick Bob?", { *voter, &CVoter::OnVote });
    u32 seconds = 0;
    // The limit of 100 ends the loop even if the vote does not end by itself. The expected count
    // of 60 means that the dialog waits one minute.
    for (; vote.Resume() && seconds < 100; ++seconds) Frame();
    EXPECT_EQ(seconds, 60u);
    EXPECT_EQ(GetShown(Menus->Dialogs), "");
    // Still the single sign from the first vote: running out of time closes the dialog and reports
    // nothing.
    EXPECT_EQ(voter->Votes, "-");
}

TEST_F(InGameMenus, MapListDialogReturnsTheChosenMap)
{
    Menus->Dialogs =
        NewMenu("FrameDialogMapList: Button ButtonOk, Button ButtonJumpNow, Label LabelMapName, ListCard ListCard");
    auto& list = *FindNamed<CControlListCard>(Menus->FindDialog("FrameDialogMapList"), "ListCard");
    // The list makes its cards from a model. The test builds one with a button "ButtonSelection",
    // since that is what a click on a row presses.
    const CMwNodRef<CControlFrame> model = CreateControl<CControlFrame>();
    const CMwNodRef<CControlBase> button = model->CreateControlByTypeName("Button");
    button->Id = CMwId("ButtonSelection");
    model->AddControl(*button);
    list.CardsModels.emplace_back(model.Get());

    using SChoice = CMapListDialog::SChoice;
    SChoice choice;
    // Takes the menus and the target as parameters, because the coroutine keeps those for as long
    // as it runs, while captures would stay in the closure.
    const auto ask = [](CMwNodRef<CGameCtnMenus> menus, SChoice* choice) -> CMwRoutine {
        *choice =
            co_await CMapListDialog::DialogMapList(menus, { { u"Bay", "ann" }, { u"Hill", "bob" } }, false, 60000);
    };
    // Presses the selection button on the card of a row. Rows count from 0, so row 1 is "Hill".
    const auto click = [&](u32 row) { FindControlByName(list.GetListCard(row), "ButtonSelection")->OnAction(); };
    CMwRoutine asking = ask(Menus.Get(), &choice);
    asking.Resume();
    EXPECT_EQ(FindNamed<CControlButton>(Menus->Dialogs->GetCurrentFrame(), "ButtonOk")->GetText(),
              u"Vote set next map");
    click(1);
    Press(Menus->Dialogs, "ButtonJumpNow");
    // The button has only set the answer. The routine must run once more to turn it into a choice.
    asking.Resume();
    EXPECT_EQ(choice.Action, SChoice::JumpToMap);
    EXPECT_EQ(choice.Map, 1u);

    // With one column per page, the list has a second page to turn to. The dialog must not keep
    // this page: opened again, it starts at page 0.
    list.NbColumnsPerPage = 1;
    list.OnNextPage();
    EXPECT_EQ(list.GetCurrentPage(), 1u);
    asking = ask(Menus.Get(), &choice);
    asking.Resume();
    EXPECT_EQ(list.GetCurrentPage(), 0u);
    Press(Menus->Dialogs, "ButtonOk"); // the player has chosen no map
    asking.Resume();
    // The earlier choice of row 1 must not carry over into a dialog that is opened afresh.
    EXPECT_EQ(choice.Action, SChoice::None);

    // When the routine that asks is destroyed, its dialog closes, but the list takes a moment to fade. A click on the
    // list must do no harm then.
    asking = ask(Menus.Get(), &choice);
    asking.Resume();
    asking = {};
    // Nothing is checked after this call. The test passes if the click returns without reaching
    // into the state of the routine destroyed above.
    click(0);
}

// The player goes from the menu into its settings, and from there back into the game.
TEST_F(InGameMenus, LeavingSettingsReturnsToTheGame)
{
    Menus->Dialogs = NewMenu(R"(FrameDialogInGameMenu: Button ButtonResume
        FrameDialogInputSettings: Button ButtonQuit
        FrameDialogInterfaceSettings: Button ButtonOk
        FrameDialogStereoscopySettings: Button ButtonQuit)");
    const std::pair<const char*, const char*> cases[] = {
        { "DialogInGameMenuAdvanced_OnInputSettings", "ButtonQuit" },
        { "DialogInGameMenuAdvanced_OnInterfaceSettings", "ButtonOk" },
        { "DialogInGameMenuAdvanced_OnStereoscopySettings", "ButtonQuit" },
    };
    for (const auto& [open, leave] : cases) {
        const auto answer = Open();
        // The settings take the place of the menu, yet the code that opened it must still see 0,
        // which means no answer.
        Menus->RunAction(open);
        EXPECT_FALSE(IsInGameMenuShown(*Menus));
        EXPECT_EQ(*answer, 0u) << open;
        Press(Menus->Dialogs, leave);
        // 75 is the answer of the button "Resume", so leaving the settings looks to the waiting
        // code as if the player had pressed it.
        EXPECT_EQ(*answer, 75u) << open;
    }
}

// The player opens the list of keys from a dialog with other settings. Changes in that dialog are kept, and the menu
// has no answer until the player closes the list.
TEST_F(InGameMenus, KeyBindingsCanBeChangedDuringTheGame)
{
    Menus->Dialogs = NewMenu(R"(FrameDialogInGameMenu:
        FrameDialogInputSettings: Button ButtonEditBindings
        FrameDialogSetInputDevice: ListCard ListCardInputs, Button ButtonOk)");
    auto& list = *FindNamed<CControlListCard>(Menus->FindDialog("FrameDialogSetInputDevice"), "ListCardInputs");
    // The model for the rows of the key list. Without its "ButtonSelection", the test could not
    // choose an action to bind.
    const CMwNodRef<CControlFrame> row = CreateControl<CControlFrame>();
    const CMwNodRef<CControlBase> button = row->CreateControlByTypeName("Button");
    button->Id = CMwId("ButtonSelection");
    row->AddControl(*button);
    list.CardsModels.emplace_back(row.Get());
    // Fills the profile with bindings first, since the list and the checks below read them from
    // there.
    EnsureProfileInputBindings(*Game, *Profile);

    const auto answer = Open();
    Menus->RunAction("DialogInGameMenuAdvanced_OnInputSettings");
    // Changed but not confirmed: the dialog with this value is left through the button for the key
    // list. The value must be in the profile nonetheless.
    WriteMember(*Menus, "DialogInputSettings_RumbleIntensity", 0.25f);
    Press(Menus->Dialogs, "ButtonEditBindings");
    EXPECT_EQ(Profile->GetGameSettings().RumbleIntensity, 0.25f);
    const auto rows = Member<CControlListItems>(*Menus, "InputsList_Actions");
    // Finds the row by the text it shows, so the test does not depend on the order of the actions.
    const auto menu = std::ranges::find(rows, u"Menu", [](const auto& each) { return each->StrInt1; });
    ASSERT_NE(menu, rows.end());
    // Choosing a row opens a dialog that waits for a key. The frames around the key press let it
    // first appear and then take the key.
    FindControlByName(list.GetListCard(u32(menu - rows.begin())), "ButtonSelection")->OnAction();
    Frames(2);
    Key(SDL_SCANCODE_M, true);
    Frames(2);
    // The dialog closes by itself once it has its key, without a further confirmation.
    EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
    const auto keys =
        Profile->GetInputBindings("PlaygroundCommon", false)->GetBindings(GetCommonPlayAction("Menu"), {}, 0);
    EXPECT_TRUE(std::ranges::any_of(keys, [](const auto& key) { return key.ObjectIndex == SInputKey("M"); }));
    EXPECT_EQ(*answer, 0u);
    Press(Menus->Dialogs, "ButtonOk");
    // Leaving through the key list gives 114, not the 75 that the other settings give, so the
    // waiting code can tell the two apart.
    EXPECT_EQ(*answer, 114u);
    // The list for a single device can have the same button "Cancel". This button must leave the new key as it is.
    Menus->RunAction("DialogInputSettingsBindings_OnCancel");

    Open();
    Menus->RunAction("DialogInGameMenuAdvanced_OnInputSettings");
    Press(Menus->Dialogs, "ButtonEditBindings");
    // Resetting changes the bindings at once, while the list is still open. Cancel must then bring
    // back what was there when the list was opened: as many keys for "Menu" as before, with M
    // among them.
    ResetInputBindings(*Game, {}, false); // restores the defaults, as the player can do in the list
    Menus->RunAction("DialogInputSettingsBindings_OnCancel");
    const auto left =
        Profile->GetInputBindings("PlaygroundCommon", false)->GetBindings(GetCommonPlayAction("Menu"), {}, 0);
    EXPECT_EQ(left.size(), keys.size());
    EXPECT_TRUE(std::ranges::any_of(left, [](const auto& key) { return key.ObjectIndex == SInputKey("M"); }));
}

// Cancel brings back the bindings from the moment the list was opened. A pad that came later is
// not in them, so it must not lose its keys by the way back.
TEST_F(InGameMenus, APadWorksThatWasPluggedInBeforeTheKeysWereCancelled)
{
    Menus->Dialogs = NewMenu("FrameDialogInputSettings: Button ButtonEditBindings\nFrameDialogSetInputDevice:");
    EnsureProfileInputBindings(*Game, *Profile);
    Menus->Part<CInputSettingsDialog>().DialogInputSettings({}, false);
    Press(Menus->Dialogs, "ButtonEditBindings");
    // Plugged in only now, after the list has opened. The frames that follow give the game time to
    // notice it.
    const SPad pad;
    Frames(4);
    const CInputDevice& device = *Game->InputPort->ConnectedDevices.back();
    // Makes sure that the newest device is really the pad. Otherwise the last check could pass
    // because of the keys of another device.
    ASSERT_EQ(device.GetKind(), EInputDeviceKind::Pad);
    Menus->RunAction("DialogInputSettingsBindings_OnCancel");
    const auto keys = Profile->GetInputBindings("PlaygroundCommon", false);
    EXPECT_FALSE(keys->GetBindings(GetCommonPlayAction("Menu"), device.InstanceId, 0).empty());
}

TEST_F(InGameMenus, AnalogSettingsAreStoredForEachVehicle)
{
    Menus->Dialogs = NewMenu("FrameDialogInputSettings: Button ButtonQuit, Button ButtonApplyAll, Slider "
                             "SliderMouseAccelQuantity, Frame FrameMouseSettings");
    const SGameCtnIdentifier car{ CMwId("Car"), CMwId("Vehicles"), {} };
    // A value unlike any that the dialog will write, so that an unwanted change to the car shows.
    Vehicle(car).AnalogSensitivity = 2;
    auto& dialog = Menus->Part<CInputSettingsDialog>();
    dialog.DialogInputSettings({}, false);
    WriteMember(*Menus, "DialogInputSettings_AnalogSensitivity", 0.5f);
    EXPECT_EQ(Member<float>(*Menus, "DialogInputSettings_AnalogSensitivity"), 1) << "no device can do less";
    WriteMember(*Menus, "DialogInputSettings_AnalogSensitivity", 1.7f);
    Press(Menus->Dialogs, "ButtonQuit");
    // no map is loaded that names a vehicle, so the dialog has changed the settings that belong to no vehicle
    EXPECT_EQ(Vehicle().AnalogSensitivity, 1.7f);
    EXPECT_EQ(Vehicle(car).AnalogSensitivity, 2);

    // Opened again and confirmed with the button for all vehicles, the dialog copies the 1.7 it
    // shows over the car's own 2.
    dialog.DialogInputSettings({}, false);
    Press(Menus->Dialogs, "ButtonApplyAll");
    EXPECT_EQ(Vehicle(car).AnalogSensitivity, 1.7f);

    CGameCtnChallenge map;
    map.VehicleIdentifier = car;
    // The loaded map now names the car, so the dialog must show the car's 3 and not the 1.7 that
    // belongs to no vehicle.
    Game->Game.Map = &map;
    Vehicle(car).AnalogSensitivity = 3;
    dialog.DialogInputSettings({}, false);
    EXPECT_EQ(Member<float>(*Menus, "DialogInputSettings_AnalogSensitivity"), 3);

    // Without a profile there is nothing to read or to store. The dialog falls back to 1 for both
    // values, and leaving it must not touch the car's settings.
    Game->Game.Profile = {};
    dialog.DialogInputSettings({}, true);
    EXPECT_EQ(Member<float>(*Menus, "DialogInputSettings_AnalogSensitivity"), 1);
    EXPECT_EQ(Member<float>(*Menus, "DialogInputSettings_AnalogDeadZone"), 1);
    Press(Menus->Dialogs, "ButtonQuit");
    EXPECT_EQ(Vehicle(car).AnalogSensitivity, 3);
}

TEST_F(InGameMenus, TheCrosshairChangesAtOnce)
{
    Menus->Dialogs = NewMenu("FrameDialogInterfaceSettings: Button ButtonOk, Button ButtonCrosshairNameUseDefault");
    auto& game = *Profile->Get<CGamePlayerProfileChunk_GameSettings>();
    game.Crosshair.Name = u"Dot";
    Menus->Part<CInterfaceSettingsDialog>().DialogInterfaceSettings({});
    EXPECT_EQ(Member<CFastStringInt>(*Menus, "DialogInterfaceSettings_CrosshairName"), u"Dot");
    // Written while the dialog is open, with no press of "ButtonOk". The profile must hold the new
    // values right away.
    WriteMember(*Menus, "DialogInterfaceSettings_CrosshairOpacity", 0.5f);
    WriteMember(*Menus, "DialogInterfaceSettings_AllyCustomColor", true);
    EXPECT_EQ(game.Crosshair.Opacity, 0.5f);
    EXPECT_TRUE(game.Allies.IsCustom);
    Press(Menus->Dialogs, "ButtonCrosshairNameUseDefault");
    EXPECT_EQ(game.Crosshair.Name, u"");

    // The chooser is added only now, so the dialog is opened a second time below to find it and
    // connect it.
    const CMwNodRef<CControlColorChooser> chooser = CreateControl<CControlColorChooser>();
    chooser->Id = CMwId("ColorChooser");
    Menus->FindDialog("FrameDialogInterfaceSettings")->AddControl(*chooser);
    Menus->Part<CInterfaceSettingsDialog>().DialogInterfaceSettings({});
    chooser->SetColor({ 0, 1, 0 });
    chooser->Report(false);
    // Pure green lies at 120 of the 360 degrees of the colour circle, hence a hue of 1/3.
    EXPECT_FLOAT_EQ(game.Crosshair.Color.Hue, 1 / 3.0f);
}

TEST_F(InGameMenus, StereoscopyKeepsWhatIsTyped)
{
    // The percentage is kept as a fraction, so reading it back converts twice. Trying every whole
    // number catches a conversion that cuts off where it should round, and would return one less
    // for some of them.
    for (u32 percent = 0; percent <= 100; ++percent) {
        WriteMember(*Menus, "DialogStereoscopySettings_StrengthPercent", percent);
        EXPECT_EQ(Member<u32>(*Menus, "DialogStereoscopySettings_StrengthPercent"), percent);
    }
    // The loop ended with 100 percent, which is a strength of 1.
    EXPECT_EQ(Game->Stereoscopy.Strength, 1);
    // Both members describe one size: 10 inches are 25.4 cm, so a value written in one unit must
    // show in the other.
    WriteMember(*Menus, "DialogStereoscopySettings_DisplaySize_inch", 10.f);
    EXPECT_FLOAT_EQ(Member<float>(*Menus, "DialogStereoscopySettings_DisplaySize_cm"), 25.4f);
    WriteMember(*Menus, "DialogStereoscopySettings_DisplaySize_inch", 15.f);
    // The viewport counts in metres: 15 inches times 0.0254 are 0.381.
    EXPECT_FLOAT_EQ(Viewport.Stereo.GetScreenDiagonal(Viewport.GetSize()), 0.381f);
    Menus->RunAction("DialogStereoscopySettings_Enable");
    // Runs after Enable, so the checks show that the default values reset the strength to 0.15 but
    // do not switch stereoscopy off.
    Menus->RunAction("DialogStereoscopySettings_DefaultValues");
    EXPECT_TRUE(Game->Stereoscopy.IsEnabled);
    EXPECT_EQ(Game->Stereoscopy.Strength, 0.15f);
}

// A dialog closes when the routine that waits for its answer is destroyed.
TEST_F(InGameMenus, DialogsEndWithTheirRoutines)
{
    // Frames without controls will do, because only opening and closing is tested.
    Menus->Dialogs = NewMenu("FrameDialogVote:\nFrameDialogMapList:");
    const auto listMaps = [](CMwNodRef<CGameCtnMenus> menus) -> CMwRoutine {
        co_await CMapListDialog::DialogMapList(menus, {}, true, 1000);
    };
    // Covers a routine that was never started, one that has just opened its dialog, and one that
    // has been resumed again while waiting.
    for (int waits = 0; waits < 3; ++waits) {
        // Creating a routine shows nothing yet; its dialog opens with the first Resume. Therefore
        // both can be made in advance although they share the same menu.
        CMwRoutine routines[] = { CVoteDialog::DialogVote(Menus.Get(), u"Kick Bob?", {}), listMaps(Menus.Get()) };
        for (CMwRoutine& routine : routines) {
            for (int i = 0; i < waits; ++i) EXPECT_TRUE(routine.Resume());
            EXPECT_EQ(Menus->Dialogs->IsDisplayed, waits != 0);
            // Assigning an empty routine destroys the old one in the middle of its wait. The
            // dialog must be gone at once, before any frame runs, or it would stay open with
            // nobody to take its answer.
            routine = {};
            EXPECT_FALSE(Menus->Dialogs->IsDisplayed);
        }
    }
}
