#pragma once

#include "motion/emitters/emitter_particles.h"
#include "plug/shading/effects/particle_emitter.h"
#include "scene/no_time.h"

class SSceneParticleGroup;
struct SSceneParticleEmitter;

// What an owner tells of its emitter in every frame.
struct SSceneParticleEmitterState : SMotionEmission {
    float Hue = 0;              // from 0 to 1
    GmVec2 GivenPair{ -1, -1 }; // passed on to each particle

    // Of particles that the graphics processor moves: see SHmsParticleSpawn.
    GmColor GivenColor{ -1, -1, -1 };
    GmVec3 Normal{ -2, -2, -2 };
    s32 Sampler = -1;                    // given: they are born on a skinned mesh
    std::span<const GmIso4> Joints = {}; // of that, around the emitter
};

// Between an emitter and one of the groups that it feeds: how far it has come there.
struct SSceneParticleProgress {
    GmVec3 LastPosition;
    u32 LastTime = kNoTime;
    u32 BurstStart = kNoTime; // the start of the emitter for which the single burst has come
    s32 Newest = -1;          // particle of its strip
    s32 Chain = -1;
    float Remainder = 0;   // particles that the last frame owes to the next, where the graphics processor moves them
    bool IsRestart = true; // the emitter has paused: the next particle starts a new strip or chain
};
struct SSceneParticleLink : SSceneParticleProgress {
    SSceneParticleLink(SSceneParticleGroup& group, SSceneParticleEmitter& emitter) : Group(group), Emitter(emitter) {}

    SSceneParticleGroup& Group;
    SSceneParticleEmitter& Emitter;
    size_t Place = 0; // among the links of the group
};

struct SSceneParticleEmitter : SSceneParticleEmitterState {
    explicit SSceneParticleEmitter(CPlugParticleEmitterModel& model) : Model(&model) {}

    void Reset(); // as it was made
    void SetActive(bool isActive, u32 time)
    {
        StartTime = isActive ? std::min(StartTime, time) : kNoTime;
        if (!isActive) // it may be active again before the next particle
            for (SSceneParticleLink* link : Links) link->IsRestart = true;
    }

    static constexpr size_t kMaxLinks = 12;

    CMwNodRef<CPlugParticleEmitterModel> Model;
    u32 StartTime = kNoTime; // while it is active
    u32 Seed = 0;
    u32 KeepUntil = kNoTime; // the death of the last particle that follows it
    bool IsPending = false;  // destroyed, but for those
    bool IsPulsed = false;   // each of its single bursts answers an event: a clock that is set back brings none
    std::vector<SSceneParticleLink*> Links;
};
