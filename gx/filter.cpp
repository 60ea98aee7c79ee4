/*
 * Evaluates the resampling kernels, and turns them into weights for a row of samples.
 * EvaluateGxFilter drops the sign of x first, because the kernels are symmetric and the helpers
 * expect x >= 0. ComputeGxKernel samples it across each tap and scales the sums so that they add
 * up to 1.
 */
#include "gx/filter.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace {

// At 0 the quotient would be 0 / 0; its limit there is 1.
float Sinc(float x) { return x == 0 ? 1 : std::sin(std::numbers::pi_v<float> * x) / (std::numbers::pi_v<float> * x); }

// The cubic kernels with the parameters `b` and `c`: (1, 0) gives the B-spline, (0, 0.5) the Catmull-Rom spline.
float Cubic(float x, float b, float c)
{
    // At x = 0 this gives (6 - 2b) / 6: 1 for the Catmull-Rom spline, but 2/3 for the B-spline,
    // which therefore blurs.
    if (x < 1) return ((12 - 9 * b - 6 * c) * x * x * x + (-18 + 12 * b + 6 * c) * x * x + 6 - 2 * b) / 6;
    if (x >= 2) return 0;
    return ((-b - 6 * c) * x * x * x + (6 * b + 30 * c) * x * x + (-12 * b - 48 * c) * x + 8 * b + 24 * c) / 6;
}

float BlackmanHarris(float x)
{
    // Puts the middle of the window at x = 0, where the cosines are -1, 1 and -1 and the sum is 1.
    // Towards x = 1 it falls to 0.00006.
    const float turn = std::numbers::pi_v<float> * (x + 1);
    return x >= 1
               ? 0
               : 0.35875f - 0.48829f * std::cos(turn) + 0.14128f * std::cos(2 * turn) - 0.01168f * std::cos(3 * turn);
}

float Kaiser(float x, const SGxFilterParams& params)
{
    const float at = x / float(params.KaiserWidth);
    // Keeps the root below from getting a negative number. The negated test also catches NaN, as
    // from 0 / 0 with a KaiserWidth of 0.
    if (!(at <= 1)) return 0;
    const float window = BesselI0(params.KaiserAlpha * std::sqrt(1 - at * at)) / BesselI0(params.KaiserAlpha);
    return Sinc(x * params.KaiserStretch) * window;
}

} // namespace

float EvaluateGxFilter(EGxFilter kind, const SGxFilterParams& params, float x)
{
    x = std::fabs(x);
    switch (kind) {
    case EGxFilter::Triangle:
        return std::max(1 - x, 0.f);
    case EGxFilter::Gaussian:
        return x < 1.25f ? std::exp(-2 * x * x) : 0;
    case EGxFilter::BlackmanHarris:
        return BlackmanHarris(x);
    case EGxFilter::Mitchell:
        return Cubic(x, 1 / 3.f, 1 / 3.f);
    case EGxFilter::CatmullRom:
        return Cubic(x, 0, 0.5f);
    case EGxFilter::BSpline:
        return Cubic(x, 1, params.BSplineParam);
    case EGxFilter::Lanczos: {
        const float radius = float(params.LanczosSize);
        return x < radius ? Sinc(x) * Sinc(x / radius) : 0;
    }
    case EGxFilter::Kaiser:
        return Kaiser(x, params);
    case EGxFilter::Sinc:
        return x < 3 ? Sinc(x) : 0;
    default:
        return x <= 0.5f ? 1 : 0;
    }
}

std::vector<float> ComputeGxKernel(EGxFilter kind, const SGxFilterParams& params, float width, u32 tapCount)
{
    constexpr u32 kSteps = 32; // samples of the kernel for each tap
    std::vector<float> weights(tapCount);
    const float tapWidth = width / float(tapCount);
    for (u32 i = 0; i < tapCount; ++i) {
        // The taps lie symmetrically around 0: four taps of width 1 have their centers at -1.5,
        // -0.5, 0.5 and 1.5.
        const float center = (float(i) - float(tapCount - 1) / 2) * tapWidth;
        for (u32 step = 0; step < kSteps; ++step)
            weights[i] += EvaluateGxFilter(kind, params, center + ((float(step) + 0.5f) / kSteps - 0.5f) * tapWidth);
    }
    const float sum = std::accumulate(weights.begin(), weights.end(), 0.f);
    // A sum that is nearly 0, infinite or NaN cannot scale the weights, so all taps get the same
    // weight instead.
    if (!(std::fabs(sum) > 1e-6f) || !std::isfinite(sum)) return std::vector<float>(tapCount, 1 / float(tapCount));
    for (float& weight : weights) weight /= sum;
    return weights;
}
