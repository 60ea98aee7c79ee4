/*
 * Loads and saves ball lights, keeps their radii in step, and turns their settings into the four
 * numbers of the attenuation. Radius leads: UpdateRadii derives from it each radius whose custom
 * bit is off, after a load and after the setters. Older chunks store factors for a radius of 1,
 * which ReadOldFactors scales by Radius, so Radius has to be read first. ComputeAttenuation then
 * divides by the radius again and picks the formula by AttenuationType.
 */
#include "gx/light_ball.h"

#include "core/archive.h"
#include "core/bits.h"
#include "core/gm/gm_real.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(GxLightBall) = {
    .ClassId = 0x04002000,
    .Factory = MwNew<GxLightBall>,
    .Members = {
        FIELD(AmbientRGB),
        FIELD(Radius, .Min = 0.01, .Max = 50, SET(SetRadius)),
        BITS(CustomRadiusSpecular, BallFlags),
        FIELD(RadiusSpecular, .Min = 0.01, .Max = 50, SET(SetOwnRadius<&Self::RadiusSpecular>)),
        BITS(CustomRadiusIndex, BallFlags),
        FIELD(RadiusIndex, .Min = 0.01, .Max = 50, SET(SetOwnRadius<&Self::RadiusIndex>)),
        BITS(CustomRadiusShadow, BallFlags),
        FIELD(RadiusShadow, .Min = 0.01, .Max = 50, SET(SetOwnRadius<&Self::RadiusShadow>)),
        BITS(CustomRadiusFlare, BallFlags),
        FIELD(RadiusFlare, .Min = 0.01, .Max = 50, SET(SetOwnRadius<&Self::RadiusFlare>)),
        FIELD(EmittingRadius),
        FIELD(EmittingCylinderLenZ),
        BITS(AttenuationType, BallFlags),
        BITS(TweakHN2, BallFlags),
        FIELD(AttHTnLR, .Access = kRead, .Min = 0, .Max = 10),
        FIELD(AttHTnLR2, .Access = kRead, .Min = 0, .Max = 10),
        FIELD(AttHyper2DerivAt0, .Min = -5, .Max = 0),
        FIELD(AttHyper2Tension, .Min = 0, .Max = 1),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.Radius);
            light.ReadOldFactors(archive);
        }},
        {0x001, kReadOnly, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.Radius);
            light.ReadOldFactors(archive);
            archive.DoReal(&light.EmittingRadius);
        }},
        {0x002, kReadOnly, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.Radius);
            light.ReadOldFactors(archive);
            archive.DoReal(&light.EmittingRadius);
            light.AmbientRGB.Archive(archive);
            // This layout has no specular radius of its own.
            light.RadiusSpecular = light.Radius;
        }},
        {0x003, kReadOnly, [](Self& light, CClassicArchive& archive) {
            archive.DoReal(&light.Radius);
            archive.DoReal(&light.RadiusSpecular);
            archive.DoReal(&light.EmittingRadius);
            light.ReadOldFactors(archive);
            light.AmbientRGB.Archive(archive);
            // This layout has no custom bit, so a differing specular radius has to set it.
            // Otherwise UpdateRadii would replace that radius with Radius.
            if (!RealsAreNearlyEqual(light.RadiusSpecular, light.Radius)) light.BallFlags.CustomRadiusSpecular = true;
        }},
        {0x004, kReadOnly, [](Self& light, CClassicArchive& archive) {
            light.ReadOldRadii(archive, false);
            // The layout has no flare radius. With the bit off, UpdateRadii makes it 4 * Radius.
            light.BallFlags.CustomRadiusFlare = false;
            // HyperTnL is the type that uses the factors read above. This has to follow
            // ReadOldRadii, which reads the whole flag word.
            light.BallFlags.AttenuationType = HyperTnL;
        }},
        {0x005, kReadOnly, [](Self& light, CClassicArchive& archive) {
            light.ReadOldRadii(archive, true);
            light.BallFlags.AttenuationType = HyperTnL;
        }},
        {0x006, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ReadOldRadii(archive, true); }},
        {0x007, kReadOnly, [](Self& light, CClassicArchive& archive) { light.ArchiveBall(archive, false); }},
        {0x008, kSaved, [](Self& light, CClassicArchive& archive) { light.ArchiveBall(archive, true); }},
        {0x009, kSaved, [](Self& light, CClassicArchive& archive) { archive.DoReal(&light.RadiusIndex); }},
        {0x00A, kSaved, [](Self& light, CClassicArchive& archive) { archive.DoReal(&light.AttHdrFactor); }},
    },
};
// clang-format on

void GxLightBall::ArchiveBall(CClassicArchive& archive, bool hasCylinder)
{
    // Shared by chunks 0x007 and 0x008, which differ only in the cylinder length. RadiusIndex and
    // AttHdrFactor have chunks of their own. The two factors are stored already scaled by the
    // radius, unlike in older chunks.
    DoBits(archive, &BallFlags);
    for (float* radius : { &Radius, &RadiusSpecular, &RadiusShadow, &RadiusFlare, &EmittingRadius })
        archive.DoReal(radius);
    if (hasCylinder) archive.DoReal(&EmittingCylinderLenZ);
    archive.DoReal(&AttHTnLR);
    archive.DoReal(&AttHTnLR2);
    AmbientRGB.Archive(archive);
    archive.DoReal(&AttHyper2DerivAt0);
    archive.DoReal(&AttHyper2Tension);
}

