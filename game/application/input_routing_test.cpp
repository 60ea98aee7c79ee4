/*
 * Feeds made-up key, stick, hat and mouse events to the application and checks which menu hears
 * them, where the pointer stops and when a wait for a key ends. The tests of the fixture store
 * events in a port of their own, run a frame of the engine, and read what the listening
 * application noted in `Heard`. Nothing is delivered between frames, so events told before the
 * same frame arrive together and in order. The tests on a running game press keys by scan code
 * instead and look at what menus, overlay and clip viewer do.
 */
#include "game/application/input_routing.h"

#include "control/button.h"
#include "control/entry.h"
#include "game/clips/clip_viewer.h"
#include "game/menus/system_overlay.h"
#include "hms/item.h"
#include "tests/application.h"
#include "tests/menus.h"
#include "tests/played_clip.h"

namespace {

// An input port that gets its events from the test.
class CToldPort : public CInputPortNull {
public:
    // Only stores the event, stamped with the port's own event time. It is delivered when the next
    // frame runs, so several calls before one frame make several events of that frame.
    void Tell(const SInputValue& value) { EventStore.AddEvent(value, GetEventTime()); }
};

// Notes the events that reach its menus. "_Escape" closes a menu.
class CListeningApp : public CGameCtnApp {
public:
    // Notes the name of the menu's first frame, the name of the input and a space. Input names
    // begin with an underscore, so "_Up" in menu "A" becomes "A_Up ".
    bool FilterInputEvent(const SInputValue& event, CGameMenu& menu) override
    {
        Heard += menu.GetFrames()[0]->GetIdName() + event.Input->Name + ' ';
        // The menu closes while events of the same frame are still to come, which lets a test see
        // where those go.
        if (event.Input == ::Input("_Escape")) HideMenu(&menu, false);
        return true;
    }
    std::string Heard;
};

struct InputRouting : testing::Test {
    InputRouting()
    {
        // With 100 ms for each frame, timeouts can be counted in frames: 3000 ms are 30 steps.
        Core->SetFixedStep(true, 100);
        Port->Init(nullptr);
        App->InputPort = Port.Get();
        App->Start();
    }
    // Runs while core, port and application all still exist; the members are released only after
    // this body.
    ~InputRouting() override { App->Shutdown(); }

    void Show(const char* frame) { App->ShowMenu(NewMenu(frame).Get(), false); }
    // Forgets what was heard before, so the result covers just the one frame in which all of
    // `events` arrive.
    std::string Hear(std::initializer_list<SInputValue> events)
    {
        App->Heard.clear();
        for (const SInputValue& event : events) Port->Tell(event);
        Core->Frame();
        return App->Heard;
    }

    // Declared first, so the core is created before the port and the application and released
    // after them.
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CToldPort> Port = new CToldPort;
    const CMwNodRef<CListeningApp> App = new CListeningApp;
};

} // namespace

TEST_F(InputRouting, SticksAndHatsMoveTheFocusOnce)
{
    Show("A");
    const SInputDesc *const x = Input("_MenuXAxis"), *const y = Input("_MenuYAxis"), *const hat = Input("_MenuPov");
    std::string heard;
    // The stick is held to the right for ten frames. Negative x is right, because x grows to the
    // left.
    for (int i = 0; i < 10; ++i) heard += Hear({ RealInput(x, -0.9f) });
    // If the first and the last "A_Right " are both at position 0, there is exactly one, and it
    // came with the first event.
    EXPECT_EQ(heard.find("A_Right "), 0u);
    EXPECT_EQ(heard.rfind("A_Right "), 0u);
    // The rows build on each other, as the last stick position is remembered. In the first, x
    // returns to 0 and -0.5 is still a plain axis event, while -0.6 counts as right. The second
    // then jumps from -0.6 to 0.6 and gives left without a stop in the middle. In the third, 175
    // degrees is still down like 180, so the focus does not move again.
    const struct {
        std::vector<SInputValue> Events;
        const char* Heard;
    } cases[] = {
        { { RealInput(x, 0), RealInput(x, -0.5f), RealInput(x, -0.6f) }, "A_MenuXAxis A_MenuXAxis A_Right " },
        { { RealInput(x, 0.6f), RealInput(y, 0.6f), RealInput(y, -0.6f) }, "A_Left A_Up A_Down " },
        { { RealInput(hat, 180), RealInput(hat, 175), RealInput(hat, 270), RealInput(hat, 0) },
          "A_Down A_MenuPov A_Left A_Up " },
    };
    // `Hear` takes an initializer list and these events are in a vector, so its steps are repeated
    // here.
    for (const auto& [events, expected] : cases) {
        App->Heard.clear();
        for (const SInputValue& event : events) Port->Tell(event);
        Core->Frame();
        EXPECT_EQ(App->Heard, expected);
    }
}

