#include "core/gm/gm_triangle.h"

// The method of Moeller and Trumbore. `u` and `v` are compared with `det` before they are divided by it, so that a ray
// that misses needs no division.
static bool IntersectFacing(const GmVec3& origin, const GmVec3& dir, const GmVec3& p0, const GmVec3& p1,
                            const GmVec3& p2, bool twoSided, GmTriangleHit* hit)
{
    const GmVec3 e1 = p1 - p0, e2 = p2 - p0, p = Cross(dir, e2);
    // `signedDet`, divided by the lengths of `dir` and of the normal, is the sine of the angle between ray and
    // triangle.
    const float signedDet = Dot(p, e1);
    if (!(signedDet * signedDet >= 1e-5f * SquaredLength(Cross(e1, e2)) * SquaredLength(dir)) || signedDet == 0)
        return false;
    if (signedDet < 0 && !twoSided) return false;
    const float side = signedDet < 0 ? -1.0f : 1.0f, det = signedDet * side;
    const GmVec3 s = (origin - p0) * side, q = Cross(s, e1);
    const float u = Dot(p, s), v = Dot(dir, q);
    if (!(u >= 0 && u <= det && v >= 0 && u + v <= det)) return false;
    *hit = { u / det, v / det, Dot(e2, q) / det };
    return true;
}

bool GmIntersectRayTriangle(const GmVec3& origin, const GmVec3& dir, const GmVec3& p0, const GmVec3& p1,
                            const GmVec3& p2, GmTriangleHit* hitOnWholeLine)
{
    return IntersectFacing(origin, dir, p0, p1, p2, false, hitOnWholeLine);
}

bool GmIntersectRayTriangleTwoSided(const GmVec3& origin, const GmVec3& dir, const GmVec3& p0, const GmVec3& p1,
                                    const GmVec3& p2, GmTriangleHit* hitOnWholeLine)
{
    return IntersectFacing(origin, dir, p0, p1, p2, true, hitOnWholeLine);
}

bool GmTriangleUvGradients(const std::array<GmVec3, 3>& positions, const std::array<GmVec2, 3>& uvs,
                           GmUvGradients* gradients)
{
    // Begins at each corner in turn, because rounding can make `det` too small at one corner, but not at another.
    for (u32 a = 0; a < 3; ++a) {
        const u32 b = (a + 1) % 3, c = (a + 2) % 3;
        const GmVec3 e1 = positions[b] - positions[a], e2 = positions[c] - positions[a];
        const GmVec2 t1 = uvs[b] - uvs[a], t2 = uvs[c] - uvs[a];
        const float det = t2.y * t1.x - t2.x * t1.y;
        *gradients = { {}, {}, det >= 0 };
        if (!(std::fabs(det) > 1e-10f)) continue;
        gradients->AlongU = (e1 * t2.y - e2 * t1.y) / det;
        gradients->AlongV = (e2 * t1.x - e1 * t2.x) / det;
        return true;
    }
    return false;
}
