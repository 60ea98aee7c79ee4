/*
 * Tests the character animation from single helper functions up to whole characters driven by
 * CSceneMgrAnim. A test of a whole character builds a CPlugAnimFile with clips and graphs, hands
 * it to SAnimated, changes Char->Inputs, runs some steps and then reads the motion, the layers or
 * the joints. The file has to be complete before SAnimated is made, since the binding and the
 * layers are created from it there. Many clips just hold the rest pose, so a joint that leaves
 * RefGlobalJoints has been moved by the feature under test. The other tests call functions for
 * curves, blending, wall pushes, grid lookup, swinging bones and bindings directly.
 */
#include "hms/physics/coll_zone.h"
#include "scene/characters/animation/mgr_anim.h"
#include "tests/allocations.h"
#include "tests/animated_character.h"

namespace {

// One animated character with its own manager, updated in steps of 25 ms.
struct SAnimated {
    // The inputs are handed over at creation because a character takes its starting state from
    // them. Values written to Char->Inputs later are treated as changes and may be smoothed.
    explicit SAnimated(CPlugAnimFile& file, const SAnimCharInputs& inputs = {})
    {
        const CMwNodRef<CSceneAnimFileSkelBinding> binding =
            CSceneGlobalMgrAnim::Get().GetSkelBinding(file, *file.Skels[0]);
        // Joints gets its final size before the character receives it. Resizing it later could
        // move the storage while the manager still writes to the old place.
        Joints.resize(file.Skels[0]->GetJointCount());
        Char = Manager->CreateAnimChar(*binding, nullptr, Joints, inputs);
    }
    void Run(u32 stepCount)
    {
        // Time advances before the update, so the first step runs at 1025. The 25 ms and the 0.025
        // s describe the same step and have to be changed together.
        for (u32 i = 0; i < stepCount; ++i) Manager->Update(Time += 25, 0.025f);
    }
    std::string GetStateName(u32 layer = 0) const { return Char->Layers[layer].State->Name.GetText(); }

    const CMwNodRef<CSceneMgrAnim> Manager = new CSceneMgrAnim;
    std::vector<GmIso4> Joints;
    SAnimChar* Char;
    // Starts above 0, because 0 means "no time" in most inputs. An action or push that starts at
    // 1000 is 25 ms old in the first step.
    u32 Time = 1000;
};

} // namespace

TEST(AnimLayer, TransitionsFollowTheirCurves)
{
    using T = SPlugAnimTransition;
    // A quarter of the transition has passed, t = 0.1 / 0.4 = 0.25. HardHard is linear. SoftSoft
    // gives 3t² - 2t³ = 0.1875 - 0.03125 = 0.15625. SoftHard gives (3t² - t³) / 2 = 0.0859, and
    // HardSoft gives (3t - t³) / 2 = 0.3672.
    const struct {
        T::ECurve Curve;
        float Weight;
    } cases[] = {
        { T::HardHard, 0.25f }, { T::SoftSoft, 0.15625f }, { T::SoftHard, 0.0859f }, { T::HardSoft, 0.3672f }
    };
    for (const auto& [curve, weight] : cases) EXPECT_NEAR(GetAnimTransitionWeight(curve, 0.1f, 0.4f), weight, 1e-4f);
}

TEST(AnimPose, AimFollowsTheInputs)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    AddGraph(file, { MakeClipState("Idle", "Idle") });
    SAnimated character(file);
    character.Char->Inputs.AimYaw = 1;
    // The first three steps each cover about 47% of what is left: 1 leaves 0.5288, then 0.2796,
    // then 0.1478. In the fourth, 47% would be only 0.07, but the yaw moves by 0.094, so there is
    // a least speed. The fifth step ends exactly at the target instead of passing it.
    for (const float yaw : { 0.4712f, 0.7204f, 0.8522f, 0.9464f, 1.f }) {
        character.Run(1);
        EXPECT_NEAR(character.Char->Motion.AimYaw, yaw, 1e-4f);
    }
}

