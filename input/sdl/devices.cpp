/*
 * Turns the keyboard, the mouse and SDL's joysticks into numbered objects whose states can be
 * asked for as u32: buttons as 0 or 1, the axes and hats of pads as the bits of a float. Keyboard
 * and mouse read what the window knows, while a pad asks SDL itself and also translates SDL's
 * events. For a pad, Attach lists the objects, Acquire makes it available, and PollHardware then
 * finds out where its axes rest. Until that is known, its axes read 0.
 */
#include "input/sdl/devices.h"

#include "core/gm/gm_real.h"
#include "core/text/format.h"
#include "input/sdl/port.h"
#include "input/sdl/scan_codes.h"
#include "input/window.h"

#include <cmath>

#include <fcntl.h>
#include <linux/input.h>
#include <sys/ioctl.h>
#include <unistd.h>

MW_CLASS_TABLE(CInputDeviceDx8Keyboard) = { .ClassId = 0x1300B000 };
MW_CLASS_TABLE(CInputDeviceDx8Mouse) = { .ClassId = 0x1300A000 };
MW_CLASS_TABLE(CInputDeviceDx8Pad) = { .ClassId = 0x1300C000 };

// Stored key assignments know keyboard and mouse by these ids.
static const CMwId s_KeyboardId = CMwId::FromUniqueName("6f1d2b61-d5a0-11cf-bfc7-444553540000");
static const CMwId s_MouseId = CMwId::FromUniqueName("6f1d2b60-d5a0-11cf-bfc7-444553540000");

CInputDeviceDx8Keyboard::CInputDeviceDx8Keyboard(CInputPort& port, const SSdl& sdl, CInputWindow& window)
    : CInputDevice(port), m_Sdl(sdl), m_Window(window)
{
    DeviceModelName = InstanceName = u"Keyboard";
    DeviceModelId = CMwId("Keyboard");
    InstanceId = s_KeyboardId;
}

u32 CInputDeviceDx8Keyboard::GetObjectCount() const { return kKeyCount; }

SInputObjectInfo CInputDeviceDx8Keyboard::GetObjectInfo(u32 index) const
{
    const std::string_view shown = m_Sdl.GetKeyName(m_Sdl.GetKeyFromScancode(ScanCodeOfKey(index)));
    return { EInputObjectKind::Key, index, EInputValueKind::Button,
             FromUtf8(shown.empty() ? kKeyNames[index] : shown) };
}

u32 CInputDeviceDx8Keyboard::FindObject(EInputObjectKind kind, u32 instance) const
{
    return kind == EInputObjectKind::Key && instance < kKeyCount ? instance : kNone;
}

u32 CInputDeviceDx8Keyboard::GetObjectState(u32 index) const
{
    const std::span<const u8> held = m_Window.GetKeyStatesByScanCode();
    const u32 code = ScanCodeOfKey(index);
    return !Disabled && code != SDL_SCANCODE_UNKNOWN && code < held.size() && held[code];
}

bool CInputDeviceDx8Keyboard::Acquire()
{
    InputNotAvailable = Disabled;
    if (!Disabled) m_Window.GrabKeyboard(Port.CurrentActionMap && Port.CurrentActionMap->KeyboardExclusive);
    return !Disabled;
}

void CInputDeviceDx8Keyboard::Release()
{
    // InputNotAvailable also tells whether the keyboard was acquired, so the grab is given back
    // once and a second Release changes nothing.
    if (!InputNotAvailable) m_Window.GrabKeyboard(false);
    InputNotAvailable = true;
}

CInputDeviceDx8Mouse::CInputDeviceDx8Mouse(CInputPort& port, CInputWindow& window)
    : CInputDeviceMouse(port), m_Window(window)
{
    DeviceModelName = InstanceName = u"Mouse";
    DeviceModelId = CMwId("Mouse");
    InstanceId = s_MouseId;
}

// SDL's buttons 1 to 8 become objects 3 to 10, after the two axes and the wheel. SDL's right
// button, 3, becomes object 4, which GetObjectInfo calls Button2.
u32 CInputDeviceDx8Mouse::ObjectOfButton(u32 sdlButton)
{
    // SDL counts the middle button as the second one, but here it is the third
    constexpr u32 kObjects[] = { kNone, 3, 5, 4, 6, 7, 8, 9, 10 };
    return sdlButton < std::size(kObjects) ? kObjects[sdlButton] : kNone;
}

