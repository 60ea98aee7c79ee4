#pragma once

#include "plug/anim/anim_clip.h"
#include "plug/anim/anim_curve.h"
#include "plug/anim/anim_pose.h"

// The curves that editors work on. Baked clips are made from them. Times are in seconds, and the skeleton that the
// operations take is the one that the clip names.
struct SPlugAnimEditionClip {
    // Editors show and change keys one layer at a time.
    enum ELayer : u32 { JointLayer, EffectorLayer, RootMotionLayer, CameraLayer, AuxLayer };

    void CreateCurves(const CPlugSkel& skel); // all of them, without keys
    // Without taking the other's skeleton, nothing happens unless both are the same. Both clips are of this file.
    void CopyFrom(const CPlugAnimFile& file, const SPlugAnimEditionClip& other, bool takeSkel);

    // The pose's IK switches stay as they were for joints without a channel, and for the limbs of effectors.
    void EvalPose(const CPlugSkel& skel, float time, SPlugAnimPose* pose) const;
    GmTransQuat EvalRootMotion(float time) const { return EvalTrack(RootMotion, time); }
    GmTransQuat EvalCameraTrack(float time, GmVec2* reals) const;
    GmTransQuat EvalAuxTrack(float time) const { return EvalTrack(Auxiliary, time); }

    void AddRootMotionKey(float time, const GmTransQuat& pose) { Change(RootMotion).AddKey(time, pose); }
    void AddCameraKey(float time, const GmTransQuat& pose, GmVec2 reals);
    void AddAuxKey(float time, const GmTransQuat& pose) { Change(Auxiliary).AddKey(time, pose); }

    // For the two layers that have channels. The mask has an entry for each joint; an empty one lets all through.
    u32 FindChannel(const CPlugSkel& skel, ELayer layer, u32 joint) const;
    void AddChannelKey(ELayer layer, u32 channel, float time, const GmTransQuat& pose);
    void AddChannelKeyRelative(ELayer layer, u32 channel, float time, const GmTransQuat& offset);
    void AddPoseKeys(const CPlugSkel& skel, ELayer layer, float time, const SPlugAnimPose& pose,
                     std::span<const u32> mask = {});

    // For all curves of a layer.
    std::vector<CFastBufferKeyBase*> GetCurves(ELayer layer);
    std::vector<CFastBufferKeyBase*> GetChannelCurves(ELayer layer, u32 channel);
    std::vector<float> GetKeyTimes(ELayer layer, u32 channel = 0) const; // of the first curve
    void RemoveKeysAt(ELayer layer, float time);
    void RemoveKeysIn(ELayer layer, float from, float to); // both ends too
    void ClearKeys(ELayer layer);

    void Archive(CClassicArchive& archive, u32 version, u32 paramsVersion);
    void DropFormerEffectors(); // once there was one for every joint; the hips, the feet and the hands are left

    u32 Skel = kNoAnimIndex;
    SPlugAnimClipParams Params;
    float Duration = 0;
    bool Looping = false;
    std::vector<float> JointWeights; // one per joint of the skeleton: those without any are not baked
    struct SChannels {
        u32 Flags;
        std::vector<SPlugAnimJointChannel> List;
    };
    SChannels Joints{ 0, {} };
    SChannels Effectors{ 1, {} }; // their targets are offsets for the hips, then for the feet and the hands
    SPlugAnimJointTrack RootMotion, Camera, Auxiliary;
    std::optional<CPlugAnimCurveRealTCB> CameraReals[2];
    bool IsBaked = false; // as it is now. The operations clear it, and so does whoever changes a field by hand

private:
    float GetPeriod() const { return Looping ? Duration : -1; }
    template <class T> T& Change(T& field)
    {
        IsBaked = false;
        return field;
    }
    std::vector<SPlugAnimJointChannel>& ChangeChannels(ELayer layer)
    {
        return Change(layer == JointLayer ? Joints : Effectors).List;
    }
    std::vector<CFastBufferKeyBase*> CollectCurves(ELayer layer, u32 firstChannel, u32 channelCount);
    GmTransQuat EvalTrack(const SPlugAnimJointTrack& track, float time) const;
    void ApplyEffectors(const CPlugSkel& skel, float time, SPlugAnimPose* pose) const;
    void ArchiveTracks(CClassicArchive& archive, u32 version);
};
