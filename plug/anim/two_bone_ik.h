#pragma once

#include "core/gm/gm_distance.h"

// A limb of two bones reaches for a target: from the hip over the knee to the foot, or from the shoulder to the hand.

// less than 1, because a fully stretched limb loses the side to which it bends
inline constexpr float kIkReachFactor = 0.999f;

// The inputs and the results of one IK solution. No code asks for them so far.
struct SIkSolveInfo {
    bool IsSolved = false;
    GmCircle Circle; // all places that the middle joint could take
    u32 PointCount = 0;
    GmVec3 MiddleCandidates[2]; // where the middle joint can go if it bends in the wanted plane
    bool HasSolvedJoints = false;
    GmVec3 Root, Middle, Target;
    GmVec3 GivenRoot, GivenMiddle, GivenTarget;

    void Clear() { IsSolved = HasSolvedJoints = false; }
    void Transform(const GmIso4& place);
};

struct SIkBoneLengths {
    float Upper = 0, Lower = 0; // the lengths of the two bones
};

// Finds the place of the middle joint. A target further away than `reachFactor` times the length of the limb is moved
// closer. Returns false if the target is at the root or nearer than the limb can fold, or if `bendNormal` gives no
// plane to bend in.
bool SolveTwoBoneIK(SIkBoneLengths boneLengths, const GmVec3& bendNormal, const GmVec3& root, GmVec3* middle,
                    GmVec3* target, float reachFactor, bool* isClamped = nullptr, SIkSolveInfo* info = nullptr);

// The joints of a limb, each in the space of the one before.
struct SIkLimb {
    SIkBoneLengths BoneLengths;
    GmTransQuat Parent; // pose of the root's parent, in the space of the target
    GmTransQuat &Root, &Middle, &End;

    // Turns the root and the middle joint so that the end comes to `target`, or as near as the limb reaches, with the
    // bend on the side of `bendPoint`. Returns false if that is not possible.
    bool MoveEndTowards(GmVec3 target, GmVec3 bendPoint, SIkSolveInfo* info);
    void SetEndRotation(const GmQuat& global) { End.Rot = (Parent.Rot * Root.Rot * Middle.Rot).Conjugate() * global; }
};

// Moves the end of the limb to `target`, or as near as the limb reaches. The limb keeps the side that it bends to, so a
// straight one stays as it is. With `align`, the end also takes the rotation of `target`.
void ApplyTwoBoneIK(SIkLimb limb, const GmTransQuat& target, bool align, SIkSolveInfo* info = nullptr);
