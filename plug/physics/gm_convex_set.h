#pragma once

#include "core/gm/gm_box.h"

#include <span>

// A convex body, described by the values that the tests below need. Both bodies of a test must be in the same space.
// The struct does not own its lists, so they must outlive it.
struct SGmConvexSet {
    std::span<const GmVec3> Vertices;
    std::span<const GmVec3> FaceAxes; // face normals of length 1; parallel faces share one; zero vectors are ignored
    std::span<const GmVec3> EdgeAxes; // directions of the edges, of any length
};

class GmConvexBox {
public:
    GmConvexBox(const GmBoxAligned& box, const GmIso4& place);
    operator SGmConvexSet() const { return { m_Vertices, m_Axes, m_Axes }; }

private:
    std::array<GmVec3, 8> m_Vertices;
    std::array<GmVec3, 3> m_Axes;
};

class GmConvexTriangle {
public:
    GmConvexTriangle(const std::array<GmVec3, 3>& vertices, const GmVec3& normal)
        : m_Vertices(vertices), m_Normal{ normal }, m_Edges{ vertices[1] - vertices[0], vertices[2] - vertices[1],
                                                             vertices[0] - vertices[2] }
    {
    }
    operator SGmConvexSet() const { return { m_Vertices, m_Normal, m_Edges }; }

private:
    std::array<GmVec3, 3> m_Vertices;
    std::array<GmVec3, 1> m_Normal;
    std::array<GmVec3, 3> m_Edges;
};

// Returns true if the bodies are nearer to each other than `maxGap`. Then a leaves b when it moves by `depth` along
// `axis`.
bool GmConvexSeparatingAxisTest(const SGmConvexSet& a, const SGmConvexSet& b, float maxGap, GmVec3* axis, float* depth);

// How far the moving body a and the resting body b reach along an axis.
struct SGmSweptAxis {
    GmVec3 Dir;
    float MinA, MaxA, MinB, MaxB;
    float Speed; // how far body a moves along the axis during the step
    // The points of body a that lie farthest down and up the axis. For some axes of a cylinder, both are the middle of
    // the cylinder instead.
    GmVec3 LowestPointOfA, HighestPointOfA;
};

// Collects, axis by axis, during which part of a step a moving body overlaps a resting one. The two bodies only meet if
// they overlap along all axes.
struct SGmSweptOverlap {
    bool Update(const SGmSweptAxis& axis); // returns false only if the bodies never meet

    bool IsFromStart = true;
    // if the bodies overlap at the start: how far body a must move along DepthAxis to leave body b
    float Depth = std::numeric_limits<float>::max();
    GmVec3 DepthAxis;

    float Begin = -std::numeric_limits<float>::max(), End = std::numeric_limits<float>::max();
    GmVec3 Normal; // the normal of the surface where the bodies meet; it points towards body a
    // The point of body a that reaches farthest towards body b, where it is at the start of the step. This point need
    // not touch body b. For some axes of a cylinder, the middle of the cylinder takes its place.
    GmVec3 ForemostPointAtStart;
};

// Finds when body a meets body b if body a goes on with `motionPerStep`. Returns false only if the bodies never meet.
// The bodies only meet during this step if `overlap->Begin` is at most 1 and not above `overlap->End`.
bool GmConvexSweepTest(const SGmConvexSet& a, const SGmConvexSet& b, const GmVec3& motionPerStep,
                       SGmSweptOverlap* overlap);
