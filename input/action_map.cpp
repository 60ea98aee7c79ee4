/*
 * Turns objects of devices, such as keys, into inputs by means of tables that the port owns. A map
 * has one list of bindings for each connected device, at the index that the device has in
 * ConnectedDevices, so SyncDeviceActionMaps has to run when devices come or go. Bindings go in
 * through SInputActionMap::Add. The order and the number of these calls matter, because an Add for
 * one device also turns the lists of the devices after it.
 */
#include "input/action_map.h"

#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"
#include "input/replay.h"

#include <algorithm>

bool CanTakeValue(const SInputDesc& input, EInputValueKind kind)
{
    // The two kinds of axis can stand for each other. The other kinds must match exactly, so a Pov
    // cannot stand for an Axis.
    const auto isAxis = [](EInputValueKind k) {
        return k == EInputValueKind::Axis || k == EInputValueKind::RelativeAxis;
    };
    return input.Kind == kind || (isAxis(input.Kind) && isAxis(kind));
}

// Adds a binding. Also moves the first binding of each device after `device` to the end of that device's list. Bindings
// were once stored in a way that led to this order, and replays still expect it, because they number the inputs in the
// order of the bindings.
void SInputActionMap::Add(const SInputDesc* input, u32 device, u32 object)
{
    if (device >= Bindings.size()) return;
    Bindings[device].push_back({ input, object });
    // If device 1 has the bindings a, b, c, one Add for device 0 leaves b, c, a there, and three
    // leave the old order again.
    for (auto later = Bindings.begin() + device + 1; later != Bindings.end(); ++later)
        if (!later->empty()) std::rotate(later->begin(), later->begin() + 1, later->end());
}

const SInputDesc* SInputActionMap::FindInput(u32 device, u32 object) const
{
    if (device >= Bindings.size()) return nullptr;
    const auto found = std::ranges::find(Bindings[device], object, &SInputBinding::ObjectIndex);
    return found == Bindings[device].end() ? nullptr : found->Input;
}

SInputActionMap* CInputPort::CreateActionMap(EActionMapKind kind, std::string_view name)
{
    // Each map has its own place on the heap, so the returned address stays valid when
    // m_ActionMaps grows, until DestroyActionMap.
    SInputActionMap& map =
        *m_ActionMaps.emplace_back(std::make_unique<SInputActionMap>(CFastString(name), u32(ConnectedDevices.size())));
    if (kind == EActionMapKind::Menu) ApplyDefaultMenuBindings(map);
    if (kind == EActionMapKind::Text) ApplyDefaultTextBindings(map);
    return &map;
}

// Only compares addresses and does not read through `map`, so it can also be asked about a map
// that is already destroyed.
bool CInputPort::IsActionMapAlive(const SInputActionMap* map) const
{
    return std::ranges::any_of(m_ActionMaps, [map](const auto& each) { return each.get() == map; });
}

void CInputPort::DestroyActionMap(SInputActionMap* map)
{
    const auto found = std::ranges::find(m_ActionMaps, map, &std::unique_ptr<SInputActionMap>::get);
    if (found == m_ActionMaps.end()) return;
    if (map == CurrentActionMap) {
        CurrentActionMap = nullptr;
        // Otherwise the game would keep a keyboard or a mouse that only this map has captured.
        for (const CMwNodRef<CInputDevice>& device : ConnectedDevices) device->Release();
    }
    if (map == MenuInputsMap) MenuInputsMap = nullptr;
    // The replay is stopped while its map still exists, because the erase below frees the map.
    if (map == m_ReplayMap) InputsReplay_Stop();
    m_ActionMaps.erase(found);
}

void CInputPort::AddBinding(SInputActionMap& map, const SInputDesc* input, u32 device, u32 object)
{
    // An object that the device lacks must not reach Add, which would store it and also turn the
    // lists of later devices.
    if (object != CInputDevice::kNone) map.Add(input, device, object);
}

void CInputPort::SetMapKeyboardShared(SInputActionMap& map, bool isShared)
{
    map.KeyboardShared = isShared;
    if (isShared) map.KeyboardExclusive = false;
}

static void ForEachDevice(const CInputPort& port, EInputDeviceKind kind, auto run)
{
    for (u32 i = 0; i < port.ConnectedDevices.size(); ++i)
        if (port.ConnectedDevices[i]->GetKind() == kind) run(i);
}

struct SKeyBinding {
    SInputKey Key;
    SInputName Name;
};

void CInputPort::SetMapMouseMode(SInputActionMap& map, bool hasPointer, bool bindModifiers, bool hidesIdlePointer)
{
    static constexpr SKeyBinding kModifiers[] = {
        { "LCONTROL", "_LControl" }, { "RCONTROL", "_LControl" }, { "LMENU", "_LMenu" },
        { "RMENU", "_LMenu" },       { "LSHIFT", "_LShift" },     { "RSHIFT", "_LShift" },
    };
    map.MousePointer = hasPointer;
    map.PointerAutoHide = hidesIdlePointer;
    if (hasPointer) map.MouseCaptured = false;
    if (bindModifiers)
        ForEachDevice(*this, EInputDeviceKind::Keyboard, [&](u32 device) {
            // The left and the right key of a pair give the same input: RCONTROL arrives as
            // _LControl. Each call adds the bindings again, even if the map has them.
            for (const auto& [key, name] : kModifiers) map.Add(Input(name), device, key);
        });
}

