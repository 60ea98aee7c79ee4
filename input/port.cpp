/*
 * Gathers the input of all devices and hands it to the game frame by frame. Update runs at the
 * input moment to handle focus, polling and the mouse; NextFrameEvents closes a frame and returns
 * its events. Reading functions take the port's own store, or that of the replay while one is
 * recorded or played. A change of action map or mode empties the store, after which
 * ResyncInputStates compares the hardware with the known states and adds the differences.
 */
#include "input/port.h"

#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "input/device.h"
#include "input/replay.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CInputPort) = {
    .ClassId = 0x13001000,
    .Members = {
        FIELD(InputsMode, .Access = kRead),
        VALUE(CFastString, CurrentActionMap, .Access = kRead, GET(GetActionMapName)),
        FIELD(IsDoingIME),
        FIELD(MouseVisibility, SET(SetMouseVisibility)),
        FIELD(RumbleIntensity),
        FIELD(PollingEnabled, SET(SetPollingEnabled)),
        ACTION(DeviceHotPlugUpdate),
        NODE(ConnectedDevices, CInputDevice, .Access = kRead),
        VALUE(u32, MaxSampleRate, GET(GetMaxSampleRate), SET(SetMaxSampleRate)),
        VALUE(u32, MinHistoryLength, .Access = kRead, GET(GetMinHistoryLength)),
        VALUE(u32, EventInStoreCount, .Access = kRead, GET(GetEventInStoreCount)),
        NODE(InputsReplay_Replay, CInputReplay),
        ACTION(InputsReplay_Record),
        ACTION(InputsReplay_Playback),
        ACTION(InputsReplay_Stop),
        ACTION(InputsReplay_Pause),
        ACTION(InputsReplay_Resume),
        FIELD(StatsDInputOverflowedLastFrame, .Access = kRead),
        FIELD(StatsDInputOverflowCount, .Access = kRead),
        FIELD(StatsDInputEventsLastFrame, .Access = kRead),
        FIELD(StatsDInputEventsCount, .Access = kRead),
        FIELD(StatsLatestEvent, .Access = kRead),
        FIELD(StatsDInputTimedEventsCount, .Access = kRead),
        FIELD(StatsDInputWrongTimestampAhead, .Access = kRead),
        VALUE(float, StatsDInputWrongTimestampRatioAhead, .Access = kRead, GET(GetWrongTimestampRatioAhead)),
        FIELD(StatsDInputWrongTimestampLate, .Access = kRead),
        VALUE(float, StatsDInputWrongTimestampRatioLate, .Access = kRead, GET(GetWrongTimestampRatioLate)),
        VALUE(float, StatsDInputWrongTimestampAvgDelta, .Access = kRead, GET(GetWrongTimestampAvgDelta)),
        FIELD(StatsNbMappedInputsReceived, .Access = kRead),
    },
};
MW_CLASS_TABLE(CInputPortNull) = {.ClassId = 0x13003000};
// clang-format on

constexpr u32 kReplayFrameMs = 20;

CInputPort::CInputPort() : m_UpdateCommand(new CMwCmdFastCall(MwBind<&CInputPort::Update>(*this)))
{
    m_UpdateCommand->SelectBuffer(kMomentInput);
    m_UpdateCommand->Start();
    if (CMwCmdBufferCore* core = CMwCmdBufferCore::s_Instance)
        core->RegisterResyncCall(MwBind<&CInputPort::ResetStoreIfClockJumped>(*this));
}

CInputPort::~CInputPort()
{
    // The command and the resync call both refer to this object, so both must end before it does.
    m_UpdateCommand->Stop();
    if (CMwCmdBufferCore* core = CMwCmdBufferCore::s_Instance)
        core->UnregisterResyncCall(MwBind<&CInputPort::ResetStoreIfClockJumped>(*this));
}

bool CInputPort::Init(CInputWindow*)
{
    MenuInputsMap = CreateActionMap(EActionMapKind::Menu, "MenuInputsMap");
    return true;
}

