/*
 * Drives the SDL input port end to end: a test pushes SDL events or moves a virtual joystick, lets
 * frames run and compares what the port reports. The fixture owns the core, a window made for
 * tests, the port and a record of rumble calls, and stands in for the hardware. Events and held
 * state are separate here: Key and Button only queue an event, while Window.Keys and
 * Window.Buttons are what the port finds when it asks for the state, so a test about held keys
 * sets both. Pads that must be there from the beginning are added before Start, since Start
 * creates the port and waits until input counts.
 */
#include "input/sdl/port.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/text/format.h"
#include "input/device.h"
#include "input/keys.h"
#include "input/sdl/devices.h"
#include "input/sdl/scan_codes.h"
#include "input/sdl/window.h"
#include "system/config/config.h"
#include "system/machine/shell.h"
#include "tests/input_window.h"
#include "tests/pad.h"

#include <gtest/gtest.h>

#include <array>
#include <cstring>

namespace {

// Lets a test say which mouse buttons are down apart from the events that it sends, so that a
// button can come up without any event.
struct SButtonWindow : CTestWindow {
    u32 GetHeldButtons() const override { return Buttons; }
    u32 Buttons = 0;
};

struct SdlInput : testing::Test {
    // The variable must be set before SDL's video part starts, or SDL would look for a real
    // display. The joystick part starts here and not in Start, because tests attach virtual pads
    // before there is a port.
    SdlInput()
    {
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        Core->SetFixedStep(true, 100);
        Core->IsEnabled = true;
        if (GetSdl()) GetSdl()->InitSubSystem(SDL_INIT_JOYSTICK);
    }
    // The port goes first, while SDL and its joysticks are still there. QuitSubSystem balances the
    // InitSubSystem of the constructor.
    ~SdlInput() override
    {
        Port = {};
        if (!GetSdl()) return;
        // After each detachment the other joysticks move down, so index 0 is the next one. A
        // joystick that cannot be detached, such as a real one, ends the loop instead of repeating
        // it for ever.
        while (GetSdl()->NumJoysticks() > 0 && GetSdl()->JoystickDetachVirtual(0) == 0) {
        }
        GetSdl()->QuitSubSystem(SDL_INIT_JOYSTICK);
    }
    // May be called again within a test: the new port then replaces the old one. A failed ASSERT
    // only leaves this method, not the test that called it.
    void Start()
    {
        Port = new CInputPortDx8;
        ASSERT_TRUE(Port->Init(&Window)) << Port->ErrorText;
        // Input only counts from kFocusDelayMs after the window got the focus.
        for (int frame = 0; frame < 4; ++frame) Core->Frame();
    }
    // Returns the index that SDL gives the new pad, or a negative number on failure. All pads get
    // the same vendor and product, so the port cannot tell two of them apart by these.
    int AddPad(SDL_JoystickType type = SDL_JOYSTICK_TYPE_GAMECONTROLLER)
    {
        SDL_VirtualJoystickDesc pad = { .version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
                                        .type = Uint16(type),
                                        .naxes = 6,
                                        .nbuttons = 10,
                                        .nhats = 1,
                                        .vendor_id = 0x045E,
                                        .product_id = 0x028E };
        pad.name = "Pad";
        // SDL hands this pointer to the callback below. The vector belongs to the fixture, whose
        // destructor detaches the pads before its members go.
        pad.userdata = &Rumble;
        // SDL wants a plain C function, so the lambda captures nothing and gets the vector through
        // user. Returning 0 tells SDL that the rumble worked.
        pad.Rumble = [](void* user, u16 low, u16 high) {
            static_cast<std::vector<std::pair<u16, u16>>*>(user)->emplace_back(low, high);
            return 0;
        };
        return GetSdl()->JoystickAttachVirtualEx(&pad);
    }
    // The event is zeroed first, so repeat is 0 and each press counts as a new one. With the
    // default letter 0, the key writes no Latin letter, and OnKey judges Ctrl shortcuts by the
    // place of the key.
    void Key(SDL_Scancode code, bool isPressed, u32 modifiers = 0, s32 letter = 0)
    {
        SDL_Event event = {};
        event.type = isPressed ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.state = isPressed;
        event.key.keysym = { .scancode = code, .sym = letter, .mod = u16(modifiers), .unused = 0 };
        GetSdl()->PushEvent(&event);
    }
    // The text is UTF-8 and must fit the small fixed array in SDL's event with its final zero;
    // strcpy does not check that.
    void Text(const char* text)
    {
        SDL_Event event = {};
        event.type = SDL_TEXTINPUT;
        std::strcpy(event.text.text, text);
        GetSdl()->PushEvent(&event);
    }
    // The caller gives the count that SDL would have found: 1 for a single press, 2 for the second
    // press of a double click. The port drops a press while the pointer is outside the window, so
    // tests call Move first.
    void Button(bool isPressed, u8 clicks)
    {
        SDL_Event event = {};
        event.type = isPressed ? SDL_MOUSEBUTTONDOWN : SDL_MOUSEBUTTONUP;
        event.button.button = SDL_BUTTON_LEFT;
        event.button.state = isPressed;
        event.button.clicks = clicks;
        GetSdl()->PushEvent(&event);
    }
    // Takes the place in SDL's pixels, which count from the upper left corner. The way stays 0
    // unless a test wants the mouse itself to count as an axis, because OnDeviceEvent skips moves
    // without a way.
    void Move(s32 x, s32 y, s32 way = 0)
    {
        SDL_Event event = {};
        event.type = SDL_MOUSEMOTION;
        event.motion.xrel = way;
        event.motion.x = x;
        event.motion.y = y;
        GetSdl()->PushEvent(&event);
    }
    // Writes the events as one text, so that a single comparison checks names, values and order.
    // It also takes up what was queued just before, which is why tests often call it and drop the
    // result.
    CFastString NextEvents()
    {
        CFastString text;
        SInputEvent event;
        for (SInputEventIterator events = Port->NextFrameEvents(); events.Next(&event);) {
            char value[20];
            // Values from 10 on are written in hexadecimal, which keeps key numbers and the bits
            // of floats readable: 1.0f becomes 3f800000. The longest result has ten characters, so
            // the buffer is large enough.
            std::snprintf(value, sizeof value, event.Value > 9 ? "=%x " : "=%u ", event.Value);
            text += event.Input->Name;
            // In config mode each input is called Internal, so only its device and object tell
            // which key, button or axis it was.
            if (event.Input->DeviceIndex >= 0)
                text += Format("(%d, %d)", event.Input->DeviceIndex, event.Input->ObjectIndex);
            text += value;
        }
        return text;
    }

