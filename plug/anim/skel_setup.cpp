/*
 * Describes what the joints of a skeleton are for: roles, three-joint IK chains, feet, hands and
 * joints that turn to look. A setup is either created from known joint names or read along with
 * its skeleton. In both cases chains come first, because feet and hands refer to them by index.
 * Joints are stored as indices, so a setup fits only the skeleton it was made for, and bone
 * lengths have to be renewed when the joints or their reference pose change.
 */
#include "plug/anim/skel_setup.h"

#include "core/archive.h"
#include "plug/anim/skel.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugSkelSetup) = {
    .ClassId = 0x090C8000,
    .Factory = MwNew<CPlugSkelSetup>,
    .Members = {
        FIELD(LowerJawRotMaxAngleDeg),
        FIELD(LowerJawRotLocalAxis),
        FIELD(FootIKEnabled),
        FIELD_AS(FootIKEndLodZ, FootIKConfig.FootIKEndLodZ),
        FIELD_AS(FootIkRayStartOffetY, FootIKConfig.FootIkRayStartOffetY),
        FIELD_AS(FootIKRayRadius, FootIKConfig.FootIKRayRadius),
        FIELD_AS(FootIKRayLen, FootIKConfig.FootIKRayLen),
        FIELD_AS(FootIKSlopeMaxDeg, FootIKConfig.FootIKSlopeMaxDeg, SET(SetFootIKSlopeMaxDeg)),
        FIELD_AS(FootIKTargetConvSpeed, FootIKConfig.FootIKTargetConvSpeed),
        FIELD_AS(FootIKCenteringHipsElevation, FootIKConfig.FootIKCenteringHipsElevation),
        FIELD_AS(FootIKCenteringCoefMax, FootIKConfig.FootIKCenteringCoefMax),
        FIELD_AS(FootIKCenteringCoefConvSpeed, FootIKConfig.FootIKCenteringCoefConvSpeed),
        METHOD(EdBuildPhysicalBonesSample),
    },
};
// clang-format on

using enum EPlugSkelJointRole;

// Has to run after each change of the angle, as SetFootIKSlopeMaxDeg does. An angle of 60 degrees
// gives a SlopeCos of 0.5 and a SlopeSin of about 0.87.
void SPlugSkelFootIKConfig::UpdateSlope()
{
    const float angle = FootIKSlopeMaxDeg * kPi / 180;
    SlopeCos = std::cos(angle);
    SlopeSin = std::sin(angle);
}

void CPlugSkelSetup::SetFootIKSlopeMaxDeg(float degrees)
{
    FootIKConfig.FootIKSlopeMaxDeg = degrees;
    FootIKConfig.UpdateSlope();
}

CMwNodRef<CPlugSkelSetup> CPlugSkelSetup::CopyWithoutFootIKAndPhysics() const
{
    const CMwNodRef<CPlugSkelSetup> copy(new CPlugSkelSetup);
    // Assigns only the SPlugSkelCopiedSetup part. Members outside that base keep the values of a
    // new setup.
    static_cast<SPlugSkelCopiedSetup&>(*copy) = *this;
    return copy;
}

// Passes kNoJoint through, so that calls can be chained past a root.
static u16 FindParent(const CPlugSkel& skel, u16 joint)
{
    return joint == kNoJoint ? kNoJoint : u16(skel.JointParentIndexs[joint]);
}

CMwNodRef<CPlugSkelSetup> CPlugSkelSetup::CreateStd(const CPlugSkel& skel)
{
    CMwNodRef<CPlugSkelSetup> setup(new CPlugSkelSetup);
    // Sizes JointInfos, which SetJointRole indexes, and so has to come first.
    setup->InitJointInfos(skel, "Spine");
    // The order of these calls numbers the chains. If all joints exist, the head gets chain 0 here
    // and the limbs 1 to 4, while Create3dsMaxBiped gives the limbs 0 to 3 and the head 4.
    setup->SetJointRole(skel, "Head", Head);
    for (const char* end : { "RightFoot", "LeftFoot", "RightHand", "LeftHand" })
        setup->SetJointRole(skel, end, LimbEnd);
    setup->SetJointRole(skel, "Hips", Root);
    setup->LowerJawJoint = skel.GetJointIndex("LowerJaw");
    setup->RootJoint = skel.GetJointIndex("Hips");
    setup->HeadJoint = skel.GetJointIndex("Head");
    // Comes after the roles are set, because a joint with the role Root gets no bone length.
    setup->UpdateBoneLengths(skel);
    return setup;
}

