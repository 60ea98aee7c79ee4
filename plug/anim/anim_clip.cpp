/*
 * Turns a time into two frames and a blend factor, and reads the joint poses and root records of a
 * baked clip with them. SPlugAnimTiming does the arithmetic for looping and held clips, and the
 * sampling functions pass its result to BlendAll, BlendRoot or a blend of chosen joints. Poses lie
 * frame after frame in the order of the clip's joint group, so a place in the group is also a
 * place within each frame. The joint group functions build that order and the map back from
 * skeleton joints.
 */
#include "plug/anim/anim_clip.h"

#include "core/gm/gm_motion.h"

#include <algorithm>

// NaN fails both comparisons and gives 0. The upper limit is the first double that no longer fits
// an s64, so the casts that follow are defined.
static double ValidMs(double ms) { return ms > 0 && ms < 0x1p63 ? ms : 0; }

// The time is multiplied as a float, because 0.04 s as a float is a little too small. A product of doubles would be
// less than 40, and be cut to 39. The product of floats is rounded to 40.
u32 AnimTimeToMs(float seconds) { return u32(s64(ValidMs(seconds * 1000))); }

SPlugAnimFramePos SPlugAnimTiming::GetFramePosMs(u32 ms) const
{
    // With one frame or none there is nothing to blend, and a period of 0 would be a division by
    // zero.
    if (KeyCount <= 1 || PeriodMs == 0) return {};
    const u32 passed = ms / PeriodMs, last = KeyCount - 1;
    // With 4 frames of 100 ms, 350 ms gives frame 3 and a blend of 0.5. The next frame is 0 in a
    // looping clip, and 3 again in one that holds its end. At 450 ms the looping clip is between
    // frames 0 and 1.
    const u32 first = Looping ? passed % KeyCount : std::min(passed, last);
    const u32 afterLast = Looping ? 0 : last;
    return { first, first < last ? first + 1 : afterLast, float(ms % PeriodMs) / float(PeriodMs) };
}

SPlugAnimFramePos SPlugAnimTiming::GetFramePos(float seconds) const
{
    if (KeyCount <= 1 || PeriodMs == 0) return {};
    const double ms = ValidMs(double(seconds) * 1000);
    const s64 whole = s64(ms);
    SPlugAnimFramePos at = GetFramePosMs(u32(whole));
    // Adds the part of a millisecond that GetFramePosMs can't see. With a period of 100 ms, 50.5
    // ms gives 0.505 and not 0.5.
    at.Blend = float((u32(whole) % PeriodMs + (ms - double(whole))) / PeriodMs);
    return at;
}

void SPlugAnimJointGroup::SetFullSkeleton(const CPlugSkel& skel)
{
    Name.SetName(skel.Name.GetText() + "_Full");
    SetJointsFromMask(std::vector<u32>(skel.GetJointCount(), 1));
}

// Replaces the joints by those with a flag other than 0, in ascending order, and sets all weights
// back to 1.
void SPlugAnimJointGroup::SetJointsFromMask(std::span<const u32> flagPerJoint)
{
    Joints.clear();
    for (u32 joint = 0; joint < flagPerJoint.size(); ++joint)
        if (flagPerJoint[joint]) Joints.push_back(u16(joint));
    Weights.assign(Joints.size(), 1);
}

bool SPlugAnimJointGroup::AddJointSubtree(const CPlugSkel& skel, const CMwId& name)
{
    const u16 root = skel.GetJointIndex(name);
    if (root == kNoJoint) return false;
    const size_t first = Joints.size();
    Joints.push_back(root);
    // The list grows while it is walked, so the children of added joints are reached as well. An
    // index is used because push_back may move the list.
    for (size_t i = first; i < Joints.size(); ++i)
        for (const u16 child : skel.GetChildren(Joints[i])) Joints.push_back(child);
    // Sorts the descendants only. The subtree's root stays in front of them, and joints added
    // earlier keep their places.
    std::ranges::sort(std::span(Joints).subspan(first + 1));
    Weights.assign(Joints.size(), 1);
    return true;
}

// For the joints 2 and 5, place 2 gets 0, place 5 gets 1, and the others get kNoJoint.
void SPlugAnimJointGroup::BuildJointToGroup(const CPlugSkel& skel)
{
    JointToGroup.assign(skel.GetJointCount(), kNoJoint);
    for (u32 i = 0; i < Joints.size(); ++i) JointToGroup[Joints[i]] = u16(i);
}

void SPlugAnimJointGroup::MapJointGroupToSkel(const CPlugSkel& skel, const CPlugSkel& other,
                                              std::span<u16> jointsInOther) const
{
    if (jointsInOther.size() != Joints.size()) return;
    for (u32 i = 0; i < Joints.size(); ++i) jointsInOther[i] = other.GetJointIndex(skel.JointNames[Joints[i]]);
}

