/*
 * Edits the spots of an animation file, each a group of clips, one per phase. FindPhaseClip leads
 * from a spot and a phase to the keys that can be edited, and the other functions that change keys
 * go through it and skip phases without such a clip. ConcatPhases copies the later phases behind
 * the first and then lets SetSingleClip empty them, so the copy has to come first.
 */
#include "game/asset_editors/animation/spots/spots.h"

#include <algorithm>

using ELayer = SPlugAnimEditionClip::ELayer;

// Goes from the spot to the clip and on to its edition clip, and gives null if a step fails. The
// result points into file.EditionClips, so do not keep it while clips are added or deleted.
SPlugAnimEditionClip* FindPhaseClip(CPlugAnimFile& file, u32 spot, u32 phase)
{
    const u32 clip = spot < file.PhasedClips.size() ? file.FindPhasedClipPhase(spot, phase) : kNoAnimIndex;
    const u32 edition = clip == kNoAnimIndex ? kNoAnimIndex : file.Clips[clip].EditionClip;
    return edition < file.EditionClips.size() ? &file.EditionClips[edition] : nullptr;
}

// `spot` has to be valid here, as it is not checked. Passing false only resets the flag: keys
// emptied earlier do not come back.
void SetSingleClip(CPlugAnimFile& file, u32 spot, bool isSingle)
{
    file.PhasedClips[spot].Value = isSingle;
    for (u32 phase = 1; isSingle && phase < SPlugAnimPhasedClip::kPhaseCount; ++phase) {
        SPlugAnimEditionClip* const clip = FindPhaseClip(file, spot, phase);
        if (!clip) continue;
        for (const ELayer layer :
             { clip->JointLayer, clip->EffectorLayer, clip->RootMotionLayer, clip->CameraLayer, clip->AuxLayer })
            clip->ClearKeys(layer);
        clip->Duration = 1;
    }
}

namespace {

// Appends the curves of one clip to those of another.
struct SAppending {
    template <class Curve> void Do(std::optional<Curve>& to, const std::optional<Curve>& from) const
    {
        if (!from || from->Track.Keys.empty()) return;
        if (!to) to.emplace(from->DefaultValue);
        auto& keys = to->Track.Keys;
        for (auto key : from->Track.Keys) {
            key.Time += Start;
            // Where two keys meet, the later clip wins. If the first clip lasts 1 second and has a
            // key at its end, a key at 0 in the next clip also lands at 1 and replaces it.
            std::erase_if(keys,
                          [&](const auto& other) { return std::fabs(other.Time - key.Time) < kAnimKeyTimeTolerance; });
            keys.push_back(key);
        }
        to->Track.SortByTime();
    }
    void Do(SPlugAnimJointTrack& to, const SPlugAnimJointTrack& from) const
    {
        for (const auto curve : { &SPlugAnimJointTrack::PosX, &SPlugAnimJointTrack::PosY, &SPlugAnimJointTrack::PosZ })
            Do(to.*curve, from.*curve);
        Do(to.Rot, from.Rot);
    }
    void Do(SPlugAnimEditionClip::SChannels& to, const SPlugAnimEditionClip::SChannels& from) const
    {
        for (const SPlugAnimJointChannel& channel : from.List) {
            // Channels are matched by name, as the two lists may differ in order. One that the
            // first clip lacks is skipped.
            const u32 place = FindAnimRecord(to.List, channel.Name);
            if (place == kNoAnimIndex) continue;
            SPlugAnimJointChannel& target = to.List[place];
            Do(target.Local, channel.Local);
            Do(target.Target, channel.Target);
            Do(target.Ik.IkOn, channel.Ik.IkOn);
            Do(target.Ik.IkRotate, channel.Ik.IkRotate);
        }
    }

