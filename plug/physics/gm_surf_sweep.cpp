/*
 * Finds when a moving surface or a ray first meets another surface during a step, with times from
 * 0 to 1 as fractions of the motion. GmSurfSweep looks up a routine by the types of both surfaces;
 * GmSurfCastRay chooses between spheres and meshes. The routines take the motion relative to the
 * target, so that the target stands still. Those for meshes share SMeshSweep, which works in the
 * space of the mesh and finds the triangles near the path. Results gather in one SGmSurfHitSet,
 * whose best time limits later tests, so one set can serve for many targets.
 */
#include "plug/physics/gm_surf_sweep.h"

#include "core/gm/gm_real.h"
#include "plug/physics/gm_convex_set.h"
#include "plug/physics/gm_cylinder_sweep.h"
#include "plug/physics/gm_placed_spheres.h"
#include "plug/physics/gm_surf_convex.h"
#include "plug/physics/gm_surf_mesh.h"

using Corners = std::array<GmVec3, 3>;

// Does not compare times: a caller that finds a later hit than the best one must not call this, or
// the nearer hit would be lost.
void SGmSurfHitSet::AddOrReplace(const SGmSurfHit& hit)
{
    if (KeepsNearest) Hits.clear();
    Hits.push_back(hit);
}

void SGmSurfHitSet::AddPenetration(const GmVec3& pushOut)
{
    // If `pushOut` points to the same side as PushOut, only the part of it that is perpendicular to PushOut is added.
    // Otherwise two similar pushes would move the surface twice as far as needed.
    GmVec3 dir = PushOut;
    // Removes the shared part from the old push before the new one is added whole. From (2, 0, 0)
    // and a new push of (3, 1, 0), the first becomes (-1, 0, 0) and the sum (2, 1, 0). Opposite
    // pushes are added in full.
    if (dir.Normalize()) PushOut -= dir * std::max(0.0f, Dot(dir, pushOut));
    PushOut += pushOut;
    IsPenetrating = true;
}

// Finds when a moving point first comes within `radius` of the origin. Returns false if it never does, or if it starts
// there.
static bool FindEntry(const GmVec3& from, const GmVec3& motion, float radius, float* time)
{
    // The point is on the sphere where motion² * t² - 2 * approach * t + outside = 0. The smaller
    // root is written as outside / (approach + root), which needs no division by motion². From x =
    // -5 with a motion of 8 and a radius of 1, approach is 40, outside 24 and the root 8, so t =
    // 24 / 48 = 0.5.
    const float approach = -Dot(from, motion), outside = SquaredLength(from) - radius * radius;
    const float discriminant = approach * approach - SquaredLength(motion) * outside;
    // An approach above 0 rules out a point that rests or moves away, and keeps the divisor above
    // 0.
    if (!(approach > 0 && outside >= 0 && discriminant >= 0)) return false;
    *time = outside / (approach + std::sqrt(discriminant));
    return true;
}

// Does the same as FindEntry, but gives time 0 to a point that starts within `radius`. Returns false if the time is
// beyond the end of the step, or not before the best hit so far.
static bool FindSphere(const GmVec3& from, const GmVec3& motion, float radius, const SGmSurfHitSet& hits, float* time)
{
    *time = 0;
    // FindEntry rejects a point that starts inside, so this case must be settled first; `time` is
    // then still 0.
    const bool isInside = SquaredLength(from) <= radius * radius;
    return (isInside || FindEntry(from, motion, radius, time)) && *time <= 1 && *time < hits.GetBestTime();
}

static void SpheresSpheres(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                           const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const u8 surfaceId = target.As<GmSurfPrimitive>().SurfaceId;
    // All spheres of the target share one surface id, so one check is enough.
    if (surfaceId == filter.IgnoredSurfaceId) return;
    for (const auto& [radius, center] : GmPlacedSpheres(moving))
        for (const auto& other : GmPlacedSpheres(target)) {
            float time;
            // Adding both radii turns two spheres into a point and one larger sphere.
            const GmVec3 from = center - other.Center, motion = moving.Motion - targetMotion;
            if (!FindSphere(from, motion, radius + other.Radius, *hits, &time)) continue;
            GmVec3 normal = from + motion * time;
            normal.Normalize();
            // The time comes from the relative motion, but the point is carried along by the
            // moving surface's own motion, since it is a place in the world.
            hits->AddOrReplace(
                { time, center + moving.Motion * time - normal * radius, normal, surfaceId, &target, 0 });
        }
}

