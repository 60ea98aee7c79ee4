#pragma once

#include "input/desc.h"

// An object of a device, such as a key, and the input that it stands for.
struct SInputBinding {
    const SInputDesc* Input;
    u32 ObjectIndex;
};

// Returns true if an object with values of this kind can stand for the input.
bool CanTakeValue(const SInputDesc& input, EInputValueKind kind);

class SInputActionMap {
public:
    explicit SInputActionMap(CFastString name, u32 deviceCount) : Name(std::move(name)), Bindings(deviceCount) {}

    void Add(const SInputDesc* input, u32 device, u32 object);
    const SInputDesc* FindInput(u32 device, u32 object) const;

    CFastString Name;
    bool KeyboardShared = false, KeyboardExclusive = false;
    bool MousePointer = false;  // the mouse moves a pointer
    bool MouseCaptured = false; // the mouse stays in the window, and has no pointer
    bool PointerAutoHide = false;
    bool WritesText = true;                           // false: input methods must leave the keys alone
    std::vector<std::vector<SInputBinding>> Bindings; // for each device of the port
};
