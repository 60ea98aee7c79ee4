/*
 * Checks ray queries on visuals. The main test shoots random rays at random meshes and compares
 * RayIntersect, with and without the triangle tree, with a plain search in doubles that shares no
 * intersection code with it. The others use small regular surfaces to check ties at shared
 * corners, NaN positions, boxes of sub-visuals and lookups by texture coordinates.
 */
#include "core/gm/gm_random.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

struct CRandom {
    u32 State = 1;
    float Number(float a, float b) { return GmRandRealSeeded(&State, a, b); }
    // Braces fix the order of the three draws. As arguments of a function call they could be drawn
    // in any order, and the meshes would differ between compilers.
    GmVec3 Point(float size) { return { Number(-size, size), Number(-size, size), Number(-size, size) }; }
};

// Finds the nearest hit by a plain method, in doubles: tests on which side of each edge the ray passes.
float FindNearest(CPlugVisual3D& visual, const SPlugVisualRay& ray)
{
    struct SVec {
        double X, Y, Z;
    };
    const auto wide = [](const GmVec3& v) { return SVec{ v.x, v.y, v.z }; };
    const auto minus = [](SVec a, SVec b) { return SVec{ a.X - b.X, a.Y - b.Y, a.Z - b.Z }; };
    const auto volume = [](SVec a, SVec b, SVec c) {
        return a.X * (b.Y * c.Z - b.Z * c.Y) + a.Y * (b.Z * c.X - b.X * c.Z) + a.Z * (b.X * c.Y - b.Y * c.X);
    };
    const SVec origin = wide(ray.Origin), direction = wide(ray.Direction);
    float nearest = std::numeric_limits<float>::infinity();
    std::vector<u16> room;
    const auto indices = visual.GetTriangles(room);
    for (size_t i = 0; i < indices.size(); i += 3) {
        SVec p[3];
        for (u32 k = 0; k < 3; ++k) p[k] = minus(wide(visual.GetVertexArray()[indices[i + k]].Pos), origin);
        // Three equal signs mean that the ray's line passes inside all edges. Corners (-1, -1,
        // -2), (3, -1, -2), (-1, 3, -2) and direction (0, 0, -1) give -8, -4, -4; below, t = -32 /
        // -16 = 2.
        const double a = volume(direction, p[1], p[2]), b = volume(direction, p[2], p[0]),
                     c = volume(direction, p[0], p[1]);
        // Negative volumes mean that the ray runs against Cross(p1 - p0, p2 - p0), the only way a
        // one-sided ray can hit. A repeated corner makes one volume exactly 0, so such a triangle
        // is no hit, whatever t becomes.
        const bool isHit = (a > 0 && b > 0 && c > 0 && !ray.IsOneSided) || (a < 0 && b < 0 && c < 0);
        const double t = volume(p[0], p[1], p[2]) / (a + b + c);
        if (isHit && t > ray.MinDist) nearest = std::min(nearest, float(t));
    }
    return nearest;
}

} // namespace

TEST(Rays, FindTheNearestTriangle)
{
    CRandom random;
    u32 hits = 0;
    for (u32 round = 0; round < 20; ++round) {
        CPlugVisualIndexedTriangles visual;
        visual.SetVertexCount(30 * (round + 1));
        for (auto& vertex : visual.GetVertexArray()) vertex.Pos = random.Point(10);
        for (u32 i = 0; i < 60 * (round + 1); ++i)
            visual.GetIndices().push_back(u16(GmRandIntSeeded(&random.State, 0, s32(visual.GetVertexCount() - 1))));
        visual.ComputeBBox();
        for (u32 k = 0; k < 200; ++k) {
            if (k % 50 == 49) { // before the last of every 50 rays, the mesh is changed
                visual.GetVertexArray()[k % 30].Pos = random.Point(10);
                visual.GetIndices()[k % 30] = 0;
                // This must follow both edits: the tree built for earlier rays still holds the old
                // boxes and corner indices.
                visual.MarkChanged();
            }
            SPlugVisualRay ray = { random.Point(12), random.Point(1), k % 2 == 0, k % 3 ? 0 : 3.f };
            if (!ray.Direction.Normalize()) continue;
            const float expected = FindNearest(visual, ray);
            for (bool useTree : { false, true }) {
                ray.UseTriangleTree = useTree;
                const auto hit = visual.RayIntersect(ray);
                ASSERT_EQ(hit.has_value(), std::isfinite(expected)) << round << " " << k;
                if (!hit) continue;
                ++hits;
                ASSERT_NEAR(hit->Dist, expected, 1e-3f);
                ASSERT_LE(Dot(hit->Normal, ray.Direction), 0);
                const GmVec3 point = ray.Origin + ray.Direction * hit->Dist;
                ASSERT_LT(Length(visual.InterpolateVertex(*hit).Pos - point), 1e-3f);
            }
        }
    }
    // At most 20 * 200 * 2 = 8000 hits are possible. If nearly all rays missed, the comparisons
    // above would show little.
    EXPECT_GT(hits, 2000u);
}