    // The order of these members matters: the constructor uses the core, and the window must
    // outlive the port, which is therefore declared last and destroyed first.
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    SButtonWindow Window;
    // One pair for each call from SDL: the strength of the heavy, low-frequency motor, then that
    // of the light one.
    std::vector<std::pair<u16, u16>> Rumble;
    CMwNodRef<CInputPortDx8> Port;
};

} // namespace

TEST_F(SdlInput, KeysArriveAsInputsAndAsText)
{
    Start();
    Port->SetActionMap(Port->CreateActionMap(CInputPort::EActionMapKind::Text, "Text"), EInputsMode::NotTimed);
    NextEvents();
    Key(SDL_SCANCODE_TAB, true, KMOD_LALT); // the user goes to another window
    Key(SDL_SCANCODE_TAB, false, KMOD_LALT);
    EXPECT_EQ(NextEvents(), "");
    // A new press without Alt clears the mark that the Alt + Tab above has left on the key. The
    // Alt at the release changes nothing, because OnKey only sets the mark on a press.
    Key(SDL_SCANCODE_TAB, true);
    Key(SDL_SCANCODE_TAB, false, KMOD_LALT);
    EXPECT_EQ(NextEvents(), "_TextChar=7b0000 _Tab=1 _Tab=0 ") << "released, whatever is held by then";
    Key(SDL_SCANCODE_RETURN, true, KMOD_RALT);
    EXPECT_EQ(NextEvents(), "_TextChar=6c0000 _Return=1 ") << "AltGr was released too late";
    // Gives two numbers: the key itself, 0x15, and the code for copying, 149 = 0x95. Both are
    // shifted by 16 bits, which keeps them apart from written characters.
    Key(SDL_SCANCODE_C, true, KMOD_LCTRL, SDLK_c);
    EXPECT_EQ(NextEvents(), "_TextChar=150000 _TextChar=950000 _C=1 ");
    // This key has the number 0, which would mean no key in _TextChar. So it is reported as
    // ABNT_C1, whose number is 0xb.
    Key(SDL_SCANCODE_0, true);
    EXPECT_EQ(NextEvents(), "_TextChar=b0000 _0=1 ");
    // IsKeyDown must accept both numbers, because a reader of _TextChar only knows the key as
    // ABNT_C1.
    Window.Keys[SDL_SCANCODE_0] = true;
    EXPECT_TRUE(Port->IsKeyDown(SInputKey("0")) && Port->IsKeyDown(SInputKey("ABNT_C1")));

    // Two bytes of UTF-8 become the single UTF-16 unit 0xE9. It is not shifted, as it is a
    // character and not a key.
    Text("\xC3\xA9");
    EXPECT_EQ(NextEvents(), "_TextChar=e9 ");
    EXPECT_EQ(Port->LastTypedCharOrKey, 0xE9u);
}