static void RaySpheres(const SGmSurfFilter& filter, const SGmRay& ray, const SGmSurfPlaced& target,
                       const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const u8 surfaceId = target.As<GmSurfPrimitive>().SurfaceId;
    if (surfaceId == filter.IgnoredSurfaceId) return;
    u32 index = 0;
    for (const auto& [radius, center] : GmPlacedSpheres(target)) {
        float time;
        // The origin of the ray is treated like a moving sphere with a radius of 0.
        const GmVec3 from = ray.Origin - center, motion = ray.Displacement - targetMotion;
        if (FindSphere(from, motion, radius, *hits, &time)) {
            GmVec3 normal = from + motion * time;
            normal.Normalize();
            hits->AddOrReplace({ time, ray.Origin + ray.Displacement * time, normal, surfaceId, &target, index });
        }
        // Missed spheres are counted too, so that the index in a hit is the sphere's place among
        // those of the target.
        ++index;
    }
}

// Records the result of a sweep, which is in the space of `place`.
static void Record(const SGmSweptOverlap& overlap, const GmIso4& place, const GmVec3& motion, u8 surfaceId,
                   const SGmSurfPlaced& target, u32 index, SGmSurfHitSet* hits)
{
    // Done before the tests below, because a surface that overlaps from the start must be pushed
    // out even if a better hit is already known.
    if (overlap.IsFromStart) hits->AddPenetration((overlap.DepthAxis * overlap.Depth).MultMat3(place));
    const float time = overlap.Begin;
    // An end before the beginning means that there is no moment at which the shapes overlap in all
    // tested directions. A hit at the same time as the best one does not replace it.
    if (overlap.End < time || time > 1 || time < 0 || time >= hits->GetBestTime()) return;
    // The point is known as it was at the start of the step, so the motion up to the hit is added
    // after it has been brought into the world.
    hits->AddOrReplace({ time, GmVec3(overlap.ForemostPointAtStart).MultIso4(place) + motion * time,
                         GmVec3(overlap.Normal).MultMat3(place), surfaceId, &target, index });
}

static void CylinderCylinder(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                             const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const auto &a = moving.As<GmSurfVCylinder>(), &b = target.As<GmSurfVCylinder>();
    if (b.SurfaceId == filter.IgnoredSurfaceId) return;
    const GmVec3 &baseA = moving.Location.Transl, &baseB = target.Location.Transl;
    // The base of a cylinder is at its location and its axis is the world's y axis; the rotation
    // of the location plays no part.
    const GmVec3 motion = moving.Motion - targetMotion, middle = baseA + GmVec3{ 0, a.Height / 2, 0 };
    const GmVec3 aside = { baseA.x - baseB.x, 0, baseA.z - baseB.z }, asideMotion = { motion.x, 0, motion.z };
    const float reach = a.Radius + b.Radius, outside = SquaredLength(aside) - reach * reach;

    // Seen from above, the cylinders are two circles, which meet between the times `begin` and `end`.
    float begin = 0, end = 0;
    // The times solve |aside + asideMotion * t|² = reach², where the axes are as far apart as both
    // radii together.
    const bool meets = GmSolveQuadratic(&begin, &end, SquaredLength(asideMotion), 2 * Dot(aside, asideMotion), outside);
    SGmSweptOverlap overlap;
    if (outside < 0) {
        GmVec3 dir = -aside;
        // If both axes coincide, no direction is better than another, and x is taken so that the
        // test can go on.
        if (!dir.Normalize()) dir = { 1, 0, 0 };
        const float atA = Dot(dir, baseA), atB = Dot(dir, baseB);
        // Projects both circles onto the line between their centres, where they overlap at the
        // start.
        if (!overlap.Update({ dir, atA - a.Radius, atA + a.Radius, atB - b.Radius, atB + b.Radius, Dot(dir, motion),
                              middle - dir * a.Radius, middle + dir * a.Radius }))
            return;
    } else {
        // For circles that start apart, both times have the same sign, so a negative `begin` means
        // that they are moving away from each other.
        if (!meets || begin < 0) return;
        overlap.IsFromStart = false;
        overlap.Begin = begin;
        // Points from the axis of the target to that of the moving cylinder at the moment when the
        // circles touch.
        overlap.Normal = aside + asideMotion * begin;
        overlap.Normal.Normalize();
        overlap.ForemostPointAtStart = middle;
    }
    // Seen from above, the cylinders part again at `end`. If they do not move sideways, they never part, and `end` is
    // not above `begin`.
    if (meets && begin < end) overlap.End = std::min(overlap.End, end);

    const GmVec3 up = { 0, 1, 0 };
    // The sideways times alone do not make a hit: one cylinder may pass above the other, so the
    // heights are tested last.
    if (overlap.Update(
            { up, baseA.y, baseA.y + a.Height, baseB.y, baseB.y + b.Height, motion.y, baseA, baseA + up * a.Height }))
        Record(overlap, {}, moving.Motion, b.SurfaceId, target, 0, hits);
}

