/*
 * Checks the functions that move, mirror and copy the keys of an edition clip, and those that make
 * root motion, camera and effector keys from poses. Each test builds its own SEditedClip, gives it
 * keys and calls the function under test. The results are read back as key times, as poses and
 * tracks sampled from the clip, or as the bytes of the saved file.
 */
#include "game/asset_editors/animation/clip_keys.h"

#include "tests/edited_clip.h"
#include "tests/nearly.h"

#include <algorithm>

namespace {

using Layer = SPlugAnimEditionClip::ELayer;

// Stands in for a search of the ground: the ground is flat at height 0, so the place below the
// hips keeps their x and z.
GmVec3 FindFlatGround(const GmVec3& hips) { return { hips.x, 0, hips.z }; }

} // namespace

// MoveKeys gets all curves of a layer at once and returns the time at which the keys end up. A key
// on one curve therefore also stops the keys of the other curves.
TEST(ClipKeys, CannotMovePastTheirNeighbours)
{
    SEditedClip edited;
    for (const Layer layer : { Layer::JointLayer, Layer::EffectorLayer }) {
        SPlugAnimEditionClip& clip = edited.Clip();
        clip.ClearKeys(layer);
        for (u32 channel = 0; channel < 5; ++channel)
            for (const float time : { 1.f, 2.f }) clip.AddChannelKey(layer, channel, time, {});
        clip.EffectorOffsets.List[3].Target.PosZ->AddKey(1.5f, 0); // this curve has one key more than the others
        clip.Joints.List[3].Target.PosZ->AddKey(1.5f, 0);
        const auto curves = clip.GetCurves(layer);
        // The cases build on each other. The keys at 1 want to go to 3 but stop at 1.498, which is
        // 0.002 before the key at 1.5. From there they go to 0, because times below 0 are cut off,
        // and then to 0.25. The keys at 2 stop at 1.502. No key lies at 7, and NAN is no time, so
        // both of these cases return the old time.
        const struct {
            float From, To, Expected;
        } cases[] = { { 1, 3, 1.498f }, { 1.498f, -1, 0 }, { 0, 0.25f, 0.25f },
                      { 2, 0, 1.502f }, { 7, 8, 7 },       { 0.25f, NAN, 0.25f } };
        for (const auto& [from, to, expected] : cases) EXPECT_NEAR(MoveKeys(curves, from, to), expected, 1e-5f) << from;
        // The smallest gap is 0.002. The check takes 0.0019 to leave room for rounding.
        for (const CFastBufferKeyBase* curve : curves)
            for (u32 key = 1; key < curve->GetKeyCount(); ++key)
                EXPECT_GE(curve->GetKeyTime(key), curve->GetKeyTime(key - 1) + 0.0019f);
    }
}

TEST(ClipKeys, MirroringSwapsLeftAndRight)
{
    SEditedClip edited;
    SPlugAnimEditionClip& clip = edited.Clip();
    clip.AddPoseKeys(*edited.Skel, Layer::JointLayer, 0, edited.MakePose(1));
    std::vector<u32> flagPerJoint(edited.Skel->GetJointCount());
    flagPerJoint[edited.Joint(kStdLeftArm)] = 1;
    // a key that holds only one joint
    clip.AddPoseKeys(*edited.Skel, Layer::JointLayer, 0.7f, edited.MakePose(2), flagPerJoint);
    AddEffectorKeys(clip, *edited.Skel, 0.3f, edited.MakePose(3, 0.1f));
    clip.AddRootMotionKey(0.2f, { GmQuat().SetRotY(0.5f), { 1, 0, 2 } });
    clip.JointWeights[edited.Joint(kStdLeftHand)] = 0;

    const std::vector<u8> before = Save(*edited.File);
    std::vector<SPlugAnimPose> poses;
    // These are the times 0.35 * i at which the mirrored clip is sampled below. The middle one
    // lies between two joint keys, so blended poses are compared, too.
    for (const float time : { 0.f, 0.35f, 0.7f }) poses.push_back(edited.Sample(time));
    MirrorKeys(clip, *edited.Skel);
    for (u32 i = 0; i < poses.size(); ++i) {
        const SPlugAnimPose mirrored = edited.Sample(0.35f * float(i));
        for (u32 joint = 0; joint < edited.Skel->GetJointCount(); ++joint) {
            // A mirrored joint must be where its partner on the other side was, with x negated.
            // The mirror plane is thus x = 0.
            const GmVec3 place = poses[i].Globals[edited.Skel->Setup->MirrorJoints[joint]].Trans;
            EXPECT_LT(Distance(mirrored.Globals[joint].Trans, GmVec3{ -place.x, place.y, place.z }), 1e-4f)
                << edited.Skel->JointNames[joint].GetText() << " at " << i;
        }
    }
    // The root motion has its key at 0.2. Time 0 lies before it and still gives the value of this
    // key.
    EXPECT_EQ(clip.EvalRootMotion(0).Trans, (GmVec3{ -1, 0, 2 }));
    EXPECT_EQ(clip.JointWeights[edited.Joint(kStdRightHand)], 0);
    MirrorKeys(clip, *edited.Skel);
    // Mirroring twice must give back the same bytes, so it may neither lose keys nor add rounding
    // errors.
    EXPECT_EQ(ToHex(Save(*edited.File)), ToHex(before));
}

