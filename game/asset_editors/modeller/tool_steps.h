#pragma once

#include "platform/types.h"

#include <cmath>

// The steps by which keys turn and scale.

// In degrees from 0 to 359; ways are 1 and -1. By right angles it goes on to the next one.
struct SAngleStep {
    SAngleStep(s32 from, s32 way, bool isRightAngle)
    {
        const s32 rest = from % 90;
        Change = !isRightAngle ? 9 * way : way > 0 ? 90 - rest : rest ? -rest : -90;
        Angle = (from + Change + 360) % 360;
    }

    s32 Change, Angle;
};

// To the next power of two; beyond 32 back to that.
inline float DoubleFactor(float factor, bool isHalving)
{
    float power = 1.f / 32;
    while (power < 32 && power < factor) power *= 2;
    return isHalving ? power / 2 : power != factor ? power : power * 2;
}