CMwNodRef<CPlugSkelSetup> CPlugSkelSetup::Create3dsMaxBiped(const CPlugSkel& skel)
{
    CMwNodRef<CPlugSkelSetup> setup(new CPlugSkelSetup);
    setup->InitJointInfos(skel, "Bip01 Spine1");
    for (const char* end : { "Bip01 R Foot", "Bip01 L Foot", "Bip01 R Hand", "Bip01 L Hand" })
        setup->SetJointRole(skel, end, LimbEnd);
    setup->SetJointRole(skel, "Bip01 Head", Head);
    setup->SetJointRole(skel, "Bip01 Pelvis", Root);
    setup->LowerJawJoint = skel.GetJointIndex("LowerJaw");
    setup->UpdateBoneLengths(skel);
    return setup;
}

void CPlugSkelSetup::InitJointInfos(const CPlugSkel& skel, const char* upperBody)
{
    JointInfos.resize(skel.GetJointCount());
    // If no joint is called `upperBody`, no joint counts as upper body.
    const std::vector<bool> isUpperBody = skel.FindSubtree(CMwId(upperBody));
    for (u32 i = 0; i < JointInfos.size(); ++i) JointInfos[i].IsUpperBody = isUpperBody[i];
}

// Head and LimbEnd build a whole chain from the joint and the two above it; other roles mark only
// the joint. Names that the skeleton lacks are ignored, so callers can try each name.
void CPlugSkelSetup::SetJointRole(const CPlugSkel& skel, const char* name, EPlugSkelJointRole role)
{
    const u16 joint = skel.GetJointIndex(name);
    if (joint == kNoJoint) return;
    if (role != Head && role != LimbEnd) {
        JointInfos[joint].Role = role;
        JointInfos[joint].ChainIndex = -1;
        return;
    }
    const u16 mid = FindParent(skel, joint), root = FindParent(skel, mid);
    // A chain needs two joints above its end, and neither may have a role yet. Otherwise nothing
    // is changed.
    if (root == kNoJoint || JointInfos[root].Role != None || JointInfos[mid].Role != None) return;
    // The index that the chain will have once it is appended below. TargetIndex is taken from
    // IkTargets in the same way.
    const s32 chain = s32(IkChains.size());
    for (u16 inner : { root, mid }) {
        JointInfos[inner].Role = role == Head ? HeadChain : LimbChain;
        JointInfos[inner].ChainIndex = chain;
    }
    JointInfos[joint].Role = role;
    JointInfos[joint].ChainIndex = chain;
    JointInfos[joint].TargetIndex = s32(IkTargets.size());
    IkChains.push_back({ root, mid, joint });
    IkTargets.push_back(joint);
}

void CPlugSkelSetup::UpdateBoneLengths(const CPlugSkel& skel)
{
    BoneLengths.assign(JointInfos.size(), 0);
    // JointInfos may differ in length from the joint list, for example after AddJoint, so only the
    // common part is measured. Entries without a bone length stay 0.
    for (u32 i = 0; i < std::min(JointInfos.size(), size_t(skel.GetJointCount())); ++i) {
        const u32 parent = skel.JointParentIndexs[i];
        JointInfos[i].HasBoneLength = parent != kNoJoint && JointInfos[i].Role != Root;
        if (JointInfos[i].HasBoneLength)
            BoneLengths[i] = Length(skel.RefGlobalJoints[i].Transl - skel.RefGlobalJoints[parent].Transl);
    }
}

static u32 FindChain(const CPlugSkelSetup& setup, u16 end)
{
    // A chain read from a file may have kNoJoint as its end, so a missing joint must not be
    // searched for. The number of chains stands for "not found".
    if (end == kNoJoint) return u32(setup.IkChains.size());
    return u32(std::ranges::find(setup.IkChains, end, &SPlugSkelIkChain::EndJoint) - setup.IkChains.begin());
}

bool CPlugSkelSetup::AddFoot(const CPlugSkel& skel, const char* name)
{
    const u16 foot = skel.GetJointIndex(name);
    const u32 chain = FindChain(*this, foot);
    // Takes the first child of the foot as its toe. If the foot is missing, this finds a root
    // instead, but the chain test below then already fails.
    const auto toe = std::ranges::find(skel.JointParentIndexs, foot);
    if (chain == IkChains.size() || toe == skel.JointParentIndexs.end() || Feet.size() == kMaxFeet) return false;
    const GmIso4& place = skel.RefGlobalJoints[foot];
    // Moves a point down to height 0 in the reference pose and then expresses it in the space of
    // the foot joint.
    const auto onGround = [&](GmVec3 point) {
        point.y = 0;
        return point.InverseTransform(place);
    };
    const GmVec3 toePoint = skel.RefGlobalJoints[size_t(toe - skel.JointParentIndexs.begin())].Transl;
    Feet.push_back({ chain, onGround(place.Transl), onGround(toePoint) });
    return true;
}

