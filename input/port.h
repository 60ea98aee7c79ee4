#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod.h"
#include "input/action_map.h"
#include "input/event_store.h"

#include <memory>

class CInputDevice;
class CInputDeviceMouse;
class CInputWindow;
class CMwCmdFastCall;
class CSystemConfig;
enum class EInputDeviceKind : u32;
// In the mode Timed, events have the game's time, otherwise the number of the frame. Config is the mode for menus that
// assign keys: whichever key, button or axis the player uses gives an event. The input of such an event is of the kind
// Internal, and has the numbers of the device and of the object.
enum class EInputsMode : u32 { Timed, NotTimed, Config };
enum class EMouseVisibility : u32 { Auto, ForceHide, ForceShow };

// The player's input devices, what their keys mean, and what has happened to them. The game asks for the events once a
// frame; the port does not send them.
class CInputPort : public CMwNod {
    MW_CLASS(CInputPort, CMwNod)

    CInputPort();
    ~CInputPort() override;

    // CInputPortDx8 overrides these functions.
    virtual void ApplyConfig(const CSystemConfig&) {}
    virtual void SetAnalogResponse(float /*sensitivity*/, float /*deadZone*/, float /*deadZoneOfWheels*/ = 0) {}
    virtual bool Init(CInputWindow* window); // if it returns false, ErrorText says why
    virtual bool IsKeyDown(u32 /*key*/) const { return false; }
    virtual void SetPollingEnabled(bool alsoWithinFrame) { PollingEnabled = alsoWithinFrame; }
    virtual void ReleaseFocus() {}
    virtual bool IsHotPlugPending() const { return false; }
    // must be called after devices were plugged in; returns true if any map of keys has changed
    virtual bool SyncDeviceActionMaps();
    virtual void Update();
    virtual void PollDevices() {}
    // Tells input methods where the player writes, because they show there what they compose. The corners of the place
    // are given like the position of the pointer: from (1, 1) in the top left corner of the window to (-1, -1).
    virtual void SetTextPlace(GmVec2 /*topLeft*/, GmVec2 /*bottomRight*/) {}

    // Returns the events of the frame that ends now. While a replay is recorded or played, returns the events of the
    // replay. Does not work in the mode Timed, because events are looked up by the number of the frame.
    SInputEventIterator NextFrameEvents();
    // Returns the events that NextFrameEvents() returned last, for all other code that reads them.
    SInputEventIterator GetFrameEvents() const;
    SInputValue GetInputState(const SInputDesc* input) const;
    SInputValue GetFormerState(const SInputDesc* input) const; // returns the state before the events of this frame
    // Returns the time in ms: that of the replay while one is recorded or played, otherwise that of the computer's
    // clock.
    u32 GetInputTime() const;
    u32 GetInputFrameDuration() const;

    void SetActionMap(SInputActionMap* map, EInputsMode mode);
    void SetInputsMode(EInputsMode mode);
    EInputsMode GetInputsMode() const { return InputsMode; }
    bool IsActionMapAlive(const SInputActionMap* map) const; // returns false once the map is destroyed
    void ResetEventStore(bool forceResync);
    // Takes the states of the devices over into the store. With `atTimeZero`, the states get the time 0 there.
    void ResyncInputStates(bool atTimeZero);
    void SetMouseVisibility(EMouseVisibility visibility);
    // Returns true if the current map captures the mouse, unless ForceShow or an input method wants the pointer to be
    // seen.
    bool MustCaptureMouse() const;

    struct SFoundDevice {
        CInputDevice* Device = nullptr;
        u32 Index = 0xFFFFFFFF;
    };
    SFoundDevice FindDeviceByKind(EInputDeviceKind kind, u32 n) const;
    SFoundDevice FindDeviceByInstanceId(CMwId id) const;

    enum class EActionMapKind : u32 { Empty, Menu, Text }; // the bindings that a new map has
    SInputActionMap* CreateActionMap(EActionMapKind kind, std::string_view name);
    void DestroyActionMap(SInputActionMap* map);
    // does nothing if `object` is kNone
    void AddBinding(SInputActionMap& map, const SInputDesc* input, u32 device, u32 object);
    void SetMapKeyboardShared(SInputActionMap& map, bool isShared);
    void SetMapMouseMode(SInputActionMap& map, bool hasPointer, bool bindModifiers, bool hidesIdlePointer);

