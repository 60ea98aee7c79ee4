#pragma once

#include "core/gm/gm.h"

#include <span>

// Turns and places of textures and other flat things, with the conventions of GmMat3 and GmIso4.
struct GmMat2 {
    float RotL1C1 = 1, RotL2C1 = 0;
    float RotL1C2 = 0, RotL2C2 = 1;

    GmMat2& SetRotation(float clockwiseAngle);
    GmMat2& Rotate(float counterClockwiseAngle); // turns further
    GmMat2& SetMult(const GmMat2& first, const GmMat2& next);
    GmMat2& Mult(const GmMat2& next) { return SetMult(*this, next); }
    GmMat2& Transpose();

    bool operator==(const GmMat2&) const = default;
};

struct GmIso3 : GmMat2 {
    GmVec2 Transl;

    GmIso3& SetMult(const GmIso3& first, const GmIso3& next);
    GmIso3& Mult(const GmIso3& next) { return SetMult(*this, next); }
    GmIso3& MultInverse(const GmIso3& newOrigin) { return SetMult(*this, GmIso3(newOrigin).Invert()); }
    GmIso3& Invert();

    bool operator==(const GmIso3&) const = default;
};
static_assert(sizeof(GmMat2) == 16 && sizeof(GmIso3) == 24);
template <> inline constexpr EMwParam ParamKind<GmIso3> = EMwParam::Iso3;

struct GmScaleOffset2;

struct GmRect {
    float XMin = 0, YMin = 0, XMax = 0, YMax = 0;

    GmVec2 GetCenter() const { return GmVec2{ XMin + XMax, YMin + YMax } * 0.5f; }
    GmVec2 GetSize() const { return { XMax - XMin, YMax - YMin }; }
    GmRect& Map(const GmScaleOffset2& map);
    // sets a part of `frame`: in `part`, the edges of `frame` lie at -1 and 1
    GmRect& SetFromUnit(const GmRect& frame, const GmRect& part);

    // Edges belong to the rectangle.
    bool Overlaps(const GmRect& other) const;
    bool IntersectsSegment(GmVec2 a, GmVec2 b) const;
    // The point p0 + u (p1 - p0) + v (p2 - p0), at which a triangle meets the rectangle. If the triangle contains the
    // centre of the rectangle, the point is this centre. Otherwise it is the point nearest to the centre on the
    // triangle's first edge that meets the rectangle.
    struct STriangleOverlap {
        bool IsCenterInside = false;
        float u = 0, v = 0;
    };
    bool IntersectsTriangle(GmVec2 p0, GmVec2 p1, GmVec2 p2, STriangleOverlap* overlap) const;

    bool operator==(const GmRect&) const = default;
};
static_assert(sizeof(GmRect) == 16);
template <> inline constexpr EMwParam ParamKind<GmRect> = EMwParam::Vec4;

// Scales x and y, then moves them.
struct GmScaleOffset2 {
    GmVec2 Scale{ 1, 1 }, Offset;

    GmScaleOffset2& SetFromRect(const GmRect& target); // maps -1 to 1 onto `target`
    GmScaleOffset2& SetFromRects(const GmRect& from, const GmRect& to);
    GmScaleOffset2& SetConcat(const GmScaleOffset2& a, const GmScaleOffset2& b); // applies a, then b
    GmScaleOffset2& PreConcat(const GmScaleOffset2& other) { return SetConcat(other, *this); }
    GmScaleOffset2& Invert();

    GmVec2 Map(GmVec2 p) const { return { p.x * Scale.x + Offset.x, p.y * Scale.y + Offset.y }; }
    bool operator==(const GmScaleOffset2&) const = default;
};

// Solves point = p0 + u (p1 - p0) + v (p2 - p0). Returns true if the point lies in the triangle, and false for a
// triangle without area.
bool GmPointInTriangle2(GmVec2 p0, GmVec2 p1, GmVec2 p2, GmVec2 point, float* u, float* v);
// Finds the point a + t (b - a) that is nearest to `point`. The found point may lie beyond `a` or `b`, where `t` is
// below 0 or above 1. Returns false if `a` and `b` are too close to each other, compared with the distance of `point`.
bool GmProjectOnSegment2(GmVec2 a, GmVec2 b, GmVec2 point, float* t);
float GmPolygonArea2(std::span<const GmVec2> points); // returns a negative area if the points are listed clockwise

// Spreads the points evenly over the unit disk, from its centre to its edge. Returns false, and sets no point, for more
// than 212 points.
bool GmDiskSamples(std::span<GmVec2> points);
