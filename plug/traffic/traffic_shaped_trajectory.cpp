/*
 * Finds the pose at a distance along a chain of points, blending between the two neighbours.
 */
#include "plug/traffic/traffic_shaped_trajectory.h"

#include "core/gm/gm_real.h"

// clang-format off
MW_CLASS_TABLE(CPlugTrafficShapedTrajectory) = {
    .ClassId = 0x090DD000,
    .Factory = MwNew<CPlugTrafficShapedTrajectory>,
    .Members = {
        FIELD(Closed, .Access = kRead),
        VALUE(u32, PointsCount, .Access = kRead, GET(GetPointsCount)),
        VALUE(u32, AllocatedSize, .Access = kRead, GET(GetAllocatedSize)),
        VALUE(float, Length, .Access = kRead, GET(GetLength)),
    },
};
// clang-format on

// Blends two turns the short way round. A quaternion and its negative are the same turn.
static GmQuat Blend(const GmQuat& a, GmQuat b, float factor)
{
    if (!(a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z > 0)) b = { -b.w, -b.x, -b.y, -b.z };
    // A straight blend shortens the quaternion, so it is brought back to length 1.
    return GmQuat().SetLerp(a, b, factor).Normalize();
}

float CPlugTrafficShapedTrajectory::GetLength() const
{
    if (Points.empty()) return 0;
    const float last = Points.back().Distance;
    // The way back to the first point has no stored distance and is taken to be as long as the
    // last stretch: 0, 10, 20 gives 30.
    return Closed && Points.size() > 1 ? 2 * last - Points.end()[-2].Distance : last;
}

GmTransQuat CPlugTrafficShapedTrajectory::GetLocationAt(float distance, u32* cursor) const
{
    if (Points.empty()) return {};
    const u32 last = GetPointsCount() - 1;
    distance = ClampReal(distance, Points[0].Distance, GetLength());
    u32& at = *cursor;
    // The search resumes at the caller's cursor, which suits rising distances. A cursor out of
    // range or too far along starts over.
    if (at > last || Points[at].Distance >= distance) at = 0;
    while (at < last && Points[at + 1].Distance < distance) ++at;

    const SPoint &from = Points[at], &to = Points[at < last ? at + 1 : 0];
    const float step = (at < last ? to.Distance : GetLength()) - from.Distance;
    // Points at the same distance would divide by zero. On the closed example, 25 gives (25 - 20)
    // / 10 = 0.5, halfway from last to first.
    const float factor = step > 0 ? (distance - from.Distance) / step : 0;
    return { Blend(from.Pose.Rot, to.Pose.Rot, factor), from.Pose.Trans * (1 - factor) + to.Pose.Trans * factor };
}
