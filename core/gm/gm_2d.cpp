/*
 * Maps, measures and tests flat shapes, with points as row vectors. A GmScaleOffset2 made from a
 * rectangle maps the square from -1 to 1 onto it, which is how SetFromUnit places a part in a
 * frame. The tests build on each other: IntersectsTriangle tries the centre, then each edge with
 * IntersectsSegment, which starts with the box test of Overlaps.
 */
#include "core/gm/gm_2d.h"

#include "core/gm/gm_real.h"

#include <algorithm>

GmVec2& GmVec2::MultMat2(const GmMat2& rot)
{
    return *this = { x * rot.RotL1C1 + y * rot.RotL2C1, x * rot.RotL1C2 + y * rot.RotL2C2 };
}

GmVec2& GmVec2::MultIso3(const GmIso3& place) { return *this = MultMat2(place) + place.Transl; }

GmMat2& GmMat2::SetRotation(float clockwiseAngle)
{
    const float c = std::cos(clockwiseAngle), s = std::sin(clockwiseAngle);
    // The members are listed column by column, so row 1 is (c, -s), and a quarter turn takes (1,
    // 0) to (0, -1).
    return *this = { c, s, -s, c };
}

GmMat2& GmMat2::Rotate(float counterClockwiseAngle) { return Mult(GmMat2().SetRotation(-counterClockwiseAngle)); }

GmMat2& GmMat2::SetMult(const GmMat2& first, const GmMat2& next)
{
    return *this = { first.RotL1C1 * next.RotL1C1 + first.RotL1C2 * next.RotL2C1,
                     first.RotL2C1 * next.RotL1C1 + first.RotL2C2 * next.RotL2C1,
                     first.RotL1C1 * next.RotL1C2 + first.RotL1C2 * next.RotL2C2,
                     first.RotL2C1 * next.RotL1C2 + first.RotL2C2 * next.RotL2C2 };
}

GmMat2& GmMat2::Transpose()
{
    std::swap(RotL2C1, RotL1C2);
    return *this;
}

GmIso3& GmIso3::SetMult(const GmIso3& first, const GmIso3& next)
{
    // Needs the turn of `next` before SetMult overwrites it, as `next` may be *this.
    const GmVec2 transl = GmVec2(first.Transl).MultIso3(next);
    GmMat2::SetMult(first, next);
    Transl = transl;
    return *this;
}

GmIso3& GmIso3::Invert()
{
    Transpose();
    Transl = (Transl * -1).MultMat2(*this);
    return *this;
}

GmIso4& GmIso4::SetFromIso3(const GmIso3& place)
{
    return *this = { { place.RotL1C1, place.RotL2C1, 0, place.RotL1C2, place.RotL2C2, 0, 0, 0, 1 },
                     { place.Transl.x, place.Transl.y, 0 } };
}

GmRect& GmRect::Map(const GmScaleOffset2& map)
{
    // Each minimum stays below its maximum only if the scales are positive.
    const GmVec2 min = map.Map({ XMin, YMin }), max = map.Map({ XMax, YMax });
    return *this = { min.x, min.y, max.x, max.y };
}

GmRect& GmRect::SetFromUnit(const GmRect& frame, const GmRect& part)
{
    // In a frame from 0 to 10, the part from 0 to 1 becomes 5 to 10. `frame` must be another
    // object, as *this is overwritten before `frame` is read.
    return (*this = part).Map(GmScaleOffset2().SetFromRect(frame));
}

bool GmRect::Overlaps(const GmRect& other) const
{
    return other.XMin <= XMax && other.XMax >= XMin && other.YMin <= YMax && other.YMax >= YMin;
}

bool GmRect::IntersectsSegment(GmVec2 a, GmVec2 b) const
{
    if (!Overlaps({ std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y) })) return false;
    // The box around the segment overlaps the rectangle. So the segment meets the rectangle, unless all corners lie on
    // the same side of the segment's line.
    const GmVec2 along = b - a;
    const auto side = [&](float x, float y) { return along.x * (y - a.y) - along.y * (x - a.x); };
    const auto [least, most] = std::minmax({ side(XMin, YMin), side(XMax, YMin), side(XMin, YMax), side(XMax, YMax) });
    // A corner on the line gives 0 and counts as a hit. If a equals b, all corners give 0, so the
    // box test alone decides.
    return least <= 0 && most >= 0;
}

