/*
 * Finds closest points and intersections by solving for offsets along unit directions. Where a
 * segment meets a ray or another segment, the endless lines are solved first, then the result is
 * clamped to the ends and solved again from there. Near-parallel directions take a separate path,
 * since the solution divides by the squared sine of the angle between them.
 */
#include "core/gm/gm_distance.h"

#include "core/gm/gm_real.h"

#include <algorithm>

constexpr float kParallel = 0.00001f; // a squared sine, below which directions count as parallel

bool PointsAreNearlyEqual(const GmVec3& a, const GmVec3& b, float tolerance)
{
    return RealsAreNearlyEqual(a.x, b.x, tolerance) && RealsAreNearlyEqual(a.y, b.y, tolerance) &&
           RealsAreNearlyEqual(a.z, b.z, tolerance);
}

float GmLineLineClosest(const GmLine& line, const GmLine& other, GmVec3* onOther)
{
    const GmVec3 toLine = line.Point - other.Point;
    const float cosine = Dot(line.Dir, other.Dir), squaredSine = std::fabs(1 - cosine * cosine);
    const float along = Dot(line.Dir, toLine), alongOther = Dot(other.Dir, toLine);
    *onOther = other.Point;
    // Parallel lines are equally close all along, so this takes other.Point and its projection
    // onto the line.
    if (squaredSine < kParallel) return -along;
    *onOther += other.Dir * ((alongOther - cosine * along) / squaredSine);
    return (cosine * alongOther - along) / squaredSine;
}

float GmRaySegmentClosest(const GmLine& ray, const GmSegment& segment, GmVec3* onSegment)
{
    const float cosine = Dot(ray.Dir, segment.Dir);
    // If ray and segment are parallel, takes the end of the segment that lies further along the ray.
    if (std::fabs(1 - cosine * cosine) < kParallel) {
        *onSegment = segment.Center + segment.Dir * (cosine < 0 ? -segment.HalfLength : segment.HalfLength);
    } else {
        const float onLine = GmLineLineClosest(ray, { segment.Center, segment.Dir }, onSegment);
        *onSegment = GmSegmentClosestPoint(segment, ray.Point + ray.Dir * std::max(onLine, 0.0f));
        // The point found can lie behind the start of the ray. The nearest place on the ray is
        // then ray.Point, so the segment is searched again from there.
        if (GmLineProjectParam(ray, *onSegment) < 0) *onSegment = GmSegmentClosestPoint(segment, ray.Point);
    }
    return std::max(GmLineProjectParam(ray, *onSegment), 0.0f);
}

float GmScreenDistanceSquared(const GmMat4& projection, const GmVec3& a, const GmVec3& b)
{
    // Depth is dropped: points one behind the other in the view are 0 apart.
    const GmVec3 gap = GmVec3().SetProjected(a, projection) - GmVec3().SetProjected(b, projection);
    return gap.x * gap.x + gap.y * gap.y;
}

u32 GmArgMax(std::span<const float> values) { return u32(std::ranges::max_element(values) - values.begin()); }

GmVec3 GmSegmentClosestPoint(const GmSegment& segment, const GmVec3& point)
{
    const float at = Dot(segment.Dir, point - segment.Center);
    return segment.Center + segment.Dir * std::clamp(at, -segment.HalfLength, segment.HalfLength);
}

float GmSegmentSegmentDistanceSquared(const GmSegment& a, const GmSegment& b, float* offsetOnA, float* offsetOnB)
{
    const GmVec3 toA = a.Center - b.Center;
    const float cosine = Dot(a.Dir, b.Dir), alongA = Dot(a.Dir, toA), alongB = Dot(b.Dir, toA);
    const float squaredSine = 1 - cosine * cosine;
    const auto onA = [&](float at) { return std::clamp(at, -a.HalfLength, a.HalfLength); };
    float s = std::fabs(squaredSine) < kParallel ? 0 : onA((cosine * alongB - alongA) / squaredSine);
    const float t = std::clamp(cosine * s + alongB, -b.HalfLength, b.HalfLength);
    // If t was clamped, the first s no longer fits it. With a along x at the origin, b along y at
    // (0, 5, 0) and both half lengths 1, t becomes -1 and the result is 16.
    s = onA(cosine * t - alongA);
    if (offsetOnA) *offsetOnA = s;
    if (offsetOnB) *offsetOnB = t;
    return SquaredLength(toA + a.Dir * s - b.Dir * t);
}

bool GmSphereSphereIntersect(const GmSphere& a, const GmSphere& b, GmCircle* cut)
{
    GmVec3 toB = b.Center - a.Center;
    const float squared = SquaredLength(toB), distance = std::sqrt(squared);
    // along / (2 * distance) is how far the plane of the cut lies from a.Center. Two spheres of
    // radius 5 with centres 8 apart give 4, and a circle of radius 3.
    const float along = squared - b.Radius * b.Radius + a.Radius * a.Radius;
    const float across = 4 * a.Radius * a.Radius * squared - along * along;
    // Spheres with the same centre also give across <= 0, so they return before the division by
    // distance. `cut` then stays unchanged.
    if (!(across > 0) || !toB.Normalize()) return false;
    *cut = { a.Center + toB * (along / (2 * distance)), toB, std::sqrt(across) / (2 * distance) };
    return true;
}

u32 GmCirclePlaneIntersect(const GmCircle& circle, const GmPlane& plane, std::span<GmVec3, 2> points)
{
    GmLine line;
    if (!GmPlane{ circle.Normal, -Dot(circle.Normal, circle.Center) }.IntersectPlane(plane, &line)) return 0;
    const GmVec3 toPoint = line.Point - circle.Center;
    const float middle = -Dot(line.Dir, toPoint);
    // The square of half the chord that the circle cuts from the line; if negative, the line
    // passes outside.
    const float squared = middle * middle - (SquaredLength(toPoint) - circle.Radius * circle.Radius);
    if (!(squared >= 0)) return 0;
    // A chord this short counts as one point, and both entries then hold it.
    const bool isTouching = squared < 0.00001f;
    const float half = isTouching ? 0 : std::sqrt(squared);
    points[0] = line.Point + line.Dir * (middle - half);
    points[1] = line.Point + line.Dir * (middle + half);
    return isTouching ? 1 : 2;
}
