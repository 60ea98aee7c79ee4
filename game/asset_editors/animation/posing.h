#pragma once

#include "plug/anim/anim_pose.h"

#include <functional>

// The limbs that can be held in place: left leg, right leg, left arm, right arm.
inline constexpr u32 kLimbCount = 4;
inline constexpr u32 kLimbEnds[kLimbCount] = { kStdLeftFoot, kStdRightFoot, kStdLeftHand, kStdRightHand };

// Whether a pose touches static objects, such as walls and the ground, and with which limbs.
struct SBodyContact {
    bool IsTouching = false;
    std::array<bool, kLimbCount> Limbs = {};
};

// Poses a character by a drag of some of its joints. Pinned limbs stay where they are unless they are dragged. While
// WallsHoldLimbs is set, walls hold the limbs that run into them, and a body that cannot go further stays in the last
// pose that was possible. Move, Turn and TurnGlobally take the whole change since the drag began, not only the last
// step. The way of Move is in the space of the character.
class CAnimPosing {
public:
    using FFindContact = std::function<SBodyContact(const SPlugAnimPose&)>;

    // `findContact` finds the limbs that touch a wall; without `findContact`, there are no walls. BeginMove sets
    // WallsHoldLimbs if there are walls and the body touches none yet, and otherwise clears it. BeginTurn clears
    // WallsHoldLimbs if there are no walls, and otherwise leaves it as it is.
    void BeginMove(CPlugSkel& skel, const SPlugAnimPose& pose, std::vector<u32> joints, FFindContact findContact);
    void BeginTurn(CPlugSkel& skel, const SPlugAnimPose& pose, std::vector<u32> joints, FFindContact findContact);
    void Move(const GmVec3& way, bool keepsEndRotations);
    // Turn rotates each dragged joint about its own axes. TurnGlobally rotates the dragged joints about the axes of the
    // world, in which `place` is the character's rotation.
    void Turn(const GmQuat& turn);
    void TurnGlobally(const GmQuat& turn, const GmQuat& place);

    const SPlugAnimPose& GetPose() const { return m_Pose; }
    const SPlugAnimPose& GetStart() const { return m_Start; }
    bool WallsHoldLimbs = true;

private:
    void Begin(CPlugSkel& skel, const SPlugAnimPose& pose, std::vector<u32> joints, FFindContact findContact);
    template <class Change, class Make> void Try(Change change, Change& accepted, const Make& make);
    template <class Make> void TryTurn(const GmQuat& turn, const Make& getLocal);
    void MoveJoints(SPlugAnimPose& pose, const GmVec3& way, bool& keepsEndRotations) const;
    void BendSpine(SPlugAnimPose& pose, const GmVec3& way) const;
    void HoldLimbs(SPlugAnimPose& pose, bool holdsAll, bool keepsEndRotations) const;
    void UpdateTargets(bool isMove);
    bool IsSelected(u16 joint) const;
    u16 GetJoint(u32 stdJoint) const { return m_Skel->Setup ? m_Skel->Setup->StdJoints[stdJoint] : kNoJoint; }

    CMwNodRef<CPlugSkel> m_Skel;
    std::vector<u32> m_Joints;
    FFindContact m_FindContact;
    SPlugAnimPose m_Start, m_Pose;
    std::array<GmTransQuat, kLimbCount> m_Targets;
    SBodyContact m_LastTriedContact; // the contact of the pose that was tried last
    GmVec3 m_AcceptedWay;
    GmQuat m_AcceptedTurn;
};

// Returns how a joint turns for a drag across the view, by the `rule` of its bone. `view` is the direction of the view
// in the space of the hips. For the root joint, the drag also decides `isGlobal`: whether the joint turns about the
// axes of the world.
GmQuat GetTurnOfDrag(const SPlugSkelBoneRule& rule, const GmVec3& drag, const GmVec3& view, bool isRoot,
                     bool* isGlobal);
