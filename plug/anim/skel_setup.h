#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod.h"
#include "plug/anim/std_joints.h"

// A limb that reaches for a target by bending its middle joint.
struct SPlugSkelIkChain {
    u16 RootJoint = kNoJoint, MidJoint = kNoJoint, EndJoint = kNoJoint;
};

enum class EPlugSkelJointRole : u32 { None, Root, Head, HeadChain, LimbEnd, LimbChain };

struct SPlugSkelJointInfo {
    EPlugSkelJointRole Role = EPlugSkelJointRole::None;
    s32 ChainIndex = -1;  // into IkChains
    s32 TargetIndex = -1; // into IkTargets
    bool IsUpperBody : 1 = false;
    bool HasBoneLength : 1 = false;
    u32 Others : 30 = 0;
};

// Turns towards a target as far as it may.
struct SPlugSkelLookIKJoint {
    u16 Joint = kNoJoint;
    float YawDistMinDeg = 0, YawDistMaxDeg = 0, YawCoef = 0;
    float PitchDistMinDeg = 0, PitchDistMaxDeg = 0, PitchCoef = 0;
};

// Looks for the ground below two points, in the space of its joint.
struct SPlugSkelFoot {
    u32 Chain = 0;
    GmVec3 HeelPoint, ToePoint;
};

struct SPlugSkelHand {
    u16 HandJoint = kNoJoint;
    std::array<std::vector<u16>, 5> Fingers;
};

// What a skeleton needs beyond its bones to stand on the ground, to look and to reach. Files hold it as part of the
// skeleton, and less than the whole: the rest follows from the names of the joints.
class CPlugSkelSetup : public CMwNod {
    MW_CLASS(CPlugSkelSetup, CMwNod)

    static CMwNodRef<CPlugSkelSetup> CreateStd(const CPlugSkel& skel);
    static CMwNodRef<CPlugSkelSetup> Create3dsMaxBiped(const CPlugSkel& skel);
    void ArchiveIn(const CPlugSkel& skel, CClassicArchive& archive, u32 skelVersion);
    void UpdateBoneLengths(const CPlugSkel& skel);

    // False where the skeleton has no such joint, or not what belongs to it.
    bool AddFoot(const CPlugSkel& skel, const char* joint);
    bool AddHand(const CPlugSkel& skel, const char* joint);
    bool AddHandFingers(const CPlugSkel& skel, bool isLeft);

    std::vector<SPlugSkelIkChain> IkChains;
    std::vector<SPlugSkelJointInfo> JointInfos; // one per joint
    std::vector<float> BoneLengths;             // to the parent
    std::vector<u32> IkTargets;                 // the end joint of each chain
    u16 RootJoint = kNoJoint, HeadJoint = kNoJoint;
    std::vector<SPlugSkelLookIKJoint> LookIKJoints;

    bool FootIKEnabled = false;
    float FootIKEndLodZ = 0;
    float FootIkRayStartOffetY = 0.6f;
    float FootIKRayRadius = 0;
    float FootIKRayLen = 0.75f;
    float FootIKSlopeMaxDeg = 30;
    float FootIKTargetConvSpeed = 8;
    float FootIKCenteringHipsElevation = 0.05f;
    float FootIKCenteringCoefMax = 0.8f;
    float FootIKCenteringCoefConvSpeed = 10;
    std::vector<SPlugSkelFoot> Feet;

    std::vector<u32> HandChains;
    std::vector<SPlugSkelHand> Hands;
    u16 LowerJawJoint = kNoJoint, LowerJawHeadJoint = kNoJoint;
    float LowerJawRotMaxAngleDeg = 20;
    GmVec3 LowerJawRotLocalAxis{ 1, 0, 0 };

private:
    void InitJointInfos(const CPlugSkel& skel, const char* upperBody);
    void SetJointRole(const CPlugSkel& skel, const char* joint, EPlugSkelJointRole role);
};
