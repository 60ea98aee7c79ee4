#pragma once

#include "plug/anim/anim_index.h"
#include "plug/anim/skel.h"

// How a clip is played.
struct SPlugAnimClipParams {
    bool Looping = true;
    float WorldSpeed = 0;
    float MinPlaySpeed = 0.7f, MaxPlaySpeed = 1.3f, PlaySpeed = 1;
    bool HasDifferenceClip = false; // its poses are told as seen from the first one of that clip
    CMwId DifferenceFromClip;
    bool RootRotation = false, FootCasting = false, FootCentering = false;
    enum EAlignOffset : u32 { None, Cling, Water } AlignOffset = None;
    CMwId VariantGroup;                   // not saved
    u32 VariantGroupIndex = kNoAnimIndex; // found by CreateCache

    void Archive(CClassicArchive& archive, u32 version);
};

// Cut to whole milliseconds. A time before the start, or one that is none, counts as 0.
u32 AnimTimeToMs(float seconds);

// Between which frames a time lies.
struct SPlugAnimFramePos {
    u32 FirstFrame = 0, NextFrame = 0;
    float Blend = 0; // from 0 up to 1

    bool operator==(const SPlugAnimFramePos&) const = default;
};

struct SPlugAnimTiming {
    static constexpr u32 kMaxKeyCount = 1'000'000; // that an import or a baking makes

    u32 KeyCount = 0;
    u32 PeriodMs = 100;   // from frame to frame
    bool Looping = false; // the last frame leads to the first; else it is held

    SPlugAnimFramePos GetFramePosMs(u32 ms) const;
    SPlugAnimFramePos GetFramePos(float seconds) const;
    bool IsFinished(u32 ms) const { return PeriodMs == 0 || ms / PeriodMs >= KeyCount; }

    void Archive(CClassicArchive& archive, u32 version);
};

// The joints that a clip moves. The skeleton that the operations take is the one that the group names.
struct SPlugAnimJointGroup {
    CMwId Name;
    u32 Skel = kNoAnimIndex;
    std::vector<u16> Joints = {};
    std::vector<float> Weights = {};    // one for each
    std::vector<u16> JointToGroup = {}; // the place in Joints, or kNoJoint, for each joint of the skeleton

    void SetFullSkeleton(const CPlugSkel& skel); // and named after it
    void SetJointsFromMask(std::span<const u32> mask);
    bool AddJointSubtree(const CPlugSkel& skel, const CMwId& joint); // false when there is no such joint
    void BuildJointToGroup(const CPlugSkel& skel);
    // The joints of the same names in another skeleton. Nothing is written unless there is a place for each.
    void MapJointGroupToSkel(const CPlugSkel& skel, const CPlugSkel& other, std::span<u16> joints) const;
};

// Local poses at equal distances in time: all joints of the group, frame after frame.
//
// Sampling allocates nothing, and a clip without frames writes no poses. Joints are told by their places in the group,
// and there is a pose for each. The counter grows by the number of blends, for statistics.
struct SPlugAnimBakedClip {
    void SampleMs(u32 ms, std::span<GmTransQuat> poses, u32* counter = nullptr) const;
    void Sample(float seconds, std::span<GmTransQuat> poses, u32* counter = nullptr) const;
    void SampleJoints(float seconds, std::span<const u16> joints, std::span<GmTransQuat> poses,
                      u32* counter = nullptr) const;
    GmVec4 SampleJointsAndRoot(float seconds, std::span<const u16> joints, std::span<GmTransQuat> poses,
                               u32* counter = nullptr) const;
    GmVec4 SampleRootMs(u32 ms) const { return BlendRoot(Timing.GetFramePosMs(ms)); }
    GmVec4 SampleRoot(float seconds) const { return BlendRoot(Timing.GetFramePos(seconds)); }
    // Without blending; beyond the end it is the last frame. Returns the root's record.
    GmVec4 GetFrame(u32 frame, std::span<const u16> joints, std::span<GmTransQuat> poses) const;

    u32 GetJointCount() const { return Timing.KeyCount ? u32(Frames.size()) / Timing.KeyCount : 0; }
    std::span<const GmTransQuat> GetPoses(u32 frame) const;
    std::span<GmTransQuat> GetPoses(u32 frame);

    // Keeps the joint at rest in every frame. The group and the skeleton are those of the clip.
    void ResetJointTrack(const SPlugAnimJointGroup& group, const CPlugSkel& skel, const CMwId& joint);
    // The yaw counts whole turns: it is told as near as possible to that of the frame before.
    void SetRootRecord(u32 frame, const GmVec3& position, float yaw);
    GmTransQuat GetRootPose(u32 frame) const; // that the record stands for

    u32 JointGroup = kNoAnimIndex;
    SPlugAnimTiming Timing;
    SPlugAnimClipParams Params;
    std::vector<GmTransQuat> Frames;
    std::vector<GmVec4> RootRecords; // position and yaw of the whole for each frame; without them all is 0
    CMwId Name;                      // that of its clip, after BakeAllClips; not saved

private:
    void BlendAll(const SPlugAnimFramePos& at, std::span<GmTransQuat> poses, u32* counter) const;
    GmVec4 BlendRoot(const SPlugAnimFramePos& at) const;
};

// What graphs and objects play by its name.
struct SPlugAnimClip {
    CMwId Name;
    u32 BakedClip = kNoAnimIndex, EditionClip = kNoAnimIndex;
    SPlugAnimClipParams Params = {};
    u32 JointGroupIndex = kNoAnimIndex; // that an import fills; not saved
};