TEST(AnimLayer, ActionsPlayOnce)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    AddRestClip(file, "Fire", 4, false);
    SPlugAnimGraphState fire = MakeClipState("Fire", "Fire", "Fire");
    fire.OnFinishSwitchToState = CMwId("Idle");
    AddGraph(file, { MakeClipState("Idle", "Idle"), fire });

    SAnimated character(file);
    // A state that starts again under the same name is not reported, because only the names before
    // and after each step are compared. Restarts are therefore checked through Player.Time.
    const auto getStates = [&](u32 stepCount) { // returns the names of the states that begin in these steps
        std::string states;
        for (u32 i = 0; i < stepCount; ++i) {
            const std::string before = character.GetStateName();
            character.Run(1);
            if (character.GetStateName() != before) states += character.GetStateName() + " ";
        }
        return states;
    };
    character.Char->Inputs.Actions[0] = { CMwId("Fire"), 1000 };
    // StartTime stays at 1000 for all 100 steps, yet Fire begins only once: an unchanged start
    // time does not trigger the action again.
    EXPECT_EQ(getStates(100), "Fire Idle ");
    // The clock stands at 3500 here and the next step runs at 3525, before this start time. The
    // action begins all the same, so it is the new value that starts it, not the clock reaching
    // it.
    character.Char->Inputs.Actions[0].StartTime = 4000;
    character.Run(1);
    EXPECT_EQ(character.GetStateName(), "Fire");
    EXPECT_NEAR(character.Char->Layers[0].Node.Player.Time, 0.025f, 1e-6f);
    character.Run(4);
    // The action starts again before its clip has come to its end.
    character.Char->Inputs.Actions[0].StartTime = 5000;
    character.Run(1);
    // Without a restart the player would be at 0.15 s by now: 0.025 s, four more steps and this
    // one.
    EXPECT_NEAR(character.Char->Layers[0].Node.Player.Time, 0.025f, 1e-6f);
    EXPECT_EQ(getStates(100), "Idle ");
}

TEST(AnimLayer, TransitionStatesReachTheirTarget)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    AddRestClip(file, "Fire", 4, false);
    SPlugAnimGraphState fire = MakeClipState("Fire", "Fire", "Fire");
    fire.OnFinishSwitchToState = CMwId("Idle");
    SPlugAnimTransitionState way;
    way.Name = CMwId("Lower");
    way.Node = CPlugAnimNodeClip{ CMwId("Fire") };
    // This state is put between Fire and Idle when the graph goes from one to the other. It plays
    // the Fire clip a second time, so the names of the states, not the pose, tell the two apart.
    way.FromStates = { fire.Name };
    way.ToState = CMwId("Idle");
    AddGraph(file, { MakeClipState("Idle", "Idle"), fire }).TransitionStates = { way };

    SAnimated character(file);
    character.Char->Inputs.Actions[0] = { CMwId("Fire"), 1000 };
    character.Run(16);
    EXPECT_EQ(character.GetStateName(), "Lower");
    character.Run(16);
    EXPECT_EQ(character.GetStateName(), "Idle");
    // Another second shows that Idle is a resting point: neither the old action nor the transition
    // state is entered again.
    character.Run(40);
    EXPECT_EQ(character.GetStateName(), "Idle");
}

TEST(AnimPose, QuaternionsOfOppositeSignBlendAsEqual)
{
    const GmQuat turn = GmQuat().SetRotX(1);
    SAnimTransformSum sum;
    sum.Add({ turn, {} }, 0.5f);
    // q and -q are the same rotation. Added component by component with equal weights they would
    // cancel to zero, and Normalize would have no direction left, so Add has to bring them to the
    // same sign first.
    sum.Add({ { -turn.w, -turn.x, -turn.y, -turn.z }, {} }, 0.5f);
    sum.Normalize();
    // The sum may come out with either sign, as both stand for the same turn, so only the
    // magnitudes are compared.
    EXPECT_NEAR(std::fabs(sum.Sum.Rot.w), turn.w, 1e-6f);
    EXPECT_NEAR(std::fabs(sum.Sum.Rot.x), turn.x, 1e-6f);
}

// Returns the larger of the greatest shift of a joint and the greatest change of its x axis. For a
// small turn, the change of that unit vector is about the angle in radians, so one tolerance
// serves both. The list b needs at least as many joints as a.
static float GetLargestDifference(std::span<const GmIso4> a, std::span<const GmIso4> b)
{
    float largest = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        largest = std::max(largest, Length(a[i].Transl - b[i].Transl));
        largest = std::max(largest, Length(a[i].GetAxisX() - b[i].GetAxisX()));
    }
    return largest;
}

