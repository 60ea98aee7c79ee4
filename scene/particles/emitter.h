#pragma once

#include "motion/emitters/emitter_particles.h"
#include "plug/shading/effects/particle_emitter.h"
#include "scene/no_time.h"

class SSceneParticleGroup;
struct SSceneParticleEmitter;

// Where and how to emit particles. The owner of an emitter can change this in every frame.
struct SSceneParticleEmitterState : SMotionEmission {
    float Hue = 0;                  // from 0 to 1
    GmVec2 GivenLighting{ -1, -1 }; // the light at the emitter, in two values for the renderer; negative if not given

    // Members for particles that the graphics processor moves. SHmsParticleSpawn explains GivenLightColor and Normal.
    GmColor GivenLightColor{ -1, -1, -1 };
    GmVec3 Normal{ -2, -2, -2 };
    s32 SurfaceSampler = -1;             // the sampler of the skinned mesh on which particles are born; -1: none
    std::span<const GmIso4> Joints = {}; // the joints of the skinned mesh, relative to the emitter
};

// What an emitter has last emitted into one of its groups, so that the next frame can go on from there.
struct SSceneParticleProgress {
    GmVec3 LastPosition;
    u32 LastTime = kNoTime;
    u32 LastBurstEmitterStart = kNoTime; // the StartTime whose single burst is over: each start gives at most one
    s32 NewestParticle = -1;             // the newest particle of the emitter's strip
    s32 Chain = -1;
    // The fraction of a particle that was left over in the last frame, because only whole particles are emitted. This
    // fraction counts in the next frame. Only SSceneParticleGpu uses it.
    float Remainder = 0;
    bool IsRestart = true; // true if the next particle starts a new strip or chain, for example after a pause
};
struct SSceneParticleLink : SSceneParticleProgress {
    SSceneParticleLink(SSceneParticleGroup& group, SSceneParticleEmitter& emitter) : Group(group), Emitter(emitter) {}

    SSceneParticleGroup& Group;
    SSceneParticleEmitter& Emitter;
    size_t PlaceInGroup = 0; // index in the group's list of links
};

struct SSceneParticleEmitter : SSceneParticleEmitterState {
    explicit SSceneParticleEmitter(CPlugParticleEmitterModel& model) : Model(&model) {}

    void Reset(); // resets StartTime, the links, and all that SSceneParticleEmitterState holds
    void SetActive(bool isActive, u32 time)
    {
        StartTime = isActive ? std::min(StartTime, time) : kNoTime;
        // IsRestart is set here too, because Spawn would miss a pause that lies between two frames
        if (!isActive)
            for (SSceneParticleLink* link : Links) link->IsRestart = true;
    }

    static constexpr size_t kMaxLinks = 12;

    CMwNodRef<CPlugParticleEmitterModel> Model;
    u32 StartTime = kNoTime; // kNoTime while the emitter is not active
    u32 Seed = 0;
    u32 KeepUntil = kNoTime; // when the last particle that follows the emitter dies
    bool IsEnding = false;   // destroyed, but kept for the particles that follow it
    // True if the emitter gives off one burst for each event, such as a shot. If the clock is set back, the last burst
    // is not repeated.
    bool EmitsBurstPerEvent = false;
    std::vector<SSceneParticleLink*> Links;
};
