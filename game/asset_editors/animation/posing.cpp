#include "game/asset_editors/animation/posing.h"

#include "core/gm/gm_distance.h"

#include <algorithm>

void CAnimPosing::Begin(CPlugSkel& skel, const SPlugAnimPose& pose, std::vector<u32> joints, FFindContact findContact)
{
    constexpr float kFootLift = 0.03f; // in metres: at first, each foot is held this much higher than it stood
    m_Skel = &skel;
    m_Start = m_Pose = pose;
    m_Joints = std::move(joints);
    std::erase_if(m_Joints, [&](u32 joint) { return joint >= skel.GetJointCount(); });
    m_FindContact = std::move(findContact);
    m_LastTriedContact = m_FindContact ? m_FindContact(pose) : SBodyContact();
    m_AcceptedWay = {};
    m_AcceptedTurn = {};
    for (u32 limb = 0; limb < kLimbCount; ++limb) {
        const u16 end = GetJoint(kLimbEnds[limb]);
        if (end == kNoJoint) continue;
        m_Targets[limb] = pose.Globals[end];
        if (limb < 2) m_Targets[limb].Trans.y += kFootLift;
    }
}

void CAnimPosing::BeginMove(CPlugSkel& skel, const SPlugAnimPose& pose, std::vector<u32> joints,
                            FFindContact findContact)
{
    Begin(skel, pose, std::move(joints), std::move(findContact));
    WallsHoldLimbs = m_FindContact && !m_LastTriedContact.IsTouching;
}

void CAnimPosing::BeginTurn(CPlugSkel& skel, const SPlugAnimPose& pose, std::vector<u32> joints,
                            FFindContact findContact)
{
    Begin(skel, pose, std::move(joints), std::move(findContact));
    WallsHoldLimbs &= bool(m_FindContact);
}

bool CAnimPosing::IsSelected(u16 joint) const { return std::ranges::find(m_Joints, joint) != m_Joints.end(); }

// Makes a change to the pose. If `WallsHoldLimbs` is set and the pose touches a wall, tries again with those limbs held
// that touch it. If that does not help either, makes the last successful change once more, with all limbs held.
template <class Change, class Make> void CAnimPosing::Try(Change change, Change& accepted, const Make& make)
{
    constexpr u32 kMaxFailures = 2;
    constexpr bool isMove = std::is_same_v<Change, GmVec3>;
    u32 failures = 0;
    for (bool isSecond = false;; isSecond = true) {
        const bool isLast = failures > kMaxFailures;
        SPlugAnimPose pose = m_Start;
        const bool keepsEndRotations = make(isLast ? accepted : change, pose);
        if (WallsHoldLimbs) HoldLimbs(pose, isLast, keepsEndRotations);
        pose.UpdateGlobalsWithIk(*m_Skel);
        m_Pose = std::move(pose);
        if (isLast) return;
        m_LastTriedContact = m_FindContact ? m_FindContact(m_Pose) : SBodyContact();
        if (WallsHoldLimbs && m_LastTriedContact.IsTouching) {
            ++failures;
            continue;
        }
        if (WallsHoldLimbs) {
            accepted = change;
            UpdateTargets(isMove);
        } else if (isMove && m_FindContact && !m_LastTriedContact.IsTouching) {
            WallsHoldLimbs = true;
        }
        if (isSecond) return;
    }
}

void CAnimPosing::Move(const GmVec3& way, bool keepsEndRotations)
{
    if (!m_Skel) return;
    Try(way, m_AcceptedWay, [&](const GmVec3& tried, SPlugAnimPose& pose) {
        bool keeps = keepsEndRotations;
        MoveJoints(pose, tried, keeps);
        BendSpine(pose, tried);
        return keeps;
    });
}