// The layer has half its weight and the same pose as the character, so no joint may move.
TEST(AnimPose, FadingInALayerWithTheSamePoseMovesNoJoint)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    SPlugAnimJointGroup& arm = file.JointGroups[file.AddJointGroup(CMwId("Arm"), 0)];
    ASSERT_TRUE(arm.AddJointSubtree(*file.Skels[0], CMwId("LeftArm")));
    const u32 clip = file.AddBakedClip({ 2, 100, true }, {}, 1);
    file.AddClip(CMwId("Wave"), clip);
    // The poses of a baked clip are ordered like the joints of its group, not like those of the
    // skeleton, so index i has to go through arm.Joints.
    for (u32 frame = 0; frame < 2; ++frame)
        for (size_t i = 0; i < arm.Joints.size(); ++i)
            file.BakedClips[clip].GetPoses(frame)[i] = file.Skels[0]->LocalJoints[arm.Joints[i]];
    AddGraph(file, { MakeClipState("Idle", "Idle") });
    SPlugAnimGraphState none = MakeClipState("None", "");
    SPlugAnimGraphState wave = MakeClipState("Wave", "Wave", "Wave");
    // HardHard keeps the fade-in linear: after 10 steps, 250 of 500 ms, the weight is exactly 0.5.
    wave.Transition = { 500, SPlugAnimTransition::Smooth, SPlugAnimTransition::HardHard };
    // The second graph becomes the second layer. Its first state has no clip, so the layer adds
    // nothing until the action starts Wave.
    AddGraph(file, { none, wave });

    SAnimated character(file);
    // With the foot IK off, blending is the only thing left that could move a joint.
    character.Manager->FootGroundIKEnabled = false;
    EXPECT_EQ(character.Char->LayerCount, 2u);
    character.Char->Inputs.Actions[0] = { CMwId("Wave"), 1000 };
    character.Run(10);
    EXPECT_NEAR(character.Char->Layers[1].StateWeight, 0.5f, 1e-5f);
    EXPECT_LT(GetLargestDifference(character.Joints, file.Skels[0]->RefGlobalJoints), 1e-5f);
}

TEST(AnimPose, JointsWithoutAClipKeepTheirRestPose)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    file.AppendSkel(MakeHumanoidOfFile());
    SPlugAnimJointGroup& arm = file.JointGroups[file.AddJointGroup(CMwId("Arm"), 0)];
    ASSERT_TRUE(arm.AddJointSubtree(*file.Skels[0], CMwId("LeftArm")));
    // These poses are not filled with the rest pose, so a clip that plays has to displace the arm.
    file.AddClip(CMwId("Wave"), file.AddBakedClip({ 2, 100, true }, {}, 0));
    AddGraph(file, { MakeClipState("Wave", "Wave") });
    SAnimated character(file);
    character.Run(1);
    const CPlugSkel& skel = *file.Skels[0];
    const u16 leg = skel.GetJointIndex("RightCalf"), hand = skel.GetJointIndex("LeftHand");
    EXPECT_LT(Length(character.Joints[leg].Transl - skel.RefGlobalJoints[leg].Transl), 1e-5f);
    // Shows that the clip does play. Without this check, the test would also pass if nothing were
    // animated.
    EXPECT_GT(Length(character.Joints[hand].Transl - skel.RefGlobalJoints[hand].Transl), 0.1f);
}