TEST_F(SdlInput, TheMouseMovesAPointer)
{
    Start();
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    NextEvents();
    Button(true, 1);
    EXPECT_EQ(NextEvents(), "") << "outside the window";
    // The upper left corner. In the viewport, the left and the upper edge are both at 1, so x runs
    // against the pixels.
    Move(0, 0);
    NextEvents();
    EXPECT_EQ(Port->Mouse->PosInViewport, (GmVec2{ 1, 1 }));
    EXPECT_EQ(Port->GetInputState(Input("_MouseY")).BitsAsReal(), 1);
    // Only the press differs in the second round: IsSecondPress ignores releases, so both rounds
    // end with _MouseButLeft=0.
    for (u8 clicks : { 1, 2 }) {
        Button(true, clicks);
        Button(false, clicks);
    }
    EXPECT_EQ(NextEvents(), "_MouseButLeft=1 _MouseButLeft=0 _MouseDoubleClick=1 _MouseButLeft=0 ");
    Button(true, 1);
    Button(false, 1);
    // AddEvent merges the 401 moves into one at (400, 300), the centre of the window, so _MouseX
    // and _MouseY come once each. The click was queued before the moves and need not wait for the
    // next frame.
    for (s32 i = 0; i <= 400; ++i) Move(i, 300);
    EXPECT_EQ(NextEvents(), "_MouseButLeft=1 _MouseButLeft=0 _MouseX=0 _MouseY=0 ") << "in a long frame";
    // DispatchEvent raises x to 0 for places left of the window, so _MouseX reaches 1 although the
    // pointer is outside.
    Move(-50, 300);
    NextEvents();
    EXPECT_EQ(Port->GetInputState(Input("_MouseX")).BitsAsReal(), 1) << "a slider follows the pointer to its end";
}

// A press that follows a move of the pointer in the same frame comes one frame later, in menus and in editors, because
// only the next frame finds out what lies below the pointer.
TEST_F(SdlInput, DelaysAPressAfterAPointerMoveByOneFrame)
{
    Start();
    SInputActionMap* const editor = Port->CreateActionMap(CInputPort::EActionMapKind::Menu, "Editor");
    Port->SetMapMouseMode(*editor, true, false, false);
    for (SInputActionMap* const map : { Port->MenuInputsMap, editor }) {
        Port->SetActionMap(map, EInputsMode::NotTimed);
        NextEvents();
        // The order is the point: DispatchEvent notes the move with the number of the frame, and
        // MustWait then finds it when the press is next in the list.
        Move(100, 100);
        Button(true, 1);
        EXPECT_EQ(NextEvents().find("_MouseBut"), std::string::npos);
        Core->Frame();
        EXPECT_NE(NextEvents().find("_MouseButLeft=1"), std::string::npos);
        // The button must be up again before the second map has its turn.
        Button(false, 1);
        NextEvents();
    }
}

// While an input method composes a word, keys and clicks are meant for the input method. In a race, it gets none.
TEST_F(SdlInput, LeavesKeyboardAndMouseToAnInputMethod)
{
    Start();
    const auto compose = [this](const char* text) {
        SDL_Event event = {};
        event.type = SDL_TEXTEDITING;
        std::strcpy(event.edit.text, text);
        GetSdl()->PushEvent(&event);
        Core->Frame();
    };
    // An empty text means that the word has ended. The last round leaves a word open on purpose,
    // so that the change to the race map has one to end.
    for (const char* const text : { "に", "", "に" }) {
        compose(text);
        EXPECT_EQ(Port->IsDoingIME, *text != 0);
        EXPECT_EQ(Port->Mouse->Disabled, *text != 0);
    }
    SInputActionMap* const race = Port->CreateActionMap(CInputPort::EActionMapKind::Text, "Race");
    race->WritesText = false;
    Port->SetActionMap(race, EInputsMode::NotTimed);
    // SwitchTextInput has ended the open word by itself, since SDL sends no event for that. With
    // text input off, a late composition event must not start another.
    compose("に");
    EXPECT_FALSE(Port->IsDoingIME || Port->Mouse->Disabled);
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    compose("に");
    EXPECT_TRUE(Port->IsDoingIME);
    // Losing the focus ends the word too. Otherwise the mouse would stay disabled when the player
    // comes back.
    Window.IsFocused = false;
    Core->Frame();
    EXPECT_FALSE(Port->IsDoingIME);
}

