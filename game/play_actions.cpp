#include "game/play_actions.h"

#include "input/bindings_config.h"
#include "input/device.h"
#include "input/keys.h"

// Returns the actions, which are built at their first use.
static std::span<const SInputDesc> GetActions()
{
    static const std::vector<SInputDesc> s_Actions = [] {
        constexpr s32 kFirstAxisId = 0x101;
        std::vector<SInputDesc> actions;
        for (size_t i = 0; i < std::size(kPlayActionNames); ++i) {
            const bool isAxis = i >= kPlayButtonCount;
            actions.push_back({ .Kind = isAxis ? EInputValueKind::RelativeAxis : EInputValueKind::Button,
                                .Name = CFastString(kPlayActionNames[i]),
                                .DeviceIndex = 0,
                                .ObjectIndex = isAxis ? kFirstAxisId + s32(i - kPlayButtonCount) : s32(i + 1) });
        }
        return actions;
    }();
    return s_Actions;
}

const SInputDesc* GetPlayAction(SPlayActionName name) { return &GetActions()[name.IndexInNames]; }

void AddPlayButtons(CInputBindingsConfig& config)
{
    for (const SInputDesc& action : GetActions().first(kPlayButtonCount)) config.AddAction(&action);
}

void AddPlayAxes(CInputBindingsConfig& config)
{
    for (const SInputDesc& action : GetActions().subspan(kPlayButtonCount)) config.AddAction(&action);
}

constexpr struct {
    SPlayActionName Action;
    SInputKey Key;
} kPlayKeys[] = {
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

void BindPlayButtons(CInputBindingsConfig& config, const CInputDevice& device)
{
    const auto bind = [&](SPlayActionName action, EInputObjectKind kind, u32 instance) {
        const u32 object = device.FindObject(kind, instance);
        if (object != CInputDevice::kNone) config.Bind(GetPlayAction(action), device, 0, object);
    };
    if (device.GetKind() == EInputDeviceKind::Keyboard)
        for (const auto& [action, key] : kPlayKeys) bind(action, EInputObjectKind::Key, key);
    if (device.GetKind() != EInputDeviceKind::Pad) return;
    bind("Menu", EInputObjectKind::Button, 6);
    bind("Show/hide scores", EInputObjectKind::Button, 1);
}

void BindPlayAxes(CInputBindingsConfig& config, const CInputDevice& device)
{
    if (device.GetKind() != EInputDeviceKind::Mouse) return;
    const auto bind = [&](SPlayActionName action, EInputObjectKind axis) {
        const u32 object = device.FindObject(axis, 0);
        if (object != CInputDevice::kNone) config.Bind(GetPlayAction(action), device, 0, object);
    };
    bind("_CameraXAxis", EInputObjectKind::XAxis);
    bind("_CameraYAxis", EInputObjectKind::YAxis);
}