// Checks heel and toe of both feet on a hill that rises to one side.
TEST(AnimLimbs, FeetStandOnSlopes)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true).Params.FootCasting = true;
    file.Clips[0].Params.FootCasting = true;
    AddGraph(file, { MakeClipState("Idle", "Idle") });
    SAnimCharInputs inputs;
    inputs.Pos = { 10, 2, 5 };
    inputs.HipsLowering = 0.5f;

    CHmsCollZone zone;
    zone.Init(16, 16, 16);
    GmIso4 place;
    place.RotateZ(10 * kPi / 180);
    // The plane passes through the character's position. Since the joints are relative to that
    // position, the ground goes through their origin, and the dot product with its normal is the
    // height of a point above it.
    place.Transl = inputs.Pos;
    const GmSurfRef ground = GmSurf::CreateByType(EGmSurfType::Plane);
    zone.AddItem(ground, 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, place);
    zone.UpdateAll();

    SAnimated character(file, inputs);
    character.Manager->CollZone = &zone;
    // One second gives the smoothed foot targets time to settle on the slope.
    character.Run(40);
    // Two feet take 4 rays, and the count does not add up over the 40 steps.
    EXPECT_EQ(character.Manager->GetStats().cRayCast, 4u);
    const CPlugSkel& skel = *file.Skels[0];
    for (const SPlugSkelFoot& foot : skel.Setup->Feet)
        for (GmVec3 point : { foot.HeelPoint, foot.ToePoint }) {
            // Heel and toe are given in the space of the chain's end joint, so that joint's place
            // carries them into the space of the output.
            point.MultIso4(character.Joints[skel.Setup->IkChains[foot.Chain].EndJoint]);
            EXPECT_NEAR(Dot(point, place.GetAxisY()), 0, 0.005f);
        }
    // Placing the feet may only turn the joints. If a bone were stretched to reach the ground, its
    // distance to the parent would differ from the rest pose.
    for (u32 joint = 0; joint < skel.GetJointCount(); ++joint)
        if (const u32 parent = skel.JointParentIndexs[joint]; parent != kNoJoint)
            EXPECT_NEAR(Length(character.Joints[joint].Transl - character.Joints[parent].Transl),
                        Length(skel.LocalJoints[joint].Trans), 1e-4f);
}

TEST(AnimLimbs, StrengthOfAWallPushRisesAndFalls)
{
    // The strength rises linearly until Top ms after the start at 1000, then falls to 0 at the
    // end: at 1265 it is (1500 - 1265) / 470 = 0.5. A time before the start and a duration of 0
    // both give 0. In the last case Top lies beyond the end, so the peak is drawn into the push,
    // and 50 of 100 ms already has full strength.
    const struct {
        u32 Time, Duration, Top;
        float Strength;
    } cases[] = { { 1000, 500, 30, 0 },    { 1015, 500, 30, 0.5f }, { 1030, 500, 30, 1 },
                  { 1265, 500, 30, 0.5f }, { 1500, 500, 30, 0 },    { 1501, 500, 30, 0 },
                  { 999, 500, 30, 0 },     { 1000, 0, 30, 0 },      { 1050, 100, 900, 1 } };
    for (const auto& [time, duration, top, strength] : cases)
        EXPECT_NEAR(AnimPushProfile(time, duration, 1000, top), strength, 1e-5f) << time << " " << duration;
}

TEST(AnimLimbs, WallPushBrieflyMovesTheFootNearTheWall)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    AddGraph(file, { MakeClipState("Idle", "Idle") });
    SAnimated character(file);
    SAnimCharInputs& inputs = character.Char->Inputs;
    inputs.WallPushTime = 1000;
    inputs.WallNormalYaw = kPi / 2; // the normal points away from a wall at -x, on the side of the right foot
    character.Run(1);
    const CPlugSkel& skel = *file.Skels[0];
    const auto getMove = [&](const char* joint) {
        const u16 i = skel.GetJointIndex(joint);
        return Length(character.Joints[i].Transl - skel.RefGlobalJoints[i].Transl);
    };
    EXPECT_GT(getMove("RightFoot"), 0.05f);
    EXPECT_LT(getMove("LeftFoot"), 1e-5f);
    // The clock reaches 1775 and the foot is back at rest. WallPushTime has kept its value, so no
    // second push has begun.
    character.Run(30);
    EXPECT_LT(getMove("RightFoot"), 1e-5f);
}

