/*
 * Turns the list of action names into one lasting table of input actions, and gives these actions
 * to a bindings config together with default keys. The place of a name in the list decides both
 * the action's number and its place in the table, so the buttons have to stand before the axes.
 * Callers add the actions to a config first and then bind them for a device. Both steps hand over
 * addresses from the same table.
 */
#include "game/play_actions.h"

#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"

// Returns the actions, which are built at their first use.
static std::span<const SInputDesc> GetActions()
{
    // Configs are given pointers to these elements, and IsCommonPlayAction compares addresses. So
    // the vector is built once, stays const and lives until the program ends.
    static const std::vector<SInputDesc> s_Actions = [] {
        // Buttons count from 1 and axes from 0x101, which keeps the two ranges apart. "Menu" at
        // index 0 gets 1, and "_CameraYAxis" at index 21 gets 0x101 + (21 - 20) = 0x102.
        constexpr s32 kFirstAxisId = 0x101;
        std::vector<SInputDesc> actions;
        for (size_t i = 0; i < std::size(kCommonPlayActionNames); ++i) {
            const bool isAxis = i >= kCommonPlayButtonCount;
            actions.push_back({ .Kind = isAxis ? EInputValueKind::RelativeAxis : EInputValueKind::Button,
                                .Name = CFastString(kCommonPlayActionNames[i]),
                                .DeviceIndex = 0,
                                .ObjectIndex = isAxis ? kFirstAxisId + s32(i - kCommonPlayButtonCount) : s32(i + 1) });
        }
        return actions;
    }();
    return s_Actions;
}

const SInputDesc* GetCommonPlayAction(SCommonPlayActionName name) { return &GetActions()[name.IndexInNames]; }
bool IsCommonPlayAction(const SInputDesc* action)
{
    // Compares addresses, not contents, so a copy of an action is not recognized.
    return std::ranges::any_of(GetActions(), [=](const SInputDesc& each) { return &each == action; });
}

void AddCommonPlayButtons(CInputBindingsConfig& config)
{
    for (const SInputDesc& action : GetActions().first(kCommonPlayButtonCount)) config.AddAction(&action);
}

void AddCommonPlayAxes(CInputBindingsConfig& config)
{
    for (const SInputDesc& action : GetActions().subspan(kCommonPlayButtonCount)) config.AddAction(&action);
}

// An action may stand in several rows and then has several keys: "Camera 1" is on both "1" and
// "NUMPAD1".
constexpr struct {
    SCommonPlayActionName Action;
    SInputKey Key;
} kCommonPlayKeys[] = {
    { "Menu", "ESCAPE" },           { "Show/Hide interface", "MULTIPLY" },
    { "Show/hide names", "GRAVE" }, { "Show/hide scores", "TAB" },
    { "Prev score page", "HOME" },  { "Next score page", "END" },
    { "Save Screenshot", "F10" },   { "Chat", "RETURN" },
    { "Chat to all", "T" },         { "Open/close chat", "C" },
    { "Analyser", "MINUS" },        { "CameraUp", "PRIOR" },
    { "CameraDown", "NEXT" },       { "Camera 1", "1" },
    { "Camera 1", "NUMPAD1" },      { "Camera 2", "2" },
    { "Camera 2", "NUMPAD2" },      { "Camera 3", "3" },
    { "Camera 3", "NUMPAD3" },      { "Camera 4", "NUMPAD4" },
    { "Camera 5", "NUMPAD5" },      { "Camera 6", "NUMPAD6" },
    { "Camera free", "7" },         { "Camera free", "NUMPAD7" },
};

void BindCommonPlayButtons(CInputBindingsConfig& config, const CInputDevice& device)
{
    const auto bind = [&](SCommonPlayActionName action, EInputObjectKind kind, u32 instance) {
        const u32 object = device.FindObject(kind, instance);
        if (object != CInputDevice::kNone) config.Bind(GetCommonPlayAction(action), device, 0, object);
    };
    if (device.GetKind() == EInputDeviceKind::Keyboard)
        for (const auto& [action, key] : kCommonPlayKeys) bind(action, EInputObjectKind::Key, key);
    // The keyboard has been served above, so whatever passes this line is a pad.
    if (device.GetKind() != EInputDeviceKind::Pad) return;
    bind("Menu", EInputObjectKind::Button, 6);
    bind("Show/hide scores", EInputObjectKind::Button, 1);
}

void BindCommonPlayAxes(CInputBindingsConfig& config, const CInputDevice& device)
{
    if (device.GetKind() != EInputDeviceKind::Mouse) return;
    const auto bind = [&](SCommonPlayActionName action, EInputObjectKind axis) {
        const u32 object = device.FindObject(axis, 0);
        if (object != CInputDevice::kNone) config.Bind(GetCommonPlayAction(action), device, 0, object);
    };
    bind("_CameraXAxis", EInputObjectKind::XAxis);
    bind("_CameraYAxis", EInputObjectKind::YAxis);
}
