/*
 * Moves smoke particles through air that is set swirling by vortex filaments, which are chains of
 * points. In a step, MoveVortexGroupsOneStep gathers the segments of the living filaments of its
 * groups in one field, then moves smoke and filament points by the velocity which that field gives
 * at their place. Filaments thus carry themselves and each other along as well as the smoke. The
 * drawing methods show the state that the last step left.
 */
#include "scene/particles/vortex_groups.h"

#include "curve/keys.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/shader_apply.h"
#include "scene/particles/group_kinds.h"

#include <algorithm>
#include <cmath>

using CSubModel = CPlugParticleEmitterSubModel;

namespace {

// The part of a velocity that a point covers in one step, so the speed of the smoke depends on how
// often steps are made.
constexpr float kStep = 0.025f;

SSceneParticleLife LifeOf(const CSubModel& model, u32 time)
{
    // A life of at least 1 ms keeps death later than birth.
    return { time, time + std::max(model.SimulatedSmokeLifeSpanMs, 1u) };
}

GmVec3 StepFrom(const GmVec3& point, const SSceneVortexField& field, const CSubModel& model)
{
    // Gravity is a steady sinking speed here, not an acceleration: a value of 4 lowers a point by
    // 4 * 0.025 = 0.1 in each step.
    return (field.GetVelocity(point) - GmVec3{ 0, model.SimulatedSmokeGravity, 0 }) * kStep;
}

} // namespace

// Returns the velocity of the air. A filament has no effect beyond its reach, so the segments of distant ones are
// skipped.
GmVec3 SSceneVortexField::GetVelocity(const GmVec3& point) const
{
    GmVec3 velocity;
    // The segments of the filaments lie one after another in a single array, in the order of
    // Filaments. EndSegment is one past a filament's last, so setting `segment` to it also steps
    // over a skipped filament.
    size_t segment = 0;
    for (const SFilament& filament : Filaments) {
        if (SquaredLength(point - filament.Center) <= filament.SquaredReach)
            for (; segment < filament.EndSegment; ++segment) {
                const auto& [middle, swirl, inverseSquaredCore] = Segments[segment];
                const GmVec3 away = point - middle;
                // The swirl fades with the distance measured in cores: one core away the factor is
                // 1 / (2 * 2) = 1/4, three cores away 1 / (10 * 10) = 1/100.
                const float fading = SquaredLength(away) * inverseSquaredCore + 1;
                velocity += Cross(away, swirl) * (1 / (fading * fading));
            }
        segment = filament.EndSegment;
    }
    return velocity;
}

SSceneVortexParticles::SSceneVortexParticles(CSubModel& model, u32 seed)
    : SSceneParticleRing(model, seed), m_Sprites(*new CPlugVisualSprite)
{
    SetVisual(m_Sprites);
    SetUpParticleSprites(m_Sprites, model);
}

u32 SSceneVortexParticles::WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32*)
{
    m_Particles[slot] = { LifeOf(*m_Model, time), state.Loc.Transl, state.Color };
    return m_Particles[slot].Death;
}

void SSceneVortexParticles::MoveOneStep(const SSceneVortexField& field, u32 time)
{
    for (SSceneVortexParticle& particle : m_Particles)
        if (particle.IsAlive(time)) particle.Position += StepFrom(particle.Position, field, *m_Model);
}

u32 SSceneVortexParticles::DrawParticles(u32 time)
{
    m_Sprites.GetSpriteParam().PivotPoint = m_Model->SpritePivotPoint;
    m_Sprites.SetVertexCount(0);
    u32 count = 0;
    for (u32 age = 1; age <= m_Capacity; ++age) { // the newest particles first
        // Adding m_Capacity keeps the unsigned difference from wrapping. With a capacity of 4 and
        // the cursor at 1, the slots come in the order 0, 3, 2, 1.
        const SSceneVortexParticle& particle = m_Particles[(m_Cursor + m_Capacity - age) % m_Capacity];
        if (!particle.IsAlive(time)) continue;
        const auto& [r, g, b] = particle.Color;
        m_Sprites.AddSprite({ .Position = particle.Position, .Color = { r, g, b, 1 } });
        GrowBox(particle.Position);
        ++count;
    }
    return count;
}

void SSceneVortexFilament::UpdateSegments()
{
    // There is one point more than there are segments.
    for (size_t i = 0; i < Segments.size(); ++i) {
        SSegment& segment = Segments[i];
        segment.Middle = (Points[i] + Points[i + 1]) * 0.5f;
        segment.Direction = Points[i] - Points[i + 1];
        // The length has to be taken before Normalize changes the vector.
        const float length = Length(segment.Direction);
        if (!segment.Direction.Normalize()) {
            // A segment without length gets no direction and so causes no swirl. It keeps its old
            // length and core, from which a later stretch is measured.
            segment.Direction = {};
            continue;
        }
        // The square of the core times the length stays the same: a segment that grows from 1 to 4
        // has its core halved. Without movement, a second call changes nothing.
        segment.Core /= std::sqrt(length / segment.Length); // a segment that is stretched gets a thinner core
        segment.Length = length;
    }
}