TEST(AnimAim, PoseGridLookupFindsTheColumnsAroundAnAngle)
{
    // The doubled 0 makes a jump in the grid: values just below it blend towards index 1, while 0
    // itself starts at index 2, so the empty interval between them is never divided by. Values
    // outside the axis stay at its nearest end, and NaN falls back to the first index.
    const float axis[] = { -45, 0, 0, 45 };
    const struct {
        float X;
        SAnimGridPlace Place;
    } cases[] = { { -50, { 0, 0, 0 } }, { -45, { 0, 1, 0 } }, { -22.5f, { 0, 1, 0.5f } }, { 0, { 2, 3, 0 } },
                  { 45, { 3, 3, 0 } },  { 90, { 3, 3, 0 } },  { NAN, { 0, 0, 0 } } };
    for (const auto& [x, place] : cases) EXPECT_EQ(AnimGridAxisLookup(axis, x), place) << x;
    // The last two values differ by about one float step. An interval that narrow is not blended
    // over, so both indices are 1.
    const float equal[] = { 0, 10, 10.000001f };
    EXPECT_EQ(AnimGridAxisLookup(equal, 10), (SAnimGridPlace{ 1, 1, 0 }));
}

// The character looks 60 degrees to the side. The spine turns by 0.3 of that, and the head, which can turn by 45
// degrees, by the other 42.
TEST(AnimAim, LookingAsideTurnsSpineAndHead)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    AddGraph(file, { MakeClipState("Idle", "Idle") });
    SAnimated character(file);
    character.Char->Inputs.AimYaw = kPi / 3;
    character.Char->Inputs.IsLooking = true;
    character.Run(80);
    const CPlugSkel& skel = *file.Skels[0];
    const auto getYaw = [&](const char* joint) {
        const u16 i = skel.GetJointIndex(joint);
        GmIso4 turn = skel.RefGlobalJoints[i];
        // Multiplying the current place by the inverse of the rest place leaves the turn away from
        // the rest pose, in the character's space. Its z axis then gives the yaw.
        turn.Invert().MultLeft(character.Joints[i]);
        return std::atan2(turn.RotL3C1, turn.RotL3C3) * 180 / kPi;
    };
    EXPECT_NEAR(getYaw("Hips"), 0, 0.01f);
    EXPECT_NEAR(getYaw("Spine"), 18, 0.01f);
    // The yaw includes what the parents turn, so the head's 60 degrees are the spine's 18 plus its
    // own 42.
    EXPECT_NEAR(getYaw("Head"), 60, 0.01f);
}

// The first of the grid's two columns turns the spine by 40 degrees when the character aims 90 degrees to the side.
TEST(AnimAim, PoseGridTurnsTheSpineWithTheAim)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    const CPlugSkel& skel = *file.Skels[0];
    SPlugAnimPoseGrid& grid = file.PoseGrids[file.AddPoseGrid(CMwId("Aim"), 0)];
    grid.Xs = { -90, 0 };
    grid.Ys = { 0 };
    grid.Poses.assign(skel.GetJointCount() * 2, {});
    const u16 spine = skel.GetJointIndex("Spine");
    // The poses of one joint lie side by side, one for each column, so spine * 2 is the column at
    // -90 and spine * 2 + 1 the one at 0. The untouched entries change nothing.
    grid.Poses[spine * 2].Rot.SetRotY(40 * kPi / 180);
    SPlugAnimGraphState idle = MakeClipState("Idle", "Idle");
    idle.AimNode = CPlugAnimNodeAim{ CMwId("Aim") };
    AddGraph(file, { idle });

    SAnimated character(file);
    character.Char->Inputs.IsAiming = true;
    // A positive yaw looks up the negative side of the grid: 45 degrees lies halfway between the
    // columns and turns the spine by 20. Returning to 0 has to remove the turn completely, which
    // the check after the loop tests for the whole skeleton.
    for (const float yaw : { 45.f, 0.f }) {
        character.Char->Inputs.AimYaw = yaw * kPi / 180;
        character.Run(80);
        GmIso4 turn = skel.RefGlobalJoints[spine];
        turn.Invert().MultLeft(character.Joints[spine]);
        EXPECT_NEAR(std::atan2(turn.RotL3C1, turn.RotL3C3) * 180 / kPi, yaw * 40 / 90, 0.2f);
    }
    EXPECT_LT(GetLargestDifference(character.Joints, skel.RefGlobalJoints), 1e-4f);
}

