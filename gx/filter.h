#pragma once

#include "gx/filter_params.h"

#include <vector>

// The kernels by which images are resampled.
enum class EGxFilter : u32 {
    Box,
    Triangle,
    Gaussian,
    BlackmanHarris,
    Mitchell,
    CatmullRom,
    BSpline,
    Lanczos,
    Kaiser,
    Sinc,
};

float EvaluateGxFilter(EGxFilter kind, const SGxFilterParams& params, float x);
// Returns the weights with which a filter adds up `tapCount` neighbouring samples, which together span `width`. The
// weights add up to 1.
std::vector<float> ComputeGxKernel(EGxFilter kind, const SGxFilterParams& params, float width, u32 tapCount);
