// What the tools that edit poses know about the joints of the standard humanoid.
#include "plug/anim/skel.h"

#include <algorithm>

namespace {

// clang-format off
constexpr struct {
    // Places in kStdJoints, not in a skeleton; all joints of a row share its limits.
    std::initializer_list<u8> StdJoints;
    // For the lower legs this angle equals SwingMax, so the rest pose lies at the edge of the
    // range and the joint bends to one side only: from 0 over the middle at 1.37 to about 2.74, or
    // 157 degrees.
    GmVec3 Euler; // turns the joint to the middle of its range
    float SwingMax, TwistMax;
} kLimits[] = {
    { { 1, 5 },           {},                    2.2061946f, kPi / 4 }, // limits of the thighs
    { { 2, 6 },           { 0, 1.3707963f, 0 },  1.3707963f, kPi / 4 }, // limits of the lower legs
    { { 3, 7 },           {},                    kPi / 3,    kPi / 6 }, // limits of the feet
    { { 9, 10 },          {},                    0.9853982f, kPi / 4 }, // limits of the spine
    { { 11, 30 },         {},                    kPi / 8,    kPi },     // limits of the clavicles
    { { 12, 31 },         { 0, 0, kPi / 2 },     kPi / 2,    kPi / 4 }, // limits of the upper arms
    { { 13 },             { -1.2707963f, 0, 0 }, 1.2707963f, kPi / 2 }, // limits of the forearms
    { { 32 },             { 1.2707963f, 0, 0 },  1.2707963f, kPi / 2 },
    { { 14, 33 },         {},                    kPi / 2,    kPi / 3 }, // limits of the hands
    { { 15, 16, 34, 35 }, { 0, kPi / 2, 0 },     kPi / 2,    kPi / 2 }, // limits of the thumbs
    { { 18, 19, 21, 22, 24, 25, 27, 28, 37, 38, 40, 41, 43, 44, 46, 47 },
                          { 0, kPi / 4, 0 },     kPi / 4,    kPi / 4 }, // limits of all fingers except the thumbs
    { { 50 },             {},                    0.8971976f, kPi / 3 }, // limits of the head
    { { 51 },             { 0, kPi / 16, 0 },    kPi / 16,   0 },       // limits of the jaw
};

// The joints are places in kStdJoints here. EdBuildPhysicalBonesSample translates them, so { 1, 2,
// 7 } becomes a capsule of radius 7 from the skeleton's LeftThigh to its LeftCalf.
constexpr SPlugSkelPhysicalBone kSampleBones[] = {
    { 50, 51, 5 }, { 0, 49, 20 },                               // head and trunk
    { 12, 13, 5 }, { 13, 14, 4 }, { 31, 32, 5 }, { 32, 33, 4 }, // arms
    { 1, 2, 7 }, { 2, 3, 5 }, { 3, 4, 2 }, { 5, 6, 7 }, { 6, 7, 5 }, { 7, 8, 2 }, // legs
};

// A rule with places in kStdJoints. BuildBoneRules translates the joints and passes the other
// fields on unchanged.
struct SStdBoneRule {
    std::initializer_list<u8> StdJoints;
    u16 Kind;
    u32 Flag;
    s8 CodeA, CodeB;
    s32 Option;
};
// What a click on a joint does in the clip editor: A with the left button, B with the right one. There is a row for
// each standard joint except the tips of the ten fingers.
constexpr struct {
    // The rows follow the order of kStdJoints, but as finger tips have none, a row's number equals
    // the joint's place only up to 16: row 17 is for joint 18. A row may name other joints than
    // the clicked one, as row 4, LeftToe, selects the foot.
    SStdBoneRule A, B;
} kBoneRules[] = {
    { { { 0 }, 1, 1, 0, 0, 0 },          { { 0 }, 2, 1, 1, 2, 0 } },
    { { { 1 }, 1, 1, 0, 0, 0 },          { { 1 }, 2, 0, -3, -2, 1 } },
    { { { 2 }, 2, 0, 0, -2, 0 },         { { 2 }, 2, 0, -3, 0, 0 } },
    { { { 3 }, 1, 1, 0, 0, 0 },          { { 3 }, 2, 0, 1, 0, 0 } },
    { { { 3 }, 2, 0, -3, 2, 0 },         { { 3 }, 2, 0, 1, 0, 0 } },
    { { { 5 }, 1, 1, 0, 0, 0 },          { { 5 }, 2, 0, -3, -2, 1 } },
    { { { 6 }, 2, 0, 0, -2, 0 },         { { 6 }, 2, 0, -3, 0, 0 } },
    { { { 7 }, 1, 1, 0, 0, 0 },          { { 7 }, 2, 0, 1, 0, 0 } },
    { { { 7 }, 2, 0, -3, 2, 0 },         { { 7 }, 2, 0, 1, 0, 0 } },
    { { { 0 }, 1, 1, 0, 0, 0 },          { { 0 }, 2, 0, 1, 2, 0 } },
    { { { 9, 10 }, 2, 0, 1, 2, 1 },      { { 9, 10 }, 2, 0, 3, 0, 0 } },
    { { { 12 }, 1, 1, 0, 0, 0 },         { { 11 }, 2, 0, 1, 2, 0 } },
    { { { 12 }, 1, 1, 0, 0, 0 },         { { 11 }, 2, 0, 1, 2, 0 } },
    { { { 13 }, 2, 0, 1, 2, 0 },         { { 13 }, 2, 0, 3, 0, 0 } },
    { { { 14 }, 1, 1, 0, 0, 0 },         { { 14 }, 2, 0, 1, 2, 0 } },
    { { { 15, 16 }, 2, 0, 0, 2, 0 },     { { 15, 16 }, 2, 0, 1, 0, 0 } },
    { { { 15, 16 }, 2, 0, 0, 2, 0 },     { { 15, 16 }, 2, 0, 1, 0, 0 } },
    { { { 18, 19 }, 2, 0, 1, 2, 0 },     { { 18, 19, 21, 22, 24, 25, 27, 28 }, 2, 0, 0, 2, 0 } },
    { { { 18, 19 }, 2, 0, 1, 2, 0 },     { { 18, 19, 21, 22, 24, 25, 27, 28 }, 2, 0, 0, 2, 0 } },
    { { { 21, 22 }, 2, 0, 1, 2, 0 },     { { 18, 19, 21, 22, 24, 25, 27, 28 }, 2, 0, 0, 2, 0 } },
    { { { 21, 22 }, 2, 0, 1, 2, 0 },     { { 18, 19, 21, 22, 24, 25, 27, 28 }, 2, 0, 0, 2, 0 } },
    { { { 24, 25 }, 2, 0, 1, 2, 0 },     { { 18, 19, 21, 22, 24, 25, 27, 28 }, 2, 0, 0, 2, 0 } },
    { { { 24, 25 }, 2, 0, 1, 2, 0 },     { { 18, 19, 21, 22, 24, 25, 27, 28 }, 2, 0, 0, 2, 0 } },
    { { { 27, 28 }, 2, 0, 1, 2, 0 },     { { 18, 19, 21, 22, 24, 25, 27, 28 }, 2, 0, 0, 2, 0 } },
    { { { 27, 28 }, 2, 0, 1, 2, 0 },     { { 18, 19, 21, 22, 24, 25, 27, 28 }, 2, 0, 0, 2, 0 } },
    { { { 31 }, 1, 1, 0, 0, 0 },         { { 30 }, 2, 0, 1, 2, 0 } },
    { { { 31 }, 1, 1, 0, 0, 0 },         { { 30 }, 2, 0, 1, 2, 0 } },
    { { { 32 }, 2, 0, 1, 0, 0 },         { { 32 }, 2, 0, 3, 0, 0 } },
    { { { 33 }, 1, 1, 0, 0, 0 },         { { 33 }, 2, 0, 1, 2, 0 } },
    { { { 34, 35 }, 2, 0, 0, 2, 0 },     { { 34, 35 }, 2, 0, 1, 0, 0 } },
    { { { 34, 35 }, 2, 0, 0, 2, 0 },     { { 34, 35 }, 2, 0, 1, 0, 0 } },
    { { { 37, 38 }, 2, 0, 1, 2, 0 },     { { 37, 38, 40, 41, 43, 44, 46, 47 }, 2, 0, 0, 2, 0 } },
    { { { 37, 38 }, 2, 0, 1, 2, 0 },     { { 37, 38, 40, 41, 43, 44, 46, 47 }, 2, 0, 0, 2, 0 } },
    { { { 40, 41 }, 2, 0, 1, 2, 0 },     { { 37, 38, 40, 41, 43, 44, 46, 47 }, 2, 0, 0, 2, 0 } },
    { { { 40, 41 }, 2, 0, 1, 2, 0 },     { { 37, 38, 40, 41, 43, 44, 46, 47 }, 2, 0, 0, 2, 0 } },
    { { { 43, 44 }, 2, 0, 1, 2, 0 },     { { 37, 38, 40, 41, 43, 44, 46, 47 }, 2, 0, 0, 2, 0 } },
    { { { 43, 44 }, 2, 0, 1, 2, 0 },     { { 37, 38, 40, 41, 43, 44, 46, 47 }, 2, 0, 0, 2, 0 } },
    { { { 46, 47 }, 2, 0, 1, 2, 0 },     { { 37, 38, 40, 41, 43, 44, 46, 47 }, 2, 0, 0, 2, 0 } },
    { { { 46, 47 }, 2, 0, 1, 2, 0 },     { { 37, 38, 40, 41, 43, 44, 46, 47 }, 2, 0, 0, 2, 0 } },
    { { { 49 }, 2, 0, 1, 2, 0 },         { { 49 }, 2, 0, 3, 0, 0 } },
    { { { 50 }, 2, 0, 1, 2, 1 },         { { 50 }, 2, 0, -3, 0, 0 } },
    { { { 51 }, 2, 0, 0, 2, 0 },         { { 51 }, 2, 0, 0, 2, 0 } },
};
// clang-format on

} // namespace