// With the triangle tree, rays must hit the same triangles as without it, even at the corners of a flat grid, where the
// tree's boxes have no thickness.
TEST(Rays, HitTheSameTrianglesWithAndWithoutTriangleTree)
{
    const auto visual = MakeSurface(20, 20, [](float u, float v) { return GmVec3{ u * 7, v * 7, 0.1f }; });
    for (const auto& vertex : visual->GetVertexArray())
        for (float tilt : { 0.f, 0.1f }) {
            // Without tilt, the slowness in CBoxEntry is infinite along x and y. For a vertex on a
            // box's edge, only the margin keeps the product from being 0 times infinity, which is
            // NaN.
            GmVec3 direction = { tilt, 0, -1 };
            direction.Normalize();
            SPlugVisualRay ray = { vertex.Pos - direction * 3, direction };
            const auto plainHit = visual->RayIntersect(ray);
            ray.UseTriangleTree = true;
            const auto hit = visual->RayIntersect(ray);
            ASSERT_EQ(hit.has_value(), plainHit.has_value());
            if (hit) {
                // The tree tries triangles in another order, so this relies on CNearestHit
                // preferring the lowest index at equal distance, and on SearchTree still entering
                // boxes that begin exactly at the nearest hit.
                ASSERT_EQ(hit->TriangleIndex, plainHit->TriangleIndex);
            }
        }
}

TEST(Rays, IgnoreTrianglesWithNanVertices)
{
    const auto visual = MakeSurface(2, 2, [](float u, float v) { return GmVec3{ u, v, 0 }; });
    visual->GetVertexArray()[0].Pos.x = std::numeric_limits<float>::quiet_NaN();
    // The ray at 0.1 meets a triangle that uses vertex 0; the one at 0.9 meets an intact one,
    // which the tree must still reach.
    for (float x : { 0.1f, 0.9f }) {
        SPlugVisualRay ray = { { x, 0.2f, 1 }, { 0, 0, -1 } };
        ray.UseTriangleTree = true;
        EXPECT_EQ(visual->RayIntersect(ray).has_value(), x > 0.5f);
    }
}

TEST(Rays, SkipSubVisualsWhoseBoxTheyMiss)
{
    const auto visual = MakeSurface(1, 1, [](float u, float v) { return GmVec3{ u, v, 0 }; });
    const SPlugVisualRay ray = { { 0.4f, 0.3f, 2 }, { 0, 0, -1 } };
    // The first sub-visual ends where the next begins, so it holds indices 0 to 2. Its box spans 4
    // to 6 in x and y, far from the ray. Searches with the tree ignore sub-visuals.
    visual->SubVisuals = { { { { 5, 5, 0 }, { 1, 1, 1 } }, 0, 0 }, { visual->GetBBox(), 3, 0 } };
    ASSERT_FALSE(visual->RayIntersect(ray)); // the ray meets triangle 0, but the box of its sub-visual lies elsewhere
    visual->SubVisuals[0].Box = visual->GetBBox();
    ASSERT_TRUE(visual->RayIntersect(ray));
}

TEST(Rays, TrianglesAreFoundByTextureCoordinates)
{
    const auto visual = MakeSurface(8, 8, TorusAt);
    // This is a grid point (2/8, 1/8), where the flat triangles touch the torus; elsewhere the
    // tolerance would be too small.
    const auto vertex = visual->InterpolateAtUv({ 0.25f, 0.125f }, 0);
    ASSERT_TRUE(vertex);
    EXPECT_LT(Length(vertex->Pos - TorusAt(0.25f, 0.125f)), 1e-4f);
    EXPECT_FALSE(visual->FindTriangleAtUv({ 1.5f, 0 }, 0));
    EXPECT_FALSE(visual->FindTriangleAtUv({ 0, 0 }, 1));

    // Both points below lie in the first grid cell, 0.125 wide, on opposite sides of its diagonal.
    u32 cursor = 3;
    EXPECT_EQ(visual->FindTriangleAtUv({ 0.01f, 0.1f }, 0, &cursor)->TriangleIndex, 1u);
    // The search begins at triangle 1, which the call above has found. After the last triangle of the mesh, it goes on
    // at triangle 0.
    EXPECT_EQ(visual->FindTriangleAtUv({ 0.1f, 0.01f }, 0, &cursor)->TriangleIndex, 0u);
    EXPECT_EQ(cursor, 0u);
    EXPECT_TRUE(visual->FindTriangleInUvRect({ 0.9f, 0.9f, 3, 3 }, 0)); // the rectangle's middle is off the texture
    EXPECT_FALSE(visual->FindTriangleInUvRect({ 1.1f, 0.9f, 3, 3 }, 0));
}
