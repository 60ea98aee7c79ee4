#include "game/play_actions.h"

#include "input/bindings_config.h"

// Built at the first use: other sources may ask for one while the program starts.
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

const SInputDesc* PlayAction(SPlayActionName name) { return &GetActions()[name.Index]; }

void AddPlayButtons(CInputBindingsConfig& config)
{
    for (const SInputDesc& action : GetActions().first(kPlayButtonCount)) config.AddAction(&action);
}

void AddPlayAxes(CInputBindingsConfig& config)
{
    for (const SInputDesc& action : GetActions().subspan(kPlayButtonCount)) config.AddAction(&action);
}
