/*
 * Connects the game's input to SDL: it starts SDL, makes the devices for mouse, keyboard and
 * controllers, and keeps track of focus, cursor and pads that come and go. Init comes first; m_Sdl
 * is null until it succeeds, and several methods return early on that. Update runs the base port's
 * frame and then brings cursor and focus in line with the window. Controllers are known by ids
 * made from model and serial, so a pad that returns finds its old device.
 */
#include "input/sdl/port.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_real.h"
#include "core/text/format.h"
#include "input/sdl/devices.h"
#include "input/sdl/scan_codes.h"
#include "input/window.h"
#include "system/config/config.h"
#include "system/machine/shell.h"

#include <cmath>

MW_CLASS_TABLE(CInputPortDx8) = { .ClassId = 0x13002000, .Factory = MwNew<CInputPortDx8> };

// ShapeAxis uses these values for all axes of all controllers.
static float s_Sensitivity = 1, s_DeadZone = 0, s_DeadZoneOfWheels = 0;

static constexpr u32 kSubSystems = SDL_INIT_VIDEO | SDL_INIT_JOYSTICK;

void CInputPortDx8::SetErrorText(const char* what, int line)
{
    ErrorText = Format("[Input] error: 0x%x '%s', %s:%d", 0, what, "input/sdl/port.cpp", line);
}

bool CInputPortDx8::Init(CInputWindow* window)
{
    if (m_Sdl) return true;
    CFastString missing;
    const SSdl* const sdl = GetSdl(&missing);
    if (!sdl || !window) {
        SetErrorText(sdl ? "There is no window" : missing.c_str(), __LINE__);
        return false;
    }
    // The hints come before InitSubSystem, since SDL reads some of them while it starts. This one
    // keeps SDL from catching SIGINT and SIGTERM.
    sdl->SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    // Pads also send events while the window is in the background: the port itself decides whether it takes them.
    sdl->SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    // Clicks that are more than a few pixels apart make no double click, because small things lie close to each other.
    sdl->SetHint(SDL_HINT_MOUSE_DOUBLE_CLICK_RADIUS, "4");
    sdl->SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1"); // the desktop shows the text that is being composed
    sdl->SetHint(SDL_HINT_IME_SHOW_UI, "1");          // the desktop shows the characters that can be chosen
    if (sdl->InitSubSystem(kSubSystems) != 0) {
        SetErrorText(sdl->GetError(), __LINE__);
        return false;
    }
    // Set after InitSubSystem has succeeded, so that a failed Init can be tried again and the
    // destructor quits just what was started.
    m_Sdl = sdl;
    m_Window = window;
    // Adding this offset to an SDL time gives the core's clock time: with the clock at 5000 and
    // SDL at 200 it is 4800, so SDL's 350 becomes 5150.
    if (const CMwCmdBufferCore* core = CMwCmdBufferCore::s_Instance)
        m_ClockOffset = core->Timer.GetClockTimeMs() - sdl->GetTicks();
    m_IsPressMeantForDesktop.resize(kKeyCount);
    SetSystemClipboard({
        [] {
            char* const text = GetSdl()->GetClipboardText();
            const CFastStringInt result = FromUtf8(text);
            GetSdl()->free(text);
            return result;
        },
        [](std::u16string_view text) { GetSdl()->SetClipboardText(ToUtf8(text).c_str()); },
    });

    Mouse = new CInputDeviceDx8Mouse(*this, *window);
    m_Keyboard = new CInputDeviceDx8Keyboard(*this, *sdl, *window);
    ConnectedDevices = { Mouse, m_Keyboard };
    AddGameControllers();
    sdl->FlushEvents(SDL_JOYDEVICEADDED, SDL_JOYDEVICEREMOVED); // drops the notices that these pads were plugged in
    return CInputPort::Init(window);
}