namespace {
// The motion of a surface, in the space of the mesh that it may meet.
struct SMeshSweep {
    // The target must be a mesh. The motion is a direction, so it is rotated into the space of the
    // mesh but not shifted.
    SMeshSweep(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
               const GmVec3& targetMotion)
        : Filter(filter), Target(target), Mesh(target.As<GmSurfMesh>()),
          Motion((moving.Motion - targetMotion).MultMat3Transposed(target.Location))
    {
    }

    // Calls `use` for each triangle that the box may meet on its way, unless the filter ignores the triangle's surface.
    template <class T> void ForEachTriangle(const GmBoxAligned& box, const T& use) const
    {
        // Covers the box at both ends of the motion. A half size of 1 and a motion of 4 give a
        // centre of 2 and a half size of 3, which reaches from -1 to 5.
        const GmBoxAligned swept = { box.Center + Motion * 0.5f, box.HalfDiag + Abs(Motion) * 0.5f };
        for (GmBoxTreeBoxQuery query(Mesh.GetTree(), swept); query.Next();) {
            const GmSurfMesh::STriangle& triangle = Mesh.Triangles[query.Current];
            if (triangle.SurfaceId != Filter.IgnoredSurfaceId) use(triangle, Mesh.GetCorners(triangle), query.Current);
        }
    }
    // Gets the normal of the side of the triangle that the motion meets. Returns false if this is the back, and the
    // filter ignores backs.
    bool FindFront(const GmSurfMesh::STriangle& triangle, GmVec3* normal) const
    {
        *normal = triangle.Plane.Normal;
        // Motion along the plane, or none at all, counts as meeting the front.
        if (!(Dot(*normal, Motion) > 0)) return true;
        *normal = -*normal;
        return Filter.IsTwoSided;
    }

    // These refer to the arguments of the sweep, which must outlive this object.
    const SGmSurfFilter& Filter;
    const SGmSurfPlaced& Target;
    const GmSurfMesh& Mesh;
    GmVec3 Motion; // the motion relative to the mesh, in the mesh's space
};
} // namespace

// Returns whether a point in the plane of a triangle is inside it. Looks along the axis from which the triangle is
// largest.
static bool IsInTriangle(const GmVec3& point, const Corners& corners, const GmVec3& normal)
{
    const GmVec3 size = Abs(normal);
    // Leaves out the axis along which the normal is longest, since the triangle would look narrow
    // or empty from the others. A normal of (0, 1, 0) gives across = 1, and z and x remain.
    const u32 across = size.z > std::max(size.x, size.y) ? 2 : size.x >= size.y ? 0 : 1;
    const u32 i = (across + 1) % 3, j = (across + 2) % 3;
    const GmVec3 a = corners[1] - corners[0], b = corners[2] - corners[0], to = point - corners[0];
    float u, v;
    // Solves to = u * a + v * b. Points on the border count as inside.
    return GmSolve2x2(&u, &v, a[i], b[i], to[i], a[j], b[j], to[j]) && u >= 0 && v >= 0 && u + v <= 1;
}

