/*
 * Gives birth to particles that are drawn as single points, and draws them as sprites or beams.
 * WriteParticle fills a slot from the sub model and the emitter's state, and AttachParticle then
 * ties it to its emitter if the model asks for that. Sprites are evaluated afresh from birth
 * values and age in each frame, so drawing changes no particle and frames may be skipped. The
 * derived groups empty their visual first and then refill it.
 */
#include "core/gm/gm_random.h"
#include "curve/gradient.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/shading/shader.h"
#include "scene/particles/group_kinds.h"

#include <algorithm>

using CSubModel = CPlugParticleEmitterSubModel;

// The result carries no opacity, which WriteParticle sets separately. Only RandomConstantColor
// takes a random point of the gradient; other modes start at 0 and draw no number from the seed.
GmColor SSceneParticlePoints::ChooseColorAtBirth(const SSceneParticleEmitterState& state, u32* seed) const
{
    const CSubModel& model = *m_Model;
    if (model.ColorIsEmitterHue00) return ParticleGetHueCode(state.Hue);
    const bool isRandom = model.ColorGradientUse == CSubModel::EColorGradientUse::RandomConstantColor;
    const GmColor drawn = model.ColorGradient->Evaluate(isRandom ? GmRandRealSeeded(seed, 0, 1) : 0);
    GmColor color{ drawn.r * state.Color.r, drawn.g * state.Color.g, drawn.b * state.Color.b };
    if (model.ColorUseEmitterHue) color = ParticleSetHue(color, state.Hue);
    const float strength = model.ColorBirthUseIntensity ? state.Intensity : 1;
    return { color.r * strength, color.g * strength, color.b * strength };
}

// The random draws share one seed, so their order is part of the result: moving, adding or
// removing one changes the values after it. Returns the time of death.
u32 SSceneParticlePoints::WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed)
{
    const CSubModel& model = *m_Model;
    // Clears the reused slot, including the emitter location of its former particle, which would
    // otherwise still place the new one.
    SSceneParticle& particle = m_Particles[slot] = {};
    static_cast<SSceneParticleLife&>(particle) = ParticleRandomLife(model, time, seed);
    const SMotionEmission birth = SampleBirth(state, seed);
    particle.Motion.Position = birth.Loc.Transl;
    particle.Motion.Velocity = birth.Vel;

    if (const float scale = model.SizeBirthEmissionZoneScale; model.SizeBirthUseEmissionZone)
        particle.SizeAtBirth = { birth.HalfSize.x * scale, birth.HalfSize.y * scale };
    else {
        const float size = ParticleVary(seed, model.SizeBirth, model.SizeBirthVariation);
        // The drawn size is the height. A size of 2 with a ratio of 0.5 gives a sprite 1 wide and
        // 2 high.
        particle.SizeAtBirth = { size * model.SizeBirthRatioXY, size };
    }
    if (model.SizeBirthUseIntensity)
        particle.SizeAtBirth = { particle.SizeAtBirth.x * state.Intensity, particle.SizeAtBirth.y * state.Intensity };

    const float roll = model.SplashModel ? model.SplashModel->Roll : 0,
                rollVariation = model.SplashModel ? model.SplashModel->RollVariation : 0;
    // The model gives degrees, so 90 becomes about 1.571. Without a splash model the generator is
    // still called, with the range 0 to 0.
    particle.Roll = (roll + GmRandRealSeeded(seed, -rollVariation, rollVariation)) * (kPi / 180);
    particle.RollSpeed = ParticleVary(seed, model.RollSpeedBirth, model.RollSpeedBirthVariation);
    particle.Motion.Acceleration = ParticleRandomAcceleration(model, seed);
    particle.Motion.Friction = ParticleFrictionAtBirth(model, state.Intensity, seed);
    particle.EmitterHue = state.Hue;
    particle.GivenLighting = state.GivenLighting;
    particle.ColorAtBirth = ChooseColorAtBirth(state, seed);
    particle.OpacityAtBirth = ParticleVary(seed, model.TransparencyBirth, model.TransparencyBirthVariation);
    if (model.TransparencyBirthUseIntensity) particle.OpacityAtBirth *= state.Intensity;

    using enum CSubModel::ETextureAtlas;
    // For an atlas with 4 images, this asks for a number from 0 to 3.
    if (model.TextureAtlas == Random || model.TextureAtlas == AnimatedRandom)
        particle.AtlasBase = GmRandIntSeeded(seed, 0, s32(model.TextureAtlasCount) - 1);
    else if (model.TextureAtlas != CSubModel::ETextureAtlas::None)
        particle.AtlasBase = s32(model.TextureAtlasFixedIndex);
    return particle.Death;
}

