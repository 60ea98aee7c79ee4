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
    CPlugParticleGpuSpawn::SParams Params; // of a splash, whose count says how many
    GmIso4 Location;
    GmVec4 Context;                   // for the renderer
    GmVec2 GivenPair{ -1, -1 };       // likewise; with one, the light is the ambient one
    GmColor GivenColor{ -1, -1, -1 }; // negative: none
    GmVec3 Normal{ -2, -2, -2 };      // of the surface there, if there is one
    float Interval = 0;               // in seconds: they are spread over the way from the previous position
    GmVec3 PreviousPosition;
    GmColor LightColor; // found by the store
};

// Particles to be born on a skinned mesh.
struct SHmsParticleSkinSpawn {
    u32 Slot = 0;
    s32 Sampler = -1;
    u32 Count = 0;
    float VelLength = 0, VelLengthVariation = 0, VelEmitterCoef = 0;
    u32 JointCount = 0;
    std::array<GmIso4, 45> Joints;
    GmVec4 Context;
    float Interval = 0;
    GmVec3 PreviousPosition;
};

// A sphere in which particles end.
struct SHmsParticleDiscard {
    GmVec3 Position;
    float Radius;
    u32 StartTime, EndTime;
    float InverseDuration;
};

// Through which a scene tells a renderer about the particles that the graphics processor moves. The renderer makes it
// and reads its lists. Times are in ms.
class CHmsParticleNode : public CMwNod {
public:
    class CResetListener {
    public:
        virtual void OnReset() = 0; // the orders were cleared

    protected:
        ~CResetListener() = default;
    };

    // To replace the emitters, which ends all orders. Null while somebody else does.
    std::vector<SHmsParticleSlot>* LockSlots();
    void UnlockSlots();
    const std::vector<SHmsParticleSlot>& GetSlots() const { return m_Slots; }
    bool IsBusy() const { return m_IsBusy; }
    void ClearPending();
    void Clear(); // the emitters too; samplers stay

    // Dropped without an emitter or without particles.
    void AddSpawn(SHmsParticleSpawn spawn);
    void AddSpawnOverInterval(const SHmsParticleSpawn& spawn, u32 now); // it waits for the emitter's first births
    void AddSkinSpawn(const SHmsParticleSkinSpawn& spawn) { SkinSpawns.push_back(spawn); }
    SHmsParticleDiscard& AddDiscard(const GmVec3& position, float radius, u32 now, u32 duration);

    // Adds the spawns that are due, and gives each the light of its place. The frame's length is in seconds.
    void Update(u32 now, float dt);

    // One for each mesh, whoever asks. -1 for a mesh that cannot be sampled, and after the release.
    s32 GetSurfaceSampler(CPlugVisualIndexed& visual, u32 wordA = 0, u32 wordB = 0);
    void ReleaseSurfaceSampler(s32* index);
    const std::vector<SHmsSurfaceSampler>& GetSamplers() const { return m_Samplers; }

    CHmsZone* Zone = nullptr; // which holds it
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
    bool m_IsBusy = false;
    std::vector<SDelayedSpawn> m_DelayedSpawns;
    std::vector<SHmsSurfaceSampler> m_Samplers;
    std::vector<s32> m_FreeSamplers;
};
