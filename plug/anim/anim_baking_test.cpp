/*
 * Tests the way from curves to baked frames and back on a humanoid skeleton. The fixture holds a
 * file with that skeleton as number 0; AddEdition appends a clip with curves, and Bake bakes the
 * last clip of the file and returns the newest result. The later tests work through phased clips
 * instead, where BakeChangedClips or ResolvePhasedClipRefs decides what is baked.
 */
#include "plug/anim/anim_file.h"
#include "plug/anim/anim_phased_clip_ref.h"
#include "tests/fixtures.h"
#include "tests/humanoid.h"
#include "tests/nearly.h"

namespace {

// Compares turns without regard to their sign, because a quaternion and its negative are the same turn.
float GetLargestDifference(std::span<const GmTransQuat> a, std::span<const GmTransQuat> b)
{
    // Lists of different lengths count as infinitely different, so they fail any limit.
    float largest = a.size() == b.size() ? 0 : INFINITY;
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
        // For equal turns this product is 1 or -1 with a vector part of 0. Otherwise the length of
        // the vector part is the sine of half the angle between them.
        const GmQuat turn = a[i].Rot.Conjugate() * b[i].Rot;
        largest = std::max({ largest, Length({ turn.x, turn.y, turn.z }), Length(a[i].Trans - b[i].Trans) });
    }
    return largest;
}

class AnimBaking : public testing::Test {
protected:
    AnimBaking() { File.Skels = { Skel }; }

    SPlugAnimEditionClip& AddEdition()
    {
        File.AddClip({}, kNoAnimIndex, File.AddEditionClip(0));
        return File.EditionClips.back();
    }
    // The result refers into a list that grows with each bake, so it should be used before the
    // next call.
    const SPlugAnimBakedClip& Bake()
    {
        File.BakeEditionClip(u32(File.Clips.size() - 1), true);
        return File.BakedClips.back();
    }

    const CMwNodRef<CPlugSkel> Skel = MakeHumanoid();
    CPlugAnimFile File;
    SPlugAnimPose Pose;
};

} // namespace

TEST_F(AnimBaking, DurationIsRoundedDownToWholeFrames)
{
    SPlugAnimEditionClip& edition = AddEdition();
    // Even with the tolerance of half a millisecond, 0.039 s comes to 39.5 ms, short of one frame
    // of 40 ms.
    for (const auto& [duration, count] :
         { std::pair(1.f, 25u), { 0.12f, 3 }, { 0.039f, 0 }, { -1.f, 0 }, { NAN, 0 } }) {
        edition.Duration = duration;
        EXPECT_EQ(Bake().Timing.KeyCount, count) << duration;
    }
    // All five bakes use the same joints, so they share one group.
    EXPECT_EQ(File.JointGroups.size(), 1u);
}