// Looks up each standard joint by its Name alone; the other two names in kStdJoints play no part.
// A joint that the skeleton lacks gets kNoJoint in StdJoints, but no entry in FingerAndHeadJoints.
void CPlugSkelSetup::BuildStdJointMap(const CPlugSkel& skel)
{
    // The loop only appends, so a second call would otherwise list the joints twice.
    FingerAndHeadJoints.clear();
    for (u32 i = 0; i < kStdJointCount; ++i) {
        StdJoints[i] = skel.GetJointIndex(kStdJoints[i].Name);
        if (StdJoints[i] != kNoJoint && kStdJoints[i].Kind != SPlugStdJoint::Body)
            FingerAndHeadJoints.push_back(StdJoints[i]);
    }
}

// If nothing matches, the distance to the end is the size of the array, kStdJointCount. Pass a
// real joint: kNoJoint would match the first standard joint that the skeleton lacks.
u32 CPlugSkelSetup::FindStdJoint(u32 joint) const
{
    return u32(std::ranges::find(StdJoints, joint) - StdJoints.begin());
}

// Goes from the skeleton's joint to the standard one, to its mirror and back. If RightHand is
// joint 1 and LeftHand joint 4, joint 1 leads to standard joint 33, then 14, then 4.
void CPlugSkelSetup::BuildMirrorJoints(const CPlugSkel& skel)
{
    MirrorJoints.clear();
    for (u16 joint = 0; joint < skel.GetJointCount(); ++joint) {
        const u32 stdJoint = FindStdJoint(joint);
        // A joint outside the standard, such as a tail, mirrors to itself. A standard joint whose
        // counterpart is absent gets kNoJoint, so check an entry before using it as an index.
        MirrorJoints.push_back(stdJoint < kStdJointCount ? StdJoints[kStdJoints[stdJoint].Mirror] : joint);
    }
}

