/*
 * Tests the reading of animation XML by writing documents to a test installation and passing them
 * through CPlugAnimFile::ReadXml or ImportFromXml. One large document with nested includes checks
 * what reaches the file object, its cache and its archive; another draws on skeleton, model and
 * FBX files. The other tests feed in broken input and compare the whole log. The fixture keeps the
 * file object and log of the last Read, so checks made after Read or ExpectFaults see just that
 * last document.
 */
#include "plug/anim/anim_file.h"
#include "plug/geometry/solid2_model.h"
#include "tests/fixtures.h"
#include "tests/humanoid.h"
#include "tests/installation.h"
#include "tests/nearly.h"
#include "tests/write_fbx.h"

namespace {

// Gone.xml is not written by the test, so its include stays in the text as an ordinary XML
// comment, which the parser passes over. The grid lists its poses from right to left on purpose,
// to tell their place from their order.
constexpr const char* kHero = R"(<Anim>
  <Skels>
    <Skel Name="Hero" UseGivenSource="">
      <FootIK><FootIKConfig SlopeMaxDeg="60" cCastPerFoot="1"/><Foot JointName="RightFoot"/></FootIK>
      <LookIK><LookIKJoint JointName="Head" YawCoef="0.5"/></LookIK>
    </Skel>
  </Skels>
  <JointGroups>
    <JointGroup Name="Leg" Skel="Hero" RootJoint="RightCalf"><Joint Name="Tail"/></JointGroup>
    <JointGroup Name="Top" Skel="Hero"><Joint Name="Head" Weight="0.25"/><Joint Name="Hips"/></JointGroup>
  </JointGroups>
  <PoseGroups>
    <PoseGroup Name="Sit" JointGroup="Top" DifferenceFromClip="Walk">
      <Poses><Pose Name="Low" Coord="1 2"/></Poses><Poses><Pose Name="High" Coord="3 4"/></Poses>
    </PoseGroup>
  </PoseGroups>
  <PoseGrids>
    <PoseGrid Name="Look" JointGroup="Top" RefPose="Ahead">
      <Xs>-1 x 1</Xs><Ys>0</Ys><Pose Name="Right" iX="2" iY="1"/><Pose Name="Left" iX="1" iY="1"/>
    </PoseGrid>
  </PoseGrids>
  <Clips DefaultJointGroup="Leg">
    <Clip Name="Walk" WorldSpeed="2" Looping="on" RootRotation="Yes" AlignOffset="water" VariantGroup="Gaits"/>
    <Clip Name="Wave" JointGroup="Top" DifferenceFromClip="Walk"/>
  </Clips>
  <VariantGroups><VariantGroup Name="Gaits"><Clip Name="Walk"/></VariantGroup></VariantGroups>
  <GraphStacks><GraphStack Name="Replaced"><Graph Name="G" DefaultState="S"><States><State Name="S"/></States></Graph></GraphStack></GraphStacks>
  <GraphStacks><!--#include="Parts/Stack.xml"!--><!--#include="Gone.xml"!--><!--#include=""!--></GraphStacks>
</Anim>)";

// Goes to Parts/Stack.xml but names States.xml without a folder, because nested includes are
// looked up from the folder of Hero.xml, not from that of the file that holds them.
constexpr const char* kStack = R"(<GraphStack Name="Body">
  <Graph Name="Legs" DefaultState="Move" Blending="additive">
    <States><!--#include="States.xml"!--></States>
    <TransitionStates>
      <TransitionState Name="Land" FromState="Jump" ToState="Move" ClipName="Wave">
        <FromStates><FromState Name="Any"/></FromStates><Transition Duration="200" Curve="HardSoft"/>
      </TransitionState>
    </TransitionStates>
  </Graph>
</GraphStack>)";

