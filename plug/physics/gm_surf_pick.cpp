/*
 * Finds the item that a ray picks, and the items that a volume selects. GmSurfPickItems asks
 * GmSurfFindNearestPoint about one item after another, and that function chooses a routine by the
 * type of the surface. An item counts if its result lies in front of the ray's origin and close to
 * the ray on the screen; of those, the one with the smallest distance wins. GmSurfSelectInVolume
 * instead brings the items into the space of the volume, tests their shapes there and then goes
 * through the vertices of meshes.
 */
#include "plug/physics/gm_surf_pick.h"

#include "core/gm/gm_distance.h"
#include "core/gm/gm_triangle.h"
#include "plug/physics/gm_surf_mesh.h"

#include <unordered_set>

static GmVec3 GetPointTowards(const GmVec3& center, GmVec3 dir, float radius)
{
    dir.Normalize();
    return center + dir * radius;
}

// `distAlongRay` tells which point of the ray is nearest to `center`.
static SGmSurfPickResult PickSphere(const GmLine& ray, float distAlongRay, const GmVec3& center, float radius)
{
    // Leads from the centre to the ray. On a hit, the result is one radius before the nearest
    // point of the ray, which is exact only if the ray goes through the centre: with the nearest
    // point at 5 and a radius of 1 it is 4, however far aside the ray passes.
    const GmVec3 aside = ray.Point + ray.Dir * distAlongRay - center;
    if (radius * radius > SquaredLength(aside))
        return { distAlongRay - radius, ray.Point + ray.Dir * (distAlongRay - radius) };
    return { distAlongRay, GetPointTowards(center, aside, radius) };
}

static GmSegment GetAxis(const GmSurfCapsule& capsule, const GmIso4& place)
{
    // The segment is stored by its middle and half its length. The middle takes the whole
    // placement, the direction only the rotation.
    const float half = capsule.Length / 2;
    return { (capsule.Start + capsule.Direction * half).MultIso4(place), GmVec3(capsule.Direction).MultMat3(place),
             half };
}

static SGmSurfPickResult PickCapsule(const GmLine& ray, const GmSurfCapsule& capsule, const GmIso4& place)
{
    GmVec3 nearest;
    // The point of the axis nearest to the ray serves as the centre of a sphere, so the capsule
    // needs no test of its own.
    const float distAlongRay = GmRaySegmentClosest(ray, GetAxis(capsule, place), &nearest);
    return PickSphere(ray, distAlongRay, nearest, capsule.Radius);
}

static SGmSurfPickResult PickCircle(const GmLine& ray, const GmSurfCircle& circle, const GmIso4& place)
{
    const GmVec3 center = GmVec3(circle.Center).MultIso4(place), normal = GmVec3(circle.Normal).MultMat3(place);
    float distAlongRay;
    // A ray along the plane, which sees the circle from its edge, has no single meeting point. The
    // result is then one radius before the point of the ray nearest to the centre.
    if (!GmPlane{ normal, -Dot(normal, center) }.IntersectRay(ray.Point, ray.Dir, &distAlongRay))
        return { GmLineProjectParam(ray, center) - circle.Radius, center };
    const GmVec3 met = ray.Point + ray.Dir * distAlongRay;
    const bool isInside = SquaredLength(met - center) < circle.Radius * circle.Radius;
    return { distAlongRay, isInside ? met : GetPointTowards(center, met - center, circle.Radius) };
}

static bool PickMesh(const GmLine& ray, const GmSurfMesh& mesh, const GmIso4& place, SGmSurfPickResult* result)
{
    // A placement keeps lengths, so a distance found along this line also holds for `ray` itself.
    const GmLine line = { GmVec3(ray.Point).InverseTransform(place), GmVec3(ray.Dir).MultMat3Transposed(place) };
    const GmBoxAligned& bounds = mesh.GetTree().Bounds;
    const GmVec3 middle = line.Point + line.Dir * GmLineProjectParam(line, bounds.Center);
    // The tree is searched with a segment, not with an endless line, hence the need for two end
    // points.
    const GmVec3 half = line.Dir * (2 * Length(bounds.HalfDiag)); // long enough to reach well beyond the mesh

    GmTriangleHit best, hit;
    u32 picked = kNothingPicked;
    for (GmBoxTreeSegmentQuery query(mesh.GetTree(), middle - half, middle + half); query.Next();) {
        const auto [a, b, c] = mesh.GetCorners(mesh.Triangles[query.Current]);
        if (!GmIntersectRayTriangleTwoSided(line.Point, line.Dir, a, b, c, &hit)) continue;
        // The tree does not return triangles by distance. Of two at the same distance the lower
        // index wins, so the result does not depend on the tree's order.
        if (picked != kNothingPicked && std::pair(hit.t, query.Current) > std::pair(best.t, picked)) continue;
        best = hit;
        picked = query.Current;
    }
    if (picked == kNothingPicked) return false;
    // The weights belong to a, b and c in this order. With u = 4/6 and v = 1/6 they are 1/6, 4/6
    // and 1/6, and b is picked.
    const float weights[] = { 1 - best.u - best.v, best.u, best.v };
    *result = { best.t, ray.Point + ray.Dir * best.t, s32(mesh.Triangles[picked].Vertices[GmArgMax(weights)]) };
    return true;
}

