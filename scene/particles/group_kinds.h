#pragma once

#include "hms/view/camera.h"
#include "scene/particles/group.h"
#include "scene/particles/strip_mesh.h"

class CHmsParticleNode;

struct SSceneParticle : SSceneParticleLife {
    SSceneParticleMotion Motion;
    GmColor ColorAtBirth;
    float EmitterHue = 0, OpacityAtBirth = 0;
    SSceneParticleSize SizeAtBirth;
    float Roll = 0, RollSpeed = 0; // in radians, and in radians per second
    s32 AtlasBase = -1;
    GmVec2 GivenLighting;
    const GmIso4* EmitterLocation = nullptr; // the place of the emitter if the particle moves with it, otherwise null
};

// Particles that only give light. Also the base of sprites and beams.
class SSceneParticlePoints : public SSceneParticleRing<SSceneParticle> {
public:
    using SSceneParticleRing::SSceneParticleRing;

protected:
    struct SLook {
        GmVec3 Position;
        SSceneParticleSize Size;
        float Roll;
        GmVec4 Color;
        s32 AtlasIndex;
    };
    virtual void Show(const SSceneParticle&, const SLook&) {}

    u32 WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    void AttachParticle(u32 slot, SSceneParticleLink& link) override;
    u32 DrawParticles(u32 time) override;
    std::span<const SSceneParticle> GetOnePerEmitterParticles() const
    {
        return std::span(m_Particles).first(m_OnePerEmitterParticleCount);
    }

private:
    GmColor ChooseColorAtBirth(const SSceneParticleEmitterState& state, u32* seed) const;
    SLook GetLookAtBirth(const SSceneParticle& particle) const;
    SLook GetLook(const SSceneParticle& particle, u32 age, float ratio) const;
    void ShowAndLight(const SSceneParticle& particle, const SLook& look, float ratio);
};

// Prepares `sprites` for drawing the particles of `model`, with room for all of them.
void SetUpParticleSprites(CPlugVisualSprite& sprites, const CPlugParticleEmitterSubModel& model);

class SSceneParticleSprites : public SSceneParticlePoints {
public:
    SSceneParticleSprites(CPlugParticleEmitterSubModel& model, u32 seed);

private:
    void Show(const SSceneParticle& particle, const SLook& look) override;
    u32 DrawParticles(u32 time) override;

    CPlugVisualSprite& m_Sprites;
    bool m_HasGivenLighting = false;
};

// Draws a line behind each particle, if the model is of the kind OneParticle and its LifePeriodMs_OnePart is 0.
// Otherwise, draws nothing.
class SSceneParticleBeams : public SSceneParticlePoints {
public:
    SSceneParticleBeams(CPlugParticleEmitterSubModel& model, u32 seed);

private:
    u32 DrawParticles(u32 time) override;

    CPlugVisualIndexedLines& m_Lines;
};

struct SSceneParticleSolid : SSceneParticleLife {
    GmMat3 Rotation;
    SSceneParticleMotion Motion;
    float EmitterHue = 0;
    const GmIso4* EmitterLocation = nullptr;
};

class SSceneParticleSolids : public SSceneParticleRing<SSceneParticleSolid> {
public:
    using SSceneParticleRing::SSceneParticleRing;

private:
    u32 WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    void AttachParticle(u32 slot, SSceneParticleLink& link) override;
    u32 DrawParticles(u32 time) override;
};

struct SSceneParticleTriangle : SSceneParticleLife {
    SSceneParticleMotion Motion;
    float SpinSpeed = 0;
    GmVec3 SpinAxis;
    std::array<GmVec3, 3> Corners; // relative to the particle's position
    std::array<GmVec2, 3> Uvs;
};

class SSceneParticleTriangles : public SSceneParticleRing<SSceneParticleTriangle> {
public:
    SSceneParticleTriangles(CPlugParticleEmitterSubModel& model, u32 seed);
    void Shatter(u32 time, const SShatteredMesh& mesh, const SSceneParticleEmitterState& state) override;

private:
    u32 WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    u32 DrawParticles(u32 time) override;

    CPlugVisualTriangles& m_Triangles;
};

// What the particles of all strips have in common. Each particle knows its neighbours, and the newest one also knows
// its emitter.
struct SSceneParticleNeighbours {
    s32 Newer = -1, Older = -1; // the slots of the emitter's next newer and next older particle; -1: none
    SSceneParticleLink* OwnerIfNewest = nullptr;
};
struct SSceneParticleStripPart : SSceneParticleNeighbours {
    bool StartsStrip = false;
    float U = 0; // the texture coordinate along the strip
    GmVec3 AxisX, Position;
    GmColor Color;
};

template <class TParticle> class SSceneParticleStrips : public SSceneParticleRing<TParticle> {
protected:
    SSceneParticleStrips(CPlugParticleEmitterSubModel& model, u32 seed, const SSceneParticleMesh::SLimits& limits);

    s32 AllocSlot(SSceneParticleLink* link) override;
    void AttachParticle(u32 slot, SSceneParticleLink& link) override;
    void Forget(const SSceneParticleLink& link) override;
    u32 DrawParticles(u32 time) override;

    virtual TParticle NewParticle(u32 time, const SSceneParticleEmitterState& state, u32* seed) = 0;
    virtual bool IsAlive(const TParticle&, u32) const { return true; }
    // Draws a particle and connects it with `newer`, the one that was born after it. `newer` is null for the newest
    // particle of a strip. Returns false if the mesh has no room for the particle.
    virtual bool Draw(const TParticle& particle, const TParticle* newer, u32 time, bool isAtEmitter) = 0;

    SSceneParticleMesh m_Mesh;
    u32 m_DrawnCount = 0;

private:
    u32 WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    void DrawStrip(SSceneParticleLink& link, u32 time);
    void RemoveParticleAndOlder(s32 slot);
};

