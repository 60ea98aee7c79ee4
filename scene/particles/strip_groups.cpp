/*
 * Draws the particles of a group as connected strips: flat marks, splashes four vertices wide, or
 * tubes. AllocSlot chains the particles of one emitter by slot index, from the link's newest back
 * to the older ones, with -1 for no neighbour. Emission runs AllocSlot, WriteParticle and
 * AttachParticle in this order, as each builds on what the one before left in the slot. In a
 * frame, DrawParticles empties the shared mesh, DrawStrip walks a link's chain from new to old,
 * and the Draw of the particle type joins its vertices to those added just before.
 */
#include "core/gm/gm_random.h"
#include "curve/envelope.h"
#include "plug/shading/shader.h"
#include "scene/particles/group_kinds.h"

#include <algorithm>

using CSubModel = CPlugParticleEmitterSubModel;

template <class T>
SSceneParticleStrips<T>::SSceneParticleStrips(CSubModel& model, u32 seed, const SSceneParticleMesh::SLimits& limits)
    : SSceneParticleRing<T>(model, seed), m_Mesh(limits, model.CircularTrailVertPerPartCount)
{
    // DrawParticles casts the group's visual back to this type, so no other kind may be set here.
    auto* const visual = new CPlugVisualIndexedTriangles;
    this->SetVisual(*visual);
    visual->AddTexCoordLayer();
    visual->SetUseVertexColor(true);
}

template <class T> s32 SSceneParticleStrips<T>::AllocSlot(SSceneParticleLink* link)
{
    // A strip particle has to belong to the chain of a link. Without one, EmitOne gets no slot and
    // emits nothing.
    if (!link) return this->kNoSlot;
    std::vector<T>& particles = this->m_Particles;
    const s32 slot = SSceneParticleRing<T>::AllocSlot(link);
    T& particle = particles[size_t(slot)];
    // The former newest particle gives up its owner before the reused slot is examined. If both
    // are the same slot, as in a ring of one, the owner test below leaves this link alone, and the
    // new particle gets -1 as its older neighbour instead of itself.
    if (link->NewestParticle != -1) {
        T& newest = particles[size_t(link->NewestParticle)];
        newest.OwnerIfNewest = nullptr;
        newest.Newer = slot;
    }
    // The slot can still hold the newest particle of another link, whose chain would otherwise
    // lead into this one.
    if (particle.OwnerIfNewest) particle.OwnerIfNewest->NewestParticle = -1;
    if (particle.Newer != -1) { // the former particle of this slot was part of a strip, which is cut here
        particles[size_t(particle.Newer)].Older = -1;
        particles[size_t(particle.Newer)].StartsStrip = true;
    }
    if (particle.Older != -1) particles[size_t(particle.Older)].Newer = -1;
    static_cast<SSceneParticleNeighbours&>(particle) = { -1, link->NewestParticle == slot ? -1 : link->NewestParticle,
                                                         link };
    link->NewestParticle = slot;
    return slot;
}

template <class T>
u32 SSceneParticleStrips<T>::WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed)
{
    T& particle = this->m_Particles[slot];
    // NewParticle returns a whole new particle, so the neighbours that AllocSlot has just set must
    // be saved and put back.
    const SSceneParticleNeighbours neighbours = particle;
    particle = NewParticle(time, state, seed);
    static_cast<SSceneParticleNeighbours&>(particle) = neighbours;
    return time;
}

template <class T> void SSceneParticleStrips<T>::AttachParticle(u32 slot, SSceneParticleLink& link)
{
    T& particle = this->m_Particles[slot];
    // EmitOne clears IsRestart after this call, so the first particle after a pause still sees it
    // set. It keeps its older neighbour even then: the chain runs on, and just the drawing has a
    // gap.
    particle.StartsStrip = link.IsRestart;
    if (particle.Older == -1) return;
    const T& older = this->m_Particles[size_t(particle.Older)];
    // U grows with the distance covered, so the texture keeps its scale however far apart the
    // particles are. With a UScaleDist of 0.5, a particle 2 away from one with U 3 gets 4.
    particle.U = Length(particle.Position - older.Position) * this->m_Model->UScaleDist + older.U;
}

template <class T> void SSceneParticleStrips<T>::Forget(const SSceneParticleLink& link)
{
    // Otherwise the particle would keep a pointer to the link, and a later reuse of its slot would
    // write through it.
    if (link.NewestParticle != -1) this->m_Particles[size_t(link.NewestParticle)].OwnerIfNewest = nullptr;
}

