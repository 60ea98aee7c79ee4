/*
 * Produces pseudo-random reals and integers from a linear congruential generator, whose state
 * belongs either to the caller or to this module.
 */
#include "core/gm/gm_random.h"

#include <ctime>

static u32 s_State = 1;

static u32 Next15Bits(u32* state)
{
    *state = (*state * 1103515245 + 12345) & 0x7FFFFFFF;
    // The low bits of such a generator repeat after short periods, so only the upper 15 of 31 are
    // used.
    return *state >> 16;
}

float GmRandRealSeeded(u32* state, float a, float b) { return a + (b - a) * (float(Next15Bits(state)) / 32767); }

// From 1 to 6, the greatest draw gives 32767 * 6 >> 15 = 5, hence 6.
s32 GmRandIntSeeded(u32* state, s32 a, s32 b) { return s32(a + ((s64(Next15Bits(state)) * (s64(b) - a + 1)) >> 15)); }

void GmRandSeed(s32 seed) { s_State = seed == -1 ? u32(std::time(nullptr)) ^ 0x5A17C0DE : u32(seed); }
float GmRandReal(float a, float b) { return GmRandRealSeeded(&s_State, a, b); }
s32 GmRandInt(s32 a, s32 b) { return GmRandIntSeeded(&s_State, a, b); }
