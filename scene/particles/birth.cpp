/*
 * Draws the random starting state of particles: place, orientation, velocity, life, acceleration
 * and friction. The draws all advance the caller's `seed`, so a result depends on the number and
 * order of the draws before it. ParticleSampleBirth builds a place in the emitter's own frame and
 * then carries it over with emitter.Loc. After the birth nothing is random:
 * SSceneParticleMotion::At computes the state at an age directly, without steps from frame to
 * frame.
 */
#include "scene/particles/birth.h"

#include "core/gm/gm_by_axis.h"
#include "core/gm/gm_random.h"
#include "plug/shading/effects/particle_models.h"

#include <algorithm>
#include <cmath>

using CSplash = CPlugParticleSplashModel;

namespace {

constexpr float kDegree = kPi / 180;

float DrawUnit(u32* seed) { return GmRandRealSeeded(seed, -1, 1); }
float DrawWithin(u32* seed, float reach) { return GmRandRealSeeded(seed, -reach, reach); }

GmVec3 DrawInCube(u32* seed)
{
    const float x = DrawUnit(seed), y = DrawUnit(seed), z = DrawUnit(seed);
    return { x, y, z };
}

GmVec3 DrawOffset(const CSplash& splash, const GmVec3& half, u32* seed)
{
    switch (splash.PosType) {
    case CSplash::RandomInZone:
        return Scaled(half, DrawInCube(seed));
    case CSplash::FixedPosTimeHalfSize:
        return Scaled(half, splash.Pos);
    // Points outside the unit ball are drawn again, which keeps the accepted ones evenly spread.
    // About 52% of the cube lies in the ball, so the number of draws differs from call to call.
    case CSplash::RandomInEllipsoid:
        for (;;)
            if (const GmVec3 point = DrawInCube(seed); SquaredLength(point) <= 1) return Scaled(half, point);
    case CSplash::RandomOnCircleXY:
    case CSplash::RandomOnCircleXZ: {
        const float angle = GmRandRealSeeded(seed, 0, 2 * kPi), x = std::cos(angle), other = std::sin(angle);
        return Scaled(half,
                      splash.PosType == CSplash::RandomOnCircleXY ? GmVec3{ x, other, 0 } : GmVec3{ x, 0, other });
    }
    default:
        return splash.Pos;
    }
}

GmVec3 DrawDirection(const CSplash& splash, u32* seed)
{
    if (splash.VelAlongDir) return { 0, 0, 1 };
    const float pitch = DrawWithin(seed, splash.VelPitchVariation) + splash.VelPitch;
    const float yaw = DrawWithin(seed, splash.VelYawVariation) + splash.VelYaw;
    return ParticleDirection(pitch, yaw);
}

} // namespace

float ParticleVary(u32* seed, float value, float variation) { return value + variation * DrawUnit(seed); }

// Pitch 0 and yaw 0 give +Z. Yaw 90 turns this to +X, and pitch 90 gives -Y, so a positive pitch
// leans towards -Y.
GmVec3 ParticleDirection(float pitch, float yaw)
{
    pitch *= kDegree;
    yaw *= kDegree;
    return { std::cos(pitch) * std::sin(yaw), -std::sin(pitch), std::cos(pitch) * std::cos(yaw) };
}

u32 ParticleToMs(float seconds)
{
    if (!(seconds > 0) || !std::isfinite(seconds)) return 0;
    // The minimum is taken in double, because float cannot hold 0x7FFFFFFF exactly. With this cap,
    // a birth time below 2^31 plus a life does not wrap around.
    return u32(std::min(double(1000 * seconds), double(0x7FFFFFFF)));
}

SMotionEmission ParticleSampleBirth(const CSplash& splash, const SMotionEmission& emitter, u32* seed)
{
    SMotionEmission birth = emitter;
    birth.HalfSize = Scaled(emitter.HalfSize, splash.SizeScale);

    GmIso4 place;
    place.Transl = DrawOffset(splash, birth.HalfSize, seed);
    if (splash.OrientationOffset) {
        const float pitch = DrawWithin(seed, splash.PitchVariation), yaw = DrawWithin(seed, splash.YawVariation),
                    roll = DrawWithin(seed, splash.RollVariation);
        place.RotateZ((splash.Roll + roll) * kDegree);
        place.RotateX((splash.Pitch + pitch) * kDegree);
        place.RotateY((splash.Yaw + yaw) * kDegree);
    }
    birth.Loc = place.MultLeft(emitter.Loc);

    const GmVec3 direction = DrawDirection(splash, seed);
    const float speed = ParticleVary(seed, splash.VelLength, splash.VelLengthVariation);
    // The direction is turned by emitter.Loc and not by birth.Loc, so the orientation offset above
    // has no effect on the velocity.
    birth.Vel = (direction * speed).MultMat3(emitter.Loc) + emitter.Vel * splash.VelBaseCoef;
    return birth;
}

SSceneParticleMotion::SPoint SSceneParticleMotion::At(float age) const
{
    // Without friction the formulas below would divide by zero. As the friction goes to 0, `way`
    // approaches `age` and `fall` approaches age * age / 2, so the two branches agree at the
    // threshold.
    if (!(std::fabs(Friction) > 0.00001f))
        return { Position + Velocity * age + Acceleration * (age * age * 0.5f), Velocity + Acceleration * age };
    // Computed in double, because with little friction `age` and `way` are nearly equal.
    const double k = Friction, way = -std::expm1(-k * age) / k, fall = (age - way) / k, rest = std::exp(-k * age);
    SPoint point;
    for (u32 axis = 0; axis < 3; ++axis) {
        const double v = Velocity[axis], g = Acceleration[axis];
        point.Position[axis] = float(Position[axis] + v * way + g * fall);
        point.Velocity[axis] = float(v * rest + g * way);
    }
    return point;
}

SSceneParticleLife ParticleRandomLife(const CPlugParticleEmitterSubModel& model, u32 time, u32* seed)
{
    return { time, time + ParticleToMs(ParticleVary(seed, model.Life, model.LifeVariation)) };
}

GmVec3 ParticleRandomAcceleration(const CPlugParticleEmitterSubModel& model, u32* seed)
{
    return { 0, ParticleVary(seed, model.WeightBirth, model.WeightBirthVariation), 0 };
}

// The random friction is drawn even if the intensity replaces it, so that later draws stay the
// same. With a base of 0.2, intensity 0.5 gives 0.8 * 0.5 + 0.2 = 0.6, and intensity 1 gives 1.
float ParticleFrictionAtBirth(const CPlugParticleEmitterSubModel& model, float intensity, u32* seed)
{
    const float friction = ParticleVary(seed, model.FluidFrictionBirth, model.FluidFrictionBirthVariation);
    const float base = model.FluidFrictionBirthIntensityBase;
    return model.FluidFrictionBirthUseIntensity ? (1 - base) * intensity + base : friction;
}