CInputPortDx8::~CInputPortDx8()
{
    // The polling call is bound to this port, so it is removed first, even if Init never
    // succeeded. Further down, the pads must close their joysticks before QuitSubSystem ends the
    // subsystem they belong to.
    CInputPortDx8::SetPollingEnabled(false);
    if (!m_Sdl) return;
    Mouse = nullptr;
    // Other code may still hold a pad, which then counts as unplugged.
    for (const CMwNodRef<CInputDevice>& device : ConnectedDevices)
        if (device->GetKind() == EInputDeviceKind::Pad)
            static_cast<CInputDeviceDx8Pad*>(device.Get())->Attach(nullptr, false);
    ConnectedDevices.clear();
    SetSystemClipboard({});
    m_Sdl->QuitSubSystem(kSubSystems);
}

void CInputPortDx8::ApplyConfig(const CSystemConfig& config)
{
    m_FreezesUnusedAxes = config.InputsFreezeUnusedAxes;
    m_EnablesRumble = config.InputsEnableRumble;
    for (const CMwNodRef<CInputDevice>& device : ConnectedDevices)
        if (device->GetKind() == EInputDeviceKind::Pad)
            static_cast<CInputDeviceDx8Pad*>(device.Get())->EnableRumble(m_EnablesRumble);
}

void CInputPortDx8::SetAnalogResponse(float sensitivity, float deadZone, float deadZoneOfWheels)
{
    s_Sensitivity = ClampReal(sensitivity, 1, 10);
    s_DeadZone = ClampReal(deadZone, 0.01f, 0.9f) * 32767;
    s_DeadZoneOfWheels = ClampReal(deadZoneOfWheels, 0.01f, 0.9f) * 32767;
}

void CInputPortDx8::SetTextPlace(GmVec2 topLeft, GmVec2 bottomRight)
{
    if (!m_Sdl) return;
    const auto [width, height] = m_Window->GetSize();
    // Here (1, 1) is the top left of the window and (-1, -1) the bottom right. In a window of 800
    // by 600, the box from (1, 1) to (0, 0) starts at pixel 0, 0 and measures 400 by 300.
    const GmVec2 corner = (GmVec2{ 1, 1 } - topLeft) * 0.5f, size = (topLeft - bottomRight) * 0.5f;
    const SDL_Rect place = { int(corner.x * float(width)), int(corner.y * float(height)), int(size.x * float(width)),
                             int(size.y * float(height)) };
    m_Sdl->SetTextInputRect(&place);
}

float CInputPortDx8::ShapeAxis(s32 raw, bool isOfWheel)
{
    constexpr float kLeast = 0.01f;
    // With a dead zone of 0.1 and a sensitivity of 2, deadZone is 3277 and range 14745. Raw 16383
    // then gives x = 16384 and way = 13107, so the result is 0.89, while raw 0 exceeds the range
    // and gives 1. Inside the dead zone, way is negative and the result 0.
    const float deadZone = isOfWheel ? s_DeadZoneOfWheels : s_DeadZone, range = (32767 - deadZone) / s_Sensitivity;
    const float x = float(32767 - raw), way = std::abs(x) - deadZone;
    const float shaped = way >= range ? 1 : way / range;
    return shaped <= kLeast ? 0 : std::copysign(shaped, x);
}

// Returns the key that writes the letter. If no key does, returns the one where the letter is on an American keyboard.
SDL_Scancode CInputPortDx8::FindLetter(char letter) const
{
    const SDL_Scancode code = m_Sdl->GetScancodeFromKey(letter);
    return code != SDL_SCANCODE_UNKNOWN ? code : SDL_Scancode(SDL_SCANCODE_A + letter - 'a');
}

