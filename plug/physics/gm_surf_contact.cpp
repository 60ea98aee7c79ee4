/*
 * Finds where two placed surfaces overlap, and describes each overlap by a depth, a normal and a
 * point on either surface. GmSurfFindContacts picks a function by the two surface types from a
 * table that holds each pair in one order; for the other order it swaps the arguments and reverses
 * the new contacts. Two primitives get one contact at most. Against a mesh, the tree of boxes
 * yields the candidate triangles, and each of them can add a contact. Contacts are appended to the
 * caller's buffer, and they point to both placed surfaces, which must therefore outlive them.
 */
#include "plug/physics/gm_convex_set.h"
#include "plug/physics/gm_placed_spheres.h"
#include "plug/physics/gm_surf_convex.h"
#include "plug/physics/gm_surf_mesh.h"

#include <utility>

using Contacts = CFastBuffer<SGmSurfContact>;
using Corners = std::array<GmVec3, 3>;

// Exchanges the roles of the two surfaces. Depth and the normals are seen from the first surface,
// so they change sign, while IsOnFace describes the touch itself and stays.
void SGmSurfContact::Reverse()
{
    std::swap(PointOnFirst, PointOnSecond);
    std::swap(FirstSurfaceId, SecondSurfaceId);
    std::swap(First, Second);
    Depth = -Depth;
    Normal = -Normal;
    TriangleNormal = -TriangleNormal;
}

// Adds a contact between two primitives.
static bool Add(Contacts* contacts, const SGmSurfPlaced& a, const SGmSurfPlaced& b, const GmVec3& depth,
                const GmVec3& normal, const GmVec3& pointOnA, const GmVec3& pointOnB, bool isOnFace = false)
{
    const u8 idOfA = a.As<GmSurfPrimitive>().SurfaceId, idOfB = b.As<GmSurfPrimitive>().SurfaceId;
    // There is no triangle here, so the contact normal also serves as the triangle normal.
    contacts->push_back({ depth, normal, pointOnA, pointOnB, idOfA, idOfB, isOnFace, normal, &a, &b });
    return true;
}

// Adds one contact at most: between `a`, which is a single sphere, and the first sphere of `b` that overlaps it.
static bool SphereSpheres(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    const GmVec3& center = a.Location.Transl;
    const float radius = a.As<GmSurfSphere>().Radius;
    for (const auto& sphere : GmPlacedSpheres(b)) {
        const GmVec3 toB = sphere.Center - center;
        const float reach = radius + sphere.Radius, distance = Length(toB);
        // Spheres that only just touch are skipped, and so are distances that are not a number,
        // because the test is a negated "greater than".
        if (!(reach * reach > SquaredLength(toB))) continue;
        if (distance > 0.00001f) {
            // The normal points from `b` to `a`. With radii 1 and 0.5 and centres 1.2 apart, the
            // reach is 1.5 and the depth 0.3.
            const GmVec3 normal = -toB / distance, point = center - normal * radius;
            return Add(contacts, a, b, normal * (reach - distance), normal, point, point);
        }
        // Centres this close give no usable direction, so the sphere is pushed straight down.
        const float depth = b.Surf->Type == EGmSurfType::Ellipsoid ? reach : sphere.Radius;
        return Add(contacts, a, b, { 0, -depth, 0 }, { 0, -1, 0 }, center, center);
    }
    return false;
}

// Treats both ellipsoids as if they were not turned. The contact does not push them out of each other.
static bool EllipsoidEllipsoid(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    const GmVec3 &centerA = a.Location.Transl, &centerB = b.Location.Transl, toA = centerA - centerB;
    // Returns how far an ellipsoid reaches towards the other one, as a part of the distance between their centres.
    const auto getReach = [&](const GmVec3& radii) {
        // The centres' offset, divided by the radii, has length 1 where it meets the surface. With
        // a radius of 2 along x and centres 5 apart on x, the reach is 1 / 2.5 = 0.4, so two such
        // ellipsoids cover 0.8 of the distance and do not meet.
        return 1 / Length({ toA.x / radii.x, toA.y / radii.y, toA.z / radii.z });
    };
    GmVec3 normal = toA;
    // Must come before getReach, which would divide by zero if the centres coincide.
    if (!normal.Normalize()) return Add(contacts, a, b, {}, { 0, -1, 0 }, centerA, centerB);
    const float reachA = getReach(a.As<GmSurfEllipsoid>().Radii), reachB = getReach(b.As<GmSurfEllipsoid>().Radii);
    if (!(reachA + reachB > 1)) return false;
    // `toA` still has its full length here, because the reaches are parts of it. Only `normal` was
    // normalised.
    return Add(contacts, a, b, {}, normal, centerA - toA * reachA, centerB + toA * reachB);
}

