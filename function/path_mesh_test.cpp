/*
 * Checks the path search on small meshes built by hand. MakeField lays out square cells as linked
 * triangles, and the local FindPath looks up the plane at the start before it searches. The tests
 * cover straight paths, the bend at a slope, detours around holes, links at a crowded edge, and a
 * mesh built from a visual.
 */
#include "function/path_mesh.h"

#include "core/gm/gm_random.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

namespace {

using FPath = std::vector<CPfmMesh::SPathPoint>;

// Makes a field of unit squares, without those that are holes. `height` gives the height for each x.
CPfmMesh MakeField(
    u32 width, u32 length, const std::function<bool(u32, u32)>& isHole = {},
    const std::function<float(u32)>& height = [](u32) { return 0.f; })
{
    CPfmMesh mesh;
    // The height depends on x alone, so a field can slope along its width but is level along z.
    const auto at = [&](u32 x, u32 z) { return GmVec3{ float(x), height(x), float(z) }; };
    for (u32 x = 0; x < width; ++x)
        for (u32 z = 0; z < length; ++z) {
            if (isHole && isHole(x, z)) continue;
            // Both triangles of a square are wound so that they face up. AddTriangle leaves out
            // triangles that face down.
            mesh.AddTriangle(at(x, z), at(x, z + 1), at(x + 1, z + 1));
            mesh.AddTriangle(at(x, z), at(x + 1, z + 1), at(x + 1, z));
        }
    // The links can be made once all triangles are there. Without them a path could not pass from
    // one triangle to the next.
    mesh.LinkNeighbours();
    return mesh;
}

bool FindPath(CPfmMesh& mesh, const GmVec3& from, const GmVec3& to, FPath* path)
{
    return mesh.FindPath(mesh.FindPlane(from), from, to, path);
}

} // namespace

TEST(PathMesh, PathsOnFlatGroundAreStraight)
{
    CPfmMesh strip = MakeField(5, 1);
    FPath path;
    ASSERT_TRUE(FindPath(strip, { 0.2f, 0, 0.9f }, { 4.8f, 0, 0.1f }, &path));
    ASSERT_EQ(path.size(), 2u);
    EXPECT_EQ(path[1].Pos, (GmVec3{ 4.8f, 0, 0.1f }));
    EXPECT_EQ(path[1].PlaneId, strip.FindPlane(path[1].Pos));
    // A search that fails must leave the path as it was: the two points found above are still
    // there at the end.
    EXPECT_FALSE(strip.FindPath(CPfmMesh::kNone, {}, {}, &path));
    EXPECT_FALSE(CPfmMesh().FindPath(0, {}, {}, &path));
    EXPECT_EQ(path.size(), 2u);
}

TEST(PathMesh, PathsBendWhereTheSlopeBegins)
{
    // Corners up to x = 3 have height 0, and the one at x = 4 has height 1, so the slope begins at
    // x = 3.
    CPfmMesh strip = MakeField(6, 1, {}, [](u32 x) { return x > 3 ? float(x - 3) : 0.f; });
    FPath path;
    ASSERT_TRUE(FindPath(strip, { 0.2f, 0, 0.5f }, { 5.8f, 2.8f, 0.5f }, &path));
    EXPECT_TRUE(std::ranges::any_of(path, [](const auto& point) {
        return Length(point.Pos - GmVec3{ 3, 0, 0.5f }) < 0.2f;
    }));
}

TEST(PathMesh, PathsLeadAroundHoles)
{
    u32 random = 1;
    // Holes are where x % 5 is 3 and z % 4 is 1 or 2, for example x = 3 with z = 1 and 2. They
    // touch neither each other nor the border, so the ground stays connected and a path must exist
    // between any two points.
    const auto isHole = [](u32 x, u32 z) { return x * 7 % 5 == 1 && z * 3 % 4 > 1; };
    constexpr u32 kSize = 20;
    CPfmMesh field = MakeField(kSize, kSize, isHole);
    const auto isInHole = [&](const GmVec3& p) { // returns whether a point lies well inside a hole
        const float x = p.x - std::floor(p.x), z = p.z - std::floor(p.z);
        // The margin lets a path run along the edge of a hole. It also keeps x = 20 from being
        // looked up as a square.
        return std::min({ x, z, 1 - x, 1 - z }) > 1e-3f && isHole(u32(p.x), u32(p.z));
    };
    const auto somewhere = [&] {
        GmVec3 point;
        do point = { GmRandRealSeeded(&random, 0, kSize), 0, GmRandRealSeeded(&random, 0, kSize) };
        while (isInHole(point));
        return point;
    };
    for (u32 i = 0; i < 2000; ++i) {
        const GmVec3 from = somewhere(), to = somewhere();
        FPath path;
        ASSERT_TRUE(FindPath(field, from, to, &path));
        ASSERT_EQ(path.front().Pos, from);
        ASSERT_EQ(path.back().Pos, to);
        for (u32 k = 0; k + 1 < path.size(); ++k)
            for (float t = 0; t <= 1; t += 0.01f)
                ASSERT_FALSE(isInHole(path[k].Pos * (1 - t) + path[k + 1].Pos * t)) << i << ' ' << k << ' ' << t;
    }
}

// A third triangle at an edge takes over the link of the first one.
TEST(PathMesh, LinksThreeTrianglesAtAnEdge)
{
    CPfmMesh mesh;
    const GmVec3 a{ 0, 0, 0 }, b{ 0, 0, 1 };
    mesh.AddTriangle(a, b, { 1, 0, 0 });
    mesh.AddTriangle(b, a, { -1, 0, 0 });
    mesh.AddTriangle(b, a, { -1, 1, 0 });
    mesh.AddTriangle(a, { 1, 0, 0 }, b); // this triangle faces down, and is left out
    mesh.LinkNeighbours();
    ASSERT_EQ(mesh.GetTriangleCount(), 3u);
    // Slot 0 is the edge from the first corner to the second. Triangle 1 still points to triangle
    // 0, which now points to triangle 2, so links need not be mutual.
    EXPECT_EQ(mesh.GetNeighbours(0)[0], 2u);
    EXPECT_EQ(mesh.GetNeighbours(1)[0], 0u);
    EXPECT_EQ(mesh.GetNeighbours(2)[0], 0u);
    FPath path;
    EXPECT_TRUE(FindPath(mesh, { 0.2f, 0, 0.2f }, { -0.5f, 0.5f, 0.2f }, &path));
}

TEST(PathMesh, IsMadeFromAVisual)
{
    const CMwNodRef<CPlugVisualIndexedTriangles> visual(new CPlugVisualIndexedTriangles);
    visual->SetVertexCount(4);
    const GmVec3 points[] = { { 0, 0, 0 }, { 0, 0, 1 }, { 1, 0, 1 }, { 0.05f, 0, 1 } };
    for (u32 i = 0; i < 4; ++i) visual->GetVertexArray()[i].Pos = points[i];
    visual->GetIndices() = { 0, 1, 2, 0, 1, 1, 0, 1, 3 }; // an ordinary triangle, one without area, and a very thin one
    CFuncPathMesh mesh;
    mesh.SetVisual(visual.Get());
    // The point is 5 above the ground, and its cell is found all the same.
    const s32 cell = mesh.FindCell({ 0.2f, 5, 0.8f });
    EXPECT_NE(cell, -1);
    // This point lies in both the ordinary and the very thin triangle, and must get the cell of
    // the ordinary one.
    EXPECT_EQ(mesh.FindCell({ 0.01f, 0, 0.9f }), cell);
}