void CAnimPosing::MoveJoints(SPlugAnimPose& pose, const GmVec3& way, bool& keepsEndRotations) const
{
    using enum EPlugSkelJointRole;
    for (const u32 joint : m_Joints) {
        const bool hasInfo = m_Skel->Setup && joint < m_Skel->Setup->JointInfos.size();
        const SPlugSkelJointInfo info = hasInfo ? m_Skel->Setup->JointInfos[joint] : SPlugSkelJointInfo();
        const u16 end = m_Skel->GetIkChainEnd(joint);
        const bool isLocked = end != kNoJoint && m_Start.Iks[end].IkRotate;
        if (end != kNoJoint) pose.Iks[end] = { true, isLocked || keepsEndRotations };

        if (info.Role == Root) {
            pose.Locals[joint].Trans = m_Start.Locals[joint].Trans + way;
        } else if ((info.Role == HeadChain || info.Role == LimbChain) && end != kNoJoint) {
            keepsEndRotations |= isLocked;
            const u16 middle = m_Skel->Setup->IkChains[u32(info.ChainIndex)].MidJoint;
            if (middle == kNoJoint) continue; // this arm, leg or neck has no joint in its middle that could bend
            pose.BendChainTowardPoint(*m_Skel, m_Start.Globals[middle].Trans + way, u32(info.ChainIndex),
                                      keepsEndRotations);
            pose.UpdateGlobals(*m_Skel);
        } else {
            pose.Globals[joint].Trans = m_Start.Globals[joint].Trans + way;
        }
    }
}

// A hand that is dragged far takes the upper body along.
void CAnimPosing::BendSpine(SPlugAnimPose& pose, const GmVec3& way) const
{
    constexpr float kReach = 1, kStiffness = 1.5f;
    const u16 hips = GetJoint(kStdHips), spines[] = { GetJoint(kStdSpine), GetJoint(kStdSpine1) };
    const u16 left = GetJoint(kStdLeftHand), right = GetJoint(kStdRightHand);
    const bool isLeft = left != kNoJoint && IsSelected(left), isRight = right != kNoJoint && IsSelected(right);
    if ((!isLeft && !isRight) || std::max({ hips, spines[0], spines[1] }) == kNoJoint) return;

    const GmVec3 ofHips = RotateByInverseQuat(way, m_Start.Globals[hips].Rot);
    GmVec3 ofSpine = ofHips;
    for (const u16 spine : spines) ofSpine.RotateByQuat(m_Start.Globals[spine].Rot);
    for (const u16 spine : spines) ofSpine = RotateByInverseQuat(ofSpine, m_Skel->RefGlobalTransQuats[spine].Rot);
    const auto getExcess = [&](float x) { return std::clamp(x - std::clamp(x, -kReach, kReach), -1.f, 1.f); };
    const float stiffness = isRight ? kStiffness : -kStiffness;
    const GmQuat bend = GmQuat().SetFromEuler(0, 0, getExcess(ofHips.z) / stiffness) *
                        GmQuat().SetFromEuler(getExcess(ofHips.y) / stiffness, 0, 0) *
                        GmQuat().SetFromEuler(getExcess(ofSpine.x) / kStiffness, 0, 0);
    for (const u16 spine : spines) pose.Locals[spine].Rot = pose.Locals[spine].Rot * bend;
}

void CAnimPosing::HoldLimbs(SPlugAnimPose& pose, bool holdsAll, bool keepsEndRotations) const
{
    for (u32 limb = 0; limb < kLimbCount; ++limb) {
        const u16 end = GetJoint(kLimbEnds[limb]);
        if (end == kNoJoint) continue;
        if (holdsAll || m_LastTriedContact.Limbs[limb]) {
            pose.Iks[end] = { true, true };
            pose.Globals[end] = m_Targets[limb];
        } else if (IsSelected(end)) {
            pose.Iks[end].IkOn = true;
            if (keepsEndRotations) pose.Iks[end].IkRotate = true;
        }
    }
}

