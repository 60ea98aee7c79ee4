/*
 * Writes small FBX scenes into a temporary folder, imports them through CPlugAnimFile, and
 * compares the result with places computed from the same movement. The fixture carries File and
 * Log from one step to the next. ImportSkel also adds the joint group that the clips need, and
 * ImportClips works on skeleton 0, so a skeleton has to come first. Each Write replaces the scene
 * that the next import reads.
 */
#include "plug/anim/anim_file.h"
#include "tests/fixtures.h"
#include "tests/humanoid.h"
#include "tests/nearly.h"
#include "tests/temporary_folder.h"
#include "tests/write_fbx.h"

namespace {

// Makes a humanoid in centimetres. Beside it stands a dummy that is turned to z up, as in riggers' tools.
std::vector<SFbxTestNode> MakeRig(const char* SPlugStdJoint::*name = &SPlugStdJoint::BipedName)
{
    // Turned by -90 degrees about x, the node has its -y axis along +z, so its heading is 0 until
    // a take turns it.
    std::vector<SFbxTestNode> nodes{ { .Name = "Dummy_Root", .Properties = { { "Lcl Rotation", { -90, 0, 0 } } } } };
    for (u32 joint = 0; joint < kStdJointCount; ++joint) {
        const GmVec3 bone = GetHumanoidBone(joint) * 100;
        const u32 parent = kStdJoints[joint].Parent;
        nodes.push_back({ .Name = kStdJoints[joint].*name,
                          .Properties = { { "Lcl Translation", { bone.x, bone.y, bone.z } } },
                          .Parents = { parent == kNoJoint ? "Scene" : kStdJoints[parent].*name } });
    }
    // Both names mark helpers, the second one although it is in capitals.
    for (const char* helper : { "#Gun", "Hand_TAG_01" })
        nodes.push_back({ .Name = helper, .Parents = { nodes[1].Name } });
    // Nothing in this name marks a helper. The node has to be left out because the one above it
    // is.
    nodes.push_back({ .Name = "Muzzle", .Parents = { "#Gun" } });
    return nodes;
}

// In a second the character moves a metre, turns, and bends its left knee.
const SFbxTestTake kWalk{ "Walk",
                          0,
                          1,
                          { { "Bip01 Pelvis", 'T', 'Z', { { 0, 0 }, { 1, 100 } } },
                            { "Bip01 Pelvis", 'R', 'Y', { { 0, 0 }, { 1, 270 } } },
                            { "Dummy_Root", 'R', 'Y', { { 0, 0 }, { 1, 270 } } },
                            { "Bip01 L Calf", 'R', 'X', { { 0, 0 }, { 1, 60 } } },
                            { "LowerJaw", 'R', 'X', { { 0, 20 } } } } };
// The take starts at 2 seconds, where the neck is bent by 30 degrees; at time 0 it would still be
// straight.
const SFbxTestTake kNod{ "_Nod", 2, 3, { { "Bip01 Neck", 'R', 'X', { { 0, 0 }, { 2, 30 } } } } };

// Computes the global place of a joint in `kWalk`, in metres, by going up to the hips. In a second
// the hips turn by 1.5 pi, which is 270 degrees, and the calf by pi / 3, which is 60 degrees, like
// the keys of the take.
GmTransQuat GetWalkingPlace(u32 joint, float time)
{
    GmTransQuat local{ {}, GetHumanoidBone(joint) };
    if (joint == kStdHips) return { GmQuat().SetRotY(time * 1.5f * kPi), local.Trans + GmVec3{ 0, 0, time } };
    if (joint == kStdLeftCalf) local.Rot.SetRotX(time * kPi / 3);
    return GetWalkingPlace(kStdJoints[joint].Parent, time) * local;
}

class FbxImport : public testing::Test {
protected:
    void Write(const std::vector<SFbxTestNode>& nodes, std::vector<SFbxTestTake> takes = { kWalk, kNod },
               const SFbxTestFormat& format = {}, const FFbxTestProperties& settings = { { "TimeMode", { 6 } } })
    {
        // A take without keys holds the rig at rest, and ImportSkel and ImportClips ask for it by
        // this name.
        takes.push_back({ "_Init", 0, 1 });
        Folder.Write("Hero.fbx", WriteFbx(MakeFbxScene(nodes, format.Version, takes, settings), format));
    }
    bool ImportSkel()
    {
        const u32 skel = u32(File.Skels.size());
        if (!File.ImportFbxSkel(Path, CMwId("_Init"), CMwId("Hero"), &Log)) return false;
        File.JointGroups[File.AddJointGroup({}, skel)].SetFullSkeleton(*File.Skels.at(skel));
        return true;
    }
    bool ImportClips(bool addMissingClips = false)
    {
        return File.ImportFbxClips(Path, 0, CMwId("_Init"), addMissingClips, &Log);
    }
    SPlugAnimClipParams& AddClip(const char* name, u32 group = 0)
    {
        SPlugAnimClip& clip = File.Clips[File.AddClip(CMwId(name))];
        clip.JointGroupIndex = group;
        return clip.Params;
    }
    void AddPoses(u32 group)
    {
        File.PoseGroups[File.AddPoseGroup({}, group, 1)].PoseNames = { CMwId("_Nod") };
        SPlugAnimPoseGrid& grid = File.PoseGrids[File.AddPoseGrid({}, group)];
        grid.Xs = { -1, 0, 1 };
        grid.Ys = { 0 };
        grid.RefPose.SetName("_Init");
        // There are 3 * 1 cells but four names: the last must not be used, and the take of the
        // second does not exist.
        grid.PoseNames = { CMwId("_Init"), CMwId("Gone"), CMwId("_Nod"), CMwId("Walk") };
    }

