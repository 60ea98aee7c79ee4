/*
 * Changes the colours of the scene's picture as the block's keys demand. Apply blends the two
 * neighbouring keys and copies the result to the colour effect, with one set of values for the
 * picture and another for distant things. The four chunks share one reading routine,
 * SMediaColorsKey::Archive, which gets the chunk's number as its layout.
 */
#include "game/clips/blocks/fx_colors.h"

#include "core/chunk_rows.h"
#include "scene/effects/colour/colors.h"

#include <bit>

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockFxColors) = {
    .ClassId = 0x03080000,
    .Factory = MwNew<CGameCtnMediaBlockFxColors>,
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveKeys(archive, 0u))},
        {0x001, kReadOnly, RUNS(it.ArchiveKeys(archive, 1u))},
        {0x002, kReadOnly, RUNS(it.ArchiveKeys(archive, 2u))},
        {0x003, kSaved, RUNS(it.ArchiveKeys(archive, 3u))},
    },
};
// clang-format on

static SSceneFxColorParams BlendColors(const SSceneFxColorParams& a, const SSceneFxColorParams& b, float t)
{
    using FValues = std::array<float, sizeof(SSceneFxColorParams) / sizeof(float)>;
    // Treats the struct as a plain row of floats, so that each member is blended alike. This holds
    // only while SSceneFxColorParams consists of nothing but floats: an integer or a flag in it
    // would be blended as if its bits were a float.
    FValues values = std::bit_cast<FValues>(a);
    const FValues others = std::bit_cast<FValues>(b);
    for (size_t i = 0; i < values.size(); ++i) values[i] = values[i] * (1 - t) + others[i] * t;
    return std::bit_cast<SSceneFxColorParams>(values);
}

void SMediaColorsKey::SetInterpolated(const SMediaColorsKey& a, const SMediaColorsKey& b, float t)
{
    using K = SMediaColorsKey;
    // Time is not blended here. The two colour structs need BlendColors, since they are blended
    // float by float.
    BlendMembers<&K::Intensity, &K::FarIntensity, &K::FarStartZ, &K::FarStopZ>(*this, a, b, t);
    Colors = BlendColors(a.Colors, b.Colors, t);
    FarColors = BlendColors(a.FarColors, b.FarColors, t);
}

void SMediaColorsKey::Archive(CClassicArchive& archive, u32 layout)
{
    // The order of these calls is the order in the file. What a layout lacks is not touched, so a
    // new key keeps its defaults there, such as an intensity of 1 in layout 0.
    DoFields(archive, Time);
    if (layout >= 1) DoFields(archive, Intensity);
    if (layout >= 3) DoFields(archive, FarIntensity, FarStartZ, FarStopZ);
    // Layouts 0 and 1 hold only the first eight of the twelve floats, so these members are named
    // one by one.
    if (layout >= 2)
        DoFields(archive, Colors);
    else
        DoFields(archive, Colors.InverseRGB, Colors.Hue, Colors.Saturation, Colors.Brightness, Colors.Contrast,
                 Colors.Modulate);
    if (layout >= 3) DoFields(archive, FarColors);
}

void CGameCtnMediaBlockFxColors::Apply(const SMediaBlockTime& time)
{
    Super::Apply(time);
    if (!GetSceneFx()) return;
    auto& fx = static_cast<CSceneFxColors&>(*GetSceneFx());
    const SMediaColorsKey key = GetKeyAt(time.Time);
    fx.UserIntensity = key.Intensity;
    fx.UserParams = key.Colors;
    fx.FarParams = key.FarColors;
    fx.ZFarIntensity = key.FarIntensity;
    fx.ParamZFar_StartZ = key.FarStartZ;
    fx.ParamZFar_StopZ = key.FarStopZ;
}

void CGameCtnMediaBlockFxColors::OnSwitchOff()
{
    Super::OnSwitchOff();
    // An intensity of 0 is enough to end the effect of the block. The other values may stay, as
    // Apply sets them all again.
    if (CSceneFx* const fx = GetSceneFx()) static_cast<CSceneFxColors&>(*fx).UserIntensity = 0;
}
