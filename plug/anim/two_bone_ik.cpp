/*
 * Bends a limb of two bones so that its end reaches a target. SolveTwoBoneIK works on positions
 * alone: it brings the target within reach and picks a place for the middle joint. MoveEndTowards
 * turns these positions into rotations, first of the root and then of the middle joint.
 * ApplyTwoBoneIK uses the present middle joint as the bend point and can set the rotation of the
 * end afterwards.
 */
#include "plug/anim/two_bone_ik.h"

void SIkSolveInfo::Transform(const GmIso4& place)
{
    // The normal is a direction, so it is only rotated. The radius is not changed, so `place` must
    // not scale.
    Circle.Normal.MultMat3(place);
    for (GmVec3* point : { &Circle.Center, &MiddleCandidates[0], &MiddleCandidates[1], &Root, &Middle, &Target,
                           &GivenRoot, &GivenMiddle, &GivenTarget })
        point->MultIso4(place);
}

bool SolveTwoBoneIK(SIkBoneLengths boneLengths, const GmVec3& bendNormal, const GmVec3& root, GmVec3* middle,
                    GmVec3* target, float reachFactor, bool* isClamped, SIkSolveInfo* info)
{
    // Clear resets only the flags. After a failure, the flags and the Given points are current,
    // but the other fields may be left from an earlier solution.
    if (info) {
        info->Clear();
        info->GivenRoot = root;
        info->GivenMiddle = *middle;
        info->GivenTarget = *target;
    }
    const GmVec3 way = *target - root;
    const float distance = Length(way), reach = (boneLengths.Upper + boneLengths.Lower) * reachFactor;
    if (isClamped) *isClamped = distance > reach;
    if (distance < 0.00001f) return false;
    // With bones of 0.5 and 0.4 and a factor of 0.999, the reach is 0.8991, so a target at
    // distance 1.8 is scaled by 0.4995. The target stays moved even if a later step fails.
    if (distance > reach) *target = root + way * (reach / distance);

    GmCircle circle;
    // This is the part of `bendNormal` perpendicular to `way`. For { 2, 0, 0 } and { 1, 0, 1 } it
    // gives { 0, 0, 4 }. If the two are parallel, it is zero and Normalize fails.
    GmVec3 normal = Cross(Cross(way, bendNormal), way), points[2];
    if (!GmSphereSphereIntersect({ root, boneLengths.Upper }, { *target, boneLengths.Lower }, &circle) ||
        !normal.Normalize())
        return false;
    // The middle joint lies where `circle` meets the plane in which the limb bends. This plane leads through the centre
    // of the circle. The points are computed relative to the centre, because rounding errors would otherwise be too
    // large for joints far from the origin.
    const u32 count = GmCirclePlaneIntersect({ {}, circle.Normal, circle.Radius }, { normal, 0 }, points);
    if (count == 0) return false;
    // Back from the centre to the space of the root. The choice below keeps the bend on the side
    // given by `normal`: with the root at the origin, the target at { 2, 0, 0 } and the normal {
    // 0, 0, 1 }, it takes { 1, -1, 0 } and not { 1, 1, 0 }.
    for (GmVec3& point : points) point += circle.Center;
    *middle = points[Dot(Cross(points[0] - root, *target - root), normal) >= 0 ? 0 : 1];
    if (info)
        *info = { true,
                  circle,
                  count,
                  { points[0], points[1] },
                  true,
                  root,
                  *middle,
                  *target,
                  info->GivenRoot,
                  info->GivenMiddle,
                  info->GivenTarget };
    return true;
}

bool SIkLimb::MoveEndTowards(GmVec3 target, GmVec3 bendPoint, SIkSolveInfo* info)
{
    const GmTransQuat root = Parent * Root, middle = root * Middle;
    // The normal of the plane through the root, the bend point and the present end. It vanishes if
    // the three are in line.
    GmVec3 bendNormal = Cross(bendPoint - root.Trans, (middle * End).Trans - root.Trans);
    if (const float squared = SquaredLength(bendNormal); squared > 1e-20f) bendNormal = bendNormal / std::sqrt(squared);
    GmQuat turn;
    // The solver overwrites both copies: `bendPoint` becomes the new place of the middle joint,
    // and `target` the point within reach.
    if (!SolveTwoBoneIK(BoneLengths, bendNormal, root.Trans, &bendPoint, &target, kIkReachFactor, nullptr, info) ||
        !turn.SetFromArcLocal(root, root.Trans, middle.Trans, bendPoint))
        return false;
    Root.Rot = Root.Rot * turn;

    // Turning the root has moved the middle joint and the end, so their places are computed again.
    const GmTransQuat movedMiddle = Parent * Root * Middle;
    if (!turn.SetFromArcLocal(movedMiddle, movedMiddle.Trans, (movedMiddle * End).Trans, target)) return false;
    Middle.Rot = Middle.Rot * turn;
    return true;
}

// `limb` is a copy, but it holds references, so the caller's joints are turned. The end is aligned
// last because its local rotation depends on the new rotations of the other two.
void ApplyTwoBoneIK(SIkLimb limb, const GmTransQuat& target, bool align, SIkSolveInfo* info)
{
    const GmVec3 middle = (limb.Parent * limb.Root * limb.Middle).Trans;
    if (limb.MoveEndTowards(target.Trans, middle, info) && align) limb.SetEndRotation(target.Rot);
}
