#pragma once

#include "plug/anim/anim_index.h"
#include "plug/anim/skel.h"

// How a clip is played.
struct SPlugAnimClipParams {
    bool Looping = true;
    float WorldSpeed = 0;
    float MinPlaySpeed = 0.7f, MaxPlaySpeed = 1.3f, PlaySpeed = 1;
    // the clip's poses are relative to the first pose of the FBX take `DifferenceFromClip`
    bool HasDifferenceClip = false;
    CMwId DifferenceFromClip;
    bool RootRotation = false, FootCasting = false, FootCentering = false;
    enum EAlignOffset : u32 { None, Cling, Water } AlignOffset = None;
    CMwId VariantGroup; // not saved
    // the index of `VariantGroup` in the file's list VariantGroups, set by CreateCache
    u32 VariantGroupIndex = kNoAnimIndex;

    void Archive(CClassicArchive& archive, u32 version);
};

// Returns whole milliseconds, rounded down. Negative times, infinity and NaN give 0.
u32 AnimTimeToMs(float seconds);

// The two frames that a time lies between.
struct SPlugAnimFramePos {
    u32 FirstFrame = 0, NextFrame = 0;
    float Blend = 0; // how far the time is on the way to NextFrame, from 0 up to 1

    bool operator==(const SPlugAnimFramePos&) const = default;
};

struct SPlugAnimTiming {
    static constexpr u32 kMaxNewFrameCount = 1'000'000; // the most frames that baking a clip or one FBX import makes

    u32 KeyCount = 0;
    u32 PeriodMs = 100;   // the time from one frame to the next
    bool Looping = false; // after the last frame comes the first; otherwise the last one is held

    SPlugAnimFramePos GetFramePosMs(u32 ms) const;
    SPlugAnimFramePos GetFramePos(float seconds) const;
    bool IsFinished(u32 ms) const { return PeriodMs == 0 || ms / PeriodMs >= KeyCount; }

    void Archive(CClassicArchive& archive, u32 version);
};

// A list of joints. Clips, pose groups and pose grids have poses for the joints of one such group. `skel` in the
// functions below is the skeleton that `Skel` refers to.
struct SPlugAnimJointGroup {
    CMwId Name;
    u32 Skel = kNoAnimIndex;
    std::vector<u16> Joints = {};
    // for each joint, how far a pose grid turns it towards the grid's reference pose; 1: all the way
    std::vector<float> Weights = {};
    // place in Joints of each joint of the skeleton, or kNoJoint; CreateCache fills it
    std::vector<u16> JointToGroup = {};

    void SetFullSkeleton(const CPlugSkel& skel); // takes all joints, and names the group after the skeleton
    void SetJointsFromMask(std::span<const u32> flagPerJoint);
    bool AddJointSubtree(const CPlugSkel& skel, const CMwId& joint); // returns false if there is no such joint
    void BuildJointToGroup(const CPlugSkel& skel);
    // Writes to `jointsInOther`, for each joint of the group, the joint of `other` that has the same name, or kNoJoint.
    // Writes nothing unless `jointsInOther` has as many places as the group has joints.
    void MapJointGroupToSkel(const CPlugSkel& skel, const CPlugSkel& other, std::span<u16> jointsInOther) const;
};

// A clip as a list of frames at equal distances in time. Each frame has the local poses of all joints of the group.
//
// Sampling allocates nothing, and a clip without frames writes no poses. `placesInGroup` are the sampled joints, and
// `poses` has an entry for each of them. `blendedPoseCount` grows by the number of blended poses, for statistics.
struct SPlugAnimBakedClip {
    void SampleMs(u32 ms, std::span<GmTransQuat> poses, u32* blendedPoseCount = nullptr) const;
    void Sample(float seconds, std::span<GmTransQuat> poses, u32* blendedPoseCount = nullptr) const;
    void SampleJoints(float seconds, std::span<const u16> placesInGroup, std::span<GmTransQuat> poses,
                      u32* blendedPoseCount = nullptr) const;
    GmVec4 SampleJointsAndRoot(float seconds, std::span<const u16> placesInGroup, std::span<GmTransQuat> poses,
                               u32* blendedPoseCount = nullptr) const;
    GmVec4 SampleRootMs(u32 ms) const { return BlendRoot(Timing.GetFramePosMs(ms)); }
    GmVec4 SampleRoot(float seconds) const { return BlendRoot(Timing.GetFramePos(seconds)); }
    // Copies the poses of one frame, without blending; past the end, those of the last one. Returns the root's record.
    GmVec4 GetFrame(u32 frame, std::span<const u16> placesInGroup, std::span<GmTransQuat> poses) const;

    u32 GetJointCount() const { return Timing.KeyCount ? u32(Frames.size()) / Timing.KeyCount : 0; }
    std::span<const GmTransQuat> GetPoses(u32 frame) const;
    std::span<GmTransQuat> GetPoses(u32 frame);

    // Stops `joint` from moving: it gets its rest pose in every frame, or no difference in a clip of differences.
    // `group` and `skel` are those of the clip.
    void ResetJointTrack(const SPlugAnimJointGroup& group, const CPlugSkel& skel, const CMwId& joint);
    // Adds whole turns to `yaw`, so that it is as near as possible to the yaw of the frame before.
    void SetRootRecord(u32 frame, const GmVec3& position, float yaw);
    GmTransQuat GetRootPose(u32 frame) const; // the frame's root record as a pose; RootRecords must not be empty

    u32 JointGroup = kNoAnimIndex;
    SPlugAnimTiming Timing;
    SPlugAnimClipParams Params;
    std::vector<GmTransQuat> Frames;
    std::vector<GmVec4> RootRecords; // position and yaw of the whole body in each frame; an empty list stands for zeros
    CMwId Name;                      // the name of the SPlugAnimClip with this clip, set by BakeAllClips; not saved

private:
    void BlendAll(const SPlugAnimFramePos& at, std::span<GmTransQuat> poses, u32* blendedPoseCount) const;
    GmVec4 BlendRoot(const SPlugAnimFramePos& at) const;
};

// A clip under the name by which graphs and objects play it. `BakedClip` has its frames, `EditionClip` its curves.
struct SPlugAnimClip {
    CMwId Name;
    u32 BakedClip = kNoAnimIndex, EditionClip = kNoAnimIndex;
    SPlugAnimClipParams Params = {};
    u32 JointGroupIndex = kNoAnimIndex; // the joint group for which an import bakes this clip; not saved
};
