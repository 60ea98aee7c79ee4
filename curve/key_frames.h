#pragma once

#include "platform/types.h"

// Where a time lies among four keys, which stand at 0, `pos1`, `pos2` and 1. `From` is the key before the time, and
// `Factor` the part of the way to the next key, from 0 to 1.
struct SKeyFrameSpan {
    u32 From = 0;
    float Factor = 0;

    float Mix(float from, float to) const { return from + (to - from) * Factor; }
};

inline SKeyFrameSpan FindSpanAmongFourKeys(float time, float pos1, float pos2)
{
    if (time >= 1) return { 2, 1 };
    if (!(time > 0)) time = 0;
    if (time < pos1) return { 0, time / pos1 };
    if (time < pos2) return { 1, (time - pos1) / (pos2 - pos1) };
    return { 2, (time - pos2) / (1 - pos2) };
}
