/*
 * Builds, reshapes and queries a view volume that is kept as a window and a depth range. In
 * perspective the window is scaled by depth, which GetWindowAtDepth does for the corners, the
 * bounds and the point test; an orthographic view uses it unscaled. GetPlanes turns the volume
 * into six planes, which GmFrustumPlanes moves to a place in space and keeps together with their
 * absolute normals.
 */
#include "core/gm/gm_frustum.h"

#include "core/archive.h"

#include <algorithm>

GmFrustum& GmFrustum::SetOrtho(const GmBoxAligned& box)
{
    const GmVec3 min = box.Min(), max = box.Max();
    return *this = { true, min.x, min.y, min.z, max.x, max.y, max.z };
}

GmFrustum& GmFrustum::SetPerspectiveRect(const GmRect& slopes, float zNear, float zFar)
{
    return *this = { false, slopes.XMin, slopes.YMin, zNear, slopes.XMax, slopes.YMax, zFar };
}

// In single precision, half of 180 degrees is slightly more than a right angle, so the tangent is negative. fabs()
// makes the tangent positive.
static float SlopeOf(float fieldOfView) { return std::fabs(std::tan(fieldOfView * kPi / 180 * 0.5f)); }

GmFrustum& GmFrustum::SetPerspectiveFovX(float fovX, float aspect, float zNear, float zFar)
{
    const float x = SlopeOf(fovX), y = x / aspect;
    return SetPerspectiveRect({ -x, -y, x, y }, zNear, zFar);
}

GmFrustum& GmFrustum::SetPerspectiveFovY(float fovY, float aspect, float zNear, float zFar)
{
    const float y = SlopeOf(fovY), x = y * aspect;
    return SetPerspectiveRect({ -x, -y, x, y }, zNear, zFar);
}

GmFrustum& GmFrustum::SetRect(const GmRect& window)
{
    return *this = { IsOrtho, window.XMin, window.YMin, ZNear, window.XMax, window.YMax, ZFar };
}

// The centre stays, so an off-centre window remains off centre: scaling -1 to 3 by 2 gives -3 to
// 5.
static void SetHalfSize(float* min, float* max, float half)
{
    const float center = (*min + *max) * 0.5f;
    *min = center - half;
    *max = center + half;
}

GmFrustum& GmFrustum::ScaleWindow(float x, float y)
{
    SetHalfSize(&XMin, &XMax, (XMax - XMin) * 0.5f * x);
    SetHalfSize(&YMin, &YMax, (YMax - YMin) * 0.5f * y);
    return *this;
}

GmFrustum& GmFrustum::SetAspectFromX(float aspect)
{
    SetHalfSize(&YMin, &YMax, (XMax - XMin) * 0.5f / aspect);
    return *this;
}

GmFrustum& GmFrustum::SetAspectFromY(float aspect)
{
    SetHalfSize(&XMin, &XMax, (YMax - YMin) * 0.5f * aspect);
    return *this;
}

// Turning by 90 degrees maps a slope s to -1 / s, so a view from -0.5 to 1 yields -1 to 2. XMin
// must be negative and XMax positive for the new sides to come out in order.
GmFrustum& GmFrustum::SetComplementX(const GmFrustum& view)
{
    return SetPerspectiveRect({ -1 / view.XMax, view.YMin, -1 / view.XMin, view.YMax }, view.ZNear, view.ZFar);
}

GmFrustum& GmFrustum::SetComplementY(const GmFrustum& view)
{
    return SetPerspectiveRect({ view.XMin, -1 / view.YMax, view.XMax, -1 / view.YMin }, view.ZNear, view.ZFar);
}

GmRect GmFrustum::GetWindowAtDepth(float depth) const
{
    const float k = IsOrtho ? 1 : depth;
    return { XMin * k, YMin * k, XMax * k, YMax * k };
}

std::array<GmVec3, 4> GmFrustum::GetCornersAtDepth(float depth) const
{
    const auto [x0, y0, x1, y1] = GetWindowAtDepth(depth);
    return { { { x0, y0, depth }, { x1, y0, depth }, { x0, y1, depth }, { x1, y1, depth } } };
}

GmVec3 GmFrustum::GetPointAtDepth(float u, float v, float depth) const
{
    return { u * depth * XMax, v * depth * YMax, depth };
}

GmBoxAligned GmFrustum::GetBoundingBox() const
{
    // In perspective the window is largest at ZFar, so its sides there become those of the box.
    const GmRect window = GetWindowAtDepth(ZFar);
    return GmBoxAligned().SetMinMax({ window.XMin, window.YMin, ZNear }, { window.XMax, window.YMax, ZFar });
}