SInputObjectInfo CInputDeviceDx8Mouse::GetObjectInfo(u32 index) const
{
    static constexpr const char16_t* kNames[] = { u"X-Axis", u"Y-Axis", u"Wheel" };
    if (index < kFirstButton) return { EInputObjectKind(index), 0, EInputValueKind::RelativeAxis, kNames[index] };
    const u32 button = index - kFirstButton;
    return { EInputObjectKind::Button, button, EInputValueKind::Button, Widen(Format("Button%u", button + 1)) };
}

u32 CInputDeviceDx8Mouse::FindObject(EInputObjectKind kind, u32 instance) const
{
    if (kind == EInputObjectKind::Button) return instance < 8 ? instance + kFirstButton : kNone;
    return kind <= EInputObjectKind::ZAxis && instance == 0 ? u32(kind) : kNone;
}

u32 CInputDeviceDx8Mouse::GetObjectState(u32 index) const
{
    // Searches for the SDL button of this object, because the window's mask has SDL's order:
    // object 4 is found at button 3, which is bit 2 of the mask. A disabled mouse skips the loop.
    for (u32 button = 1; button <= 8 && !Disabled; ++button)
        if (ObjectOfButton(button) == index) return m_Window.GetHeldButtons() >> (button - 1) & 1;
    return 0; // the mouse's axes have no state: only events tell how far it has moved
}

bool CInputDeviceDx8Mouse::Acquire()
{
    InputNotAvailable = Disabled;
    if (!Disabled) m_Window.CaptureMouse(Port.MustCaptureMouse());
    return !Disabled;
}

void CInputDeviceDx8Mouse::Release()
{
    if (!InputNotAvailable) m_Window.CaptureMouse(false);
    InputNotAvailable = true;
}

void CInputDeviceDx8Pad::EnableRumble(bool isEnabled)
{
    CanRumble = m_Joystick && isEnabled && m_Sdl.JoystickHasRumble(m_Joystick);
    if (!CanRumble && std::exchange(m_IsRumbling, false) && m_Joystick) m_Sdl.JoystickRumble(m_Joystick, 0, 0, 0);
}

void CInputDeviceDx8Pad::Attach(SDL_Joystick* joystick, bool enableRumble)
{
    if (m_Joystick) m_Sdl.JoystickClose(m_Joystick);
    m_Joystick = joystick;
    InputNotAvailable = true;
    EnableRumble(enableRumble);
    if (!joystick) return;
    // The rests are kept for a joystick with as many axes as before, but its axes must be seen
    // released again before they count.
    for (SAxis& axis : m_Axes) axis.MustBeReleased = true;
    const char* const name = m_Sdl.JoystickName(joystick);
    DeviceModelName = InstanceName = FromUtf8(name ? name : "");
    ListObjects();
}

// Asks the kernel what the axes of a device are for. Returns nothing if the device cannot be opened or does not tell.
static std::vector<u32> ReadAxisCodes(const char* path)
{
    std::vector<u32> codes;
    const int file = path ? open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC) : -1;
    if (file < 0) return codes;
    u8 bits[ABS_CNT / 8] = {};
    // The kernel sets one bit per axis code: code 10 is bit 2 of byte 1. The codes are collected
    // in rising order, in which SDL numbers its axes. Hats are left out because SDL reports them
    // apart from axes.
    if (ioctl(file, EVIOCGBIT(EV_ABS, sizeof bits), bits) >= 0)
        for (u32 code = 0; code < ABS_CNT; ++code)
            if ((code < ABS_HAT0X || code > ABS_HAT3Y) && (bits[code / 8] >> code % 8 & 1)) codes.push_back(code);
    close(file);
    return codes;
}