    // Compares all frames of the last clip with the scene.
    void ExpectWalk()
    {
        const CPlugSkel& skel = *File.Skels[0];
        const SPlugAnimBakedClip& clip = File.BakedClips.back();
        std::vector<GmTransQuat> globals(skel.GetJointCount());
        for (u32 frame = 0; frame < clip.Timing.KeyCount; ++frame) {
            skel.LocalsToGlobals(clip.GetPoses(frame), globals);
            // With root rotation the poses lack the turn, so the root pose is put in front of them
            // again. Frames are 1/30 s apart.
            const GmTransQuat root = clip.RootRecords.empty() ? GmTransQuat() : clip.GetRootPose(frame);
            for (u32 i = 0; i < kStdJointCount; ++i) {
                // The rig with biped names gives a skeleton of 42 joints, fewer than the standard
                // list has, so some are not found.
                const u16 joint = skel.GetJointIndex(kStdJoints[i].Name);
                if (joint == kNoJoint) continue;
                ASSERT_LT(Distance((root * globals[joint]).Trans, GetWalkingPlace(i, float(frame) / 30).Trans), 1e-4f)
                    << kStdJoints[i].Name << " in frame " << frame;
            }
        }
    }

    CTemporaryFolder Folder;
    const CFastStringInt Path = Folder.Path + u"Hero.fbx";
    CPlugAnimFile File;
    CFastStringInt Log;
};

} // namespace

TEST_F(FbxImport, BipedAndHumanoidRigsBecomeStandardSkeletons)
{
    Write(MakeRig());
    ASSERT_TRUE(ImportSkel()) << ToUtf8(Log);
    EXPECT_EQ(File.Skels[0]->Name.GetText(), "Hero");
    EXPECT_EQ(File.Skels[0]->GetJointCount(), 42u);
    EXPECT_EQ(File.Skels[0]->JointNames[0].GetText(), "Hips");
    EXPECT_NEARLY(File.Skels[0]->RefGlobalJoints[2].Transl, (GmVec3{ 0.1f, 0.5f, 0.05f }));

    Write(MakeRig(&SPlugStdJoint::HumanoidName), {});
    ASSERT_TRUE(ImportSkel()) << ToUtf8(Log);
    EXPECT_EQ(File.Skels[1]->GetJointCount(), 52u); // the tips of the fingers are joints, too
    EXPECT_EQ(File.Skels[1]->JointNames.back().GetText(), "LowerJaw");
}