struct SSceneParticleMark : SSceneParticleStripPart {
    GmVec3 EmitterForward;
    GmVec2 GivenLighting;
};

// Flat strips on the ground.
class SSceneParticleMarks : public SSceneParticleStrips<SSceneParticleMark> {
public:
    SSceneParticleMarks(CPlugParticleEmitterSubModel& model, u32 seed);

private:
    SSceneParticleMark NewParticle(u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    bool Draw(const SSceneParticleMark& mark, const SSceneParticleMark* newer, u32 time, bool isAtEmitter) override;
};

struct SSceneParticleTrail : SSceneParticleStripPart {
    SSceneParticleLife Life;
    SSceneParticleMotion Motion;
    GmVec3 AxisY;
    float SizeAtBirth = 0, OpacityAtBirth = 0;
};

class SSceneParticleTrails : public SSceneParticleStrips<SSceneParticleTrail> {
protected:
    using SSceneParticleStrips::SSceneParticleStrips;
    SSceneParticleTrail NewParticle(u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    bool IsAlive(const SSceneParticleTrail& trail, u32 time) const override { return trail.Life.IsAlive(time); }

    struct SLook {
        float Ratio, Size;
        GmVec4 Color;
    };
    SLook GetLook(const SSceneParticleTrail& trail, u32 time, bool isAtEmitter) const;
};

// Splashes behind an emitter: strips whose outer edges rise.
class SSceneParticleWaterSplashes : public SSceneParticleTrails {
public:
    SSceneParticleWaterSplashes(CPlugParticleEmitterSubModel& model, u32 seed);

private:
    bool Draw(const SSceneParticleTrail& trail, const SSceneParticleTrail* newer, u32 time, bool isAtEmitter) override;
};

// Tubes that moving emitters leave behind them.
class SSceneParticleLightTrails : public SSceneParticleTrails {
public:
    SSceneParticleLightTrails(CPlugParticleEmitterSubModel& model, u32 seed);

private:
    bool Draw(const SSceneParticleTrail& trail, const SSceneParticleTrail* newer, u32 time, bool isAtEmitter) override;
};

struct SSceneParticleChainPart {
    u32 Birth = 0;
    GmVec3 Position, AxisX, AxisY;
    float EmitterHue = 0;
};

struct SSceneParticleChain {
    u32 Head = 0;                              // the index of the part at the tip, which follows the emitter
    u32 Count = 0;                             // how many parts the chain has, its tip included
    const SSceneParticleLink* Owner = nullptr; // null: the chain can be given to another emitter
};

// Tubes behind emitters. Each tube leads through a chain of parts, which are the latest places of its emitter.
class SSceneParticleChains : public SSceneParticleGroup {
public:
    SSceneParticleChains(CPlugParticleEmitterSubModel& model, u32 seed);
    void Reset() override;

private:
    struct SDrawnPart {
        SSceneParticleChainPart Part;
        float Radius;
        GmVec4 Color;
        bool IsAlive;
        // The direction of the tube's wall from the previous part to this one: x along the tube, y away from its axis.
        // y is below 0 where the tube gets thinner.
        GmVec2 Slope;
    };

    s32 AllocSlot(SSceneParticleLink* link) override;
    u32 WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    void Forget(const SSceneParticleLink& link) override;
    void WriteChainTip(const SSceneParticleLink& link, u32 time) override;
    u32 DrawParticles(u32 time) override;

    // Returns whether the link still has the chain that it was given. It loses the chain once the tip of the chain has
    // died.
    bool IsOwner(const SSceneParticleLink& link) const
    {
        return link.Chain != -1 && m_Chains[size_t(link.Chain)].Owner == &link;
    }
    void StartChain(SSceneParticleLink& link);
    std::span<SSceneParticleChainPart> GetParts(size_t chain);
    bool CollectDrawnParts(size_t chain, u32 time);
    void DrawCollectedParts();

    const u32 m_MaxPartsPerChain;
    std::vector<SSceneParticleChainPart> m_Parts;
    std::vector<SSceneParticleChain> m_Chains;
    std::vector<SDrawnPart> m_DrawnParts;
    u32 m_NextChain = 0;
    SSceneParticleMesh m_Mesh;
};

// Particles that the graphics processor moves. The group only tells a renderer what to emit.
class SSceneParticleGpu : public SSceneParticleGroup {
public:
    using SSceneParticleGroup::SSceneParticleGroup;

    void SpawnLink(SSceneParticleLink& link, u32 time, u32 previousTime) override;
    void EmitBurst(u32 time, const SSceneParticleEmitterState& state, SSceneParticleLink* link) override;

    static constexpr u32 kNoSlot = 0xFFFFFFFF;
    u32 Slot = kNoSlot; // the place of this group in the list of the renderer's CHmsParticleNode
    std::span<const SHmsCameraLodInfo> Views;

private:
    CHmsParticleNode* GetNode() const; // null while no renderer's node knows this kind of particles
    float GetEmittedShare(const GmVec3& position) const;
    void SpawnOnGpu(const SSceneParticleEmitterState& state, float count, u32 time, float spreadDuration,
                    const GmVec3& previousPosition);
    // Returns 1, because only the graphics processor knows the true number of particles.
    u32 DrawParticles(u32) override { return 1; }
};