void CInputDeviceDx8Pad::ListObjects()
{
    using enum EInputObjectKind;
    constexpr u32 kMaxSliders = 2, kMaxButtons = 128, kMaxHats = 4;
    static constexpr const char16_t* kAxisNames[] = { u"X Axis",     u"Y Axis",     u"Z Axis", u"X Rotation",
                                                      u"Y Rotation", u"Z Rotation", u"Slider" };
    m_Objects.clear();
    const u32 axisCount = u32(std::max(m_Sdl.JoystickNumAxes(m_Joystick), 0));
    const std::vector<u32> codes = ReadAxisCodes(m_Sdl.JoystickPath(m_Joystick));
    for (u32 axis = 0, sliders = 0; axis < axisCount; ++axis) {
        // The kernel's codes serve if there are as many as SDL has axes; otherwise the axis's own
        // number stands in. With the codes 0, 1, 2 and 5, the fourth axis is the Z rotation,
        // without them the X rotation. Codes above 5 become sliders.
        const u32 kind = std::min(codes.size() == axisCount ? codes[axis] : axis, u32(Slider));
        const u32 instance = kind == u32(Slider) ? sliders++ : 0;
        if (instance < kMaxSliders)
            m_Objects.push_back(
                { { EInputObjectKind(kind), instance, EInputValueKind::Axis, kAxisNames[kind] }, int(axis) });
    }
    const u32 buttonCount = u32(std::max(m_Sdl.JoystickNumButtons(m_Joystick), 0));
    for (u32 button = 0; button < std::min(buttonCount, kMaxButtons); ++button)
        m_Objects.push_back(
            { { Button, button, EInputValueKind::Button, Widen(Format("Button %u", button)) }, int(button) });
    const u32 hatCount = u32(std::max(m_Sdl.JoystickNumHats(m_Joystick), 0));
    for (u32 hat = 0; hat < std::min(hatCount, kMaxHats); ++hat)
        m_Objects.push_back({ { Hat, hat, EInputValueKind::Pov, u"Hat Switch" }, int(hat) });
}

u32 CInputDeviceDx8Pad::FindObject(EInputObjectKind kind, u32 instance) const
{
    for (u32 i = 0; i < m_Objects.size(); ++i)
        if (m_Objects[i].Info.Kind == kind && m_Objects[i].Info.Instance == instance) return i;
    return kNone;
}

bool CInputDeviceDx8Pad::HasAxes() const
{
    return !m_Objects.empty() && m_Objects[0].Info.ValueKind == EInputValueKind::Axis;
}

void CInputDeviceDx8Pad::FindRests()
{
    std::vector<int> values(size_t(m_Sdl.JoystickNumAxes(m_Joystick)));
    for (size_t axis = 0; axis < values.size(); ++axis) values[axis] = m_Sdl.JoystickGetAxis(m_Joystick, int(axis));
    // The sizes that PollHardware compares still differ after this return, so it tries again at
    // its next call.
    if (std::ranges::count(values, -32768) == std::ssize(values)) return;
    // SDL wants a device index here, which can shift as devices come and go, so it is looked up by
    // the lasting instance id.
    int index = 0;
    while (index < m_Sdl.NumJoysticks() && m_Sdl.JoystickGetDeviceInstanceID(index) != GetJoystickId()) ++index;
    char* const known = m_Sdl.GameControllerMappingForDeviceIndex(index);
    const CFastString mapping = known ? known : ""; // for example "...,lefty:a1,lefttrigger:a2,dpup:-a3,..."
    m_Sdl.free(known);
    // Even a stick that is being moved for the first time is still near the middle.
    const int middle = IsWheel() ? 4096 : 16384;
    const auto getEnd = [&](int value) { return int(value > middle) - int(value < -middle); };
    // All pedals of a device rest at the same end, but some may be pressed now, also by half. If as many are at either
    // end, those of a wheel rest at the upper one, and others at the lower one.
    const size_t firstPedal = IsWheel() ? 1 : 0; // the first axis of a wheel steers
    // The sum starts odd and changes by 2 per axis at an end, so it is never 0 and the start
    // decides ties. With one pedal up and one down, a wheel gets 1 + 2 - 2 = 1, the upper end, and
    // another device -1 + 2 - 2 = -1, the lower one.
    int sum = IsWheel() ? 1 : -1;
    for (size_t axis = firstPedal; axis < values.size(); ++axis) sum += 2 * getEnd(values[axis]);
    const int endOfPedals = sum > 0 ? 1 : -1;
    const bool hasPedals = IsWheel() || std::ranges::count(values, 0, getEnd) == 0; // other devices have a stick
    m_Axes.assign(values.size(), {});
    for (size_t axis = 0; axis < values.size(); ++axis) {
        // If there are pedals, an axis at either end takes the end that they share, so that a
        // pedal which is pressed right now is not thought to rest there.
        int end = axis < firstPedal ? 0 : getEnd(values[axis]);
        if (hasPedals && end != 0) end = endOfPedals;
        // SDL's mapping overrules what was measured. In the example above, axis 1 matches "y:a1,"
        // and rests in the middle, while axis 2 matches "trigger:a2," and rests at the lower end.
        // The comma keeps axis 1 from matching a12.
        for (const auto& [part, rest] : { std::pair("x:", 0), { "y:", 0 }, { "-", 0 }, { "+", 0 }, { "trigger:", -1 } })
            if (mapping.find(Format("%sa%d,", part, int(axis))) != CFastString::npos) end = rest;
        m_Axes[axis].Rest = end * 32767;
    }
}