void CInputPort::Update()
{
    // Input counts only from this time after the window got the focus, so that the click that focuses the window does
    // not act on what it hits.
    constexpr u32 kFocusDelayMs = 150;
    if (m_FocusGainTime != 0 && !m_IsFocused) {
        // The delay must be exceeded: focus gained at 1000 counts from 1151.
        if (m_FocusGainTime + kFocusDelayMs < MwGetTime(EMwClock::Computer)) {
            m_IsFocused = true;
            m_FocusGainTime = 0;
            ApplyFocus();
        }
    } else if (m_IsFocused) {
        PollDevices();
        if (m_IsResyncPending) ResyncInputStates(false);
    }
    // Comes after polling, and also runs without focus, so that scrolling still slows down.
    if (Mouse) Mouse->UpdateKinetic();
}

void CInputPort::ApplyFocus()
{
    for (const CMwNodRef<CInputDevice>& device : ConnectedDevices) {
        // An input method takes keys and pointer, but a game controller goes on working.
        const bool isDisabled = !m_IsFocused || (IsDoingIME && device->GetKind() != EInputDeviceKind::Pad);
        // Only a device whose state changes is acquired or released.
        if (std::exchange(device->Disabled, isDisabled) == isDisabled) continue;
        if (isDisabled)
            device->Release();
        else
            device->Acquire();
    }
    // The states may have changed while the devices were disabled. The next Update or
    // NextFrameEvents polls first and then resyncs.
    m_IsResyncPending = true;
}

// Outside the mode Timed, the time of an event is the number of its frame.
u32 CInputPort::GetEventTime() const { return InputsMode == EInputsMode::Timed ? MwGetTime(EMwClock::Game) : m_Frame; }

SInputEventIterator CInputPort::NextFrameEvents()
{
    PollDevices();
    if (m_IsResyncPending) ResyncInputStates(false);
    // Polling and resyncing come first, so that their events still belong to this frame. If
    // m_Frame was 5, it is now 6, and GetFrameEvents reads the events after 4 up to 5.
    const u32 frame = m_Frame++;
    EventStore.SetStateFrame(frame);
    if (m_IsRecordingOrPlaying && InputsReplay_Replay) {
        if (m_IsPlayback)
            ++m_ReplayFrame;
        else
            RecordFrame(frame);
        ShowReplayPointer();
    }
    return GetFrameEvents();
}

SInputEventIterator CInputPort::GetFrameEvents() const
{
    if (!m_IsRecordingOrPlaying || !InputsReplay_Replay) return EventStore.Iterate(m_Frame - 2, m_Frame - 1);
    return InputsReplay_Replay->EventStore.Iterate(m_ReplayFrame - 2, m_ReplayFrame - 1);
}

SInputValue CInputPort::GetInputState(const SInputDesc* input) const
{
    // The port's own store gives its latest state, while a replay is read up to its current frame,
    // since its store may hold later events.
    const auto getState = [this](const SInputDesc* each) {
        return m_IsRecordingOrPlaying && InputsReplay_Replay
                   ? InputsReplay_Replay->EventStore.GetState(each, m_ReplayFrame - 1)
                   : EventStore.GetState(each);
    };
    const SInputEvent state = getState(input);
    if (input != Input("_MouseButLeft")) return state;
    // During the second press of a double click, the left button counts as held, too.
    const SInputEvent second = getState(Input("_MouseDoubleClick"));
    // The later event decides. If the left button was released at 12 and the double click pressed
    // at 14, the button is held until the double click's own release.
    if (second.Value != 0 && second.Time > state.Time) return { input, 1 };
    return state;
}

SInputValue CInputPort::GetFormerState(const SInputDesc* input) const
{
    // Two frames back is where GetFrameEvents starts, so this is the state before the events of
    // the current frame.
    if (m_IsRecordingOrPlaying && InputsReplay_Replay)
        return InputsReplay_Replay->EventStore.GetState(input, m_ReplayFrame - 2);
    return EventStore.GetState(input, m_Frame - 2);
}

