/*
 * Edits whole sets of keys in an animation clip: it moves keys in time, mirrors left and right,
 * adds corrections for effectors, and makes root motion and camera keys from the poses. The clip
 * is changed in place, and the functions keep no state between calls. Where a key depends on the
 * pose, the clip is evaluated first and the result is written to another layer. For effectors this
 * alternates channel by channel, since a new key changes the pose that the next channel starts
 * from.
 */
#include "game/asset_editors/animation/clip_keys.h"

#include "core/gm/gm_real.h"

#include <algorithm>

// Works in two passes: the first finds the key of each curve and the limits that all of them
// share, the second sets the times. So the keys stay together, and one close neighbour in one
// curve holds back all the others. With keys at 1, 1.5 and 2, moving 1.5 to 3 ends at 1.998.
float MoveKeys(std::span<CFastBufferKeyBase* const> curves, float from, float to)
{
    if (from == to || !std::isfinite(to)) return from;
    std::vector<std::pair<CFastBufferKeyBase*, u32>> moved;
    float min = 0, max = std::numeric_limits<float>::max();
    for (CFastBufferKeyBase* curve : curves) {
        const SFastKeyTimes times = curve->GetKeyTimes();
        const s32 key = FindKeyNearTime(times, from, kAnimKeyTimeTolerance);
        // A curve without a key near `from` is left alone and sets no limits.
        if (key < 0) continue;
        moved.emplace_back(curve, u32(key));
        if (key > 0) min = std::max(min, times[u32(key) - 1] + kLeastKeyGap);
        if (u32(key) + 1 < times.size()) max = std::min(max, times[u32(key) + 1] - kLeastKeyGap);
    }
    // If the neighbours leave no room, nothing moves. The test is also needed for std::clamp,
    // which requires min <= max.
    if (moved.empty() || min > max) return from;
    to = std::clamp(to, min, max);
    for (const auto& [curve, key] : moved) curve->SetKeyTime(key, to);
    return to;
}

// Mirroring.

static void Mirror(GmQuat& turn) { turn = { turn.w, turn.x, -turn.y, -turn.z }; }
static void Mirror(float& x) { x = -x; }

template <class Curve> static void MirrorCurve(std::optional<Curve>& curve)
{
    // The default value is mirrored along with the keys, because a curve can have no keys and
    // still place the joint.
    if (!curve) return;
    Mirror(curve->DefaultValue);
    for (auto& key : curve->Track.Keys) Mirror(key.Value);
}

static void MirrorTrack(SPlugAnimJointTrack& track)
{
    // In positions just x changes sign under this reflection, so the other position curves need no
    // change.
    MirrorCurve(track.PosX);
    MirrorCurve(track.Rot);
}

static u32 GetMirrorJoint(const CPlugSkel& skel, u32 joint)
{
    const bool isKnown = skel.Setup && joint < skel.Setup->MirrorJoints.size();
    const u32 mirror = isKnown ? skel.Setup->MirrorJoints[joint] : kNoJoint;
    // A joint without a partner, such as one in the middle of the body, is its own mirror, so it
    // keeps its own curves and they are reflected in place.
    return mirror == kNoJoint ? joint : mirror;
}

static void MirrorChannels(std::vector<SPlugAnimJointChannel>& channels, const CPlugSkel& skel)
{
    // Channels read from this copy. Reading from the list itself would give the second joint of a
    // pair the curves that the first has just received from it.
    const std::vector<SPlugAnimJointChannel> before = channels;
    for (SPlugAnimJointChannel& channel : channels) {
        const u16 joint = skel.GetJointIndex(channel.Name);
        const CMwId mirror = joint == kNoJoint ? channel.Name : skel.JointNames[GetMirrorJoint(skel, joint)];
        // If the clip has no channel for the partner, the channel keeps its own curves, which are
        // still mirrored below.
        if (const u32 source = FindAnimRecord(before, mirror); source != kNoAnimIndex) {
            const CMwId name = channel.Name;
            channel = before[source];
            // The copy brought the partner's name along; the channel must go on belonging to its
            // own joint.
            channel.Name = name;
        }
        MirrorTrack(channel.Local);
        MirrorTrack(channel.Target);
    }
}

void MirrorKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel)
{
    // The baked data was made from the old keys and no longer matches.
    clip.IsBakingUpToDate = false;
    MirrorChannels(clip.Joints.List, skel);
    MirrorChannels(clip.EffectorOffsets.List, skel);
    MirrorTrack(clip.RootMotion);
    MirrorTrack(clip.Camera);
    const std::vector<float> weights = clip.JointWeights;
    for (u32 joint = 0; joint < std::min<size_t>(weights.size(), skel.GetJointCount()); ++joint)
        if (const u32 mirror = GetMirrorJoint(skel, joint); mirror < weights.size())
            clip.JointWeights[joint] = weights[mirror];
}

