#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod.h"
#include "plug/anim/std_joints.h"

// Three joints, the last of which reaches for a target by bending in the middle: an arm, a leg, or the neck with the
// head.
struct SPlugSkelIkChain {
    u16 RootJoint = kNoJoint, MidJoint = kNoJoint, EndJoint = kNoJoint;
};

enum class EPlugSkelJointRole : u32 { None, Root, Head, HeadChain, LimbEnd, LimbChain };

struct SPlugSkelJointInfo {
    EPlugSkelJointRole Role = EPlugSkelJointRole::None;
    s32 ChainIndex = -1;  // place in IkChains
    s32 TargetIndex = -1; // place in IkTargets
    bool IsUpperBody : 1 = false;
    bool HasBoneLength : 1 = false;
    u32 OtherFlags : 30 = 0;
};

// A joint that turns when the character looks to the side, up or down. The joints in LookIKJoints share the angle, one
// after the other. Each joint turns by the part of the remaining angle that lies between the joint's limits, times
// YawCoef or PitchCoef.
struct SPlugSkelLookIKJoint {
    u16 Joint = kNoJoint;
    float YawDistMinDeg = 0, YawDistMaxDeg = 45, YawCoef = 1;
    float PitchDistMinDeg = 0, PitchDistMaxDeg = 30, PitchCoef = 1;
};

// How feet look for the ground, and how they move below the body if a foot finds no ground.
struct SPlugSkelFootIKConfig {
    SPlugSkelFootIKConfig() { UpdateSlope(); }
    void UpdateSlope(); // to be called after FootIKSlopeMaxDeg has changed

    float FootIKEndLodZ = 0;
    s32 cCastPerFoot = 2;
    float FootIkRayStartOffetY = 0.6f;
    float FootIKRayRadius = 0;
    float FootIKRayLen = 0.75f;
    float FootIKSlopeMaxDeg = 30;
    float SlopeCos, SlopeSin;
    float FootIKTargetConvSpeed = 8;
    float FootIKCenteringHipsElevation = 0.05f;
    float FootIKCenteringCoefMax = 0.8f;
    float FootIKCenteringCoefConvSpeed = 10;
};

// A foot looks for the ground below its heel and its toe, or only below the middle between them if `cCastPerFoot` is
// less than 2. The points of heel and toe are in the space of the foot's joint.
struct SPlugSkelFoot {
    u32 Chain = 0;
    GmVec3 HeelPoint, ToePoint;
};

struct SPlugSkelHand {
    u16 HandJoint = kNoJoint;
    std::array<std::vector<u16>, kStdFingerCount> Fingers;
};

// The shape of a part of the body: a capsule between two joints. Nothing uses these shapes so far.
struct SPlugSkelPhysicalBone {
    u16 JointA = kNoJoint, JointB = kNoJoint;
    float Radius = 0;
};

// A joint that swings like a pendulum.
struct SPlugSkelSwingingBone {
    u32 Params = 0; // the place in the set-up's SwingParams
    u16 Joint = kNoJoint, CarriedChild = kNoJoint;
};
struct SPlugSkelSwingParams {
    float Inertia = 0, Gravity = 0, AccelFactor = 0, Damping = 0;
};

// How far a joint may turn, in radians. The swing turns its z axis away from the middle of the range, and the twist
// turns the joint about that axis.
struct SPlugSkelJointLimit {
    GmQuat RefRot; // the turn from the rest pose to the middle of the range
    float SwingMax = kPi, TwistMax = kPi;
};

// Tells the clip editor which joints a click on a joint selects, and how a drag then moves or turns them.
struct SPlugSkelBoneRule {
    std::vector<u32> Joints;
    u16 Kind = 0;
    u32 Flag = 0;
    s8 CodeA = 0, CodeB = 0;
    s32 Option = 0;
};

// The part of a skeleton's set-up that CopyWithoutFootIKAndPhysics copies.
struct SPlugSkelCopiedSetup {
    static constexpr u32 kMaxLookIKJoints = 3, kMaxFeet = 4, kMaxHands = 2;

    SPlugSkelCopiedSetup() { StdJoints.fill(kNoJoint); }

    std::vector<SPlugSkelIkChain> IkChains;
    std::vector<SPlugSkelJointInfo> JointInfos; // one per joint
    std::vector<float> BoneLengths;             // from each joint to its parent
    std::vector<u32> IkTargets;                 // the end joint of each chain
    u16 RootJoint = kNoJoint, HeadJoint = kNoJoint;
    std::vector<SPlugSkelLookIKJoint> LookIKJoints;
    std::vector<SPlugSkelFoot> Feet;
    std::vector<u32> HandChains;
    std::vector<SPlugSkelHand> Hands;
    u16 LowerJawJoint = kNoJoint, LowerJawHeadJoint = kNoJoint;
    float LowerJawRotMaxAngleDeg = 20;
    GmVec3 LowerJawRotLocalAxis{ 1, 0, 0 };

