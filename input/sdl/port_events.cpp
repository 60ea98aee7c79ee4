#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "input/sdl/devices.h"
#include "input/sdl/port.h"
#include "input/sdl/scan_codes.h"
#include "input/window.h"

#include <algorithm>
#include <cmath>
#include <cwctype>

// Adds an event to the list. Moves of the mouse that follow each other are merged, because there may be thousands in a
// second: the last position and the whole way count.
static void AddEvent(std::vector<SDL_Event>& events, SDL_Event event)
{
    if (event.type == SDL_MOUSEMOTION && !events.empty() && events.back().type == SDL_MOUSEMOTION) {
        event.motion.xrel += events.back().motion.xrel;
        event.motion.yrel += events.back().motion.yrel;
        events.pop_back();
    }
    events.push_back(event);
}

// Lets input methods have the keys only while the player can write. Otherwise they would begin a word with the keys
// that drive the car.
void CInputPortDx8::SwitchTextInput()
{
    const bool isOn = InputsMode != EInputsMode::Config && (!CurrentActionMap || CurrentActionMap->WritesText);
    if (std::exchange(m_IsTextInputOn, isOn) == isOn) return;
    isOn ? m_Sdl->StartTextInput() : m_Sdl->StopTextInput();
    if (std::exchange(IsDoingIME, false)) ApplyFocus(); // no event tells that the word has ended
}

// Takes what concerns the input out of SDL's queue; the rest is for the application.
void CInputPortDx8::PollSdlEvents()
{
    constexpr int kFullQueue = 65535;
    m_Sdl->PumpEvents();
    m_HasOverflowed = m_Sdl->PeepEvents(nullptr, 0, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) >= kFullQueue;
    SDL_Event batch[32];
    for (int count;
         (count = m_Sdl->PeepEvents(batch, std::size(batch), SDL_GETEVENT, SDL_KEYDOWN, SDL_JOYBATTERYUPDATED)) > 0;)
        for (const SDL_Event& event : std::span(batch, size_t(count))) {
            AddEvent(m_Events, event);
            if (event.type == SDL_JOYDEVICEADDED || event.type == SDL_JOYDEVICEREMOVED) m_IsHotPlugPending = true;
            // The buttons that were held on an unplugged controller must count as released.
            if (event.type == SDL_JOYDEVICEREMOVED) m_IsResyncPending = true;
            if (event.type == SDL_MOUSEBUTTONDOWN) m_IsFocusReleased = false;
        }
    if (Mouse->IsInsideWindow && !m_Window->IsPointerInside()) Mouse->IsInsideWindow = false;
}

const CInputDevice* CInputPortDx8::DeviceOf(const SDL_Event& event) const
{
    if (event.type < SDL_MOUSEMOTION) return m_Keyboard;
    if (event.type <= SDL_MOUSEWHEEL) return Mouse;
    return FindPad(event.jdevice.which); // the id is at the same place in the events of axes, hats and buttons
}

void CInputPortDx8::PrepareDevice(CInputDevice& device, bool* mustResync)
{
    if (device.Disabled) {
        if (!device.InputNotAvailable) device.Release();
        return;
    }
    if (device.InputNotAvailable) {
        if (!device.Acquire()) return;
        *mustResync = true;
    }
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    device.PollHardware(core ? core->Timer.GetClockTimeMs() : 0, true);
}

void CInputPortDx8::PollDevices()
{
    if (!m_Sdl) return;
    SwitchTextInput();
    PollSdlEvents();
    bool mustResync = m_HasOverflowed;
    if (HasListener()) {
        StatsDInputEventsLastFrame = 0;
        StatsDInputOverflowedLastFrame = m_HasOverflowed;
        StatsDInputOverflowCount += m_HasOverflowed;
        for (const CMwNodRef<CInputDevice>& device : ConnectedDevices) PrepareDevice(*device, &mustResync);
    }
    ForgetReadEvents();
    size_t count = 0;
    while (count < m_Events.size() && !m_HoldsBackEvents)
        if (!(m_HoldsBackEvents = MustWait(m_Events[count]))) DispatchEvent(m_Events[count++]);
    m_Events.erase(m_Events.begin(), m_Events.begin() + count);
    if (!HasListener()) return;
    if (mustResync) {
        EventStore.Clear();
        ResyncInputStates(false);
    }
    m_LastPollTime = MwGetTime(EMwClock::Game);
}