    // StartInputsRecord records the common inputs, such as the pointer, and those of `map`, in a new
    // InputsReplay_Replay. StartInputsPlayback plays InputsReplay_Replay back, and returns false if there is none.
    bool StartInputsRecord(SInputActionMap* map);
    bool StartInputsPlayback(SInputActionMap* map);
    bool InputsReplay_Record() { return StartInputsRecord(CurrentActionMap); }
    bool InputsReplay_Playback() { return StartInputsPlayback(CurrentActionMap); }
    void InputsReplay_Stop();
    void InputsReplay_Pause();
    void InputsReplay_Resume();
    bool IsRecordingOrPlaying() const { return m_IsRecordingOrPlaying; }
    bool IsPlayingBack() const { return m_IsRecordingOrPlaying && m_IsPlayback; }

    SInputActionMap* CurrentActionMap = nullptr;
    SInputActionMap* MenuInputsMap = nullptr;
    SInputEventStore EventStore{ 256 };
    CFastArray<CMwNodRef<CInputDevice>> ConnectedDevices;
    CInputDeviceMouse* Mouse = nullptr; // the first mouse among the devices
    CMwNodRef<CInputReplay> InputsReplay_Replay;
    // what the player, and not a replay, typed last: a UTF-16 unit, or the number of a key or of an editing command,
    // such as copy, shifted left by 16 bits
    u32 LastTypedCharOrKey = 0;
    float RumbleIntensity = 1;
    bool IsDoingIME = false;
    bool PollingEnabled = false; // polls the devices more often than once a frame; without this, no pad rumbles
    CFastString ErrorText;       // describes the last failure of the platform

protected:
    virtual void KeepUnreadEvents() {} // keeps the events after the one that is handled now for the next reader
    void ApplyFocus();
    // Returns the time for an event that happens now: the game's time in the mode Timed, otherwise the number of the
    // frame.
    u32 GetEventTime() const;

    EInputsMode InputsMode = EInputsMode::Timed;
    EMouseVisibility MouseVisibility = EMouseVisibility::Auto;
    bool m_IsFocused = false;
    u32 m_FocusGainTime = 1; // when the window got the focus; 0 without focus, and once m_IsFocused is true
    bool m_IsResyncPending = true;
    u32 m_Frame = 1;
    u32 m_LastPollTime = 0;

    bool StatsDInputOverflowedLastFrame = false;
    u32 StatsDInputOverflowCount = 0, StatsDInputEventsLastFrame = 0, StatsDInputEventsCount = 0, StatsLatestEvent = 0;
    u32 StatsDInputTimedEventsCount = 0, StatsDInputWrongTimestampAhead = 0, StatsDInputWrongTimestampLate = 0;
    u32 StatsNbMappedInputsReceived = 0, m_WrongTimestampDeltaSum = 0;

private:
    CFastString GetActionMapName() const { return CurrentActionMap ? CurrentActionMap->Name : "None"; }
    bool DeviceHotPlugUpdate() { return SyncDeviceActionMaps(); }
    u32 GetMaxSampleRate() const { return 1000 / m_AssumedSamplePeriodMs; }
    void SetMaxSampleRate(u32 assumedPerSecond);
    u32 GetMinHistoryLength() const { return EventStore.GetLimit() * m_AssumedSamplePeriodMs; }
    u32 GetEventInStoreCount() const { return EventStore.GetCount(); }
    float GetWrongTimestampRatioAhead() const;
    float GetWrongTimestampRatioLate() const;
    float GetWrongTimestampAvgDelta() const;

    void ApplyDefaultMenuBindings(SInputActionMap& map);
    void ApplyDefaultTextBindings(SInputActionMap& map);
    void ResetStoreIfClockJumped();
    bool SetupReplay(SInputActionMap* map);
    void RecordFrame(u32 frame);
    void ShowReplayPointer();

    std::vector<std::unique_ptr<SInputActionMap>> m_ActionMaps;
    u32 m_AssumedSamplePeriodMs = 6;
    CMwNodRef<CMwCmdFastCall> m_UpdateCommand;

    bool m_IsRecordingOrPlaying = false, m_IsPlayback = false, m_LastRecordedFrameHadEvents = false;
    u32 m_ReplayFrame = 0;
    SInputActionMap* m_ReplayMap = nullptr;
};
template <> inline constexpr SMwEnum EnumOf<EInputsMode> = { "", { "Timed", "NotTimed", "Config" } };
template <> inline constexpr SMwEnum EnumOf<EMouseVisibility> = { "", { "Auto", "ForceHide", "ForceShow" } };

// A port without devices.
class CInputPortNull : public CInputPort {
    MW_CLASS(CInputPortNull, CInputPort)
};
