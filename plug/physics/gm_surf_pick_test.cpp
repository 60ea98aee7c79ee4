/*
 * Tests picking by ray and selection by volume. Tables of placed shapes with known results cover
 * the simple shapes, and random rays through a random mesh are compared with a plain loop over its
 * triangles. MakeItem and AddTriangle build the input; a mesh needs Rebuild after its last
 * triangle before a ray is sent through it. The random test also checks the functions for the
 * nearest points of lines and segments, on which picking relies.
 */
#include "plug/physics/gm_surf_pick.h"

#include "core/gm/gm_distance.h"
#include "core/gm/gm_mat4.h"
#include "core/gm/gm_random.h"
#include "core/gm/gm_triangle.h"
#include "plug/physics/gm_surf_mesh.h"
#include "tests/nearly.h"

static const GmLine kAlongZ = { {}, { 0, 0, 1 } };

static SGmSurfPickItem MakeItem(const GmSurf& surf, const GmVec3& at, u32 id = 0)
{
    return { { &surf, { {}, at } }, id };
}

// Gives each triangle three vertices of its own, so that the index of a vertex divided by 3 is the
// index of its triangle. The plane stays empty until Rebuild.
static void AddTriangle(GmSurfMesh& mesh, const GmVec3& a, const GmVec3& b, const GmVec3& c)
{
    const u32 first = u32(mesh.Vertices.size());
    mesh.Vertices.insert(mesh.Vertices.end(), { a, b, c });
    mesh.Triangles.push_back({ .Plane = {}, .Vertices = { first, first + 1, first + 2 } });
}

TEST(GmSurfFindNearestPoint, FindsWhereARayMeetsOrPassesAShape)
{
    const GmSurfSphere sphere; // all shapes here have a radius of 1
    const GmSurfCapsule capsule;
    GmSurfCircle edgeOn, facing;
    facing.Normal = { 0, 0, 1 };
    // The sphere at x = 3 is missed: its nearest point is at x = 3 - 1 = 2, and its distance of -5
    // shows that it is behind the origin. The circle seen from its edge gives 5 - 1 = 4 and its
    // own centre.
    const struct {
        const GmSurf& Surf;
        GmVec3 At;
        float DistAlongRay;
        GmVec3 NearestPoint;
    } cases[] = {
        { sphere, { 0, 0, 5 }, 4, { 0, 0, 4 } },      { sphere, { 3, 0, -5 }, -5, { 2, 0, -5 } },
        { capsule, { 0, -0.9f, 5 }, 4, { 0, 0, 4 } }, { capsule, { 0, 3, 5 }, 5, { 0, 2, 5 } },
        { facing, { 0.5f, 0, 5 }, 5, { 0, 0, 5 } },   { facing, { 3, 0, 5 }, 5, { 2, 0, 5 } },
        { edgeOn, { 3, 0, 5 }, 4, { 3, 0, 5 } },
    };
    for (const auto& [surf, at, distAlongRay, nearestPoint] : cases) {
        SCOPED_TRACE(testing::Message() << u32(surf.Type) << " at " << at.x << ", " << at.y);
        SGmSurfPickResult pick;
        ASSERT_TRUE(GmSurfFindNearestPoint(kAlongZ, MakeItem(surf, at), &pick));
        EXPECT_FLOAT_EQ(pick.DistAlongRay, distAlongRay);
        EXPECT_NEARLY(pick.NearestPoint, nearestPoint);
    }
}

