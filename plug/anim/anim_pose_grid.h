#pragma once

#include "plug/anim/anim_clip.h"

// Poses that are imported and saved, but that nothing plays. `Poses` has all joints of the joint group, pose after
// pose. Each pose has a point of a plane in `Coords`.
struct SPlugAnimPoseGroup {
    CMwId Name;
    u32 JointGroup = kNoAnimIndex;
    u32 PoseCount = 0;
    std::vector<GmTransQuat> Poses;
    std::vector<GmVec2> Coords;
    std::vector<CMwId> PoseNames;
    bool HasDifferenceClip = false;
    CMwId DifferenceFromClip;

    void Archive(CClassicArchive& archive);
};

// A grid of poses to blend between. For each joint of the group, `Poses` has what each cell adds to the reference pose.
struct SPlugAnimPoseGrid {
    size_t GetCellCount() const { return Xs.size() * Ys.size(); }
    // Fills `Poses` from RefPoseJoints, which must be set, and from `globals`: the global poses of all joints of the
    // skeleton, cell after cell. Cells that are missing there add nothing.
    void BuildPoses(const SPlugAnimJointGroup& group, const CPlugSkel& skel, std::span<const GmTransQuat> globals);
    void UpdateRefPoseRots(const SPlugAnimJointGroup& group);
    void Archive(CClassicArchive& archive, u32 version, u32 graphVersion);

    CMwId Name;
    u32 JointGroup = kNoAnimIndex;
    std::vector<float> Xs, Ys;
    std::vector<GmTransQuat> RefPoseJoints; // global poses, one per joint of the skeleton
    std::vector<GmQuat> RefPoseRots;        // the rotations in RefPoseJoints, one per joint of the group
    std::vector<GmTransQuat> Poses;         // empty until an import has computed them

    // The takes that an import looks for; not saved.
    CMwId RefPose;
    std::vector<CMwId> PoseNames; // row by row
};