u32 CInputPort::GetInputTime() const
{
    // Replay time depends on frames alone: frame 50 is at 1000 ms, however fast it is played.
    return m_IsRecordingOrPlaying ? m_ReplayFrame * kReplayFrameMs : MwGetTime(EMwClock::Computer);
}

u32 CInputPort::GetInputFrameDuration() const
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    // A duration of 0 makes UpdateKinetic return before it divides by it.
    return m_IsRecordingOrPlaying ? kReplayFrameMs : core ? core->Timer.StepMs : 0;
}

void CInputPort::SetActionMap(SInputActionMap* map, EInputsMode mode)
{
    // Must come before ResetSlots, which removes the events and their slots.
    KeepUnreadEvents();
    CurrentActionMap = map;
    EventStore.ResetSlots();
    for (const CMwNodRef<CInputDevice>& device : ConnectedDevices) device->Release();
    // Also clears the store and resyncs, so the inputs of the new map get their states.
    SetInputsMode(mode);
}

void CInputPort::SetInputsMode(EInputsMode mode)
{
    KeepUnreadEvents();
    InputsMode = mode;
    ResetEventStore(true);
    ++m_ReplayFrame;
}

void CInputPort::ResetEventStore(bool forceResync)
{
    // Polls before clearing, so that input which is already waiting does not turn up in the new
    // first frame.
    PollDevices();
    EventStore.Clear();
    m_Frame = 1;
    // Otherwise ResetStoreIfClockJumped could compare with a time from before the jump and reset
    // again.
    m_LastPollTime = MwGetTime(EMwClock::Game);
    if (forceResync || m_IsResyncPending) ResyncInputStates(true);
}

static bool IsStronger(SInputValue value, SInputValue than)
{
    switch (value.Input->Kind) {
    case EInputValueKind::Button:
        return value.Value != 0;
    case EInputValueKind::Axis:
        return std::abs(value.BitsAsReal()) > std::abs(than.BitsAsReal());
    case EInputValueKind::Pov:
        return value.BitsAsReal() > -0.5f;
    case EInputValueKind::RelativeAxis:
        return true;
    default:
        return false;
    }
}

// Releases the mouse buttons that were let go while nobody read their events, or all of them if the mouse is disabled.
// ResyncInputStates does not do so, because inputs such as _MouseButLeft are in no action map. A button that is held
// now gets no press, because it was pressed for another reader.
static void ReleasePointerButtons(CInputPort& port, u32 time)
{
    constexpr SInputName kButtons[] = { "_MouseButLeft", "_MouseButRight", "_MouseButMiddle" };
    const CInputDeviceMouse* const mouse = port.Mouse;
    for (u32 i = 0; mouse && i < std::size(kButtons); ++i) {
        const u32 object = mouse->FindObject(EInputObjectKind::Button, i);
        // A disabled mouse counts as holding nothing, whatever its last state was.
        const bool isHeld = object != CInputDevice::kNone && !mouse->Disabled && mouse->GetObjectState(object) != 0;
        const SInputDesc* const button = Input(kButtons[i]);
        if (!isHeld && port.GetInputState(button).Value != 0) port.EventStore.AddEvent({ button, 0 }, time);
    }
}