// Needs no single root element, since it is pasted between the States tags of kStack before
// anything is parsed. Its order gives the indexes used below: Jump 0, Move 1, Dance 2, Float 3.
constexpr const char* kStates = R"(
<State Name="Jump" Action1="Up" Action2="Run" OnFinishSwitchToState="Move" Restart="1">
  <SelectWhen><StateIs Value="Move"/><StateIsFinished/><StateIsDiffFrom Value="Jump"/></SelectWhen>
  <Jump><Start Name="Wave"/><EndLoop Name="Walk"/></Jump><Aim AimGroup="Look"/><RootYaw Type="Vel" YawDelta="5"/>
</State>
<State Name="Move">
  <SelectWhen><ActionIs Value="Go"/></SelectWhen>
  <LocoGroup>
    <Transition Type="Smooth"/><LocoNode ClipName="Walk" Type="Turn" SpeedMin="1"/>
    <LocoNode ClipName="Walk" Type="idle" AimGroup="Other" PoseGrid="Look"><RootYaw Type="Cling"/></LocoNode>
  </LocoGroup>
</State>
<State Name="Dance"><Sequence><Clip Name="Wave"/><Clip Name="Walk"/></Sequence></State>
<State Name="Float"><ProceduralAttractor/></State>)";

class AnimXml : public testing::Test {
protected:
    CSystemFid& GetFid(const char16_t* name) { return *Files->GetDataFolder()->GetOrCreateFidByPath(name); }
    void Write(const std::string& name, std::string_view text) { Files.Disk.Write("app/GameData/" + name, text); }
    // Starts with a new file object and an empty log, so that names and messages of an earlier
    // document cannot affect this one.
    bool Read(std::string_view text)
    {
        Write("Hero.xml", text);
        File = new CPlugAnimFile;
        Log.clear();
        return File->ReadXml(GetFid(u"Hero.xml"), SkelToCopy.Get(), &Log);
    }
    struct SFault {
        std::string Text, Message;
    };
    // Reads `frame` once for each text of `faults`, with this text in the place of the '@'.
    void ExpectFaults(const std::string& frame, std::initializer_list<SFault> faults)
    {
        for (const auto& [text, message] : faults) {
            std::string whole = "<Anim>" + frame + "</Anim>";
            Replace(whole, "@", text);
            // EXPECT rather than ASSERT lets the later faults run after a mismatch. The log is
            // compared whole, so an extra message or a changed line end fails too.
            EXPECT_FALSE(Read(whole)) << text;
            EXPECT_EQ(ToUtf8(Log), message) << text;
        }
    }

    CInstallation Files;
    const CMwNodRef<CPlugSkel> SkelToCopy = MakeHumanoid();
    CMwNodRef<CPlugAnimFile> File;
    CFastStringInt Log;
};

std::string Repeat(u32 count, const std::string& text) { return count ? text + Repeat(count - 1, text) : ""; }

} // namespace

