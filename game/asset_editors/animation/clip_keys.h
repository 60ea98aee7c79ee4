#pragma once

#include "plug/anim/anim_edition_clip.h"

#include <functional>

// What the clip editor does with the keys of a clip. The skeleton is the one that the clip names; joints are found by
// the tables of its set-up, so without one they are not found.

inline constexpr float kKeyGap = 0.002f; // between neighbours, when one is moved

// Moves the keys that lie at a time, in all of the curves, as far as the others let them. Answers where they are now.
float MoveKeys(std::span<CFastBufferKeyBase* const> curves, float from, float to);

// Swaps left and right. Doing it twice changes nothing.
void MirrorKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel);

// Writes the pose into the effector layer, as the difference to what the clip has at that time.
void AddEffectorKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel, float time, const SPlugAnimPose& pose);
void CopyEffectorKeys(SPlugAnimEditionClip& clip, float from, float to);

// Every 0.1 s there is a key on the ground below the hips, which the function finds in the space of the character.
// Whole hours get none: such a duration comes from a damaged file.
void MakeRootMotionKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel,
                        const std::function<GmVec3(const GmVec3& hips)>& findGround);
// Where the poses have keys, the camera looks where the head does.
void MakeCameraKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel);

inline u16 GetStdJoint(const CPlugSkel& skel, u32 stdJoint)
{
    return skel.Setup ? skel.Setup->StdJoints[stdJoint] : kNoJoint;
}