// Adds no contact if the centre of the sphere is inside the box.
static bool SphereBox(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    const float radius = a.As<GmSurfSphere>().Radius;
    const GmBoxAligned& box = b.As<GmSurfAabb>().Box;
    const GmVec3 center = GmVec3(a.Location.Transl).InverseTransform(b.Location);
    // Clamping the centre to the box, in the space of the box, gives the point of the box nearest
    // to it.
    const GmVec3 nearest = Max(box.Min(), Min(center, box.Max())), out = center - nearest;
    if (radius * radius < out.x * out.x + (out.y * out.y + out.z * out.z)) return false;
    const GmVec3 point = GmVec3(nearest).MultIso4(b.Location), toA = a.Location.Transl - point;
    const float distance = Length(toA);
    if (nearest == center || distance == 0) return false;
    const GmVec3 normal = toA / distance;
    return Add(contacts, a, b, normal * (radius - distance), normal, point, point);
}

// Both cylinders stand upright on their origins. Only the translation of a location is used, so a
// turned cylinder is treated as if it were not turned.
static bool CylinderCylinder(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    const auto &cylinderA = a.As<GmSurfVCylinder>(), &cylinderB = b.As<GmSurfVCylinder>();
    const GmVec3 &baseA = a.Location.Transl, &baseB = b.Location.Transl;
    GmVec3 toB = { baseB.x - baseA.x, 0, baseB.z - baseA.z };
    const float reach = cylinderA.Radius + cylinderB.Radius;
    // How far `a` must rise to stand on top of `b`, and how far it must sink to hang below it.
    // With heights of 2 and bases at 1.5 and 0, these are 0.5 and 3.5.
    const float up = baseB.y + cylinderB.Height - baseA.y, down = baseA.y + cylinderA.Height - baseB.y;
    if (reach * reach < SquaredLength(toB) || up < 0 || down < 0) return false;

    float distance = Length(toB);
    if (!toB.Normalize()) {
        // The axes coincide, so any sideways direction is equally short. The x axis is taken.
        toB = { 1, 0, 0 };
        distance = 0;
    }
    const float aside = reach - distance;
    const auto add = [&](const GmVec3& normal, float depth, const GmVec3& offset) {
        return Add(contacts, a, b, normal * depth, normal, baseA + offset, baseA + offset);
    };
    // The shortest way out wins, and a tie goes to the side. In the example above, an `aside` of
    // 0.6 loses to the 0.5 upwards, so `a` is lifted by 0.5.
    if (std::min(up, down) >= aside) return add(-toB, aside, toB * cylinderA.Radius);
    return up < down ? add({ 0, 1, 0 }, up, {}) : add({ 0, -1, 0 }, down, { 0, cylinderA.Height, 0 });
}

// Looks for an axis that separates the boxes among the three face normals of each box and the nine
// cross products of their edges. If there is none, the axis with the least overlap gives the
// contact. All of this happens in a space centred on box `a` and aligned with it.
static bool BoxBox(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    const auto getFrame = [](const SGmSurfPlaced& placed) {
        GmIso4 frame = placed.Location;
        frame.Transl = GmVec3(placed.As<GmSurfAabb>().Box.Center).MultIso4(placed.Location);
        return frame;
    };
    const GmIso4 frame = getFrame(a), other = getFrame(b);
    const GmVec3 halfA = a.As<GmSurfAabb>().Box.HalfDiag, halfB = b.As<GmSurfAabb>().Box.HalfDiag;
    const GmVec3 toB = GmVec3(other.Transl).InverseTransform(frame);
    const std::array<GmVec3, 3> axesA = { { { 1, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } } };
    const std::array<GmVec3, 3> axesB = { other.GetAxisX().MultMat3Transposed(frame),
                                          other.GetAxisY().MultMat3Transposed(frame),
                                          other.GetAxisZ().MultMat3Transposed(frame) };

    float least = std::numeric_limits<float>::max();
    GmVec3 depth, point;
    // Returns whether the boxes overlap along `axis`. Uses the same vector for both boxes, because the cross product of
    // nearly parallel edges is mostly rounding errors, and would differ if it were computed for each box.
    const auto overlapsAlong = [&](const GmVec3& axis) {
        const float reachA = Dot(halfA, Abs(axis));
        const float reachB = Dot(halfB, Abs({ Dot(axis, axesB[0]), Dot(axis, axesB[1]), Dot(axis, axesB[2]) }));
        // The cross product of parallel edges is almost zero and says nothing, so it must not
        // separate the boxes or win as the least overlap.
        if (reachA + reachB < 0.00001f) return true;
        const float distance = Dot(toB, axis), overlap = reachA + reachB - std::fabs(distance);
        if (overlap < 0) return false;
        const float length = Length(axis);
        // Axes need not have length 1, so overlaps are divided by the length before they are
        // compared. On a tie the earlier axis stays, which favours faces over edges.
        if (overlap / length < least) {
            least = overlap / length;
            const GmVec3 towardsB = axis * ((distance < 0 ? -1 : 1) / length);
            depth = towardsB * -least;
            // The middle of the overlap, measured from the centre of `a`. With half sizes of 1 and
            // centres 1.5 apart on x, the overlap is 0.5 and the point lies at 1 - 0.25 = 0.75.
            point = towardsB * (reachA / length - least / 2);
        }
        return true;
    };
    if (!std::ranges::all_of(axesA, overlapsAlong) || !std::ranges::all_of(axesB, overlapsAlong)) return false;
    for (const GmVec3& axisA : axesA)
        for (const GmVec3& axisB : axesB)
            if (!overlapsAlong(Cross(axisA, axisB))) return false;

    // The depth is a direction and is only turned, while the point is also moved.
    depth.MultMat3(frame);
    point.MultIso4(frame);
    GmVec3 normal = depth;
    normal.Normalize();
    return Add(contacts, a, b, depth, normal, point, point, true);
}

