#pragma once

#include "core/id.h"
#include "input/desc.h"

// Players at one computer may press the same keys, each on a device of their own. For the first player these are the
// inputs themselves. Each other player has inputs that stand for them.
const SInputDesc* InputOfPlayer(u32 player, const SInputDesc* input);
const SInputDesc* CommonInput(const SInputDesc* input); // returns the first player's input that `input` stands for

struct SPlayerDevice {
    CMwId Device;
    u32 Part = 0; // for a keyboard that two players share: the bindings say to which part a key belongs
    bool operator==(const SPlayerDevice&) const = default;
};
