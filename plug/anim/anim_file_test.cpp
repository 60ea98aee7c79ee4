/*
 * Tests the storage of animation files, mostly without touching the disk. MakeFile builds a small
 * valid file; one test saves, loads and saves it again, and another damages one value at a time
 * and expects the load to fail. The remaining tests read bytes written out in hexadecimal, which
 * cover a file from elsewhere and older forms of records. The sizes in MakeFile obey the checks in
 * CPlugAnimFile::ArchiveBody, so changing one of them usually means changing others.
 */
#include "plug/anim/anim_file.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

// Makes a file that has at least one record of each kind.
static CMwNodRef<CPlugAnimFile> MakeFile()
{
    // The skeleton has two joints, and the sizes of most other records follow from that.
    const CMwNodRef<CPlugAnimFile> file(new CPlugAnimFile);
    const CMwNodRef<CPlugSkel> skel(new CPlugSkel);
    skel->AddJoint(CMwId("Hips"), kNoJoint, {});
    skel->AddJoint(CMwId("Spine"), 0, {});
    skel->UpdateDerived();
    file->Skels = { skel };

    SPlugAnimJointGroup& group = file->JointGroups.emplace_back();
    group = { CMwId("All"), 0, { 0, 1 }, { 1, 0.5f } };

    SPlugAnimBakedClip& baked = file->BakedClips.emplace_back();
    baked.JointGroup = 0;
    // Three keys and two joints make the 6 frames below, and three keys the 3 root records.
    baked.Timing = { 3, 33, true };
    baked.Params.RootRotation = baked.Params.FootCentering = true;
    baked.Frames.resize(6, { {}, { 1, 2, 3 } });
    baked.RootRecords.resize(3, { 1, 2, 3, 0 });

    SPlugAnimEditionClip& edition = file->EditionClips.emplace_back();
    edition.Skel = 0;
    edition.JointWeights = { 1, 0 };
    SPlugAnimJointChannel& channel = edition.Joints.List.emplace_back();
    channel.Name.SetName("Spine");
    channel.Local.CreateCurves({});
    channel.Local.AddKey(0.5f, { {}, { 0, 1, 0 } });
    channel.Ik.CreateCurves();
    channel.Ik.IkOn->AddKey(1, 1);
    edition.CameraLookRanges[1].emplace(4.f);

    file->Clips.emplace_back() = { CMwId("Walk"), 0, 0, {} };
    // Both of its indices stay kNoAnimIndex, so saving and loading must let that value pass for
    // clips.
    file->Clips.emplace_back().Name.SetName("Wait"); // a clip with nothing to play yet

    SPlugAnimPoseGroup& poses = file->PoseGroups.emplace_back();
    poses.JointGroup = 0;
    poses.PoseCount = 1;
    poses.Poses.resize(2);
    poses.PoseNames = { CMwId("Sit") };
    SPlugAnimPoseGrid& grid = file->PoseGrids.emplace_back();
    grid.JointGroup = 0;
    // Two columns and one row make 2 cells. With 2 joints that is 4 poses, exactly the least that
    // loading accepts.
    grid.Xs = { -1, 1 };
    grid.Ys = { 0 };
    grid.Poses.resize(4);

    SPlugAnimGraph& graph = file->Graphs.emplace_back();
    graph.DefaultState.SetName("Move");
    SPlugAnimGraphState& state = graph.States.emplace_back();
    // The graph uses a different kind of node in each place, so that several stored forms are
    // covered by one file.
    CPlugAnimNodeLocoGroup loco;
    loco.LocoNodes.resize(2);
    loco.LocoNodes[1].Type = SPlugAnimLocoNode::Turn;
    state.Node = loco;
    state.AimNode = CPlugAnimNodeAim{ CMwId("Look") };
    state.Conditions = { { state.StateIs, CMwId("Fast") } };
    SPlugAnimTransitionState& transition = graph.TransitionStates.emplace_back();
    transition.Node = CPlugAnimNodeSequence{ { { CMwId("Walk") } } };
    transition.AimNode = CPlugAnimNodeJump();
    transition.FromStates = { CMwId("Move") };
    // Adding this state may move the list, so `transition` must not be used from here on.
    graph.TransitionStates.emplace_back().Node = CPlugAnimNodeProceduralAttractor();
    file->GraphStacks.emplace_back().Graphs = { 0 };

    file->VariantGroups.emplace_back().ClipNames = { CMwId("Walk") };
    // The 7 differs from the initial 0, so a value lost in storage would show.
    file->PhasedClips.emplace_back() = { CMwId("Open"), { CMwId("Walk"), {}, {} }, 7 };
    SPlugAnimSkelPose& pose = file->SkelPoses.emplace_back();
    pose.Pose.Locals.resize(2);
    pose.Skel = 0;
    return file;
}

// Comparing the two saves finds whatever loading loses or changes. It would miss a field that is
// neither written nor read, because both saves would lack it alike, so some values are also
// checked one by one.
TEST(AnimFile, SavesWhatItLoads)
{
    const std::vector<u8> file = Save(*MakeFile());
    CPlugAnimFile loaded;
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(ToHex(Save(loaded)), ToHex(file));
    // This is the last of the 6 frames, so it also shows that the array was read to its end.
    EXPECT_EQ(loaded.BakedClips[0].Frames[5].Trans, (GmVec3{ 1, 2, 3 }));
    EXPECT_EQ(loaded.Clips[1].BakedClip, kNoAnimIndex);
    EXPECT_EQ(loaded.PhasedClips[0].Value, 7u);
    EXPECT_TRUE(std::holds_alternative<CPlugAnimNodeJump>(*loaded.Graphs[0].TransitionStates[0].AimNode));
}