// Must follow WriteParticle, which clears the slot and sets a world position. The position becomes
// relative: born at x = 1 on an emitter at 1, it is stored as 0 and drawn at 9 once the emitter is
// there. The emitter must outlive the particle, because its address is kept.
void SSceneParticlePoints::AttachParticle(u32 slot, SSceneParticleLink& link)
{
    if (!m_Model->RelativeToEmitter) return;
    SSceneParticle& particle = m_Particles[slot];
    particle.EmitterLocation = &link.Emitter.Loc;
    particle.Motion.Position.InverseTransform(link.Emitter.Loc);
}

// A null location means that the position is already in world space.
static GmVec3 PlaceInWorld(GmVec3 position, const GmIso4* emitterLocation)
{
    return emitterLocation ? position.MultIso4(*emitterLocation) : position;
}

static GmVec4 GetColorAtBirth(const SSceneParticle& particle)
{
    return { particle.ColorAtBirth.r, particle.ColorAtBirth.g, particle.ColorAtBirth.b, particle.OpacityAtBirth };
}

SSceneParticlePoints::SLook SSceneParticlePoints::GetLookAtBirth(const SSceneParticle& particle) const
{
    return { PlaceInWorld(particle.Motion.Position, particle.EmitterLocation), particle.SizeAtBirth, particle.Roll,
             GetColorAtBirth(particle), particle.AtlasBase };
}

// The age is in milliseconds and the ratio is the part of the life that has passed. Motion and
// roll start from their birth values, so no rounding errors build up over the frames.
SSceneParticlePoints::SLook SSceneParticlePoints::GetLook(const SSceneParticle& particle, u32 age, float ratio) const
{
    const float seconds = float(age) / 1000;
    return { PlaceInWorld(particle.Motion.At(seconds).Position, particle.EmitterLocation),
             ParticleEvalSize(*m_Model, particle.SizeAtBirth, ratio), particle.Roll + particle.RollSpeed * seconds,
             ParticleEvalColor(*m_Model, particle.ColorAtBirth, particle.EmitterHue, particle.OpacityAtBirth, ratio),
             ParticleAtlasIndex(*m_Model, age, particle.AtlasBase) };
}

void SSceneParticlePoints::ShowAndLight(const SSceneParticle& particle, const SLook& look, float ratio)
{
    Show(particle, look);
    GrowBox(look.Position);
    AddLight(look.Position, look.Color, particle.EmitterHue, ratio);
}

u32 SSceneParticlePoints::DrawParticles(u32 time)
{
    if (HasOneParticlePerEmitter()) {
        // The age follows from the clock alone, so these particles run in step: with a period of
        // 1000, time 2500 gives age 500 and ratio 0.5. A period of 0 means no ageing and must not
        // reach the division.
        const u32 period = m_Model->LifePeriodMs_OnePart, age = period ? time % period : 0;
        const float ratio = period ? float(age) / float(period) : 0;
        for (const SSceneParticle& particle : GetOnePerEmitterParticles())
            ShowAndLight(particle, period ? GetLook(particle, age, ratio) : GetLookAtBirth(particle), ratio);
        return m_OnePerEmitterParticleCount;
    }
    u32 count = 0;
    for (const SSceneParticle& particle : m_Particles) {
        // Dead particles keep their slots until they are overwritten, so they have to be skipped
        // here.
        if (!particle.IsAlive(time)) continue;
        const float ratio = particle.GetRatio(time);
        ShowAndLight(particle, GetLook(particle, time - particle.Birth, ratio), ratio);
        ++count;
    }
    return count;
}

