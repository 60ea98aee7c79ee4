#pragma once

#include "platform/types.h"

// MurmurHash2. The small bumps of the ground are made from these hashes, so that every machine of a game has the same
// bumps.
u32 MurmurHash2(const void* data, u32 size, u32 seed);
inline u32 HashNat32(u32 value) { return MurmurHash2(&value, sizeof value, 0x57489862); }