// Finds when a sphere meets the edge from a to b, or its end b.
static bool FindEdge(const GmVec3& center, float radius, const GmVec3& motion, const GmVec3& a, const GmVec3& b,
                     float* time, GmVec3* point)
{
    const GmVec3 edge = a - b, from = center - b;
    const float squared = SquaredLength(edge), along = Dot(edge, motion), motionSquared = SquaredLength(motion);
    // The left side is the squared length of the cross product, so this asks whether the sine of
    // the angle between edge and motion is above 0.01. For smaller angles, or without motion, just
    // the end b is tested.
    if (motionSquared * squared - along * along > 0.0001f * motionSquared * squared) {
        // Without their parts along the edge, these describe a point that moves towards a circle,
        // as seen along the edge.
        const GmVec3 fromLine = from - edge * (Dot(edge, from) / squared), aside = motion - edge * (along / squared);
        // A sphere that starts near the line, but beyond the edge, may still meet the edge's end.
        if (SquaredLength(fromLine) > radius * radius) {
            // The end lies on the line, so a sphere that does not reach the line cannot reach the
            // end either.
            if (!FindEntry(fromLine, aside, radius, time) || *time >= 1) return false;
            // Is 0 at b and 1 at a. Beyond either one, the line was met outside the edge and the
            // test of b follows.
            const float at = Dot(edge, from + motion * *time) / squared;
            *point = b + edge * at;
            if (at >= 0 && at <= 1) return true;
        }
    }
    *point = b;
    // The end a is not tested here: FindTriangle passes each corner as b once.
    return FindEntry(from, motion, radius, time) && *time < 1;
}

static bool FindTriangle(const GmVec3& center, float radius, const GmVec3& motion, const Corners& corners,
                         const GmVec3& normal, float* time, GmVec3* point)
{
    // The point of the sphere that reaches the plane first.
    const GmVec3 lowest = center - normal * radius;
    const float height = Dot(normal, lowest - corners[0]), approach = -Dot(normal, motion);
    // The sphere must start wholly in front of the plane and reach it within the step. With a
    // height of 2 and an approach of 4 the time is 0.5. If it already cuts the plane, the edges
    // decide.
    if (height >= 0 && approach > 0 && approach >= height) {
        *time = height / approach;
        *point = lowest + motion * *time;
        // No edge can be met sooner, because the edges lie in the plane that the sphere has just
        // reached.
        if (IsInTriangle(*point, corners, normal)) return true;
    }
    *time = SGmSurfHitSet::kBeyond;
    // The sphere may reach the plane outside the triangle and touch an edge later, so the earliest
    // of the three is kept.
    for (u32 i = 0; i < 3; ++i) {
        float at;
        GmVec3 touched;
        if (!FindEdge(center, radius, motion, corners[(i + 1) % 3], corners[i], &at, &touched) || at >= *time) continue;
        *time = at;
        *point = touched;
    }
    return *time < SGmSurfHitSet::kBeyond;
}

static void SpheresMesh(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                        const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const SMeshSweep sweep(filter, moving, target, targetMotion);
    const GmIso4& place = target.Location;
    for (const auto& sphere : GmPlacedSpheres(moving)) {
        const float radius = sphere.Radius;
        const GmVec3 center = GmVec3(sphere.Center).InverseTransform(place);
        const auto meet = [&](const GmSurfMesh::STriangle& triangle, const Corners& corners, u32 index) {
            float time;
            GmVec3 normal, point;
            // The order matters: FindFront sets the normal that FindTriangle needs, and rejects
            // ignored backs before the costlier test.
            if (!sweep.FindFront(triangle, &normal) ||
                !FindTriangle(center, radius, sweep.Motion, corners, normal, &time, &point) ||
                time >= hits->GetBestTime())
                return;
            // On a face this is the face's normal; at an edge or a corner it slants towards the
            // centre of the sphere.
            GmVec3 away = center + sweep.Motion * time - point;
            // A sphere without a radius has its centre on the touched point, which gives no
            // direction.
            if (!away.Normalize()) away = normal;
            hits->AddOrReplace(
                { time, point.MultIso4(place), away.MultMat3(place), triangle.SurfaceId, &target, index });
        };
        sweep.ForEachTriangle({ center, { radius, radius, radius } }, meet);
    }
}

