#pragma once

#include "input/desc.h"

// What the objects of the devices mean.
struct SInputBinding {
    const SInputDesc* Input;
    u32 ObjectIndex;
};

// Whether an object with such values can stand for the input.
bool CanTakeValue(const SInputDesc& input, EInputValueKind kind);

class SInputActionMap {
public:
    explicit SInputActionMap(CFastString name, u32 deviceCount) : Name(std::move(name)), Bindings(deviceCount) {}

    void Add(const SInputDesc* input, u32 device, u32 object);
    const SInputDesc* FindInput(u32 device, u32 object) const;

    CFastString Name;
    bool KeyboardShared = false, KeyboardExclusive = false;
    bool MousePointer = false;  // the mouse moves a pointer
    bool MouseCaptured = false; // or is held in the window, without one
    bool PointerAutoHide = false;
    std::vector<std::vector<SInputBinding>> Bindings; // for each device of the port
};