template <class T> void SSceneParticleStrips<T>::RemoveParticleAndOlder(s32 slot)
{
    if (const s32 newer = this->m_Particles[size_t(slot)].Newer; newer != -1) {
        this->m_Particles[size_t(newer)].Older = -1;
        this->m_Particles[size_t(newer)].StartsStrip = true;
    }
    while (slot != -1) {
        // The particle is moved out first, since the reset also wipes the Older index that leads
        // on.
        const T particle = std::exchange(this->m_Particles[size_t(slot)], T());
        if (particle.OwnerIfNewest) particle.OwnerIfNewest->NewestParticle = -1;
        slot = particle.Older;
    }
}

// Draws the strips of an emitter, from the emitter itself, if that is active, back to the first dead particle.
template <class T> void SSceneParticleStrips<T>::DrawStrip(SSceneParticleLink& link, u32 time)
{
    const T* newer = nullptr;
    T head;
    if (const u32 start = link.Emitter.StartTime; start != kNoTime && time >= start) {
        // Needs a link with a newest particle; DrawParticles checks that before the call.
        const T& newest = this->m_Particles[size_t(link.NewestParticle)];
        // The head is a temporary particle that joins the strip to the emitter's present place. It
        // is made anew in each frame and takes no slot.
        head = NewParticle(time, link.Emitter, &this->m_Seed);
        head.U = Length(head.Position - newest.Position) * this->m_Model->UScaleDist + newest.U;
        head.StartsStrip = link.IsRestart;
        if (!Draw(head, nullptr, time, true)) return;
        newer = &head;
    }
    for (s32 slot = link.NewestParticle; slot != -1; slot = newer->Older) {
        const T& particle = this->m_Particles[size_t(slot)];
        // Older particles go together with the first dead one, whatever life they have left.
        if (!IsAlive(particle, time)) return RemoveParticleAndOlder(slot);
        // A particle that starts a strip is not joined to the one behind it. If the mesh is full,
        // the older rest of the chain is left out.
        if (!Draw(particle, newer && !newer->StartsStrip ? newer : nullptr, time, false)) return;
        newer = &particle;
    }
}

template <class T> u32 SSceneParticleStrips<T>::DrawParticles(u32 time)
{
    m_Mesh.Clear();
    m_DrawnCount = 0;
    for (const auto& link : this->m_Links)
        if (link->NewestParticle != -1) DrawStrip(*link, time);
    m_Mesh.WriteTo(static_cast<CPlugVisualIndexedTriangles&>(*this->GetVisual()), this->m_Model->Shader.Get());
    return m_DrawnCount;
}

// A mark takes 2 vertices, so 4 per particle leave room for heads: 100 particles give 400
// vertices, enough for 100 marks and 100 heads.
SSceneParticleMarks::SSceneParticleMarks(CSubModel& model, u32 seed)
    : SSceneParticleStrips(model, seed, { 4ull * model.MaxParticleCount, 6ull * model.MaxParticleCount })
{
    if (model.Shader->GetTexCoordCount() > 1) GetVisual()->AddTexCoordLayer();
}

SSceneParticleMark SSceneParticleMarks::NewParticle(u32, const SSceneParticleEmitterState& state, u32*)
{
    SSceneParticleMark mark;
    mark.Position = state.Loc.Transl;
    mark.AxisX = state.Loc.GetAxisX();
    mark.EmitterForward = state.Loc.GetAxisZ();
    mark.Color = state.Color;
    mark.GivenLighting = state.GivenLighting;
    return mark;
}

bool SSceneParticleMarks::Draw(const SSceneParticleMark& mark, const SSceneParticleMark* newer, u32, bool isAtEmitter)
{
    if (!m_Mesh.HasRoom(2, newer ? 6 : 0)) return false;
    const float alpha = isAtEmitter || (newer && !mark.StartsStrip) ? 1 : 0; // the mark fades where it ends
    const GmVec4 color{ mark.Color.r, mark.Color.g, mark.Color.b, alpha };
    const GmVec3 side = mark.AxisX * m_Model->SizeBirth, up{ 0, 1, 0 };
    m_Mesh.AddVertex({ mark.Position + side, up, color }, { 0, mark.U }, mark.GivenLighting);
    m_Mesh.AddVertex({ mark.Position - side, up, color }, { 1, mark.U }, mark.GivenLighting);
    GrowBox(mark.Position);
    if (!newer) return true;
    // The newer mark was drawn just before, so its vertices are 0 and 1 here, and those of this
    // mark are 2 and 3.
    const u32 first = m_Mesh.GetVertexCount() - 4;
    // Picks the winding by whether the emitter moved backwards or forwards, so that the mark faces
    // the same side in both cases.
    if (Dot(mark.Position - newer->Position, mark.EmitterForward) >= 0)
        m_Mesh.AddIndices({ 0, 1, 2, 1, 3, 2 }, first);
    else
        m_Mesh.AddIndices({ 0, 2, 1, 1, 2, 3 }, first);
    ++m_DrawnCount;
    return true;
}

