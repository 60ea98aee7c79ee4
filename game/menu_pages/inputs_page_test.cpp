/*
 * Tests the page of controls through what the player sees and does: rows are read as text, keys
 * arrive as events, and dialogs are answered by their buttons. The fixture puts the actions into a
 * parent set and the bindings into its child, then opens the page. Assign chooses a row and
 * resumes InputsList_WaitForKey by hand, one step per frame, so that a test can send an input in a
 * given frame and count the frames until the wait ends. Within a test, later steps build on the
 * keys that earlier ones have bound.
 */
#include "game/menu_pages/inputs_page.h"

#include "game/play_actions.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "tests/fixtures.h"
#include "tests/game_menus.h"
#include "tests/pad.h"

namespace {

// Stands at namespace scope because the set gets only its address. DeviceIndex 0 makes it a shared
// action, so the card for per-player actions stays hidden.
const SInputDesc kSteer{ .Kind = EInputValueKind::Axis, .Name = "Steer", .DeviceIndex = 0, .ObjectIndex = 50 };

struct InputsPage : testing::Test, SPad, SGameMenus {
    InputsPage()
    {
        Menus->Menus =
            NewMenu("FrameConfigureInputs: ListCard ListCardInputs, Button CardBack, Button CardPlayerInputs");
        const CMwNodRef<CControlFrame> row = CreateControl<CControlFrame>();
        const CMwNodRef<CControlBase> button = row->CreateControlByTypeName("Button");
        button->Id = CMwId("ButtonSelection");
        row->AddControl(*button);
        // The list needs this model before the page is opened, because its rows are made from it;
        // Choose looks for ButtonSelection in them.
        FindNamed<CControlListCard>(Menus->FindPage("FrameConfigureInputs"), "ListCardInputs")
            ->CardsModels.emplace_back(row.Get());
        Set->Parent = Profile->GetInputBindings("PlaygroundCommonBase", true);
        Set->AddAction(&kSteer);
        AddCommonPlayButtons(*Set->Parent);
        for (const auto& device : Game->InputPort->ConnectedDevices) BindCommonPlayButtons(*Set, *device);
        Page.MenuConfigureInputs();
    }
    CFastStringInt GetKeys(std::string_view action) const
    {
        for (const auto& row : Member<CControlListItems>(*Menus, "InputsList_Actions"))
            if (row->StrInt1 == WidenLatin1(action)) return row->StrInt2;
        // Tells an action that is not listed from a listed one without a key, which gives
        // "<None>".
        return u"?";
    }
    // Chooses `action`, and calls `play` in each frame until the wait for a key ends, or for ten frames. Returns the
    // number of frames.
    u32 Assign(std::string_view action, const std::function<void(u32 frame)>& play)
    {
        const auto rows = Member<CControlListItems>(*Menus, "InputsList_Actions");
        for (u32 i = 0; i < rows.size(); ++i)
            if (rows[i]->StrInt1 == WidenLatin1(action)) Choose(i);
        EXPECT_EQ(std::exchange(Menus->MenuResult, EMenuResult::None), EMenuResult::BindKey);
        CMwRoutine waiting = CInputsPage::InputsList_WaitForKey(Menus.Get());
        u32 frame = 0;
        // Resume runs the wait up to its next pause, then `play` sends inputs that the following
        // Resume finds. A key sent in frame 0 thus ends the wait with the result 1, and a question
        // answered in frame 1 gives 2.
        for (; waiting.Resume() && frame < 10; ++frame) {
            play(frame);
            Frame();
        }
        // Destroys a wait that was given up. This runs the destructor of CInputsCapture, without
        // which the port would stay in Config mode.
        waiting = {};
        Frame(); // from this frame on, the menus get the inputs again
        EXPECT_EQ(Game->InputPort->GetInputsMode(), EInputsMode::NotTimed);
        return frame;
    }
    void Choose(u32 row) const
    {
        auto& list = *FindNamed<CControlListCard>(Menus->FindPage("FrameConfigureInputs"), "ListCardInputs");
        FindControlByName(list.GetListCard(row), "ButtonSelection")->OnAction();
    }
    void MoveMouse() const
    {
        for (int i = 0; i < 16; ++i) {
            SDL_Event event = {};
            event.type = SDL_MOUSEMOTION;
            event.motion.xrel = 1;
            GetSdl()->PushEvent(&event);
        }
    }
    void Answer(const char* button) const { Press(Game->BasicDialogs->Dialogs, button); }

    // These initializers run before the body of the constructor, which uses both members.
    const CMwNodRef<CInputBindingsConfig> Set = Profile->GetInputBindings("PlaygroundCommon", true);
    CInputsPage& Page = Menus->Part<CInputsPage>();
};

} // namespace

