/*
 * Splits a direction and a side vector into yaw, pitch and roll, and builds a rotation from such
 * angles. A direction without length becomes three angles of -1, which GetRotation turns into
 * zeros.
 */
#include "core/gm/gm_angles.h"

#include "core/gm/gm_distance.h"
#include "core/gm/gm_real.h"

float ClampedAsin(float x) { return std::fabs(x) > 0.999999f ? std::copysign(kPi / 2, x) : std::asin(x); }

GmMat3 SYawPitchRoll::GetRotation() const
{
    if (Yaw < 0 || Pitch < 0 || Roll < 0) return GmMat3().Scale(0);
    return GmMat3().RotateZ(Roll).RotateX(Pitch).RotateY(Yaw);
}

SYawPitchRoll GetYawPitchRollFromDirSide(const GmVec3& dir, const GmVec3& side)
{
    if (PointsAreNearlyEqual(dir, {})) return { -1, -1, -1 };
    GmVec3 ahead{ dir.x, 0, dir.z };
    ahead.Normalize();
    const GmVec3 levelSide{ ahead.z, 0, -ahead.x };
    // An arc cosine ends at half a turn, so the sign of another coordinate selects the second
    // half: `ahead` = (-0.6, 0, 0.8) gives a yaw of 2 pi - 0.64 = 5.64.
    const auto angle = [](float cosine, bool isPastHalfTurn) {
        return isPastHalfTurn ? 2 * kPi - AcosClamped(cosine) : AcosClamped(cosine);
    };
    return { angle(ahead.z, ahead.x < 0), angle(Dot(ahead, dir), dir.y > 0), angle(Dot(side, levelSide), side.y < 0) };
}