bool GmRect::IntersectsTriangle(GmVec2 p0, GmVec2 p1, GmVec2 p2, STriangleOverlap* overlap) const
{
    const GmVec2 center = GetCenter();
    float u = 0, v = 0;
    if (GmPointInTriangle2(p0, p1, p2, center, &u, &v)) {
        *overlap = { true, u, v };
        return true;
    }
    // The projection can lie beyond an end, hence the clamp. If the ends coincide, t stays 0.
    const auto nearest = [center](GmVec2 a, GmVec2 b) {
        float t = 0;
        GmProjectOnSegment2(a, b, center, &t);
        return ClampReal(t, 0, 1);
    };
    // A triangle that overlaps the rectangle but not its centre has an edge that meets the
    // rectangle. The numbers stored are the weights of p1 and p2: a quarter of the way from p2 to
    // p1 gives 0.25 and 0.75.
    if (IntersectsSegment(p0, p1))
        *overlap = { false, nearest(p0, p1), 0 };
    else if (IntersectsSegment(p2, p1)) {
        const float t = nearest(p2, p1);
        *overlap = { false, t, 1 - t };
    } else if (IntersectsSegment(p0, p2))
        *overlap = { false, 0, nearest(p0, p2) };
    else
        return false;
    return true;
}

GmScaleOffset2& GmScaleOffset2::SetFromRect(const GmRect& target)
{
    return *this = { target.GetSize() * 0.5f, target.GetCenter() };
}

GmScaleOffset2& GmScaleOffset2::SetFromRects(const GmRect& from, const GmRect& to)
{
    const GmVec2 center = from.GetCenter(), size = from.GetSize(), toCenter = to.GetCenter(), toSize = to.GetSize();
    // From 0..2 to 10..20, the scale is 5 and the offset 15 - 5 * 1 = 10. `from` needs a width and
    // a height, which are divisors here.
    Scale = { toSize.x / size.x, toSize.y / size.y };
    Offset = { toCenter.x - Scale.x * center.x, toCenter.y - Scale.y * center.y };
    return *this;
}

GmScaleOffset2& GmScaleOffset2::SetConcat(const GmScaleOffset2& a, const GmScaleOffset2& b)
{
    // Applies a, then b, so the offset of a passes through b.
    return *this = { { a.Scale.x * b.Scale.x, a.Scale.y * b.Scale.y }, b.Map(a.Offset) };
}

GmScaleOffset2& GmScaleOffset2::Invert()
{
    return *this = { { 1 / Scale.x, 1 / Scale.y }, { -Offset.x / Scale.x, -Offset.y / Scale.y } };
}

bool GmPointInTriangle2(GmVec2 p0, GmVec2 p1, GmVec2 p2, GmVec2 point, float* u, float* v)
{
    const GmVec2 e1 = p1 - p0, e2 = p2 - p0, p = point - p0;
    // Solves point = p0 + e1 * u + e2 * v. Points on the border count as inside, and the corners
    // may run either way round.
    return GmSolve2x2(u, v, e1.x, e2.x, p.x, e1.y, e2.y, p.y) && *u >= 0 && *v >= 0 && *u + *v <= 1;
}

bool GmProjectOnSegment2(GmVec2 a, GmVec2 b, GmVec2 point, float* t)
{
    const float along = Dot(point - a, b - a), squared = Dot(b - a, b - a);
    // Tests the size of the quotient before dividing. Ends that coincide return false and leave *t
    // alone. *t may lie outside 0 to 1.
    if (!(std::fabs(along) * 1e-5f < squared)) return false;
    *t = along / squared;
    return true;
}

float GmPolygonArea2(std::span<const GmVec2> points)
{
    float twice = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        // The remainder joins the last point to the first. Counter-clockwise polygons give a
        // positive area, and fewer than three points give 0.
        const GmVec2 a = points[i], b = points[(i + 1) % points.size()];
        twice += a.x * b.y - b.x * a.y;
    }
    return twice / 2;
}

// Each point is turned by the golden angle from the one before, so that no two lie in a line with the centre.
bool GmDiskSamples(std::span<GmVec2> points)
{
    if (points.size() > 212) return false;
    for (size_t i = 0; i < points.size(); ++i) {
        const float angle = float(i) * 2.3999631f;
        // The square root gives each point an equal share of the disk's area. The last point has
        // radius 1.
        const float radius = std::sqrt((float(i) + 0.5f) / (float(points.size()) - 0.5f));
        points[i] = { radius * std::cos(angle), radius * std::sin(angle) };
    }
    return true;
}
