/*
 * Checks that skeletons survive saving and loading, that edits by tools keep joint lists and
 * parents consistent, and that the tables of standard joints fit both sides of the body. The
 * skeletons come from MakeLeg, AddJoint calls, the bytes of kOldSkel or MakeHumanoid. Expected
 * numbers follow from the positions and the order of those joints, so changing a skeleton means
 * working them out again.
 */
#include "plug/anim/skel.h"

#include "core/members/member_path.h"
#include "tests/fixtures.h"
#include "tests/humanoid.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

#include <set>

static GmIso4 At(float x, float y, float z)
{
    GmIso4 place;
    place.Transl = { x, y, z };
    return place;
}

// The places are in the space of the whole model, and parents are positions in this list.
// UpdateDerived works out the local joints once all joints are there. The names are those of
// kStdJoints, so that CreateStd finds the foot.
static CMwNodRef<CPlugSkel> MakeLeg()
{
    const CMwNodRef<CPlugSkel> skel(new CPlugSkel);
    const struct {
        const char* Name;
        u16 Parent;
        GmIso4 Place;
    } joints[] = {
        { "Hips", kNoJoint, At(0, 4, 0) }, { "LeftThigh", 0, At(1, 4, 0) },  { "LeftCalf", 1, At(1, 2, 0) },
        { "LeftFoot", 2, At(1, 0.5f, 0) }, { "LeftToe", 3, At(1, 0.5f, 2) },
    };
    for (const auto& [name, parent, place] : joints) skel->AddJoint(CMwId(name), parent, place);
    skel->UpdateDerived();
    return skel;
}

TEST(Skel, SavesWhatItLoads)
{
    const CMwNodRef<CPlugSkel> skel = MakeLeg();
    skel->Name.SetName("Leg");
    skel->Sockets = { { CMwId("Shoe"), 3, At(0, 0, 1) } };
    skel->Setup = CPlugSkelSetup::CreateStd(*skel);
    skel->Retarget = {
        .SourceJointNames = { CMwId("Bip01") }, .SourceToTarget = { 0 }, .TargetToSource = {}, .RotOffsets = { {} }
    };
    const std::vector<u8> file = Save(*skel);

    CPlugSkel loaded;
    ASSERT_TRUE(Load(loaded, file));
    // Comparing the bytes covers every field that is written, and hex text makes a difference
    // readable.
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(file));
    EXPECT_EQ(loaded.LocalJoints[2].Trans, (GmVec3{ 0, -2, 0 }));
    // The hips have no parent and get 0; the foot is 2 - 0.5 = 1.5 below the calf.
    EXPECT_EQ(loaded.Setup->BoneLengths, (std::vector<float>{ 0, 1, 2, 1.5f, 2 }));
    ASSERT_EQ(loaded.Setup->Feet.size(), 1u); // loading finds the foot by its name, because files hold no feet
    // The toe joint is 2 along z from the foot joint, and the point lies 0.5 lower, at height 0 of
    // the model.
    EXPECT_EQ(loaded.Setup->Feet[0].ToePoint, (GmVec3{ 0, -0.5f, 2 }));
    EXPECT_EQ(loaded.GetDebugText(), "5 Joints.\r\n"
                                     "0  Hips                       Upper = False Lod = 0\r\n"
                                     "1  -LeftThigh                 Upper = False Lod = 0\r\n"
                                     "2  --LeftCalf                 Upper = False Lod = 0\r\n"
                                     "3  ---LeftFoot                Upper = False Lod = 0\r\n"
                                     "4  ----LeftToe                Upper = False Lod = 0\r\n"
                                     "\r\n1 Sockets.\r\n"
                                     "0 Shoe (linked to joint LeftFoot)\r\n");
}

// Two joints, the child first: it stands 1 above its parent, which stands at 2.
constexpr const char* kOldSkel = R"(
    00 A0 0B 09  00 00 00 00             // an old chunk, without reference poses
    03 00 00 00  FF FF FF FF  02 00      // no name, two joints
    FF FF FF FF  01 00  00000000 00000000 00000000 0000803F  00000000 0000803F 00000000
    FF FF FF FF  FF FF  00000000 00000000 00000000 0000803F  00000000 00000040 00000000
    01 DE CA FA)";

TEST(Skel, ComputesReferencePosesForOldFiles)
{
    CPlugSkel skel;
    ASSERT_TRUE(Load(skel, kOldSkel));
    // The parent's 2 plus the child's 1. The parent comes second in the file, so a single pass in
    // file order would not have its place yet.
    EXPECT_EQ(skel.RefGlobalJoints[0].Transl, (GmVec3{ 0, 3, 0 }));
}

