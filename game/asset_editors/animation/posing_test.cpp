#include "game/asset_editors/animation/posing.h"

#include "tests/edited_clip.h"
#include "tests/nearly.h"

#include <algorithm>

namespace {

void ExpectBonesKeepTheirLengths(const CPlugSkel& skel, const SPlugAnimPose& pose)
{
    for (u32 joint = 0; joint < skel.GetJointCount(); ++joint) {
        const u32 parent = skel.JointParentIndexs[joint];
        if (parent == kNoJoint) continue;
        const float length = Length(pose.Globals[joint].Trans - pose.Globals[parent].Trans);
        ASSERT_NEAR(length, Length(skel.LocalJoints[joint].Trans), 1e-4f) << skel.JointNames[joint].GetText();
    }
}

} // namespace

TEST(Posing, RandomDragsKeepTheBoneLengths)
{
    const SEditedClip edited;
    CPlugSkel& skel = *edited.Skel;
    std::mt19937 random(1);
    const auto draw = [&](float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); };
    CAnimPosing posing;
    SPlugAnimPose pose = edited.MakePose(1, 0.1f);
    u32 tries = 0, maxTries = 0, keptFeet = 0;
    for (u32 i = 0; i < 2000; ++i) {
        if (i % 20 == 0) pose = edited.MakePose(i, 0.1f);
        for (SPlugAnimJointIk& ik : pose.Iks) ik = {};
        const u32 pinned = i % 4;
        if (i % 3 == 0) pose.Iks[edited.Joint(kLimbEnds[pinned])] = { true, i % 2 };
        const float wall = draw(0.1f, 1.5f);
        const auto findContact = [&](const SPlugAnimPose& each) {
            ++tries;
            SBodyContact contact;
            for (u32 limb = 0; limb < kLimbCount; ++limb)
                contact.IsTouching |= contact.Limbs[limb] = each.Globals[edited.Joint(kLimbEnds[limb])].Trans.z > wall;
            return contact;
        };
        const u32 joint = edited.Joint(std::array{ kStdHips, kStdLeftHand, kStdRightFoot, kStdLeftCalf,
                                                   kStdRightForeArm, kStdHead, kStdSpine }[random() % 7]);
        const bool isTurn = random() % 3 == 0;
        (posing.*(isTurn ? &CAnimPosing::BeginTurn : &CAnimPosing::BeginMove))(skel, pose, { joint }, findContact);
        for (u32 step = 0; step < 3; ++step) {
            tries = 0;
            const GmVec3 way{ draw(-0.5f, 0.5f), draw(-0.5f, 0.5f), draw(-0.5f, 0.5f) };
            const GmQuat turn = GmQuat().SetFromEuler(way.x, way.y, way.z);
            if (!isTurn)
                posing.Move(way, i % 5 == 0);
            else if (i % 2)
                posing.Turn(turn);
            else
                posing.TurnGlobally(turn, GmQuat().SetRotY(1));
            maxTries = std::max(maxTries, tries);
            ASSERT_NO_FATAL_FAILURE(ExpectBonesKeepTheirLengths(skel, posing.GetPose())) << i;
        }
        EXPECT_EQ(posing.GetStart().Locals, pose.Locals) << "to go back to when the drag is cancelled";
        // If a foot is pinned, it stands still while the hips move towards it.
        if (i % 3 != 0 || pinned > 1 || isTurn) continue;
        const auto freely = [](const SPlugAnimPose&) { return SBodyContact(); };
        posing.BeginMove(skel, pose, { edited.Joint(kStdHips) }, freely);
        posing.Move({ 0, -0.1f, 0 }, false);
        const u16 foot = edited.Joint(kLimbEnds[pinned]);
        EXPECT_LT(Length(posing.GetPose().Globals[foot].Trans - pose.Globals[foot].Trans), 1e-3f) << i;
        ++keptFeet;
    }
    EXPECT_LE(maxTries, 4u) << "and once more without looking";
    EXPECT_GT(keptFeet, 50u);
}

TEST(Posing, DraggedJointStopsAtAWall)
{
    const SEditedClip edited;
    const u16 hips = edited.Joint(kStdHips);
    SPlugAnimPose pose;
    pose.InitFromSkel(*edited.Skel);
    const float start = pose.Globals[hips].Trans.z;
    const auto findContact = [&](const SPlugAnimPose& each) {
        return SBodyContact{ each.Globals[hips].Trans.z > start + 0.25f };
    };
    CAnimPosing posing;
    posing.BeginMove(*edited.Skel, pose, { hips }, findContact);
    for (const float way : { 0.1f, 0.2f, 0.4f }) posing.Move({ 0, 0, way }, false);
    EXPECT_NEAR(posing.GetPose().Globals[hips].Trans.z, start + 0.2f, 1e-5f);

    // A body that is inside a wall when a drag begins can leave the wall. From then on, walls hold the body.
    pose.Locals[hips].Trans.z += 0.3f;
    pose.UpdateGlobals(*edited.Skel);
    posing.BeginMove(*edited.Skel, pose, { hips }, findContact);
    posing.Move({ 0, 0, 0.1f }, false);
    EXPECT_NEAR(posing.GetPose().Globals[hips].Trans.z, start + 0.4f, 1e-5f);
    EXPECT_FALSE(posing.WallsHoldLimbs);
    posing.Move({ 0, 0, -0.2f }, false);
    EXPECT_TRUE(posing.WallsHoldLimbs);
}

// A drag to the side turns the joint about its y axis, and a drag up about its x axis. With the rule `spine`, the axes
// are exchanged if the user looks along the x axis. The signs also depend on the view, so that the joint follows the
// pointer.
TEST(Posing, JointsTurnWithThePointer)
{
    const SPlugSkelBoneRule hand{ {}, 2, 0, 1, 2, 0 }, spine{ {}, 2, 0, 1, 2, 1 };
    const struct {
        const SPlugSkelBoneRule& Rule;
        GmVec3 View, Angles;
    } cases[] = {
        { hand, { 0, 0, -1 }, { -0.3f, -0.1f, 0 } }, { hand, { 0, 0, 1 }, { 0.3f, -0.1f, 0 } },
        { hand, { 1, 0, 0 }, { -0.3f, -0.1f, 0 } },  { spine, { 0, 0, 1 }, { 0.3f, 0.1f, 0 } },
        { spine, { -1, 0, 0 }, { -0.1f, 0.3f, 0 } }, { spine, { 1, 0, 0 }, { 0.1f, -0.3f, 0 } },
    };
    for (const auto& [rule, view, angles] : cases) {
        bool isGlobal = false;
        const GmQuat turn = GetTurnOfDrag(rule, { 0.3f, 0.1f, 0 }, view, false, &isGlobal);
        EXPECT_NEARLY(turn, GmQuat().SetFromEuler(angles.x, angles.y, angles.z)) << view.x << view.z;
    }
    // A drag turns the root joint either about the y axis of the world, or about the x and z axes of the joint.
    bool isGlobal = false;
    EXPECT_NEARLY(GetTurnOfDrag(hand, { 0.3f, 0.1f, 0 }, { 1, 0, 0 }, true, &isGlobal),
                  GmQuat().SetFromEuler(-0.3f, 0, 0));
    EXPECT_TRUE(isGlobal);
}