// Notes where the ends of the limbs are now, for HoldLimbs. During a move, a pinned limb keeps its former target unless
// its end or its first joint is dragged.
void CAnimPosing::UpdateTargets(bool isMove)
{
    for (u32 limb = 0; limb < kLimbCount; ++limb) {
        const u16 end = GetJoint(kLimbEnds[limb]);
        if (end == kNoJoint) continue;
        const u16 middle = u16(m_Skel->JointParentIndexs[end]);
        const u16 root = middle == kNoJoint ? kNoJoint : u16(m_Skel->JointParentIndexs[middle]);
        const bool isDragged = IsSelected(end) || (root != kNoJoint && IsSelected(root));
        if (!isMove || isDragged || !m_Pose.Iks[end].IkOn) m_Targets[limb] = m_Pose.Globals[end];
    }
}

// Turning.

template <class Make> void CAnimPosing::TryTurn(const GmQuat& turn, const Make& getLocal)
{
    if (!m_Skel) return;
    Try(turn, m_AcceptedTurn, [&](const GmQuat& tried, SPlugAnimPose& pose) {
        for (const u32 joint : m_Joints) {
            if (const u16 end = m_Skel->GetIkChainEnd(joint); end != kNoJoint) pose.Iks[end] = {};
            pose.Locals[joint].Rot = getLocal(joint, tried).Normalize();
        }
        return false;
    });
}

void CAnimPosing::Turn(const GmQuat& turn)
{
    TryTurn(turn, [&](u32 joint, const GmQuat& tried) { return m_Start.Locals[joint].Rot * tried; });
}

void CAnimPosing::TurnGlobally(const GmQuat& turn, const GmQuat& place)
{
    TryTurn(turn, [&](u32 joint, const GmQuat& tried) {
        const u32 parent = m_Skel->JointParentIndexs[joint];
        const GmQuat frame = parent == kNoJoint ? place : place * m_Start.Globals[parent].Rot;
        return frame.Conjugate() * tried * frame * m_Start.Locals[joint].Rot;
    });
}

GmQuat GetTurnOfDrag(const SPlugSkelBoneRule& rule, const GmVec3& drag, const GmVec3& view, bool isRoot, bool* isGlobal)
{
    GmVec3 angles;
    // CodeA of `rule` says which angle a drag to the side changes, and CodeB which one a drag up or down changes.
    // `codes` has, for each angle, the code that names it, or 0.
    s8 codes[3] = {};
    for (const auto& [code, way] : { std::pair(rule.CodeA, drag.x), { rule.CodeB, drag.y } }) {
        const u32 axis = u32(std::abs(code)) - 1;
        if (axis > 2) continue;
        codes[axis] = code;
        angles[axis] = code < 0 ? way : -way;
    }
    // Adapts the angles to the side from which the user looks, so that the joint goes along with the pointer.
    const GmVec3 sizes = Abs(view);
    const u32 across = GmArgMax({ &sizes.x, 3 });
    const bool isFromFront = across == 2 || (across == 1 && sizes.z > sizes.x);
    const auto exchange = [&] {
        if (!codes[0] || !codes[1]) return;
        angles = codes[1] < 0 ? GmVec3{ -angles.y, angles.x, angles.z } : GmVec3{ angles.y, -angles.x, angles.z };
    };
    if (rule.Option != 0) {
        if (across == 0) exchange();
        if ((isFromFront ? view.z : view.x) > 0) angles = { -angles.x, -angles.y, angles.z };
        if (across == 1 && !isFromFront) exchange();
    } else if (view.z > 0 && isFromFront) {
        angles = { -angles.x, angles.y, -angles.z };
    }

    if (isRoot) { // the hips turn either about the upright axis alone, or about the two others
        if (across == 2) angles = { angles.x, 0, angles.y };
        *isGlobal = std::fabs(angles.x) >= std::max(std::fabs(angles.y), std::fabs(angles.z));
        angles = *isGlobal ? GmVec3{ angles.x, 0, 0 } : GmVec3{ 0, angles.y, angles.z };
    }
    return GmQuat().SetFromEuler(angles.x, angles.y, angles.z);
}
