/*
 * Keeps the joints of a pose in two forms, local to the parent and global, and bends limbs by IK.
 * Changes go into Locals, from which Globals is computed again. For a chain whose IK is on,
 * Globals first holds the target of the end joint, so targets must be set before
 * UpdateGlobalsWithIk. Joint limits also work on Locals, and the IK follows them.
 */
#include "plug/anim/anim_pose.h"

#include "core/archive.h"
#include "core/gm/gm_real.h"

#include <algorithm>

float WrapAngle(float angle) { return WrapRealToRange(angle, -kPi, kPi); }

void SPlugAnimPose::InitFromSkel(const CPlugSkel& skel)
{
    Locals = skel.LocalJoints;
    Globals = skel.RefGlobalTransQuats;
    Iks.assign(skel.GetJointCount(), {});
    Tag = -1;
}

void SPlugAnimPose::CopyFrom(const SPlugAnimPose& other, bool withIks)
{
    Locals = other.Locals;
    Globals = other.Globals;
    // Without `withIks` the pose keeps its own switches.
    if (withIks) Iks = other.Iks;
    Tag = other.Tag;
}

bool SPlugAnimPose::Equals(const SPlugAnimPose& other) const
{
    return Locals == other.Locals && Globals == other.Globals && Tag == other.Tag;
}

void SPlugAnimPose::Archive(CClassicArchive& archive)
{
    archive.DoArray(&Iks);
    archive.DoArray(&Locals);
    archive.DoArray(&Globals);
}

// Returns nothing for an incomplete chain, which a file may contain.
static std::optional<SIkLimb> GetLimb(const CPlugSkel& skel, const SPlugSkelIkChain& chain,
                                      std::span<GmTransQuat> locals, std::span<const GmTransQuat> globals)
{
    // The length at a joint is that of the bone leading to it, so the limb takes those of its
    // middle and end joints. The limb refers to the entries of `locals`, and solving it changes
    // them in place.
    const std::vector<float>& lengths = skel.Setup->BoneLengths;
    const auto [root, middle, end] = chain;
    // The highest joint must lie within the shorter list: with 20 lengths and 18 locals, joint 18
    // is refused.
    if (std::max({ root, middle, end }) >= std::min(lengths.size(), locals.size())) return {};
    const u32 parent = skel.JointParentIndexs[root];
    return SIkLimb{ { lengths[middle], lengths[end] },
                    parent == kNoJoint ? GmTransQuat() : globals[parent],
                    locals[root],
                    locals[middle],
                    locals[end] };
}

// Each chain starts from the poses before any IK, so it does not see where another chain has moved its parent.
void SPlugAnimPose::UpdateGlobalsWithIk(const CPlugSkel& skel, SPlugAnimIkState* state)
{
    std::vector<GmTransQuat> unsolved;
    for (u32 i = 0; skel.Setup && i < skel.Setup->IkChains.size(); ++i) {
        const SPlugSkelIkChain& chain = skel.Setup->IkChains[i];
        if (chain.EndJoint >= Iks.size() || !Iks[chain.EndJoint].IkOn) continue;
        // Computed once, before the first chain bends. Globals cannot be used instead, since it
        // holds the targets.
        if (unsolved.empty()) {
            unsolved.resize(Locals.size());
            skel.LocalsToGlobals(Locals, unsolved);
        }
        if (const std::optional<SIkLimb> limb = GetLimb(skel, chain, Locals, unsolved))
            ApplyTwoBoneIK(*limb, Globals[chain.EndJoint], Iks[chain.EndJoint].IkRotate,
                           state && i < state->ChainSolutions.size() ? &state->ChainSolutions[i] : nullptr);
    }
    // Replaces the targets by the poses that the joints really reached. Joints without IK simply
    // follow their local poses.
    UpdateGlobals(skel);
}