TEST_F(InputRouting, EventAfterAMenuClosesReachesTheMenuBelow)
{
    Show("A");
    Show("B");
    // B is on top and closes on the first event. The second belongs to the same frame but already
    // goes to A.
    EXPECT_EQ(Hear({ { Input("_Escape"), 1 }, { Input("_Up"), 1 } }), "B_Escape A_Up ");
    // A was the last menu, so after it closes nobody hears "_Up".
    EXPECT_EQ(Hear({ { Input("_Escape"), 1 }, { Input("_Up"), 1 } }), "A_Escape ");
    EXPECT_FALSE(Port->CurrentActionMap);
}

TEST_F(InputRouting, ThePointerStaysOnTheScreen)
{
    CGameInputRouting& routing = *App->InputRouting;
    // Just short of the edge, 0.999995 snaps to 1 and counts as outside, while 0.99999 is kept and
    // is inside. The last row shows that each axis is limited by itself: y becomes -1 and x stays
    // 0.5.
    const struct {
        GmVec2 Set, Kept;
        bool IsInside;
    } cases[] = {
        { { 1.5f, 0 }, { 1, 0 }, false },
        { { 0.999995f, 0 }, { 1, 0 }, false },
        { { 0.99999f, 0 }, { 0.99999f, 0 }, true },
        { { 0.5f, -2 }, { 0.5f, -1 }, false },
    };
    for (const auto& [set, kept, isInside] : cases) {
        routing.SetPointer(set);
        EXPECT_EQ(routing.GetPointerPosition(), kept);
        EXPECT_EQ(routing.IsPointerInside(), isInside);
    }
}

TEST_F(InputRouting, WaitsForAKey)
{
    CGameInputRouting& routing = *App->InputRouting;
    // `KeyFrame` is the frame in which a key is pressed, -1 for none. A timeout takes one frame
    // more than its steps, so 3000 ms end after 31 frames and 0 ms after 1. On a server the key in
    // frame 5 changes nothing, and without a timeout the wait ends before the first frame.
    const struct {
        bool IsServer;
        u32 Timeout;
        int KeyFrame, Frames;
    } cases[] = {
        { false, 3000, 5, 5 }, { false, 3000, -1, 31 },
        { false, 0, -1, 1 },   { false, CGameInputRouting::kNoTimeout, 50, 50 },
        { true, 3000, 5, 31 }, { true, CGameInputRouting::kNoTimeout, -1, 0 },
    };
    for (const auto& [isServer, timeout, keyFrame, frames] : cases) {
        App->Game.IsDedicatedServer = isServer;
        CMwRoutine wait = routing.WaitUntilKeyPressed(timeout);
        int frame = 0;
        // The limit of 100 frames makes a wait that does not end fail the comparison below instead
        // of hanging the test.
        while (frame < 100 && wait.Resume()) {
            if (++frame == keyFrame) Port->Tell({ Input("_A"), 1 });
            Core->Frame();
        }
        EXPECT_EQ(frame, frames) << timeout;
        // `wait` still exists here, so it is the end of the routine, not its destruction, that has
        // to give back the keys.
        EXPECT_FALSE(Port->CurrentActionMap);
    }
    App->Game.IsDedicatedServer = false;
    {
        // This wait is abandoned: no key comes and no time passes. Leaving the block destroys the
        // routine, which must also give back the keys.
        CMwRoutine wait = routing.WaitUntilKeyPressed(3000);
        wait.Resume();
        wait.Resume();
        EXPECT_EQ(Port->CurrentActionMap, Port->MenuInputsMap);
    }
    EXPECT_FALSE(Port->CurrentActionMap);

    // Two waits for a key overlap. When both have ended, the keys from before the first one are in force again. If
    // these were the keys of a menu that has gone meanwhile, no keys are in force.
    SInputActionMap* const driving = Port->CreateActionMap(CInputPort::EActionMapKind::Empty, "Driving");
    // Without a menu, "Driving" is the map from before the first wait. With one, it is the map of
    // the menus, which showing "A" has put in force over "Driving".
    for (const bool hasMenu : { false, true }) {
        Port->SetActionMap(driving, EInputsMode::NotTimed);
        if (hasMenu) Show("A");
        CMwRoutine first = routing.WaitUntilKeyPressed(3000), second = routing.WaitUntilKeyPressed(3000);
        for (CMwRoutine* wait : { &first, &second }) wait->Resume(), wait->Resume();
        App->HideMenu(nullptr, false);
        first = {};
        // The wait that began first ends first, but the second still needs the keys of the menus.
        EXPECT_EQ(Port->CurrentActionMap, Port->MenuInputsMap);
        second = {};
        EXPECT_EQ(Port->CurrentActionMap, hasMenu ? nullptr : driving);
    }
}

