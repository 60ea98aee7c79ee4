#pragma once

#include "plug/anim/skel.h"
#include "plug/anim/two_bone_ik.h"

struct SPlugAnimJointIk {
    u32 IkOn = 0;     // the joint, if it ends an IK chain, reaches for its global pose
    u32 IkRotate = 0; // the joint also turns as in its global pose
};

// How the IK of a pose was solved: one entry for each chain of the skeleton's set-up.
struct SPlugAnimIkState {
    void Init(const CPlugSkel& skel) { ChainSolutions.assign(skel.Setup ? skel.Setup->IkChains.size() : 0, {}); }

    std::vector<SIkSolveInfo> ChainSolutions;
};

// All joints of a skeleton at one instant. Without a set-up a skeleton has neither chains nor limits.
struct SPlugAnimPose {
    void InitFromSkel(const CPlugSkel& skel); // sets all joints to the rest pose of `skel`
    void CopyFrom(const SPlugAnimPose& other, bool withIks);
    bool Equals(const SPlugAnimPose& other) const; // compares all but the IK switches

    // UpdateGlobals and UpdateGlobalsWithIk compute the global poses from the local ones. UpdateGlobalsWithIk first
    // bends the chains whose IK is on, so that their ends reach for the global poses that they had.
    void UpdateGlobals(const CPlugSkel& skel) { skel.LocalsToGlobals(Locals, Globals); }
    void UpdateGlobalsWithIk(const CPlugSkel& skel, SPlugAnimIkState* state = nullptr);
    // Swings the middle joint towards `middleTarget` while the end of the chain stays. Reads the global poses, but does
    // not update them.
    void BendChainTowardPoint(const CPlugSkel& skel, const GmVec3& middleTarget, u32 chain, bool keepEndRotation,
                              SIkSolveInfo* info = nullptr);

    // Returns `rotation` within the joint's limits, which the set-up must have built. `weight` tells how much of the
    // correction is applied, from 0 to 1.
    GmQuat LimitJointRotation(const CPlugSkel& skel, u32 joint, const GmQuat& rotation, float weight) const;
    void ApplyJointLimits(const CPlugSkel& skel, float weight);

    void Archive(CClassicArchive& archive);

    std::vector<GmTransQuat> Locals, Globals;
    std::vector<SPlugAnimJointIk> Iks;
    float Tag = -1; // a number that the owner of the pose may keep with it, though none does; not saved
};

float WrapAngle(float angle); // returns the same angle as a number from -pi up to pi
inline GmVec3 RotateByInverseQuat(GmVec3 vector, const GmQuat& turn) { return vector.RotateByQuat(turn.Conjugate()); }
// Copies nothing unless both lists have the same length.
inline void CopyTransQuats(std::span<GmTransQuat> to, std::span<const GmTransQuat> from)
{
    if (to.size() == from.size()) std::copy(from.begin(), from.end(), to.begin());
}