TEST_F(SdlInput, KeysAreReadAnewWhenTheWindowHasTheFocusAgain)
{
    Start();
    Port->SetActionMap(Port->CreateActionMap(CInputPort::EActionMapKind::Text, "Text"), EInputsMode::NotTimed);
    Window.Keys[SDL_SCANCODE_LSHIFT] = true;
    Key(SDL_SCANCODE_LSHIFT, true);
    NextEvents();
    EXPECT_EQ(Port->GetInputState(Input("_LShift")).Value, 1u);
    Window.IsFocused = false;
    Core->Frame();
    // The key comes up while the window has no focus, so no event tells the port. It can only
    // learn this by reading the state again.
    Window.Keys = {};
    Window.IsFocused = true;
    for (int frame = 0; frame < 4; ++frame) Core->Frame();
    NextEvents();
    EXPECT_EQ(Port->GetInputState(Input("_LShift")).Value, 0u);
}

// Return, Enter on the keypad and button 0 of the pad all lead to _Return. When one is released,
// IsHeldByAnother looks for the others and holds back the 0 while one of them is down.
TEST_F(SdlInput, AnInputIsHeldUntilItsLastKeyIsReleased)
{
    const SPad pad;
    Start();
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    // Sets the state as well as the event, because IsHeldByAnother asks the devices for their
    // state and not for past events.
    const auto isHeldAfter = [&](SDL_Scancode key, bool isPressed) {
        Window.Keys[key] = isPressed;
        Key(key, isPressed);
        NextEvents();
        return Port->GetInputState(Input("_Return")).Value != 0;
    };
    EXPECT_TRUE(isHeldAfter(SDL_SCANCODE_RETURN, true));
    EXPECT_TRUE(isHeldAfter(SDL_SCANCODE_KP_ENTER, true));
    EXPECT_TRUE(isHeldAfter(SDL_SCANCODE_KP_ENTER, false));
    pad.SetButton(0, true);
    EXPECT_TRUE(isHeldAfter(SDL_SCANCODE_RETURN, false)) << "the player still holds the button of the pad";
    pad.SetButton(0, false);
    NextEvents();
    EXPECT_FALSE(Port->GetInputState(Input("_Return")).Value);
}

TEST_F(SdlInput, AltEnterLeavesNoInputHeld)
{
    Start();
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    const auto press = [&](SDL_Scancode key, bool isPressed, u32 modifiers = 0) {
        Window.Keys[key] = isPressed;
        Key(key, isPressed, modifiers);
        NextEvents();
    };
    // Enter on the keypad presses _Return for the game; the Return key with Alt is meant for the
    // desktop and adds nothing. But it is down when Enter is released, so IsHeldByAnother holds
    // back that release. ReleaseIfHeld must then send the missing 0 when Return comes up.
    press(SDL_SCANCODE_KP_ENTER, true);
    press(SDL_SCANCODE_RETURN, true, KMOD_LALT);
    press(SDL_SCANCODE_KP_ENTER, false);
    press(SDL_SCANCODE_RETURN, false);
    EXPECT_FALSE(Port->GetInputState(Input("_Return")).Value);
}

TEST_F(SdlInput, MouseButtonReleasedWithoutFocusIsNotHeld)
{
    Start();
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    Move(0, 0);
    // Takes up the move in a frame of its own, since MustWait would delay a press that follows it
    // in the same frame.
    NextEvents();
    // The press with a count of 2 is added as _MouseDoubleClick, yet _MouseButLeft must read as
    // held and later as released in both rounds.
    for (const u8 clicks : { 1, 2 }) {
        Window.Buttons = 1;
        Button(true, clicks);
        NextEvents();
        EXPECT_TRUE(Port->GetInputState(Input("_MouseButLeft")).Value);
        Window.IsFocused = false;
        Core->Frame();
        Window.Buttons = 0;
        Window.IsFocused = true;
        for (int frame = 0; frame < 4; ++frame) Core->Frame();
        NextEvents();
        EXPECT_FALSE(Port->GetInputState(Input("_MouseButLeft")).Value) << int(clicks);
    }
}