TEST(Skel, RefusesFilesWithInvalidParentJoints)
{
    // a joint is its own parent; a joint's parent is missing; two joints are each other's parents
    for (const char* parent : { "00 00", "02 00", "01 00" }) {
        std::string file = kOldSkel;
        // The spaces and zeros in the search text make it find the child's parent, not the same
        // bytes elsewhere.
        file.replace(file.find("01 00  0000"), 5, parent);
        // For the loop, the child keeps parent 1, and joint 1, so far the root, gets the child as
        // its parent.
        if (parent[1] == '1') file.replace(file.find("FF FF  0000"), 5, "00 00");
        const CLogCapture quiet;
        CPlugSkel skel;
        EXPECT_FALSE(Load(skel, file)) << parent;
    }
}

// The sort puts each joint after its parent and orders siblings by name: Root, A with its child z,
// b, c. The old places 0 to 4 become 3, 4, 2, 0 and 1, and whatever refers to a joint must follow.
TEST(Skel, SortsJointsByName)
{
    CPlugSkel skel;
    const struct {
        const char* Name;
        u16 Parent;
    } joints[] = { { "b", 3 }, { "c", 3 }, { "z", 4 }, { "Root", kNoJoint }, { "A", 3 } };
    for (const auto& [name, parent] : joints) skel.AddJoint(CMwId(name), parent, {});
    skel.Sockets = { { CMwId("Hat"), 0, {} } };
    skel.JointLods = { 1, 2, 3, 0, 4 };
    skel.Setup = new CPlugSkelSetup;
    skel.Setup->HeadJoint = 1;
    skel.Setup->JointInfos.resize(5);
    skel.Setup->JointInfos[1].Role = EPlugSkelJointRole::Head;
    skel.Retarget = { {}, { 2, kNoJoint }, { 5, 6, 7, 8, 9 }, {} };
    EXPECT_EQ(skel.JointsSort(), kParamDone);
    std::string names;
    for (const CMwId& name : skel.JointNames) names += name.GetText();
    EXPECT_EQ(names, "RootAzbc");
    EXPECT_EQ(skel.JointParentIndexs, (CFastBuffer<u32>{ kNoJoint, 0, 1, 0, 0 }));
    EXPECT_EQ(skel.Sockets[0].JointIndex, 3);
    EXPECT_EQ(skel.JointLods, (std::vector<u8>{ 0, 4, 3, 1, 2 }));
    EXPECT_EQ(skel.Setup->HeadJoint, 4);
    EXPECT_EQ(skel.Setup->JointInfos[4].Role, EPlugSkelJointRole::Head);
    // SourceToTarget holds places of joints, so its values are renumbered, though 2 stays 2.
    // TargetToSource has one entry per joint, so its entries move and keep their values.
    EXPECT_EQ(skel.Retarget->SourceToTarget, (std::vector<u32>{ 2, kNoJoint }));
    EXPECT_EQ(skel.Retarget->TargetToSource, (std::vector<u32>{ 8, 9, 7, 5, 6 }));

    skel.IsInAnimFile = true;
    EXPECT_EQ(skel.JointsSort(), kParamNotPossible);
}

TEST(Skel, ChangedReferencePoseUpdatesLocalJoints)
{
    CPlugSkel skel;
    skel.AddJoint(CMwId("Hips"), kNoJoint, {});
    skel.UpdateDerived();
    const GmIso4 raised = { {}, { 0, 1, 0 } };
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(skel, "RefGlobalJoints[0]"), 0);
    ASSERT_EQ(skel.ParamSetByPath(path, &raised), kParamDone);
    // The hips have no parent, so their local place equals the global one.
    EXPECT_EQ(skel.LocalJoints[0].Trans, raised.Transl);

    // Tools can neither add to a single list nor remove from it, because each joint has an entry in every list.
    const u32 first = 0;
    for (const char* list : { "JointNames", "JointParentIndexs", "RefGlobalJoints" }) {
        path.SetFromText(skel, list);
        EXPECT_EQ(skel.ParamAddByPath(path, &raised), kParamNotPossible) << list;
        EXPECT_EQ(skel.ParamSubByPath(path, &first), kParamNotPossible) << list;
    }
}

TEST(StdJoints, AreTheSameOnBothSides)
{
    std::set<std::string_view> names;
    for (u32 i = 0; i < kStdJointCount; ++i) {
        const SPlugStdJoint& joint = kStdJoints[i];
        const SPlugStdJoint& mirrored = kStdJoints[joint.Mirror];
        SCOPED_TRACE(joint.Name);
        EXPECT_TRUE(names.insert(joint.Name).second);
        EXPECT_EQ(mirrored.Mirror, i);
        EXPECT_EQ(mirrored.Kind, joint.Kind);
        // The hips have no parent, and kNoJoint is no valid index for the check below.
        if (i == 0) continue;
        EXPECT_LT(joint.Parent, i);
        // LeftCalf has parent 1, whose mirror is 5, and that is the parent of RightCalf.
        EXPECT_EQ(kStdJoints[joint.Parent].Mirror, mirrored.Parent);
    }
}