    // Files do not hold the following lists. The Build functions of CPlugSkelSetup fill them.
    std::array<u16, kStdJointCount> StdJoints;    // the skeleton's joint for each standard joint
    std::vector<u16> MirrorJoints;                // one per joint
    std::vector<SPlugSkelJointLimit> JointLimits; // one per standard joint
    std::vector<SPlugSkelBoneRule> BoneRulesA, BoneRulesB;
};

// What a skeleton needs beyond its bones to stand on the ground, to look and to reach. Files store a part of it with
// the skeleton. Feet, hands and the joints that turn when the character looks are found by their names.
class CPlugSkelSetup : public CMwNod, public SPlugSkelCopiedSetup {
    MW_CLASS(CPlugSkelSetup, CMwNod)

    static CMwNodRef<CPlugSkelSetup> CreateStd(const CPlugSkel& skel);
    static CMwNodRef<CPlugSkelSetup> Create3dsMaxBiped(const CPlugSkel& skel);
    CMwNodRef<CPlugSkelSetup> CopyWithoutFootIKAndPhysics() const;
    void ArchiveWithSkel(const CPlugSkel& skel, CClassicArchive& archive, u32 skelVersion);
    void UpdateBoneLengths(const CPlugSkel& skel);

    // These functions return false if the skeleton lacks the joint. AddFoot and AddHand also do so if no IK chain ends
    // at the joint, or if there are enough feet or hands already. AddFoot also needs a toe below the foot.
    bool AddFoot(const CPlugSkel& skel, const char* joint);
    bool AddHand(const CPlugSkel& skel, const char* joint);
    bool AddHandFingers(const CPlugSkel& skel, bool isLeft);

    template <class F> void ForEachJoint(const F& use); // calls `use` for each field that names a joint by its place

    void BuildStdJointMap(const CPlugSkel& skel); // to be called before the functions below
    u32 FindStdJoint(u32 joint) const;            // returns kStdJointCount if `joint` is no standard joint
    void BuildMirrorJoints(const CPlugSkel& skel);
    void BuildJointLimits();
    void BuildBoneRules();
    void EdBuildPhysicalBonesSample();

    bool FootIKEnabled = false;
    SPlugSkelFootIKConfig FootIKConfig;
    std::vector<SPlugSkelPhysicalBone> PhysicalBones;
    std::vector<SPlugSkelSwingingBone> SwingingBones; // files have neither swinging bones nor SwingParams
    std::vector<SPlugSkelSwingParams> SwingParams;
    std::vector<u16> FingerAndHeadJoints;

private:
    void SetFootIKSlopeMaxDeg(float degrees);
    void InitJointInfos(const CPlugSkel& skel, const char* upperBody);
    void SetJointRole(const CPlugSkel& skel, const char* joint, EPlugSkelJointRole role);
};

template <class F> void CPlugSkelSetup::ForEachJoint(const F& use)
{
    for (SPlugSkelIkChain& chain : IkChains)
        for (u16* joint : { &chain.RootJoint, &chain.MidJoint, &chain.EndJoint }) use(*joint);
    for (u32& joint : IkTargets) use(joint);
    for (u16* joint : { &RootJoint, &HeadJoint, &LowerJawJoint, &LowerJawHeadJoint }) use(*joint);
    for (SPlugSkelLookIKJoint& look : LookIKJoints) use(look.Joint);
    for (SPlugSkelHand& hand : Hands) {
        use(hand.HandJoint);
        for (std::vector<u16>& finger : hand.Fingers)
            for (u16& joint : finger) use(joint);
    }
    for (u16& joint : StdJoints) use(joint);
    for (u16& joint : MirrorJoints) use(joint);
    for (std::vector<SPlugSkelBoneRule>* rules : { &BoneRulesA, &BoneRulesB })
        for (SPlugSkelBoneRule& rule : *rules)
            for (u32& joint : rule.Joints) use(joint);
    for (SPlugSkelPhysicalBone& bone : PhysicalBones)
        for (u16* joint : { &bone.JointA, &bone.JointB }) use(*joint);
    for (SPlugSkelSwingingBone& bone : SwingingBones)
        for (u16* joint : { &bone.Joint, &bone.CarriedChild }) use(*joint);
    for (u16& joint : FingerAndHeadJoints) use(joint);
}