// Returns true if a click must wait for the next frame. The player clicks on what is below the pointer, but after a
// move of the mouse, only the next frame finds out what that is.
bool CInputPortDx8::MustWait(const SDL_Event& event) const
{
    const auto isMoveOfFrame = [this](const SDispatched& told) {
        return told.Event.type == SDL_MOUSEMOTION && told.Frame == m_Frame;
    };
    return event.type == SDL_MOUSEBUTTONDOWN && CurrentActionMap && CurrentActionMap->MousePointer &&
           std::ranges::any_of(m_Dispatched, isMoveOfFrame);
}

void CInputPortDx8::DispatchEvent(const SDL_Event& event)
{
    // Keyboards without Latin letters also write a letter for Ctrl + C.
    const SDL_Event last = m_Dispatched.empty() ? SDL_Event() : m_Dispatched.back().Event;
    const bool isOfShortcut =
        last.type == SDL_KEYDOWN && last.key.keysym.mod & KMOD_CTRL && !(last.key.keysym.mod & KMOD_ALT);
    m_Dispatched.push_back({ event, m_Frame, EventStore.GetTotalCount() });
    if (event.type == SDL_MOUSEMOTION && !MustCaptureMouse()) {
        const auto [width, height] = m_Window->GetSize();
        const s32 x = event.motion.x, y = event.motion.y;
        // MouseMoved tells nobody of places left of the window, but a drag may end there.
        MouseMoved(x >= 0 && y >= 0 && x < width && y < height, float(std::max(x, 0)) / float(std::max(width, 1)),
                   1 - float(y) / float(std::max(height, 1)));
    }
    if (event.type == SDL_TEXTEDITING) { // the text is what an input method has composed so far
        IsDoingIME = m_IsFocused && m_IsTextInputOn && event.edit.text[0] != 0;
        ApplyFocus();
    }
    if (event.type == SDL_TEXTINPUT && m_IsFocused && CurrentActionMap && !isOfShortcut) OnText(event.text.text);
    const auto device = std::ranges::find(ConnectedDevices, DeviceOf(event), &CMwNodRef<CInputDevice>::Get);
    if (!HasListener() || device == ConnectedDevices.end() || (*device)->InputNotAvailable) return;
    ++StatsDInputEventsLastFrame;
    ++StatsDInputEventsCount;
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    const bool isTimeStopped =
        InputsMode == EInputsMode::Timed && core && core->GetSimulationRelativeSpeed() <= 0.0001f;
    if (!isTimeStopped) OnDeviceEvent(u32(device - ConnectedDevices.begin()), event);
}

void CInputPortDx8::ForgetReadEvents()
{
    std::erase_if(m_Dispatched,
                  [this](const SDispatched& told) { return told.Frame + 1 < m_Frame || told.Frame > m_Frame; });
}

// Returns the event with the letter that a key writes. SDL sends none while text input is off.
static SDL_Event WriteLetter(const SDL_Keysym& key)
{
    SDL_Event event = {};
    event.type = SDL_TEXTINPUT;
    const bool isCapital = !(key.mod & KMOD_SHIFT) != !(key.mod & KMOD_CAPS);
    const char16_t letter = char16_t(isCapital ? std::towupper(wint_t(key.sym)) : wint_t(key.sym));
    if (' ' <= key.sym && key.sym < 0x10000 && key.sym != SDLK_DELETE) ToUtf8({ &letter, 1 }).copy(event.text.text, 3);
    return event;
}

