/*
 * Converts float milliseconds to whole ones within the range of u32.
 */
#include "motion/frame.h"

#include "core/gm/gm_real.h"

u32 TruncateToMs(float ms)
{
    // A float has 24 significant bits, so this is the largest one below 2^32. 0xFFFFFFFF would
    // round up to 2^32, which a u32 cannot hold.
    constexpr float kLargest = 0xFFFFFF00;
    return u32(ClampReal(ms, 0, kLargest));
}