void SetUpParticleSprites(CPlugVisualSprite& sprites, const CSubModel& model)
{
    // The flags are read, changed and written back, so that the others keep their values.
    CPlugSpriteParam::SFlags flags = sprites.GetSpriteParam().GetFlags();
    flags.RenderMode = CPlugSpriteParam::RotatedQuad;
    flags.SortBackToFront = model.SortSprites;
    sprites.GetSpriteParam().SetFlags(flags);
    if (model.TextureAtlas != CSubModel::ETextureAtlas::None)
        sprites.SetAtlasGrid(model.TextureAtlasDimX, model.TextureAtlasDimY);
    sprites.SetVertexCount(model.MaxParticleCount);
}

SSceneParticleSprites::SSceneParticleSprites(CSubModel& model, u32 seed)
    : SSceneParticlePoints(model, seed), m_Sprites(*new CPlugVisualSprite)
{
    constexpr u32 kPosTwoTexCoords = 6; // the shader's number for sprites with two texture coordinates
    SetVisual(m_Sprites);
    SetUpParticleSprites(m_Sprites, model);
    m_HasGivenLighting = model.Shader && model.Shader->RenderFlags2.Sprite == kPosTwoTexCoords;
}

void SSceneParticleSprites::Show(const SSceneParticle& particle, const SLook& look)
{
    // A sprite takes its height and the ratio of width to height. A height of 0 would divide by
    // zero, so the ratio is then 1.
    const float ratio = look.Size.y != 0 ? look.Size.x / look.Size.y : 1;
    m_Sprites.AddSprite({ look.Position, look.Size.y, look.Color, look.Roll, ratio, look.AtlasIndex });
    // One entry per sprite, in the same order, so that entry i belongs to sprite i. DrawParticles
    // therefore empties both lists together.
    if (m_HasGivenLighting) m_Sprites.SecondTexCoords.push_back(particle.GivenLighting);
}

u32 SSceneParticleSprites::DrawParticles(u32 time)
{
    m_Sprites.GetSpriteParam().PivotPoint = m_Model->SpritePivotPoint;
    m_Sprites.SetVertexCount(0);
    m_Sprites.SecondTexCoords.clear();
    return SSceneParticlePoints::DrawParticles(time);
}

SSceneParticleBeams::SSceneParticleBeams(CSubModel& model, u32 seed)
    : SSceneParticlePoints(model, seed), m_Lines(*new CPlugVisualIndexedLines)
{
    SetVisual(m_Lines);
    m_Lines.SetIndexMode(1);
    m_Lines.AddTexCoordLayer();
    m_Lines.SetUseVertexColor(model.Shader &&
                              model.Shader->GetVertexRequirements() & VertexFormatBit(EPlugVertexUsage::Color0));
}

// Draws only groups with one particle per emitter and no period. Others get an empty mesh and the
// count 0.
u32 SSceneParticleBeams::DrawParticles(u32)
{
    m_Lines.SetVertexCount(0);
    m_Lines.GetIndices().clear();
    u32 count = 0;
    if (HasOneParticlePerEmitter() && !m_Model->LifePeriodMs_OnePart)
        for (const SSceneParticle& particle : GetOnePerEmitterParticles()) {
            GmVec3 direction = particle.Motion.Velocity;
            // A particle without velocity has no direction, so it gets no beam and isn't counted.
            if (!direction.Normalize()) continue;
            direction *= m_Model->BeamLengthMax;
            const GmVec3 head = PlaceInWorld(particle.Motion.Position, particle.EmitterLocation),
                         tail = PlaceInWorld(particle.Motion.Position - direction, particle.EmitterLocation);
            const GmVec4 color = GetColorAtBirth(particle);
            m_Lines.AddLineEx({ tail, color, m_Model->SizeBirth, 0 }, { head, color, m_Model->SizeBirth, 1 });
            GrowBox(head);
            GrowBox(tail);
            AddLight(head, color, particle.EmitterHue, 0);
            ++count;
        }
    // Also needed when no beam was added, so that the lines of the previous frame disappear.
    m_Lines.MarkChanged();
    m_Lines.MarkIndexationChanged();
    return count;
}
