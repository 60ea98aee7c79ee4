/*
 * Implements two groups whose particles have a body: instances of a solid model, and single
 * triangles that spin as they fly. WriteParticle fills a slot with random values at birth and
 * returns the time of death, while Shatter turns the triangles of a mesh into particles without
 * it. DrawParticles works out each living particle from its age, so a frame does not build on the
 * one before. Positions go to GrowBox, from which the base class makes the bounding box.
 */
#include "core/gm/gm_random.h"
#include "hms/zone.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/visual_triangles.h"
#include "plug/shading/effects/particle_models.h"
#include "scene/particles/group_kinds.h"

#include <algorithm>
#include <cmath>

using CSubModel = CPlugParticleEmitterSubModel;

// Clears the slot first, so nothing of its former particle is left, such as an EmitterLocation.
// The order of the calls that take `seed` decides which random number each value gets.
u32 SSceneParticleSolids::WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed)
{
    SSceneParticleSolid& particle = m_Particles[slot] = {};
    static_cast<SSceneParticleLife&>(particle) = ParticleRandomLife(*m_Model, time, seed);
    const SMotionEmission birth = SampleBirth(state, seed);
    particle.Rotation = birth.Loc;
    particle.Motion.Position = birth.Loc.Transl;
    particle.Motion.Velocity = birth.Vel;
    particle.EmitterHue = state.Hue;
    particle.Motion.Acceleration = ParticleRandomAcceleration(*m_Model, seed);
    particle.Motion.Friction = ParticleFrictionAtBirth(*m_Model, state.Intensity, seed);
    return particle.Death;
}

// Has to run after WriteParticle, because it converts the location written there into the
// emitter's frame. If the emitter stands unturned at x = 10 and the particle at x = 12, the stored
// x is 2. When the emitter has moved to x = 15, DrawParticles puts the particle at x = 17, plus
// its own motion.
void SSceneParticleSolids::AttachParticle(u32 slot, SSceneParticleLink& link)
{
    if (!m_Model->RelativeToEmitter) return;
    SSceneParticleSolid& particle = m_Particles[slot];
    // DrawParticles reads through this pointer as long as the particle lives, so the emitter must
    // stay in memory until then.
    particle.EmitterLocation = &link.Emitter.Loc;
    const GmIso4 relative = GmIso4{ particle.Rotation, particle.Motion.Position }.MultLeftInverse(link.Emitter.Loc);
    particle.Rotation = relative;
    particle.Motion.Position = relative.Transl;
}

u32 SSceneParticleSolids::DrawParticles(u32 time)
{
    CHmsZone* const zone = m_Zone.Get();
    // SetZone sets m_Solid only after it has added the model to the zone, so instances are not
    // appended for a model that the zone does not know.
    if (!m_Solid || !zone) return 0;
    u32 count = 0;
    for (const SSceneParticleSolid& particle : m_Particles) {
        // This test must come before GetRatio. A living particle has Birth <= time < Death, so the
        // unsigned differences cannot wrap and the divisor is not 0.
        if (!particle.IsAlive(time)) continue;
        const float ratio = particle.GetRatio(time);
        GmIso4 location{ particle.Rotation, particle.Motion.At(float(time - particle.Birth) / 1000).Position };
        if (particle.EmitterLocation) location.MultLeft(*particle.EmitterLocation);
        const GmVec4 color = ParticleEvalColor(*m_Model, { 1, 1, 1 }, particle.EmitterHue, 1, ratio);
        GrowBox(location.Transl);
        zone->AppendBatchInstance(*m_Solid, location, color);
        AddLight(location.Transl, { 1, 1, 1, 1 }, particle.EmitterHue, ratio);
        ++count;
    }
    return count;
}

// The order of the corners decides the side: (0, 0, 0), (1, 0, 0), (0, 1, 0) gives +Z, and
// swapping two corners gives -Z.
static GmVec3 GetNormal(const GmVec3& a, const GmVec3& b, const GmVec3& c)
{
    GmVec3 normal = Cross(b - a, c - a);
    normal.Normalize();
    return normal;
}

// The triangles share no vertices, so the visual needs three per particle. That lets each triangle
// have its own flat normal.
SSceneParticleTriangles::SSceneParticleTriangles(CSubModel& model, u32 seed)
    : SSceneParticleRing(model, seed), m_Triangles(*new CPlugVisualTriangles)
{
    SetVisual(m_Triangles);
    m_Triangles.AddTexCoordLayer();
    m_Triangles.SetUseVertexColor(false);
    m_Triangles.SetVertexCount(3 * m_Capacity); // takes the memory here, so that no frame has to
}

u32 SSceneParticleTriangles::WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed)
{
    SSceneParticleTriangle& particle = m_Particles[slot] = {};
    static_cast<SSceneParticleLife&>(particle) = ParticleRandomLife(*m_Model, time, seed);
    const SMotionEmission birth = SampleBirth(state, seed);
    particle.Motion = { birth.Loc.Transl, birth.Vel, ParticleRandomAcceleration(*m_Model, seed) };
    particle.Motion.Friction = ParticleVary(seed, m_Model->FluidFrictionBirth, m_Model->FluidFrictionBirthVariation);
    particle.SpinSpeed = ParticleVary(seed, m_Model->RollSpeedBirth, m_Model->RollSpeedBirthVariation);
    particle.SpinAxis = birth.Loc.GetAxisZ();
    const float size = ParticleVary(seed, m_Model->SizeBirth, m_Model->SizeBirthVariation);
    // Size 0.5 gives a triangle that is 1 wide and 1 high, in the plane z = 0 around the
    // particle's position. In this order of corners, its normal before any spin is -Z.
    particle.Corners = { { { -size, -size, 0 }, { 0, size, 0 }, { size, -size, 0 } } };
    particle.Uvs = { { { -1, -1 }, { 0, 1 }, { 1, -1 } } };
    return particle.Death;
}