// The tables may only name joints that the skeleton has. The skeleton of this test lacks some of the standard joints,
// has the others in an order of its own, and has a tail, which is not a standard joint.
TEST(SkelSetup, TablesNameOnlyJointsOfTheSkeleton)
{
    CPlugSkel skel;
    for (const char* name : { "Tail", "RightHand", "LeftFoot", "LeftCalf", "LeftHand", "LeftThigh", "Hips" })
        skel.AddJoint(CMwId(name), kNoJoint, {});
    CPlugSkelSetup setup;
    setup.BuildStdJointMap(skel);
    // The second round shows that each function replaces its list and does not add to it.
    for (int again = 0; again < 2; ++again) {
        setup.BuildMirrorJoints(skel);
        setup.EdBuildPhysicalBonesSample();
        setup.BuildBoneRules();
    }
    // The tail and the hips, joints 0 and 6, mirror to themselves and the hands to each other; the
    // left leg has no counterpart here.
    EXPECT_EQ(setup.MirrorJoints, (std::vector<u16>{ 0, 4, kNoJoint, kNoJoint, 1, kNoJoint, 6 }));

    std::vector<std::tuple<u16, u16, float>> bones;
    for (const auto& [a, b, radius] : setup.PhysicalBones) bones.emplace_back(a, b, radius);
    // Thigh to calf and calf to foot; every other capsule lacks at least one end.
    EXPECT_EQ(bones, (decltype(bones){ { 5, 3, 7 }, { 3, 2, 5 } }));

    // One rule for each of the 52 standard joints except the 10 finger tips, although the skeleton
    // lacks most of them.
    ASSERT_EQ(setup.BoneRulesA.size(), 42u);
    EXPECT_EQ(setup.BoneRulesA[1].Joints, std::vector<u32>{ 5 });
    EXPECT_EQ(setup.BoneRulesA[5].Joints, std::vector<u32>{ kNoJoint });
}

// The rules list the joints of both sides of the body. This test finds a joint that is wrong on one side.
TEST(SkelSetup, BoneRulesMoveTheSameJointsOnBothSides)
{
    const CMwNodRef<CPlugSkel> skel = MakeHumanoid();
    CPlugSkelSetup& setup = *skel->Setup;
    setup.BuildStdJointMap(*skel);
    setup.BuildBoneRules();
    setup.BuildMirrorJoints(*skel);
    for (const auto* rules : { &setup.BoneRulesA, &setup.BoneRulesB }) {
        ASSERT_EQ(rules->size(), skel->GetJointCount());
        // Multisets, because several rows share one list, such as those of a thumb, and because
        // left and right rows come at different places.
        std::multiset<std::vector<u32>> moved, mirrored;
        for (SPlugSkelBoneRule rule : *rules) {
            moved.insert(rule.Joints);
            for (u32& joint : rule.Joints) joint = setup.MirrorJoints.at(joint);
            mirrored.insert(rule.Joints);
        }
        EXPECT_EQ(moved, mirrored);
    }
}

// For joint 2 of the leg, 0 is a valid parent. But 5 is past the last joint, 2 is the joint
// itself, and 4 is its grandchild, which would close a loop. The edit still returns 0, and the bad
// parent becomes kNoJoint.
TEST(Skel, RemovesInvalidParentsThatToolsSet)
{
    const struct {
        const char16_t* Parent;
        u32 Kept;
    } cases[] = { { u"0", 0 }, { u"5", kNoJoint }, { u"2", kNoJoint }, { u"4", kNoJoint } };
    for (const auto& [parent, kept] : cases) {
        const CMwNodRef<CPlugSkel> skel = MakeLeg();
        ASSERT_EQ(skel->SetMemberText("JointParentIndexs[2]", parent), 0);
        EXPECT_EQ(skel->JointParentIndexs, (CFastBuffer<u32>{ kNoJoint, 0, kept, 2, 3 }));
    }
}

TEST(StdSkel, JointsPointAlongTheirBones)
{
    const CMwNodRef<CPlugSkel> skel = MakeHumanoid();
    for (const char* name :
         { "LeftCalf", "RightFoot", "Head", "LeftArm", "RightHand", "LeftFinger11", "RightFinger51" }) {
        // Trans is in the parent's space, so a bone along the parent's z axis has only a z part,
        // which must be positive to equal the length.
        const GmVec3 bone = skel->LocalJoints[skel->GetJointIndex(name)].Trans;
        EXPECT_NEARLY(bone, (GmVec3{ 0, 0, Length(bone) })) << name;
    }
    const auto getPlace = [&](const char* name) { return skel->RefGlobalJoints[skel->GetJointIndex(name)]; };
    EXPECT_NEARLY(getPlace("LeftFoot").GetAxisZ(), (GmVec3{ 0, -1, 0 }));
    EXPECT_NEARLY(getPlace("LeftThigh").GetAxisX(), (GmVec3{ 1, 0, 0 }));
    for (const char* hand : { "LeftHand", "RightHand" }) EXPECT_NEARLY(getPlace(hand).GetAxisY(), (GmVec3{ 0, 1, 0 }));
}