// Called before the action map or the mode changes. If an event has caused the change, all events after it are kept for
// the new readers, except for the text that the same key has written.
void CInputPortDx8::KeepUnreadEvents()
{
    ForgetReadEvents();
    const u64 numberBeingHandled = EventStore.GetEventNumberBeingHandled();
    auto rest = std::ranges::find_if(
        m_Dispatched, [=](const SDispatched& told) { return told.StoredEventsBefore >= numberBeingHandled; });
    if (numberBeingHandled == 0 || rest == m_Dispatched.begin()) return;
    if (std::prev(rest)->Event.type == SDL_KEYDOWN)
        while (rest != m_Dispatched.end() && rest->Event.type == SDL_TEXTINPUT) ++rest;
    std::vector<SDL_Event> events;
    for (; rest != m_Dispatched.end(); ++rest) {
        events.push_back(rest->Event);
        if (rest->Event.type == SDL_KEYDOWN && !m_IsTextInputOn) events.push_back(WriteLetter(rest->Event.key.keysym));
    }
    m_Events.insert(m_Events.begin(), events.begin(), events.end());
    m_Dispatched.clear();
    m_HoldsBackEvents = true;
}

static bool IsModifier(u32 key)
{
    constexpr u32 kModifiers[] = { SInputKey("LMENU"),    SInputKey("RMENU"),  SInputKey("LCONTROL"),
                                   SInputKey("RCONTROL"), SInputKey("LSHIFT"), SInputKey("RSHIFT") };
    return std::ranges::find(kModifiers, key) != std::end(kModifiers);
}

void CInputPortDx8::OnDeviceEvent(u32 device, const SDL_Event& event)
{
    const u32 time = event.common.timestamp;
    const auto real = [](float value) { return std::bit_cast<u32>(value); };
    switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
        const u32 key = KeyOfScanCode(event.key.keysym.scancode);
        if (key == kNoKey) break;
        bool isPressed = event.key.state == SDL_PRESSED;
        if (!OnKey(key, event.key)) {
            if (!isPressed) ReleaseIfHeld(device, key);
            break;
        }
        if (event.key.repeat) break;
        if (InputsMode == EInputsMode::Config && IsModifier(key)) {
            // A modifier may be the beginning of a combination such as Alt + Tab. So it only counts when it is
            // released, and only if no other key was pressed after it and the window still has the focus.
            if (isPressed || m_LastKey != key || !m_Window->HasFocus()) break;
            isPressed = true;
        }
        OnObject(device, key, isPressed, time);
        break;
    }
    case SDL_MOUSEMOTION:
        if (event.motion.xrel) OnObject(device, 0, real(float(event.motion.xrel)), time);
        if (event.motion.yrel) OnObject(device, 1, real(float(event.motion.yrel)), time);
        break;
    case SDL_MOUSEWHEEL:
        if (event.wheel.y == 0) break;
        OnObject(device, CInputDeviceDx8Mouse::kWheel, real(float(event.wheel.y)), time);
        if (CurrentActionMap && CurrentActionMap->MousePointer && InputsMode != EInputsMode::Config)
            EventStore.AddEvent(RealInput(Input("_MouseZ"), float(event.wheel.y)), GetEventTime());
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
        if (event.type == SDL_MOUSEBUTTONDOWN && !Mouse->IsInsideWindow) break; // meant for another window
        if (IsForPreviousListener(event.button)) break;
        const u32 object = CInputDeviceDx8Mouse::ObjectOfButton(event.button.button);
        if (object != CInputDevice::kNone) OnObject(device, object, event.button.state == SDL_PRESSED, time);
        OnPointerButton(event.button);
        break;
    }
    case SDL_JOYAXISMOTION:
    case SDL_JOYHATMOTION:
    case SDL_JOYBUTTONDOWN:
    case SDL_JOYBUTTONUP: {
        auto& pad = static_cast<CInputDeviceDx8Pad&>(*ConnectedDevices[device]);
        const u32 object = pad.FindObjectOfEvent(event);
        if (object == CInputDevice::kNone) break;
        const u32 value = pad.GetValueOfEvent(event, object);
        if (event.type != SDL_JOYAXISMOTION || InputsMode == EInputsMode::Config ||
            pad.UpdateAxisValue(object, std::bit_cast<float>(value), time, m_FreezesUnusedAxes))
            OnObject(device, object, value, time);
        break;
    }
    }
}