// Sweeps only the sphere at the capsule's Start. If the capsule's other end is nearer to the front of a triangle, the
// triangle is extended to a prism as long as the capsule, so that the sphere meets the prism when the capsule meets the
// triangle.
static void CapsuleMesh(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                        const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const SMeshSweep sweep(filter, moving, target, targetMotion);
    const auto& capsule = moving.As<GmSurfCapsule>();
    const GmIso4 &place = target.Location, toMesh = GmIso4(moving.Location).MultLeftInverse(place);
    const float radius = capsule.Radius;
    const GmVec3 start = GmVec3(capsule.Start).MultIso4(toMesh), &motion = sweep.Motion;
    // Leads from the capsule's other end to its Start. When the other end touches a point p, Start
    // is at p + back, which is why the triangle is extended this way.
    const GmVec3 back = -(capsule.Direction * capsule.Length).MultMat3(toMesh);
    GmVec3 dir = motion;
    dir.Normalize();

    const auto meet = [&](const GmSurfMesh::STriangle& triangle, const Corners& corners, u32 index) {
        const auto add = [&](float time, const GmVec3& point, const GmVec3& normal) {
            // Drops hits whose normal does not oppose the motion clearly, so that a capsule
            // sliding along a face is not stopped by it.
            if (Dot(dir, normal) < -0.00001f)
                hits->AddOrReplace({ time, GmVec3(point).MultIso4(place), GmVec3(normal).MultMat3(place),
                                     triangle.SurfaceId, &target, index });
        };
        const auto meetFace = [&](const Corners& face, const GmVec3& normal) {
            // An overlap at the start is settled first: FindTriangle does not find a face that the
            // sphere already cuts.
            if (const auto touch = GmTouchTriangle(start, radius, face, normal)) {
                hits->AddPenetration(GmVec3(touch->Depth).MultMat3(place));
                return add(0, touch->Point, touch->Normal);
            }
            float time;
            GmVec3 point;
            // Leaves out a face that the motion leads away from, and a hit that is not before the
            // best one.
            if (Dot(normal, motion) > 0 || !FindTriangle(start, radius, motion, face, normal, &time, &point) ||
                time >= hits->GetBestTime())
                return;
            GmVec3 away = start + motion * time - point;
            add(time, point, away.Normalize() ? away : normal);
        };
        GmVec3 normal = triangle.Plane.Normal;
        if (filter.IsTwoSided && Dot(normal, motion) > 0) normal = -normal;
        meetFace(corners, normal);
        // Otherwise the other end is not nearer to the front than Start, and the triangle itself
        // is enough.
        if (!(Dot(normal, back) > 0)) return;

        // The first three corners are the triangle, the last three the same corners moved by
        // `back`, so corner i + 3 lies opposite corner i.
        const GmVec3 body[] = { corners[0],        corners[1],        corners[2],
                                corners[0] + back, corners[1] + back, corners[2] + back };
        // The moved triangle, then two triangles for each of the three sides. The order of the
        // corners in a row sets the direction of the normal, by which meetFace leaves out faces,
        // so it must not be changed.
        constexpr u8 kFaces[][3] = { { 3, 4, 5 }, { 0, 1, 3 }, { 1, 4, 3 }, { 1, 2, 4 },
                                     { 2, 5, 4 }, { 2, 0, 5 }, { 0, 3, 5 } };
        for (const auto& [a, b, c] : kFaces) {
            GmPlane plane;
            if (plane.SetFromPoints(body[a], body[b], body[c])) meetFace({ body[a], body[b], body[c] }, plane.Normal);
        }
    };
    // Though one sphere is swept, the search must cover the whole capsule, or triangles near its
    // other end would be missed.
    const GmVec3 end = start - back, around = { radius, radius, radius };
    sweep.ForEachTriangle(GmBoxAligned().SetMinMax(Min(start, end) - around, Max(start, end) + around), meet);
}

