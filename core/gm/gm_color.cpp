/*
 * Converts colours between linear light and sRGB, and between RGB and two hue-based forms. Whole
 * colours go through the exact curves, while bytes go through tables that are filled from the same
 * curves on first use. HueOf serves both conversions to hue, and a hue of 0 to 1 is one full turn.
 * The setters build the new value in full before they assign it, so a colour can be converted in
 * place.
 */
#include "core/gm/gm_color.h"

#include "core/gm/gm.h"
#include "core/gm/gm_real.h"

#include <algorithm>

float SrgbToLinear(float c) { return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f); }
float LinearToSrgb(float c) { return c <= 0.0031308f ? c * 12.92f : 1.055f * std::pow(c, 0.41666669f) - 0.055f; }

float SrgbByteToLinear(u8 c)
{
    static const auto s_Table = [] {
        std::array<float, 256> table;
        for (u32 i = 0; i < 256; ++i) table[i] = SrgbToLinear(float(i) / 255);
        return table;
    }();
    return s_Table[c];
}

u8 LinearToSrgbByte(float c)
{
    static const auto s_Table = [] {
        std::array<u8, 4096> table;
        for (u32 i = 0; i < 4096; ++i) table[i] = u8(std::floor(255 * LinearToSrgb(float(i) / 4095) + 0.5f));
        return table;
    }();
    // The index is rounded down, and the clamp keeps it in the table: 2.0 takes the last entry,
    // 255.
    return s_Table[u32(ClampReal(c, 0, 1) * 4095)];
}

GmColor& GmColor::SetLinearFromSrgb(const GmColor& srgb)
{
    return *this = { SrgbToLinear(srgb.r), SrgbToLinear(srgb.g), SrgbToLinear(srgb.b) };
}

GmColor& GmColor::SetSrgbFromLinear(const GmColor& linear)
{
    return *this = { LinearToSrgb(linear.r), LinearToSrgb(linear.g), LinearToSrgb(linear.b) };
}

GmColor& GmColor::SetFromSrgbBytesBgr(const std::array<u8, 3>& bytes)
{
    return *this = { SrgbByteToLinear(bytes[2]), SrgbByteToLinear(bytes[1]), SrgbByteToLinear(bytes[0]) };
}

std::array<u8, 3> GmColor::GetSrgbBytesBgr() const
{
    return { LinearToSrgbByte(b), LinearToSrgbByte(g), LinearToSrgbByte(r) };
}

// Measures the hue in sixths of a turn from red, then scales it to 0 to 1. `range` must not be 0.
// For (1, 0, 0.5) the first step gives -0.5, which wraps to about 0.917.
static float HueOf(const GmColor& c, float max, float range)
{
    const float hue = RealsAreNearlyEqual(c.r, max)   ? (c.g - c.b) / range
                      : RealsAreNearlyEqual(c.g, max) ? (c.b - c.r) / range + 2
                                                      : (c.r - c.g) / range + 4;
    return hue < 0 ? hue / 6 + 1 : hue / 6;
}

GmVec3& GmVec3::SetHsvFromRgb(const GmColor& rgb)
{
    const float max = std::max({ rgb.r, rgb.g, rgb.b }), min = std::min({ rgb.r, rgb.g, rgb.b });
    const float saturation = RealsAreNearlyEqual(max, 0) ? 0 : (max - min) / max;
    const bool isGrey = RealsAreNearlyEqual(saturation, 0);
    // Grey has no hue, so it gets 0.5, and HueOf never divides by a range near 0.
    return *this = { isGrey ? 0.5f : HueOf(rgb, max, max - min), saturation, max };
}

GmVec3& GmVec3::SetHslFromRgb(const GmColor& rgb)
{
    const float max = std::max({ rgb.r, rgb.g, rgb.b }), min = std::min({ rgb.r, rgb.g, rgb.b });
    const float lightness = (max + min) / 2;
    if (RealsAreNearlyEqual(min, max)) return *this = { 0.5f, 0, lightness };
    const float saturation = (max - min) / (lightness <= 0.5f ? max + min : 2 - max - min);
    return *this = { HueOf(rgb, max, max - min), saturation, lightness };
}

GmColor& GmColor::SetRgbFromHsv(const GmVec3& hsv)
{
    const auto [h, s, v] = hsv;
    if (RealsAreNearlyEqual(s, 0)) return *this = { v, v, v };
    const float x = RealsAreNearlyEqual(h, 1) ? 0 : h * 6;
    // This rounds x down, except that an odd whole x falls into the sector below with f = 1. The
    // colour is the same either way: hue 0.5 gives x = 3, and sectors 2 and 3 both yield {p, v,
    // v}.
    const float sector = std::nearbyint(x - 0.5f), f = x - sector;
    // A NaN hue also fails this test and leaves the colour unchanged.
    if (!(sector >= 0 && sector <= 5)) return *this;
    const float p = v * (1 - s), q = v * (1 - s * f), t = v * (1 - s * (1 - f));
    const GmColor sectors[] = { { v, t, p }, { q, v, p }, { p, v, t }, { p, q, v }, { t, p, v }, { v, p, q } };
    return *this = sectors[u32(sector)];
}

// Follows one channel round the circle: up from p to q in the first sixth, level until one half,
// down to p by two thirds. It wraps by one turn at most, so the hue must lie from 0 to 1.
static float HueToRgb(float p, float q, float t)
{
    if (t > 1) t -= 1;
    if (t < 0) t += 1;
    if (t < 0.16666667f) return p + (q - p) * 6 * t;
    if (t < 0.5f) return q;
    return t < 0.6666667f ? p + (q - p) * (0.6666667f - t) * 6 : p;
}

GmColor& GmColor::SetRgbFromHsl(const GmVec3& hsl)
{
    const auto [h, s, l] = hsl;
    if (RealsAreNearlyEqual(s, 0)) return *this = { l, l, l };
    const float q = l <= 0.5f ? l * (1 + s) : l + s - l * s, p = 2 * l - q;
    return *this = { HueToRgb(p, q, h + 1.0f / 3), HueToRgb(p, q, h), HueToRgb(p, q, h - 1.0f / 3) };
}
