/*
 * Defines the actions of the map editor as inputs and binds them to keyboard, mouse and pad.
 * kActionRows is the source of the names, kinds and usual keys; GetInputs builds from it one table
 * of descriptors, indexed by action number. GetInput hands out pointers into that table,
 * CreateMapActionMap binds devices to them, and FindMapAction recognises the same pointers when an
 * event comes in. The table must therefore stay at one address for as long as bindings or events
 * refer to it.
 */
#include "game/map_editor/actions.h"

#include "input/device.h"
#include "input/keys.h"
#include "input/port.h"

#include <array>

using enum EMapAction;

// This counts action numbers, including the free ones below, so it is larger than the number of
// rows in kActionRows.
static constexpr size_t kActionCount = size_t(Count);
// No action has these numbers. Their places in the table of inputs stay empty, so the other
// actions keep their numbers.
static constexpr u32 kFreeNumbers[] = { 73, 77, 78, 79 };

namespace {

// Lets a row give its key as a plain string, which is turned into a key index at compile time. A
// row with {} or no key gets kNone, and CreateMapActionMap then binds no key to it.
struct SUsualKey {
    constexpr SUsualKey() = default;
    consteval SUsualKey(const char* name) : Index(SInputKey(name)) {}
    u32 Index = CInputDevice::kNone;
};
enum EKeyUse { kInAllEditors, kNotInSimple };

// The defaults allow short rows: an action and a name alone make a button without a key. The name
// must not be empty, because GetInput takes an empty name for a free number.
struct SMapActionRow {
    EMapAction Action;
    const char* Name;
    SUsualKey Key = {};
    EKeyUse Use = kInAllEditors;
    EInputValueKind Kind = EInputValueKind::Button;
};

} // namespace