// A character walks in circles and sways its spine. The clips stay the same when they are made editable and baked
// again.
TEST_F(AnimBaking, ClipsStayTheSameWhenMadeEditableAndBakedAgain)
{
    const auto roundTrip = [&](u32 count) {
        // The list is replaced, so the new clip is number 0 and also the last one, which is the
        // one that Bake takes.
        File.Clips = { { {},
                         File.AddBakedClip({ count, 40, count % 2 == 0 },
                                           { .DifferenceFromClip = {}, .RootRotation = true, .VariantGroup = {} },
                                           0) } };
        SPlugAnimBakedClip& clip = File.BakedClips.back();
        for (u32 frame = 0; frame < count; ++frame) {
            const float time = float(frame) * 0.04f;
            std::ranges::copy_n(Pose.Locals.begin(), clip.GetJointCount(), clip.GetPoses(frame).begin());
            // The skeleton with a single joint has no spine to sway.
            for (const u32 joint : { kStdHips, kStdSpine })
                if (joint < clip.GetJointCount()) clip.GetPoses(frame)[joint].Rot.RotateX(0.3f * std::sin(5 * time));
            // The yaw equals the time. With 250 frames it reaches 9.96, more than a whole turn, so
            // this also checks that SetRootRecord continues the yaw across turns.
            clip.RootRecords[frame] = { std::sin(time), 0, std::cos(time), time };
        }
        // This is a copy, because Bake appends to BakedClips and may move the clip that `clip`
        // refers to.
        const SPlugAnimBakedClip before = clip;
        File.ConvertClipToEdition(0);
        const SPlugAnimBakedClip& after = Bake();
        ASSERT_EQ(after.Timing.KeyCount, count);
        EXPECT_LT(GetLargestDifference(before.Frames, after.Frames), 1e-5f) << count;
        EXPECT_NEARLY(after.RootRecords.back(), before.RootRecords.back());
        File.RemoveUnused();
    };
    Skel->Setup->BuildStdJointMap(*Skel);
    Skel->Setup->BuildJointLimits();
    Pose.InitFromSkel(*Skel);
    // ConvertClipToEdition applies the joint limits too. A pose beyond them would come back
    // changed, and the comparison would fail.
    Pose.ApplyJointLimits(*Skel, 1);
    File.JointGroups[File.AddJointGroup({}, 0)].SetFullSkeleton(*Skel);
    for (const u32 count : { 1, 3, 250 }) roundTrip(count);

    // Clips of 1 to 250 keys, for a skeleton that has only one joint, and no CPlugSkelSetup.
    File.RemoveAllClips();
    File.Skels[File.AddSkel({})]->AddJoint(CMwId("Hips"), kNoJoint, {});
    File.Skels[0]->UpdateDerived();
    File.JointGroups[File.AddJointGroup({}, 0)].SetFullSkeleton(*File.Skels[0]);
    for (u32 count = 1; count <= 250; ++count) roundTrip(count);
}

TEST_F(AnimBaking, SeparatesRootMotionFromTheFirstJoint)
{
    SPlugAnimEditionClip& edition = AddEdition();
    for (const float tilt : { 0.f, 0.5f }) {
        // The root is turned a quarter about y, and in the second round also tilted. The record
        // must be the same both times.
        edition.AddRootMotionKey(0, { GmQuat().SetRotY(kPi / 2) * GmQuat().SetRotX(tilt), { 1, 0, 2 } });
        const SPlugAnimBakedClip& baked = Bake();
        EXPECT_NEARLY(baked.RootRecords[7], (GmVec4{ 1, 0, 2, 1.5708f }));
        // Frame 7 lies at 7 * 40 ms, which is 0.28 s.
        edition.EvalPose(*Skel, 0.28f, &Pose);
        // The record's pose has no tilt, so this holds in the second round only if the tilt was
        // left in the first joint.
        EXPECT_NEARLY((GmTransQuat{ GmQuat().SetRotY(kPi / 2), { 1, 0, 2 } } * baked.GetPoses(7)[0]), Pose.Locals[0]);
    }
}

TEST_F(AnimBaking, EffectorsMoveLimbsAndLeaveTheClipAlone)
{
    SPlugAnimEditionClip& edition = AddEdition();
    const GmVec3 step{ 0, 0, 1 }, lift{ 0, 0.3f, 0 };
    for (const auto& [joint, move] : { std::pair(kStdHips, step), { kStdLeftFoot, lift } }) {
        const u32 channel = edition.FindChannel(*Skel, edition.EffectorLayer, joint);
        edition.AddChannelKey(edition.EffectorLayer, channel, 0, {});
        // The key at 1 s has twice the move, so halfway, at 0.5 s, the joint has moved by exactly
        // `move`.
        edition.AddChannelKeyRelative(edition.EffectorLayer, channel, 1, { {}, move * 2 });
    }
    // Comparing the saved bytes shows that evaluating with effectors changes nothing in the file.
    const std::vector<u8> before = Save(File);
    edition.EvalPose(*Skel, 0.5f, &Pose);
    EXPECT_EQ(Save(File), before);
    const auto getMove = [&](u32 joint) { return Pose.Globals[joint].Trans - Skel->RefGlobalJoints[joint].Transl; };
    // The left foot is carried along by the hips and lifted by its own effector, while the right
    // foot just follows the hips.
    EXPECT_NEARLY(getMove(kStdLeftFoot), step + lift);
    EXPECT_NEARLY(getMove(kStdRightFoot), step);
    EXPECT_FALSE(Pose.Iks[kStdLeftFoot].IkOn);

    // This leaves the keys at time 0, which hold no move, so the foot returns to its place.
    edition.RemoveKeysIn(edition.EffectorLayer, 0.5f, 1);
    edition.EvalPose(*Skel, 0.5f, &Pose);
    EXPECT_NEARLY(getMove(kStdLeftFoot), GmVec3());
}