TEST(AnimAim, TheRightHandReachesForTheAttractor)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    SPlugAnimGraphState hang = MakeClipState("Hang", "");
    hang.Node = CPlugAnimNodeProceduralAttractor();
    AddGraph(file, { hang });
    SAnimated character(file);
    character.Manager->FootGroundIKEnabled = false;
    GmVec3 way = { 0.5f, 1, 0.5f };
    way.Normalize();
    character.Char->Inputs.AttractorDir = way;
    character.Run(80);
    const CPlugSkel& skel = *file.Skels[0];
    GmVec3 arm = character.Joints[skel.GetJointIndex("RightHand")].Transl -
                 character.Joints[skel.GetJointIndex("RightArm")].Transl;
    EXPECT_NEAR(Length(arm), 0.55f, 0.01f);
    // The length has to be checked before this, since Normalize overwrites it. The dot product
    // below allows an error of about 2.6 degrees.
    ASSERT_TRUE(arm.Normalize());
    EXPECT_GT(Dot(arm, way), 0.999f);
}

TEST(AnimLayer, LocomotionClipFollowsSpeedAndDirection)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    CPlugAnimNodeLocoGroup group;
    using Node = SPlugAnimLocoNode;
    for (const char* clip : { "Idle", "Forward", "Backward", "TurnLeft" }) AddRestClip(file, clip, 4, clip[0] != 'T');
    // The order matters to the checks, which compare indices: 0 Idle, 1 Backward, 2 Forward, 3
    // TurnLeft. Backward's minimum of 150 is above its maximum of -150 because its range runs
    // across 180 degrees.
    group.LocoNodes = { { .Clip = { CMwId("Idle") }, .Type = Node::Idle, .SpeedMax = 1 },
                        { .Clip = { CMwId("Backward") }, .YawDistMin = 150, .YawDistMax = -150 },
                        { .Clip = { CMwId("Forward") }, .YawDistMin = -150, .YawDistMax = 150 },
                        { .Clip = { CMwId("TurnLeft") }, .Type = Node::Turn } };
    SPlugAnimBakedClip& turn = file.BakedClips[3];
    // The root's yaw grows by 30 degrees a frame to 90 in the last one, so playing the clip once
    // turns the character by a quarter turn.
    for (u32 i = 0; i < 4; ++i) turn.RootRecords.push_back({ 0, 0, 0, kPi / 6 * float(i) });
    SPlugAnimGraphState move = MakeClipState("Move", "");
    move.Node = group;
    AddGraph(file, { move });

    SAnimated character(file);
    // The reference stays valid between steps, as the layers are stored in the character itself.
    const auto& loco = character.Char->Layers[0].Node.Loco;
    const struct {
        float SpeedZ, AimYaw;
        u32 Node;
    } cases[] = { { 0, 0, 0 }, { 3, 0, 2 }, { -3, 0, 1 }, { -3, kPi, 2 }, { 3, kPi, 1 } };
    // The direction counts relative to the aim: moving along -z while aiming at yaw pi is walking
    // forward, and moving along +z is then walking backward.
    for (const auto& [speed, yaw, node] : cases) {
        character.Char->Inputs.LinearVel = { 0, 0, speed };
        character.Char->Inputs.AimYaw = yaw;
        character.Run(40);
        EXPECT_EQ(loco, node) << speed << " " << yaw;
    }

    SAnimated standing(file);
    // The character first stands with yaw 0. If it were created with the new aim, it might simply
    // appear facing that way and have no reason to turn.
    standing.Run(2);
    standing.Char->Inputs.IsAiming = true;
    standing.Char->Inputs.AimYaw = 2;
    standing.Run(1);
    EXPECT_EQ(standing.Char->Layers[0].Node.Loco, 3u);
    standing.Run(16);
    EXPECT_EQ(standing.Char->Layers[0].Node.Loco, 0u);
    // The aim is at 2 rad, but the root stops near pi / 2, because the turn comes from the clip's
    // root records and not from the aim.
    EXPECT_NEAR(GetAnimYaw(standing.Char->Motion.RootOffset.Rot), kPi / 2, 0.01f);
}

TEST(AnimLayer, StandingCharactersAppearWithTheirHeading)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    CPlugAnimNodeLocoGroup group;
    group.LocoNodes = {
        { .Clip = { CMwId("Idle") }, .RootYaw = { SPlugAnimRootYaw::Aim }, .Type = SPlugAnimLocoNode::Idle }
    };
    SPlugAnimGraphState stand = MakeClipState("Stand", "");
    stand.Node = group;
    AddGraph(file, { stand });
    SAnimated character(file, { .AimYaw = 2 });
    character.Run(1);
    // A single step is enough for the full heading. A later change of the aim by 1 covers less
    // than half the way in its first step, as AimFollowsTheInputs shows.
    EXPECT_NEAR(GetAnimYaw(character.Char->Motion.RootOffset.Rot), 2, 1e-4f);
}

