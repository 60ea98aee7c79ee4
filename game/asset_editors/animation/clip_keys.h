#pragma once

#include "plug/anim/anim_edition_clip.h"

#include <functional>

// Functions of the clip editor for the keys of a clip. `skel` is the skeleton that the clip names. Without a Setup,
// `skel` does not tell which joint is the head, and which joints are the left and the right one of a pair.

inline constexpr float kLeastKeyGap = 0.002f; // in seconds, between a moved key and its neighbours

// Moves the keys at the time `from` in all curves to the time `to`, or as far as their neighbours and the start of the
// clip allow. Returns their new time.
float MoveKeys(std::span<CFastBufferKeyBase* const> curves, float from, float to);

// Swaps left and right in a clip, but not in its auxiliary track. A second call swaps them back.
void MirrorKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel);

// Adds keys to the effector layer that move the hips, the feet and the hands to where `pose` has them.
void AddEffectorKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel, float time, const SPlugAnimPose& pose);
void CopyEffectorKeys(SPlugAnimEditionClip& clip, float from, float to);

// Replaces the keys of the root motion: one every 0.1 s, on the ground below the hips. `findGround` finds the ground in
// the space of the character. A clip of more than an hour gets no keys, because such a duration comes from a damaged
// file.
void MakeRootMotionKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel,
                        const std::function<GmVec3(const GmVec3& hips)>& findGround);
// Replaces the keys of the camera: one at each time at which the first joint has a key. The camera looks where the head
// does.
void MakeCameraKeysFromHead(SPlugAnimEditionClip& clip, const CPlugSkel& skel);

inline u16 GetStdJoint(const CPlugSkel& skel, u32 stdJoint)
{
    return skel.Setup ? skel.Setup->StdJoints[stdJoint] : kNoJoint;
}
