// Converts the frames of clips to curves that can be edited, and back.
#include "plug/anim/anim_file.h"

#include <algorithm>

// At 40 ms a frame, one second of a clip is baked to 25 frames.
constexpr u32 kBakedPeriodMs = 40;
// Joints with this weight or less are left out when a clip is baked.
constexpr float kLeastWeight = 0.00001f;

// The product is formed as a double, so a large frame number can't overflow, and the result is
// rounded to float just once.
static float GetFrameTime(u32 frame, u32 periodMs) { return float(double(frame) * periodMs / 1000); }

// Returns the number of baked frames in `duration`, at most kMaxNewFrameCount. Some tolerance is added, because 0.12 s
// as a float, for example, is a little less than three frames.
static u32 CountFrames(float duration)
{
    // The negated comparison also catches NaN. An infinite duration would otherwise give the full
    // kMaxNewFrameCount frames.
    if (!(duration > 0) || std::isinf(duration)) return 0;
    // The tolerance is half a millisecond, and grows with the rounding error of a float once a
    // clip is longer than about 70 minutes. The limit is applied before the cast, because a double
    // too large for u32 must not be converted.
    const double ms = double(duration) * 1000, precision = std::max(0.5, ms * std::numeric_limits<float>::epsilon());
    return u32(std::min((ms + precision) / kBakedPeriodMs, double(SPlugAnimTiming::kMaxNewFrameCount)));
}

// Returns the index of the new clip, which lasts one second and has a weight of 1 for each joint.
// The list may move when it grows, so references to older edition clips are invalid afterwards.
u32 CPlugAnimFile::AddEditionClip(u32 skel)
{
    SPlugAnimEditionClip& clip = EditionClips.emplace_back();
    clip.Skel = skel;
    clip.Duration = 1;
    clip.JointWeights.assign(Skels[skel]->GetJointCount(), 1);
    clip.CreateCurves(*Skels[skel]);
    // The speeds may be 0, because no clip is played with these parameters. CreateCache gives the baked clip those of
    // its SPlugAnimClip.
    clip.Params = { .Looping = false,
                    .MinPlaySpeed = 0,
                    .MaxPlaySpeed = 0,
                    .PlaySpeed = 0,
                    .DifferenceFromClip = CMwId::FromNumber(0),
                    .VariantGroup = CMwId::FromNumber(0),
                    .VariantGroupIndex = 0 };
    return u32(EditionClips.size() - 1);
}

// Writes the pose of each baked frame as keys at the frame's time. The baked clip stays in place,
// and a clip without one is left alone.
void CPlugAnimFile::ConvertClipToEdition(u32 clip)
{
    if (Clips[clip].BakedClip == kNoAnimIndex) return;
    const SPlugAnimBakedClip& baked = BakedClips[Clips[clip].BakedClip];
    const SPlugAnimJointGroup& group = JointGroups[baked.JointGroup];
    const CPlugSkel& skel = *Skels[group.Skel];
    Clips[clip].EditionClip = AddEditionClip(group.Skel);
    SPlugAnimEditionClip& edition = EditionClips.back();
    edition.Duration = GetFrameTime(baked.Timing.KeyCount, baked.Timing.PeriodMs);
    edition.Looping = baked.Timing.Looping;
    edition.Params = baked.Params;
    // AddEditionClip gave all joints a weight of 1. With just the group's joints at 1,
    // GetOrAddJointGroup selects the same joints when the clip is baked again.
    std::ranges::fill(edition.JointWeights, 0);
    for (const u16 joint : group.Joints) edition.JointWeights[joint] = 1;
    if (skel.Setup) {
        skel.Setup->BuildStdJointMap(skel);
        skel.Setup->BuildJointLimits();
    }

    // This is false for an empty list too, so GetRootPose below isn't called without records.
    const bool movesRoot = std::ranges::any_of(baked.RootRecords, [](const GmVec4& root) { return root != GmVec4(); });
    SPlugAnimPose pose;
    for (u32 frame = 0; frame < baked.Timing.KeyCount; ++frame) {
        const float time = GetFrameTime(frame, baked.Timing.PeriodMs);
        // The pose is reused, so it is reset for each frame. Otherwise a first joint outside the
        // group would gather the root motion of all frames before.
        pose.InitFromSkel(skel);
        for (u32 i = 0; i < group.Joints.size(); ++i)
            (pose.Locals[group.Joints[i]] = baked.GetPoses(frame)[i]).Rot.Normalize();
        // Puts the root's motion back into the first joint. BakeEditionClip takes it out if `makeRootRelative` is set.
        if (movesRoot) {
            const GmTransQuat root = baked.GetRootPose(frame);
            edition.AddRootMotionKey(time, root);
            if (!pose.Locals.empty()) pose.Locals[0] = root * pose.Locals[0];
        }
        pose.ApplyJointLimits(skel, 1);
        edition.AddPoseKeys(skel, edition.JointLayer, time, pose);
    }
}

