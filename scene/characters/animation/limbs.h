#pragma once

#include "scene/characters/animation/anim_char.h"

// Limbs that reach for something beyond what the clips do with them. Poses are local ones.

// The end of a chain comes as near to a target as it can; aligned, it also turns like it.
void AnimReach(const SAnimStepContext& step, const SPlugSkelIkChain& chain, const GmTransQuat& target, bool align,
               std::span<GmTransQuat> pose);

struct SAnimFootFlags {
    bool Casting = false;   // the feet look for the ground
    bool Centering = false; // and come together where there is none
};
void AnimFootGroundIK(const SAnimStepContext& step, const CHmsCollZone* zone, SAnimFootFlags flags,
                      SAnimCharDebug* debug, std::span<GmTransQuat> pose);

struct SAnimWallPushSettings {
    u32 Duration, TopDuration; // in ms: of the whole, and until it is strongest
    float HDist, VDist;
};
void AnimWallPush(const SAnimStepContext& step, const SAnimWallPushSettings& settings, u32 time,
                  std::span<GmTransQuat> pose);
float AnimPushProfile(u32 time, u32 duration, u32 start, u32 top); // how strong a push is: from 0 to 1, and back