bool CInputDeviceDx8Pad::IsHeld(int axis) const
{
    // A trigger that rests at -32767 is held from the value 1 on, as 1 + 32767 is 32768, but not
    // at 0. A stick with rest 0 passes the limit at -32768 alone, which is what SDL gives before
    // the first event.
    return std::abs(m_Sdl.JoystickGetAxis(m_Joystick, axis) - m_Axes[size_t(axis)].Rest) > 32767;
}

// Returns the value of an axis from 1 to -1. An axis that rests at an end of its way only gets half of that range:
// otherwise it would count as pressed while it rests.
float CInputDeviceDx8Pad::ConvertAxisValue(int axis, s16 value) const
{
    const auto [rest, mustBeReleased] = size_t(axis) < m_Axes.size() ? m_Axes[size_t(axis)] : SAxis();
    if (mustBeReleased) return 0;
    // ShapeAxis turns raw 0 into 1, 65535 into -1 and the middle, 32767, into 0. With a rest at
    // the lower end, -32768 gives 49152 - 16384 = 32768, next to the middle, and 32767 gives
    // 65535. With a rest at the upper end, 32767 gives 16384 + 16383 = 32767, and -32768 gives 0.
    const s32 raw = rest == 0 ? value + 32768 : (rest < 0 ? 49152 : 16384) + value / 2;
    return CInputPortDx8::ShapeAxis(raw, IsWheel());
}

static float DegreesOfHat(u8 hat)
{
    constexpr float kCentred = kHatCentred;
    // in degrees, by the bits of `hat`: 1 up, 2 right, 4 down, 8 left
    constexpr float kDegrees[] = { kCentred, 0,   90,       45,       180, kCentred, 135,      kCentred,
                                   270,      315, kCentred, kCentred, 225, kCentred, kCentred, kCentred };
    // Opposite directions cancel out: 3, up and right, gives 45 degrees, but 5, up and down,
    // counts as centred.
    return kDegrees[hat & 15];
}

u32 CInputDeviceDx8Pad::GetObjectState(u32 index) const
{
    const SObject& object = m_Objects[index];
    const bool isRead = m_Joystick && !Disabled;
    switch (object.Info.ValueKind) {
    case EInputValueKind::Button:
        return isRead && m_Sdl.JoystickGetButton(m_Joystick, object.Number);
    case EInputValueKind::Axis:
        return std::bit_cast<u32>(
            isRead ? ConvertAxisValue(object.Number, m_Sdl.JoystickGetAxis(m_Joystick, object.Number)) : 0.f);
    default:
        return std::bit_cast<u32>(isRead ? DegreesOfHat(m_Sdl.JoystickGetHat(m_Joystick, object.Number)) : kHatCentred);
    }
}

void CInputDeviceDx8Pad::ReadHardwareCurState()
{
    for (u32 i = 0; i < m_Objects.size(); ++i)
        if (m_Objects[i].Info.ValueKind == EInputValueKind::Axis)
            m_Objects[i].LastValue = std::bit_cast<float>(GetObjectState(i));
}

u32 CInputDeviceDx8Pad::FindObjectOfEvent(const SDL_Event& event) const
{
    const auto find = [&](EInputValueKind kind, int number) {
        for (u32 i = 0; i < m_Objects.size(); ++i)
            if (m_Objects[i].Info.ValueKind == kind && m_Objects[i].Number == number) return i;
        return kNone;
    };
    switch (event.type) {
    case SDL_JOYAXISMOTION:
        return find(EInputValueKind::Axis, event.jaxis.axis);
    case SDL_JOYHATMOTION:
        return find(EInputValueKind::Pov, event.jhat.hat);
    case SDL_JOYBUTTONDOWN:
    case SDL_JOYBUTTONUP:
        return find(EInputValueKind::Button, event.jbutton.button);
    default:
        return kNone;
    }
}

