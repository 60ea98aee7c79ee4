/*
 * Edits the curves of a clip and computes poses from them. EvalPose starts from the skeleton's
 * reference pose, lays the joint curves over it, solves IK, then shifts the result by the effector
 * offsets and solves again. Channels name their joint instead of storing an index, so evaluation
 * looks the joints up in the skeleton it is given and skips channels without a match. Functions
 * that change keys, or hand out curves through which keys can change, clear IsBakingUpToDate.
 */
#include "plug/anim/anim_edition_clip.h"

#include "plug/anim/anim_file.h"

void SPlugAnimEditionClip::CreateCurves(const CPlugSkel& skel)
{
    const auto addChannel = [&](SChannels& channels, u16 joint) {
        if (joint == kNoJoint) return;
        SPlugAnimJointChannel& channel = channels.List.emplace_back();
        channel.Name = skel.JointNames[joint];
        channel.CreateCurves(skel.LocalJoints[joint], skel.RefGlobalTransQuats[joint]);
    };
    ChangeChannels(JointLayer).clear();
    EffectorOffsets.List.clear();
    for (u32 joint = 0; joint < skel.GetJointCount(); ++joint) addChannel(Joints, u16(joint));
    // ApplyEffectorOffsets walks this list in order and needs the hips first.
    for (const u32 joint : { kStdHips, kStdLeftFoot, kStdRightFoot, kStdLeftHand, kStdRightHand })
        addChannel(EffectorOffsets, skel.GetJointIndex(kStdJoints[joint].Name));
    RootMotion.CreateCurves({});
    Camera.CreateCurves({});
    Auxiliary.CreateCurves({ {}, { 1, 0, 0 } });
    for (std::optional<CPlugAnimCurveRealTCB>& curve : CameraLookRanges) curve.emplace();
}

void SPlugAnimEditionClip::CopyFrom(const CPlugAnimFile& file, const SPlugAnimEditionClip& other, bool takeSkel)
{
    const u32 skel = takeSkel ? other.Skel : Skel;
    // Different indices can still mean equal skeletons; then the curves fit, and the clip keeps
    // its own index. Both indices must be valid in `file.Skels` if they differ.
    if (skel != other.Skel && !file.Skels[skel]->IsSameAs(*file.Skels[other.Skel])) return;
    *this = other;
    // The copy has overwritten both fields. `Skel` gets the index chosen above, and the flag is
    // cleared because a true one from `other` says nothing about the baked data of this clip.
    Change(Skel) = skel;
}

GmTransQuat SPlugAnimEditionClip::EvalTrack(const SPlugAnimJointTrack& track, float time) const
{
    SKeySpan span;
    return track.Eval(time, GetPeriod(), {}, {}, &span);
}

// Writes only the values that have a curve, so the caller should set `reals` beforehand.
GmTransQuat SPlugAnimEditionClip::EvalCameraTrack(float time, GmVec2* reals) const
{
    SKeySpan span;
    if (CameraLookRanges[0]) reals->x = CameraLookRanges[0]->Eval(time, GetPeriod(), &span);
    if (CameraLookRanges[1]) reals->y = CameraLookRanges[1]->Eval(time, GetPeriod(), &span);
    return EvalTrack(Camera, time);
}

void SPlugAnimEditionClip::EvalPose(const CPlugSkel& skel, float time, SPlugAnimPose* pose) const
{
    pose->Locals = skel.LocalJoints;
    pose->Globals = skel.RefGlobalTransQuats;
    if (pose->Iks.size() != skel.GetJointCount()) pose->Iks.assign(skel.GetJointCount(), {});
    // The IK curves of the channels and ApplyEffectorOffsets both overwrite these switches. They
    // are put back at the end, so that the next call with the same pose starts from the caller's
    // values.
    std::vector<std::pair<u16, SPlugAnimJointIk>> givenIks;
    for (const SPlugAnimJointChannel& effector : EffectorOffsets.List)
        if (const u16 end = skel.GetIkChainEnd(skel.GetJointIndex(effector.Name)); end != kNoJoint)
            givenIks.emplace_back(end, pose->Iks[end]);

    SKeySpan span; // the keys around `time`; shared by the curves, because most have their keys at the same times
    u32 next = 0;
    for (const SPlugAnimJointChannel& channel : Joints.List) {
        const u16 joint = skel.GetJointIndex(channel.Name, next);
        next = joint + 1u;
        if (joint == kNoJoint) continue;
        pose->Locals[joint] = channel.Local.Eval(time, GetPeriod(), pose->Locals[joint], {}, &span);
        pose->Globals[joint] = channel.Target.Eval(time, GetPeriod(), pose->Globals[joint], {}, &span);
        pose->Iks[joint] = channel.Ik.Eval(time, GetPeriod(), pose->Iks[joint], &span);
    }
    // The effector offsets are added to global positions, so these have to be solved first.
    pose->UpdateGlobalsWithIk(skel);
    ApplyEffectorOffsets(skel, time, pose);
    for (const auto& [end, ik] : givenIks) pose->Iks[end] = ik;
}

