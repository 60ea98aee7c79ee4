#pragma once

#include "core/gm/gm.h"

struct GmLine {
    GmVec3 Point, Dir;
};

// The points with Normal p + D = 0. The planes that bound a view have normals that point out of it.
struct GmPlane {
    GmVec3 Normal;
    float D = 0;

    bool SetFromPoints(const GmVec3& a, const GmVec3& b, const GmVec3& c); // returns false for points in a line
    GmPlane& Transform(const GmIso4& place);

    float GetDistance(const GmVec3& point) const { return Dot(Normal, point) + D; }
    // `tOnWholeLine` gets a negative value if the line crosses the plane behind `origin`.
    bool IntersectRay(const GmVec3& origin, const GmVec3& dir, float* tOnWholeLine) const;
    bool IntersectRayPoint(const GmVec3& origin, const GmVec3& dir, GmVec3* pointOnWholeLine) const;
    bool IntersectPlane(const GmPlane& other, GmLine* line) const;

    bool operator==(const GmPlane&) const = default;
};
static_assert(sizeof(GmPlane) == 16);