TEST_F(AnimBaking, NewPhasedClipIsBakedWithItsPoseKeys)
{
    File.AddPhasedClip("Sit");
    Pose.InitFromSkel(*Skel);
    Pose.Locals[kStdSpine].Rot.RotateX(0.5f);
    File.EditionClips[0].AddPoseKeys(*Skel, SPlugAnimEditionClip::JointLayer, 0, Pose);
    // Saving and loading first makes sure that the bake uses what the file stores of the keys.
    ASSERT_TRUE(Load(File, Save(File)));
    File.BakeChangedClips();
    const SPlugAnimBakedClip& baked = File.BakedClips.at(File.PhasedClips[0].BakedClipIndices[0]);
    ASSERT_EQ(baked.GetJointCount(), Skel->GetJointCount());
    // Frame 24 lies at 0.96 s. The single key at time 0 must still hold there.
    EXPECT_NEARLY(baked.GetPoses(24)[kStdSpine], Pose.Locals[kStdSpine]);
}

TEST_F(AnimBaking, ReferencesFindPhasedClipsByName)
{
    File.AddPhasedClip("Open");
    File.AddPhasedClip(File.MakeUniquePhasedClipName("Open"));
    SPlugAnimPhasedClipRef refs[2];
    refs[0].ClipName.SetName("Open_1");
    // Resolving twice must give the same result. The two phased clips have three phases each, so
    // there are six baked clips, and a repeated bake must not add to them.
    for (u32 again = 0; again < 2; ++again) ResolvePhasedClipRefs(refs, &File);
    EXPECT_EQ(refs[0].ClipIndex, 1u);
    // The second reference has no name, so it finds nothing.
    EXPECT_EQ(refs[1].ClipIndex, kNoAnimIndex);
    ASSERT_EQ(File.BakedClips.size(), 6u);

    // Only clips that have changed are baked again.
    for (SPlugAnimBakedClip& baked : File.BakedClips) baked.RootRecords.clear();
    // A new key makes the baked frames of this clip outdated. It is the In phase of the first
    // phased clip.
    File.EditionClips[1].AddRootMotionKey(0, {});
    ResolvePhasedClipRefs(refs, &File);
    const auto isBakedAgain = [](const SPlugAnimBakedClip& baked) { return !baked.RootRecords.empty(); };
    EXPECT_EQ(std::ranges::count_if(File.BakedClips, isBakedAgain), 1);
    EXPECT_TRUE(isBakedAgain(File.BakedClips.at(File.PhasedClips[0].BakedClipIndices[SPlugAnimPhasedClip::In])));

    // Clips behind the deleted one may get other indices, so the second phased clip must still
    // find its own In phase.
    File.DeleteClip(0);
    EXPECT_EQ(File.PhasedClips[0].BakedClipIndices[SPlugAnimPhasedClip::Enter], kNoAnimIndex);
    const SPlugAnimBakedClip& in = File.BakedClips.at(File.PhasedClips[1].BakedClipIndices[SPlugAnimPhasedClip::In]);
    EXPECT_EQ(in.Name.GetText(), "Open_1_In");
    EXPECT_TRUE(in.Timing.Looping);
    EXPECT_EQ(File.EditionClips.size(), 5u);
}