bool CPlugSkelSetup::AddHand(const CPlugSkel& skel, const char* name)
{
    const u32 chain = FindChain(*this, skel.GetJointIndex(name));
    if (chain == IkChains.size() || HandChains.size() == kMaxHands) return false;
    HandChains.push_back(chain);
    return true;
}

// Works from names alone and needs no IK chain, unlike AddHand.
bool CPlugSkelSetup::AddHandFingers(const CPlugSkel& skel, bool isLeft)
{
    const u32 first = isLeft ? kStdLeftHand : kStdRightHand;
    SPlugSkelHand hand{ skel.GetJointIndex(kStdJoints[first].Name), {} };
    if (hand.HandJoint == kNoJoint) return false;
    for (u32 finger = 0; finger < hand.Fingers.size(); ++finger)
        for (u32 i = 0; i < kStdJointsPerFinger; ++i) {
            // In the table, the hand is followed by its fingers, with kStdJointsPerFinger entries
            // each. The first joint of finger 1 is thus at first + 1 + kStdJointsPerFinger.
            const u16 joint = skel.GetJointIndex(kStdJoints[first + 1 + finger * kStdJointsPerFinger + i].Name);
            // A finger ends at its first missing joint, so its list has no gaps but may be empty.
            if (joint == kNoJoint) break;
            hand.Fingers[finger].push_back(joint);
        }
    Hands.push_back(std::move(hand));
    return true;
}

// Older files hold joints in 32 bits.
static void DoJoint(const CPlugSkel& skel, CClassicArchive& archive, u16* joint, u32 version)
{
    skel.DoCheckedJointIndex(archive, joint);
    // The upper half is kNoJoint for a missing joint and otherwise 0. On reading it is dropped, as
    // the lower half already tells both cases apart.
    u16 highHalf = *joint == kNoJoint ? kNoJoint : 0;
    if (version < 12) archive.DoNat16(&highHalf);
}

void CPlugSkelSetup::ArchiveWithSkel(const CPlugSkel& skel, CClassicArchive& archive, u32 version)
{
    u32 unused = 0;
    // The smallest size of a chain: three joints of 2 bytes, or of 4 bytes before version 12.
    archive.DoCount(&IkChains, version >= 12 ? 6 : 12);
    for (SPlugSkelIkChain& chain : IkChains)
        for (u16* joint : { &chain.RootJoint, &chain.MidJoint, &chain.EndJoint })
            DoJoint(skel, archive, joint, version);
    archive.DoArray(&JointInfos);
    if (version < 11) archive.DoNat32(&unused);
    if (version >= 3) archive.DoArray(&IkTargets);
    if (version >= 5) DoJoint(skel, archive, &LowerJawJoint, version);
    if (version >= 7 && version <= 10) archive.DoNat32(&unused);
    if (version >= 8) DoJoint(skel, archive, &RootJoint, version);
    if (version >= 8 && version <= 10) archive.DoNat32(&unused);
    // What follows is not in the file but found again by joint names on each reading. It needs the
    // chains from above and the global reference poses, which ArchiveBody has read before.
    if (archive.IsWriting) return;

    // Files before version 8 do not hold this joint.
    if (version < 8) RootJoint = skel.GetJointIndex("Hips");
    FootIKEnabled = true;
    for (const char* foot : { "LeftFoot", "RightFoot" }) AddFoot(skel, foot);
    for (const char* hand : { "LeftHand", "RightHand" }) AddHand(skel, hand);
    for (bool isLeft : { true, false }) AddHandFingers(skel, isLeft);
    HeadJoint = LowerJawHeadJoint = skel.GetJointIndex("Head");
    const u16 spine = skel.GetJointIndex("Spine");
    if (spine != kNoJoint) LookIKJoints.push_back({ spine, 0, 90, 0.3f, 0, 50, 0.2f });
    if (HeadJoint != kNoJoint) LookIKJoints.push_back({ HeadJoint, 0, 45, 1, 0, 40, 1 });
}
