#include "core/gm/gm_plane.h"

#include "core/gm/gm_real.h"

bool GmPlane::SetFromPoints(const GmVec3& a, const GmVec3& b, const GmVec3& c)
{
    const GmVec3 across = Cross(b - a, c - a);
    const float squared = SquaredLength(across);
    if (!(squared > 1e-20f)) return false;
    Normal = across / std::sqrt(squared);
    D = -Dot(Normal, a);
    return true;
}

GmPlane& GmPlane::Transform(const GmIso4& place)
{
    Normal.MultMat3(place);
    D -= Dot(Normal, place.Transl);
    return *this;
}

bool GmPlane::IntersectRay(const GmVec3& origin, const GmVec3& dir, float* tOnWholeLine) const
{
    const float slope = Dot(Normal, dir);
    if (!(std::fabs(slope) > 1e-5f)) return false;
    *tOnWholeLine = -GetDistance(origin) / slope;
    return true;
}

bool GmPlane::IntersectPlane(const GmPlane& other, GmLine* line) const
{
    GmVec3 dir = Cross(Normal, other.Normal);
    if (!dir.Normalize()) return false;
    // Looks for the point where the line crosses the plane on which coordinate `i` is 0. This coordinate must clearly
    // change along the line, because a line parallel to the plane never crosses it.
    const u32 i = std::fabs(dir.x) > 0.5f ? 0 : std::fabs(dir.y) > 0.5f ? 1 : 2;
    const u32 j = (i + 1) % 3, k = (i + 2) % 3;
    GmVec3 point;
    if (!GmSolve2x2(&point[j], &point[k], Normal[j], Normal[k], -D, other.Normal[j], other.Normal[k], -other.D))
        return false;
    *line = { point, dir };
    return true;
}

bool GmPlane::IntersectRayPoint(const GmVec3& origin, const GmVec3& dir, GmVec3* pointOnWholeLine) const
{
    float t;
    if (!IntersectRay(origin, dir, &t)) return false;
    *pointOnWholeLine = origin + dir * t;
    return true;
}
