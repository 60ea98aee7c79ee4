#pragma once

#include "hms/surface_sampler.h"
#include "plug/shading/effects/particle_gpu.h"

// One emitter.
struct SHmsParticleSlot {
    CPlugParticleGpuModel::SParams Model;
    CPlugParticleGpuSpawn::SParams Spawn;
    bool operator==(const SHmsParticleSlot&) const = default;
};

// Particles to be born at a place in the world.
struct SHmsParticleSpawn {
    u32 Slot = 0;
    CPlugParticleGpuSpawn::SParams Params; // describes a splash, in which `cParticleSplash` is the number of particles
    GmIso4 Location;
    GmVec4 VelocityAndHue; // passed on to the renderer
    // The light at `Location`, as two values for the renderer; negative if it is not given. If it is given,
    // `LightColor` becomes the ambient light of the zone.
    GmVec2 GivenLighting{ -1, -1 };
    // If this is not negative, and `GivenLighting` is not given, `LightColor` becomes this colour.
    GmColor GivenLightColor{ -1, -1, -1 };
    GmVec3 Normal{ -2, -2, -2 }; // the normal of the surface at `Location`, if there is one
    // How many seconds the emitter took from `PreviousPosition` to `Location`. The particles are spread over this way.
    // 0: all are born at `Location`.
    float SpreadDuration = 0;
    GmVec3 PreviousPosition;
    GmColor LightColor; // set by CHmsParticleNode::Update
};

// A request for new particles on a skinned mesh.
struct SHmsParticleSkinSpawn {
    u32 Slot = 0;
    s32 SurfaceSampler = -1;
    u32 Count = 0;
    float VelLength = 0, VelLengthVariation = 0, VelEmitterCoef = 0;
    u32 JointCount = 0;
    std::array<GmIso4, 45> Joints;
    GmVec4 VelocityAndHue;
    float SpreadDuration = 0;
    GmVec3 PreviousPosition;
};

// A sphere in which particles end.
struct SHmsParticleDiscard {
    GmVec3 Position;
    float Radius;
    u32 StartTime, EndTime;
    float InverseDuration;
};

// Tells a renderer which particles a scene wants. The graphics processor moves them. Times are in ms.
class CHmsParticleNode : public CMwNod {
public:
    // The listener is told when the node has dropped all its spawns and discards.
    class CResetListener {
    public:
        virtual void OnReset() = 0;

    protected:
        ~CResetListener() = default;
    };

    // Returns the emitters, so that the caller can replace them, or null while other code has locked them. UnlockSlots
    // clears all spawns and discards.
    std::vector<SHmsParticleSlot>* LockSlots();
    void UnlockSlots();
    const std::vector<SHmsParticleSlot>& GetSlots() const { return m_Slots; }
    bool AreSlotsLocked() const { return m_AreSlotsBeingReplaced; }
    void ClearPending();
    void Clear(); // removes all emitters, spawns and discards, but keeps the samplers of meshes

    // AddSpawn and AddSpawnOverInterval ignore spawns that are no splash, or have no emitter or no particles.
    // AddSpawnOverInterval also ignores spawns without a `SpreadDuration`, and delays the others by the emitter's
    // `BirthBegin`.
    void AddSpawn(SHmsParticleSpawn spawn);
    void AddSpawnOverInterval(const SHmsParticleSpawn& spawn, u32 now);
    void AddSkinSpawn(const SHmsParticleSkinSpawn& spawn) { SkinSpawns.push_back(spawn); }
    SHmsParticleDiscard& AddDiscard(const GmVec3& position, float radius, u32 now, u32 duration);

    // Adds the delayed spawns that are due, unless `dt` is 0, and sets the `LightColor` of all spawns. `dt` is in
    // seconds.
    void Update(u32 now, float dt);

    // Returns the index of the mesh's sampler, which all callers share, or -1 if the mesh cannot be sampled.
    // ReleaseSurfaceSampler sets the caller's index to -1.
    s32 GetSurfaceSampler(CPlugVisualIndexed& visual, u32 rendererWordA = 0, u32 rendererWordB = 0);
    void ReleaseSurfaceSampler(s32* index);
    const std::vector<SHmsSurfaceSampler>& GetSamplers() const { return m_Samplers; }

    CHmsZone* Zone = nullptr; // the zone that holds this node
    CResetListener* ResetListener = nullptr;
    std::vector<SHmsParticleSpawn> Spawns;
    std::vector<SHmsParticleSkinSpawn> SkinSpawns;
    std::vector<SHmsParticleDiscard> Discards;

private:
    struct SDelayedSpawn {
        SHmsParticleSpawn Spawn;
        u32 DueTime;
    };

    bool Accepts(const SHmsParticleSpawn& spawn) const;
    void MoveDueSpawns(u32 now);
    GmColor GetAmbientColor() const;
    GmColor GetLightColor(const SHmsParticleSpawn& spawn, const GmColor& ambient) const;

    std::vector<SHmsParticleSlot> m_Slots;
    bool m_AreSlotsBeingReplaced = false;
    std::vector<SDelayedSpawn> m_DelayedSpawns;
    std::vector<SHmsSurfaceSampler> m_Samplers;
    std::vector<s32> m_FreeSamplers;
};