// Effectors.

static bool IsFar(const GmVec3& a, const GmVec3& b)
{
    constexpr float kTolerance = 0.001f;
    // The tolerance is 0.001 up to a size of 1 and grows with the coordinates beyond that: near 10
    // it is about 0.01, so 10 and 10.005 count as equal.
    for (u32 axis = 0; axis < 3; ++axis)
        if (std::fabs(a[axis] - b[axis]) > kTolerance * std::max({ 1.f, std::fabs(a[axis]), std::fabs(b[axis]) }))
            return true;
    return false;
}

static GmTransQuat GetEffector(const SPlugAnimEditionClip& clip, u32 channel, float time)
{
    // In a looping clip the duration is passed as the period; -1 stands for no loop.
    return clip.EffectorOffsets.List[channel].Target.EvalOffset(time, clip.Looping ? clip.Duration : -1);
}

// Does nothing unless the hips are the first channel: the hips must be changed first, because they carry the other
// joints along.
void AddEffectorKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel, float time, const SPlugAnimPose& pose)
{
    constexpr u32 kEffectorCount = 5;
    constexpr float kLeastAngle = 0.01f;
    if (clip.EffectorOffsets.List.size() != kEffectorCount || skel.GetJointCount() == 0) return;
    if (clip.FindChannel(skel, clip.EffectorLayer, 0) != 0) return;
    SPlugAnimPose present = pose;
    for (u32 channel = 0; channel < kEffectorCount; ++channel) {
        const u16 joint = skel.GetJointIndex(clip.EffectorOffsets.List[channel].Name);
        if (joint == kNoJoint) continue;
        // Evaluated again for each channel, so the keys added so far are included. The feet and
        // hands then get just what is still missing after the hips have moved.
        clip.EvalPose(skel, time, &present);
        const GmQuat turn = (pose.Locals[joint].Rot * present.Locals[joint].Rot.Conjugate()).Normalize();
        const GmVec3 &from = present.Globals[joint].Trans, &to = pose.Globals[joint].Trans;
        GmVec3 axis;
        // A joint that already fits gets no key. WrapAngle makes a turn of nearly a full circle
        // count as a small one.
        if (!IsFar(to, from) && std::fabs(WrapAngle(turn.GetAxisAngle(&axis))) <= kLeastAngle) continue;
        const GmTransQuat now = GetEffector(clip, channel, time);
        // The key holds the present offset plus the remaining difference, since the evaluated pose
        // already includes that offset. An offset of 0.1 with 0.05 still missing becomes 0.15.
        clip.AddChannelKey(clip.EffectorLayer, channel, time, { turn * now.Rot, now.Trans + to - from });
    }
}

void CopyEffectorKeys(SPlugAnimEditionClip& clip, float from, float to)
{
    // The offset is evaluated at `from`, so a channel without a key at that time gets its
    // interpolated value.
    for (u32 channel = 0; channel < clip.EffectorOffsets.List.size(); ++channel)
        clip.AddChannelKey(clip.EffectorLayer, channel, to, GetEffector(clip, channel, from));
}

// Tracks that are made from the poses: root motion and camera.

void MakeRootMotionKeys(SPlugAnimEditionClip& clip, const CPlugSkel& skel,
                        const std::function<GmVec3(const GmVec3& hips)>& findGround)
{
    constexpr float kStep = 0.1f, kLongest = 3600;
    clip.ClearKeys(clip.RootMotionLayer);
    // Written with a negation so that a duration that is not a number is refused too. The old keys
    // are already gone at this point.
    if (skel.GetJointCount() == 0 || !(clip.Duration <= kLongest)) return;
    SPlugAnimPose pose;
    // The end gets no key of its own: a clip of 0.25 s has keys at 0, 0.1 and 0.2. With a duration
    // of 0 there is one key, at the start.
    for (float time = 0; time <= clip.Duration; time += kStep) {
        clip.EvalPose(skel, time, &pose);
        clip.AddRootMotionKey(time, { {}, findGround(pose.Globals[0].Trans) });
    }
}

void MakeCameraKeysFromHead(SPlugAnimEditionClip& clip, const CPlugSkel& skel)
{
    constexpr GmVec2 kLookRanges{ 1.5f, 1.5f };
    clip.ClearKeys(clip.CameraLayer);
    const u16 head = GetStdJoint(skel, kStdHead);
    // Without a known head the camera track stays empty, as its old keys have just been cleared.
    if (head == kNoJoint) return;
    SPlugAnimPose pose;
    for (const float time : clip.GetKeyTimes(clip.JointLayer)) {
        clip.EvalPose(skel, time, &pose);
        // Only the rotation comes from the head; the position is left at zero.
        clip.AddCameraKey(time, { pose.Globals[head].Rot, {} }, kLookRanges);
    }
}
