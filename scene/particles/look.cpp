/*
 * Turns the curves and settings of a kind of particle into the size, colour, light and atlas cell
 * that one particle has at one moment. The functions keep no state between calls. To change a hue,
 * they convert the colour to hue, saturation and value, replace the first and convert back.
 */
#include "scene/particles/look.h"

#include "curve/envelope.h"
#include "curve/gradient.h"

#include <algorithm>

using CSubModel = CPlugParticleEmitterSubModel;

GmColor ParticleSetHue(const GmColor& color, float hue)
{
    if (hue < 0) return color;
    const GmVec3 hsv = GmVec3().SetHsvFromRgb(color);
    return GmColor().SetRgbFromHsv({ hue, hsv.y, hsv.z });
}

GmVec4 ParticleSetHueFullValue(const GmColor& color, float hue)
{
    const GmVec3 hsv = GmVec3().SetHsvFromRgb(color);
    // A red with value 0.25 becomes full red with 0.25 in the last component.
    const GmColor full = GmColor().SetRgbFromHsv({ hue < 0 ? hsv.x : hue, hsv.y, 1 });
    return { full.r, full.g, full.b, hsv.z };
}

GmColor ParticleGetHueCode(float hue)
{
    // Shifts the hue down by a third and wraps it around: 0.5 gives about 0.167, and 0.2 gives
    // about 0.867.
    const float code = hue - 0.33333334f;
    return { code < 0 ? code + 1 : code, 0, 0 };
}

SSceneParticleSize ParticleEvalSize(const CSubModel& model, SSceneParticleSize atBirth, float ratio)
{
    const float y = model.SizeOverLife->Evaluate(ratio),
                x = model.SizeUseSizeX ? model.SizeXOverLife->Evaluate(ratio) : y;
    return { x * atBirth.x, y * atBirth.y };
}

GmVec4 ParticleEvalColor(const CSubModel& model, const GmColor& atBirth, float hue, float opacity, float ratio)
{
    GmColor color = atBirth;
    // The code replaces the whole colour, so neither the birth colour nor the gradient has an
    // effect here.
    if (model.ColorIsEmitterHue00 && hue >= 0)
        color = ParticleGetHueCode(hue);
    else {
        if (model.ColorGradientUse == CSubModel::EColorGradientUse::ColorOverLife) {
            const GmColor now = model.ColorGradient->Evaluate(ratio);
            color = { now.r * color.r, now.g * color.g, now.b * color.b };
        }
        // Applied after the gradient, whose own hue is therefore lost; its saturation and
        // brightness remain.
        if (model.ColorUseEmitterHue) color = ParticleSetHue(color, hue);
    }
    const float alpha = std::min(std::max(0.f, model.TransparencyOverLife->Evaluate(ratio) * opacity), 1.f);
    const float strength = model.ColorModulateWithTransparency ? alpha : 1;
    return { color.r * strength, color.g * strength, color.b * strength, alpha };
}

CHmsLightArray::SBall ParticleEvalLight(const CSubModel& model, const GmVec3& position, const GmVec4& color, float hue,
                                        float ratio)
{
    CHmsLightArray::SBall ball{ { color.x, color.y, color.z }, position, 1 };
    if (model.LightRadiusOverLife) ball.Radius = model.LightRadiusOverLife->Evaluate(ratio);
    if (model.LightColorOverLife) ball.Color = model.LightColorOverLife->Evaluate(ratio);
    // `color` may already carry the emitter's hue. A colour from LightColorOverLife never does, so
    // it still needs it.
    const bool hasHue = !model.LightColorOverLife && model.ColorUseEmitterHue;
    if (model.LightUseEmitterHue && !hasHue) ball.Color = ParticleSetHue(ball.Color, hue);
    return ball;
}

s32 ParticleAtlasIndex(const CSubModel& model, u32 age, s32 base)
{
    using enum CSubModel::ETextureAtlas;
    const u32 count = model.TextureAtlasCount, period = model.TextureAtlasAnimationPeriodMs;
    // A count or period of zero must stop here, because both are divisors below.
    if ((model.TextureAtlas != AnimatedRandom && model.TextureAtlas != AnimatedSynchro) || !count || !period)
        return base;
    // With 8 frames, a period of 1000 ms and an age of 1250 ms, the frame is 2. A base of 7 then
    // gives index 1, because the sum wraps around.
    const u32 frame = u32(float(count) * (float(age % period) / float(period)));
    const u32 index = (frame + u32(base)) % count, columns = model.TextureAtlasDimX;
    if (!model.TextureAtlasTopToBottom) return s32(index);
    // Mirrors the rows but keeps the column: with 4 columns and 2 rows, index 1 becomes cell 5.
    return columns ? s32((model.TextureAtlasDimY - index / columns - 1) * columns + index % columns) : base;
}
