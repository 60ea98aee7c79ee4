#pragma once

#include "plug/anim/anim_clip.h"
#include "plug/anim/anim_curve.h"
#include "plug/anim/anim_pose.h"

// A clip as curves, which editors change and from which baked clips are made. Times are in seconds. `skel` in the
// functions below is the skeleton that `Skel` refers to.
struct SPlugAnimEditionClip {
    // The clip editor shows the keys of one layer at a time.
    enum ELayer : u32 { JointLayer, EffectorLayer, RootMotionLayer, CameraLayer, AuxLayer };

    void CreateCurves(const CPlugSkel& skel); // replaces all curves by new ones without keys
    // Copies all of `other`, a clip of the same file. Without `takeSkel` the clip keeps its own skeleton, and copies
    // nothing if the two skeletons differ.
    void CopyFrom(const CPlugAnimFile& file, const SPlugAnimEditionClip& other, bool takeSkel);

    // Computes the pose at `time`. The IK switches in `pose->Iks` tell which joints reach for a target. They stay as
    // they were for joints without curves, and for limbs whose hand or foot has an effector.
    void EvalPose(const CPlugSkel& skel, float time, SPlugAnimPose* pose) const;
    GmTransQuat EvalRootMotion(float time) const { return EvalTrack(RootMotion, time); }
    GmTransQuat EvalCameraTrack(float time, GmVec2* reals) const;
    GmTransQuat EvalAuxTrack(float time) const { return EvalTrack(Auxiliary, time); }

    void AddRootMotionKey(float time, const GmTransQuat& pose) { Change(RootMotion).AddKey(time, pose); }
    void AddCameraKey(float time, const GmTransQuat& pose, GmVec2 reals);
    void AddAuxKey(float time, const GmTransQuat& pose) { Change(Auxiliary).AddKey(time, pose); }

    // Functions for JointLayer and EffectorLayer only. These layers have channels, each with the curves of one joint.
    // AddPoseKeys adds keys for the joints that are not 0 in `flagPerJoint`, or for all joints if the list is empty.
    u32 FindChannel(const CPlugSkel& skel, ELayer layer, u32 joint) const;
    void AddChannelKey(ELayer layer, u32 channel, float time, const GmTransQuat& pose);
    void AddChannelKeyRelative(ELayer layer, u32 channel, float time, const GmTransQuat& offset);
    void AddPoseKeys(const CPlugSkel& skel, ELayer layer, float time, const SPlugAnimPose& pose,
                     std::span<const u32> flagPerJoint = {});

    // The curves of a layer, and their keys.
    std::vector<CFastBufferKeyBase*> GetCurves(ELayer layer);
    std::vector<CFastBufferKeyBase*> GetChannelCurves(ELayer layer, u32 channel);
    // Returns the times of the keys in the first curve of `channel`, or in the first curve of the layer if it has no
    // channels.
    std::vector<float> GetKeyTimes(ELayer layer, u32 channel = 0) const;
    void RemoveKeysAt(ELayer layer, float time);
    void RemoveKeysIn(ELayer layer, float from, float to); // including keys at `from` and at `to`
    void ClearKeys(ELayer layer);

    void Archive(CClassicArchive& archive, u32 version, u32 paramsVersion);
    // Keeps only the effectors of the hips, the feet and the hands, because in some old files every joint has one.
    void KeepHipHandFootEffectors();

    u32 Skel = kNoAnimIndex;
    SPlugAnimClipParams Params;
    float Duration = 0;
    bool Looping = false;
    std::vector<float> JointWeights; // one per joint of the skeleton; joints of weight 0 are not baked
    struct SChannels {
        u32 Flags;
        std::vector<SPlugAnimJointChannel> List;
    };
    SChannels Joints{ 0, {} };
    SChannels EffectorOffsets{ 1, {} }; // for the hips, the feet and the hands
    SPlugAnimJointTrack RootMotion, Camera, Auxiliary;
    std::optional<CPlugAnimCurveRealTCB> CameraLookRanges[2];
    // Whether the baked clip is known to match the curves. The functions that add or remove keys clear this flag; code
    // that changes a field directly must clear it too.
    bool IsBakingUpToDate = false;

private:
    float GetPeriod() const { return Looping ? Duration : -1; }
    template <class T> T& Change(T& field)
    {
        IsBakingUpToDate = false;
        return field;
    }
    std::vector<SPlugAnimJointChannel>& ChangeChannels(ELayer layer)
    {
        return Change(layer == JointLayer ? Joints : EffectorOffsets).List;
    }
    std::vector<CFastBufferKeyBase*> CollectCurves(ELayer layer, u32 firstChannel, u32 channelCount);
    GmTransQuat EvalTrack(const SPlugAnimJointTrack& track, float time) const;
    void ApplyEffectorOffsets(const CPlugSkel& skel, float time, SPlugAnimPose* pose) const;
    void ArchiveTracks(CClassicArchive& archive, u32 version);
};