// Recordings of the user's inputs store actions as numbers. The numbers follow the order of the keys in this list,
// except that CursorUp comes after all other keys. Then follow the actions that only pads have. So add a new key after
// all others: older recordings then go wrong only for CursorUp and for these actions of pads.
static constexpr SMapActionRow kActionRows[] = {
    { CursorUp, "CursorUp", "UP" },
    { CursorRight, "CursorRight", "RIGHT" },
    { CursorDown, "CursorDown", "DOWN" },
    { CursorLeft, "CursorLeft", "LEFT" },
    { CursorRaise, "CursorRaise", "PRIOR" },
    { CursorLower, "CursorLower", "NEXT" },
    { CursorPlace, "CursorPlace", "SPACE" },
    { CursorDelete, "CursorDelete", "DELETE" },
    { Sweep, "Sweep", "BACK" },
    { CursorTurnCW, "CursorTurnCW", "RCONTROL" },
    { CursorTurnCWSlightly, "CursorTurnCWSlightly", "ADD" },
    { CursorTurnCCWSlightly, "CursorTurnCCWSlightly", "SUBTRACT" },
    { ChangePivotIndex, "ChangePivotIndex", "TAB" },
    { ResetObjectRotation, "ResetObjectRotation", "DIVIDE" },
    { CameraTurnCW, "CameraTurnCW", "NUMPAD4" },
    { CameraTurnCCW, "CameraTurnCCW", "NUMPAD6" },
    { CameraUp, "CameraUp", "NUMPAD8" },
    { CameraDown, "CameraDown", "NUMPAD2" },
    { CameraCenter, "CameraCenter", "NUMPAD5" },
    { ChooseIcon1, "ChooseIcon1", "1" },
    { ChooseIcon2, "ChooseIcon2", "2" },
    { ChooseIcon3, "ChooseIcon3", "3" },
    { ChooseIcon4, "ChooseIcon4", "4" },
    { ChooseIcon5, "ChooseIcon5", "5" },
    { ChooseIcon6, "ChooseIcon6", "6" },
    { ChooseIcon7, "ChooseIcon7", "7" },
    { ChooseIcon8, "ChooseIcon8", "8" },
    { ChooseIcon9, "ChooseIcon9", "9" },
    { ChooseIcon10, "ChooseIcon10", "0" },
    { Menu, "Menu", "ESCAPE" },
    { SwitchToRaceMode, "SwitchToRaceMode", "RETURN" },
    { DecalRotateMode, "DecalRotateMode", "LSHIFT", kNotInSimple },
    { SelectMode, "SelectMode", "LCONTROL" },
    { ToggleFreeLook, "ToggleFreeLook", "LMENU" },
    { EraserMode, "EraserMode", "X" },
    { UndergroundMode, "UndergroundMode", "Z", kNotInSimple },
    { Help, "Help", "H", kNotInSimple },
    { SwitchGrid, "SwitchGrid", "M", kNotInSimple },
    { StepBack, "StepBack", "GRAVE", kNotInSimple },
    { Undo, "Undo", "U", kNotInSimple },
    { Redo, "Redo", "R", kNotInSimple },
    { HideNonEditedBlocks, "HideNonEditedBlocks", "I", kNotInSimple },
    { ModePlugins, "ModePlugins", "P", kNotInSimple },
    { ModeCopyPaste, "ModeCopyPaste", "C", kNotInSimple },
    { ModeOffZone, "ModeOffZone", "O", kNotInSimple },
    { ModeTerraforming, "ModeTerraforming", "F1", kNotInSimple },
    { ModeBlocks, "ModeBlocks", "F2", kNotInSimple },
    { ModeSkins, "ModeSkins", "F3", kNotInSimple },
    { ModeObjects, "ModeObjects", "F4", kNotInSimple },
    { ModeMacroBlocks, "ModeMacroBlocks", "F5", kNotInSimple },
    { EditMapType, "EditMapType", "F12", kNotInSimple },
    { DebutTest, "DebutTest", "Y", kNotInSimple },

    // without a key
    { CursorMoveH, "CursorMoveH", {}, kInAllEditors, EInputValueKind::Axis },
    { CursorMoveV, "CursorMoveV", {}, kInAllEditors, EInputValueKind::Axis },
    { CursorMoveY, "CursorMoveY", {}, kInAllEditors, EInputValueKind::RelativeAxis },
    { CursorTurnCCW, "CursorTurnCCW" },
    { CameraTurn, "CameraTurn", {}, kInAllEditors, EInputValueKind::Axis },
    { CameraRaise, "CameraRaise", {}, kInAllEditors, EInputValueKind::Axis },
    { BlockSelect, "BlockSelect", {}, kInAllEditors, EInputValueKind::Pov },
    { SuperSweep, "SuperSweep" },
    { SetChallengeType, "Set Challenge Type" },
    { SetObjectives, "SetObjectives" },
    { Validate, "Validate" },
    { SaveChallenge, "SaveChallenge" },
    { LoadChallenge, "LoadChallenge" },
    { GoToTopLevel, "GoToTopLevel" },
    { BlockViewer, "BlockViewer" },
    { BlockAdd, "BlockAdd" },
    { BlockSub, "BlockSub" },
    { ChooseBlockText, "ChooseBlockText" },
    { ChooseBlockSkin, "ChooseBlockSkin" },
    { ChooseIconX, "ChooseIconX" },
    { PreviousIconDir, "PreviousIconDir" },
    { NextIconDir, "NextIconDir" },
    { ModeTest, "ModeTest" },
    { ModeCards, "ModeCards" },
    { ModeBlockProperties, "ModeBlockProperties" },
    { ModeAction, "ModeAction" },
    { ModeDecals, "ModeDecals" },
    { ModeTraffic, "ModeTraffic" },
    { SkinMode, "SkinMode" },
};
static_assert(
    [] {
        for (u32 number = 0; number < kActionCount; ++number) {
            const bool isFree = std::ranges::count(kFreeNumbers, number) != 0;
            // The negated flag serves as the expected count: 1 for a used number, 0 for a free one
            // such as 73. A missing row gives 0 instead of 1 and a doubled one gives 2, and both
            // stop the build. Without this, GetInputs would leave a gap or let the later row
            // overwrite the earlier.
            if (std::ranges::count(kActionRows, EMapAction(number), &SMapActionRow::Action) != !isFree) return false;
        }
        return true;
    }(),
    "each action has one row, and a free number has none");

static const std::array<SInputDesc, kActionCount>& GetInputs()
{
    // Built on the first call and then kept until the program ends, so pointers to its elements
    // stay valid.
    static const auto s_Inputs = [] {
        std::array<SInputDesc, kActionCount> inputs;
        // The action's number is both the place in the array and the object index of the
        // descriptor, which lets FindMapAction get from a descriptor back to its action. Free
        // numbers keep an empty name.
        for (const SMapActionRow& row : kActionRows)
            inputs[u32(row.Action)] = { row.Kind, row.Name, 0, s32(row.Action) };
        return inputs;
    }();
    return s_Inputs;
}

// Returns null for a free number. The action must be below Count, since its number is used
// directly as an index.
const SInputDesc* GetInput(EMapAction action)
{
    const SInputDesc& input = GetInputs()[u32(action)];
    return input.Name.empty() ? nullptr : &input;
}

EMapAction FindMapAction(const SInputDesc* input)
{
    // The numbers are checked before GetInput uses them as an index, and the cast to u32 makes a
    // negative object index fail the range check. The last comparison is by address, so a
    // descriptor from elsewhere that happens to have the same numbers is not taken for an action.
    const bool isAction = input && input->DeviceIndex == 0 && u32(input->ObjectIndex) < kActionCount &&
                          input == GetInput(EMapAction(input->ObjectIndex));
    // Count stands for "no action", also when the input is null.
    return isAction ? EMapAction(input->ObjectIndex) : Count;
}