SSceneVortexFilaments::SSceneVortexFilaments(CSubModel& model, u32 seed)
    : SSceneParticleRing(model, seed), m_Lines(*new CPlugVisualIndexedLines), m_SegmentSprites(*new CPlugVisualSprite)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColor(CPlugShaderGeneric::CopyVertex);
    shader->SetBlend(kBlendAlpha);
    SetVisual(m_Lines);
    SetUpParticleSprites(m_SegmentSprites, model);
    const auto show = [&shader](CPlugTree& tree, CPlugVisual& visual) {
        tree.SetVisual(&visual, shader.Get());
        tree.Flags.TestBBoxVisibility = false;
        visual.SetUseVertexColor(true);
    };
    show(*GetTree(), m_Lines);
    // The lines are the group's own visual, so the sprites need a child in the tree to be shown.
    show(*GetTree()->AddVisualChild(&m_SegmentSprites), m_SegmentSprites);
}

u32 SSceneVortexFilaments::WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32*)
{
    constexpr float kWeight = 10;
    SSceneVortexFilament& filament = m_Particles[slot] = { LifeOf(*m_Model, time), {}, {} };
    // The points start in a row along the world's z axis, 1 apart, whichever way the emitter is
    // turned. UpdateSegments works out the middles and directions from them once AddTo runs.
    for (size_t i = 0; i < filament.Points.size(); ++i)
        filament.Points[i] = state.Loc.Transl + GmVec3{ 0, 0, float(i) };
    for (auto& segment : filament.Segments) segment.Core = m_Model->SimulatedSmokeFilamentBaseStrength * kWeight;
    return filament.Death;
}

void SSceneVortexFilaments::AddTo(SSceneVortexField& field, u32 time)
{
    const float reach = m_Model->SimulatedSmokeInfluenceRadius;
    const CFuncKeysReal* const strengthOverLife = m_Model->SimulatedSmokeFilamentStrengthOverLife.Get();
    for (SSceneVortexFilament& filament : m_Particles) {
        if (!filament.IsAlive(time)) continue;
        // The points have moved since the last step, so the segments must be brought up to date
        // before they are copied to the field.
        filament.UpdateSegments();
        const float strength = strengthOverLife ? strengthOverLife->Evaluate(filament.GetRatio(time)) : 1;
        GmVec3 center;
        for (const auto& [middle, direction, length, core] : filament.Segments) {
            // Keeps the divisor below away from zero: a core of 0 becomes 2/3, while one of 4
            // stays at about 4.002.
            const float smoothed = core + 2 / 3.f * std::exp(-1.5f * core);
            field.Segments.push_back({ middle, direction * (strength / kPi), 1 / (smoothed * smoothed) });
            center += middle / float(filament.Segments.size());
        }
        // This must follow the loop, as the size of Segments now marks the end of this filament's
        // part.
        field.Filaments.push_back({ center, reach * reach, field.Segments.size() });
    }
}

void SSceneVortexFilaments::MoveOneStep(const SSceneVortexField& field, u32 time)
{
    for (SSceneVortexFilament& filament : m_Particles)
        if (filament.IsAlive(time))
            for (GmVec3& point : filament.Points) point += StepFrom(point, field, *m_Model);
}

u32 SSceneVortexFilaments::DrawParticles(u32 time)
{
    constexpr GmVec4 kMagenta{ 1, 0, 1, 1 }, kRed{ 1, 0, 0, 1 };
    m_Lines.SetVertexCount(0);
    m_Lines.GetIndices().clear();
    m_SegmentSprites.SetVertexCount(0);
    u32 count = 0;
    for (const SSceneVortexFilament& filament : m_Particles) {
        if (!filament.IsAlive(time)) continue;
        ++count;
        for (size_t i = 0; i < filament.Segments.size(); ++i) {
            const auto& segment = filament.Segments[i];
            // The logarithm keeps thick cores from covering the view: a core of 0 gives size 0,
            // one of 10 about 2.4.
            m_SegmentSprites.AddSprite(
                { .Position = segment.Middle, .Size = std::log(segment.Core + 1), .Color = kMagenta });
            m_Lines.AddLine(filament.Points[i], filament.Points[i + 1], kRed, 2);
        }
        for (const GmVec3& point : filament.Points) GrowBox(point);
    }
    m_Lines.MarkChanged();
    m_Lines.MarkIndexationChanged();
    return count;
}

void MoveVortexGroupsOneStep(std::span<const std::unique_ptr<SSceneParticleGroup>> groups, u32 time)
{
    // The field holds copies and is complete before anything moves. If groups moved while it was
    // being filled, the result would depend on their order.
    SSceneVortexField field;
    for (const auto& group : groups)
        if (auto* filaments = dynamic_cast<SSceneVortexFilaments*>(group.get())) filaments->AddTo(field, time);
    for (const auto& group : groups)
        if (auto* smoke = dynamic_cast<SSceneVortexParticles*>(group.get()))
            smoke->MoveOneStep(field, time);
        else if (auto* filaments = dynamic_cast<SSceneVortexFilaments*>(group.get()))
            filaments->MoveOneStep(field, time);
}
