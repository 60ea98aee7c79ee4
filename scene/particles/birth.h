#pragma once

#include "scene/particles/emitter.h"

class CPlugParticleSplashModel;

// The same seeds give the same particles everywhere. So the order of the draws counts, and what does not vary still
// draws.
float ParticleVary(u32* seed, float value, float variation);

// Where one particle starts from what its emitter does, and where it goes.
SMotionEmission ParticleSampleBirth(const CPlugParticleSplashModel& splash, const SMotionEmission& emitter, u32* seed);

GmVec3 ParticleDirection(float pitch, float yaw); // in degrees
u32 ParticleToMs(float seconds);                  // 0 for what is no length of time

// How something moves after its birth: it falls, and the air holds it back.
struct SSceneParticleMotion {
    struct SPoint {
        GmVec3 Position, Velocity;
    };
    SPoint At(float age) const; // in seconds

    GmVec3 Position, Velocity, Acceleration;
    float Friction = 0;
};

struct SSceneParticleLife {
    bool IsAlive(u32 time) const { return Birth <= time && time < Death; }
    float GetRatio(u32 time) const { return float(time - Birth) / float(Death - Birth); }

    u32 Birth = 0, Death = 0;
};
SSceneParticleLife ParticleDrawLife(const CPlugParticleEmitterSubModel& model, u32 time, u32* seed);
GmVec3 ParticleDrawWeight(const CPlugParticleEmitterSubModel& model, u32* seed);
float ParticleDrawFriction(const CPlugParticleEmitterSubModel& model, float intensity, u32* seed);
