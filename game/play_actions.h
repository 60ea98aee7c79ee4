#pragma once

#include "input/desc.h"

class CInputBindingsConfig;
class CInputDevice;

// What players can do in every mode, besides driving and walking. Keys are bound to these actions.
inline constexpr std::string_view kCommonPlayActionNames[] = {
    "Menu",
    "Show/Hide interface",
    "Show/hide names",
    "Show/hide scores",
    "Prev score page",
    "Next score page",
    "Save Screenshot",
    "Chat",
    "Chat to all",
    "Open/close chat",
    "Analyser",
    "CameraUp",
    "CameraDown",
    "Camera 1",
    "Camera 2",
    "Camera 3",
    "Camera 4",
    "Camera 5",
    "Camera 6",
    "Camera free",
    // axes
    "_CameraXAxis",
    "_CameraYAxis",
};
inline constexpr size_t kCommonPlayButtonCount = 20;

// The name of an action, as in GetCommonPlayAction("Chat"). A name that does not exist does not compile.
struct SCommonPlayActionName {
    consteval SCommonPlayActionName(const char* name)
        : IndexInNames(size_t(std::ranges::find(kCommonPlayActionNames, name) - kCommonPlayActionNames))
    {
        if (IndexInNames == std::size(kCommonPlayActionNames)) throw "no such action";
    }
    size_t IndexInNames;
};
const SInputDesc* GetCommonPlayAction(SCommonPlayActionName name);
bool IsCommonPlayAction(const SInputDesc* action);

void AddCommonPlayButtons(CInputBindingsConfig& config);
void AddCommonPlayAxes(CInputBindingsConfig& config);
// Bind the actions to their default keys, for a device whose keys the player has not chosen yet. Actions for which the
// device has no key are left out.
void BindCommonPlayButtons(CInputBindingsConfig& config, const CInputDevice& device);
void BindCommonPlayAxes(CInputBindingsConfig& config, const CInputDevice& device);
