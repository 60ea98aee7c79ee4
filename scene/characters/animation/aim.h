#pragma once

#include "scene/characters/animation/layer.h"

// Functions that bend a character's pose towards the point where it aims or looks, or towards an attractor, whose beam
// pulls the character. Poses are local: each joint is relative to its parent.

// Where a value lies on one axis of a pose grid: between the indices First and Next. Blend is 0 at First, 1 at Next.
struct SAnimGridPlace {
    u32 First = 0, Next = 0;
    float Blend = 0;
    bool operator==(const SAnimGridPlace&) const = default;
};
SAnimGridPlace AnimGridAxisLookup(std::span<const float> values, float x);

struct SAnimAimScratch {
    SAnimPose Sum;
    std::vector<GmTransQuat> Pose, Globals;
    std::vector<GmTransQuat> Deltas; // for each track, how a grid of poses changes its joint
};
void AnimApplyPoseGrids(const SAnimStepContext& step, float weight, const SAnimPoseGridList& grids,
                        std::vector<GmTransQuat>& pose, SAnimAimScratch& scratch);
void AnimApplyLookIK(const SAnimStepContext& step, float weight, std::span<GmTransQuat> pose);

// Adds the pose of a body that hangs on an attractor.
void AnimApplyProceduralAttractor(const SAnimStepContext& step, SAnimNodeState& node, float weight, SAnimPose& sum,
                                  SAnimTransformSum& root, std::vector<GmTransQuat>& hangingPose);