TEST_F(SdlInput, CtrlShortcutsUseKeyPlacesForNonLatinLetters)
{
    constexpr s32 kCyrillicEm = 0x43C, kSemicolon = ';';
    Start();
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    NextEvents();
    // The key that writes a Cyrillic letter counts by its place, V, and gives 150 = 0x96. The key
    // at Q that writes an "a" counts by its letter and gives 154 = 0x9a, not the code of its
    // place. The semicolon is neither a Latin letter nor at the place of a shortcut, so only the
    // key itself is reported.
    const struct {
        SDL_Scancode Key;
        s32 Letter;
        const char* Events;
    } cases[] = { { SDL_SCANCODE_V, kCyrillicEm, "_TextChar=800000 _TextChar=960000 " },
                  { SDL_SCANCODE_Q, SDLK_a, "_TextChar=680000 _TextChar=9a0000 " },
                  { SDL_SCANCODE_SEMICOLON, kSemicolon, "_TextChar=730000 " } };
    for (const auto& [key, letter, events] : cases) {
        Key(key, true, KMOD_LCTRL, letter);
        // Must directly follow the key: DispatchEvent drops a text only if the event just before
        // it was a press with Ctrl and without Alt.
        Text("\xD0\xBC"); // some layouts write their letter in any case
        EXPECT_EQ(NextEvents(), events);
    }
}

// Menus ask for the pressed key when a player assigns a key to an action.
TEST_F(SdlInput, TellsWhichKeyWasPressed)
{
    AddPad();
    // SDL only lets an opened joystick have its virtual axes and buttons set.
    SDL_Joystick* const joystick = GetSdl()->JoystickOpen(0);
    Start();
    // No map is needed here, because HasListener is also true for config mode alone.
    Port->SetActionMap(nullptr, EInputsMode::Config);
    NextEvents();
    // About 0.3 of the way, below the 0.5 that AddConfigModeEvent asks for. The full move after it
    // reads 1, whose bits are 3f800000.
    GetSdl()->JoystickSetVirtualAxis(joystick, 1, 10000);
    EXPECT_EQ(NextEvents(), "") << "only touched";
    GetSdl()->JoystickSetVirtualAxis(joystick, 1, -32768);
    EXPECT_EQ(NextEvents(), "Internal(2, 1)=3f800000 ");
    for (const bool isPressed : { true, false }) {
        // Each move has a way of 1, enough to be reported by itself. Merged, they give one event
        // with 1000.0f, whose bits are 447a0000, and the key still arrives behind it.
        for (int i = 0; i < 1000; ++i) Move(i, 0, 1);
        Key(SDL_SCANCODE_A, isPressed);
        EXPECT_EQ(NextEvents(),
                  Format("Internal(0, 0)=447a0000 Internal(1, %u)=%u ", u32(SInputKey("A")), u32(isPressed)))
            << "though the mouse moves";
    }
    GetSdl()->JoystickClose(joystick);
}

TEST_F(SdlInput, IgnoresTheSecondPressOfADoubleClickInConfigMode)
{
    Start();
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    Move(0, 0);
    NextEvents();
    // IsForPreviousListener remembers the menu map and its mode at this press. The press with
    // count 2 comes in config mode, does not match and is dropped; the next one with count 1
    // begins anew and arrives.
    Button(true, 1);
    Button(false, 1);
    NextEvents();
    Port->SetInputsMode(EInputsMode::Config);
    Button(true, 2);
    EXPECT_EQ(NextEvents(), "");
    Button(true, 1);
    EXPECT_EQ(NextEvents(), "Internal(0, 3)=1 ");
}

TEST_F(SdlInput, RunsWithAWindowOfSdl)
{
    ASSERT_EQ(GetSdl()->InitSubSystem(SDL_INIT_VIDEO), 0);
    SDL_Window* const shown = GetSdl()->CreateWindow("", 0, 0, 320, 200, SDL_WINDOW_HIDDEN);
    CInputWindowSdl window(*GetSdl(), shown);
    EXPECT_EQ(window.GetSize().Width, 320);
    Port = new CInputPortDx8;
    EXPECT_TRUE(Port->Init(&window));
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    for (int frame = 0; frame < 4; ++frame) Core->Frame();
    EXPECT_FALSE(Port->IsKeyDown(SInputKey("A")));
    GetSdl()->SetClipboardText("\xC3\xA9"); // as if another program had copied a text
    EXPECT_EQ(GetClipboardText(), u"\u00E9");
    // The port must go before the local window does. The fixture would release it only after the
    // end of the test body, when the window no longer exists.
    Port = {};
    GetSdl()->DestroyWindow(shown);
    GetSdl()->QuitSubSystem(SDL_INIT_VIDEO);
}

