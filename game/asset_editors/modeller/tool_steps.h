#pragma once

#include "platform/types.h"

#include <cmath>

// Steps by which keys rotate and scale the selection.

// One step of a rotation, in degrees. `from` and `Angle` go from 0 to 359, and `way` is 1 or -1. With
// `toNextRightAngle`, the step leads to the next multiple of 90 degrees. Otherwise it is 9 degrees.
struct SAngleStep {
    SAngleStep(s32 from, s32 way, bool toNextRightAngle)
    {
        const s32 rest = from % 90;
        Change = !toNextRightAngle ? 9 * way : way > 0 ? 90 - rest : rest ? -rest : -90;
        Angle = (from + Change + 360) % 360;
    }

    s32 Change, Angle;
};

// Returns the next larger or smaller power of two for a factor from 1/32 to 32. Above 32, doubling returns 32, and
// halving 16.
inline float FindNextPowerOfTwo(float factor, bool isHalving)
{
    float power = 1.f / 32;
    while (power < 32 && power < factor) power *= 2;
    return isHalving ? power / 2 : power != factor ? power : power * 2;
}