// The normals point outwards: for a point inside, Dot(Normal, point) plus the second value of the
// plane is at most 0. With XMax = 1 in perspective, the right plane has the normal (1, 0, -1),
// scaled to length 1.
std::array<GmPlane, 6> GmFrustum::GetPlanes() const
{
    // In perspective, the planes at the four sides of the view pass through the origin. Otherwise they are parallel to
    // the z axis.
    const auto side = [this](GmVec3 normal, float edge) {
        if (IsOrtho) return GmPlane{ normal, edge };
        normal.z = edge;
        normal.Normalize();
        return GmPlane{ normal, 0 };
    };
    return { { { { 0, 0, -1 }, ZNear },
               side({ -1, 0, 0 }, XMin),
               side({ 1, 0, 0 }, -XMax),
               side({ 0, -1, 0 }, YMin),
               side({ 0, 1, 0 }, -YMax),
               { { 0, 0, 1 }, -ZFar } } };
}

bool GmFrustum::ContainsPoint(const GmVec3& p) const
{
    if (IsOrtho) return GetBoundingBox().ContainsPoint(p);
    const auto [x0, y0, x1, y1] = GetWindowAtDepth(p.z);
    return ZNear <= p.z && p.z <= ZFar && x0 <= p.x && p.x <= x1 && y0 <= p.y && p.y <= y1;
}

bool GmFrustum::IntersectsBox(const GmBoxAligned& box, bool ignoreFar) const
{
    // `ignoreFar` has no effect on an orthographic view.
    if (IsOrtho) return GetBoundingBox().Intersects(box);
    const GmVec3 min = box.Min(), max = box.Max();
    if (ZNear > max.z || (!ignoreFar && min.z > ZFar)) return false;
    // How far the view reaches to each side, at most, within the depth of the box.
    const GmRect widest = { XMin * (XMin < 0 ? max.z : min.z), YMin * (YMin < 0 ? max.z : min.z),
                            XMax * (XMax < 0 ? min.z : max.z), YMax * (YMax < 0 ? min.z : max.z) };
    // The sides may take their reach from different depths, so a box can pass here and still miss
    // the view, close to a slanted side.
    return widest.Overlaps({ min.x, min.y, max.x, max.y });
}

GmRect GmFrustum::ProjectBox(const GmBoxAligned& box) const
{
    const GmVec3 min = box.Min(), max = box.Max();
    if (!(ZNear < max.z && ZFar > min.z)) return { 1, 1, 0, 0 };
    // With ZNear above 0, this keeps a box that reaches behind the camera from being divided by 0
    // or by a negative depth.
    const float nearest = std::max(ZNear, min.z);
    // Projects each edge of the box at its nearest or its farthest depth, whichever moves the edge farther outwards.
    const auto edge = [&](float e, float depth, float from, float to) {
        const float k = IsOrtho ? 1 : depth;
        // Maps the window at this depth to -1 to 1: with slopes from -1 to 1, an edge at 2 and
        // depth 4 gives 0.5.
        return (e - k * (from + to) / 2) / (k * (to - from) / 2);
    };
    return { edge(min.x, min.x < 0 ? nearest : max.z, XMin, XMax), edge(min.y, min.y < 0 ? nearest : max.z, YMin, YMax),
             edge(max.x, max.x < 0 ? max.z : nearest, XMin, XMax),
             edge(max.y, max.y < 0 ? max.z : nearest, YMin, YMax) };
}

// An orthographic view is stored as a box.
void GmFrustum::Archive(CClassicArchive& archive)
{
    archive.DoBool(&IsOrtho);
    if (!IsOrtho) {
        for (float* value : { &XMin, &YMin, &ZNear, &XMax, &YMax, &ZFar }) archive.DoReal(value);
        return;
    }
    // When reading, the box is just a place to read into, and SetOrtho then takes its sides over.
    GmBoxAligned box = GetBoundingBox();
    box.ArchiveRaw(archive);
    if (!archive.IsWriting) SetOrtho(box);
}

GmFrustumPlanes& GmFrustumPlanes::SetFromFrustum(const GmFrustum& frustum, const GmIso4& place)
{
    std::ranges::copy(frustum.GetPlanes(), Planes.begin());
    for (u32 i = 0; i < 6; ++i) Planes[i].Transform(place);
    // Planes that a caller added before drop out, as the count goes back to 6.
    return SetCount(6);
}

// Call this after writing the added planes, because the absolute normals are taken from the planes
// as they are now. A count above 10 is cut to 10.
GmFrustumPlanes& GmFrustumPlanes::SetCount(u32 count)
{
    Count = std::min(count, u32(Planes.size()));
    UpdateAbsNormals();
    return *this;
}

// Must run again after a normal changes. Entries from Count on keep their old values.
void GmFrustumPlanes::UpdateAbsNormals()
{
    for (u32 i = 0; i < Count; ++i) AbsNormals[i] = Abs(Planes[i].Normal);
}