TEST_F(FbxImport, FramesMatchTheSceneInTextAndBinaryFiles)
{
    for (const SFbxTestFormat& format : { SFbxTestFormat{ 7400 }, { 7400, true }, { 6100 }, { 6100, true } }) {
        SCOPED_TRACE(std::to_string(format.Version) + (format.IsText ? " text" : " binary"));
        Write(MakeRig(), { kWalk, kNod }, format);
        // Only the first format makes the skeleton; the clips from the others must fit it as well.
        ASSERT_TRUE(!File.Skels.empty() || ImportSkel());
        File.Clips.clear();
        ASSERT_TRUE(ImportClips(true));
        // `_Nod` and `_Init` get no clip, because their names begin with an underscore.
        ASSERT_EQ(File.Clips.size(), 1u);
        const SPlugAnimBakedClip& clip = File.BakedClips.at(File.Clips[0].BakedClip);
        // One second at 30 frames gives 31 with both ends, and the 33.3 ms between them are cut to
        // 33.
        EXPECT_EQ(clip.Timing.KeyCount, 31u);
        EXPECT_EQ(clip.Timing.PeriodMs, 33u);
        EXPECT_EQ(clip.GetPoses(9)[41], File.Skels[0]->LocalJoints[41]); // the jaw stays shut
        ExpectWalk();
    }
    File.Clips[0].Params.Looping = true;
    ASSERT_TRUE(ImportClips(true));
    EXPECT_EQ(File.BakedClips.back().Timing.KeyCount, 30u);
    EXPECT_EQ(ToUtf8(Log), "");
}

TEST_F(FbxImport, RootTurnsPastHalfACircle)
{
    Write(MakeRig());
    ASSERT_TRUE(ImportSkel());
    SPlugAnimClipParams& params = AddClip("Walk");
    params.RootRotation = true;
    params.Looping = false;
    ASSERT_TRUE(ImportClips());
    const SPlugAnimBakedClip& clip = File.BakedClips[0];
    ASSERT_EQ(clip.RootRecords.size(), 31u);
    for (u32 frame = 0; frame <= 30; ++frame) {
        // 4.712389 is 270 degrees. atan2 gives no more than 180, so the record must carry on from
        // the frame before instead of jumping to the negative side.
        EXPECT_NEARLY(clip.RootRecords[frame], (GmVec4{ 0, 0, 0, 4.712389f * float(frame) / 30 }));
        // The whole turn has gone into the record, so the hips keep none. A w of 1 and one of -1
        // both mean no rotation.
        EXPECT_NEAR(std::fabs(clip.GetPoses(frame)[0].Rot.w), 1, 1e-5);
    }
    ExpectWalk();
}

TEST_F(FbxImport, PosesAreStoredAsDifferencesFromAClip)
{
    Write(MakeRig());
    ASSERT_TRUE(ImportSkel());
    AddPoses(0);
    File.PoseGroups[0].HasDifferenceClip = AddClip("_Nod").HasDifferenceClip = true;
    File.PoseGroups[0].DifferenceFromClip = File.Clips[0].Params.DifferenceFromClip = CMwId("_Init");
    ASSERT_TRUE(ImportClips());
    EXPECT_EQ(ToUtf8(Log), "Take not found \"Gone\"\r\n");

    const u32 neck = File.Skels[0]->GetJointIndex("Neck");
    for (u32 joint = 0; joint < 42; ++joint) {
        // A grid keeps the cells of one joint together, so joint 5 has the entries 15 to 17. A
        // pose group keeps whole poses, and its only one starts at 0.
        const GmTransQuat* const cells = &File.PoseGrids[0].Poses[joint * 3];
        const GmTransQuat nod{ GmQuat().SetRotX(joint == neck ? kPi / 6 : 0), {} };
        EXPECT_NEARLY(cells[0], GmTransQuat());
        // The take of this cell is missing, so it holds the reference pose, whose difference from
        // itself is no movement.
        EXPECT_NEARLY(cells[1], GmTransQuat());
        EXPECT_NEARLY(cells[2], nod);
        EXPECT_NEARLY(File.PoseGroups[0].Poses[joint], nod);
        EXPECT_NEARLY(File.BakedClips[0].GetPoses(0)[joint], nod);
    }
}

