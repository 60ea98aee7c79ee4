#include "game/asset_editors/animation/retarget.h"

#include "tests/edited_clip.h"
#include "tests/nearly.h"

namespace {

// The same body with other names, of another size.
CMwNodRef<CPlugSkel> MakeForeignSkel(const CPlugSkel& source, float size, u32 jointCount)
{
    CMwNodRef<CPlugSkel> skel = new CPlugSkel;
    for (u32 joint = 0; joint < jointCount; ++joint)
        skel->AddJoint(CMwId("Joint" + std::to_string(joint)), u16(source.JointParentIndexs[joint]),
                       { {}, source.RefGlobalJoints[joint].Transl * size });
    skel->UpdateDerived();
    return skel;
}

} // namespace

TEST(Retarget, FindsTheJointsOfAnyHumanBeing)
{
    const SEditedClip edited;
    for (const float size : { 1.f, 100.f }) {
        const auto map = MapStdJoints(*MakeForeignSkel(*edited.Skel, size, edited.Skel->GetJointCount()));
        ASSERT_TRUE(map);
        u32 count = 0;
        for (u32 joint = 0; joint < kStdJointCount; ++joint)
            if ((*map)[joint] != kNoJoint) {
                EXPECT_EQ((*map)[joint], edited.Joint(joint)) << kStdJoints[joint].Name;
                ++count;
            }
        EXPECT_EQ(count, 21u);
    }
    EXPECT_FALSE(MapStdJoints(*MakeForeignSkel(*edited.Skel, 1, edited.Joint(kStdSpine)))) << "two legs, no spine";
    EXPECT_FALSE(MapStdJoints(CPlugSkel()));
}

// A giant waves his hand and walks. The character does the same at its own size.
TEST(Retarget, KeepsHandsAndFeetInTheirPlaces)
{
    const SEditedClip edited;
    const auto giant = MakeForeignSkel(*edited.Skel, 3, edited.Skel->GetJointCount());
    SPlugAnimBakedClip clip;
    clip.Timing = { 2, 33, false };
    for (u32 frame = 0; frame < 2; ++frame) {
        std::vector<GmTransQuat> joints = giant->LocalJoints;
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
            const GmVec3 expected = (source[joint].Trans - source[0].Trans) / 3;
            EXPECT_LT(Length(pose.Globals[joint].Trans - pose.Globals[0].Trans - expected), 0.01f)
                << kStdJoints[stdJoint].Name << " in frame " << frame;
        }
    }
}
