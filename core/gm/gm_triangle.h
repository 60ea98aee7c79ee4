#pragma once

#include "core/gm/gm.h"

// Where a ray meets the triangle: origin + t dir = (1 - u - v) p0 + u p1 + v p2. t may be negative.
struct GmTriangleHit {
    float u = 0, v = 0, t = 0;
};
// Return false if the ray misses the triangle. GmIntersectRayTriangle also returns false if the ray comes from behind:
// in the direction of Cross(p1 - p0, p2 - p0).
bool GmIntersectRayTriangle(const GmVec3& origin, const GmVec3& dir, const GmVec3& p0, const GmVec3& p1,
                            const GmVec3& p2, GmTriangleHit* hitOnWholeLine);
bool GmIntersectRayTriangleTwoSided(const GmVec3& origin, const GmVec3& dir, const GmVec3& p0, const GmVec3& p1,
                                    const GmVec3& p2, GmTriangleHit* hitOnWholeLine);

template <class V> V GmTriangleInterpolate(const V& p0, const V& p1, const V& p2, float u, float v)
{
    return p0 * (1 - u - v) + p1 * u + p2 * v;
}

// How the position changes along the texture's u and v: the tangents of a triangle, not normalised.
struct GmUvGradients {
    GmVec3 AlongU, AlongV;
    bool IsCounterClockwise = true; // the corners run counter-clockwise in the texture
};
// Returns false, with gradients of 0, if the triangle has no area in the texture.
bool GmTriangleUvGradients(const std::array<GmVec3, 3>& positions, const std::array<GmVec2, 3>& uvs,
                           GmUvGradients* gradients);