// `frame` must be less than KeyCount. With 20 joints, the poses of frame 2 start at entry 40.
std::span<const GmTransQuat> SPlugAnimBakedClip::GetPoses(u32 frame) const
{
    return std::span(Frames).subspan(size_t(frame) * GetJointCount(), GetJointCount());
}

std::span<GmTransQuat> SPlugAnimBakedClip::GetPoses(u32 frame)
{
    return std::span(Frames).subspan(size_t(frame) * GetJointCount(), GetJointCount());
}

void SPlugAnimBakedClip::BlendAll(const SPlugAnimFramePos& at, std::span<GmTransQuat> poses,
                                  u32* blendedPoseCount) const
{
    // Callers may pass more places than the clip has joints; the rest is not written. Without
    // frames the joint count is 0, so nothing is written at all.
    poses = poses.first(std::min<size_t>(poses.size(), GetJointCount()));
    GmTransQuatBlendArrays(GetPoses(at.FirstFrame), GetPoses(at.NextFrame), at.Blend, poses);
    if (blendedPoseCount) *blendedPoseCount += u32(poses.size());
}

GmVec4 SPlugAnimBakedClip::BlendRoot(const SPlugAnimFramePos& at) const
{
    if (RootRecords.empty()) return {};
    const GmVec4 &first = RootRecords[at.FirstFrame], &next = RootRecords[at.NextFrame];
    return first + (next + first * -1) * at.Blend;
}

void SPlugAnimBakedClip::SampleMs(u32 ms, std::span<GmTransQuat> poses, u32* blendedPoseCount) const
{
    BlendAll(Timing.GetFramePosMs(ms), poses, blendedPoseCount);
}

void SPlugAnimBakedClip::Sample(float seconds, std::span<GmTransQuat> poses, u32* blendedPoseCount) const
{
    BlendAll(Timing.GetFramePos(seconds), poses, blendedPoseCount);
}

void SPlugAnimBakedClip::SampleJoints(float seconds, std::span<const u16> placesInGroup, std::span<GmTransQuat> poses,
                                      u32* blendedPoseCount) const
{
    // The places in the group would otherwise index into an empty list of poses.
    if (Frames.empty()) return;
    const SPlugAnimFramePos at = Timing.GetFramePos(seconds);
    GmTransQuatBlendIndexed(GetPoses(at.FirstFrame), GetPoses(at.NextFrame), placesInGroup, at.Blend, poses);
    if (blendedPoseCount) *blendedPoseCount += u32(placesInGroup.size());
}

GmVec4 SPlugAnimBakedClip::SampleJointsAndRoot(float seconds, std::span<const u16> placesInGroup,
                                               std::span<GmTransQuat> poses, u32* blendedPoseCount) const
{
    SampleJoints(seconds, placesInGroup, poses, blendedPoseCount);
    return SampleRoot(seconds);
}

GmVec4 SPlugAnimBakedClip::GetFrame(u32 frame, std::span<const u16> placesInGroup, std::span<GmTransQuat> poses) const
{
    // Must come before the next line, where KeyCount - 1 would wrap around for a clip without
    // frames.
    if (Timing.KeyCount == 0) return {};
    frame = std::min(frame, Timing.KeyCount - 1);
    const std::span<const GmTransQuat> all = GetPoses(frame);
    for (size_t i = 0; i < placesInGroup.size(); ++i) poses[i] = all[placesInGroup[i]];
    return RootRecords.empty() ? GmVec4() : RootRecords[frame];
}

void SPlugAnimBakedClip::ResetJointTrack(const SPlugAnimJointGroup& group, const CPlugSkel& skel, const CMwId& name)
{
    const u16 joint = skel.GetJointIndex(name);
    const size_t place = size_t(std::ranges::find(group.Joints, joint) - group.Joints.begin());
    // A name that the skeleton doesn't have ends here as well, before its joint number is used to
    // read the rest pose.
    if (place == group.Joints.size()) return;
    const GmTransQuat rest = Params.HasDifferenceClip ? GmTransQuat() : skel.LocalJoints[joint];
    for (u32 frame = 0; frame < Timing.KeyCount; ++frame) GetPoses(frame)[place] = rest;
}

void SPlugAnimBakedClip::SetRootRecord(u32 frame, const GmVec3& position, float yaw)
{
    constexpr float kTurn = 2 * kPi;
    // After a yaw of 3.1, a yaw of -3.1 is stored as about 3.18, so blending takes the short way
    // and not almost a whole turn back. Each record builds on the one before, so frames must be
    // set in ascending order.
    if (frame > 0) yaw += kTurn * std::round((RootRecords[frame - 1].w - yaw) / kTurn);
    RootRecords[frame] = { position.x, position.y, position.z, yaw };
}

GmTransQuat SPlugAnimBakedClip::GetRootPose(u32 frame) const
{
    const GmVec4& record = RootRecords[frame];
    return { GmQuat().SetRotY(record.w), { record.x, record.y, record.z } };
}
