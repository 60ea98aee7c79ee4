#pragma once

#include "platform/types.h"

// MurmurHash2. Bumps, noise and lightning are made from its values, so that they are the same on every machine.
u32 MurmurHash2(const void* data, u32 size, u32 seed);
inline u32 HashNat32(u32 value) { return MurmurHash2(&value, sizeof value, 0x57489862); }
