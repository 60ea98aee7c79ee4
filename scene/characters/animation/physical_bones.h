#pragma once

#include "plug/anim/skel.h"

struct SAnimBoneState {
    GmQuat Rot;
    GmVec3 Pos;
    GmVec3 AngularVel;
};

// The bones of a character that swing after it. The pose is global, in the space of the character, which stands at a
// position and is not turned: bones and their children are moved in it.
void AnimPhysicalBonesInit(const CPlugSkel& skel, const GmVec3& pos, std::span<const GmTransQuat> pose,
                           std::span<SAnimBoneState> states);
void AnimPhysicalBonesStep(const CPlugSkel& skel, const GmVec3& pos, float dt, std::span<GmTransQuat> pose,
                           std::span<SAnimBoneState> states);

GmQuat QuatIntegrate(const GmVec3& angularVel, const GmQuat& turn, float dt);