TEST(GmSurfFindNearestPoint, TakesTheNearestItemWithinTheTolerance)
{
    const GmMat4 projection = GmMat4().SetProjection(GmFrustum(), true);
    const GmSurfSphere sphere;
    const GmSurfAabb box;
    GmSurfMesh mesh;
    AddTriangle(mesh, { -5, -1, 0 }, { 1, -1, 0 }, { 1, 5, 0 });
    mesh.Rebuild();
    // The ray misses the first sphere by a quarter of its distance, and the next two by a twentieth.
    std::vector<SGmSurfPickItem> items = { MakeItem(box, { 0, 0, 1 }, 1), MakeItem(sphere, { 2, 0, 4 }, 2),
                                           MakeItem(sphere, { 1.4f, 0, 8 }, 3), MakeItem(sphere, { -1.4f, 0, 8 }, 4) };
    // All three spheres are within 0.3, and the one at distance 4 is nearest. The box is nearer
    // still, but rays do not pick boxes.
    EXPECT_EQ(GmSurfPickItems(kAlongZ, items, projection, 0.3f), 2u);
    // Items 3 and 4 are both at distance 8, and the first in the list stays.
    EXPECT_EQ(GmSurfPickItems(kAlongZ, items, projection, 0.1f), 3u);
    EXPECT_EQ(GmSurfPickItems(kAlongZ, items, projection, 0.01f), kNothingPicked);

    items.push_back(MakeItem(sphere, { 0, 0, -4 }, 6)); // behind the viewer
    EXPECT_EQ(GmSurfPickItems(kAlongZ, items, projection, 0.1f), 3u);

    const u32 vertexIds[] = { 10, 11, 12 };
    items.push_back(MakeItem(mesh, { 0, 0, 6 }, 5));
    items.back().VertexIds = vertexIds;
    // The ray meets the triangle at distance 6, where its second corner has the greatest weight,
    // 4/6. That corner has the id 11.
    EXPECT_EQ(GmSurfPickItems(kAlongZ, items, projection, 0.1f), 11u);
    // With a single id left, the picked index 1 is out of range, and the id of the item is
    // returned.
    items.back().VertexIds = std::span(vertexIds).first(1);
    EXPECT_EQ(GmSurfPickItems(kAlongZ, items, projection, 0.1f), 5u);
}

TEST(GmSurfFindNearestPoint, MatchesABruteForceSearch)
{
    u32 seed = 1, hitCount = 0;
    const auto random = [&](float size) { return GmRandRealSeeded(&seed, -size, size); };
    const auto getPoint = [&](float size) { return GmVec3{ random(size), random(size), random(size) }; };
    const auto getLine = [&] {
        // Divided by its length because rays must have directions of length 1.
        const GmVec3 dir = getPoint(1);
        return GmLine{ getPoint(5), dir / Length(dir) };
    };
    GmSurfMesh mesh;
    for (u32 i = 0; i < 100; ++i) {
        const GmVec3 center = getPoint(4), a = center + getPoint(1), b = center + getPoint(1), c = center + getPoint(1);
        for (u32 twice = 0; twice < 2; ++twice) AddTriangle(mesh, a, b, c); // the first of two equal triangles is found
    }
    mesh.Rebuild();

    for (u32 i = 0; i < 100; ++i) {
        const GmLine ray = getLine(), other = getLine();
        SGmSurfPickResult pick, plain;
        // The returned value is not needed: after a miss, `pick` still has its default values, and
        // so has `plain`.
        GmSurfFindNearestPoint(ray, MakeItem(mesh, {}), &pick);
        for (const GmSurfMesh::STriangle& triangle : mesh.Triangles) {
            const auto [a, b, c] = mesh.GetCorners(triangle);
            GmTriangleHit hit;
            // The strict comparison keeps the first of two equal triangles, as the search by tree
            // must do.
            if (GmIntersectRayTriangleTwoSided(ray.Point, ray.Dir, a, b, c, &hit) && hit.t < plain.DistAlongRay)
                plain = { hit.t, {}, s32(triangle.Vertices[0]) };
        }
        EXPECT_EQ(pick.DistAlongRay, plain.DistAlongRay);
        // `pick` names the corner with the greatest weight and `plain` the first corner, so only
        // the triangles can be compared.
        EXPECT_EQ(pick.VertexIndex / 3, plain.VertexIndex / 3);
        hitCount += plain.VertexIndex >= 0;

        GmVec3 nearestPoint;
        const GmVec3 onLine = ray.Point + ray.Dir * GmLineLineClosest(ray, other, &nearestPoint);
        // The shortest connection of two lines is perpendicular to both, so both products must be
        // close to 0.
        EXPECT_NEAR(std::fabs(Dot(nearestPoint - onLine, ray.Dir)) + std::fabs(Dot(nearestPoint - onLine, other.Dir)),
                    0, 1e-3f);

        // Every tenth segment is parallel to the ray, where the nearest points are not unique.
        const GmSegment segment = { other.Point, i % 10 ? other.Dir : -ray.Dir, 2 };
        const GmVec3 onRay = ray.Point + ray.Dir * GmRaySegmentClosest(ray, segment, &nearestPoint);
        float least = 1e9f;
        // The steps are 1/128 long, so the best point is at most 1/256, or about 0.0039, from a
        // tried one. The tolerance of 0.004 below allows for that.
        for (float at = -2; at <= 2; at += 1.0f / 128) {
            const GmVec3 tried = segment.Center + segment.Dir * at;
            // The limit of 0 keeps the compared point from lying behind the origin of the ray.
            least =
                std::min(least, Length(ray.Point + ray.Dir * std::max(0.0f, Dot(ray.Dir, tried - ray.Point)) - tried));
        }
        EXPECT_NEAR(Length(nearestPoint - onRay), least, 0.004f);
    }
    // Makes sure that the comparison did not pass merely because the rays missed.
    EXPECT_GT(hitCount, 10u);
}

