/*
 * Evaluates a film curve, packs it into constants for GPU programs and inverts it by search. All
 * of these share the factor from GetOutScale, so they describe the same curve.
 */
#include "scene/effects/colour/film_curve.h"

#include "core/gm/gm_color.h"

#include <algorithm>
#include <numbers>

STmFilmCurve STmFilmCurve::GetPreset(u32 index)
{
    constexpr STmFilmCurve kPresets[kPresetCount] = {
        { 0.22f, 0.30f, 0.10f, 0.20f, 0.01f, 0.30f },
        { 0.22f, 0.30f, 0.10f, 0.20f, 0.01f, 0.30f },
        { 0.15f, 0.50f, 0.10f, 0.20f, 0.0235f, 0.30f },
        { 0.19f, 0.50f, 0.11f, 0.75f, 0.02f, 0.30f },
    };
    // An index past the end gives the last preset.
    return kPresets[std::min(index, kPresetCount - 1)];
}

float STmFilmCurve::GetOutScale() const { return 0.5f / GetUnscaled(std::numbers::ln2_v<float>); }

std::array<GmVec4, 2> STmFilmCurve::GetShaderConstants(float stops, float desaturation) const
{
    // Putting light * x in place of x multiplies A by light squared and B by light: with one stop,
    // 0.19 becomes 0.76.
    const float light = std::exp2(stops), scale = GetOutScale(), share = std::clamp(desaturation, 0.f, 1.f);
    return { GmVec4{ A * light * light, B * light, B * C * light, scale * (1 - share) },
             { D * E, D * F, E / F, scale * share / 3 } };
}

std::array<float, 256> STmFilmCurve::GetInverseLookup() const
{
    constexpr u32 kMaxSteps = 64;
    const float scale = GetOutScale();
    float brightest = 0.5f;
    // Finds an upper end for the bisection. The negated test also goes on after a NaN, and 64
    // steps end near 9e10, still finite.
    for (u32 i = 0; i < kMaxSteps && !(scale * GetUnscaled(brightest) >= 1); ++i) brightest *= 1.5f;

    std::array<float, 256> lookup;
    lookup[0] = 0;
    for (u32 value = 1; value < lookup.size(); ++value) {
        const float wanted = SrgbByteToLinear(u8(value));
        float low = 0, high = brightest, middle = 0;
        for (u32 i = 0; i < kMaxSteps; ++i) {
            middle = (low + high) / 2;
            // No float lies between the two ends any more.
            if (middle == low || middle == high) break;
            (scale * GetUnscaled(middle) < wanted ? low : high) = middle;
        }
        lookup[value] = middle;
    }
    return lookup;
}
