#include "game/map_editor/actions.h"

#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"

#include <array>

using enum EMapAction;

static constexpr size_t kActionCount = size_t(Count);

// By their numbers.
static constexpr std::array<const char*, kActionCount> kNames = {
    "CursorUp",
    "CursorRight",
    "CursorDown",
    "CursorLeft",
    "CursorMoveH",
    "CursorMoveV",
    "CursorMoveY",
    "CursorRaise",
    "CursorLower",
    "CursorTurnCW",
    "CursorTurnCCW",
    "CursorTurnCWSlightly",
    "CursorTurnCCWSlightly",
    "CursorPlace",
    "CursorDelete",
    "ChangePivotIndex",
    "ResetObjectRotation",
    "SwitchToRaceMode",
    "CameraTurnCW",
    "CameraTurnCCW",
    "CameraCenter",
    "CameraUp",
    "CameraDown",
    "CameraTurn",
    "CameraRaise",
    "BlockSelect",
    "Sweep",
    "SuperSweep",
    "Menu",
    "Help",
    "SwitchGrid",
    "Set Challenge Type",
    "SetObjectives",
    "Validate",
    "SaveChallenge",
    "LoadChallenge",
    "GoToTopLevel",
    "BlockViewer",
    "BlockAdd",
    "BlockSub",
    "ChooseBlockText",
    "ChooseBlockSkin",
    "StepBack",
    "ChooseIconX",
    "ChooseIcon1",
    "ChooseIcon2",
    "ChooseIcon3",
    "ChooseIcon4",
    "ChooseIcon5",
    "ChooseIcon6",
    "ChooseIcon7",
    "ChooseIcon8",
    "ChooseIcon9",
    "ChooseIcon10",
    "PreviousIconDir",
    "NextIconDir",
    "ModeTerraforming",
    "ModeBlocks",
    "ModeSkins",
    "ModeTest",
    "ModeObjects",
    "ModePlugins",
    "ModeMacroBlocks",
    "ModeCards",
    "ModeBlockProperties",
    "ModeAction",
    "ModeDecals",
    "ModeTraffic",
    "ModeCopyPaste",
    "ModeOffZone",
    "DecalRotateMode",
    "ToggleFreeLook",
    "SelectMode",
    nullptr,
    "UndergroundMode",
    "EraserMode",
    "SkinMode",
    nullptr,
    nullptr,
    nullptr,
    "Undo",
    "Redo",
    "HideNonEditedBlocks",
    "EditMapType",
    "DebutTest",
};

static EInputValueKind GetKind(EMapAction action)
{
    switch (action) {
    case CursorMoveH:
    case CursorMoveV:
    case CameraTurn:
    case CameraRaise:
        return EInputValueKind::Axis;
    case BlockSelect:
        return EInputValueKind::Pov;
    case CursorMoveY:
        return EInputValueKind::RelativeAxis;
    default:
        return EInputValueKind::Button;
    }
}

static const std::array<SInputDesc, kActionCount>& GetInputs()
{
    static const auto s_Inputs = [] {
        std::array<SInputDesc, kActionCount> inputs;
        for (u32 i = 0; i < kActionCount; ++i)
            if (kNames[i]) inputs[i] = { GetKind(EMapAction(i)), kNames[i], 0, s32(i) };
        return inputs;
    }();
    return s_Inputs;
}

const SInputDesc* GetInput(EMapAction action) { return kNames[u32(action)] ? &GetInputs()[u32(action)] : nullptr; }

EMapAction FindMapAction(const SInputDesc* input)
{
    const bool isAction = input && input->DeviceIndex == 0 && u32(input->ObjectIndex) < kActionCount &&
                          input == GetInput(EMapAction(input->ObjectIndex));
    return isAction ? EMapAction(input->ObjectIndex) : Count;
}

// The usual keys. Recordings number the actions in this order.