TEST_F(AnimXml, FillsTheFileFromAllSections)
{
    Write("Parts/Stack.xml", kStack);
    Write("States.xml", kStates);
    ASSERT_TRUE(Read(kHero)) << ToUtf8(Log);
    const CPlugSkelSetup& setup = *File->Skels.at(0)->Setup;
    EXPECT_TRUE(setup.FootIKEnabled);
    // The document gives the slope as 60 degrees and the setup holds its cosine, 0.5.
    EXPECT_NEARLY(setup.FootIKConfig.SlopeCos, 0.5f);
    EXPECT_EQ(setup.Feet.at(0).Chain, 1u);
    EXPECT_EQ(setup.LookIKJoints.at(0).YawCoef, 0.5f);
    // Leg has the joints that RootJoint="RightCalf" brings in and the Tail listed separately. The
    // numbers are joint indexes of MakeHumanoid, so changing that skeleton can change them.
    EXPECT_EQ(File->JointGroups.at(0).Joints, (std::vector<u16>{ 6, 7, 8 }));
    // Head gives 0.25; Hips gives no weight and gets 1.
    EXPECT_EQ(File->JointGroups.at(1).Weights, (std::vector<float>{ 0.25f, 1 }));
    EXPECT_EQ(File->PoseGroups.at(0).Coords, (std::vector<GmVec2>{ { 1, 2 }, { 3, 4 } }));
    EXPECT_EQ(File->PoseGroups[0].Poses.size(), 4u);
    // iX and iY count from 1 and choose the place: Right is listed first but has iX 2, so it must
    // come second. Two names are expected, so the x in "-1 x 1" adds no column.
    EXPECT_EQ(File->PoseGrids.at(0).PoseNames, (std::vector{ CMwId("Left"), CMwId("Right") }));
    const SPlugAnimClipParams &walk = File->Clips.at(0).Params, &wave = File->Clips.at(1).Params;
    // Looping="on" must read as false, while RootRotation="Yes" reads as true. Wave gives no
    // Looping and gets true, so a missing value and an unknown word have different results.
    EXPECT_TRUE(!walk.Looping && walk.RootRotation && !walk.HasDifferenceClip && walk.AlignOffset == walk.Water);
    EXPECT_TRUE(wave.Looping && wave.HasDifferenceClip && File->Clips[1].JointGroupIndex == 1);

    // Only Walk gets a baked clip, so CreateCache must complain about Wave. Wave is used three
    // times, by the Start of Jump, by Dance and by Land, which matches the three Wave lines below.
    File->Clips[0].BakedClip = File->AddBakedClip({}, {}, 0);
    File->CreateCache(&Log);
    EXPECT_EQ(ToUtf8(Log), "NodeClip::CreateCache : baked clip not found : Wave\r\n" +
                               Repeat(2, "NodeClip::CreateCache : baked clip not found : Unassigned\r\n") +
                               Repeat(2, "NodeClip::CreateCache : baked clip not found : Wave\r\n"));
    EXPECT_EQ(File->BakedClips[0].Params.VariantGroupIndex, 0u);
    // Only Legs is left: the second GraphStacks section replaces the first one, together with its
    // graph G.
    ASSERT_EQ(File->Graphs.size(), 1u);
    EXPECT_EQ(File->GraphStacks.at(0).FindGraphIndexInFile(*File, CMwId("Legs")), 0u);
    EXPECT_EQ(File->Graphs[0].DefaultStateEntry, 1u);
    const auto& loco = std::get<CPlugAnimNodeLocoGroup>(*File->Graphs[0].States[1].Node);
    // The Turn node comes first in the XML and has index 0; the idle node has index 1. The idle
    // node names both AimGroup="Other" and PoseGrid="Look", and the pose grid expected below is
    // Look, at index 0.
    EXPECT_EQ(loco.TurnNodes, std::vector{ 0u });
    EXPECT_EQ(loco.LocoNodes.at(loco.IdleNode).Aim.PoseGridIndex, 0u);
    EXPECT_EQ(loco.LocoNodes[1].RootYaw.Type, SPlugAnimRootYaw::Cling);

    // Saving the loaded copy must give the same bytes, which shows that what Save writes survives
    // Load. The graph checks after this use `loaded`, so they cover the XML reader and the archive
    // together.
    const std::vector<u8> bytes = Save(*File);
    CPlugAnimFile loaded;
    ASSERT_TRUE(Load(loaded, bytes));
    EXPECT_EQ(Save(loaded), bytes);
    const SPlugAnimGraph& graph = loaded.Graphs[0];
    // Jump has two action attributes and three SelectWhen elements, hence five conditions,
    // expected as kinds 0 to 4 in turn. Move writes its action as an ActionIs element and must get
    // kind 0.
    for (u32 kind = 0; kind < 5; ++kind) EXPECT_EQ(graph.States[0].Conditions.at(kind).Kind, kind);
    EXPECT_EQ(graph.States[1].Conditions.at(0).Kind, 0u);
    const SPlugAnimTransitionState& land = graph.TransitionStates.at(0);
    // The state of the FromState attribute comes before those of the FromStates elements. Land
    // gives no transition type, so the Type of 1 expected below is the default.
    EXPECT_EQ(land.FromStates, (std::vector{ CMwId("Jump"), CMwId("Any") }));
    EXPECT_EQ(std::tie(land.Transition.Duration, land.Transition.Type, land.Transition.Curve), std::tuple(200, 1u, 1u));
}

