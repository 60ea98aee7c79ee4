#pragma once

#include "plug/anim/anim_pose.h"

inline float Dot(const GmQuat& a, const GmQuat& b) { return a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z; }
inline GmQuat AddScaled(const GmQuat& a, const GmQuat& b, float k)
{
    return { a.w + b.w * k, a.x + b.x * k, a.y + b.y * k, a.z + b.z * k };
}

// A weighted sum of transforms. A quaternion and its negative are the same rotation, so Add gives each quaternion the
// sign that fits the sum.
struct SAnimTransformSum {
    void Add(const GmTransQuat& transform, float weight)
    {
        Sum.Rot = AddScaled(Sum.Rot, transform.Rot, Dot(Sum.Rot, transform.Rot) > 0 ? weight : -weight);
        Sum.Trans += transform.Trans * weight;
        Weight += weight;
    }
    void Normalize(); // if there is any weight, normalizes the rotation and divides the position by the weight

    GmTransQuat Sum{ { 0, 0, 0, 0 }, {} };
    float Weight = 0;
};

// The joints of a skeleton, each in the space of its parent, while animations are blended into them.
using SAnimPose = std::vector<SAnimTransformSum>;

inline constexpr float kMinAnimWeight = 1e-5f;

void AnimClearPose(SAnimPose& pose, size_t jointCount);
void AnimNormalizePose(SAnimPose& pose);
// Apply an animation to a pose. `layer` is the weighted sum of the animation's clips, not normalised. AnimApplyOverride
// blends from the pose to the animation. In positions, the share of the animation is exactly `coef`, so that bones keep
// their lengths. In rotations, the share is smaller while the weights of the clips add up to less than 1.
// AnimApplyAdditive adds the animation to the pose: rotations in full, and positions times `positionCoef`.
void AnimApplyOverride(std::span<GmTransQuat> pose, const SAnimPose& layer, float coef);
void AnimApplyAdditive(std::span<GmTransQuat> pose, const SAnimPose& layer, float positionCoef);

// How fast a value approaches its target: Speed times the distance. A distance below MinSpeedFactor counts as
// MinSpeedFactor, and a distance above MaxSpeedFactor as MaxSpeedFactor.
struct SAnimConvergence {
    float Speed, MinSpeedFactor = 0.2f, MaxSpeedFactor = 1.5f;
};
void ConvergeReal(float* value, float target, const SAnimConvergence& convergence, float dt);
void ConvergeAngle(float* value, float target, const SAnimConvergence& convergence, float dt);
void ConvergeVec3(GmVec3* value, const GmVec3& target, const SAnimConvergence& convergence, float dt);
void ConvergeDirection(GmVec3* value, const GmVec3& target, const SAnimConvergence& convergence, float dt);

inline float SmoothStep(float x) { return x * x * (3 - 2 * x); }               // rises from 0 to 1, soft at both ends
inline float AngleDelta(float from, float to) { return WrapAngle(to - from); } // the shorter way round
inline float AngleDistance(float a, float b) { return std::fabs(AngleDelta(a, b)); }
inline float GetAnimYaw(const GmQuat& turn) // returns the yaw of the turned z axis
{
    const GmVec3 ahead = GmVec3{ 0, 0, 1 }.RotateByQuat(turn);
    return std::atan2(ahead.x, ahead.z);
}