// Tests the whole way from the devices to the menus, in frames of the engine.
TEST(RunningGame, DeliversKeysAndPointerToMenusAndAdvancesTime)
{
    SRunningGame game;
    CGameCtnApp& app = *game.Game;
    const CMwNodRef<CGameMenu> menu = NewMenu("First: Button Ok\nSecond: Button Ok");
    menu->EnableFrameStack = true;
    app.ShowMenu(menu.Get(), true);
    // Each frame shown goes on top of the stack, so the second one is current and Escape leads
    // back to the first.
    for (const auto& frame : menu->GetFrames()) frame->SetIsVisible(true);
    EXPECT_EQ(menu->GetCurrentFrame(), menu->GetFrames()[1].Get());
    game.Key(SDL_SCANCODE_ESCAPE, true);
    game.Frames(2);
    EXPECT_EQ(menu->GetCurrentFrame(), menu->GetFrames()[0].Get());

    const u32 before = game.Core->SimulationTimeMs;
    game.Frames(100);
    // A frame of the running game lasts 10 ms, unlike the 100 ms of the fixture.
    EXPECT_EQ(game.Core->SimulationTimeMs - before, 1000u);

    // Stands in for the renderer, which finds the control under the pointer while it draws.
    CControlBase* const button = menu->GetFrames()[0]->FindControlById(CMwId("Ok"));
    app.InputRouting->SetPointer({ 0.5f, 0.5f });
    game.Frame();
    CHmsPicker::SPick& found = game.Viewport.Picker->Result;
    EXPECT_TRUE(found.IsEnable);
    EXPECT_EQ(found.InputPos, (GmVec2{ 0.5f, 0.5f }));
    ASSERT_FALSE(button->Item->GetCorpora().empty());
    found.Corpus = button->Item->GetCorpora()[0];
    found.Tree = button->GetDisplayTree();
    // The tooltip is set on the frame, not on the button, so it must be found from the control
    // under the pointer. The part between the bars is not shown.
    menu->GetFrames()[0]->ToolTip = u"|menu|All is well";
    game.Core->Frame();
    EXPECT_EQ(app.InputRouting->GetPointedControl(), button);
    EXPECT_EQ(app.SystemOverlay->ToolTip, u"All is well");
    // `Tree` stays set: a missing corpus is enough to mean that nothing is under the pointer.
    found.Corpus = {};
    game.Core->Frame();
    EXPECT_EQ(app.SystemOverlay->ToolTip, u"") << "the pointer has left";
}