TEST_F(AnimXml, TakesSkeletonsAndClipsFromOtherFiles)
{
    const CMwNodRef<CPlugSolid2Model> model(new CPlugSolid2Model);
    // Saved before the model gets a skeleton, so that this file can cause the "No skel" message at
    // the end of the test.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetFid(u"Rock.Solid2.kvz"), *CloneNodViaArchive(*model)));
    model->Skel = CloneNodViaArchive(*SkelToCopy); // the copy has two LookIK joints, because loading adds them
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetFid(u"Hero.Solid2.kvz"), *model));
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(GetFid(u"Hero.Skel.kvz"), *MakeHumanoid()));
    // The take Walk runs from 0 to 1; the 31 keys expected below fit 30 steps with a key at both
    // ends.
    Write("Hero.fbx", WriteFbx(MakeFbxScene({ { .Name = "Hips" } }, 7400, { { "_Init" }, { "Walk", 0, 1 } }), {}));
    Write("Hero.xml", R"(<Anim>
      <Skels>
        <Skel Name="Hero" Solid2="Hero.Solid2.kvz" Skel="Hero.Skel.kvz"><LookIK/></Skel>
        <Skel Name="Rig" FbxFileName="Hero.fbx" FbxInitPose="_Init"/>
      </Skels>
      <JointGroups><JointGroup Name="All" Skel="Rig" RootJoint="Hips"/></JointGroups>
      <Clips DefaultJointGroup="All" FbxFileName="Hero.fbx" FbxInitPose="_Init" FbxImportAllTakes="true"/>
    </Anim>)");
    CPlugAnimFile file;
    bool ok = false;
    EXPECT_EQ(file.ImportFromXml(ok, u"Hero.xml", Log), 0);
    ASSERT_TRUE(ok) << ToUtf8(Log);
    // Two elements give three skeletons: Hero names both a Solid2 and a Skel file and gets one
    // from each, and Rig adds the third.
    ASSERT_EQ(file.Skels.size(), 3u);
    EXPECT_EQ(file.Skels[0]->Setup->LookIKJoints.size(), 2u);
    EXPECT_EQ(file.Skels[1]->Setup->LookIKJoints.size(), 0u);
    EXPECT_EQ(file.BakedClips.at(0).Timing.KeyCount, 31u);

    // The results are compared as numbers: 0 is kParamDone and 8 is kParamFailed.
    EXPECT_EQ(file.ImportFromXml(ok, u"Gone.xml", Log), 8);
    EXPECT_EQ(file.ImportFbx(ok, u"Hero.fbx", Log), 0);
    EXPECT_FALSE(ok);
    const std::string folder = (Files.Disk.Host / "app/GameData/").string();
    ExpectFaults("<Skels><Skel Name='A' @/></Skels>",
                 { { "Solid2='Gone.kvz'", "file not found \"" + folder + "Gone.kvz\" \r\n" },
                   { "Solid2='Rock.Solid2.kvz'", "No skel in \"" + folder + "Rock.Solid2.kvz\" \r\n" } });
}

TEST_F(AnimXml, ReportsBrokenMissingAndSelfIncludingFiles)
{
    // Two line breaks put the wrong end tag in row 3, and the nine characters of "  <Clips>"
    // before it make its column 10. The message ends in two dots because the parser's own text
    // already has one.
    EXPECT_FALSE(Read("<Anim>\r\n\r\n  <Clips></Skels>\r\n</Anim>"));
    EXPECT_EQ(ToUtf8(Log), (Files.Disk.Host / "app/GameData/Hero.xml").string() +
                               "\r\nFailed to parse xml anim file (row 3, column 10) :Error reading end tag..\r\n");
    // The file includes itself, so each pass meets another limit. Without padding it is the count,
    // at include 1001. With 8 MiB of spaces it is the size, at the eighth include: 8 * (8388608 +
    // 40) bytes is just over 64 MiB.
    for (const size_t padding : { 0, 8 << 20 }) {
        EXPECT_FALSE(Read("<Anim><!--#include=\"Hero.xml\"!--></Anim>" + std::string(padding, ' ')));
        // The exchange also empties the log, which the direct call of ReadXml below needs, because
        // that call does not clear it as Read does.
        EXPECT_EQ(ToUtf8(std::exchange(Log, {})), "Too much included in xml anim file : Hero.xml\r\n");
    }
    EXPECT_FALSE(File->ReadXml(GetFid(u"Gone.xml"), nullptr, &Log));
    EXPECT_EQ(ToUtf8(Log), "Failed to open xml Anim file\r\n");
}

