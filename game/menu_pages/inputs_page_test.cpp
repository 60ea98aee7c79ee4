#include "game/menu_pages/inputs_page.h"

#include "game/play_actions.h"
#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "tests/fixtures.h"
#include "tests/game_menus.h"

namespace {

// Plugged in before the game starts.
struct SPad {
    SPad()
    {
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        GetSdl()->InitSubSystem(SDL_INIT_JOYSTICK);
        SDL_VirtualJoystickDesc pad = { .version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
                                        .type = SDL_JOYSTICK_TYPE_GAMECONTROLLER,
                                        .naxes = 6,
                                        .nbuttons = 10 };
        pad.name = "Pad";
        GetSdl()->JoystickAttachVirtualEx(&pad);
        Joystick = GetSdl()->JoystickOpen(0);
    }
    ~SPad()
    {
        GetSdl()->JoystickClose(Joystick);
        GetSdl()->JoystickDetachVirtual(0);
        GetSdl()->QuitSubSystem(SDL_INIT_JOYSTICK);
    }
    void SetAxis(float value) const { GetSdl()->JoystickSetVirtualAxis(Joystick, 1, Sint16(value * 32767)); }

    SDL_Joystick* Joystick = nullptr;
};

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
        FindNamed<CControlListCard>(Menus->FindPage("FrameConfigureInputs"), "ListCardInputs")
            ->CardsModels.emplace_back(row.Get());
        Set->Parent = Profile->GetInputBindings("PlaygroundCommonBase", true);
        Set->AddAction(&kSteer);
        AddPlayButtons(*Set->Parent);
        for (const auto& device : Game->InputPort->ConnectedDevices) BindPlayButtons(*Set, *device);
        Page.MenuConfigureInputs();
    }
    CFastStringInt GetKeys(std::string_view action) const
    {
        for (const auto& row : Member<CControlListItems>(*Menus, "InputsList_Actions"))
            if (row->StrInt1 == WidenLatin1(action)) return row->StrInt2;
        return u"?";
    }
    // Chooses the action, and plays that in each frame until the player is done with it. Answers the number of frames.
    u32 Assign(std::string_view action, const std::function<void(u32 frame)>& play)
    {
        const auto rows = Member<CControlListItems>(*Menus, "InputsList_Actions");
        for (u32 i = 0; i < rows.size(); ++i)
            if (rows[i]->StrInt1 == WidenLatin1(action)) Choose(i);
        EXPECT_EQ(std::exchange(Menus->MenuResult, EMenuResult::None), EMenuResult::BindKey);
        CMwRoutine waiting = CInputsPage::InputsList_WaitForKey(Menus.Get());
        u32 frame = 0;
        for (; waiting.Resume() && frame < 10; ++frame) {
            play(frame);
            Frame();
        }
        waiting = {};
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

    // Those of a shared screen are for one visit.
    Profile->GetInputBindings("QorMultiLocal_deprecated", true);
    Menus->RunAction("MenuConfigureInputs_OnSplitScreenInputs");
    EXPECT_EQ(GetKeys("Camera 1"), u"?");
    Menus->CurrentPage = EMenuPage::Profile;
    Page.MenuConfigureInputs();
    EXPECT_EQ(GetKeys("Camera 1"), u"1, Keypad 1");
}

TEST_F(InputsPage, TakesTheFirstKeyThatFits)
{
    EXPECT_EQ(Assign("Analyser", [&](u32) { MoveMouse(), Key(SDL_SCANCODE_A, true); }), 1u);
    EXPECT_EQ(GetKeys("Analyser"), u"A, -");
    EXPECT_EQ(Assign("Analyser",
                     [&](u32) {
                         Key(SDL_SCANCODE_A, false); // the second one of this frame is pressed, and is no axis
                         SetAxis(1);
                         Key(SDL_SCANCODE_B, true);
                     }),
              1u);
    EXPECT_EQ(GetKeys("Analyser"), u"B, A");

    Game->InputPort->SetAnalogResponse(1, 0); // all ports share it, those of other tests too
    EXPECT_EQ(Assign("Steer", [&](u32 frame) { SetAxis(frame < 3 ? 0.74f : 0.77f); }), 4u);
    EXPECT_NE(GetKeys("Steer"), u"<None>");
    EXPECT_EQ(Assign("Analyser", [&](u32) { Key(SDL_SCANCODE_ESCAPE, true); }), 1u);
    EXPECT_EQ(GetKeys("Analyser"), u"B, A");
    EXPECT_EQ(Assign("Analyser", [](u32) {}), 10u); // and is given up
}

TEST_F(InputsPage, FollowsWhatIsPluggedIn)
{
    Frames(3);
    SDL_VirtualJoystickDesc pad = { .version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
                                    .type = SDL_JOYSTICK_TYPE_GAMECONTROLLER,
                                    .naxes = 6,
                                    .nbuttons = 10 };
    const CFastStringInt before = GetKeys("Menu");
    const int index = GetSdl()->JoystickAttachVirtualEx(&pad);
    Frames(3);
    EXPECT_NE(GetKeys("Menu"), before);
    GetSdl()->JoystickDetachVirtual(index);
}

TEST_F(InputsPage, StaysWhereAKeyWasChosen)
{
    auto& list = *FindNamed<CControlListCard>(Menus->FindPage("FrameConfigureInputs"), "ListCardInputs");
    list.SetCurrentPage(1);
    ASSERT_EQ(list.GetCurrentPage(), 1u);
    Page.MenuConfigureInputs();
    EXPECT_EQ(list.GetCurrentPage(), 1u);
}

TEST_F(InputsPage, AsksBeforeAKeyIsTakenAway)
{
    const auto tryKey = [&](SDL_Scancode key, const char* answer) {
        return Assign("Analyser", [&, key, answer](u32 frame) { frame == 0 ? Key(key, true) : Answer(answer); });
    };
    EXPECT_EQ(tryKey(SDL_SCANCODE_T, "ButtonNo"), 2u);
    EXPECT_EQ(GetKeys("Chat to all"), u"T");
    EXPECT_EQ(tryKey(SDL_SCANCODE_C, "ButtonYes"), 2u);
    EXPECT_EQ(GetKeys("Open/close chat"), u"<None>");
    EXPECT_EQ(GetKeys("Analyser"), u"C, -");

    const auto& keyboard = *Game->InputPort->FindDeviceByKind(EInputDeviceKind::Keyboard, 0).Device;
    AddPlayAxes(*Set);
    Set->Bind(PlayAction("_CameraXAxis"), keyboard, 0, SInputKey("P"));
    EXPECT_EQ(tryKey(SDL_SCANCODE_P, "ButtonOk"), 2u);
    EXPECT_EQ(GetKeys("Analyser"), u"C, -");
}

TEST_F(InputsPage, RestoresTheDefaults)
{
    Assign("Analyser", [&](u32) { Key(SDL_SCANCODE_A, true); });
    Menus->RunAction("MenuConfigureInputs_SetDefaults");
    Answer("ButtonNo");
    EXPECT_EQ(GetKeys("Analyser"), u"A, -");
    Menus->RunAction("MenuConfigureInputs_SetDefaults");
    Answer("ButtonYes");
    EXPECT_EQ(GetKeys("Analyser"), u"-");
}
