// The shapes that can be drawn with lines.
#include "core/gm/gm_real.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"

#include <algorithm>

void CPlugVisualIndexedLines::AddLine(const GmVec3& from, const GmVec3& to, const GmVec4& color, float width)
{
    // The limit is tested before adding, so a list of exactly 10,000 indices still grows to
    // 10,002.
    if (!IsFull()) AddLineEx({ from, color, width, 0 }, { to, color, width, 1 });
}

// The line is as long as `direction`, which is added without being normalized.
void CPlugVisualIndexedLines::AddLineDir(const GmVec3& from, const GmVec3& direction, const GmVec4& color, float width)
{
    AddLine(from, from + direction, color, width);
}

void CPlugVisualIndexedLines::AddLineXY(GmVec2 from, GmVec2 to, const GmVec4& color, float width)
{
    AddLine({ from.x, from.y, 0 }, { to.x, to.y, 0 }, color, width);
}

void CPlugVisualIndexedLines::AddPolygon(std::span<const GmVec3> points, const GmVec4& color, const GmIso4& location)
{
    if (IsFull()) return;
    // The modulo joins the last point to the first. Each side is a line with two vertices of its
    // own, so its place runs from 0 to 1. Since AddLine tests the limit again, a long polygon can
    // end partway.
    for (size_t i = 0; i < points.size(); ++i)
        AddLine(GmVec3(points[i]).MultIso4(location), GmVec3(points[(i + 1) % points.size()]).MultIso4(location),
                color);
}

// Adds the 12 edges of a box. Each edge joins two corners whose indices in `corners` differ in one bit.
void CPlugVisualIndexedLines::AddBoxEdges(const std::array<GmVec3, 8>& corners, const GmVec4& color, float width)
{
    // The first four pairs go around the corners 0 to 3, the next four around 4 to 7, and the last
    // four join the two rings.
    constexpr u16 kEdges[] = { 0, 1, 1, 3, 3, 2, 2, 0, 4, 5, 5, 7, 7, 6, 6, 4, 0, 4, 1, 5, 2, 6, 3, 7 };
    const u32 first = GetOwnVertexCount();
    if (!CanAdd(8)) return;
    ResizeVertexArrays(first + 8);
    // Three edges share each corner, so the box needs 8 vertices for its 24 indices. The place on
    // the line is 0 at all corners, because one vertex cannot hold a different value for each
    // edge.
    for (u32 i = 0; i < 8; ++i) m_Vertices[first + i] = { corners[i], { width, 0, 0 }, color };
    for (u16 corner : kEdges) GetIndices().push_back(u16(first + corner));
}

void CPlugVisualIndexedLines::SetBox(const GmBoxAligned& box, const GmVec4& color)
{
    std::array<GmVec3, 8> corners = box.GetCorners();
    // After these two swaps, the bits 0, 1 and 2 of a corner's number stand for z, y and x.
    std::swap(corners[1], corners[4]);
    // Swapping 1 with 4 and 3 with 6 exchanges the bits 0 and 2 of the numbers, so corners that
    // differed in one bit still do, as AddBoxEdges needs.
    std::swap(corners[3], corners[6]);
    // AddBoxEdges appends, so the old vertices and indices both have to go first; indices left
    // behind would name the wrong vertices.
    ResizeVertexArrays(0);
    GetIndices().clear();
    AddBoxEdges(corners, color, 1);
}

void CPlugVisualIndexedLines::AddOrientedBox(const GmBoxOriented& box, const GmVec4& color, float width)
{
    if (IsFull()) return;
    std::array<GmVec3, 8> corners;
    for (u32 i = 0; i < 8; ++i) {
        const auto& [x, y, z] = box.HalfDiag;
        // Each bit flips one coordinate: bit 1 is x, bit 2 is y and bit 0 is z. Corner 0 is (-x,
        // y, z) and corner 5 is (-x, -y, -z) before the box is placed.
        corners[i] = GmVec3{ i & 2 ? x : -x, i & 4 ? -y : y, i & 1 ? -z : z }.MultIso4(box.Loc);
    }
    AddBoxEdges(corners, color, width);
}

void CPlugVisualIndexedLines::AddAlignedBox(const GmBoxAligned& box, const GmIso4& location, const GmVec4& color,
                                            float width)
{
    // An aligned box cannot be rotated, so it becomes an oriented one before `location` is
    // applied.
    GmBoxOriented oriented = GmBoxOriented().SetFromBoxAligned(box);
    oriented.Loc.MultLeft(location);
    AddOrientedBox(oriented, color, width);
}

void CPlugVisualIndexedLines::AddFrustum(const GmFrustum& frustum, const GmIso4& location, const GmVec4& color)
{
    const std::array near = frustum.GetCornersAtDepth(frustum.ZNear), far = frustum.GetCornersAtDepth(frustum.ZFar);
    const auto at = [&](const std::array<GmVec3, 4>& window, u32 corner) {
        return GmVec3(window[corner]).MultIso4(location);
    };
    // The corners 0, 2, 3, 1 go around a window. Its outline takes five vertices, because the last
    // line ends at a second vertex at corner 0.
    for (const auto& window : { near, far }) {
        AddLine(at(window, 0), at(window, 2), color);
        for (u32 corner : { 3, 1, 0 }) ContinueLine({ at(window, corner), color });
    }
    for (u32 corner : { 0, 2, 3, 1 }) AddLine(at(near, corner), at(far, corner), color);
}

