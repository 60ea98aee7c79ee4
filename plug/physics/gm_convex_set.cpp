#include "plug/physics/gm_convex_set.h"

#include <algorithm>

GmConvexBox::GmConvexBox(const GmBoxAligned& box, const GmIso4& place)
    : m_Axes{ place.GetAxisX(), place.GetAxisY(), place.GetAxisZ() }
{
    const GmVec3 center = GmVec3(box.Center).MultIso4(place);
    const GmVec3 x = m_Axes[0] * box.HalfDiag.x, y = m_Axes[1] * box.HalfDiag.y, z = m_Axes[2] * box.HalfDiag.z;
    for (u32 k = 0; k < 8; ++k) m_Vertices[k] = center + (k & 4 ? x : -x) + (k & 2 ? y : -y) + (k & 1 ? z : -z);
}

// Returns whether the test passes for all axes that may separate the two bodies.
template <class T> static bool PassesAllAxes(const SGmConvexSet& a, const SGmConvexSet& b, const T& test)
{
    // an axis whose squared length is not above this has no direction, for example that of a triangle without area
    constexpr float kWithoutDirection = 1e-10f;
    for (const std::span<const GmVec3> axes : { a.FaceAxes, b.FaceAxes })
        for (const GmVec3& axis : axes)
            if (SquaredLength(axis) > kWithoutDirection && !test(axis)) return false;
    for (const GmVec3& edge : a.EdgeAxes)
        for (const GmVec3& other : b.EdgeAxes) {
            GmVec3 axis = Cross(edge, other);
            if (axis.Normalize() && !test(axis)) return false;
        }
    return true;
}

namespace {
struct SReach {
    float Min = std::numeric_limits<float>::max(), Max = -std::numeric_limits<float>::max();
    GmVec3 Lowest, Highest;

    SReach(std::span<const GmVec3> vertices, const GmVec3& axis)
    {
        for (const GmVec3& vertex : vertices) {
            const float at = Dot(axis, vertex);
            if (at < Min) Min = at, Lowest = vertex;
            if (at > Max) Max = at, Highest = vertex;
        }
    }
};
} // namespace

bool GmConvexSeparatingAxisTest(const SGmConvexSet& a, const SGmConvexSet& b, float maxGap, GmVec3* axis, float* depth)
{
    *depth = std::numeric_limits<float>::max();
    return PassesAllAxes(a, b, [&](const GmVec3& dir) {
        const SReach ofA(a.Vertices, dir), ofB(b.Vertices, dir);
        const float minA = ofA.Min - maxGap, maxA = ofA.Max + maxGap;
        if (ofB.Min > maxA || minA > ofB.Max) return false;
        const float along = ofB.Max - minA, against = maxA - ofB.Min;
        if (std::min(along, against) < *depth) {
            *depth = std::min(along, against);
            *axis = along <= against ? dir : -dir;
        }
        return true;
    });
}

bool SGmSweptOverlap::Update(const SGmSweptAxis& axis)
{
    constexpr float kStill = 0.00001f;
    const float speed = axis.Speed;
    // How far body a has to move along or against the axis to leave body b. The number is below 0 if a lies outside b
    // on that side.
    const float along = axis.MaxB - axis.MinA, against = axis.MaxA - axis.MinB;
    const auto begin = [&](float time, const GmVec3& normal, const GmVec3& point) {
        if (time <= Begin) return true;
        Begin = time;
        Normal = normal;
        ForemostPointAtStart = point;
        return Begin <= End;
    };

    if (against < 0) { // along the axis, b lies ahead of a, with a gap between them
        IsFromStart = false;
        if (speed < kStill) return false;
        End = std::min(End, along / speed);
        return begin(-against / speed, -axis.Dir, axis.HighestPointOfA);
    }
    if (along < 0) { // along the axis, b lies behind a, with a gap between them
        IsFromStart = false;
        if (speed > -kStill) return false;
        End = std::min(End, -against / speed);
        return begin(along / speed, axis.Dir, axis.LowestPointOfA);
    }
    const bool isAlong = along <= against; // body a leaves body b on the shorter way: along the axis, or against it
    const GmVec3 out = isAlong ? axis.Dir : -axis.Dir;
    if (std::min(along, against) < Depth) {
        Depth = std::min(along, against);
        DepthAxis = out;
    }
    if (std::fabs(speed) < kStill) return true;
    End = std::min(End, speed > 0 ? along / speed : -against / speed);
    const bool isLeaving = isAlong == (speed > 0);
    return isLeaving || begin(0, out, isAlong ? axis.LowestPointOfA : axis.HighestPointOfA);
}

bool GmConvexSweepTest(const SGmConvexSet& a, const SGmConvexSet& b, const GmVec3& motionPerStep,
                       SGmSweptOverlap* overlap)
{
    return PassesAllAxes(a, b, [&](const GmVec3& dir) {
        const SReach ofA(a.Vertices, dir), ofB(b.Vertices, dir);
        return overlap->Update(
            { dir, ofA.Min, ofA.Max, ofB.Min, ofB.Max, Dot(dir, motionPerStep), ofA.Lowest, ofA.Highest });
    });
}