TEST(RunningGame, EscapeEndsAClipWhenNoMenuIsShown)
{
    SRunningGame game;
    const CMwNodRef<CGameCtnMediaContext> context = new CGameCtnMediaContext;
    context->InputPort = game.Input.Get();
    const CMwNodRef<CGameCtnMediaClipViewer> viewer = new CGameCtnMediaClipViewer;
    const CMwNodRef<CGameCtnMediaClip> clip = MakeClip(*new CGameCtnMediaBlock);
    viewer->Init(context.Get(), clip.Get(), nullptr, true);
    viewer->Start(1);
    // With no menu to do it, the test itself puts the keys of the menus in force.
    game.Input->SetActionMap(game.Input->MenuInputsMap, EInputsMode::NotTimed);
    game.Frames(3);
    // Without this, a clip that had ended by itself would pass the check for Exit below.
    ASSERT_EQ(viewer->GetStatus(), CGameCtnMediaClipViewer::EStatus::Running);
    game.Key(SDL_SCANCODE_ESCAPE, true);
    game.Frames(2);
    EXPECT_EQ(viewer->GetStatus(), CGameCtnMediaClipViewer::EStatus::Exit);
}

TEST_F(InputRouting, IgnoresADoubleClickThatBeganInAnotherMenu)
{
    Show("A");
    const SInputValue first = { Input("_MouseButLeft"), 1 }, second = { Input("_MouseDoubleClick"), 1 };
    EXPECT_EQ(Hear({ first }) + Hear({ second }), "A_MouseButLeft A_MouseDoubleClick ");
    // This press is seen by A alone, so the double click that follows does not count for B.
    Hear({ first });
    Show("B");
    EXPECT_EQ(Hear({ second }), "") << "it was not there at the first press";
    EXPECT_EQ(Hear({ first }) + Hear({ second }), "B_MouseButLeft B_MouseDoubleClick ");
}

TEST(RunningGame, TabLeavesEveryEntryButArrowsOnlySingleLineOnes)
{
    SRunningGame game;
    const CMwNodRef<CGameMenu> menu = NewMenu("Form: Entry One, Entry Many, Button Ok");
    game.Game->ShowMenu(menu.Get(), false);
    CGameMenuFrame& frame = *menu->GetFrames()[0];
    for (const auto& [name, y] : { std::pair("One", 0.5f), { "Many", 0 }, { "Ok", -0.5f } }) {
        // The reference keeps the control in existence between its removal and its return at the
        // new place.
        const CMwNodRef<CControlBase> control = frame.FindControlById(CMwId(name));
        frame.RemoveControl(*control);
        frame.AddControl(*control, { 0, y, 0 });
    }
    // More than one line makes "Many" keep the up and down arrows for itself; "One" lets them move
    // the focus.
    static_cast<CControlEntry*>(frame.FindControlById(CMwId("Many")))->MaxLine = 5;
    frame.SetIsVisible(true);
    game.Frames(2);
    const struct {
        const char* From;
        SDL_Scancode Key;
        bool IsShifted;
        const char* To;
    } cases[] = { { "One", SDL_SCANCODE_DOWN, false, "Many" }, { "Many", SDL_SCANCODE_DOWN, false, "Many" },
                  { "Many", SDL_SCANCODE_UP, false, "Many" },  { "Many", SDL_SCANCODE_TAB, false, "Ok" },
                  { "Many", SDL_SCANCODE_TAB, true, "One" },   { "Ok", SDL_SCANCODE_TAB, true, "Many" } };
    for (const auto& [from, key, isShifted, to] : cases) {
        // Each row sets its own starting point, so it does not depend on where the row before
        // ended.
        FocusControl(*frame.FindControlById(CMwId(from)));
        for (const bool isPressed : { true, false }) {
            // Shift goes down two frames before the key, so it is already held when Tab arrives.
            // The second round releases both for the next row.
            if (isShifted) game.Key(SDL_SCANCODE_LSHIFT, isPressed);
            game.Frames(2);
            game.Key(key, isPressed);
            game.Frames(2);
        }
        EXPECT_EQ(menu->GetCurrentFocusedControl()->GetIdName(), std::string(to)) << from << ' ' << int(key);
    }
}
