#include "core/gm/gm_real.h"
#include "input/device.h"
#include "input/port.h"
#include "input/replay.h"

#include <cmath>

// Replays name these inputs by their role in the game.
static constexpr struct {
    const char* Role;
    SInputName Name;
} kRoles[] = {
    { "MouseX", "_MouseX" },
    { "MouseY", "_MouseY" },
    { "MouseZ", "_MouseZ" },
    { "MouseButLeft", "_MouseButLeft" },
    { "MouseButRight", "_MouseButRight" },
    { "MouseButMiddle", "_MouseButMiddle" },
    { "MouseDoubleClick", "_MouseDoubleClick" },
    { "ModifierCtrl", "_LControl" },
    { "ModifierAlt", "_LMenu" },
    { "ModifierShift", "_LShift" },
    { "TextChar", "_TextChar" },
    { "MenuUp", "_Up" },
    { "MenuDown", "_Down" },
    { "MenuLeft", "_Left" },
    { "MenuRight", "_Right" },
    { "MenuSelect", "_Return" },
    { "MenuCancel", "_Escape" },
    { "MenuPageUp", "_Prior" },
    { "MenuPageDown", "_Next" },
};

bool CInputPort::StartInputsRecord(SInputActionMap* map)
{
    InputsReplay_Replay = new CInputReplay;
    m_IsPlayback = false;
    return SetupReplay(map);
}

bool CInputPort::StartInputsPlayback(SInputActionMap* map)
{
    if (!InputsReplay_Replay) return false;
    m_IsPlayback = true;
    return SetupReplay(map);
}

// Connects the slots of the replay with the inputs that they are named after, because a loaded replay only has the
// names. Adds missing slots. The inputs in kRoles are named by their roles, the others in `map` by their numbers in its
// order. A slot with any other name gets no input.
bool CInputPort::SetupReplay(SInputActionMap* map)
{
    m_ReplayMap = map;
    SInputEventStore& store = InputsReplay_Replay->EventStore;
    store.UnbindInputs(); // so that no slot keeps an input of a former map
    std::vector<const SInputDesc*> known;
    for (const auto& [role, name] : kRoles) {
        store.RegisterInput(Input(name), CMwId(role));
        known.push_back(Input(name));
    }
    u32 number = 0;
    if (map)
        for (const std::vector<SInputBinding>& ofDevice : map->Bindings)
            for (const SInputBinding& binding : ofDevice) {
                if (std::ranges::find(known, binding.Input) != known.end()) continue;
                known.push_back(binding.Input);
                store.RegisterInput(binding.Input, CMwId::FromNumber(number++));
            }
    if (Mouse) Mouse->PosInViewport = {};
    m_ReplayFrame = 1;
    m_IsRecordingOrPlaying = true;
    return true;
}

void CInputPort::InputsReplay_Stop()
{
    if (InputsReplay_Replay) InputsReplay_Replay->EventStore.UnbindInputs();
    m_ReplayMap = nullptr;
    m_IsRecordingOrPlaying = false;
}

void CInputPort::InputsReplay_Pause() { m_IsRecordingOrPlaying = false; }

void CInputPort::InputsReplay_Resume()
{
    if (!InputsReplay_Replay || !m_ReplayMap) return;
    m_IsRecordingOrPlaying = true;
    ShowReplayPointer();
}

void CInputPort::ShowReplayPointer()
{
    if (Mouse)
        Mouse->PosInViewport = { GetInputState(Input("_MouseX")).BitsAsReal(),
                                 GetInputState(Input("_MouseY")).BitsAsReal() };
}

static bool Differ(const SInputValue& a, const SInputValue& b)
{
    switch (a.Input->Kind) {
    case EInputValueKind::Button:
        return (a.Value != 0) != (b.Value != 0);
    case EInputValueKind::Integer:
        return a.Value != b.Value;
    case EInputValueKind::Internal:
        return true;
    default:
        return !RealsAreNearlyEqual(a.BitsAsReal(), b.BitsAsReal());
    }
}

// Records the events of a frame, but only the last position of the pointer. Several frames in a row without events
// become a single frame of the replay.
void CInputPort::RecordFrame(u32 frame)
{
    SInputEventStore& store = InputsReplay_Replay->EventStore;
    bool hasEvents = false;
    SInputEvent event;
    for (SInputEventIterator events = EventStore.Iterate(frame - 1, frame); events.Next(&event);) {
        if (event.Input == Input("_MouseX") || event.Input == Input("_MouseY")) continue;
        store.AddEvent(event, m_ReplayFrame);
        hasEvents = true;
    }
    for (const SInputDesc* input : store.GetInputs()) {
        const SInputEvent live = EventStore.GetState(input);
        if (!Differ(live, store.GetState(input, m_ReplayFrame))) continue;
        store.AddEventIfChanged(live, m_ReplayFrame);
        hasEvents = true;
    }
    if (m_ReplayFrame < 2) m_LastRecordedFrameHadEvents = true;
    if (hasEvents || m_LastRecordedFrameHadEvents) ++m_ReplayFrame;
    m_LastRecordedFrameHadEvents = hasEvents;
}