// Moves joints by the offsets of the effectors. The hips come first, because the feet and the hands are moved from
// where the hips have carried them.
void SPlugAnimEditionClip::ApplyEffectorOffsets(const CPlugSkel& skel, float time, SPlugAnimPose* pose) const
{
    const auto switchLimb = [&](u16 joint, bool isOn) {
        if (const u16 end = skel.GetIkChainEnd(joint); end != kNoJoint) pose->Iks[end] = { isOn, false };
    };
    for (const SPlugAnimJointChannel& effector : EffectorOffsets.List) {
        const u16 joint = skel.GetJointIndex(effector.Name);
        if (joint == kNoJoint) continue;
        const GmTransQuat offset = effector.Target.EvalOffset(time, GetPeriod());
        pose->Locals[joint].Rot = offset.Rot * pose->Locals[joint].Rot;
        if (joint != 0) {
            // IK is off for a limb that is not moved, because solving it would bend a limb that is nearly straight.
            switchLimb(joint, offset.Trans != GmVec3());
            pose->Globals[joint].Trans += offset.Trans;
            continue;
        }
        pose->Locals[0].Trans += offset.Trans;
        // With IK still on, the limbs would reach for targets from before the hips moved. With it
        // off they are carried along: hips lowered by 0.1 lower a hand by 0.1, and an offset of
        // 0.2 for the hand then leaves it 0.1 higher than at first.
        for (const SPlugAnimJointChannel& other : EffectorOffsets.List)
            switchLimb(skel.GetJointIndex(other.Name), false);
        pose->UpdateGlobalsWithIk(skel);
    }
    pose->UpdateGlobalsWithIk(skel);
}

void SPlugAnimEditionClip::AddCameraKey(float time, const GmTransQuat& pose, GmVec2 reals)
{
    Change(Camera).AddKey(time, pose);
    if (CameraLookRanges[0]) CameraLookRanges[0]->AddKey(time, reals.x);
    if (CameraLookRanges[1]) CameraLookRanges[1]->AddKey(time, reals.y);
}

u32 SPlugAnimEditionClip::FindChannel(const CPlugSkel& skel, ELayer layer, u32 joint) const
{
    return FindAnimRecord((layer == JointLayer ? Joints : EffectorOffsets).List, skel.JointNames[joint]);
}

void SPlugAnimEditionClip::AddChannelKey(ELayer layer, u32 channel, float time, const GmTransQuat& pose)
{
    ChangeChannels(layer)[channel].Local.AddKey(time, pose);
    ChangeChannels(layer)[channel].Target.AddKey(time, pose);
}

void SPlugAnimEditionClip::AddChannelKeyRelative(ELayer layer, u32 channel, float time, const GmTransQuat& offset)
{
    const SPlugAnimJointTrack& target = ChangeChannels(layer)[channel].Target;
    // The value at `time` plus the offset becomes the key: 0.5 and an offset of 0.2 give 0.7, and
    // a second call at the same time gives 0.9. For effectors, curves without keys count as no
    // offset, so the first key is the plain offset, without the reference position that is their
    // default.
    const GmTransQuat now = layer == JointLayer ? EvalTrack(target, time) : target.EvalOffset(time, GetPeriod());
    AddChannelKey(layer, channel, time, { now.Rot * offset.Rot, now.Trans + offset.Trans });
}

