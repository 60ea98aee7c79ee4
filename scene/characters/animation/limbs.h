#pragma once

#include "scene/characters/animation/anim_char.h"

// Functions that make limbs reach for a target, beyond what the clips do with them. Poses are local: each joint is
// relative to its parent.

// Moves the end of `chain` to `target`, or as near as the limb reaches. With `align`, the end also turns like `target`.
// A straight limb stays as it is.
void AnimReach(const SAnimStepContext& step, const SPlugSkelIkChain& chain, const GmTransQuat& target, bool align,
               std::span<GmTransQuat> pose);

struct SAnimFootFlags {
    bool PutsFeetOnGround = false; // the feet stand on the ground below them, and come together where there is none
    // The feet come together where there is no ground, and elsewhere stay as the clips have them. This flag has no
    // effect if PutsFeetOnGround is set.
    bool CentersFeetInAir = false;
};
void AnimFootGroundIK(const SAnimStepContext& step, const CHmsCollZone* zone, SAnimFootFlags flags,
                      SAnimCharDebug* debug, std::span<GmTransQuat> pose);

struct SAnimWallPushSettings {
    u32 Duration, RiseDuration; // in ms: how long the push lasts, and after how long the push is strongest
    float FootMoveToWall, FootMoveUp;
};
void AnimWallPush(const SAnimStepContext& step, const SAnimWallPushSettings& settings, u32 time,
                  std::span<GmTransQuat> pose);
// Returns how strong a push is at `time`, from 0 to 1. The push begins at `start`, is strongest `riseDuration` ms
// later, but at the latest after half of `duration`, and is over after `duration`.
float AnimPushProfile(u32 time, u32 duration, u32 start, u32 riseDuration);