void CPlugVisualIndexedLines::AddCircle(const GmVec4& color, const GmVec3& center, const GmVec3& axis, float radius,
                                        u32 segmentCount, float width)
{
    if (IsFull()) return;
    GmIso4 place;
    place.SetFromDir(axis);
    place.Transl = center;
    // The lambda refers to segmentCount itself and is first called after the limit below is
    // applied, so a reduced count still makes a full turn. With 20 segments, each step is 18
    // degrees.
    const auto at = [&](u32 i) {
        const float angle = 2 * kPi * float(i) / float(segmentCount);
        return GmVec3{ radius * std::cos(angle), radius * std::sin(angle), 0 }.MultIso4(place);
    };
    const u32 first = GetOwnVertexCount();
    // A circle of two or more segments needs as many vertices as segments: 20 segments take 2 for
    // the first line and 18 for the next ones, and the last line returns to `first` without a new
    // vertex. With 0 segments, the loop adds nothing and `at` never divides by 0.
    segmentCount = std::min(segmentCount, 0x10000 - first);
    for (u32 i = 0; i < segmentCount; ++i) {
        if (i == 0)
            AddLineEx({ at(0), color, width, 0 }, { at(1), color, width, 1 });
        else if (i + 1 < segmentCount)
            ContinueLine({ at(i + 1), color, width, width });
        else
            LinkLastTo(first);
    }
}

// Draws one circle around the y axis and one around the z axis, 40 lines in all.
void CPlugVisualIndexedLines::AddSphereCircles(float radius, const GmVec3& center, const GmVec4& color)
{
    AddCircle(color, center, { 0, 1, 0 }, radius, 20);
    AddCircle(color, center, { 0, 0, 1 }, radius, 20);
}

void CPlugVisualIndexedLines::AddSquare(const GmVec4& color, const GmVec3& center, float size, float width, u32 axis)
{
    if (IsFull()) return;
    // For each axis, the four corners of a square that is perpendicular to it, relative to the square's center.
    constexpr s32 kSigns[3][4][3] = { { { 0, 1, -1 }, { 0, 1, 1 }, { 0, -1, 1 }, { 0, -1, -1 } },
                                      { { 1, 0, -1 }, { 1, 0, 1 }, { -1, 0, 1 }, { -1, 0, -1 } },
                                      { { 1, -1, 0 }, { 1, 1, 0 }, { -1, 1, 0 }, { -1, -1, 0 } } };
    const auto corner = [&](u32 i) {
        // An axis above 2 counts as 2, which keeps the index inside the table. For axis 2 and size
        // 4, corner 0 lies at (2, -2, 0) from the center.
        const s32(&sign)[3] = kSigns[std::min(axis, 2u)][i];
        return center + GmVec3{ float(sign[0]), float(sign[1]), float(sign[2]) } * (size / 2);
    };
    AddLineEx({ corner(0), color, width, 0 }, { corner(1), color, width, 1 });
    for (u32 i : { 2, 3, 0 }) ContinueLine({ corner(i), color, width, 0 });
}

void CPlugVisualIndexedLines::AddAxes(const GmIso4& location, float length, float width, float alpha)
{
    // The lines for x, y and z are red, green and blue. They also take on the scale of `location`,
    // since its axes are not normalized.
    AddLineDir(location.Transl, location.GetAxisX() * length, { 1, 0, 0, alpha }, width);
    AddLineDir(location.Transl, location.GetAxisY() * length, { 0, 1, 0, alpha }, width);
    AddLineDir(location.Transl, location.GetAxisZ() * length, { 0, 0, 1, alpha }, width);
}

void CPlugVisualIndexedLines::AddGridLines(const GmVec3& center, u32 axis, const SGridSteps& steps, float size,
                                           const GmIso4& location)
{
    const float step = steps.Small;
    const auto colorAt = [&](float t) -> GmVec4 {
        // Compares t with the nearest multiple of s, allowing for the rounding errors that t
        // gathers in the loop below.
        const auto isMultipleOf = [t](float s) { return RealsAreNearlyEqual(s * std::nearbyint(t / s), t); };
        // The largest step comes first, because with the default steps a multiple of 10 is also
        // one of 5.
        if (isMultipleOf(steps.Major)) return { 0.9f, 0.9f, 0.9f, 0.5f };
        if (isMultipleOf(steps.Medium)) return { 0.7f, 0.7f, 0.7f, 0.2f };
        return { 0.5f, 0.5f, 0.5f, 0.2f };
    };
    const auto addAcross = [&](u32 across, u32 along) {
        const float end = step * std::trunc((center[across] + size / 2) / step);
        // Starts on a multiple of the step: for center 0, size 25 and step 1, t is -12 and `end`
        // is 12.
        float t = step * std::trunc((center[across] - size / 2) / step);
        do {
            GmVec3 from = center, to = center;
            from[across] = to[across] = t;
            from[along] -= size / 2;
            to[along] += size / 2;
            AddLine(from.MultIso4(location), to.MultIso4(location), colorAt(t));
            // Far from 0, a small step can be lost to rounding: as a float, 16777216 + 1 is still
            // 16777216. Without this exit, t would stop moving towards `end`.
            if (t + step == t) return;
            t += step;
        } while (t < end && !IsFull());
    };
    // Written this way, the test refuses NaN as well as 0 and negative steps, before the lambdas
    // divide by the step.
    if (!(step > 0)) return;
    // For axis 1, the first call spreads lines over x that run along z, and the second does the
    // reverse.
    addAcross((axis + 2) % 3, (axis + 1) % 3);
    addAcross((axis + 1) % 3, (axis + 2) % 3);
}
