/*
 * Turns weighted sums of joint transforms into poses, and moves values towards their targets. A
 * pose is cleared to the number of joints before clips are added; the sums are then normalised in
 * place, or go unnormalised to AnimApplyOverride or AnimApplyAdditive, which divide the positions
 * by the weight themselves. The other Converge functions are built on ConvergeReal.
 */
#include "scene/characters/animation/pose.h"

#include "core/gm/gm_motion.h"

// Normalizes a turn as GmQuat::Normalize does, but stands in this file, so that the compiler can make it part of the
// loops over all joints.
static GmQuat Normalized(const GmQuat& turn)
{
    const float square = Dot(turn, turn);
    // Comparisons with NaN are false, so a NaN gives the default turn, as a zero sum does.
    return square > 1e-30f && square < 1e10f ? AddScaled({ 0, 0, 0, 0 }, turn, 1 / std::sqrt(square)) : GmQuat();
}

void SAnimTransformSum::Normalize()
{
    if (Weight < kMinAnimWeight) return;
    Sum.Rot = Normalized(Sum.Rot);
    // Weight is kept, so a second call would divide the position again.
    Sum.Trans *= 1 / Weight;
}

void AnimClearPose(SAnimPose& pose, size_t jointCount) { pose.assign(jointCount, {}); }

void AnimNormalizePose(SAnimPose& pose)
{
    for (SAnimTransformSum& joint : pose) joint.Normalize();
}

void AnimApplyOverride(std::span<GmTransQuat> pose, const SAnimPose& layer, float coef)
{
    // The layer needs at least as many joints as the pose.
    for (size_t i = 0; i < pose.size(); ++i) {
        const auto& [sum, weight] = layer[i];
        if (weight < kMinAnimWeight) continue;
        const GmQuat kept = AddScaled({ 0, 0, 0, 0 }, pose[i].Rot, 1 - coef);
        // The sign keeps the blend on the shorter way. With coef 0.5 and weights that add up to
        // 0.4, the pose enters with 0.5 and the animation with about 0.2.
        pose[i].Rot = Normalized(AddScaled(kept, sum.Rot, Dot(pose[i].Rot, sum.Rot) > 0 ? coef : -coef));
        pose[i].Trans = pose[i].Trans * (1 - coef) + sum.Trans * (coef / weight);
    }
}

void AnimApplyAdditive(std::span<GmTransQuat> pose, const SAnimPose& layer, float positionCoef)
{
    for (size_t i = 0; i < pose.size(); ++i) {
        const auto& [sum, weight] = layer[i];
        if (weight < kMinAnimWeight) continue;
        // Comes before the rotation changes, since the offset is meant in the axes of the pose so
        // far.
        pose[i].Trans += GmVec3(sum.Trans * (positionCoef / weight)).RotateByQuat(pose[i].Rot);
        if (positionCoef > 0) pose[i].Rot = pose[i].Rot * GmQuat(sum.Rot).Normalize();
    }
}

void ConvergeReal(float* value, float target, const SAnimConvergence& convergence, float dt)
{
    const auto& [speed, minSpeedFactor, maxSpeedFactor] = convergence;
    // With a speed of 5 and the default factors, a distance of 2 gives 7.5 rather than 10, and a
    // distance of 0.1 gives 1 rather than 0.5.
    const GmApproachParams params = { speed, speed * minSpeedFactor, speed * maxSpeedFactor };
    GmApproachProportional(value, target, params, params, dt);
}

void ConvergeAngle(float* value, float target, const SAnimConvergence& convergence, float dt)
{
    // The target is moved next to the value: from 3 to -3, it becomes about 3.28, so the value
    // crosses pi instead of going back through 0.
    ConvergeReal(value, *value + AngleDelta(*value, target), convergence, dt);
    *value = WrapAngle(*value);
}

void ConvergeVec3(GmVec3* value, const GmVec3& target, const SAnimConvergence& convergence, float dt)
{
    for (u32 axis = 0; axis < 3; ++axis) ConvergeReal(&(*value)[axis], target[axis], convergence, dt);
}

void ConvergeDirection(GmVec3* value, const GmVec3& target, const SAnimConvergence& convergence, float dt)
{
    ConvergeVec3(value, target, convergence, dt);
    value->Normalize();
}