TEST_F(FbxImport, LeavesClipsOfOtherSkeletonsUnchanged)
{
    Write(MakeRig());
    ASSERT_TRUE(ImportSkel());
    Write(MakeRig(&SPlugStdJoint::HumanoidName), {});
    ASSERT_TRUE(ImportSkel());
    // The file has `Walk` again, but only group 0 belongs to the skeleton that ImportClips names.
    Write(MakeRig());
    for (const u32 group : { 0, 1 }) {
        AddClip("Walk", group);
        File.Clips[group].BakedClip = File.AddBakedClip({ 2, 40 }, {}, group);
        AddPoses(group);
    }
    // The second round runs on a loaded file, where the clips have lost their joint group and the
    // importer has to take it from their baked clips.
    for (const bool isLoaded : { false, true }) {
        ASSERT_TRUE(!isLoaded || Load(File, Save(File)));
        const size_t bakedCount = File.BakedClips.size();
        ASSERT_TRUE(ImportClips());
        EXPECT_EQ(File.Clips[0].BakedClip, bakedCount);
        EXPECT_NE(File.PoseGroups[0].Poses, std::vector<GmTransQuat>(42));
        EXPECT_EQ(File.Clips[1].BakedClip, 1u);
        EXPECT_EQ(File.BakedClips[1].Frames, std::vector<GmTransQuat>(2 * 52));
        EXPECT_EQ(File.PoseGroups[1].Poses, std::vector<GmTransQuat>(52));
        EXPECT_TRUE(File.PoseGrids[1].Poses.empty() && File.PoseGrids[1].RefPoseJoints.empty());
    }
}

TEST_F(FbxImport, TellsWhatIsMissing)
{
    // Returns the log and empties it, so that each check sees only the steps since the last one.
    const auto told = [&] { return ToUtf8(std::exchange(Log, {})); };
    // No file has been written yet.
    EXPECT_FALSE(ImportSkel());
    EXPECT_TRUE(told().starts_with("Unable to initialize import for "));

    std::vector<SFbxTestNode> rig = MakeRig();
    rig[0] = { .Name = "Camera" };
    rig.push_back({ .Name = "Tail", .Parents = { "Bip01 Pelvis" } });
    Write(rig, {});
    EXPECT_FALSE(ImportSkel());
    EXPECT_EQ(told(), "Error : biped joint \" Tail \" unhandled in TavokSkel.\r\n");
    Write({ { .Name = "Character1_Hips" } }, {});
    EXPECT_FALSE(ImportSkel());
    EXPECT_EQ(told(), "Skel Root not found : \"Bip01 Pelvis\" or \"Hips\"\r\n");
    // A missing init take counts as success but adds no skeleton.
    EXPECT_TRUE(File.ImportFbxSkel(Path, CMwId("Gone"), {}, &Log) && File.Skels.empty());
    EXPECT_EQ(told(), "Init take not found \"Gone\"\r\n");

    rig.pop_back();
    // A million seconds at 30 frames are 30 million frames, too many for one import. `Short` is
    // still baked, with 30 frames for its second although the custom rate is negative.
    Write(rig, { { "Short", 0, 1 }, { "Endless", 0, 1e6 } }, {},
          { { "TimeMode", { 14 } }, { "CustomFrameRate", { -1 } } });
    ASSERT_TRUE(ImportSkel());
    AddClip("Short").RootRotation = true;
    AddClip("Endless");
    AddClip("Gone");
    ASSERT_TRUE(ImportClips());
    EXPECT_EQ(told(), "No Dummy Root node for anim stack\"Short\"\r\nToo many frames in AnimStack \"Endless\"\r\n"
                      "AnimStack not found \"Gone\"\r\n");
    ASSERT_EQ(File.BakedClips.size(), 1u);
    EXPECT_EQ(File.BakedClips[0].RootRecords, std::vector<GmVec4>(30));

    // With one offset fewer than joints, CanRetarget refuses the table before a take is played.
    File.Skels[0]->Retarget->RotOffsets.pop_back();
    EXPECT_FALSE(ImportClips());
    EXPECT_EQ(told(), "No retarget table that fits skel \"Hero\"\r\n");
}
