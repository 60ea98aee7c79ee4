#pragma once

#include "input/port.h"
#include "input/sdl/library.h"

#include <functional>
#include <map>

class CInputDeviceDx8Pad;

// The input port of a program with a window, over SDL. The name CInputPortDx8 is older than the use of SDL, and stays
// because tools know the class by it.
class CInputPortDx8 : public CInputPort {
    MW_CLASS(CInputPortDx8, CInputPort)

    ~CInputPortDx8() override;

    // The window must outlive the port.
    bool Init(CInputWindow* window) override;
    void ApplyConfig(const CSystemConfig& config) override;
    // for all game controllers
    void SetAnalogResponse(float sensitivity, float deadZone, float deadZoneOfWheels = 0) override;
    void SetTextPlace(GmVec2 topLeft, GmVec2 bottomRight) override;
    bool IsKeyDown(u32 key) const override;
    void SetPollingEnabled(bool alsoWithinFrame) override;
    void ReleaseFocus() override;
    bool IsHotPlugPending() const override { return m_IsHotPlugPending; }
    bool SyncDeviceActionMaps() override;
    void Update() override;
    void PollDevices() override;

    // Takes the position of the pointer in the window, from (0, 0) in the lower left corner to (1, 1).
    void MouseMoved(bool isInside, float x, float y);
    std::function<void(bool isInside, float x, float y)> MouseMoveHook;

    static float ShapeAxis(s32 raw, bool isOfWheel = false); // turns 0 to 65535 into 1 to -1

private:
    void SetFocused(bool isFocused);
    void UpdateCursor();
    void UpdateRumbleWithinFrame();
    void AddGameControllers();
    void SetErrorText(const char* what, int line);

    void SwitchTextInput();
    void PollSdlEvents();
    void KeepUnreadEvents() override;
    void ForgetReadEvents();
    bool MustWait(const SDL_Event& event) const;
    void DispatchEvent(const SDL_Event& event);
    bool HasListener() const { return CurrentActionMap || InputsMode == EInputsMode::Config; }
    void PrepareDevice(CInputDevice& device, bool* mustResync);
    const CInputDevice* DeviceOf(const SDL_Event& event) const;
    CInputDeviceDx8Pad* FindPad(SDL_JoystickID id) const;
    void OnDeviceEvent(u32 device, const SDL_Event& event);
    bool IsHeldByAnother(const SInputDesc& input, u32 device, u32 object) const;
    void ReleaseIfHeld(u32 device, u32 key);
    void OnObject(u32 device, u32 object, u32 value, u32 time);
    void AddConfigModeEvent(u32 device, u32 object, u32 value);
    SDL_Scancode FindLetter(char letter) const;
    bool OnKey(u32 key, const SDL_KeyboardEvent& event);
    void OnText(const char* text);
    bool IsForPreviousListener(const SDL_MouseButtonEvent& event);
    void OnPointerButton(const SDL_MouseButtonEvent& event);
    void AddTextChar(u32 code);
    u32 ConvertTime(u32 time);

    const SSdl* m_Sdl = nullptr;
    CInputWindow* m_Window = nullptr;
    CInputDevice* m_Keyboard = nullptr;
    u32 m_ClockOffset = 0;           // from SDL's time stamps to the engine's clock
    std::vector<SDL_Event> m_Events; // events that wait for DispatchEvent, in the order in which they happened
    bool m_HoldsBackEvents = false;  // the remaining events wait for the next frame
    struct SDispatched {
        SDL_Event Event;
        u32 Frame;
        u64 StoredEventsBefore; // how many events the store had got before this one
    };
    std::vector<SDispatched> m_Dispatched;                        // events that the game may still be reading
    u32 m_LastKey = 0;                                            // the number of the key that was pressed last
    std::map<std::pair<u32, u32>, SInputDesc> m_ConfigModeInputs; // by device and key, button or axis; for key settings
    bool m_HasOverflowed = false;
    bool m_IsTextInputOn = false;
    // The map and mode that got the first press of what may become a double click.
    std::pair<const SInputActionMap*, EInputsMode> m_ListenerAtClick;
    std::vector<bool> m_IsPressMeantForDesktop; // for each key

    bool m_FreezesUnusedAxes = true, m_EnablesRumble = true;
    bool m_IsHotPlugPending = false, m_IsFocusReleased = false, m_IsCursorShown = true;
    u32 m_LastMouseMoveTime = 0;
    float m_LastMouseX = 0, m_LastMouseY = 0;
};