TEST_F(InputsPage, ListsActionsWithTheirKeys)
{
    EXPECT_EQ(GetKeys("Camera 1"), u"1, Keypad 1");
    EXPECT_EQ(GetKeys("Steer"), u"<None>");
    EXPECT_EQ(GetKeys("_CameraXAxis"), u"?");
    EXPECT_FALSE(Find(Menus->Menus, "CardPlayerInputs")->GetIsVisible()) << "there are none";

    // The page lists the keys for the split screen only until the player leaves it.
    Profile->GetInputBindings("QorMultiLocal_deprecated", true);
    // This view lists only per-player actions, and "Camera 1" is none.
    Menus->RunAction("MenuConfigureInputs_OnSplitScreenInputs");
    EXPECT_EQ(GetKeys("Camera 1"), u"?");
    // MenuConfigureInputs resets the filter only if it comes from another page, so the test
    // pretends that the player has left.
    Menus->CurrentPage = EMenuPage::Profile;
    Page.MenuConfigureInputs();
    EXPECT_EQ(GetKeys("Camera 1"), u"1, Keypad 1");
}

TEST_F(InputsPage, TakesTheFirstKeyThatFits)
{
    // The mouse moves come before A in the same frame, so the wait must pass over them.
    EXPECT_EQ(Assign("Analyser", [&](u32) { MoveMouse(), Key(SDL_SCANCODE_A, true); }), 1u);
    EXPECT_EQ(GetKeys("Analyser"), u"A, -");
    EXPECT_EQ(Assign("Analyser",
                     [&](u32) {
                         // Only B fits, because the action needs a button that is pressed: A is released, and the axis
                         // is no button.
                         Key(SDL_SCANCODE_A, false);
                         SetAxis(1, 1);
                         Key(SDL_SCANCODE_B, true);
                     }),
              1u);
    // The new key goes first and the newest former one second, so "-" has dropped out.
    EXPECT_EQ(GetKeys("Analyser"), u"B, A");

    Game->InputPort->SetAnalogResponse(1, 0); // another test may have changed this setting, because all ports share it
    // Frames 0 to 2 stay below the limit of 0.75. Frame 3 passes it, which makes four frames.
    EXPECT_EQ(Assign("Steer", [&](u32 frame) { SetAxis(1, frame < 3 ? 0.74f : 0.77f); }), 4u);
    EXPECT_NE(GetKeys("Steer"), u"<None>");
    EXPECT_EQ(Assign("Analyser", [&](u32) { Key(SDL_SCANCODE_ESCAPE, true); }), 1u);
    EXPECT_EQ(GetKeys("Analyser"), u"B, A");
    EXPECT_EQ(Assign("Analyser", [](u32) {}), 10u); // no key is pressed, so `Assign` gives up after ten frames
}

// Alt, Ctrl and Shift are assigned only when they are released, and not if the player has used them with another key or
// to go to another window.
TEST_F(InputsPage, AssignsAModifierOnlyIfItIsReleasedAlone)
{
    const auto press = [](SDL_Scancode key, bool isPressed, u16 modifiers = 0) {
        SDL_Event event = {};
        event.type = isPressed ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.state = isPressed;
        event.key.keysym = { .scancode = key, .sym = 0, .mod = modifiers, .unused = 0 };
        GetSdl()->PushEvent(&event);
    };
    constexpr SDL_Scancode kAlt = SDL_SCANCODE_LALT, kTab = SDL_SCANCODE_TAB;
    const struct {
        std::vector<std::function<void()>> Frames;
        const char16_t* Keys;
    } cases[] = {
        { { [&] { press(kAlt, true); }, [&] { press(kAlt, false), Window.IsFocused = false; } }, u"-" },
        { { [&] { press(kAlt, true); }, [&] { press(kTab, true, KMOD_ALT), press(kTab, false, KMOD_ALT); },
            [&] { press(kAlt, false); } },
          u"-" },
        { { [&] { press(SDL_SCANCODE_RCTRL, true); }, [&] { press(SDL_SCANCODE_B, true); } }, u"B, -" },
        { { [&] { press(kAlt, true); }, [&] { press(kAlt, false); } }, u"Left Alt, B" },
    };
    // The cases share one fixture, so their order counts: the last one expects "Left Alt, B"
    // because the one before has bound B.
    for (const auto& [frames, keys] : cases) {
        Assign("Analyser", [&](u32 frame) {
            if (frame < frames.size()) frames[frame]();
        });
        EXPECT_EQ(GetKeys("Analyser"), keys);
        // The first case has taken the focus away.
        Window.IsFocused = true;
        Frames(20);
    }
}

