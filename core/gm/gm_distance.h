#pragma once

#include "core/gm/gm_plane.h"

#include <span>

// Distances and cuts of simple shapes. Directions and normals are of length 1.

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

bool PointsAreNearlyEqual(const GmVec3& a, const GmVec3& b, float tolerance = 1e-5f); // as reals, axis by axis

// Places on a line are given as multiples of its direction, from its point on.
inline float GmLineProjectParam(const GmLine& line, const GmVec3& point) { return Dot(line.Dir, point - line.Point); }
// Both give the place on the first where the two are closest, and that point of the second.
float GmLineLineClosest(const GmLine& line, const GmLine& other, GmVec3* onOther);
float GmRaySegmentClosest(const GmLine& ray, const GmSegment& segment, GmVec3* onSegment);
float GmScreenDistanceSquared(const GmMat4& projection, const GmVec3& a, const GmVec3& b);
u32 GmArgMax(std::span<const float> values); // the first of the largest; 0 for none

GmVec3 GmSegmentClosestPoint(const GmSegment& segment, const GmVec3& point);
// The closest points lie at Center + at * Dir.
float GmSegmentSegmentDistanceSquared(const GmSegment& a, const GmSegment& b, float* atA = nullptr,
                                      float* atB = nullptr);
bool GmSphereSphereIntersect(const GmSphere& a, const GmSphere& b, GmCircle* cut); // false for those that only touch
u32 GmCirclePlaneIntersect(const GmCircle& circle, const GmPlane& plane, std::span<GmVec3, 2> points); // how many
