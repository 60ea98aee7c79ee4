/*
 * Rebuilds a rig as the standard humanoid while keeping the positions of its joints. The rig's
 * names are first matched to standard joints, and the positions are gathered in a pose indexed by
 * standard joint. The pose derives new axes from the directions between joints, so the ancestors
 * are checked before it turns anything. The joints are then added in standard order, and the index
 * tables between rig and result come from the same pass. Sockets follow once the joints have their
 * final axes.
 */
#include "plug/anim/std_skel.h"

#include "core/text/format.h"

#include <algorithm>

namespace {

// The standard joints at the places where a rig has them. A joint that TurnJoints does not turn keeps the axes of the
// world, as the hips, the head, the jaw and the toes do.
class CStdPose {
public:
    CStdPose() { Sources.fill(kNoJoint); }

    bool Has(u32 joint) const { return Sources[joint] != kNoJoint; }
    void TurnJoints();

    // For each standard joint, its index in the rig, or kNoJoint.
    std::array<u16, kStdJointCount> Sources;
    std::array<GmIso4, kStdJointCount> Places;

private:
    GmVec3 GetBone(u32 joint) const;
    // Replaces only the matrix part, so the position taken from the rig stays.
    void SetRotation(u32 joint, const GmMat3& rotation) { static_cast<GmMat3&>(Places[joint]) = rotation; }
    void AlignParentsToBones(std::initializer_list<u32> joints, const GmVec3& side);
    void TurnHand(u32 hand, float thumbSide);
};

// The direction from the parent to a joint.
GmVec3 CStdPose::GetBone(u32 joint) const
{
    // Needs a joint that has a parent, with both of them in the rig. Only positions are read, so
    // turning joints does not change the result.
    GmVec3 bone = Places[joint].Transl - Places[kStdJoints[joint].Parent].Transl;
    bone.Normalize();
    return bone;
}

// The up axis is perpendicular to both the bone and `side`. For a bone straight down, { 0, -1, 0
// }, and the side { 1, 0, 0 }, it is { 0, 0, 1 }.
void CStdPose::AlignParentsToBones(std::initializer_list<u32> joints, const GmVec3& side)
{
    for (const u32 joint : joints) {
        if (!Has(joint)) continue;
        const GmVec3 bone = GetBone(joint);
        SetRotation(kStdJoints[joint].Parent, GmMat3().SetFromDirUp(bone, Cross(bone, side)));
    }
}

// Gives the hand the axes of its forearm. Each joint of a finger points to the next one. The last joint points in the
// same direction as the one before it.
void CStdPose::TurnHand(u32 hand, float thumbSide)
{
    if (!Has(hand)) return;
    // The hand must be turned before its fingers, which take their up axes from it.
    SetRotation(hand, Places[kStdJoints[hand].Parent]);
    for (u32 finger = 0; finger < kStdFingerCount; ++finger) {
        const GmVec3 up = finger == 0 ? Places[hand].GetAxisX() * thumbSide : Places[hand].GetAxisY();
        const u32 first = hand + 1 + finger * kStdJointsPerFinger;
        // The second pass overwrites the middle joint, which leaves the last joint with the
        // direction of the bone that leads to it. A finger that has only its first joint is not
        // turned.
        for (u32 joint = first + 1; joint < first + kStdJointsPerFinger && Has(joint); ++joint)
            for (const u32 turned : { joint - 1, joint })
                SetRotation(turned, GmMat3().SetFromDirUp(GetBone(joint), up));
    }
}

void CStdPose::TurnJoints()
{
    AlignParentsToBones({ kStdLeftCalf, kStdLeftFoot, kStdRightCalf, kStdRightFoot }, { 1, 0, 0 });
    // Feet get the axes of a calf that hangs straight down, however the rig's feet point. If a
    // foot is missing, the rotation goes to an entry that is skipped later.
    for (const u32 foot : { kStdLeftFoot, kStdRightFoot })
        SetRotation(foot, GmMat3().SetFromDirUp({ 0, -1, 0 }, { 0, 0, 1 }));
    AlignParentsToBones({ kStdSpine1, kStdNeck, kStdHead }, { 1, 0, 0 });
    AlignParentsToBones({ kStdLeftArm, kStdLeftForeArm, kStdLeftHand }, { 0, 0, -1 });
    // The opposite side makes up for the opposite direction of the arm: { 1, 0, 0 } on the left
    // and { -1, 0, 0 } on the right both give the up axis { 0, 1, 0 }.
    AlignParentsToBones({ kStdRightArm, kStdRightForeArm, kStdRightHand }, { 0, 0, 1 });
    // Hands copy the rotation of their parents, so the arms have to be aligned first.
    TurnHand(kStdLeftHand, -1);
    TurnHand(kStdRightHand, 1);
}

// Finds the standard joint for each joint of the rig. Returns false if some joints have none; `error` then names the
// last such joint.
bool MatchJoints(const CPlugSkel& source, EStdJointNaming naming, std::vector<u32>* matches, CFastString* error)
{
    const auto column = naming == EStdJointNaming::Biped ? &SPlugStdJoint::BipedName : &SPlugStdJoint::HumanoidName;
    bool areAllKnown = true;
    for (const CMwId& id : source.JointNames) {
        const CFastString name = id.GetText();
        // An unknown name gives kStdJointCount, the distance to the end of the table.
        matches->push_back(u32(std::ranges::find(kStdJoints, name, column) - kStdJoints.begin()));
        if (matches->back() < kStdJointCount) continue;
        *error = Format("Error : biped joint \" %s \" unhandled in TavokSkel.\r\n", name.c_str());
        areAllKnown = false;
    }
    return areAllKnown;
}

bool CheckAncestors(const CStdPose& pose, CFastString* error)
{
    bool areAllThere = true;
    for (u32 joint = 0; joint < kStdJointCount; ++joint) {
        // Climbs until a joint is missing or the top is passed. If the walk stops at the joint
        // itself, the rig simply lacks that joint, which is allowed.
        u32 missing = joint;
        while (missing != kNoJoint && pose.Has(missing)) missing = kStdJoints[missing].Parent;
        if (missing == joint || missing == kNoJoint) continue;
        *error = Format("Error : humano joint \"%s\" has unavaible ancestor \"%s\".\r\n", kStdJoints[joint].Name,
                        kStdJoints[missing].Name);
        areAllThere = false;
    }
    return areAllThere;
}

void CopySockets(const CPlugSkel& source, std::span<const u32> sourceToTarget, CPlugSkel& target)
{
    for (auto [name, joint, place] : source.Sockets) {
        if (joint == kNoJoint) continue;
        const u32 newJoint = sourceToTarget[joint];
        // Goes from the old joint's space to global space and from there into the new joint's
        // space. The socket stays where it was although the joint's axes have changed.
        place.MultLeft(source.RefGlobalJoints[joint]).MultLeftInverse(target.RefGlobalJoints[newJoint]);
        target.Sockets.push_back({ name, u16(newJoint), place });
    }
}

} // namespace