// When the menus come back after a key was assigned, the next press of Return chooses the same row.
TEST_F(InputsPage, RowKeepsTheFocusAfterAKeyIsAssigned)
{
    CGameMenuFrame& page = *Menus->FindPage("FrameConfigureInputs");
    auto& list = *FindNamed<CControlListCard>(&page, "ListCardInputs");
    list.GridSize = { 0.5f, 0.1f };
    list.NbLinesPerPage = 5;
    list.NbColumnsPerPage = 1;
    // Keeps the list alive while it belongs to no page.
    const CMwNodRef<CControlBase> held = &list;
    page.RemoveControl(list);
    page.AddControl(list, { 0, 0.5f, 0 });
    Page.InputsList_Update();
    const CFastStringInt third = Member<CControlListItems>(*Menus, "InputsList_Actions")[2]->StrInt1;
    const auto isThere = [&] { return list.GetListCard(2) && list.GetListCard(2)->HasFocus(); };
    for (const auto& [key, name] : { std::pair(SDL_SCANCODE_F7, u"F7"), { SDL_SCANCODE_F8, u"F8" } }) {
        EMenuResult result = EMenuResult::None;
        const auto run = [](CMwNodRef<CGameCtnMenus> menus, EMenuResult* result) -> CMwRoutine {
            *result = co_await menus->DoMenus();
        };
        CMwRoutine menus = run(Menus.Get(), &result);
        for (int frame = 0; frame < 60 && menus.Resume(); ++frame, Frame()) {
            if (frame % 4 != 3) continue;
            // In the first round, Down is pressed until the third row has the focus, then Return.
            // In the second round only Return is pressed, so F8 reaches the third action only if
            // its row has kept the focus.
            const SDL_Scancode next = isThere() || name[1] == u'8' ? SDL_SCANCODE_RETURN : SDL_SCANCODE_DOWN;
            Key(next, true), Key(next, false);
        }
        ASSERT_EQ(result, EMenuResult::BindKey);
        CMwRoutine waiting = CInputsPage::InputsList_WaitForKey(Menus.Get());
        for (int frame = 0; frame < 10 && waiting.Resume(); ++frame, Frame())
            if (frame == 2) Key(key, true), Key(key, false);
        EXPECT_NE(GetKeys(ToUtf8(third)).find(name), CFastStringInt::npos);
    }
}

TEST_F(InputsPage, UpdatesTheKeysWhenAPadIsConnected)
{
    // Lets FollowDevices note the present count first; otherwise the new pad might count as known
    // from the start.
    Frames(3);
    const CFastStringInt before = GetKeys("Menu");
    const SPad pad;
    Frames(3);
    EXPECT_NE(GetKeys("Menu"), before);
}

TEST_F(InputsPage, KeepsItsListPageWhenShownAgain)
{
    auto& list = *FindNamed<CControlListCard>(Menus->FindPage("FrameConfigureInputs"), "ListCardInputs");
    // m_LastListPage is still 0 here, because the player has not gone back. If the page took the
    // next call for a new opening, the list would jump to page 0.
    list.SetCurrentPage(1);
    ASSERT_EQ(list.GetCurrentPage(), 1u);
    Page.MenuConfigureInputs();
    EXPECT_EQ(list.GetCurrentPage(), 1u);
}

TEST_F(InputsPage, AsksBeforeAKeyIsTakenAway)
{
    const auto tryKey = [&](SDL_Scancode key, const char* answer) {
        // The key is sent in frame 0, which brings up the dialog, and the button is pressed in
        // frame 1.
        return Assign("Analyser", [&, key, answer](u32 frame) { frame == 0 ? Key(key, true) : Answer(answer); });
    };
    EXPECT_EQ(tryKey(SDL_SCANCODE_T, "ButtonNo"), 2u);
    EXPECT_EQ(GetKeys("Chat to all"), u"T");
    EXPECT_EQ(tryKey(SDL_SCANCODE_C, "ButtonYes"), 2u);
    EXPECT_EQ(GetKeys("Open/close chat"), u"<None>");
    EXPECT_EQ(GetKeys("Analyser"), u"C, -");

    const auto& keyboard = *Game->InputPort->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
    AddCommonPlayAxes(*Set);
    // The leading underscore makes this action reserved, so P brings a message with an Ok button
    // instead of a question, and nothing is bound.
    Set->Bind(GetCommonPlayAction("_CameraXAxis"), keyboard, 0, SInputKey("P"));
    EXPECT_EQ(tryKey(SDL_SCANCODE_P, "ButtonOk"), 2u);
    EXPECT_EQ(GetKeys("Analyser"), u"C, -");
}

TEST_F(InputsPage, RestoresTheDefaults)
{
    Assign("Analyser", [&](u32) { Key(SDL_SCANCODE_A, true); });
    Menus->RunAction("MenuConfigureInputs_SetDefaults");
    Frame();
    // Return closes the question without consent, so the keys stay.
    Key(SDL_SCANCODE_RETURN, true);
    Frame();
    EXPECT_FALSE(Game->BasicDialogs->IsDialogShown());
    EXPECT_EQ(GetKeys("Analyser"), u"A, -") << "nobody loses them by accident";
    Menus->RunAction("MenuConfigureInputs_SetDefaults");
    Answer("ButtonYes");
    EXPECT_EQ(GetKeys("Analyser"), u"-");
}