bool GmSurfFindNearestPoint(const GmLine& ray, const SGmSurfPlaced& target, SGmSurfPickResult* result)
{
    const GmIso4& place = target.Location;
    switch (target.Surf->Type) {
    case EGmSurfType::Sphere:
        *result =
            PickSphere(ray, GmLineProjectParam(ray, place.Transl), place.Transl, target.As<GmSurfSphere>().Radius);
        return true;
    case EGmSurfType::Capsule:
        *result = PickCapsule(ray, target.As<GmSurfCapsule>(), place);
        return true;
    case EGmSurfType::Circle:
        *result = PickCircle(ray, target.As<GmSurfCircle>(), place);
        return true;
    case EGmSurfType::Mesh:
        return PickMesh(ray, target.As<GmSurfMesh>(), place, result);
    default:
        return false;
    }
}

u32 GmSurfPickItems(const GmLine& ray, std::span<const SGmSurfPickItem> items, const GmMat4& projection,
                    float tolerance)
{
    float best = std::numeric_limits<float>::max();
    u32 id = kNothingPicked;
    for (const SGmSurfPickItem& item : items) {
        // Made anew for each item, so that VertexIndex is -1 again after a mesh.
        SGmSurfPickResult pick;
        // Items behind the origin of the ray, or around it, are not picked.
        if (!GmSurfFindNearestPoint(ray, item, &pick) || !(pick.DistAlongRay > 0 && pick.DistAlongRay < best)) continue;
        const GmVec3 onRay = ray.Point + ray.Dir * pick.DistAlongRay;
        // This must come before `best` changes, or an item too far from the ray would hide a valid
        // one behind it.
        if (!(GmScreenDistanceSquared(projection, onRay, pick.NearestPoint) < tolerance * tolerance)) continue;
        best = pick.DistAlongRay;
        // An index of -1 becomes the largest u32, which is beyond the end of VertexIds, so that
        // the item's own id is taken.
        id = u32(pick.VertexIndex) < item.VertexIds.size() ? item.VertexIds[u32(pick.VertexIndex)] : item.Id;
    }
    return id;
}

// Returns whether a capsule reaches into the volume. Tests the capsule piece by piece, because one box around a slanted
// capsule would be mostly empty.
static bool ReachesInto(const GmFrustum& volume, const GmSegment& axis, float radius)
{
    constexpr u32 kPieceCount = 10;
    // The centres of the pieces lie two `half` apart. For a half length of 20, `half` is 2 long
    // and the centres are at -18, -14 and so on up to 18.
    const GmVec3 half = axis.Dir * (axis.HalfLength / kPieceCount), first = axis.Center - half * (kPieceCount - 1);
    for (u32 i = 0; i < kPieceCount; ++i)
        if (volume.IntersectsBox({ first + half * float(2 * i), Abs(half) + GmVec3{ radius, radius, radius } }))
            return true;
    return false;
}

static bool IsSelected(const GmFrustum& volume, const SGmSurfPlaced& item, const GmIso4& toVolume)
{
    switch (item.Surf->Type) {
    case EGmSurfType::Sphere:
        return volume.IntersectsBox(item.Surf->GetBox(toVolume));
    case EGmSurfType::Aabb:
        return volume.ContainsPoint(GmVec3(item.As<GmSurfAabb>().Box.Center).MultIso4(toVolume));
    case EGmSurfType::Capsule:
        return ReachesInto(volume, GetAxis(item.As<GmSurfCapsule>(), toVolume), item.As<GmSurfCapsule>().Radius);
    case EGmSurfType::Circle: {
        const auto& circle = item.As<GmSurfCircle>();
        // Flat along the normal: a radius of 1 and a normal along z give { 1, 1, 0.01 }.
        const GmVec3 half = (GmVec3{ 1, 1, 1 } - Abs(circle.Normal) * 0.99f) * circle.Radius;
        return volume.IntersectsBox(GmBoxAligned{ circle.Center, half }.Transform(toVolume));
    }
    default:
        return false;
    }
}

CFastBuffer<u32> GmSurfSelectInVolume(const GmFrustum& volume, const GmIso4& frame,
                                      std::span<const SGmSurfPickItem> items)
{
    CFastBuffer<u32> ids;
    std::unordered_set<u32> seen;
    const auto add = [&](u32 id) {
        // The set drops repeated ids, while the buffer keeps the order in which they were found.
        if (seen.insert(id).second) ids.push_back(id);
    };
    for (const SGmSurfPickItem& item : items) {
        const GmIso4 toVolume = GmIso4(item.Location).MultLeftInverse(frame);
        if (IsSelected(volume, item, toVolume)) add(item.Id);
        if (item.Surf->Type != EGmSurfType::Mesh) continue;
        const CFastBuffer<GmVec3>& vertices = item.As<GmSurfMesh>().Vertices;
        // Without exactly one id per vertex the mesh is left out, which also keeps the index below
        // in range.
        if (item.VertexIds.size() != vertices.size()) continue;
        for (size_t i = 0; i < vertices.size(); ++i)
            if (volume.ContainsPoint(GmVec3(vertices[i]).MultIso4(toVolume))) add(item.VertexIds[i]);
    }
    return ids;
}
