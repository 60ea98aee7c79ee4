#pragma once

#include "core/gm/gm.h"

#include <span>

// Calculations for a single step of an animation or a simulation.

// Moves the value by rate * dt towards the target, but not beyond it.
void GmApproach(float* value, float target, float rate, float dt);

// How fast a value moves to its target: Gain times the distance, but at least MinRate and at most MaxRate.
struct GmApproachParams {
    float Gain = 1, MinRate = 0, MaxRate = 0;
};
void GmApproachProportional(float* value, float target, const GmApproachParams& rising, const GmApproachParams& falling,
                            float dt);

// The heading is an angle about y.
struct GmPlanarPose {
    GmVec3 Pos;
    float Heading = 0;
};
// Turns the pose about the origin, then moves it.
void GmPlanarPoseIntegrate(GmPlanarPose* pose, const GmPlanarPose& parent);

// Blend lists of poses that have the same length. The indexed form blends only the poses that `indices` names.
void GmTransQuatBlendArrays(std::span<const GmTransQuat> a, std::span<const GmTransQuat> b, float weightOfB,
                            std::span<GmTransQuat> blended);
void GmTransQuatBlendIndexed(std::span<const GmTransQuat> a, std::span<const GmTransQuat> b,
                             std::span<const u16> indices, float weightOfB, std::span<GmTransQuat> blendedWithoutGaps);
