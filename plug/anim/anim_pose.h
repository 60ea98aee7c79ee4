#pragma once

#include "plug/anim/skel.h"
#include "plug/anim/two_bone_ik.h"

struct SPlugAnimJointIk {
    u32 IkOn = 0;     // the joint reaches for its global pose
    u32 IkRotate = 0; // and turns with it
};

// What the solves of a pose went through, one for each chain of the skeleton's set-up.
struct SPlugAnimIkState {
    void Init(const CPlugSkel& skel) { Solves.assign(skel.Setup ? skel.Setup->IkChains.size() : 0, {}); }

    std::vector<SIkSolveInfo> Solves;
};

// All joints of a skeleton at one instant. Without a set-up a skeleton has neither chains nor limits.
struct SPlugAnimPose {
    void InitFromSkel(const CPlugSkel& skel); // at rest
    void CopyFrom(const SPlugAnimPose& other, bool withIks);
    bool Equals(const SPlugAnimPose& other) const; // whatever the switches say

    // The global poses from the local ones. With IK, chains first reach for the global poses that their ends had.
    void UpdateGlobals(const CPlugSkel& skel) { skel.LocalsToGlobals(Locals, Globals); }
    void UpdateGlobalsWithIk(const CPlugSkel& skel, SPlugAnimIkState* state = nullptr);
    // Swings the middle joint while the end stays. The global poses are read, and not brought up to date.
    void BendChainTowardPoint(const CPlugSkel& skel, const GmVec3& point, u32 chain, bool keepEndRotation,
                              SIkSolveInfo* info = nullptr);

    // Within the limits that the set-up has built, as far as the weight says.
    GmQuat LimitJointRotation(const CPlugSkel& skel, u32 joint, const GmQuat& rotation, float weight) const;
    void ApplyJointLimits(const CPlugSkel& skel, float weight);

    void Archive(CClassicArchive& archive);

    std::vector<GmTransQuat> Locals, Globals;
    std::vector<SPlugAnimJointIk> Iks;
    float Tag = -1; // free for whoever keeps the pose; not saved
};

float WrapAngle(float angle); // from -pi up to pi
inline GmVec3 RotateByInverseQuat(GmVec3 vector, const GmQuat& turn) { return vector.RotateByQuat(turn.Conjugate()); }
// Only between poses of as many joints.
inline void CopyTransQuats(std::span<GmTransQuat> to, std::span<const GmTransQuat> from)
{
    if (to.size() == from.size()) std::copy(from.begin(), from.end(), to.begin());
}