// Returns whether the corners of a triangle run the wrong way round as seen from the front. The corners of a mirrored
// copy do.
static bool RunsBackwards(const Corners& corners, const GmVec3& normal)
{
    return Dot(Cross(corners[1] - corners[0], corners[2] - corners[0]), normal) < 0;
}

// Touches the triangle only from its front: the centre must lie on the front side of the plane or
// in it, and no further away than the radius. The nearest point is then sought on the face, an
// edge or a corner. The returned normal points from that point to the centre, but the depth always
// runs along the triangle's normal.
std::optional<SGmSphereTouch> GmTouchTriangle(const GmVec3& center, float radius, const Corners& corners,
                                              const GmVec3& normal)
{
    const float height = Dot(normal, center - corners[0]);
    if (!(height >= 0 && height <= radius)) return {};
    // The radius of the circle in which the sphere cuts the triangle's plane.
    const float cut = std::sqrt(radius * radius - height * height);
    // `front` fits the order of the corners, so that `out` below points away from the triangle for
    // mirrored copies too.
    const GmVec3 foot = center - normal * height, front = RunsBackwards(corners, normal) ? -normal : normal;
    for (u32 i = 0; i < 3; ++i) {
        const GmVec3 &from = corners[i], &to = corners[(i + 1) % 3];
        GmVec3 edge = to - from;
        edge.Normalize();
        const GmVec3 out = Cross(edge, front);
        const float beyond = Dot(out, foot - from);
        if (beyond > cut) return {};
        // The foot lies on the inner side of this edge, so another edge decides. The first edge
        // that has the foot outside settles the result.
        if (!(beyond > 0)) continue;

        const bool isBefore = Dot(edge, foot - from) < 0;
        const bool isAfter = Dot(edge, foot - to) > 0;
        const bool isCorner = isBefore || isAfter;
        const GmVec3 point = isBefore ? from : isAfter ? to : foot - out * beyond;
        const GmVec3 toCenter = center - point;
        const float squared = SquaredLength(toCenter);
        // An edge needs no test against the radius, because `beyond` is at most `cut`. A corner
        // can be further away than its edge's line and needs one. Tiny distances give no
        // direction.
        if (!(squared > (isCorner ? 1e-10f : 0.00001f)) || (isCorner && squared > radius * radius)) return {};
        const float distance = std::sqrt(squared);
        const GmVec3 away = toCenter / distance;
        // Only the part of the overlap along the triangle's normal is kept. With radius 1, height
        // 0.4 and the foot 0.3 beyond the edge, the distance is 0.5, the overlap 0.5 and the depth
        // 0.5 * 0.8 = 0.4.
        return SGmSphereTouch{ normal * (Dot(away, normal) * (radius - distance)), away, point };
    }
    if (height == 0) return {};
    return SGmSphereTouch{ normal * (radius - height), normal, foot, true };
}

