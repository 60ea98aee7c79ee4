#pragma once

#include "core/gm/gm_plane.h"

#include <span>

// Distances and intersections of simple shapes. Directions and normals are of length 1.

struct GmSegment {
    GmVec3 Center, Dir;
    float HalfLength = 0;
};
struct GmSphere {
    GmVec3 Center;
    float Radius = 0;
};
struct GmCircle {
    GmVec3 Center, Normal;
    float Radius = 0;
};

// Compares each axis by RealsAreNearlyEqual.
bool PointsAreNearlyEqual(const GmVec3& a, const GmVec3& b, float tolerance = 1e-5f);

// A place on a line is given as a number: how many times Dir it lies from Point.
inline float GmLineProjectParam(const GmLine& line, const GmVec3& point) { return Dot(line.Dir, point - line.Point); }
// Return the place on the line or ray that comes closest to the other line or to the segment. `onOther` and `onSegment`
// get the closest point of that line or segment.
float GmLineLineClosest(const GmLine& line, const GmLine& other, GmVec3* onOther);
float GmRaySegmentClosest(const GmLine& ray, const GmSegment& segment, GmVec3* onSegment);
float GmScreenDistanceSquared(const GmMat4& projection, const GmVec3& a, const GmVec3& b);
u32 GmArgMax(std::span<const float> values); // index of the largest value, the first of several; 0 for an empty list

GmVec3 GmSegmentClosestPoint(const GmSegment& segment, const GmVec3& point);
// The closest points are a.Center + offsetOnA * a.Dir and b.Center + offsetOnB * b.Dir.
float GmSegmentSegmentDistanceSquared(const GmSegment& a, const GmSegment& b, float* offsetOnA = nullptr,
                                      float* offsetOnB = nullptr);
// Returns false if the surfaces of the spheres only touch, or do not meet.
bool GmSphereSphereIntersect(const GmSphere& a, const GmSphere& b, GmCircle* cut);
// Finds the points in which the circle meets the plane. Returns how many there are, or 0 if the circle lies in the
// plane.
u32 GmCirclePlaneIntersect(const GmCircle& circle, const GmPlane& plane, std::span<GmVec3, 2> points);