// Each triangle of the mesh flies off on its own.
void SSceneParticleTriangles::Shatter(u32 time, const SShatteredMesh& mesh, const SSceneParticleEmitterState& state)
{
    const CPlugParticleSplashModel* const splash = m_Model->SplashModel.Get();
    // The indices are read in threes, so a list that does not divide evenly is refused as a whole.
    if (!splash || mesh.Triangles.size() % 3) return;
    for (size_t i = 0; i < mesh.Triangles.size(); i += 3) {
        const std::span<const u16> indices = mesh.Triangles.subspan(i, 3);
        // Skips a triangle that refers to a missing position. This happens before AllocSlot, so
        // that no slot is used up for it.
        if (std::ranges::max(indices) >= mesh.Positions.Count) continue;
        SSceneParticleTriangle& particle = m_Particles[size_t(AllocSlot(nullptr))] = {};
        static_cast<SSceneParticleLife&>(particle) = ParticleRandomLife(*m_Model, time, &m_Seed);

        std::array<GmVec3, 3>& corners = particle.Corners;
        for (u32 k = 0; k < 3; ++k) corners[k] = GmVec3(mesh.Positions[indices[k]]).MultIso4(mesh.Location);
        const GmVec3 center = (corners[0] + corners[1] + corners[2]) * 0.33333334f;
        const GmVec3 normal = GetNormal(corners[0], corners[1], corners[2]);
        // With corners relative to the center, the spin turns the triangle about its own middle.
        // At age 0 the spin is zero and the position is `center`, so the triangle starts exactly
        // where it was in the mesh.
        for (GmVec3& corner : corners) corner -= center;
        particle.Uvs = { { { 0, 0 }, { 1, 0 }, { 0, 1 } } };

        const auto vary = [this](float value, float variation) {
            return value + GmRandRealSeeded(&m_Seed, -variation, variation);
        };
        particle.Motion.Position = center;
        particle.Motion.Velocity = normal * vary(splash->NormalVel, splash->NormalVelVariation) + state.Vel;
        particle.SpinSpeed = ParticleVary(&m_Seed, m_Model->RollSpeedBirth, m_Model->RollSpeedBirthVariation);
        // Drawn in a statement of its own, because C++ does not fix the order in which the
        // arguments of a call are evaluated. Two draws in one call could swap pitch and yaw.
        const float pitch = vary(splash->Pitch, splash->PitchVariation);
        particle.SpinAxis = ParticleDirection(pitch, vary(splash->Yaw, splash->YawVariation));
        particle.Motion.Acceleration = ParticleRandomAcceleration(*m_Model, &m_Seed);
        particle.Motion.Friction =
            ParticleVary(&m_Seed, m_Model->FluidFrictionBirth, m_Model->FluidFrictionBirthVariation);
    }
}

u32 SSceneParticleTriangles::DrawParticles(u32 time)
{
    // Makes room for the case that all particles live, before the arrays are fetched. Living
    // particles are packed to the front, so the third one writes vertices 6 to 8, and the count is
    // cut to the part in use at the end.
    m_Triangles.SetVertexCount(3 * m_Capacity);
    const std::span<SPlugVisual3DVertex> vertices = m_Triangles.GetVertexArray();
    const auto uvs = m_Triangles.FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0);
    u32 count = 0;
    for (SSceneParticleTriangle& particle : m_Particles) {
        // This also ends particles whose Birth lies after `time`, as can happen when the clock is
        // set back.
        if (!particle.IsAlive(time)) {
            particle.Death = 0; // so that the particle stays dead in all later frames
            continue;
        }
        // A quaternion takes half the angle. A speed of 2 radians per second at age 1.5 turns the
        // triangle by 3 radians, so `half` is 1.5.
        const float age = float(time - particle.Birth) * 0.001f, half = particle.SpinSpeed * age * 0.5f;
        const GmVec3 position = particle.Motion.At(age).Position, axis = particle.SpinAxis * std::sin(half);
        const GmQuat spin{ std::cos(half), axis.x, axis.y, axis.z };
        std::array<GmVec3, 3> corners = particle.Corners;
        for (GmVec3& corner : corners) corner.RotateByQuat(spin) += position;
        const GmVec3 normal = GetNormal(corners[0], corners[1], corners[2]);
        for (u32 k = 0; k < 3; ++k) {
            vertices[3 * count + k] = { corners[k], normal, { 1, 1, 1, 1 } };
            uvs[3 * count + k] = particle.Uvs[k];
        }
        GrowBox(position);
        ++count;
    }
    m_Triangles.SetVertexCount(3 * count);
    m_Triangles.MarkChanged();
    return count;
}
