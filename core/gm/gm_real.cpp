/*
 * Compares, clamps, wraps and converts single numbers and solves small equations. Many conditions
 * are negated, such as !(x >= low), so that NaN, for which every comparison is false, takes the
 * branch of the failure or the limit. Solvers test their divisors before they write a result.
 */
#include "core/gm/gm_real.h"

#include "core/gm/gm.h"

#include <algorithm>
#include <bit>

bool RealsAreNearlyEqual(float a, float b, float tolerance)
{
    return std::fabs(a - b) <= tolerance * std::max({ 1.0f, std::fabs(a), std::fabs(b) });
}

bool IsRealValid(float x) { return std::isfinite(x); }

float ClampReal(float x, float low, float high)
{
    if (!(x >= low)) return low;
    return x > high ? high : x;
}

float WrapRealToRange(float x, float low, float high)
{
    // Returns a number within the range unchanged, without the rounding of the steps below.
    if (low <= x && x < high) return x;
    const float size = high - low, rest = std::fmod(x - low, size);
    // The remainder has the sign of x - low. In the range from 0 to 10, -3 leaves -3 and becomes
    // 7.
    return rest < 0 ? low + size + rest : low + rest;
}

float AngleLerp(float a, float b, float t)
{
    constexpr float kTurn = 6.2831855f;
    float distance = b - a;
    // From 3 to -3 the distance is -6, which becomes 0.283 across the seam. A single correction is
    // made, so the angles should not be many turns apart.
    if (distance > kPi)
        distance -= kTurn;
    else if (distance < -kPi)
        distance += kTurn;
    return WrapRealToRange(a + distance * t, -kPi, kPi);
}

float AcosClamped(float x)
{
    if (x < -0.999999f) return kPi;
    return x > 0.999999f ? 0 : std::acos(x);
}

bool SafeDivide(float* quotient, float a, float b)
{
    // Only a divisor below 1 can make the quotient overflow, and with such a divisor the product
    // here cannot. A divisor of 0 always fails, even for 0 / 0, unless `a` is NaN.
    if (std::fabs(b) < 1 && std::fabs(a) >= std::fabs(b) * 3.4028233e32f) return false;
    *quotient = a / b;
    return true;
}

bool GmSolveQuadratic(float* r0, float* r1, float a, float b, float c)
{
    // Without a square term there is one root, returned twice. If all three coefficients are
    // nearly 0, every number is a root, and 0 is returned.
    if (std::fabs(a) < 1e-5f) {
        const bool isLinear = std::fabs(b) >= 1e-5f;
        if (!isLinear && std::fabs(c) >= 1e-5f) return false;
        *r0 = *r1 = isLinear ? -c / b : 0;
        return true;
    }
    const float discriminant = b * b - 4 * a * c;
    if (!(discriminant >= 0)) return false;
    const float root = std::sqrt(discriminant), scale = 0.5f / a;
    const float minus = (-b - root) * scale, plus = (-b + root) * scale;
    *r0 = std::min(minus, plus);
    *r1 = std::max(minus, plus);
    return true;
}

bool GmSolve2x2(float* u, float* v, float a, float b, float c, float d, float e, float f)
{
    const float determinant = a * e - b * d, forU = c * e - b * f, forV = a * f - c * d;
    // Accepts solutions below 1e5 in size. A determinant of 0 makes the limit 0, which nothing can
    // be less than, so the divisions are never by 0.
    const float limit = 1e5f * std::fabs(determinant);
    if (!(std::fabs(forU) < limit && std::fabs(forV) < limit)) return false;
    *u = forU / determinant;
    *v = forV / determinant;
    return true;
}

s32 AdvanceCounter(s32* counter, s32 delta)
{
    // The sum is formed in 64 bits, so it cannot overflow before it is clamped. Counting down
    // stops at 0 and thus never reaches -1, the mark for off.
    if (*counter != -1) *counter = s32(std::clamp<s64>(s64(*counter) + delta, 0, std::numeric_limits<s32>::max()));
    return *counter;
}

u16 FloatToHalf(float value)
{
    const u32 bits = std::bit_cast<u32>(value), sign = bits >> 16 & 0x8000;
    // The exponent bias is 127 in a float and 15 in a half; 112 is the difference.
    const s32 exponent = s32(bits >> 23 & 0xFF) - 112;
    u32 mantissa = bits & 0x7FFFFF;
    // Cuts off the lowest 13 bits of a mantissa. Bit 12 is worth half of the lowest bit that stays, so adding it first
    // rounds to the nearest number.
    const auto rounded = [](u32 m) { return (m + (m & 0x1000)) >> 13; };

    if (exponent == 143) { // an infinite number or NaN; NaN has to stay NaN
        const u32 rest = mantissa >> 13;
        return u16(sign | 0x7C00 | rest | (mantissa != 0 && rest == 0));
    }
    if (exponent < -10) return 0;
    // Halves this small have no implicit leading bit, so it is added to the mantissa and shifted
    // along with it.
    if (exponent <= 0) return u16(sign | rounded((mantissa | 0x800000) >> (1 - exponent)));
    // If rounding makes the mantissa too large, this sum raises the exponent.
    const u32 half = (u32(exponent) << 10) + rounded(mantissa);
    // Numbers too large for a half become infinite: 65520 rounds up to exactly 0x7C00, and the
    // minimum keeps greater ones from running into the sign bit.
    return u16(sign | std::min(half, 0x7C00u));
}
