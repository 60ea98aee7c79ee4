#pragma once

#include "plug/anim/anim_curve.h"
#include "plug/anim/anim_node.h"
#include "plug/anim/skel.h"

// What an animation file holds. Its records name each other by their places in its lists.
inline constexpr u32 kNoAnimIndex = 0xFFFFFFFF;
void DoAnimNames(CClassicArchive& archive, std::vector<CMwId>* names);

struct SPlugAnimClipParams {
    bool Looping = true;
    float WorldSpeed = 0;
    float MinPlaySpeed = 0.7f, MaxPlaySpeed = 1.3f, PlaySpeed = 1;
    bool HasDifferenceClip = false;
    CMwId DifferenceFromClip;
    bool RootRotation = false, FootCasting = false, FootCentering = false;
    u32 AlignOffset = 0;

    void Archive(CClassicArchive& archive, u32 version);
};

struct SPlugAnimTiming {
    u32 KeyCount = 0;
    u32 PeriodMs = 100; // from frame to frame
    bool Looping = false;

    void Archive(CClassicArchive& archive, u32 version);
};

// The joints that a clip moves.
struct SPlugAnimJointGroup {
    CMwId Name;
    u32 Skel = kNoAnimIndex;
    std::vector<u16> Joints;
    std::vector<float> Weights; // one for each
};

// Poses at equal distances in time: all joints of the group, frame after frame.
struct SPlugAnimBakedClip {
    u32 JointGroup = kNoAnimIndex;
    SPlugAnimTiming Timing;
    SPlugAnimClipParams Params;
    std::vector<GmTransQuat> Frames;
    std::vector<GmVec4> RootRecords; // one per frame where the root turns
};

// The curves that editors work on. Baked clips are made from them.
struct SPlugAnimEditionClip {
    u32 Skel = kNoAnimIndex;
    SPlugAnimClipParams Params;
    float Duration = 0; // in seconds
    bool Looping = false;
    std::vector<float> JointWeights; // one per joint of the skeleton
    struct SChannels {
        u32 Flags;
        std::vector<SPlugAnimJointChannel> List;
    };
    SChannels Joints{ 0, {} }, Effectors{ 1, {} };
    SPlugAnimJointTrack RootMotion, Camera, Auxiliary;
    std::optional<CPlugAnimCurveRealTCB> CameraReals[2];

    void Archive(CClassicArchive& archive, u32 version, u32 paramsVersion);

private:
    void ArchiveTracks(CClassicArchive& archive, u32 version);
};

struct SPlugAnimClip {
    CMwId Name;
    u32 BakedClip = kNoAnimIndex, EditionClip = kNoAnimIndex;
    SPlugAnimClipParams Params;
};

// Clips that may stand for each other.
struct SPlugAnimVariantGroup {
    CMwId Name;
    std::vector<CMwId> ClipNames;
};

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

// Poses over a plane, to blend between: each joint of the group for every place.
struct SPlugAnimPoseGrid {
    CMwId Name;
    u32 JointGroup = kNoAnimIndex;
    std::vector<float> Xs, Ys;
    std::vector<GmTransQuat> RefPoseJoints; // one per joint of the skeleton
    std::vector<GmTransQuat> Poses;

    void Archive(CClassicArchive& archive, u32 version, u32 graphVersion);
};

struct SPlugAnimStateNode {
    CMwId Name;
    std::optional<CPlugAnimNode> Node, AimNode;
    SPlugAnimTransition Transition;
    SPlugAnimRootYaw RootYaw;

    void Archive(CClassicArchive& archive, u32 version);
};

struct SPlugAnimGraphState : SPlugAnimStateNode {
    struct SCondition {
        u32 Kind = 0;
        CMwId Value;
    };
    std::vector<SCondition> Conditions;
    CMwId OnFinishSwitchToState;
    bool Restart = false;

    void Archive(CClassicArchive& archive, u32 version);
};

struct SPlugAnimTransitionState : SPlugAnimStateNode {
    std::vector<CMwId> FromStates;
    CMwId ToState;

    void Archive(CClassicArchive& archive, u32 version);
};

struct SPlugAnimGraph {
    CMwId Name;
    std::vector<SPlugAnimGraphState> States;
    std::vector<SPlugAnimTransitionState> TransitionStates;
    CMwId DefaultState;
    enum EBlending : u32 { Normal, Additive } Blending = Normal;

    void Archive(CClassicArchive& archive, u32 version);
};

struct SPlugAnimGraphStack {
    CMwId Name;
    std::vector<u32> Graphs;
};

// Something that begins, goes on and ends: a clip for each.
struct SPlugAnimPhasedClip {
    CMwId Name;
    CMwId ClipNames[3]; // enter, in, exit
    u32 Value = 0;
};

// All joints of a skeleton at one instant.
struct SPlugAnimPose {
    struct SJointIk {
        u32 IkOn = 0;     // the joint reaches for its global pose
        u32 IkRotate = 0; // and turns with it
    };
    std::vector<SJointIk> Iks;
    std::vector<GmTransQuat> Locals, Globals;

    void Archive(CClassicArchive& archive);
};

struct SPlugAnimSkelPose {
    SPlugAnimPose Pose;
    u32 Skel = kNoAnimIndex;
};

// All animations of a character.
class CPlugAnimFile : public CMwNod {
    MW_CLASS(CPlugAnimFile, CMwNod)

    CFastBuffer<CMwNodRef<CPlugSkel>> Skels;
    std::vector<SPlugAnimJointGroup> JointGroups;
    std::vector<SPlugAnimBakedClip> BakedClips;
    std::vector<SPlugAnimEditionClip> EditionClips;
    std::vector<SPlugAnimClip> Clips;
    std::vector<SPlugAnimPoseGroup> PoseGroups;
    std::vector<SPlugAnimPoseGrid> PoseGrids;
    std::vector<SPlugAnimGraph> Graphs;
    std::vector<SPlugAnimGraphStack> GraphStacks;
    std::vector<SPlugAnimVariantGroup> VariantGroups;
    std::vector<SPlugAnimPhasedClip> PhasedClips;
    std::vector<SPlugAnimSkelPose> SkelPoses;

private:
    u32 GetJointGroupCount() const { return u32(JointGroups.size()); }
    u32 GetBakedClipCount() const { return u32(BakedClips.size()); }
    u32 GetEditionClipCount() const { return u32(EditionClips.size()); }
    u32 GetClipCount() const { return u32(Clips.size()); }
    void ArchiveSkels(CClassicArchive& archive, u32 version);
    void ArchiveBody(CClassicArchive& archive, u32 fileVersion);
};