SSceneParticleTrail SSceneParticleTrails::NewParticle(u32 time, const SSceneParticleEmitterState& state, u32* seed)
{
    const CSubModel& model = *m_Model;
    SSceneParticleTrail trail;
    // The calls below share one seed, so their order decides which random value each property
    // gets.
    trail.Life = ParticleRandomLife(model, time, seed);
    const SMotionEmission birth = SampleBirth(state, seed);
    trail.OpacityAtBirth = ParticleVary(seed, model.TransparencyBirth, model.TransparencyBirthVariation);
    if (model.TransparencyBirthUseIntensity) trail.OpacityAtBirth *= state.Intensity;
    trail.AxisX = birth.Loc.GetAxisX();
    trail.AxisY = birth.Loc.GetAxisY();
    trail.Position = birth.Loc.Transl;
    trail.Motion = { birth.Loc.Transl, birth.Vel, ParticleRandomAcceleration(model, seed) };
    trail.Motion.Friction = ParticleVary(seed, model.FluidFrictionBirth, model.FluidFrictionBirthVariation);
    trail.Color = state.Color;
    trail.SizeAtBirth = ParticleVary(seed, model.SizeBirth, model.SizeBirthVariation);
    return trail;
}

SSceneParticleTrails::SLook SSceneParticleTrails::GetLook(const SSceneParticleTrail& trail, u32 time,
                                                          bool isAtEmitter) const
{
    constexpr float kNoHue = -1;
    const float ratio = isAtEmitter ? 0 : trail.Life.GetRatio(time);
    return { ratio, m_Model->SizeOverLife->Evaluate(ratio) * trail.SizeAtBirth,
             ParticleEvalColor(*m_Model, trail.Color, kNoHue, trail.OpacityAtBirth, ratio) };
}

SSceneParticleWaterSplashes::SSceneParticleWaterSplashes(CSubModel& model, u32 seed)
    : SSceneParticleTrails(model, seed, { 8ull * model.MaxParticleCount, 18ull * model.MaxParticleCount })
{
    GetVisual()->SetUseVertexNormal(false);
}

bool SSceneParticleWaterSplashes::Draw(const SSceneParticleTrail& trail, const SSceneParticleTrail* newer, u32 time,
                                       bool isAtEmitter)
{
    if (!m_Mesh.HasRoom(4, newer ? 18 : 0)) return false;
    // Indices 4 to 7 name the vertices that the loop below adds; HasRoom has already made sure
    // that they fit.
    if (newer) m_Mesh.AddIndices({ 4, 0, 1, 4, 1, 5, 5, 1, 2, 5, 2, 6, 6, 2, 3, 6, 3, 7 }, m_Mesh.GetVertexCount() - 4);
    const SLook look = GetLook(trail, time, isAtEmitter);
    // The outer edges rise as the splash ages. With a vertical acceleration of -10 and half the
    // life gone, the rise is 0.25 * 10 / 2 = 1.25.
    const GmVec3 rise{ 0, std::max(0.f, -look.Ratio * look.Ratio * trail.Motion.Acceleration.y / 2), 0 };
    constexpr float kAcross[] = { -1, -0.5f, 0.5f, 1 };
    for (u32 i = 0; i < 4; ++i) {
        const bool isOuter = i % 3 == 0;
        GmVec3 position = trail.Position + trail.AxisX * (look.Size * kAcross[i]);
        // This also changes the position that AddVertex gets.
        if (isOuter) GrowBox(position += rise);
        m_Mesh.AddVertex({ position, {}, look.Color }, { float(i) / 3, trail.U });
    }
    m_DrawnCount += !isAtEmitter;
    return true;
}

SSceneParticleLightTrails::SSceneParticleLightTrails(CSubModel& model, u32 seed)
    : SSceneParticleTrails(model, seed,
                           { 2ull * model.CircularTrailVertPerPartCount * model.MaxParticleCount,
                             6ull * model.CircularTrailVertPerPartCount * model.MaxParticleCount })
{
}

bool SSceneParticleLightTrails::Draw(const SSceneParticleTrail& trail, const SSceneParticleTrail* newer, u32 time,
                                     bool isAtEmitter)
{
    const SLook look = GetLook(trail, time, isAtEmitter);
    // Motion counts in seconds, the clock in ms. The ring moves on along its path, while marks and
    // splashes stay where they were born.
    const GmVec3 center = trail.Motion.At(float(time - trail.Life.Birth) / 1000).Position;
    const u32 before = m_Mesh.GetVertexCount();
    // AddRing checks the room itself and adds nothing if it returns false.
    if (!m_Mesh.AddRing({ center, trail.AxisX, trail.AxisY, look.Size, look.Color, { 1, 0 } }, newer)) return false;
    for (const SPlugVisual3DVertex& vertex : m_Mesh.GetLast(m_Mesh.GetVertexCount() - before)) GrowBox(vertex.Pos);
    m_DrawnCount += !isAtEmitter;
    return true;
}