TEST_F(SdlInput, ReconnectedPadsKeepTheirIdsAndPlaces)
{
    AddPad();
    AddPad();
    Start();
    const auto find = [&](u32 n) { return Port->FindDeviceByKind(EInputDeviceKind::Pad, n).Device; };
    ASSERT_TRUE(find(1));
    EXPECT_EQ(find(0)->DeviceModelId, CMwId::FromUniqueName("028e045e-0000-0000-0000-504944564944"));
    EXPECT_EQ(find(0)->DeviceModelId, find(1)->DeviceModelId);
    const CMwId ids[] = { find(0)->InstanceId, find(1)->InstanceId };
    EXPECT_NE(ids[0], ids[1]);

    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    // Device 2 is the first pad, after the mouse and the keyboard. The count is compared later to
    // show that a pad that comes back is not bound a second time.
    const size_t bindings = Port->MenuInputsMap->Bindings[2].size();
    SDL_Joystick* const joystick = GetSdl()->JoystickOpen(0);
    GetSdl()->JoystickSetVirtualButton(joystick, 0, true);
    GetSdl()->JoystickClose(joystick);
    NextEvents();
    EXPECT_TRUE(Port->GetInputState(Input("_Return")).Value);
    // The button is still down when the pad goes, so no release is sent. PollSdlEvents asks for a
    // resync on removal, which clears _Return.
    GetSdl()->JoystickDetachVirtual(0);
    NextEvents();
    EXPECT_TRUE(find(0)->InputNotAvailable);
    EXPECT_FALSE(Port->GetInputState(Input("_Return")).Value) << "nobody holds it any more";
    AddPad();
    NextEvents();
    EXPECT_TRUE(Port->IsHotPlugPending());
    // The new pad takes the place of the missing one here, not when it is plugged in. That there
    // is no third pad below shows that no place was added.
    Port->SyncDeviceActionMaps();
    NextEvents();
    EXPECT_FALSE(find(0)->InputNotAvailable);
    EXPECT_FALSE(find(2));
    EXPECT_EQ(Port->MenuInputsMap->Bindings[2].size(), bindings);

    Window.IsFocused = false;
    Core->Frame();
    GetSdl()->JoystickDetachVirtual(0);
    AddPad();
    NextEvents();
    Port->SyncDeviceActionMaps();
    EXPECT_FALSE(find(2)) << "also while the user is elsewhere";
    Window.IsFocused = true;

    // This reference keeps the device alive beyond its port, which must have taken the rumble away
    // from it by then.
    const CMwNodRef<CInputDevice> kept = find(0);
    Port = {};
    EXPECT_FALSE(kept->CanRumble) << "it has no plug without its port";
    Start();
    EXPECT_EQ(find(0)->InstanceId, ids[0]);
    EXPECT_EQ(find(1)->InstanceId, ids[1]);
}

TEST_F(SdlInput, AxesHaveADeadZoneAndASensitivity)
{
    // The settings belong to all ports, so a temporary one can set them. They are put back below,
    // or later tests would read shaped axes.
    CInputPortDx8().SetAnalogResponse(2, 0.2f);
    // Raw 16383 is 0.5 before shaping. Beyond the dead zone that is (0.5 - 0.2) / 0.8 = 0.375, and
    // the sensitivity of 2 makes it 0.75. Raw 26213 is 0.2, the very edge of the dead zone, and
    // the full end stays at -1 instead of -2.
    for (const auto& [raw, shaped] : { std::pair(16383, 0.75f), { 26213, 0 }, { 65535, -1 }, { 32768, 0 } })
        EXPECT_NEAR(CInputPortDx8::ShapeAxis(raw), shaped, 1e-4f) << raw;
    CInputPortDx8().SetAnalogResponse(1, 0);
}