TEST(GmSurfSelectInVolume, FindsShapesAndMeshVerticesInTheVolume)
{
    // The volume reaches from 1 to 2 along x and y, and from 100 to 110 along z.
    const GmFrustum volume = GmFrustum().SetOrtho({ { 1.5f, 1.5f, 5 }, { 0.5f, 0.5f, 5 } });
    const GmIso4 frame = { {}, { 0, 0, 100 } };
    const GmSurfSphere sphere;
    const GmSurfAabb box;
    const GmSurfCircle circle;
    GmSurfCapsule pole;
    pole.Radius = 0.1f;
    pole.Length = 40;
    // The sphere at x = 0.1 reaches x = 1.1 and so enters the volume. The last two poles end at y
    // = 1.1 and 0.8; with their radius of 0.1 they reach 1.2 and 0.9, on either side of the limit
    // at 1.
    const struct {
        const GmSurf& Surf;
        GmVec3 At;
        bool IsSelected;
    } cases[] = {
        { sphere, { 0.1f, 1.5f, 105 }, true },  { sphere, { 1.5f, 1.5f, 112 }, false },
        { box, { 1.1f, 1.1f, 105 }, true },     { box, { 0.9f, 1.1f, 105 }, false },
        { circle, { 0.1f, 1.5f, 105 }, true },  { circle, { 1.5f, 0.9f, 105 }, false },
        { pole, { 1.5f, -28, 105 }, true },     { pole, { 1.5f, -38.9f, 105 }, true },
        { pole, { 1.5f, -39.2f, 105 }, false },
    };
    for (const auto& [surf, at, isSelected] : cases) {
        SCOPED_TRACE(testing::Message() << u32(surf.Type) << " at " << at.x << ", " << at.y);
        // Both items have the id 0, which must be returned once.
        const SGmSurfPickItem twice[] = { MakeItem(surf, at), MakeItem(surf, at) };
        EXPECT_EQ(GmSurfSelectInVolume(volume, frame, twice).size(), isSelected ? 1u : 0u);
    }

    GmSurfMesh mesh;
    AddTriangle(mesh, {}, { 5, 0, 0 }, { 0, 0, 1 });
    const u32 vertexIds[] = { 12, 11, 10 };
    SGmSurfPickItem items[] = { MakeItem(mesh, { 1.5f, 1.5f, 105 }, 1), MakeItem(mesh, { 1.5f, 1.5f, 105 }, 2) };
    items[1].VertexIds = vertexIds;
    // The first item has no vertex ids and adds nothing. Of the second one, the corner at x = 6.5
    // is outside, which leaves the first and the last id.
    EXPECT_EQ(GmSurfSelectInVolume(volume, frame, items), (CFastBuffer<u32>{ 12, 10 }));
}