static void BoxMesh(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                    const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const SMeshSweep sweep(filter, moving, target, targetMotion);
    const GmIso4 toMesh = GmIso4(moving.Location).MultLeftInverse(target.Location);
    const GmBoxAligned& box = moving.As<GmSurfAabb>().Box;
    const GmConvexBox body(box, toMesh);
    const auto meet = [&](const GmSurfMesh::STriangle& triangle, const Corners& corners, u32 index) {
        SGmSweptOverlap overlap;
        // Box, triangle and motion are all in the space of the mesh here, so Record gets the
        // target's location.
        if (GmConvexSweepTest(body, GmConvexTriangle(corners, triangle.Plane.Normal), sweep.Motion, &overlap))
            Record(overlap, target.Location, moving.Motion, triangle.SurfaceId, target, index, hits);
    };
    sweep.ForEachTriangle(GmBoxAligned(box).Transform(toMesh), meet);
}

static void PolyhedronMesh(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                           const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const SMeshSweep sweep(filter, moving, target, targetMotion);
    const GmIso4 toMesh = GmIso4(moving.Location).MultLeftInverse(target.Location);
    const auto& polyhedron = moving.As<GmSurfConvexPolyhedron>();
    // Uses the polyhedron's own vertices and axes as they are. The few corners of a triangle are
    // brought into its space instead, and Record therefore gets the moving surface's location.
    const SGmConvexSet body = { polyhedron.Vertices, polyhedron.FaceAxes, polyhedron.EdgeAxes };
    const GmVec3 motion = GmVec3(sweep.Motion).MultMat3Transposed(toMesh);
    // The corners are taken by value because they are changed.
    const auto meet = [&](const GmSurfMesh::STriangle& triangle, Corners corners, u32 index) {
        for (GmVec3& corner : corners) corner.InverseTransform(toMesh);
        const GmVec3 normal = GmVec3(triangle.Plane.Normal).MultMat3Transposed(toMesh);
        SGmSweptOverlap overlap;
        if (GmConvexSweepTest(body, GmConvexTriangle(corners, normal), motion, &overlap))
            Record(overlap, moving.Location, moving.Motion, triangle.SurfaceId, target, index, hits);
    };
    // The tree and sweep.Motion belong to the space of the mesh, so the box for the search must be
    // in it too.
    sweep.ForEachTriangle(polyhedron.GetBox(toMesh), meet);
}

static void CylinderMesh(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                         const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const SMeshSweep sweep(filter, moving, target, targetMotion);
    const auto& surf = moving.As<GmSurfVCylinder>();
    // The cylinder is upright in the world, but its axis may slant in the space of a turned mesh.
    const GmCylinder cylinder = { GmVec3(moving.Location.Transl).InverseTransform(target.Location),
                                  GmVec3{ 0, 1, 0 }.MultMat3Transposed(target.Location), surf.Radius, surf.Height };
    const auto meet = [&](const GmSurfMesh::STriangle& triangle, const Corners& corners, u32 index) {
        GmVec3 normal;
        SGmSweptOverlap overlap;
        if (sweep.FindFront(triangle, &normal) &&
            GmCylinderSweepTest(cylinder, sweep.Motion, corners, normal, &overlap))
            Record(overlap, target.Location, moving.Motion, triangle.SurfaceId, target, index, hits);
    };
    sweep.ForEachTriangle(surf.GetBox(moving.Location).Transform(GmIso4(target.Location).Invert()), meet);
}

static void RayMesh(const SGmSurfFilter& filter, const SGmRay& ray, const SGmSurfPlaced& target,
                    const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    const auto& mesh = target.As<GmSurfMesh>();
    const GmVec3 origin = GmVec3(ray.Origin).InverseTransform(target.Location);
    // Keeps its length, so that a time of 1 is the end of the ray.
    const GmVec3 dir = (ray.Displacement - targetMotion).MultMat3Transposed(target.Location);
    for (GmBoxTreeSegmentQuery query(mesh.GetTree(), origin, origin + dir); query.Next();) {
        const GmSurfMesh::STriangle& triangle = mesh.Triangles[query.Current];
        if (triangle.SurfaceId == filter.IgnoredSurfaceId) continue;
        const float height = triangle.Plane.GetDistance(origin), approach = -Dot(triangle.Plane.Normal, dir);
        // The height at the end of the ray is height - approach. A height of 2 and an approach of
        // 5 end at -3, and the plane is met at 2 / 5 = 0.4. Two-sided rays need a change of sign;
        // others must start in front and end on or behind the plane.
        const bool crosses = filter.IsTwoSided ? std::signbit(height) != std::signbit(height - approach)
                                               : height >= 0 && height <= approach;
        float time;
        // The cheap tests on the plane come first, and the triangle is examined only for a time
        // that can still count.
        if (!crosses || !SafeDivide(&time, height, approach) || time > hits->GetBestTime() ||
            !IsInTriangle(origin + dir * time, mesh.GetCorners(triangle), triangle.Plane.Normal))
            continue;
        hits->AddOrReplace({ time, ray.Origin + ray.Displacement * time,
                             GmVec3(triangle.Plane.Normal).MultMat3(target.Location), triangle.SurfaceId, &target,
                             query.Current });
    }
}

