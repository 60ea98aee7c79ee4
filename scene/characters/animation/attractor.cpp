// Computes the pose of a body that hangs on an attractor, without any clip: one hand reaches for the attractor, and the
// rest of the body trails behind.
#include "plug/anim/anim_node.h"
#include "scene/characters/animation/aim.h"
#include "scene/characters/animation/anim_char.h"
#include "scene/characters/animation/limbs.h"

static GmQuat RotX(float angle) { return GmQuat().SetRotX(angle); }
static GmQuat RotY(float angle) { return GmQuat().SetRotY(angle); }
static GmQuat RotZ(float angle) { return GmQuat().SetRotZ(angle); }

constexpr const float (&p)[14] = CPlugAnimNodeProceduralAttractor::kProceduralParams;

// Bends the arm that reaches up, the joints that carry it, the neck and the head.
static void BendUp(const CPlugSkel& skel, const SPlugSkelIkChain& arm, float k, std::span<GmTransQuat> pose)
{
    // Multiplies on the right, so the turn happens in the joint's own frame. A joint outside the
    // pose is skipped instead of being written out of range.
    const auto turn = [&](u32 joint, const GmQuat& by) {
        if (joint < pose.size()) pose[joint].Rot = pose[joint].Rot * by;
    };
    const auto parentOf = [&](u32 joint) {
        return joint < pose.size() ? skel.JointParentIndexs[joint] : u32(kNoJoint);
    };
    turn(arm.MidJoint, RotZ(k * p[6]));
    turn(arm.EndJoint, RotZ(k * p[7]));
    u32 above = parentOf(arm.RootJoint);
    // Walks up the hierarchy: the first turn goes to the parent of the arm's root, the second to
    // the parent of that joint, the third one step further up.
    for (const GmQuat& by : { RotX(k * p[0]) * RotZ(k * p[1]), RotY(k * p[3]), RotY(k * p[4]) }) {
        turn(above, by);
        above = parentOf(above);
    }
    const u16 head = skel.Setup->HeadJoint;
    turn(head, RotZ(k * p[5]));
    turn(parentOf(head), RotY(k * p[2]));
}

static void CurlFingers(const CPlugSkelSetup& setup, u32 index, float angle, std::span<GmTransQuat> pose)
{
    if (index >= setup.Hands.size()) return;
    const auto& fingers = setup.Hands[index].Fingers;
    // The first finger in the list gets 0.3 of the angle: with an angle of 1 its joints turn by
    // 0.3 and those of the other fingers by 1.
    for (size_t i = 0; i < fingers.size(); ++i)
        for (const u16 joint : fingers[i])
            if (joint < pose.size()) pose[joint].Rot = pose[joint].Rot * RotX(i == 0 ? 0.3f * angle : angle);
}

void AnimApplyProceduralAttractor(const SAnimStepContext& step, SAnimNodeState& node, float weight, SAnimPose& sum,
                                  SAnimTransformSum& root, std::vector<GmTransQuat>& hangingPose)
{
    const CPlugSkel& skel = step.Skel;
    // HandChains[1] is read below without another check, so fewer than two chains end here, before
    // hangingPose, sum or root is touched.
    if (!skel.Setup || skel.Setup->HandChains.size() < 2) return;
    const CPlugSkelSetup& setup = *skel.Setup;
    const GmVec3 way = step.Inputs.AttractorDir;
    // The yaw is kept in the node, so the body can swing round over several steps. For a direction
    // of (1, 0, 0) the goal is atan2(1, 0), or 90 degrees. p[13] is in degrees and is converted to
    // radians.
    ConvergeAngle(&node.Player.Yaw, std::atan2(way.x, way.z), { .Speed = p[13] * kPi / 180 }, step.Dt);
    const GmQuat facing = RotY(node.Player.Yaw);

    hangingPose = skel.LocalJoints;
    GmTransQuat& base = hangingPose[step.Binding.GetRootJoint()];
    base = GmTransQuat{ facing, {} } * base;
    const GmVec3 local = GmVec3(way).RotateByQuat(facing.Conjugate());
    // Negative when the attractor is above: a local direction of (0, 1, 1) gives atan2(-1, 1), or
    // -45 degrees. BendUp thus gets a negative angle.
    const float elevation = std::atan2(-local.y, std::hypot(local.x, local.z));
    if (elevation < 0) BendUp(skel, setup.IkChains[setup.HandChains[1]], elevation, hangingPose);
    base.Rot = base.Rot * RotY(p[9] * local.z) * RotX(p[8] * local.z) * RotZ(p[10] * -local.y);
    CurlFingers(setup, 1, p[11], hangingPose);
    CurlFingers(setup, 0, p[12], hangingPose);

    // Runs after the base and the joints above the arm have been turned, because the targets start
    // from where the arm roots are now. Chain 1 aims at its root plus the whole direction, the
    // others half a unit below their root.
    for (size_t i = 0; i < setup.HandChains.size(); ++i) {
        const SPlugSkelIkChain& arm = setup.IkChains[setup.HandChains[i]];
        GmVec3 target = skel.GetJointGlobal(hangingPose, arm.RootJoint).Trans;
        if (i == 1)
            target += way;
        else
            target += GmVec3{ skel.RefGlobalTransQuats[arm.RootJoint].Trans.x, -0.5f, 0 }.RotateByQuat(facing) -
                      GmVec3{ 0, 0, 0.5f * way.z };
        AnimReach(step, arm, { {}, target }, false, hangingPose);
    }
    for (const SPlugSkelFoot& foot : setup.Feet) {
        const SPlugSkelIkChain& leg = setup.IkChains[foot.Chain];
        GmVec3 target = skel.GetJointGlobal(hangingPose, leg.EndJoint).Trans;
        const GmVec3 hip = skel.GetJointGlobal(hangingPose, leg.RootJoint).Trans;
        // Pulls the foot halfway towards the hip horizontally and keeps its height: with the foot
        // at x 0.3 and the hip at x 0.1, the target is at 0.2.
        target = { (target.x + hip.x) / 2, target.y, (target.z + hip.z) / 2 };
        hangingPose[leg.EndJoint].Rot = hangingPose[leg.EndJoint].Rot * RotX(0.5f);
        AnimReach(step, leg, { {}, target }, false, hangingPose);
    }

    // Writes one entry of sum per joint of the skeleton, so sum must hold at least that many.
    for (size_t i = 0; i < hangingPose.size(); ++i) sum[i].Add(hangingPose[i], weight);
    root.Add({ facing, {} }, weight);
}