// Looks for a group with the wanted joints before adding one, so that baking repeatedly doesn't
// pile up groups.
u32 CPlugAnimFile::GetOrAddJointGroup(const SPlugAnimEditionClip& edition)
{
    std::vector<u32> flagPerJoint(Skels[edition.Skel]->GetJointCount());
    for (u32 joint = 0; joint < std::min(flagPerJoint.size(), edition.JointWeights.size()); ++joint)
        flagPerJoint[joint] = edition.JointWeights[joint] > kLeastWeight;
    u32 group = FindJointGroupByMask(edition.Skel, flagPerJoint);
    if (group == kNoAnimIndex) {
        group = AddJointGroup(CMwId("Full"), edition.Skel);
        JointGroups[group].SetJointsFromMask(flagPerJoint);
    }
    return group;
}

// Samples the curves every 40 ms into a new baked clip and points the clip to it. Without curves
// it does nothing.
void CPlugAnimFile::BakeEditionClip(u32 clip, bool makeRootRelative)
{
    if (Clips[clip].EditionClip == kNoAnimIndex) return;
    SPlugAnimEditionClip& edition = EditionClips[Clips[clip].EditionClip];
    edition.IsBakingUpToDate = true;
    const u32 group = GetOrAddJointGroup(edition), frameCount = CountFrames(edition.Duration);
    Clips[clip].BakedClip = AddBakedClip({ frameCount, kBakedPeriodMs, edition.Looping }, edition.Params, group);
    SPlugAnimBakedClip& baked = BakedClips.back();
    baked.RootRecords.resize(frameCount);

    // This refers into JointGroups, so it is taken after GetOrAddJointGroup, which may make that
    // list grow.
    const std::vector<u16>& joints = JointGroups[group].Joints;
    SPlugAnimPose pose;
    for (u32 frame = 0; frame < frameCount; ++frame) {
        const float time = GetFrameTime(frame, kBakedPeriodMs);
        const GmTransQuat root = edition.EvalRootMotion(time);
        // Only the direction of the z axis seen from above is recorded. A quarter turn about y
        // takes it to (1, 0, 0), and atan2(1, 0) is 1.5708. Any tilt is missing from the record.
        const GmVec3 heading = GmVec3{ 0, 0, 1 }.RotateByQuat(root.Rot);
        baked.SetRootRecord(frame, root.Trans, std::atan2(heading.x, heading.z));

        edition.EvalPose(*Skels[edition.Skel], time, &pose);
        // The inverse is that of the record just written, so record times stored pose gives the
        // evaluated pose again, and a tilt stays in the first joint.
        if (makeRootRelative && !pose.Locals.empty())
            pose.Locals[0] = baked.GetRootPose(frame).Inverse() * pose.Locals[0];
        std::ranges::transform(joints, baked.GetPoses(frame).begin(), [&](u16 joint) { return pose.Locals[joint]; });
    }
}

// Bakes the clips that have curves but no frames, then passes on the names. `clip` is a reference,
// so the second condition already sees the index set by BakeEditionClip.
void CPlugAnimFile::BakeAllClips()
{
    for (u32 i = 0; i < Clips.size(); ++i) {
        const SPlugAnimClip& clip = Clips[i];
        if (clip.BakedClip == kNoAnimIndex) BakeEditionClip(i, true);
        if (clip.BakedClip != kNoAnimIndex) BakedClips[clip.BakedClip].Name = clip.Name;
    }
}

// Clips without curves keep their frames, as these could not be baked again.
void CPlugAnimFile::DropBakedClipsOfEditionClips()
{
    for (SPlugAnimClip& clip : Clips)
        if (clip.EditionClip != kNoAnimIndex) clip.BakedClip = kNoAnimIndex;
    RemoveUnused();
}

// Outdated clips lose their baked index, which makes BakeAllClips bake them anew. CreateCache
// comes last, because it looks up the indices of the baked clips by name, and these have changed
// by then.
void CPlugAnimFile::BakeChangedClips()
{
    bool areThere = false;
    for (SPlugAnimClip& clip : Clips) {
        if (clip.EditionClip == kNoAnimIndex || EditionClips[clip.EditionClip].IsBakingUpToDate) continue;
        clip.BakedClip = kNoAnimIndex;
        areThere = true;
    }
    if (areThere) RemoveUnused();
    BakeAllClips();
    CreateCache();
}