void CInputPort::ApplyDefaultMenuBindings(SInputActionMap& map)
{
    static constexpr SKeyBinding kKeys[] = {
        { "UP", "_Up" },         { "DOWN", "_Down" },     { "LEFT", "_Left" },
        { "RIGHT", "_Right" },   { "RETURN", "_Return" }, { "NUMPADENTER", "_Return" },
        { "ESCAPE", "_Escape" }, { "PRIOR", "_Prior" },   { "NEXT", "_Next" },
    };
    using enum EInputObjectKind;
    static constexpr struct {
        EInputObjectKind Kind;
        u32 Instance;
        SInputName Name;
    } kPadObjects[] = {
        { Button, 0, "_Return" },   { Button, 2, "_Return" },   { Button, 1, "_Escape" },   { Button, 3, "_Escape" },
        { Hat, 0, "_MenuPov" },     { Button, 8, "_Escape" },   { Hat, 1, "_MenuPov" },     { XAxis, 0, "_MenuXAxis" },
        { XAxis, 1, "_MenuXAxis" }, { YAxis, 0, "_MenuYAxis" }, { YAxis, 1, "_MenuYAxis" },
    };
    ForEachDevice(*this, EInputDeviceKind::Keyboard, [&](u32 device) {
        for (const auto& [key, name] : kKeys) map.Add(Input(name), device, key);
    });
    ForEachDevice(*this, EInputDeviceKind::Pad, [&](u32 device) {
        for (const auto& [kind, instance, name] : kPadObjects)
            AddBinding(map, Input(name), device, ConnectedDevices[device]->FindObject(kind, instance));
    });
    SetMapKeyboardShared(map, true);
    // The modifiers come last, after the pads, and this shows in the order. With a keyboard as
    // device 0 and a pad with all eleven objects as device 1, the six modifiers turn the pad's
    // list six times, so that its seventh row, Hat 1, stands first.
    SetMapMouseMode(map, true, true, false);
}

void CInputPort::ApplyDefaultTextBindings(SInputActionMap& map)
{
    static constexpr struct {
        SInputKey First, Last;
        SInputName Name; // the input of the key `First`; each further key, up to `Last`, has the next input
    } kRuns[] = {
        { "1", "ABNT_C1", "_1" },
        { "ADD", "APOSTROPHE", "_NumpadAdd" },
        { "B", "C", "_B" },
        { "CAPITAL", "CAPITAL", "_Capital" },
        { "COMMA", "COMMA", "_Comma" },
        { "D", "K", "_D" },
        { "L", "MINUS", "_L" },
        { "MULTIPLY", "MULTIPLY", "_NumpadMultiply" },
        { "N", "NEXT", "_N" },
        { "NUMPAD0", "NUMPAD9", "_Numpad0" },
        { "NUMPADENTER", "NUMPADENTER", "_Return" },
        { "O", "O", "_O" },
        { "P", "PERIOD", "_P" },
        { "PRIOR", "RBRACKET", "_Prior" },
        { "RCONTROL", "RCONTROL", "_LControl" },
        { "RETURN", "RIGHT", "_Return" },
        { "RMENU", "RMENU", "_LMenu" },
        { "RSHIFT", "RSHIFT", "_LShift" },
        { "RWIN", "RWIN", "_LWin" },
        { "S", "S", "_S" },
        { "SLASH", "SLASH", "_Slash" },
        { "SPACE", "SPACE", "_Space" },
        { "SUBTRACT", "SUBTRACT", "_NumpadSubstract" },
        { "T", "U", "_T" },
        { "UP", "V", "_Up" },
        { "W", "W", "_W" },
        { "X", "Y", "_X" },
        { "Z", "XXXMouseMid", "_Z" },
        // This row stands last, because replays depend on the order. _0 is also the input of ABNT_C1, a key that some
        // keyboards have next to the right Shift.
        { "0", "0", "_0" },
    };
    ForEachDevice(*this, EInputDeviceKind::Keyboard, [&](u32 device) {
        // The distance from `First` is added to the address of the input, so a run relies on both
        // tables having the same order there. In the run from B, the key at First + 1 gets _Back,
        // which follows _B in kInputNames.
        for (const auto& [first, last, name] : kRuns)
            for (u32 key = first; key <= last; ++key) map.Add(Input(name) + (key - first), device, key);
    });
    SetMapKeyboardShared(map, true);
    // No modifiers are requested, because kRuns covers them: RCONTROL has its own row, and
    // _LControl is the third input of the run that starts at L.
    SetMapMouseMode(map, true, false, false);
}

bool CInputPort::SyncDeviceActionMaps()
{
    bool hasChanged = false;
    for (const std::unique_ptr<SInputActionMap>& map : m_ActionMaps) {
        // Must be compared before the resize hides the difference. Without any map the result is
        // false, whatever the devices are.
        hasChanged |= map->Bindings.size() != ConnectedDevices.size();
        map->Bindings.resize(ConnectedDevices.size());
    }
    // Only the menu map is filled anew. The other maps keep the bindings at the indices that
    // remain, and get empty lists for added devices, so their owners must act on the result. The
    // lists are cleared first because the defaults are appended.
    if (hasChanged && MenuInputsMap) {
        for (std::vector<SInputBinding>& ofDevice : MenuInputsMap->Bindings) ofDevice.clear();
        ApplyDefaultMenuBindings(*MenuInputsMap);
    }
    return hasChanged;
}