void SPlugAnimPose::BendChainTowardPoint(const CPlugSkel& skel, const GmVec3& middleTarget, u32 chainIndex,
                                         bool keepEndRotation, SIkSolveInfo* info)
{
    if (!skel.Setup || chainIndex >= skel.Setup->IkChains.size()) return;
    const SPlugSkelIkChain& chain = skel.Setup->IkChains[chainIndex];
    std::optional<SIkLimb> limb = GetLimb(skel, chain, Locals, Globals);
    // The end's present position is its own target, so only the middle joint swings. The rotation
    // is restored only if the limb could be solved.
    if (limb && limb->MoveEndTowards(Globals[chain.EndJoint].Trans, middleTarget, info) && keepEndRotation)
        limb->SetEndRotation(Globals[chain.EndJoint].Rot);
}

// Most bones lie along the z axis of their joint. The swing turns that axis, and the twist turns the joint about it.
constexpr GmVec3 kBoneAxis{ 0, 0, 1 };
static GmVec3 GetBoneAxis(const GmQuat& rotation) { return GmVec3(kBoneAxis).RotateByQuat(rotation); }

// Splits the rotation into a swing of the bone and a twist about it, and limits the swing first,
// then the twist of what is left.
GmQuat SPlugAnimPose::LimitJointRotation(const CPlugSkel& skel, u32 joint, const GmQuat& rotation, float weight) const
{
    const u32 stdJoint = skel.Setup ? skel.Setup->FindStdJoint(joint) : kStdJointCount;
    if (weight == 0 || stdJoint == kStdJointCount || skel.Setup->JointLimits.empty()) return rotation;
    const SPlugSkelJointLimit& limit = skel.Setup->JointLimits[stdJoint];
    // The swing is measured from the rest rotation turned by RefRot, not from the rest rotation
    // itself.
    const GmQuat rest = skel.LocalJoints[joint].Rot, middle = limit.RefRot * rest;
    GmQuat limited = rotation;

    const float swing = GetBoneAxis(middle).GetSignedAngleAroundY(GetBoneAxis(rotation));
    const bool swingsTooFar = limit.SwingMax < std::fabs(swing);
    // Goes only part of the way from the middle: with a limit of 0.9 and a swing of 1.2, three
    // quarters of it.
    if (swingsTooFar) limited.Slerp(middle, rotation, limit.SwingMax / std::fabs(swing));

    GmVec3 twistAxis;
    // The shortest turn that brings the bone axis to its place has no twist, so what remains after
    // undoing it is the twist. Wrapping makes an angle of 5 into about -1.28, which is then
    // compared by its size.
    const GmQuat untwisted = GmQuat().SetFromTwoVectors(kBoneAxis, GetBoneAxis(limited));
    const float twist = WrapAngle((untwisted.Conjugate() * limited).Normalize().GetAxisAngle(&twistAxis));
    const bool twistsTooFar = limit.TwistMax < std::fabs(twist);
    constexpr float kLiftedThigh = 1.4f; // radians; a thigh that swings further to one side may twist without a limit
    const bool isLifted =
        stdJoint == kStdLeftThigh ? swing > kLiftedThigh : stdJoint == kStdRightThigh && swing < -kLiftedThigh;
    if (twistsTooFar && !isLifted) limited = GmQuat().Slerp(untwisted, limited, limit.TwistMax / std::fabs(twist));

    // An allowed rotation is returned as it came, without the rounding of a Slerp.
    if (!swingsTooFar && !twistsTooFar) return rotation;
    // If the upper spine joint is beyond its own limits, it turns like the lower spine joint.
    if (const u16 spine = skel.Setup->StdJoints[kStdSpine]; stdJoint == kStdSpine1 && spine != kNoJoint)
        limited = skel.LocalJoints[spine].Rot.Conjugate() * Locals[spine].Rot * rest;
    return GmQuat().Slerp(rotation, limited, weight);
}

void SPlugAnimPose::ApplyJointLimits(const CPlugSkel& skel, float weight)
{
    // The upper spine joint may read Locals of the lower one, which is already limited if its
    // index is smaller.
    for (u32 joint = 0; joint < skel.GetJointCount(); ++joint)
        Locals[joint].Rot = LimitJointRotation(skel, joint, Locals[joint].Rot, weight);
    UpdateGlobalsWithIk(skel);
}
