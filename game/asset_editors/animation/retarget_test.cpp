/*
 * Checks that joints are recognised by the build of a body and that motion carries over to a body
 * of another size. Foreign bodies come from two sources: MakeForeignSkel scales and renames the
 * edited skeleton, and MakeActor writes a motion capture text that goes through the importer. The
 * motion tests pass a baked clip and its skeleton to Init, then compare joint places in the poses
 * from GetPose. CClipRetargeting holds both by plain pointers, so they must outlive it.
 */
#include "game/asset_editors/animation/retarget.h"

#include "plug/anim/import/bvh.h"
#include "tests/edited_clip.h"
#include "tests/nearly.h"

#include <sstream>

namespace {

// Makes a skeleton from the first `jointCount` joints of `source`, `size` times as large and with other joint names.
CMwNodRef<CPlugSkel> MakeForeignSkel(const CPlugSkel& source, float size, u32 jointCount)
{
    CMwNodRef<CPlugSkel> skel = new CPlugSkel;
    // Parent indices are copied unchanged, so a shortened skeleton is sound only if the parents of
    // the kept joints are kept too. A joint also has the same index in both skeletons, which the
    // tests use to compare them.
    for (u32 joint = 0; joint < jointCount; ++joint)
        skel->AddJoint(CMwId("Joint" + std::to_string(joint)), u16(source.JointParentIndexs[joint]),
                       { {}, source.RefGlobalJoints[joint].Transl * size });
    skel->UpdateDerived();
    return skel;
}

} // namespace

TEST(Retarget, FindsStandardJointsInSkeletonsWithOtherNames)
{
    const SEditedClip edited;
    // One size is 100 times the other, so a guess that relied on absolute lengths could not pass
    // both rounds.
    for (const float size : { 1.f, 100.f }) {
        const auto map = GuessStdJoints(*MakeForeignSkel(*edited.Skel, size, edited.Skel->GetJointCount()));
        ASSERT_TRUE(map);
        u32 count = 0;
        for (u32 joint = 0; joint < kStdJointCount; ++joint)
            if ((*map)[joint] != kNoJoint) {
                EXPECT_EQ((*map)[joint], edited.Joint(joint)) << kStdJoints[joint].Name;
                ++count;
            }
        // The count catches joints that were left out: the loop alone would also pass for a map
        // full of kNoJoint.
        EXPECT_EQ(count, 21u);
    }
    // The index of the spine serves as the joint count, so the copy ends just before the spine.
    EXPECT_FALSE(GuessStdJoints(*MakeForeignSkel(*edited.Skel, 1, edited.Joint(kStdSpine)))) << "two legs, no spine";
    EXPECT_FALSE(GuessStdJoints(CPlugSkel()));
}

// Returns the text of a motion capture file (BVH) with one pose of an actor, whose hips are turned by `yaw` degrees. As
// in many such files, some joints lie exactly on their parents. With `isBuiltBackwards`, the actor faces the other way
// in the rest pose, as in some of these files.
static std::string MakeActor(float yaw, bool isBuiltBackwards)
{
    // The six numbers follow the root's channels: position 0 90 0, then the rotations about Z, Y
    // and X, so the yaw is the fifth. Each further joint adds three zeros when it is opened, which
    // keeps the motion line in step with the hierarchy.
    std::string text = "HIERARCHY\n", frame = "0 90 0 0 " + std::to_string(yaw) + " 0";
    u32 depth = 0;
    const auto open = [&](const char* name, const char* offset) {
        const bool isRoot = depth++ == 0;
        float x, y, z;
        std::istringstream(offset) >> x >> y >> z;
        // Negating both x and z is half a turn about the vertical axis, not a mirror image, so
        // left stays left. The left arm's 15 5 0 becomes -15 5 0, and a toe's z of 10 becomes -10.
        const float side = isBuiltBackwards ? -1 : 1;
        text += (isRoot ? "ROOT " : "JOINT ") + std::string(name) + "\n{\nOFFSET " + std::to_string(x * side) + ' ' +
                std::to_string(y) + ' ' + std::to_string(z * side) + "\nCHANNELS " +
                (isRoot ? "6 Xposition Yposition Zposition " : "3 ") + "Zrotation Yrotation Xrotation\n";
        if (!isRoot) frame += " 0 0 0";
    };
    const auto close = [&](u32 count) {
        for (; count; --count, --depth) text += "}\n";
    };
    const auto addLimb = [&](const std::string& side,
                             std::initializer_list<std::pair<const char*, const char*>> bones) {
        for (const auto& [name, offset] : bones) open((side + name).c_str(), offset);
        text += "End Site\n{\nOFFSET 0 0 0\n}\n";
        close(u32(bones.size()));
    };
    open("Hips", "0 90 0");
    addLimb("Left", { { "Hip", "0 0 0" },
                      { "UpLeg", "10 0 0" },
                      { "Leg", "0 -40 0" },
                      { "Foot", "0 -40 0" },
                      { "Toe", "0 -8 10" } });
    addLimb("Right", { { "Hip", "0 0 0" },
                       { "UpLeg", "-10 0 0" },
                       { "Leg", "0 -40 0" },
                       { "Foot", "0 -40 0" },
                       { "Toe", "0 -8 10" } });
    open("LowerBack", "0 0 0");
    open("Spine", "0 20 0");
    open("Spine1", "0 20 0");
    addLimb("", { { "Neck", "0 0 0" }, { "Neck1", "0 10 0" }, { "Head", "0 10 0" } });
    addLimb("Left", { { "Shoulder", "0 0 0" }, { "Arm", "15 5 0" }, { "ForeArm", "28 0 0" }, { "Hand", "25 0 0" } });
    addLimb("Right",
            { { "Shoulder", "0 0 0" }, { "Arm", "-15 5 0" }, { "ForeArm", "-28 0 0" }, { "Hand", "-25 0 0" } });
    // Four joints are still open: Hips, LowerBack, Spine and Spine1.
    close(4);
    return text + "MOTION\nFrames: 1\nFrame Time: 0.04\n" + frame + "\n";
}

