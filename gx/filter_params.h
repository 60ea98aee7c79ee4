#pragma once

#include "platform/types.h"

// The shapes of the kernels by which images are resampled.
struct SGxFilterParams {
    float BSplineParam = 0;
    u32 LanczosSize = 3, KaiserWidth = 3; // the radii of the Lanczos and the Kaiser kernel
    float KaiserAlpha = 4, KaiserStretch = 1;
};

// The modified Bessel function of the first kind and order zero: the window of the Kaiser kernel.
float BesselI0(float x);