// A file as other programs write it. It only holds the phased clip "Walk", which names no clips.
TEST(AnimFile, ReadsAFileOfOtherPrograms)
{
    const CMwNodRef<CPlugAnimFile> file = LoadFile<CPlugAnimFile>(Hex(R"(
        4B565A0600 42555552 00000B09 00000000 01000000 00000000 03000B09 08000000
        0C000000 01000000 00000000 04000000 01000000 03000000 08000000 05000000 00000000 01000000 0A000000
        00000000 01000000 00000000 00000000                                                            // versions
        00000000 00000000 00000000 00000000 00000000 00000000 00000000 00000000 00000000 00000000
        01000000 03000000 00000040 04000000 57616C6B FFFFFFFF FFFFFFFF FFFFFFFF 00000000               // "Walk"
        00000000 01DECAFA)"));
    ASSERT_TRUE(file);
    // The lists before this one are empty, but their counts are still in the file. Reading one
    // count too many or too few would shift the data, and this list would not come out right. The
    // assertion also protects the access to the first element below.
    ASSERT_EQ(file->PhasedClips.size(), 1u);
    EXPECT_EQ(file->PhasedClips[0].Name.GetText(), "Walk");
}

// Relies on saving without checks: the damaged file must get written, so that loading is what
// refuses it.
TEST(AnimFile, RefusesInvalidIndicesAndCounts)
{
    // Each entry breaks one rule while the rest of the file stays valid. A second skeleton does
    // not exist, for example, and 2 poses for 2 joints would need 4 entries where there are 2. A
    // joint group of kNoAnimIndex must fail as well, because a baked clip cannot do without one.
    const std::function<void(CPlugAnimFile&)> damages[] = {
        [](auto& file) { file.JointGroups[0].Skel = 1; },
        [](auto& file) { file.JointGroups[0].Joints[0] = 2; },
        [](auto& file) { file.BakedClips[0].JointGroup = kNoAnimIndex; },
        [](auto& file) { file.BakedClips[0].Timing.KeyCount = 4; },
        [](auto& file) { file.Clips[0].EditionClip = 1; },
        [](auto& file) { file.GraphStacks[0].Graphs[0] = 1; },
        [](auto& file) { file.JointGroups[0].Weights.pop_back(); },
        [](auto& file) { file.PoseGroups[0].PoseCount = 2; },
        [](auto& file) { file.PoseGrids[0].Poses.pop_back(); },
        [](auto& file) { file.SkelPoses[0].Pose.Locals = {}; },
        [](auto& file) { std::get<CPlugAnimNodeLocoGroup>(*file.Graphs[0].States[0].Node).LocoNodes.resize(9); },
        [](auto& file) { file.Graphs[0].States[0].Conditions.resize(6); },
    };
    for (const auto& damage : damages) {
        // A new file for each round, so that an earlier damage cannot be the cause of a later
        // refusal.
        const CMwNodRef<CPlugAnimFile> file = MakeFile();
        damage(*file);
        const CLogCapture quiet;
        CPlugAnimFile loaded;
        // The difference of the addresses is the place of the damage in the array, which tells in
        // a failure message which one was accepted. It works because `damage` is a reference to
        // the element and not a copy.
        EXPECT_FALSE(Load(loaded, Save(*file))) << &damage - damages;
    }
}

// Reads the timing of a clip and a node of a graph, which older files store in another form.
TEST(AnimFile, ReadsOlderRecords)
{
    const auto load = [](const char* hex, const auto& archiveIt) {
        CClassicBufferMemory buffer(Hex(hex));
        CClassicArchive archive(buffer, CClassicArchive::Reads);
        archiveIt(archive);
        // All bytes must be used up. An older form that is read too short could otherwise still
        // give the expected values.
        EXPECT_EQ(buffer.GetPosition(), buffer.GetSize());
    };
    SPlugAnimTiming timing;
    load("04000000 01000000 0000803F", [&](auto& archive) { timing.Archive(archive, 0); }); // four keys in a second
    // Version 0 gives the length of the whole clip, from which the period follows as 1000 ms / 4
    // keys = 250 ms.
    EXPECT_EQ(timing.PeriodMs, 250u);

    std::optional<CPlugAnimNode> node;
    // The last argument of ArchiveAnimNode is the version, here 6, while files are now saved with
    // graph version 10.
    load(R"(01000000  00000000 00000000 00000000
            01000000  03000000 FFFFFFFF  00000000 00000000 00000000 00000000  01000000 0000003F 00000040  FFFFFFFF
            01000000  FFFFFFFF)",
         [&](auto& archive) { ArchiveAnimNode(archive, &node, 6); });
    const auto& loco = std::get<CPlugAnimNodeLocoGroup>(*node).LocoNodes;
    // Stops the test if the number is wrong, because both elements are accessed below.
    ASSERT_EQ(loco.size(), 2u);
    EXPECT_EQ(loco[0].Type, SPlugAnimLocoNode::Idle);
    EXPECT_EQ(loco[0].RootYaw.Type, SPlugAnimRootYaw::DontChange);
    EXPECT_EQ(loco[0].RootYaw.YawSpeed, 2);
    EXPECT_EQ(loco[1].Type, SPlugAnimLocoNode::Turn);
}