// The player may hold an axis when the pad is plugged in, or when it comes back.
TEST_F(SdlInput, AnAxisAtRestReadsZero)
{
    CInputPortDx8().SetAnalogResponse(1, 0);
    constexpr Sint16 kMin = -32768, kMax = 32767;
    const struct {
        SDL_JoystickType Type;
        int Axis;
        // The first place is where the axis is when the port starts, the second where it is when
        // the pad is plugged in again.
        Sint16 PluggedIn[2], Rest, Moved;
        float Read; // when it is moved
    } cases[] = {
        { SDL_JOYSTICK_TYPE_GAMECONTROLLER, 4, { kMax, kMax }, kMin, kMax, -1 },  // a trigger
        { SDL_JOYSTICK_TYPE_GAMECONTROLLER, 0, { kMax, kMin }, 0, 16384, -0.5f }, // a stick
        { SDL_JOYSTICK_TYPE_WHEEL, 4, { kMax, kMin }, kMax, 0, 0.5f },            // a pedal
        { SDL_JOYSTICK_TYPE_WHEEL, 4, { kMin, kMax }, kMax, 0, 0.5f },
    };
    for (const auto& [type, axis, pluggedIn, rest, moved, read] : cases)
        for (const Sint16 first : pluggedIn) {
            SCOPED_TRACE(testing::Message() << type << " at " << first);
            const int index = AddPad(type);
            const auto move = [&](Sint16 place) {
                constexpr int kOtherPedal = 5; // nobody presses it
                SDL_Joystick* const joystick = GetSdl()->JoystickOpen(index);
                GetSdl()->JoystickSetVirtualAxis(joystick, axis, place);
                GetSdl()->JoystickSetVirtualAxis(joystick, kOtherPedal, kMax);
                GetSdl()->JoystickUpdate();
                GetSdl()->JoystickClose(joystick);
            };
            move(first);
            // Only the first round makes a new port. In the second, the pad comes back to the
            // running one, and SyncDeviceActionMaps gives it its place.
            if (first == pluggedIn[0]) Start();
            NextEvents();
            Port->SyncDeviceActionMaps();
            Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
            NextEvents();
            const CInputDevice& pad = *Port->FindDeviceByKind(EInputDeviceKind::Pad, 0).Device;
            // A trigger or pedal rests at one end, so it must read 0 until it has been seen there.
            // A stick rests in the middle and may show where it is held at once, so it is left
            // out.
            if (rest != 0) EXPECT_EQ(std::bit_cast<float>(pad.GetObjectState(axis)), 0) << "it was not released yet";
            move(rest);
            NextEvents();
            EXPECT_EQ(std::bit_cast<float>(pad.GetObjectState(axis)), 0);
            move(moved);
            EXPECT_NEAR(std::bit_cast<float>(pad.GetObjectState(axis)), read, 0.01f);
            GetSdl()->JoystickDetachVirtual(index);
            NextEvents();
        }
}

// Until somebody moves a device, the system does not know where its axes are, and gives the lower end for each.
TEST_F(SdlInput, AxesThatNobodyHasMovedReadZero)
{
    constexpr Sint16 kUnknown = -32768;
    const struct {
        SDL_JoystickType Type;
        Sint16 First;       // of all axes, when the game starts
        Sint16 Rest, Moved; // of all axes but the first one, which steers
        float Read;         // when they are moved
    } cases[] = {
        { SDL_JOYSTICK_TYPE_WHEEL, kUnknown, 32767, 0, 0.5f }, // pedals
        { SDL_JOYSTICK_TYPE_WHEEL, kUnknown, -32768, 0, -0.5f },
        { SDL_JOYSTICK_TYPE_WHEEL, 10000, 32767, 0, 0.5f }, // half pressed
        { SDL_JOYSTICK_TYPE_FLIGHT_STICK, kUnknown, 0, 16384, -0.5f },
    };
    for (const auto& [type, first, rest, moved, shaped] : cases) {
        SCOPED_TRACE(testing::Message() << type << " at " << rest);
        const int index = AddPad(type);
        const auto move = [&](Sint16 steering, Sint16 others) {
            SDL_Joystick* const joystick = GetSdl()->JoystickOpen(index);
            for (int axis = 0; axis < 6; ++axis)
                GetSdl()->JoystickSetVirtualAxis(joystick, axis, axis == 0 ? steering : others);
            GetSdl()->JoystickUpdate();
            GetSdl()->JoystickClose(joystick);
        };
        // Comes before Start, so that the port finds the axes in this position when it opens the
        // device.
        move(first, first);
        Start();
        Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
        const CInputDevice& device = *Port->FindDeviceByKind(EInputDeviceKind::Pad, 0).Device;
        const auto read = [&](u32 axis) {
            NextEvents();
            return std::bit_cast<float>(device.GetObjectState(axis));
        };
        // Zero is only required if the position is unknown; a pedal that really is half pressed
        // may read something else. The call of read stands first so that a frame runs in every
        // case.
        EXPECT_TRUE(read(1) == 0 || first != kUnknown);
        move(100, rest);
        EXPECT_EQ(read(1), 0);
        EXPECT_NEAR(read(0), 0, 0.01f);
        move(16384, moved);
        EXPECT_NEAR(read(1), shaped, 0.1f);
        EXPECT_NEAR(read(0), -0.5f, 0.1f);
        GetSdl()->JoystickDetachVirtual(index);
        NextEvents();
    }
}