TEST(ClipKeys, RootMotionFollowsTheHipsOnTheGround)
{
    SEditedClip edited;
    SPlugAnimEditionClip& clip = edited.Clip();
    SPlugAnimPose pose = edited.MakePose(1);
    clip.AddPoseKeys(*edited.Skel, Layer::JointLayer, 0, pose);
    pose.Locals[0].Trans += GmVec3{ 0, 0.5f, 3 };
    clip.AddPoseKeys(*edited.Skel, Layer::JointLayer, 1, pose);
    // Durations that are huge, negative or not a number must give no keys. As the third case
    // follows one with 31 keys, its count of 0 also shows that the old keys are removed.
    for (const auto& [duration, count] : { std::pair(1.f, 10u), { 3.f, 31 }, { 1e7f, 0 }, { NAN, 0 }, { -1.f, 0 } }) {
        clip.Duration = duration;
        MakeRootMotionKeys(clip, *edited.Skel, FindFlatGround);
        EXPECT_EQ(clip.GetKeyTimes(Layer::RootMotionLayer).size(), count) << duration;
    }
    clip.Duration = 1;
    MakeRootMotionKeys(clip, *edited.Skel, FindFlatGround);
    const GmVec3 hips = edited.Sample(0.5f).Globals[0].Trans;
    EXPECT_LT(Distance(clip.EvalRootMotion(0.5f).Trans, GmVec3{ hips.x, 0, hips.z }), 1e-4f);

    MakeCameraKeysFromHead(clip, *edited.Skel);
    EXPECT_EQ(clip.GetKeyTimes(Layer::CameraLayer), (std::vector{ 0.f, 1.f }));
    GmVec2 ranges;
    const GmQuat look = clip.EvalCameraTrack(1, &ranges).Rot,
                 head = edited.Sample(1).Globals[edited.Joint(kStdHead)].Rot;
    EXPECT_LT(Distance(look, head), 1e-4f);
    EXPECT_EQ(ranges, (GmVec2{ 1.5f, 1.5f }));
}

// Keys of the effector layer put hands and hips where the user has placed them. The joint layer keeps its keys.
TEST(ClipKeys, EffectorKeysMoveJointsToTheWantedPose)
{
    SEditedClip edited;
    SPlugAnimEditionClip& clip = edited.Clip();
    clip.AddPoseKeys(*edited.Skel, Layer::JointLayer, 0, edited.MakePose(1, 0.2f));
    // A pose that equals what the clip already gives needs no offsets, so no key may appear.
    AddEffectorKeys(clip, *edited.Skel, 0.5f, edited.Sample(0.5f));
    EXPECT_TRUE(clip.GetKeyTimes(Layer::EffectorLayer).empty()) << "nothing was changed";

    const u16 hand = edited.Joint(kStdLeftHand);
    SPlugAnimPose pose = edited.Sample(0.5f);
    pose.Locals[0] = { GmQuat().SetRotY(0.2f) * pose.Locals[0].Rot, pose.Locals[0].Trans + GmVec3{ 0.1f, 0, 0.2f } };
    // The hand has to follow the changed hips before it is moved itself. Otherwise the offset
    // below would be added to its old place.
    pose.UpdateGlobals(*edited.Skel);
    pose.Globals[hand].Trans += GmVec3{ -0.05f, 0.05f, 0.02f };
    pose.Iks[hand].IkOn = 1;
    pose.UpdateGlobalsWithIk(*edited.Skel);
    for (u32 again = 0; again < 2; ++again) { // the second call must not move the joints any further
        AddEffectorKeys(clip, *edited.Skel, 0.5f, pose);
        const SPlugAnimPose sampled = edited.Sample(0.5f);
        for (const u16 joint : { u16(0), hand })
            EXPECT_LT(Distance(sampled.Globals[joint].Trans, pose.Globals[joint].Trans), 2e-3f);
    }
    // The joint layer was given a key at time 0 alone, so the joints below the effectors stand
    // still and both times can be compared directly.
    CopyEffectorKeys(clip, 0.5f, 0.9f);
    EXPECT_LT(Distance(edited.Sample(0.9f).Globals[hand], edited.Sample(0.5f).Globals[hand]), 1e-4f);
}
