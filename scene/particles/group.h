#pragma once

#include "core/gm/gm_box.h"
#include "core/nod_link.h"
#include "hms/arrays.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/particles/birth.h"
#include "scene/particles/look.h"

class CHmsZone;

// The particles of one kind in a scene, from all emitters, and what draws them. The particles are drawn anew in each
// frame. This class itself serves the kinds that show nothing. The classes of the other kinds derive from it.
class SSceneParticleGroup {
public:
    // How many particles all groups of a scene may hold together.
    static constexpr u32 kMaxParticlesPerScene = 0x100000;
    // Returns null if `model` describes marks on the ground, but has no shader. Also returns null, and logs the number
    // of particles, if `model` asks for more than `remainingBudget`.
    static std::unique_ptr<SSceneParticleGroup> Create(CPlugParticleEmitterSubModel& model, u32 seed,
                                                       u32 remainingBudget = kMaxParticlesPerScene);

    SSceneParticleGroup(CPlugParticleEmitterSubModel& model, u32 seed);
    virtual ~SSceneParticleGroup();

    CPlugParticleEmitterSubModel& GetModel() const { return *m_Model; }
    CPlugTree* GetTree() const { return m_Tree.Get(); } // null for kinds without a visual
    CPlugVisual* GetVisual() const { return m_Visual.Get(); }
    const CHmsLightArray* GetEmittedLights() const { return m_Lights.Get(); }
    u32 GetCapacity() const { return m_Capacity; }
    // Returns how many of the scene's kMaxParticlesPerScene this group may hold.
    u32 GetParticleBudget() const { return m_ParticleBudget; }
    u32 GetShownCount() const { return m_ShownCount; }
    u32 GetSeed() const { return m_Seed; }
    void SetZone(CHmsZone* zone); // sets the zone that gets the group's lights and solids

    std::span<const std::unique_ptr<SSceneParticleLink>> GetLinks() const { return m_Links; }
    SSceneParticleLink& AddLink(SSceneParticleEmitter& emitter);
    void RemoveLink(SSceneParticleLink& link);
    void ResetLink(SSceneParticleLink& link);
    bool IsUsed() const { return AcquireCount || !m_Links.empty(); }

    // Emits what is due up to `time`. The last frame ended at `previousTime`.
    void Spawn(u32 time, u32 previousTime);
    virtual void SpawnLink(SSceneParticleLink& link, u32 time, u32 previousTime);
    void UpdateLinkChain(SSceneParticleLink& link, u32 time);
    virtual void EmitBurst(u32 time, const SSceneParticleEmitterState& state, SSceneParticleLink* link = nullptr);
    void EmitOne(u32 time, const SSceneParticleEmitterState& state, SSceneParticleLink* link);

    bool Update(u32 time); // returns whether the group shows something
    virtual void Reset();  // removes all particles that the group holds

    struct SShatteredMesh {
        SPlugVertexValues<const GmVec3> Positions;
        std::span<const u16> Triangles;
        GmIso4 Location;
    };
    // does nothing except in SSceneParticleTriangles
    virtual void Shatter(u32, const SShatteredMesh&, const SSceneParticleEmitterState&) {}

    u32 AcquireCount = 0; // AcquireModelGroups adds 1, ReleaseModelGroups subtracts 1

protected:
    static constexpr s32 kNoSlot = -1;

    // Returns the slot that stores a new particle, or kNoSlot if the particle is left out. Strips and chains leave out
    // particles without a link, because they connect the particles of one emitter.
    virtual s32 AllocSlot(SSceneParticleLink*) { return kNoSlot; }
    // Stores a new particle in its slot. Returns until when the emitter must exist, if the particle moves with it.
    virtual u32 WriteParticle(u32, u32, const SSceneParticleEmitterState&, u32*) { return 0; }
    // Completes a new particle of an emitter. Particles that are to move with their emitter get its location here. In
    // strips, the texture goes on where that of the particle before ends.
    virtual void AttachParticle(u32, SSceneParticleLink&) {}
    virtual void Forget(const SSceneParticleLink&) {}
    virtual void WriteChainTip(const SSceneParticleLink&, u32) {} // moves the tip of the emitter's chain to the emitter
    // Draws the particles as they are at that time. Returns how many are shown, or 1 if only the graphics processor
    // knows.
    virtual u32 DrawParticles(u32) { return 0; }

    void SetVisual(CPlugVisual& visual, bool withMaterial = true);
    void AddLight(const GmVec3& position, const GmVec4& color, float hue, float ratio);
    void GrowBox(const GmVec3& point) { m_Min = Min(m_Min, point), m_Max = Max(m_Max, point); }
    bool HasOneParticlePerEmitter() const;
    bool IsSingleBurst() const;
    bool IsSpawning(const SSceneParticleEmitter& emitter, u32 time) const;
    SMotionEmission SampleBirth(const SMotionEmission& emitter, u32* seed) const;

    const CMwNodRef<CPlugParticleEmitterSubModel> m_Model;
    u32 m_Capacity = 0;
    u32 m_Cursor = 0; // the slot of the next particle
    // How many particles a group of the kind OneParticle has in this frame: at most one for each emitter.
    u32 m_OnePerEmitterParticleCount = 0;
    u32 m_Seed;
    CMwNodLink<CHmsZone> m_Zone;
    CMwNodRef<CPlugSolid2Model> m_Solid; // null while the group is in no zone, or if the model has no solid
    std::vector<std::unique_ptr<SSceneParticleLink>> m_Links;

private:
    void AddMissingModelCurves();
    void EmitPeriodically(SSceneParticleLink& link, u32 time);
    void EmitAtFixedDistances(SSceneParticleLink& link, u32 time);
    void EmitOneAfterMinDistance(SSceneParticleLink& link, u32 time);

    CMwNodRef<CPlugTree> m_Tree;
    CMwNodRef<CPlugVisual> m_Visual;
    CMwNodRef<CHmsLightArray> m_Lights;
    GmVec3 m_Min, m_Max;
    u32 m_ShownCount = 0;
    u32 m_ParticleBudget = 0;
};

// A group that, once it is full, puts each new particle in the place of the oldest.
template <class TParticle> class SSceneParticleRing : public SSceneParticleGroup {
public:
    SSceneParticleRing(CPlugParticleEmitterSubModel& model, u32 seed) : SSceneParticleGroup(model, seed)
    {
        m_Capacity = model.MaxParticleCount;
        m_Particles.resize(m_Capacity);
    }

    void Reset() override
    {
        SSceneParticleGroup::Reset();
        std::ranges::fill(m_Particles, TParticle());
    }

protected:
    s32 AllocSlot(SSceneParticleLink*) override
    {
        if (m_Cursor >= m_Capacity) m_Cursor = 0; // after the last slot comes the first
        const u32 slot = m_Cursor++;
        return s32(slot);
    }

    std::vector<TParticle> m_Particles;
};
