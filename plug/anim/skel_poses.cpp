// Converts the poses of a skeleton between local and global ones.
#include "plug/anim/skel.h"

void CPlugSkel::GlobalIsosToLocals(std::span<const GmIso4> globals, std::span<GmTransQuat> locals) const
{
    for (u32 joint = 0; joint < GetJointCount(); ++joint) {
        GmIso4 local = globals[joint];
        // Reads only global poses, so the joints can be handled in any order.
        if (const u32 parent = JointParentIndexs[joint]; parent != kNoJoint) local.MultLeftInverse(globals[parent]);
        locals[joint] = { GmQuat().SetFromMat3(local).Normalize(), local.Transl };
    }
}

void CPlugSkel::LocalsToGlobalIsos(std::span<const GmTransQuat> locals, std::span<GmIso4> globals) const
{
    // Needs a current `m_ParentsFirst`: the global pose of a parent must be finished before its
    // children multiply by it.
    for (const u16 joint : m_ParentsFirst) {
        globals[joint].SetFromTransQuat(locals[joint]);
        if (const u32 parent = JointParentIndexs[joint]; parent != kNoJoint) globals[joint].MultLeft(globals[parent]);
    }
}

// The two spans must not be the same list, since a parent that is already local would spoil its
// children.
void CPlugSkel::GlobalsToLocals(std::span<const GmTransQuat> globals, std::span<GmTransQuat> locals) const
{
    for (u32 joint = 0; joint < GetJointCount(); ++joint) {
        const u32 parent = JointParentIndexs[joint];
        locals[joint] = parent == kNoJoint ? globals[joint] : globals[parent].Inverse() * globals[joint];
    }
}

void CPlugSkel::LocalsToGlobals(std::span<const GmTransQuat> locals, std::span<GmTransQuat> globals) const
{
    for (const u16 joint : m_ParentsFirst) {
        const u32 parent = JointParentIndexs[joint];
        globals[joint] = parent == kNoJoint ? locals[joint] : globals[parent] * locals[joint];
        // Children build on this rotation, so without this step rounding errors would grow along
        // the chain.
        globals[joint].Rot.Normalize();
    }
}

// Returns the pose of `joint` relative to `ancestor`, a joint above it, or to the skeleton if `ancestor` is kNoJoint.
GmTransQuat CPlugSkel::GetPoseBelow(std::span<const GmTransQuat> locals, u32 joint, u32 ancestor) const
{
    // Puts the local pose of each higher joint in front. For joint 5 below 4 below the ancestor 3,
    // the result is the pose of 4 times that of 5.
    GmTransQuat pose = locals[joint];
    while ((joint = JointParentIndexs[joint]) != ancestor && joint != kNoJoint) pose = locals[joint] * pose;
    return pose;
}

GmTransQuat CPlugSkel::GetJointGlobal(std::span<const GmTransQuat> locals, u32 joint) const
{
    return GetPoseBelow(locals, joint, kNoJoint);
}

GmQuat CPlugSkel::GetJointGlobalRot(std::span<const GmTransQuat> locals, u32 joint) const
{
    GmQuat turn = locals[joint].Rot;
    while ((joint = JointParentIndexs[joint]) != kNoJoint) turn = locals[joint].Rot * turn;
    return turn;
}

CPlugSkel::SChainGlobals CPlugSkel::GetChainGlobals(std::span<const GmTransQuat> locals, u32 end, u32 start) const
{
    const u32 parent = JointParentIndexs[start];
    const GmTransQuat ofParent = parent == kNoJoint ? GmTransQuat() : GetJointGlobal(locals, parent);
    // `start` must be `end` or a joint above it. The stretch above `start` is walked once and
    // serves both results. If `start` is a root, GetPoseBelow climbs to the top by itself.
    return { ofParent * GetPoseBelow(locals, end, parent), ofParent };
}