struct SKeyBinding {
    EMapAction Action;
    SInputKey Key;
};
static constexpr SKeyBinding kKeys[] = {
    { CursorUp, "UP" },
    { CursorRight, "RIGHT" },
    { CursorDown, "DOWN" },
    { CursorLeft, "LEFT" },
    { CursorRaise, "PRIOR" },
    { CursorLower, "NEXT" },
    { CursorPlace, "SPACE" },
    { CursorDelete, "DELETE" },
    { Sweep, "BACK" },
    { CursorTurnCW, "RCONTROL" },
    { CursorTurnCWSlightly, "ADD" },
    { CursorTurnCCWSlightly, "SUBTRACT" },
    { ChangePivotIndex, "TAB" },
    { ResetObjectRotation, "DIVIDE" },
    { CameraTurnCW, "NUMPAD4" },
    { CameraTurnCCW, "NUMPAD6" },
    { CameraUp, "NUMPAD8" },
    { CameraDown, "NUMPAD2" },
    { CameraCenter, "NUMPAD5" },
    { ChooseIcon1, "1" },
    { EMapAction(45), "2" },
    { EMapAction(46), "3" },
    { EMapAction(47), "4" },
    { EMapAction(48), "5" },
    { EMapAction(49), "6" },
    { EMapAction(50), "7" },
    { EMapAction(51), "8" },
    { EMapAction(52), "9" },
    { ChooseIcon10, "0" },
    { Menu, "ESCAPE" },
    { SwitchToRaceMode, "RETURN" },
};
static constexpr SKeyBinding kSimpleKeys[] = {
    { SelectMode, "LCONTROL" },
    { ToggleFreeLook, "LMENU" },
    { EraserMode, "X" },
};
static constexpr SKeyBinding kFullKeys[] = {
    { DecalRotateMode, "LSHIFT" },
    { SelectMode, "LCONTROL" },
    { ToggleFreeLook, "LMENU" },
    { EraserMode, "X" },
    { UndergroundMode, "Z" },
    { Help, "H" },
    { SwitchGrid, "M" },
    { StepBack, "GRAVE" },
    { Undo, "U" },
    { Redo, "R" },
    { HideNonEditedBlocks, "I" },
    { ModePlugins, "P" },
    { ModeCopyPaste, "C" },
    { ModeOffZone, "O" },
    { ModeTerraforming, "F1" },
    { ModeBlocks, "F2" },
    { ModeSkins, "F3" },
    { ModeObjects, "F4" },
    { ModeMacroBlocks, "F5" },
    { EditMapType, "F12" },
    { DebutTest, "Y" },
};

struct SPadBinding {
    EMapAction Action;
    EInputObjectKind Kind;
    u32 Instance = 0;
};
static constexpr SPadBinding kPadObjects[] = {
    { CursorMoveH, EInputObjectKind::XAxis },      { CursorMoveV, EInputObjectKind::YAxis },
    { BlockSelect, EInputObjectKind::Hat },        { CameraTurn, EInputObjectKind::ZRotation },
    { CameraRaise, EInputObjectKind::Slider },     { CursorPlace, EInputObjectKind::Button, 0 },
    { CursorDelete, EInputObjectKind::Button, 1 }, { SwitchToRaceMode, EInputObjectKind::Button, 2 },
    { Menu, EInputObjectKind::Button, 3 },         { CursorRaise, EInputObjectKind::Button, 4 },
    { CursorRaise, EInputObjectKind::Button, 9 },  { CursorLower, EInputObjectKind::Button, 5 },
    { CursorTurnCW, EInputObjectKind::Button, 6 }, { CursorTurnCCW, EInputObjectKind::Button, 7 },
};
// Only of these is it known where the buttons lie.
static bool IsKnownPad(const CInputDevice& pad)
{
    return pad.DeviceModelId == CMwId("b300044f-0000-0000-0000-504944564944") ||
           pad.DeviceModelId == CMwId("b304044f-0000-0000-0000-504944564944");
}

SInputActionMap* CreateMapActionMap(CInputPort& port, bool isSimple)
{
    SInputActionMap* const map = port.CreateActionMap(CInputPort::EActionMapKind::Empty, "CtnEditor");
    port.SetMapKeyboardShared(*map, true);
    port.SetMapMouseMode(*map, true, false, false);
    const auto bind = [&](const CInputPort::SFoundDevice& found, EMapAction action, EInputObjectKind kind, u32 number) {
        port.AddBinding(*map, GetInput(action), found.Index, found.Device->FindObject(kind, number));
    };
    if (const auto keyboard = port.FindDeviceByKind(EInputDeviceKind::Keyboard, 0); keyboard.Device)
        for (const std::span<const SKeyBinding> keys :
             { std::span<const SKeyBinding>(kKeys),
               isSimple ? std::span<const SKeyBinding>(kSimpleKeys) : std::span<const SKeyBinding>(kFullKeys) })
            for (const auto& [action, key] : keys) bind(keyboard, action, EInputObjectKind::Key, key);
    if (const auto mouse = port.FindDeviceByKind(EInputDeviceKind::Mouse, 0); mouse.Device)
        bind(mouse, CursorMoveY, EInputObjectKind::ZAxis, 0);
    if (const auto pad = port.FindDeviceByKind(EInputDeviceKind::Pad, 0); pad.Device && IsKnownPad(*pad.Device))
        for (const auto& [action, kind, number] : kPadObjects) bind(pad, action, kind, number);
    return map;
}