CMwNodRef<CPlugSkel> ConvertToStdSkel(const CPlugSkel& source, EStdJointNaming naming, CFastString* error)
{
    std::vector<u32> sourceToStd;
    // An empty rig leaves `error` untouched.
    if (!MatchJoints(source, naming, &sourceToStd, error) || sourceToStd.empty()) return {};
    CStdPose pose;
    for (u32 i = 0; i < sourceToStd.size(); ++i) {
        pose.Sources[sourceToStd[i]] = u16(i);
        // Only the position is taken over; the rig's own axes are dropped.
        pose.Places[sourceToStd[i]].Transl = source.RefGlobalJoints[i].Transl;
    }
    if (!CheckAncestors(pose, error)) return {};
    pose.TurnJoints();

    const CMwNodRef<CPlugSkel> skel(new CPlugSkel);
    std::array<u16, kStdJointCount> stdToTarget{};
    std::vector<u32> sourceToTarget, targetToSource;
    for (u32 joint = 0; joint < kStdJointCount; ++joint) {
        if (!pose.Has(joint)) continue;
        // Parents must come before their children in kStdJoints, or this would read an entry that
        // is not filled yet. Missing joints leave no gaps: if only joint 4 is missing, joint 5
        // becomes joint 4 of the result.
        const u16 parent = joint == kStdHips ? kNoJoint : stdToTarget[kStdJoints[joint].Parent];
        stdToTarget[joint] = skel->AddJoint(CMwId(kStdJoints[joint].Name), parent, pose.Places[joint]);
        targetToSource.push_back(pose.Sources[joint]);
    }
    for (const u32 joint : sourceToStd) sourceToTarget.push_back(stdToTarget[joint]);
    CopySockets(source, sourceToTarget, *skel);
    skel->UpdateDerived();
    skel->SetRetarget(source, std::move(sourceToTarget), std::move(targetToSource));
    skel->Setup = CPlugSkelSetup::CreateStd(*skel);
    return skel;
}