// Returns true if the player holds another key or button of the same input.
bool CInputPortDx8::IsHeldByAnother(const SInputDesc& input, u32 device, u32 object) const
{
    for (u32 i = 0; i < ConnectedDevices.size(); ++i) {
        const CInputDevice& each = *ConnectedDevices[i];
        for (u32 other = 0; !each.InputNotAvailable && other < each.GetObjectCount(); ++other)
            if ((i != device || other != object) && CurrentActionMap->FindInput(i, other) == &input &&
                CanTakeValue(input, each.GetObjectInfo(other).ValueKind) && each.GetObjectState(other) != 0)
                return true;
    }
    return false;
}

// Releases the input of a key whose press was meant for the desktop. While such a key was held, IsHeldByAnother or
// ResyncInputStates may have taken it for a key that the player holds for the game.
void CInputPortDx8::ReleaseIfHeld(u32 device, u32 key)
{
    const SInputDesc* const input = CurrentActionMap ? CurrentActionMap->FindInput(device, key) : nullptr;
    if (!input || InputsMode == EInputsMode::Config || IsHeldByAnother(*input, device, key)) return;
    EventStore.AddEventIfChanged({ input, 0 }, GetEventTime());
}

void CInputPortDx8::OnObject(u32 device, u32 object, u32 value, u32 time)
{
    if (InputsMode == EInputsMode::Config) return AddConfigModeEvent(device, object, value);
    const SInputDesc* const input = CurrentActionMap->FindInput(device, object);
    if (!input) return;
    ++StatsNbMappedInputsReceived;
    if (input->Kind == EInputValueKind::Button && value == 0 && IsHeldByAnother(*input, device, object)) return;
    const u32 converted = InputsMode == EInputsMode::Timed ? ConvertTime(time) : m_Frame;
    if (CanTakeValue(*input, ConnectedDevices[device]->GetObjectInfo(object).ValueKind))
        EventStore.AddEvent({ input, value }, converted);
}

// Reports the key, button or axis that the player has just used, for menus that assign keys. Each has an input of its
// own, by which the menus know it.
void CInputPortDx8::AddConfigModeEvent(u32 device, u32 object, u32 value)
{
    constexpr float kClearMove = 0.5f;
    const EInputValueKind kind = ConnectedDevices[device]->GetObjectInfo(object).ValueKind;
    const bool isAxis = kind == EInputValueKind::Axis || kind == EInputValueKind::RelativeAxis;
    if (isAxis && std::abs(std::bit_cast<float>(value)) < kClearMove) return;
    SInputDesc& input = m_ConfigModeInputs[{ device, object }];
    input = { EInputValueKind::Internal, "Internal", s32(device), s32(object) };
    EventStore.AddEvent({ &input, value }, m_Frame);
}

// Converts the time of an event to the game's time. The result is after the last poll and not in the future. Only if
// the last poll was at this very moment, the result is 1 ms later than now.
u32 CInputPortDx8::ConvertTime(u32 time)
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    if (!core) return 0;
    const u32 now = core->GetGameTime();
    u32 converted = core->ScaledTimer.ValueAtTimerMs(time + m_ClockOffset);
    if (converted > now) {
        ++StatsDInputWrongTimestampAhead;
        m_WrongTimestampDeltaSum += converted - now;
        converted = now;
    }
    if (converted <= m_LastPollTime) {
        ++StatsDInputWrongTimestampLate;
        m_WrongTimestampDeltaSum += m_LastPollTime - converted + 1;
        converted = m_LastPollTime + 1;
    }
    ++StatsDInputTimedEventsCount;
    StatsLatestEvent = std::max(StatsLatestEvent, converted);
    return converted;
}