// Calls `use` for each triangle whose box meets `box`, which is in the space of the mesh. Returns whether `use` added
// contacts.
template <class T>
static bool AddPerTriangle(const GmSurfMesh& mesh, const GmBoxAligned& box, Contacts* contacts, T use)
{
    // The buffer may already hold contacts of other surfaces, so its growth is what counts.
    const size_t before = contacts->size();
    for (GmBoxTreeBoxQuery query(mesh.GetTree(), box); query.Next();) {
        const GmSurfMesh::STriangle& triangle = mesh.Triangles[query.Current];
        use(triangle, mesh.GetCorners(triangle));
    }
    return contacts->size() > before;
}

// Takes each sphere into the space of the mesh with its radius unchanged, so the mesh's location
// must not scale.
static bool SpheresMesh(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    bool isTouching = false;
    for (const auto& [radius, center] : GmPlacedSpheres(a)) {
        const GmVec3 local = GmVec3(center).InverseTransform(b.Location);
        const auto add = [&](const GmSurfMesh::STriangle& triangle, const Corners& corners) {
            const auto touch = GmTouchTriangle(local, radius, corners, triangle.Plane.Normal);
            if (!touch) return;
            const GmVec3 normal = GmVec3(touch->Normal).MultMat3(b.Location);
            contacts->push_back({ GmVec3(touch->Depth).MultMat3(b.Location), normal, center - normal * radius,
                                  GmVec3(touch->Point).MultIso4(b.Location), a.As<GmSurfPrimitive>().SurfaceId,
                                  triangle.SurfaceId, touch->IsOnFace,
                                  GmVec3(triangle.Plane.Normal).MultMat3(b.Location), &a, &b });
        };
        // Does not stop at the first sphere that touches, because `|=` evaluates its right side
        // every time.
        isTouching |= AddPerTriangle(b.As<GmSurfMesh>(), { local, { radius, radius, radius } }, contacts, add);
    }
    return isTouching;
}

// Works in a space where the ellipsoid is a sphere of radius 1.
static bool EllipsoidMesh(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    const GmVec3& radii = a.As<GmSurfEllipsoid>().Radii;
    if (!(radii.x > 0 && radii.y > 0 && radii.z > 0)) return false;
    const GmIso4 toMesh = GmIso4(a.Location).MultLeftInverse(b.Location);
    const auto shrink = [&](const GmVec3& v) { return GmVec3{ v.x / radii.x, v.y / radii.y, v.z / radii.z }; };
    const auto grow = [&](const GmVec3& v) { return GmVec3{ v.x * radii.x, v.y * radii.y, v.z * radii.z }; };
    const auto add = [&](const GmSurfMesh::STriangle& triangle, Corners corners) {
        // The plane is computed anew from the corners below, so their order must agree with the
        // front of the stored plane.
        if (RunsBackwards(corners, triangle.Plane.Normal)) std::swap(corners[1], corners[2]);
        for (GmVec3& corner : corners) corner = shrink(corner.InverseTransform(toMesh));
        GmPlane plane;
        // A triangle without an area has no plane and is skipped.
        if (!plane.SetFromPoints(corners[0], corners[1], corners[2])) return;
        const auto touch = GmTouchTriangle({}, 1, corners, plane.Normal);
        if (!touch) return;
        // Normals are divided by the radii where points are multiplied by them, or they would not
        // stay perpendicular to the surface. With radii 2, 1, 1, the normal (0.6, 0.8, 0) becomes
        // (0.3, 0.8, 0) before it is normalised.
        GmVec3 normal = shrink(touch->Normal).MultMat3(a.Location);
        normal.Normalize();
        contacts->push_back({ grow(touch->Depth).MultMat3(a.Location), normal,
                              grow(-touch->Normal).MultIso4(a.Location), grow(touch->Point).MultIso4(a.Location),
                              a.As<GmSurfPrimitive>().SurfaceId, triangle.SurfaceId, touch->IsOnFace,
                              GmVec3(triangle.Plane.Normal).MultMat3(b.Location), &a, &b });
    };
    return AddPerTriangle(b.As<GmSurfMesh>(), GmBoxAligned{ {}, radii }.Transform(toMesh), contacts, add);
}