EMapAction FindMapAction(const SInputValue& event)
{
    constexpr u32 kUndoKey = 151 << 16, kRedoKey = 152 << 16; // Ctrl + Z, Ctrl + Y
    // Text events are handled apart from the descriptors of actions. Undo and Redo can thus arrive
    // in two ways: through the keys U and R of kActionRows, or as one of the two text values here.
    if (event.Input != Input("_TextChar")) return FindMapAction(event.Input);
    // The whole value must match, including its low 16 bits, which are 0 in both constants. Any
    // other text gives Count.
    return event.Value == kUndoKey ? Undo : event.Value == kRedoKey ? Redo : Count;
}

bool HasLetterKey(EMapAction action)
{
    const auto* const row = std::ranges::find(kActionRows, action, &SMapActionRow::Action);
    // Free numbers and Count have no row, and kNone must not reach the lookup in kKeyNames.
    if (row == std::end(kActionRows) || row->Key.Index == CInputDevice::kNone) return false;
    const std::string_view key = kKeyNames[row->Key.Index];
    // Only a single capital letter passes: X for EraserMode does, but F1 has two characters and
    // the 1 of ChooseIcon1 is a digit.
    return key.size() == 1 && 'A' <= key[0] && key[0] <= 'Z';
}

struct SPadBinding {
    EMapAction Action;
    EInputObjectKind Kind;
    u32 Instance = 0;
};
// An action may appear more than once: buttons 4 and 9 both raise the cursor. Each action here
// needs a row in kActionRows, because its descriptor comes from there.
static constexpr SPadBinding kPadObjects[] = {
    { CursorMoveH, EInputObjectKind::XAxis },      { CursorMoveV, EInputObjectKind::YAxis },
    { BlockSelect, EInputObjectKind::Hat },        { CameraTurn, EInputObjectKind::ZRotation },
    { CameraRaise, EInputObjectKind::Slider },     { CursorPlace, EInputObjectKind::Button, 0 },
    { CursorDelete, EInputObjectKind::Button, 1 }, { SwitchToRaceMode, EInputObjectKind::Button, 2 },
    { Menu, EInputObjectKind::Button, 3 },         { CursorRaise, EInputObjectKind::Button, 4 },
    { CursorRaise, EInputObjectKind::Button, 9 },  { CursorLower, EInputObjectKind::Button, 5 },
    { CursorTurnCW, EInputObjectKind::Button, 6 }, { CursorTurnCCW, EInputObjectKind::Button, 7 },
};
// Returns whether the pad is of a model whose buttons lie as kPadObjects expects.
static bool IsKnownPad(const CInputDevice& pad)
{
    return pad.DeviceModelId == CMwId::FromUniqueName("b300044f-0000-0000-0000-504944564944") ||
           pad.DeviceModelId == CMwId::FromUniqueName("b304044f-0000-0000-0000-504944564944");
}

// Each device is optional: if one is not found, its bindings are left out and the map is still
// returned. With isSimple, the keys marked kNotInSimple are skipped, so U does not undo there,
// while SPACE still places.
SInputActionMap* CreateMapActionMap(CInputPort& port, bool isSimple)
{
    SInputActionMap* const map = port.CreateActionMap(CInputPort::EActionMapKind::Empty, "CtnEditor");
    port.SetMapKeyboardShared(*map, true);
    port.SetMapMouseMode(*map, true, false, false);
    map->WritesText = false;
    // Joins the descriptor of an action to an object of the device, which is looked up by its kind
    // and its number within that kind. For keys, that number is the key index of the row.
    const auto bind = [&](const CInputPort::SFoundDevice& found, EMapAction action, EInputObjectKind kind, u32 number) {
        port.AddBinding(*map, GetInput(action), found.Index, found.Device->FindObject(kind, number));
    };
    if (const auto keyboard = port.FindDeviceByKind(EInputDeviceKind::Keyboard, 0); keyboard.Device)
        for (const SMapActionRow& row : kActionRows)
            if (row.Key.Index != CInputDevice::kNone && !(isSimple && row.Use == kNotInSimple))
                bind(keyboard, row.Action, EInputObjectKind::Key, row.Key.Index);
    if (const auto mouse = port.FindDeviceByKind(EInputDeviceKind::Mouse, 0); mouse.Device)
        bind(mouse, CursorMoveY, EInputObjectKind::ZAxis, 0);
    // Button numbers mean different places on different pads, so a pad of another model gets no
    // bindings at all.
    if (const auto pad = port.FindDeviceByKind(EInputDeviceKind::Pad, 0); pad.Device && IsKnownPad(*pad.Device))
        for (const auto& [action, kind, number] : kPadObjects) bind(pad, action, kind, number);
    return map;
}