// The player presses a pedal while a map is loading, and has touched none of them before.
TEST_F(SdlInput, APedalComesToRestAlsoIfItIsFirstSeenPressed)
{
    // With this type, nothing tells the port that the axes are pedals, so it must learn their rest
    // from how they move.
    const int index = AddPad(SDL_JOYSTICK_TYPE_UNKNOWN);
    const auto press = [&](Sint16 pedal) {
        SDL_Joystick* const joystick = GetSdl()->JoystickOpen(index);
        for (int axis = 0; axis < 6; ++axis)
            GetSdl()->JoystickSetVirtualAxis(joystick, axis, axis == 1 ? pedal : -32768);
        GetSdl()->JoystickUpdate();
        GetSdl()->JoystickClose(joystick);
    };
    press(-32768);
    Start();
    Port->SetActionMap(Port->MenuInputsMap, EInputsMode::NotTimed);
    const CInputDevice& pedals = *Port->FindDeviceByKind(EInputDeviceKind::Pad, 0).Device;
    // In the first round the pedal is pressed before its rest is known and reads 0. The release
    // shows that it rests at the lower end, so the same press reads -1 in the second round.
    for (const float read : { 0, -1 }) { // at first, it must be released
        press(32767);
        NextEvents();
        EXPECT_NEAR(std::bit_cast<float>(pedals.GetObjectState(1)), read, 0.01f);
        press(-32768);
        NextEvents();
        EXPECT_EQ(std::bit_cast<float>(pedals.GetObjectState(1)), 0);
    }
}

// A wheel is held still through a long bend, and then let go.
TEST_F(SdlInput, AnAxisComesToRestAlsoAfterALongTime)
{
    AddPad();
    Start();
    auto& wheel = static_cast<CInputDeviceDx8Pad&>(*Port->FindDeviceByKind(EInputDeviceKind::Pad, 0).Device);
    // The result says whether OnDeviceEvent passes the value on. After 16 seconds at 0.18, the
    // small change to 0.1 is held back, but the return to 0 must get through, or the game would go
    // on steering with the old value.
    EXPECT_TRUE(wheel.UpdateAxisValue(0, 0.18f, 1000, true));
    EXPECT_FALSE(wheel.UpdateAxisValue(0, 0.1f, 17000, true)) << "unused axes may tremble";
    EXPECT_TRUE(wheel.UpdateAxisValue(0, 0, 17010, true));
}

TEST_F(SdlInput, HighFrequencyRumbleUsesTheLightMotor)
{
    AddPad();
    Start();
    Port->SetPollingEnabled(true);
    CInputDevice& pad = *Port->FindDeviceByKind(EInputDeviceKind::Pad, 0).Device;
    ASSERT_TRUE(pad.CanRumble);
    CSystemConfig config;
    // Ends with true, as the rest of the test needs the rumble.
    for (const bool isEnabled : { false, true }) {
        config.InputsEnableRumble = isEnabled;
        Port->ApplyConfig(config);
        EXPECT_EQ(pad.CanRumble, isEnabled);
    }
    // MixRumble lowers the frequency to 72 * 0.5 / (0.5 + 0.1) = 60
    pad.RumbleRequests.push_back({ .Intensity = 0.5f, .Frequency = 72 });
    Rumble.clear();
    // Twenty calls, 10 ms apart, cover 200 ms, so one call to the motors every 50 ms makes four.
    for (u32 now = 100000; now < 100200; now += 10) {
        pad.PollHardware(now, true);
        pad.RumbleRequests[0].Intensity -= 0.001f; // another value each time, because SDL only sends changes to the pad
    }
    ASSERT_EQ(Rumble.size(), 4u) << "every 50 ms";
    // The light motor gets the whole intensity, 0.5 * 65535 = 32767, and the heavy one an eighth
    // of it, about 4096. Only the first pair is compared, because the intensity falls after each
    // call.
    EXPECT_NEAR(Rumble[0].second, 32767, 1);
    EXPECT_NEAR(Rumble[0].first, 32767 / 8, 2);
}
