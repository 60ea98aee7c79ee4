/*
 * Computes what each cell of a pose grid adds to the reference pose. BuildPoses lets each joint of
 * the group ride on its parent's pose in the cell, and keeps the difference to where the joint
 * really is.
 */
#include "plug/anim/anim_pose_grid.h"

// Returns how the pose `actual` of a joint differs from `carried`, the pose that the joint has if it only moves with
// its parent. Both are in the space of the skeleton.
static GmTransQuat GetDifference(const GmTransQuat& carried, const GmTransQuat& actual)
{
    constexpr float kNothing = 1e-10f;
    const GmVec3 move = actual.Trans - carried.Trans;
    // Applied after the carried rotation, this turn gives the actual one.
    const GmQuat turn = actual.Rot * carried.Rot.Conjugate();
    return { turn.w * turn.w > kNothing ? turn : GmQuat(), SquaredLength(move) > kNothing ? move : GmVec3() };
}

void SPlugAnimPoseGrid::BuildPoses(const SPlugAnimJointGroup& group, const CPlugSkel& skel,
                                   std::span<const GmTransQuat> globals)
{
    const size_t jointCount = skel.GetJointCount(), cellCount = GetCellCount();
    RefPoseJoints.resize(jointCount);
    UpdateRefPoseRots(group);
    std::vector<GmTransQuat> refLocals(jointCount);
    skel.GlobalsToLocals(RefPoseJoints, refLocals);

    // The entries lie joint after joint, with all cells of a joint together: with 9 cells, cell 4
    // of the group's joint 2 is entry 22.
    Poses.assign(cellCount * std::max(jointCount, group.Joints.size()), {});
    for (size_t cell = 0; cell < cellCount && (cell + 1) * jointCount <= globals.size(); ++cell) {
        const std::span<const GmTransQuat> pose = globals.subspan(cell * jointCount);
        for (size_t i = 0; i < group.Joints.size(); ++i) {
            const u32 joint = group.Joints[i], parent = skel.JointParentIndexs[joint];
            const GmTransQuat carried = parent == kNoJoint ? refLocals[joint] : pose[parent] * refLocals[joint];
            Poses[i * cellCount + cell] = GetDifference(carried, pose[joint]);
        }
    }
}

void SPlugAnimPoseGrid::UpdateRefPoseRots(const SPlugAnimJointGroup& group)
{
    RefPoseRots.clear();
    // A joint outside the reference pose gets no rotation, which keeps the list in step with the
    // group.
    for (const u16 joint : group.Joints)
        RefPoseRots.push_back(joint < RefPoseJoints.size() ? RefPoseJoints[joint].Rot : GmQuat());
}