// Finds letters by what the keyboard writes, and other keys by their place.
bool CInputPortDx8::IsKeyDown(u32 key) const
{
    if (!m_Sdl || key >= kKeyCount) return false;
    constexpr u32 kLeft = SInputKey("XXXMouseLeft");
    // Relies on the key table ending with the left, right and middle mouse button in this order,
    // since the distance from kLeft is the index into kButtons.
    if (key >= kLeft) {
        constexpr u32 kButtons[] = { SDL_BUTTON_LMASK, SDL_BUTTON_RMASK, SDL_BUTTON_MMASK };
        return m_Window->GetHeldButtons() & kButtons[key - kLeft];
    }
    const std::string_view name = kKeyNames[key];
    const bool isLetter = name.size() == 1 && name[0] >= 'A';
    const SDL_Scancode code = isLetter                      ? FindLetter(char(name[0] - 'A' + 'a'))
                              : key == SInputKey("ABNT_C1") ? SDL_SCANCODE_0
                                                            : ScanCodeOfKey(key);
    const std::span<const u8> held = m_Window->GetKeyStatesByScanCode();
    return code != SDL_SCANCODE_UNKNOWN && code < held.size() && held[code];
}

void CInputPortDx8::SetPollingEnabled(bool alsoWithinFrame)
{
    CInputPort::SetPollingEnabled(alsoWithinFrame);
    CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    if (!core) return;
    const auto call = MwBind<&CInputPortDx8::UpdateRumbleWithinFrame>(*this);
    // Removing the call first keeps a second SetPollingEnabled(true) from registering it twice.
    core->RemoveHighFreqFastCall(call);
    if (alsoWithinFrame) core->AddHighFreqFastCall(call);
}

void CInputPortDx8::UpdateRumbleWithinFrame()
{
    const u32 now = CMwCmdBufferCore::s_Instance->Timer.GetClockTimeMs();
    for (const CMwNodRef<CInputDevice>& device : ConnectedDevices) device->PollHardware(now, false);
}

void CInputPortDx8::ReleaseFocus()
{
    if (!m_IsFocused) return;
    m_IsFocused = false;
    m_IsFocusReleased = true; // stays true until the player clicks into the window, or leaves it
}

void CInputPortDx8::SetFocused(bool isFocused)
{
    // A gain of focus only notes its time here, and a time other than 0 already counts as focused,
    // so Update can call this in each frame without restarting the wait. That is why the time is
    // at least 1. A loss takes effect at once.
    if ((m_IsFocused || m_FocusGainTime != 0) == isFocused) return;
    m_FocusGainTime = isFocused ? std::max(MwGetTime(EMwClock::Computer), 1u) : 0;
    if (isFocused) return;
    m_IsFocused = IsDoingIME = false;
    ApplyFocus();
}

void CInputPortDx8::Update()
{
    m_HoldsBackEvents = false;
    CInputPort::Update();
    if (!m_Sdl) return;
    UpdateCursor();
    const bool hasFocus = m_Window->HasFocus();
    // Once the window loses the desktop's focus, the release is over, so coming back to the window
    // focuses the port again.
    m_IsFocusReleased &= hasFocus;
    SetFocused(hasFocus && !m_IsFocusReleased);
}

void CInputPortDx8::UpdateCursor()
{
    constexpr u32 kIdleMs = 5000;
    const bool isIdle = m_LastMouseMoveTime + kIdleMs < MwGetTime(EMwClock::Computer);
    const bool isAlwaysSeen =
        !CurrentActionMap || (CurrentActionMap->MousePointer && !CurrentActionMap->PointerAutoHide);
    // Later lines overrule earlier ones: first the action map and idleness decide, then
    // MouseVisibility, and last the lack of focus or text being composed, which show the cursor
    // whatever was asked before.
    bool isShown = isAlwaysSeen || (!MustCaptureMouse() && !isIdle);
    if (MouseVisibility != EMouseVisibility::Auto) isShown = MouseVisibility == EMouseVisibility::ForceShow;
    if (!m_IsFocused || IsDoingIME) isShown = true;
    if (std::exchange(m_IsCursorShown, isShown) != isShown) m_Window->ShowCursor(isShown);
    // While the cursor is captured and hidden, the middle of the window is reported as its place,
    // which MouseMoved turns into (0, 0).
    if (MustCaptureMouse() && !isShown) MouseMoved(true, 0.5f, 0.5f);
}