    float Start;
};

// Fills `pose` with the idle pose of `character`, whose skeleton may be another one than `skel`. Returns false if
// `character` has no idle pose.
bool TakeIdlePose(const CPlugAnimFile& character, const CPlugSkel& skel, SPlugAnimPose* pose)
{
    const u32 index = character.GetBakedClipIndexByClipName(CMwId("IDLE"));
    if (index == kNoAnimIndex) return false;
    const SPlugAnimBakedClip& clip = character.BakedClips[index];
    const SPlugAnimJointGroup& group = character.JointGroups[clip.JointGroup];
    if (clip.GetJointCount() == 0) return false;
    // Joints that the character does not have keep the values set here.
    pose->InitFromSkel(skel);
    for (u32 i = 0; i < group.Joints.size(); ++i) {
        // Joint indices differ between skeletons, so the joint is looked up by its name.
        const u16 joint = skel.GetJointIndex(character.Skels[group.Skel]->JointNames[group.Joints[i]]);
        if (joint != kNoJoint) pose->Locals[joint] = clip.GetPoses(0)[i];
    }
    pose->UpdateGlobals(skel);
    return true;
}

} // namespace

void ConcatPhases(CPlugAnimFile& file, u32 spot)
{
    SPlugAnimEditionClip* const whole = FindPhaseClip(file, spot, 0);
    if (!whole || IsSingleClip(file.PhasedClips[spot])) return;
    for (u32 phase = 1; phase < SPlugAnimPhasedClip::kPhaseCount; ++phase) {
        const SPlugAnimEditionClip* const clip = FindPhaseClip(file, spot, phase);
        if (!clip) continue;
        // The duration grows with each pass, so it is where the next phase starts: phases of 1, 2
        // and 3 seconds start at 0, 1 and 3.
        const SAppending appending{ whole->Duration };
        appending.Do(whole->Joints, clip->Joints);
        appending.Do(whole->EffectorOffsets, clip->EffectorOffsets);
        appending.Do(whole->RootMotion, clip->RootMotion);
        appending.Do(whole->Camera, clip->Camera);
        appending.Do(whole->Auxiliary, clip->Auxiliary);
        for (const u32 i : { 0, 1 }) appending.Do(whole->CameraLookRanges[i], clip->CameraLookRanges[i]);
        whole->Duration += clip->Duration;
    }
    whole->IsBakingUpToDate = false;
    SetSingleClip(file, spot, true);
}

void RemoveSpot(CPlugAnimFile& file, u32 spot)
{
    // A copy, because the names are still needed after the entry is erased.
    const SPlugAnimPhasedClip removed = file.PhasedClips[spot];
    file.PhasedClips.erase(file.PhasedClips.begin() + spot);
    for (const CMwId& name : removed.ClipNames)
        if (const u32 clip = file.FindClip(name); clip != kNoAnimIndex) file.DeleteClip(clip);
}

void CopyEndPoseOfFormerPhase(CPlugAnimFile& file, u32 spot, u32 phase, const CPlugAnimFile* idlePoseSource)
{
    SPlugAnimEditionClip* const clip = FindPhaseClip(file, spot, phase);
    if (!clip || clip->Skel >= file.Skels.size()) return;
    const CPlugSkel& skel = *file.Skels[clip->Skel];
    SPlugAnimPose idle, before;
    const bool hasIdle = idlePoseSource && TakeIdlePose(*idlePoseSource, skel, &idle);
    // The first phase has none before it, so this returns before `phase - 1` is computed.
    if (phase == SPlugAnimPhasedClip::Enter) {
        if (hasIdle) clip->AddPoseKeys(skel, ELayer::JointLayer, 0, idle);
        return;
    }
    const SPlugAnimEditionClip* const former = FindPhaseClip(file, spot, phase - 1);
    // A pose is stored by joint index, so it fits only a clip with the same skeleton.
    if (former && former->Skel == clip->Skel) {
        former->EvalPose(skel, former->Duration, &before);
        clip->AddPoseKeys(skel, ELayer::JointLayer, 0, before);
    }
    if (hasIdle && phase == SPlugAnimPhasedClip::Exit)
        clip->AddPoseKeys(skel, ELayer::JointLayer, clip->Duration, idle);
}
