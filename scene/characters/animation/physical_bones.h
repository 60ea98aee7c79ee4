#pragma once

#include "plug/anim/skel.h"

struct SAnimSwingingBoneState {
    GmQuat Rot;
    GmVec3 Pos;
    GmVec3 AngularVel;
};

// Some bones swing after the character. `pose` holds the places of the joints relative to the position `pos` of the
// character, not to their parents. AnimPhysicalBonesStep turns the swinging bones in `pose`, and moves the CarriedChild
// of each swinging bone.
void AnimPhysicalBonesInit(const CPlugSkel& skel, const GmVec3& pos, std::span<const GmTransQuat> pose,
                           std::span<SAnimSwingingBoneState> states);
void AnimPhysicalBonesStep(const CPlugSkel& skel, const GmVec3& pos, float dt, std::span<GmTransQuat> pose,
                           std::span<SAnimSwingingBoneState> states);

GmQuat QuatIntegrate(const GmVec3& angularVel, const GmQuat& turn, float dt);