void CInputPort::ResyncInputStates(bool atTimeZero)
{
    // Cleared even if there is no action map yet, because setting one forces a resync.
    m_IsResyncPending = false;
    if (!CurrentActionMap || InputsMode == EInputsMode::Config) return;
    // GetObjectState reports what was read last, so the hardware is read before any state is
    // compared.
    for (const CMwNodRef<CInputDevice>& device : ConnectedDevices) device->ReadHardwareCurState();
    ReleasePointerButtons(*this, atTimeZero ? 0 : GetEventTime());

    // An input may have several keys or axes: the one that is held, or moved the farthest, counts.
    std::vector<SInputValue> states;
    // Bindings and devices are matched by index, and either list may be the longer one.
    for (u32 i = 0; i < CurrentActionMap->Bindings.size() && i < ConnectedDevices.size(); ++i)
        for (const auto& [input, object] : CurrentActionMap->Bindings[i]) {
            auto state = std::ranges::find(states, input, &SInputValue::Input);
            // Each input starts at rest before its devices are looked at. If none of them is
            // available, it thus counts as released. A hat needs its own value, since 0 is a
            // direction.
            if (state == states.end())
                state = states.insert(state, input->Kind == EInputValueKind::Pov ? RealInput(input, kHatCentred)
                                                                                 : SInputValue{ input });
            const CInputDevice& device = *ConnectedDevices[i];
            if (device.InputNotAvailable || object >= device.GetObjectCount()) continue;
            const SInputValue value = { input, device.GetObjectState(object) };
            if (CanTakeValue(*input, device.GetObjectInfo(object).ValueKind) && IsStronger(value, *state))
                *state = value;
        }
    const u32 time = atTimeZero ? 0 : GetEventTime();
    // At time 0 the states are known to GetState, but the first frame reads the events after 0 and
    // so does not report them as new.
    for (const SInputValue& state : states) EventStore.AddEventIfChanged(state, time);
}

void CInputPort::SetMouseVisibility(EMouseVisibility visibility)
{
    if (std::exchange(MouseVisibility, visibility) == visibility) return;
    if (Mouse) Mouse->Release();
    Update();
}

bool CInputPort::MustCaptureMouse() const
{
    return CurrentActionMap && CurrentActionMap->MouseCaptured && MouseVisibility != EMouseVisibility::ForceShow &&
           !IsDoingIME;
}

CInputPort::SFoundDevice CInputPort::FindDeviceByKind(EInputDeviceKind kind, u32 n) const
{
    // The count n starts at 0 and goes down only at a device of the right kind: n = 1 finds the
    // second one. The returned index is the place among all devices.
    for (u32 i = 0; i < ConnectedDevices.size(); ++i)
        if (ConnectedDevices[i]->GetKind() == kind && n-- == 0) return { ConnectedDevices[i].Get(), i };
    return {};
}

CInputPort::SFoundDevice CInputPort::FindDeviceByInstanceId(CMwId id) const
{
    for (u32 i = 0; i < ConnectedDevices.size(); ++i)
        if (ConnectedDevices[i]->InstanceId == id) return { ConnectedDevices[i].Get(), i };
    return {};
}

// In the mode Timed, clears the store when the game's time has jumped: events with the old time would never be read, or
// all at once.
void CInputPort::ResetStoreIfClockJumped()
{
    constexpr u32 kBackMs = 150, kForwardMs = 500;
    // The other modes use frame numbers, which a jump of the clock does not touch.
    if (!CurrentActionMap || InputsMode != EInputsMode::Timed) return;
    const u32 now = MwGetTime(EMwClock::Game);
    // Adding instead of subtracting keeps the unsigned times from wrapping below 0. After a poll
    // at 1000, a time up to 849 or from 1501 on resets the store.
    if (now + kBackMs < m_LastPollTime || m_LastPollTime + kForwardMs < now) ResetEventStore(true);
}

void CInputPort::SetMaxSampleRate(u32 assumedPerSecond)
{
    // The clamp prevents a division by zero and a period of 0. The division rounds down: 300 per
    // second gives 3 ms.
    m_AssumedSamplePeriodMs = 1000 / std::clamp(assumedPerSecond, 1u, 1000u);
}

// Gives 0 while nothing has been counted.
static float Ratio(u32 part, u32 whole) { return whole ? float(part) / float(whole) : 0; }

float CInputPort::GetWrongTimestampRatioAhead() const
{
    return Ratio(StatsDInputWrongTimestampAhead, StatsDInputTimedEventsCount);
}
float CInputPort::GetWrongTimestampRatioLate() const
{
    return Ratio(StatsDInputWrongTimestampLate, StatsDInputTimedEventsCount);
}
float CInputPort::GetWrongTimestampAvgDelta() const
{
    // Averages over the events with a wrong time, early and late, not over all timed events.
    return Ratio(m_WrongTimestampDeltaSum, StatsDInputWrongTimestampAhead + StatsDInputWrongTimestampLate);
}