// clang-format off
TEST_F(AnimXml, TellsWhatIsWrongInASection)
{
    // The name Unassigned must count as no name.
    ExpectFaults("<Skels>@</Skels>", {
        { "<Skel Name='Unassigned'/>", "No name attribute for Skel\r\n" },
        { Repeat(2, "<Skel Name='A' UseGivenSource='1'/>"), "Skel \"A\" already defined \r\n" },
        { "<Skel Name='A' FbxFileName='A.fbx'/>", "no FbxInitPose defined for fbx import\r\n" },
    });
    // In the limit tests for feet and LookIK joints the last element has a different name, so the
    // message shows which one was refused: four feet fit and the fifth fails, three LookIK joints
    // fit and the fourth fails.
    ExpectFaults("<Skels><Skel Name='S' UseGivenSource='1'>@</Skel></Skels>", {
        { "<FootIK><Foot/></FootIK>", "No JointName attribute for foot \r\n" },
        { "<FootIK><Foot JointName='Hips'/></FootIK>", "failed to add foot Hips\r\n" },
        { "<FootIK>" + Repeat(4, "<Foot JointName='LeftFoot'/>") + "<Foot JointName='RightFoot'/></FootIK>", "failed to add foot RightFoot\r\n" },
        { "<LookIK><LookIKJoint/></LookIK>", "No JointName attribute for LookIKJoint \r\n" },
        { "<LookIK><LookIKJoint JointName='Tail'/></LookIK>", "Joint not found on Look IK : Tail \r\n" },
        { "<LookIK>" + Repeat(3, "<LookIKJoint JointName='Head'/>") + "<LookIKJoint JointName='Neck'/></LookIK>", "Too many LookIKJoint : Neck\r\n" },
    });
    // Supplies skeleton S and joint group J for the sections under test. Joint groups of separate
    // sections add up, so a second J in a later section is a duplicate.
    const std::string start = "<Skels><Skel Name='S' UseGivenSource='1'/></Skels><JointGroups><JointGroup Name='J' Skel='S'/></JointGroups>";
    // The frame leaves the start tag open, so a fault must bring its own attributes and the
    // closing '>'.
    ExpectFaults(start + "<JointGroups><JointGroup @</JointGroup></JointGroups>", {
        { ">", "No name attribute for joint group\r\n" },
        { "Name='J'>", "Jount group \"J\" already defined \r\n" },
        { "Name='A'>", "No skel attribute for joint group \"A\"\r\n" },
        { "Name='A' Skel='B'>", "Skel \"B\" not found for joint group \"A\"\r\n" },
        { "Name='A' Skel='S' RootJoint='B'>", "rootjoint \"B\" not found on skel \"S\"for joint group \"A\"\r\n" },
        { "Name='A' Skel='S'><Joint/>", "No name attribute for joint in joint group \"A\"\r\n" },
        { "Name='A' Skel='S'><Joint Name='B'/>", "joint \"B\" not found on skel \"S\"for joint group \"A\"\r\n" },
    });
    ExpectFaults(start + "<PoseGroups><PoseGroup Name='P' JointGroup='J'/><PoseGroup @</PoseGroup></PoseGroups>", {
        { ">", "No name attribute for pose group\r\n" },
        { "Name='P'>", "pose group \"P\" already defined\r\n" },
        { "Name='A'>", "No jointgroup attribute for pose group \"A\"\r\n" },
        { "Name='A' JointGroup='J'><Poses><Pose/></Poses>", "No name attribute for pose in pose group \"A\"" },
        { "Name='A' JointGroup='J'><Poses><Pose Name='B' Coord='1'/></Poses>", "failed to read coord attribute for pose group pose B\r\n" },
    });
    const std::string grid = "Name='A' JointGroup='J' RefPose='R'><Xs>0 1</Xs>";
    // The text none passes as Ys, so that the repeated name is what fails, but an empty Ys is
    // refused. With two x values and one y value, iX may be 1 or 2 and iY only 1. Two poses at iX
    // 2 leave the first place empty.
    ExpectFaults(start + "<PoseGrids><PoseGrid @</PoseGrid></PoseGrids>", {
        { ">", "No name attribute for pose grid\r\n" },
        { grid + "<Ys>none</Ys></PoseGrid><PoseGrid Name='A'>", "pose grid \"A\" already defined\r\n" },
        { "Name='A' JointGroup='B'>", "Jointgroup \"B\" not found for pose grid \"A\"\r\n" },
        { "Name='A' JointGroup='J'>", "No RefPose attribute for pose grid \"A\"\r\n" },
        { grid + "<Ys/>", "Failed to read Ys for pose grid \"A\"\r\n" },
        { grid + "<Ys>0</Ys><Pose/>", "No name attribute for pose in pose grid \"A\"" },
        { grid + "<Ys>0</Ys><Pose Name='B' iX='0'/>", "No iX attribute for pose \"B\" in pose grid \"A\"" },
        { grid + "<Ys>0</Ys><Pose Name='B' iX='2' iY='2'/>", "No iYX attribute for pose \"B\" in pose grid \"A\"" },
        { grid + "<Ys>0</Ys>" + Repeat(2, "<Pose Name='B' iX='2' iY='1'/>"), "Not All poses assigned in pose grid \"A\"" },
    });
    // No default joint group is set in most of these faults, so the repeated clip has to name J
    // itself to reach the check for duplicates.
    ExpectFaults(start + "<Clips @</Clips>", {
        { "DefaultJointGroup='A'>", "Default Joint group not found \"A\"\r\n" },
        { "FbxFileName='A.fbx'>", "You must specify a default joint group for fbx import\r\n" },
        { "><Clip/>", "No name for clip.\r\n" },
        { ">" + Repeat(2, "<Clip Name='A' JointGroup='J'/>"), "Clip \"Ad\" already defined\r\n" },
        { "><Clip Name='A' JointGroup='B'/>", "Joint group not found \"B\"\r\n" },
        { "><Clip Name='A'/>", "no valid Joint group defined for clip \"A\"\r\n" },
        { "><Clip Name='A' JointGroup='J' AlignOffset='B'/>", "Invalid alignOffsetType (B) while reading AlignOffset on clip\"A\"\r\n" },
    });
    ExpectFaults("<VariantGroups>@</VariantGroups>", {
        { "<VariantGroup/>", "No name for variant group.\r\n" },
        { Repeat(2, "<VariantGroup Name='A'/>"), "Variant group \"Ad\" already defined\r\n" },
        { "<VariantGroup Name='A'><Clip/></VariantGroup>", "No name for variant group clip.\r\n" },
    });
}