void GxLightBall::ReadOldRadii(CClassicArchive& archive, bool hasFlare)
{
    DoBits(archive, &BallFlags);
    for (float* radius : { &Radius, &RadiusSpecular, &RadiusShadow }) archive.DoReal(radius);
    if (hasFlare) archive.DoReal(&RadiusFlare);
    archive.DoReal(&EmittingRadius);
    ReadOldFactors(archive);
    AmbientRGB.Archive(archive);
}

// Reads the two factors of the attenuation, which older files store for a radius of 1. A file without factors stores -1
// in their place.
void GxLightBall::ReadOldFactors(CClassicArchive& archive)
{
    float factor = -1, factor2 = -1;
    archive.DoReal(&factor);
    archive.DoReal(&factor2);
    // Written as a negation so that NaN is rejected too. Both numbers have been read by now, so
    // the archive is past them even if the light keeps its present factors.
    if (!(factor > -0.5f)) return;
    // With a Radius of 10, factors 2 and 3 become 20 and 300. ComputeAttenuation turns them back
    // into 2 and 3.
    AttHTnLR = factor * Radius;
    AttHTnLR2 = factor2 * Radius * Radius;
}

void GxLightBall::OnArchiveRead()
{
    // Loaded lights do not keep the two inverse square tweaks; those work only when set after
    // loading.
    if (BallFlags.TweakHN2 == InverseSquare || BallFlags.TweakHN2 == InverseSquareLessK)
        BallFlags.TweakHN2 = IntensToDerivAt0;
    // Needs all radii and custom bits to be read already. A stored radius whose bit is off is
    // overwritten.
    UpdateRadii();
}

void GxLightBall::ResetToDefaults()
{
    GxLightPoint::ResetToDefaults();
    // Radii with a custom bit keep their values, apart from the specular one. The flare radius
    // becomes 8 if it is not custom.
    SetRadius(2);
    SetHTnLAttenuation(20, 0);
}

void GxLightBall::SetRadius(float radius)
{
    Radius = RadiusSpecular = radius;
    UpdateRadii();
}

// Has to run after each change of Radius or of a custom bit. Switching a bit off loses the radius
// that the light had of its own.
void GxLightBall::UpdateRadii()
{
    if (!BallFlags.CustomRadiusSpecular) RadiusSpecular = Radius;
    if (!BallFlags.CustomRadiusIndex) RadiusIndex = Radius;
    if (!BallFlags.CustomRadiusShadow) RadiusShadow = Radius;
    if (!BallFlags.CustomRadiusFlare) RadiusFlare = 4 * Radius;
}

void GxLightBall::SetHTnLAttenuation(float lr, float lr2)
{
    // With the limit as the first argument, std::max turns NaN into 0 as well as negative numbers.
    AttHTnLR = std::max(0.f, lr);
    AttHTnLR2 = std::max(0.f, lr2);
}

// Replaces a radius of 0, which files and tools may give, because the code divides by it.
static float AsDivisor(float radius) { return std::fabs(radius) < 1e-5f ? 1e-5f : radius; }

GmVec4 GxLightBall::ComputeAttenuation(ERadius which) const
{
    // The shadow and the flare radius play no part here.
    const float r = AsDivisor(which == kDiffuse ? Radius : which == kSpecular ? RadiusSpecular : RadiusIndex);
    switch (BallFlags.AttenuationType) {
    case HyperTnL:
        return { AttHTnLR / r, AttHTnLR2 / r / r, 0, 0 };
    case HyperNorm2:
        return ComputeHyperAttenuation(r, which);
    case HdrRadius:
        return { r * r * AttHdrFactor, 1 / (r * r), 0, 0 };
    default:
        // Serves SquaredRatio, and also the values 4 to 7, which fit into the 3 bits but have no
        // name.
        return { 1 / (r * r), 0, 0, 0 };
    }
}

// Finds a curve 1 / (x + y * d + z * d * d) + w that is 1 at distance 0 and 0 at the radius. With
// the default slope of -1.5, a tension of 0.3 and a radius of 10, the result is about (0.84,
// 0.106, 0.0335, -0.19).
GmVec4 GxLightBall::ComputeHyperAttenuation(float radius, ERadius which) const
{
    // Callers may pass a radius directly. One that ComputeAttenuation has already adjusted passes
    // through unchanged.
    radius = AsDivisor(radius);
    if (BallFlags.TweakHN2 == InverseSquare) return { 0, 0, 1, 0 };
    // The last number moves the curve down so that it reaches 0 at the radius.
    if (BallFlags.TweakHN2 == InverseSquareLessK) return { 0, 0, 1, -1 / (radius * radius) };
    float slope = AttHyper2DerivAt0;
    if (BallFlags.TweakHN2 == IntensToDerivAt0)
        slope *= std::max(1.f, Intensity * (which == kSpecular ? SpecularIntens : DiffuseIntensity));
    // The lower limit matters at a tension of 1: with a `loose` of 0, g would be 1, and 1 - g is a
    // divisor below.
    const float loose = std::clamp(1 - AttHyper2Tension, 0.05f, 1.f);
    float g = loose * loose * loose * loose / std::min(slope, -1e-5f) + 1;
    // g is 0 if, for example, the tension is 0 and the slope is -1, and the last number divides by
    // g.
    if (std::fabs(g) < 1e-5f) g = 1e-5f;
    const float h = -g * g * slope;
    return { g, h / radius, (g * g / (1 - g) - h) / radius / radius, (g - 1) / g };
}
