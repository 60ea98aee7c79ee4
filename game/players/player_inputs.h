#pragma once

#include "core/id.h"
#include "input/desc.h"

// Returns the input that stands for `input` when `player` uses it. `player` is the index of a player at this computer.
// Players may press the same keys, each on a device of their own, so all but the first one have inputs of their own.
const SInputDesc* InputOfPlayer(u32 player, const SInputDesc* input);
const SInputDesc* CommonInput(const SInputDesc* input); // returns the first player's input that `input` stands for

struct SPlayerDevice {
    CMwId Device;
    u32 Part = 0; // for a keyboard that two players share: the bindings say to which part a key belongs
    bool operator==(const SPlayerDevice&) const = default;
};