void CInputPortDx8::MouseMoved(bool isInside, float x, float y)
{
    constexpr float kMove = 0.01f;
    if (MouseMoveHook) MouseMoveHook(isInside, x, y);
    if (IsPlayingBack() || !Mouse) return;
    const GmVec2 place = { 1 - 2 * x, 2 * y - 1 };
    if (!IsRecordingOrPlaying()) Mouse->PosInViewport = place;
    // Must come before IsInsideWindow is renewed: when the mouse comes back in, PrevPos takes the
    // current place, so that the way it made outside does not look like one big move.
    if (!Mouse->IsInsideWindow) Mouse->PrevPos = Mouse->PosInViewport;
    Mouse->IsInsideWindow = isInside;
    if (isInside && (std::abs(x - m_LastMouseX) > kMove || std::abs(y - m_LastMouseY) > kMove)) {
        m_LastMouseMoveTime = MwGetTime(EMwClock::Computer);
        m_LastMouseX = x;
        m_LastMouseY = y;
    }
    if (InputsMode == EInputsMode::Config || !CurrentActionMap || !CurrentActionMap->MousePointer || x < 0) return;
    EventStore.AddEvent(RealInput(Input("_MouseX"), place.x), GetEventTime());
    EventStore.AddEvent(RealInput(Input("_MouseY"), place.y), GetEventTime());
}

CInputDeviceDx8Pad* CInputPortDx8::FindPad(SDL_JoystickID id) const
{
    for (const CMwNodRef<CInputDevice>& device : ConnectedDevices)
        if (device->GetKind() == EInputDeviceKind::Pad)
            if (auto* pad = static_cast<CInputDeviceDx8Pad*>(device.Get()); pad->GetJoystickId() == id) return pad;
    return nullptr;
}

// Opens the pads that are not open yet. A pad that was here before gets its place back.
void CInputPortDx8::AddGameControllers()
{
    for (int i = 0; i < m_Sdl->NumJoysticks(); ++i) {
        if (FindPad(m_Sdl->JoystickGetDeviceInstanceID(i))) continue;
        SDL_Joystick* const joystick = m_Sdl->JoystickOpen(i);
        if (!joystick) {
            SetErrorText(m_Sdl->GetError(), __LINE__);
            continue;
        }
        const CFastString model = Format("%04x%04x-0000-0000-0000-504944564944", m_Sdl->JoystickGetProduct(joystick),
                                         m_Sdl->JoystickGetVendor(joystick));
        const char* const serial = m_Sdl->JoystickGetSerial(joystick);
        CMwId id = CMwId::FromUniqueName(model + "#" + (serial ? serial : "0"));
        CInputDeviceDx8Pad* pad = nullptr;
        const auto isTaken = [&] {
            pad = static_cast<CInputDeviceDx8Pad*>(FindDeviceByInstanceId(id).Device);
            return pad && pad->IsPluggedIn();
        };
        // isTaken also sets pad. Two equal pads without serials get #0 and #1. If the first is
        // pulled out and returns, #0 finds its unplugged device, and the loop ends with pad set to
        // it. An id that no device has leaves pad null, so a new device is made.
        for (u32 number = 1; isTaken(); ++number) id = CMwId::FromUniqueName(Format("%s#%u", model.c_str(), number));
        if (!pad) ConnectedDevices.push_back(pad = new CInputDeviceDx8Pad(*this, *m_Sdl));
        pad->DeviceModelId = CMwId::FromUniqueName(model);
        pad->InstanceId = id;
        pad->Attach(joystick, m_EnablesRumble);
    }
}

bool CInputPortDx8::SyncDeviceActionMaps()
{
    if (!std::exchange(m_IsHotPlugPending, false)) return false;
    const size_t count = ConnectedDevices.size();
    AddGameControllers();
    // A pad that got its old device back adds none, and the action maps are then left alone.
    if (ConnectedDevices.size() == count) return false;
    CInputPort::SyncDeviceActionMaps();
    // SetFocused(true) alone would return at once while the port has focus, so the focus is taken
    // away first. If the window itself has none, the next Update undoes the gain.
    SetFocused(false);
    SetFocused(true);
    return true;
}