// Adds a contact if a convex body meets a triangle. The body and the triangle are given in the space of `frame`.
static void AddConvex(const SGmSurfPlaced& a, const SGmSurfPlaced& b, const SGmConvexSet& body, const GmIso4& frame,
                      const GmConvexTriangle& corners, const GmSurfMesh::STriangle& triangle, Contacts* contacts)
{
    constexpr float kTolerance = 0.0001f;
    GmVec3 axis;
    float depth;
    if (!GmConvexSeparatingAxisTest(corners, body, kTolerance, &axis, &depth)) return;
    // No touching point is computed: both points of the contact are the origin of `a`.
    const GmVec3 normal = (-axis).MultMat3(frame), &origin = a.Location.Transl;
    contacts->push_back({ normal * depth, normal, origin, origin, a.As<GmSurfPrimitive>().SurfaceId, triangle.SurfaceId,
                          false, GmVec3(triangle.Plane.Normal).MultMat3(b.Location), &a, &b });
}

// Works in the space of the mesh, so the box is converted once and the triangles are used as they
// are.
static bool BoxMesh(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    const GmBoxAligned& box = a.As<GmSurfAabb>().Box;
    const GmIso4 toMesh = GmIso4(a.Location).MultLeftInverse(b.Location);
    const GmConvexBox body(box, toMesh);
    const auto add = [&](const GmSurfMesh::STriangle& triangle, const Corners& corners) {
        AddConvex(a, b, body, b.Location, { corners, triangle.Plane.Normal }, triangle, contacts);
    };
    return AddPerTriangle(b.As<GmSurfMesh>(), GmBoxAligned(box).Transform(toMesh), contacts, add);
}

// Works in the space of the polyhedron, so its lists of corners and axes are used as they are and
// each triangle is converted instead.
static bool PolyhedronMesh(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts)
{
    const auto& polyhedron = a.As<GmSurfConvexPolyhedron>();
    const GmIso4 toMesh = GmIso4(a.Location).MultLeftInverse(b.Location);
    const auto add = [&](const GmSurfMesh::STriangle& triangle, Corners corners) {
        for (GmVec3& corner : corners) corner.InverseTransform(toMesh);
        const GmVec3 normal = GmVec3(triangle.Plane.Normal).MultMat3Transposed(toMesh);
        AddConvex(a, b, { polyhedron.Vertices, polyhedron.FaceAxes, polyhedron.EdgeAxes }, a.Location,
                  { corners, normal }, triangle, contacts);
    };
    // The tree lies in the space of the mesh, so the query needs the polyhedron's box there.
    return AddPerTriangle(b.As<GmSurfMesh>(), polyhedron.GetBox(toMesh), contacts, add);
}

namespace {
using enum EGmSurfType;
using FFindContacts = bool (*)(const SGmSurfPlaced& a, const SGmSurfPlaced& b, Contacts* contacts);
struct SPair {
    EGmSurfType First, Second;
    FFindContacts Find;
};
// Each pair stands here in one order only, with the surface that the function expects as `a`
// first. A pair that is missing in both orders, such as an ellipsoid and a box, gives no contacts.
constexpr SPair kPairs[] = {
    { Sphere, Sphere, SphereSpheres },
    { Sphere, MultiSphere, SphereSpheres },
    { Sphere, Ellipsoid, SphereSpheres },
    { Sphere, Aabb, SphereBox },
    { Sphere, Mesh, SpheresMesh },
    { MultiSphere, Mesh, SpheresMesh },
    { Ellipsoid, Ellipsoid, EllipsoidEllipsoid },
    { Ellipsoid, Mesh, EllipsoidMesh },
    { Aabb, Aabb, BoxBox },
    { Aabb, Mesh, BoxMesh },
    { ConvexPolyhedron, Mesh, PolyhedronMesh },
    { VCylinder, VCylinder, CylinderCylinder },
};
// CompoundInstance must stay the last surface type, or the types after it would index past the
// table.
constexpr u32 kTypeCount = u32(CompoundInstance) + 1;
constexpr auto kTable = [] {
    std::array<std::array<FFindContacts, kTypeCount>, kTypeCount> table{};
    for (const auto& [first, second, find] : kPairs) table[u32(first)][u32(second)] = find;
    return table;
}();
} // namespace

// Returns whether contacts were added. Compounds are not in the table, so they give false here.
bool GmSurfFindContacts(const SGmSurfPlaced& first, const SGmSurfPlaced& second, Contacts* contacts)
{
    const u32 a = u32(first.Surf->Type), b = u32(second.Surf->Type);
    if (kTable[a][b]) return kTable[a][b](first, second, contacts);
    const size_t before = contacts->size();
    if (!kTable[b][a] || !kTable[b][a](second, first, contacts)) return false;
    // The function saw the surfaces swapped, so its contacts are turned back to the caller's
    // order. Those that were in the buffer before are left alone.
    for (SGmSurfContact& contact : std::span(*contacts).subspan(before)) contact.Reverse();
    return true;
}