TEST_F(AnimXml, TellsWhatIsWrongInAGraph)
{
    // One document can give several messages, so reading goes on after the first fault. The graphs
    // with bad names also lack default states, but only the names are expected in the log there.
    ExpectFaults("<GraphStacks><GraphStack @</GraphStack></GraphStacks>", {
        { ">", "No name for graph stack.\r\n" },
        { "Name='K'><Graph/><Graph Name='A'/><Graph Name='A'/>", "No name for graph.\r\nError : duplicate graph name :A\r\n" },
        { "Name='K'><Graph Name='A'/><Graph Name='B' DefaultState='C' Blending='D'/>",
          "Error : no default state specified for graph :A\r\nError : default State C not found\r\nGraph B, unknown blending D" },
    });
    // Ends inside the start tag of state S, so a fault can add attributes and children, or close S
    // with '/>' and open a second state. S is also the default state, which keeps that check
    // quiet.
    const std::string start = "<GraphStacks><GraphStack Name='K'><Graph Name='G' DefaultState='S'><States><State Name='S'";
    const std::string end = "</Graph></GraphStack></GraphStacks>";
    // ClipName already makes a base node, so the Clip child is one too many. Actions count as
    // conditions: Action1 and five StateIs make six and are refused, while the five of Jump in
    // kStates are accepted.
    ExpectFaults(start + " @</State></States>" + end, {
        { "/><State>", "Error : no name on state" },
        { "/><State Name='S'>", "Error : duplicate state name :S \r\n" },
        { "ClipName='A'><Clip Name='B'/>", "more than one base node defined.\"Clip\"\r\n" },
        { "><Aim/><Aim/>", "No AimGroup attrib for node \"Aim\"\r\n.more than one aim node defined.\"Aim\"\r\n" },
        { "><Transition Type='A' Curve='B'/>", "Transition S, unknown type ATransition S, unknown curve B" },
        { "><SelectWhen><Action2/><B/></SelectWhen>", "State S, unknown selectcond Action2State S, unknown selectcond B" },
        { "Action1='A'><SelectWhen>" + Repeat(5, "<StateIs/>") + "</SelectWhen>", "Too many StateIs in \"S\"\r\n" },
        { "><RootYaw/>", "RootYaw : Type attribute not found" },
        { "><RootYaw Type='A'/>", "RooYaw : unknown root yaw type : A" },
        { "><Jump><Phase2/></Jump>", "No name for clip.\r\n" },
        { "><Sequence><Clip/></Sequence>", "No name for sequence clip.\r\n" },
        { "><Sequence>" + Repeat(6, "<Clip Name='A'/>") + "</Sequence>", "Too many Clip in \"S\"\r\n" },
    });
    ExpectFaults(start + "><LocoGroup>@</LocoGroup></State></States>" + end, {
        { "", "No loco node for loco group\r\n" },
        { "<Transition Type='A'/>", "Transition loco, unknown type A" },
        { "<LocoNode/>", "No clip name for locogroup node.\r\n" },
        { "<LocoNode ClipName='A'/>", "No \"Type\" attribute for loconode.\r\n" },
        { "<LocoNode ClipName='A' Type='B'/>", "LocoNode, unknown type \"B\"" },
        { Repeat(9, "<LocoNode ClipName='A' Type='Move'/>"), "Too many LocoNode in \"S\"\r\n" },
    });
    // A transition finds only states that come before it in the document: Later is defined after
    // the TransitionStates, so FromState='Later' must be reported as not found.
    ExpectFaults(start + "/></States><TransitionStates><TransitionState Name='T' @</TransitionState></TransitionStates>"
                 "<States><State Name='Later'/></States>" + end, {
        { ">", "Error : ToState attribute not found in TransitionState :T \r\n" },
        { "ToState='S'/><TransitionState Name='T'>", "Error : duplicate transition state name :T \r\n" },
        { "ToState='A' FromState='Later'>", "Error : FromState \"Later\"not found in Graph :T \r\n" },
        { "ToState='A'>", "Error : ToState \"A\"not found in Graph :T \r\n" },
        { "ToState='S'><FromStates><FromState/></FromStates>", "Error : Name attribute nor found in <FromState ..> in TransitionState :T \r\n" },
        { "ToState='S'><FromStates>" + Repeat(6, "<FromState Name='A'/>") + "</FromStates>", "Too many FromState in \"T\"\r\n" },
    });
    // Looks at the file of the last fault: a refused graph must not stay in it.
    EXPECT_TRUE(File->Graphs.empty());
}
// clang-format on