TEST(Retarget, ImportedActorsMayFaceAnyDirection)
{
    const SEditedClip edited;
    for (const auto& [yaw, isBuiltBackwards] : { std::pair(0.f, false),
                                                 { 90.f, false },
                                                 { 180.f, false },
                                                 { 270.f, false },
                                                 { 0.f, true },
                                                 { 90.f, true } }) {
        SCOPED_TRACE(testing::Message() << yaw << isBuiltBackwards);
        CPlugAnimFile file;
        CFastStringInt log;
        ASSERT_EQ(AnimBvhRead(MakeActor(yaw, isBuiltBackwards), file, &log), 0u) << ToUtf8(log);
        const auto map = GuessStdJoints(*file.Skels[0]);
        ASSERT_TRUE(map) << yaw;
        for (const auto& [stdJoint, name] : { std::pair(kStdLeftFoot, "LeftFoot"),
                                              { kStdRightFoot, "RightFoot" },
                                              { kStdLeftHand, "LeftHand" },
                                              { kStdRightHand, "RightHand" },
                                              { kStdLeftCalf, "LeftLeg" },
                                              { kStdHead, "Head" } })
            EXPECT_EQ(file.Skels[0]->JointNames[(*map)[stdJoint]].GetText(), name);

        CClipRetargeting retargeting;
        ASSERT_TRUE(retargeting.Init(*edited.Skel, file.BakedClips[0], *file.Skels[0]));
        const SPlugAnimPose pose = retargeting.GetPose(0);
        const auto getPlace = [&](u32 stdJoint) { return pose.Globals[edited.Joint(stdJoint)].Trans; };
        const float angle = (yaw + (isBuiltBackwards ? 180 : 0)) * kPi / 180;
        // The actor's left is +x turned about y by `angle`: 0 degrees gives (1, 0, 0) and 90 gives
        // (0, 0, -1). A backward build adds 180, so yaw 0 then gives (-1, 0, 0). If the sides were
        // swapped, the dot product below would be negative.
        const GmVec3 left = { std::cos(angle), 0, -std::sin(angle) };
        for (const auto& [ofLeft, ofRight] : { std::pair(kStdLeftHand, kStdRightHand),
                                               { kStdLeftCalf, kStdRightCalf },
                                               { kStdLeftThigh, kStdRightThigh } })
            EXPECT_GT(Dot(getPlace(ofLeft) - getPlace(ofRight), left), 0.1f) << ofLeft;
    }
}

// A giant waves a hand and walks. The character does the same at its own size.
TEST(Retarget, ScalesHandAndFootPositionsToTheSkeleton)
{
    const SEditedClip edited;
    const auto giant = MakeForeignSkel(*edited.Skel, 3, edited.Skel->GetJointCount());
    SPlugAnimBakedClip clip;
    clip.Timing = { 2, 33, false };
    for (u32 frame = 0; frame < 2; ++frame) {
        std::vector<GmTransQuat> joints = giant->LocalJoints;
        // Frame 1 moves the giant's root by 1.5, which is 0.5 at a third of the size, the value
        // expected below.
        joints[0].Trans.z += 1.5f * float(frame);
        joints[edited.Joint(kStdLeftArm)].Rot.SetRotZ(0.5f * float(frame));
        clip.Frames.insert(clip.Frames.end(), joints.begin(), joints.end());
    }
    CClipRetargeting retargeting;
    ASSERT_TRUE(retargeting.Init(*edited.Skel, clip, *giant));
    for (u32 frame = 0; frame < 2; ++frame) {
        std::vector<GmTransQuat> source(giant->GetJointCount());
        giant->LocalsToGlobals(clip.GetPoses(frame), source);
        const SPlugAnimPose pose = retargeting.GetPose(frame);
        EXPECT_NEAR(pose.Globals[0].Trans.z, 0.5f * float(frame), 1e-4f);
        for (const u32 stdJoint : { kStdLeftHand, kStdRightHand, kStdLeftFoot, kStdRightFoot }) {
            const u16 joint = edited.Joint(stdJoint);
            // The giant shares the joint indices of the edited skeleton. Places are measured from
            // the root, so the walk does not count here: a hand 2.1 away from the giant's root
            // belongs 0.7 away from the character's.
            const GmVec3 expected = (source[joint].Trans - source[0].Trans) / 3;
            EXPECT_LT(Length(pose.Globals[joint].Trans - pose.Globals[0].Trans - expected), 0.01f)
                << kStdJoints[stdJoint].Name << " in frame " << frame;
        }
    }
}