TEST(AnimBones, SwingWithTheCharacterAndStayFinite)
{
    const CMwNodRef<CPlugSkel> skel = MakeHumanoidOfFile();
    skel->Setup->SwingingBones = { { 0, skel->GetJointIndex("Head"), kNoJoint } };
    skel->Setup->SwingParams = { { 100, 0, 1, 5 } };
    std::vector<GmTransQuat> pose = skel->RefGlobalTransQuats;
    SAnimSwingingBoneState state;
    AnimPhysicalBonesInit(*skel, {}, pose, { &state, 1 });
    // Init has to run before the first step, as it gives the state the rotation from which the
    // bone starts to swing.
    const GmQuat rest = state.Rot;
    AnimPhysicalBonesStep(*skel, { 1, 0, 0 }, 0.02f, pose, { &state, 1 });
    EXPECT_FALSE(state.Rot.IsNearlyEqual(rest));
    skel->Setup->SwingParams = { { 1e30f, 1e30f, 1e30f, -1e30f } };
    // The state carries over from step to step, so the last, ordinary step also shows that nothing
    // broken was left behind by the step of 100 s.
    for (const float dt : { 0.02f, 100.f, 0.02f }) {
        AnimPhysicalBonesStep(*skel, { 5, 0, 0 }, dt, pose, { &state, 1 });
        EXPECT_TRUE(std::isfinite(state.Rot.w) && std::isfinite(SquaredLength(state.AngularVel)));
    }
}

TEST(AnimBinding, IsSharedAndDestroyedWithItsLastReference)
{
    const CSceneGlobalMgrAnim& manager = CSceneGlobalMgrAnim::Get();
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    CPlugSkel& skel = *file.Skels[0];
    skel.LodDistance = 20;
    skel.JointLods.assign(skel.GetJointCount(), 0);
    skel.JointLods[skel.GetJointIndex("LeftForeArm")] = 1;
    // The manager is global and may hold bindings from elsewhere, so the test compares with this
    // count and not with 0.
    const size_t before = manager.GetSkelBindings().size();
    {
        const auto first = CSceneGlobalMgrAnim::Get().GetSkelBinding(file, skel);
        const auto second = CSceneGlobalMgrAnim::Get().GetSkelBinding(file, skel);
        EXPECT_EQ(first, second);
        // Both references point to one binding, so its count is 2. A second binding for the same
        // file and skeleton would leave each at 1.
        EXPECT_EQ(Member<u32>(*first, "cRef"), 2u);
        // Both levels belong to the binding and may only be used while first or second still holds
        // it.
        const SAnimLevelBinding &near = *first->FindLevel(0, 0), &far = *first->FindLevel(0, 1);
        EXPECT_EQ(near.Tracks.size(), skel.GetJointCount());
        EXPECT_EQ(far.Tracks.size(), skel.GetJointCount() - 1);
        // JointsWithGapsFilled also has the forearm, which has no track here, but lies between the arm and the hand
        EXPECT_EQ(far.JointsWithGapsFilled.size(), skel.GetJointCount());
        EXPECT_EQ(manager.GetSkelBindings().size(), before + 1);
    }
    EXPECT_EQ(manager.GetSkelBindings().size(), before);
}

TEST(MgrAnim, StepsWithoutAllocating)
{
    const CMwNodRef<CPlugAnimFile> held = new CPlugAnimFile;
    CPlugAnimFile& file = *held;
    AddRestClip(file, "Idle", 2, true);
    AddGraph(file, { MakeClipState("Idle", "Idle") });
    AddGraph(file, { MakeClipState("Idle", "Idle") });
    SAnimated character(file);
    // These steps let the buffers grow to the size they need. The counting starts afterwards, so
    // only allocations that recur in a steady state make the test fail.
    character.Run(2);
    const CAllocations allocations;
    character.Run(100);
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u);
}