namespace {
using enum EGmSurfType;
using FSweep = void (*)(const SGmSurfFilter&, const SGmSurfMoving&, const SGmSurfPlaced& target,
                        const GmVec3& targetMotion, SGmSurfHitSet*);
// The order of the types matters: a sphere that moves towards a mesh has an entry, a mesh that
// moves towards a sphere has none.
struct SSweepPair {
    EGmSurfType Moving, Target;
    FSweep Sweep;
};
constexpr SSweepPair kSweepPairs[] = {
    { Sphere, Sphere, SpheresSpheres },
    { Sphere, MultiSphere, SpheresSpheres },
    { MultiSphere, Sphere, SpheresSpheres },
    { MultiSphere, MultiSphere, SpheresSpheres },
    { Sphere, Mesh, SpheresMesh },
    { MultiSphere, Mesh, SpheresMesh },
    { Aabb, Mesh, BoxMesh },
    { ConvexPolyhedron, Mesh, PolyhedronMesh },
    { Capsule, Mesh, CapsuleMesh },
    { VCylinder, VCylinder, CylinderCylinder },
    { VCylinder, Mesh, CylinderMesh },
};
// Spreads the pairs over a square table when the program is compiled, so that a lookup needs no
// search. Pairs that are not listed stay null. A type with a value above CompoundInstance would
// need a larger kCount.
constexpr auto kSweeps = [] {
    constexpr u32 kCount = u32(CompoundInstance) + 1;
    std::array<std::array<FSweep, kCount>, kCount> table{};
    for (const auto& [moving, target, sweep] : kSweepPairs) table[u32(moving)][u32(target)] = sweep;
    return table;
}();
} // namespace

void GmSurfSweep(const SGmSurfFilter& filter, const SGmSurfMoving& moving, const SGmSurfPlaced& target,
                 const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    // For a null entry nothing happens, and `hits` stays as it was.
    if (const FSweep sweep = kSweeps[u32(moving.Surf->Type)][u32(target.Surf->Type)])
        sweep(filter, moving, target, targetMotion, hits);
}

// Must hold before the surface is treated as a set of spheres, since the casts do not check the
// type.
static bool HasSpheres(const GmSurf& surf) { return surf.Type == Sphere || surf.Type == MultiSphere; }

void GmSurfCastRay(const SGmSurfFilter& filter, const SGmRay& ray, const SGmSurfPlaced& target,
                   const GmVec3& targetMotion, SGmSurfHitSet* hits)
{
    if (HasSpheres(*target.Surf)) RaySpheres(filter, ray, target, targetMotion, hits);
    if (target.Surf->Type == Mesh) RayMesh(filter, ray, target, targetMotion, hits);
}

bool GmSurfFindDistanceToSpheres(const SGmSurfFilter& filter, const GmSegment& segment, float maxDistance,
                                 const SGmSurfPlaced& target, float* distance)
{
    if (!HasSpheres(*target.Surf) || target.As<GmSurfPrimitive>().SurfaceId == filter.IgnoredSurfaceId) return false;
    bool isFound = false;
    for (const auto& [radius, center] : GmPlacedSpheres(target)) {
        const float toCenter = Length(center - GmSegmentClosestPoint(segment, center));
        // The limit counts from the surface of the sphere, hence the radius. With a distance of 5
        // to the centre and a radius of 1, the result is 4.
        if (toCenter > maxDistance + radius) continue;
        const float to = std::max(0.0f, toCenter - radius);
        // The first sphere sets `distance` without reading it, so the caller need not give it a
        // value; it stays unchanged if nothing is found.
        if (!isFound || to < *distance) *distance = to;
        isFound = true;
    }
    return isFound;
}
