/*
 * Mixes sets of colour settings and turns the result into three rows of weights, each with an
 * offset, and a power for the contrast. Sets are summed as differences from a neutral one, so the
 * sum can leave the valid ranges until Clamp is called.
 */
#include "scene/effects/colour/color_params.h"

#include "core/archive_fields.h"

#include <algorithm>

namespace {

constexpr float GmColor::*kComponents[] = { &GmColor::r, &GmColor::g, &GmColor::b };

GmMat3 GetHueTurn(float turns) // turns colours about the line from black to white, which leaves greys as they are
{
    // A quaternion takes half the angle, so pi stands for a full turn. Dividing by the root of 3
    // gives the axis unit length.
    const float angle = kPi * turns, axis = std::sin(angle) / std::sqrt(3.f);
    return GmMat3().SetFromQuat({ std::cos(angle), axis, axis, axis });
}

GmMat3 GetSaturation(float saturation)
{
    // Each row sums to 1, so greys stay as they are. At -1, all entries are 1/3, which gives grey,
    // and at 0.5, they are 2 and -0.5.
    const float diagonal = saturation > 0 ? 1 + 2 * saturation : 1 + saturation * 2 / 3;
    const float other = saturation > 0 ? -saturation : -saturation / 3;
    return { diagonal, other, other, other, diagonal, other, other, other, diagonal };
}

} // namespace

SSceneFxColorParams& SSceneFxColorParams::BlendFromIdentity(const SSceneFxColorParams& source, float share)
{
    SSceneFxColorParams none;
    // AddFromIdentity adds to Blend, so it has to start from zero.
    none.Blend = {};
    return *this = none.AddFromIdentity(source, share);
}

SSceneFxColorParams& SSceneFxColorParams::AddFromIdentity(const SSceneFxColorParams& source, float share)
{
    InverseRGB += share * source.InverseRGB;
    Hue += share * source.Hue;
    Saturation += share * source.Saturation;
    Brightness += share * source.Brightness;
    Contrast += share * source.Contrast;
    BlendAlpha += share * source.BlendAlpha;
    for (const auto component : kComponents) {
        // Modulate is neutral at 1, not 0: half of 0.6 adds -0.2.
        Modulate.*component += share * (source.Modulate.*component - 1);
        Blend.*component += share * source.Blend.*component;
    }
    return *this;
}

void SSceneFxColorParams::Clamp()
{
    // Hue is cyclic, so it wraps: 1.25 becomes 0.25 and -0.25 becomes 0.75.
    Hue -= std::floor(Hue);
    for (float* value : { &Saturation, &Brightness, &Contrast }) *value = std::clamp(*value, -1.f, 1.f);
    for (float* value : { &InverseRGB, &BlendAlpha }) *value = std::clamp(*value, 0.f, 1.f);
    for (GmColor* color : { &Modulate, &Blend })
        for (const auto component : kComponents) color->*component = std::clamp(color->*component, 0.f, 1.f);
}

void SSceneFxColorParams::Archive(CClassicArchive& archive)
{
    DoFields(archive, InverseRGB, Hue, Saturation, Brightness, Contrast, Modulate, Blend, BlendAlpha);
}

SFxColorTransform ComputeColorTransform(const SSceneFxColorParams& params, float intensity)
{
    // After Transpose, each axis holds the shares of the old red, green and blue in one new component.
    const GmMat3 hue = GmMat3().SetInterpolated({}, GetHueTurn(params.Hue), intensity);
    const GmMat3 colors = GmMat3(hue).MultLeft(GetSaturation(intensity * params.Saturation)).Transpose();
    const GmVec3 inputs[] = { colors.GetAxisX(), colors.GetAxisY(), colors.GetAxisZ() };

    const float brightness = intensity * params.Brightness, alpha = intensity * params.BlendAlpha;
    // Makes room for the offset below: a brightness of 0.5 halves the colour and adds 0.5, so
    // white stays 1.
    const float scale = (1 - alpha) * (1 - std::fabs(brightness));
    const float inverse = intensity * params.InverseRGB;
    SFxColorTransform result;
    for (u32 i = 0; i < 3; ++i) {
        const auto component = kComponents[i];
        const GmVec3 row = inputs[i] * (scale * (1 + intensity * (params.Modulate.*component - 1)));
        const float offset = std::max(brightness, 0.f) + alpha * params.Blend.*component;
        // At full inversion, the row is negated and its sum added to the offset, so x becomes 1 -
        // x for a row that sums to 1.
        const GmVec3 kept = row * (1 - 2 * inverse);
        result.Rows[i] = { kept.x, kept.y, kept.z, offset + inverse * (row.x + row.y + row.z) };
    }

    const float contrast = intensity * params.Contrast;
    // Contrasts of -0.5, 0 and 0.5 give powers of 0.5, 1 and 2. From 1 on, a fixed power avoids
    // the division by 0.
    const float power = contrast < 0 ? 1 + contrast : contrast < 1 ? 1 / (1 - contrast) : 127;
    result.Contrast = { power, power, power, 1 };
    return result;
}
