#pragma once

#include "core/gm/gm_distance.h"

// A limb of two bones reaches for a target: from the hip over the knee to the foot, or from the shoulder to the hand.

inline constexpr float kIkReachFactor = 0.999f; // a limb that is stretched all the way forgets how it bends

// What a solve went through, for editors to show.
struct SIkSolveInfo {
    bool IsSolved = false;
    GmCircle Circle; // all places that the middle joint could take
    u32 PointCount = 0;
    GmVec3 Points[2]; // those of them that lie in the plane of the bend
    bool HasInputs = false;
    GmVec3 Root, Middle, Target;
    GmVec3 GivenRoot, GivenMiddle, GivenTarget;

    void Clear() { IsSolved = HasInputs = false; }
    void Transform(const GmIso4& place);
};

struct SIkBones {
    float Upper = 0, Lower = 0; // lengths
};

// Finds the place of the middle joint. A target beyond that part of the limb's length is pulled in. False when the
// limb cannot fold so far, or when the normal tells no plane to bend in.
bool SolveTwoBoneIK(SIkBones bones, const GmVec3& bendNormal, const GmVec3& root, GmVec3* middle, GmVec3* target,
                    float reachFactor, bool* isClamped = nullptr, SIkSolveInfo* info = nullptr);

// The joints of a limb, each in the space of the one before.
struct SIkLimb {
    SIkBones Bones;
    GmTransQuat Parent; // of the root, in the space of the target
    GmTransQuat &Root, &Middle, &End;

    // Turns the root and the middle so that the end comes to the target, with the bend on the side of a point. Nothing
    // changes where that is not possible.
    bool Reach(GmVec3 target, GmVec3 bendPoint, SIkSolveInfo* info);
    void SetEndRotation(const GmQuat& global) { End.Rot = (Parent.Rot * Root.Rot * Middle.Rot).Conjugate() * global; }
};

// The limb keeps the side that it bends to, so a straight one stays as it is. Aligned, its end turns like the target.
void ApplyTwoBoneIK(SIkLimb limb, const GmTransQuat& target, bool align, SIkSolveInfo* info = nullptr);
