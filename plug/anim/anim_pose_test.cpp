/*
 * Tests the IK of limbs and the limits of joints, first with the bare two-bone solver and then on
 * the poses of a humanoid.
 */
#include "plug/anim/anim_pose.h"

#include "tests/humanoid.h"
#include "tests/nearly.h"

TEST(TwoBoneIk, PlacesTheMiddleJoint)
{
    // A value that no solution gives, which shows that a failed solve leaves the middle joint
    // alone.
    const GmVec3 before{ 7, 7, 7 };
    // Both bones have length 1. For a target at 1.6 the middle lies 0.8 along the way and 0.6
    // aside, as 0.64 + 0.36 = 1. A target at 5 is pulled back to 1.998. A target at the root, or
    // no bend normal, cannot be solved.
    const struct {
        GmVec3 Target, BendNormal;
        bool IsSolved, IsClamped;
        GmVec3 Middle, Reached;
    } cases[] = {
        { { 0, -1.6f, 0 }, { 1, 0, 0 }, true, false, { 0, -0.8f, 0.6f }, { 0, -1.6f, 0 } },
        { { 0, -5, 0 }, { 1, 0, 0 }, true, true, { 0, -0.999f, 0.04471f }, { 0, -1.998f, 0 } },
        { {}, { 1, 0, 0 }, false, false, before, {} },
        { { 0, -1, 0 }, {}, false, false, before, { 0, -1, 0 } },
    };
    for (auto [target, bendNormal, isSolved, isClamped, middle, reached] : cases) {
        GmVec3 found = before;
        bool wasClamped = false;
        EXPECT_EQ(SolveTwoBoneIK({ 1, 1 }, bendNormal, {}, &found, &target, kIkReachFactor, &wasClamped), isSolved);
        EXPECT_EQ(wasClamped, isClamped);
        EXPECT_NEARLY(found, middle);
        EXPECT_NEARLY(target, reached);
    }
}

TEST(AnimPose, LimbsReachForTheirTargets)
{
    const CMwNodRef<CPlugSkel> skel = MakeHumanoid();
    SPlugAnimPose pose;
    pose.InitFromSkel(*skel);
    const GmTransQuat target{ GmQuat().SetRotY(1), { 0.2f, 0.4f, 0.1f } };
    // Both feet get the target, but only the left one has IK. The right one must return to its
    // rest position.
    pose.Globals[kStdLeftFoot] = pose.Globals[kStdRightFoot] = target;
    pose.Iks[kStdLeftFoot] = { true, true };
    pose.UpdateGlobalsWithIk(*skel);
    EXPECT_NEARLY(pose.Globals[kStdLeftFoot], target);
    EXPECT_GT(pose.Globals[kStdLeftCalf].Trans.z, 0.3f); // the knee still bends forwards
    EXPECT_NEARLY(pose.Globals[kStdRightFoot].Trans, skel->RefGlobalJoints[kStdRightFoot].Transl);

    pose.BendChainTowardPoint(*skel, { 5, 0.7f, 0 }, u32(skel->Setup->JointInfos[kStdLeftFoot].ChainIndex), true);
    // The plain update shows the bend itself, without solving the IK again.
    pose.UpdateGlobals(*skel);
    EXPECT_NEARLY(pose.Globals[kStdLeftFoot], target);
    EXPECT_GT(pose.Globals[kStdLeftCalf].Trans.x, 0.4f);
}

TEST(AnimPose, JointsStayWithinTheirLimits)
{
    const CMwNodRef<CPlugSkel> skel = MakeHumanoid();
    skel->Setup->BuildStdJointMap(*skel);
    skel->Setup->BuildJointLimits();
    SPlugAnimPose pose;
    pose.InitFromSkel(*skel);
    const u32 head = skel->GetJointIndex("Head");
    // With no rest rotation, the turns below are measured from the limit's own middle.
    skel->LocalJoints[head].Rot = {};
    const auto limit = [&](const GmQuat& turn, float weight) {
        return pose.LimitJointRotation(*skel, head, turn, weight);
    };
    const GmQuat swung = GmQuat().SetRotX(1.5f), twisted = GmQuat().SetRotZ(-2), allowed = GmQuat().SetRotY(0.8f);
    EXPECT_NEARLY(limit(swung, 1), GmQuat().SetRotX(0.8971976f));
    EXPECT_NEARLY(limit(twisted, 1), GmQuat().SetRotZ(-kPi / 3));
    // Half of the correction ends midway between -2 and -pi/3.
    EXPECT_NEARLY(limit(twisted, 0.5f), GmQuat().SetRotZ(-1 - kPi / 6));
    EXPECT_EQ(limit(allowed, 1), allowed);
}
