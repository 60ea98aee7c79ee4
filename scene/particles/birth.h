#pragma once

#include "scene/particles/emitter.h"

class CPlugParticleSplashModel;

// Returns `value` plus a random number between -`variation` and `variation`. Draws the number even if `variation` is 0,
// so that the numbers drawn after it do not depend on `variation`.
float ParticleVary(u32* seed, float value, float variation);

// Returns where a particle starts and how it moves, from the state of its emitter.
SMotionEmission ParticleSampleBirth(const CPlugParticleSplashModel& splash, const SMotionEmission& emitter, u32* seed);

GmVec3 ParticleDirection(float pitch, float yaw); // `pitch` and `yaw` are in degrees
u32 ParticleToMs(float seconds);                  // 0 if `seconds` is not a positive, finite number

// How a particle moves after its birth: with a constant acceleration, and with friction.
struct SSceneParticleMotion {
    struct SPoint {
        GmVec3 Position, Velocity;
    };
    SPoint At(float age) const; // `age` is in seconds

    GmVec3 Position, Velocity, Acceleration;
    float Friction = 0;
};

struct SSceneParticleLife {
    bool IsAlive(u32 time) const { return Birth <= time && time < Death; }
    float GetRatio(u32 time) const { return float(time - Birth) / float(Death - Birth); }

    u32 Birth = 0, Death = 0;
};
SSceneParticleLife ParticleRandomLife(const CPlugParticleEmitterSubModel& model, u32 time, u32* seed);
GmVec3 ParticleRandomAcceleration(const CPlugParticleEmitterSubModel& model, u32* seed);
float ParticleFrictionAtBirth(const CPlugParticleEmitterSubModel& model, float intensity, u32* seed);