// The result is indexed by standard joint and depends on the table alone. To look up a skeleton's
// joint, go through FindStdJoint first.
void CPlugSkelSetup::BuildJointLimits()
{
    // Joints without a row, such as the hips, the toes, the neck and the finger tips, keep the
    // default of kPi for swing and twist.
    JointLimits.assign(kStdJointCount, {});
    for (const auto& [joints, euler, swingMax, twistMax] : kLimits) {
        const GmQuat middle = euler == GmVec3() ? GmQuat() : GmQuat().SetFromEuler(euler.x, euler.y, euler.z);
        for (const u8 joint : joints) JointLimits[joint] = { middle, swingMax, twistMax };
    }
}

// Makes one rule per row whatever joints the skeleton has, so the same place in both lists belongs
// to the same clicked joint.
void CPlugSkelSetup::BuildBoneRules()
{
    const auto makeRule = [&](const SStdBoneRule& row) {
        SPlugSkelBoneRule rule{ {}, row.Kind, row.Flag, row.CodeA, row.CodeB, row.Option };
        // An absent joint goes in as kNoJoint and is not dropped, so users of Joints must expect
        // it.
        for (const u8 joint : row.StdJoints) rule.Joints.push_back(StdJoints[joint]);
        return rule;
    };
    BoneRulesA.clear();
    BoneRulesB.clear();
    for (const auto& [a, b] : kBoneRules) {
        BoneRulesA.push_back(makeRule(a));
        BoneRulesB.push_back(makeRule(b));
    }
}

// Replaces whatever PhysicalBones held. A capsule needs both of its ends: without toes, { 3, 4, 2
// } and { 7, 8, 2 } are left out and the others are unaffected.
void CPlugSkelSetup::EdBuildPhysicalBonesSample()
{
    PhysicalBones.clear();
    for (const auto& [a, b, radius] : kSampleBones)
        if (StdJoints[a] != kNoJoint && StdJoints[b] != kNoJoint)
            PhysicalBones.push_back({ StdJoints[a], StdJoints[b], radius });
}
