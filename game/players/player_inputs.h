#pragma once

#include "core/id.h"
#include "input/desc.h"

// Players at one computer may press the same keys, each on a device of his own. What the first one does are the inputs
// themselves; each other player has inputs that stand for them.
const SInputDesc* InputOfPlayer(u32 player, const SInputDesc* input);
const SInputDesc* CommonInput(const SInputDesc* input); // whoever does it

struct SPlayerDevice {
    CMwId Device;
    u32 Part = 0; // of a keyboard that two share: the bindings say which keys are whose
    bool operator==(const SPlayerDevice&) const = default;
};
