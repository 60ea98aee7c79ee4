#pragma once

#include "platform/types.h"

// Numbers from a to b, both included. However, there are only 32768 different numbers. If a range of integers is
// longer, some of its numbers never come, and b is one of these. The same state always gives the same sequence, on
// which stored models, replays and simulations rely.
float GmRandRealSeeded(u32* state, float a, float b);
s32 GmRandIntSeeded(u32* state, s32 a, s32 b);

// GmRandSeed, GmRandReal and GmRandInt share one state, so only the engine's thread may call them.
void GmRandSeed(s32 seed); // -1: takes the seed from the clock
float GmRandReal(float a, float b);
s32 GmRandInt(s32 a, s32 b);