void CInputPortDx8::AddTextChar(u32 code)
{
    LastTypedCharOrKey = code;
    EventStore.AddEvent({ Input("_TextChar"), code }, GetEventTime());
}

void CInputPortDx8::OnText(const char* text)
{
    if (InputsMode == EInputsMode::Config) return;
    for (const char16_t unit : FromUtf8(text)) AddTextChar(unit);
}

// Adds presses and repetitions of keys as numbers, for menus and text fields, but not while keys are assigned. Returns
// false for keys that are meant for the desktop: Alt + Tab and Alt + Enter.
bool CInputPortDx8::OnKey(u32 key, const SDL_KeyboardEvent& event)
{
    constexpr u32 kZero = SInputKey("ABNT_C1"); // stands for the key whose number is 0, because 0 means no key
    static constexpr std::pair<char, u32> kEditing[] = { { 'x', 148 }, { 'c', 149 }, { 'v', 150 }, { 'z', 151 },
                                                         { 'y', 152 }, { 'f', 153 }, { 'a', 154 } };
    const bool isPressed = event.state == SDL_PRESSED;
    const bool writesLatin = 'a' <= event.keysym.sym && event.keysym.sym <= 'z';
    const bool isDesktops = key == SInputKey("TAB") || key == SInputKey("RETURN") || key == SInputKey("NUMPADENTER");
    if (isPressed) m_LastKey = key;
    // Only the left Alt key counts, because the right one may be AltGr, which has just written an "@".
    if (isPressed && !event.repeat) m_IsPressMeantForDesktop[key] = isDesktops && event.keysym.mod & KMOD_LALT;
    if (m_IsPressMeantForDesktop[key]) return false;
    if (!isPressed || InputsMode == EInputsMode::Config) return true;
    AddTextChar((key == 0 ? kZero : key) << 16);
    if (event.keysym.mod & KMOD_CTRL)
        for (const auto& [letter, code] : kEditing)
            if (event.keysym.sym == letter || (!writesLatin && event.keysym.scancode == FindLetter(letter)))
                AddTextChar(code << 16);
    return true;
}

static bool IsSecondPress(const SDL_MouseButtonEvent& event)
{
    return event.state == SDL_PRESSED && event.clicks != 0 && event.clicks % 2 == 0;
}

// Returns true for the second press of a double click if the action map or the mode has changed since the first press:
// what has appeared since then was not there when the player began the double click.
bool CInputPortDx8::IsForPreviousListener(const SDL_MouseButtonEvent& event)
{
    if (event.state != SDL_PRESSED) return false;
    const std::pair<const SInputActionMap*, EInputsMode> listener(CurrentActionMap, InputsMode);
    if (IsSecondPress(event)) return listener != m_ListenerAtClick;
    m_ListenerAtClick = listener;
    return false;
}

// Adds the clicks of the pointer. The second press of a double click with the left button is added as _MouseDoubleClick
// instead of _MouseButLeft, because a control that got both inputs would run its action twice.
void CInputPortDx8::OnPointerButton(const SDL_MouseButtonEvent& event)
{
    if (!CurrentActionMap || !CurrentActionMap->MousePointer || InputsMode == EInputsMode::Config) return;
    const bool isPressed = event.state == SDL_PRESSED;
    const SInputDesc* const input = event.button == SDL_BUTTON_LEFT     ? Input("_MouseButLeft")
                                    : event.button == SDL_BUTTON_RIGHT  ? Input("_MouseButRight")
                                    : event.button == SDL_BUTTON_MIDDLE ? Input("_MouseButMiddle")
                                                                        : nullptr;
    if (!input) return;
    const bool isSecond = event.button == SDL_BUTTON_LEFT && IsSecondPress(event);
    EventStore.AddEvent({ isSecond ? Input("_MouseDoubleClick") : input, isPressed }, GetEventTime());
}