void SPlugAnimEditionClip::AddPoseKeys(const CPlugSkel& skel, ELayer layer, float time, const SPlugAnimPose& pose,
                                       std::span<const u32> flagPerJoint)
{
    u32 next = 0;
    for (SPlugAnimJointChannel& channel : ChangeChannels(layer)) {
        const u16 joint = skel.GetJointIndex(channel.Name, next);
        next = joint + 1u;
        // `flagPerJoint` goes by joint, not by channel, so a list that is not empty needs an entry
        // for each joint that has a channel.
        if (joint == kNoJoint || (!flagPerJoint.empty() && !flagPerJoint[joint])) continue;
        channel.Local.AddKey(time, pose.Locals[joint]);
        channel.Target.AddKey(time, pose.Globals[joint]);
        channel.Ik.AddKey(time, pose.Iks[joint]);
    }
}

// The pointers lead into this clip and stay valid only while its channels and curves are not
// replaced. The flag is not cleared here, so that GetKeyTimes can use this function too.
std::vector<CFastBufferKeyBase*> SPlugAnimEditionClip::CollectCurves(ELayer layer, u32 firstChannel, u32 channelCount)
{
    std::vector<CFastBufferKeyBase*> curves;
    const auto add = [&](auto&... curve) { ((curve ? curves.push_back(&curve->Track) : void()), ...); };
    const auto addTrack = [&](SPlugAnimJointTrack& track) { add(track.PosX, track.PosY, track.PosZ, track.Rot); };
    switch (layer) {
    case JointLayer:
    case EffectorLayer: {
        std::vector<SPlugAnimJointChannel>& list = (layer == JointLayer ? Joints : EffectorOffsets).List;
        for (SPlugAnimJointChannel& channel : std::span(list).subspan(firstChannel, channelCount)) {
            addTrack(channel.Local);
            addTrack(channel.Target);
            add(channel.Ik.IkOn, channel.Ik.IkRotate);
        }
        break;
    }
    case RootMotionLayer:
        addTrack(RootMotion);
        break;
    case CameraLayer:
        addTrack(Camera);
        add(CameraLookRanges[0], CameraLookRanges[1]);
        break;
    case AuxLayer:
        addTrack(Auxiliary);
    }
    return curves;
}

std::vector<CFastBufferKeyBase*> SPlugAnimEditionClip::GetCurves(ELayer layer)
{
    // The caller can change keys through the pointers. Whoever does so after a later baking has to
    // clear the flag again.
    IsBakingUpToDate = false;
    return CollectCurves(layer, 0, u32((layer == JointLayer ? Joints : EffectorOffsets).List.size()));
}

std::vector<CFastBufferKeyBase*> SPlugAnimEditionClip::GetChannelCurves(ELayer layer, u32 channel)
{
    IsBakingUpToDate = false;
    return CollectCurves(layer, channel, 1);
}

std::vector<float> SPlugAnimEditionClip::GetKeyTimes(ELayer layer, u32 channel) const
{
    const bool isThere =
        layer > EffectorLayer || channel < (layer == JointLayer ? Joints : EffectorOffsets).List.size();
    // The cast is only needed to call CollectCurves; the curves are just read. `isThere` keeps the
    // channel within the list, as subspan requires.
    const auto curves = isThere ? const_cast<SPlugAnimEditionClip*>(this)->CollectCurves(layer, channel, 1)
                                : std::vector<CFastBufferKeyBase*>();
    std::vector<float> times(curves.empty() ? 0 : curves[0]->GetKeyCount());
    for (u32 key = 0; key < times.size(); ++key) times[key] = curves[0]->GetKeyTime(key);
    return times;
}

void SPlugAnimEditionClip::RemoveKeysAt(ELayer layer, float time)
{
    for (CFastBufferKeyBase* curve : GetCurves(layer)) curve->RemoveKeyAt(time, kAnimKeyTimeTolerance);
}

void SPlugAnimEditionClip::RemoveKeysIn(ELayer layer, float from, float to)
{
    // The keys are visited backwards, because removing one moves the later ones down. With keys at
    // 0, 1 and 2 and a range from 1 to 2, going forwards would remove the key at 1 and then skip
    // the one at 2.
    for (CFastBufferKeyBase* curve : GetCurves(layer))
        for (u32 key = curve->GetKeyCount(); key-- > 0;)
            if (const float time = curve->GetKeyTime(key); from <= time && time <= to) curve->RemoveKey(key);
}

void SPlugAnimEditionClip::ClearKeys(ELayer layer)
{
    // The curves themselves stay, and without keys they give their defaults.
    for (CFastBufferKeyBase* curve : GetCurves(layer)) curve->Clear();
}