// The object must be the one that FindObjectOfEvent returned for this event, and not kNone, since
// its kind picks the part of the event to read. The joystick itself is not asked, because it may
// have moved on.
u32 CInputDeviceDx8Pad::GetValueOfEvent(const SDL_Event& event, u32 object) const
{
    switch (m_Objects[object].Info.ValueKind) {
    case EInputValueKind::Axis:
        return std::bit_cast<u32>(ConvertAxisValue(event.jaxis.axis, event.jaxis.value));
    case EInputValueKind::Pov:
        return std::bit_cast<u32>(DegreesOfHat(event.jhat.value));
    default:
        return event.jbutton.state == SDL_PRESSED;
    }
}

bool CInputDeviceDx8Pad::UpdateAxisValue(u32 index, float value, u32 time, bool freezeUnused)
{
    constexpr u32 kUnusedMs = 15000;
    constexpr float kSmallMove = 0.2f, kStep = 1.0f / 1024, kRest = 0.00001f;
    SObject& axis = m_Objects[index];
    // Without this case, an axis that goes from 0.0005 to 0 would be ignored as too small a change
    // and never read as released.
    const bool comesToRest = std::abs(value) < kRest && std::abs(axis.LastValue) >= kRest;
    const bool isSmall = std::abs(value) <= kSmallMove && std::abs(axis.LastValue) <= kSmallMove && !comesToRest;
    // Returns before LastTime is renewed, so tremor cannot wake a frozen axis. Before the 15 s are
    // over, even an ignored tremor renews it.
    if (isSmall && freezeUnused && axis.LastTime != 0 && time >= axis.LastTime + kUnusedMs) return false;
    axis.LastTime = time;
    // LastValue is left alone by an ignored change, so slow moves add up: in steps of 0.0004, the
    // third is 0.0012 away and counts.
    if (std::abs(value - axis.LastValue) < kStep && !comesToRest) return false;
    axis.LastValue = value;
    return true;
}

bool CInputDeviceDx8Pad::Acquire()
{
    InputNotAvailable = Disabled || !m_Joystick;
    return !InputNotAvailable;
}

bool CInputDeviceDx8Pad::PollHardware(u32 now, bool)
{
    if (InputNotAvailable) return false;
    if (!m_Sdl.JoystickGetAttached(m_Joystick)) {
        Attach(nullptr, false);
        return false;
    }
    if (int(m_Axes.size()) != m_Sdl.JoystickNumAxes(m_Joystick)) FindRests();
    for (size_t axis = 0; axis < m_Axes.size(); ++axis)
        m_Axes[axis].MustBeReleased = m_Axes[axis].MustBeReleased && IsHeld(int(axis));
    if (CanRumble) UpdateRumble(now);
    return true;
}

// Low frequencies are for the heavy motor, high ones for the light one.
void CInputDeviceDx8Pad::UpdateRumble(u32 now)
{
    constexpr u32 kPeriodMs = 50, kLastsMs = 200;
    // A command lasts 200 ms but is renewed after about 50, so the rumble has no gaps, yet dies
    // out by itself when polling stops.
    if (m_LastRumbleTime + kPeriodMs >= now) return;
    m_LastRumbleTime = now;
    const auto [magnitude, frequency] = Port.PollingEnabled ? MixRumble(now) : SRumble{};
    const bool isWanted = magnitude >= 0.01f && frequency >= 0.01f;
    if (!isWanted && !m_IsRumbling) return;
    m_IsRumbling = isWanted;
    const auto share = [&](float ratio) {
        // At a frequency of 15 both motors get the full magnitude. At 60 the heavy one has the
        // ratio 4, and 4 to the power of 1.5 is 8, so it gets an eighth, while the light one still
        // gets everything.
        return u16(isWanted ? magnitude * 65535 / (1 + ClampReal(std::pow(ratio, 1.5f) - 1, 0, 9)) : 0);
    };
    m_Sdl.JoystickRumble(m_Joystick, share(frequency / 15), share(15 / frequency), kLastsMs);
}
