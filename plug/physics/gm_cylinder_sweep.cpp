#include "plug/physics/gm_cylinder_sweep.h"

#include "core/gm/gm_distance.h"

#include <algorithm>

namespace {

// Tests a moving cylinder and a triangle. Each Passes function tests some axes, and returns false as soon as one of
// them shows that the two cannot meet.
struct SCylinderSweep : GmCylinder {
    bool PassesFlatAxes(const GmVec3& normal) const;
    bool PassesCornerAxes() const;
    bool PassesRoundAxes() const;

    const GmVec3& Motion;
    const std::array<GmVec3, 3>& Corners;
    SGmSweptOverlap& Overlap;

private:
    GmVec3 GetTop() const { return Base + Up * Height; }
    GmVec3 GetEdge(u32 corner) const { return Corners[(corner + 1) % 3] - Corners[corner]; }
    SGmSweptAxis Project(const GmVec3& dir, const GmVec3& lowest, const GmVec3& highest, float around) const;
    SGmSweptAxis Project(const GmVec3& dir) const;
    bool PassesGap(GmVec3 dir) const;
    bool PassesRim(float level, const GmVec3& corner, const GmVec3& edge, const GmVec3& way) const;
};

SGmSweptAxis SCylinderSweep::Project(const GmVec3& dir, const GmVec3& lowest, const GmVec3& highest, float around) const
{
    const auto [min, max] = std::minmax({ Dot(dir, Corners[0]), Dot(dir, Corners[1]), Dot(dir, Corners[2]) });
    return { dir, Dot(dir, lowest) - around, Dot(dir, highest) + around, min, max, Dot(dir, Motion), lowest, highest };
}

SGmSweptAxis SCylinderSweep::Project(const GmVec3& dir) const
{
    const float along = Dot(dir, Up);
    GmVec3 aside = Cross(Cross(Up, dir), Up); // perpendicular to Up, even if `dir` is almost parallel to it
    aside.Normalize();
    const GmVec3 low = along > 0 ? Base : GetTop(), high = along > 0 ? GetTop() : Base;
    return Project(dir, low - aside * Radius, high + aside * Radius, 0);
}

// Tests the axis of the cylinder, the normal of the triangle, and for each edge the direction that is perpendicular to
// both the edge and the cylinder's axis.
bool SCylinderSweep::PassesFlatAxes(const GmVec3& normal) const
{
    if (!Overlap.Update(Project(Up, Base, GetTop(), 0))) return false;
    for (GmVec3 dir : { normal, Cross(GetEdge(0), Up), Cross(GetEdge(1), Up), Cross(GetEdge(2), Up) })
        if (dir.Normalize() && !Overlap.Update(Project(dir))) return false;
    return true;
}

// Tests the direction from each corner of the triangle to the cylinder's axis, at the moments when the corner is level
// with the base and with the top of the cylinder. If the cylinder does not move along its axis, tests the direction at
// the start. Returns false if one of them shows that triangle and cylinder never meet.
bool SCylinderSweep::PassesCornerAxes() const
{
    const float climb = Dot(Up, Motion);
    const bool isLevel = std::fabs(climb) < 0.00001f;
    const GmVec3 asideMotion = Motion - Up * climb, middle = Base + Up * (Height / 2);
    for (const GmVec3& corner : Corners) {
        const float level = Dot(Up, corner - Base);
        const GmVec3 aside = Base - corner + Up * level;
        if (Length(aside) < 0.00001f) continue;
        for (const float time : { isLevel ? 0 : level / climb, isLevel ? -1 : (level - Height) / climb }) {
            GmVec3 dir = aside + asideMotion * time;
            if (time >= 0 && dir.Normalize() && !Overlap.Update(Project(dir, middle, middle, Radius))) return false;
        }
    }
    return true;
}

// Tests an axis if the cylinder and the triangle are apart along it at the start. Ignores any other axis, so that it
// does not influence how the two are pushed out of each other.
bool SCylinderSweep::PassesGap(GmVec3 dir) const
{
    if (!dir.Normalize()) return true;
    const SGmSweptAxis axis = Project(dir);
    return (axis.MinA <= axis.MaxB && axis.MinB <= axis.MaxA) || Overlap.Update(axis);
}

// Seen in the direction of the motion, the rim of a flat end crosses the line of an edge at two points at most. Tests,
// for each of them, the axis that is perpendicular to both the edge and the rim.
bool SCylinderSweep::PassesRim(float level, const GmVec3& corner, const GmVec3& edge, const GmVec3& way) const
{
    GmVec3 across = Cross(edge, way), points[2];
    if (!across.Normalize()) return true;
    // the plane that the edge sweeps, in a space whose origin is the middle of the rim
    const GmPlane swept = { across, Dot(across, Base + Up * level - corner) };
    const u32 count = GmCirclePlaneIntersect({ {}, Up, Radius }, swept, points);
    return std::all_of(points, points + count, [&](const GmVec3& at) { return PassesGap(Cross(edge, Cross(at, Up))); });
}

// Tests axes that depend on the cylinder's round side. Without these axes, triangles that the cylinder only passes by
// would count as met. With them, the tests include the axis along which cylinder and triangle first touch, or one that
// separates the two if they never touch.
bool SCylinderSweep::PassesRoundAxes() const
{
    GmVec3 way = Motion;
    if (!way.Normalize()) way = Up; // without motion, any direction tells whether cylinder and triangle overlap
    if (!PassesGap(Cross(Up, way))) return false;
    for (u32 i = 0; i < 3; ++i) {
        GmVec3 edge = GetEdge(i);
        edge.Normalize();
        // PassesGap returns false if the cylinder passes by outside this edge. PassesRim tests where the corner meets
        // the round side. It gets `Up` in place of an edge, because a line through the corner along the cylinder's axis
        // would meet the side at the same place.
        if (!PassesGap(Cross(edge, way)) || !PassesRim(0, Corners[i], Up, way)) return false;
        for (const float level : { 0.0f, Height }) {
            if (!PassesRim(level, Corners[i], edge, way)) return false;
            // PassesGap returns false if the corner passes by outside the rim. `tangent` is the direction of the rim
            // where it is nearest to the corner, at the moment when both are on one level.
            const GmVec3 to = Corners[i] - Base - Up * level;
            const GmVec3 tangent = Cross(to * Dot(Up, way) - way * Dot(Up, to), Up);
            if (!PassesGap(Cross(tangent, way))) return false;
        }
    }
    return true;
}

} // namespace

bool GmCylinderSweepTest(const GmCylinder& cylinder, const GmVec3& motionPerStep, const std::array<GmVec3, 3>& corners,
                         const GmVec3& normal, SGmSweptOverlap* overlap)
{
    const SCylinderSweep sweep = { cylinder, motionPerStep, corners, *overlap };
    return sweep.PassesFlatAxes(normal) && sweep.PassesCornerAxes() && sweep.PassesRoundAxes();
}
