/*
 * Builds small crystals, passes their faces to TessellateFace and checks the resulting vertices
 * and triangles. The first test runs one unit face through a table of kinds, levels and curved
 * sides, and compares counts, winding, positions and area. The second bends a sheet of quads over
 * a sphere and checks that neighbouring patches share their border points and that the surface
 * follows the sphere.
 */
#include "plug/crystal/tessellation.h"
#include "tests/crystals.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

using enum ECrystalFaceKind;
using CTriangles = std::vector<std::array<u32, 3>>;

// Returns the triangles of a square from (0, 0) to (1, 1) in the plane z = 0, or of its lower left half if `kind` is a
// triangle. At the corners, the texture coordinates are x and y. `curves` are the pairs of corners whose edge is on a
// curve.
static SCrystalFaceTessellation TessellateUnitFace(ECrystalFaceKind kind, u32 level,
                                                   std::vector<std::pair<u32, u32>> curves)
{
    CCrystal crystal;
    std::array<CCrystalVertex*, 4> slots;
    // adds the vertices in a mixed order, so that the edges between them run in both directions
    for (const u32 slot : { 2, 0, 3, 1 }) slots[slot] = crystal.AddVertex({ float(slot % 2), float(slot / 2), 0 });
    SCrystalFace& face = *crystal.AddFace(kind, slots);
    for (const auto& [a, b] : curves) crystal.AddEdge(slots[a], slots[b])->CurveId = s32(crystal.TakeId());
    crystal.Update();
    // The result starts with one stale vertex and one stale triangle, so the counts come out wrong
    // if TessellateFace does not clear it first.
    SCrystalFaceTessellation result = { { {} }, { {} } };
    TessellateFace(crystal, face, level, &result);
    return result;
}

TEST(CrystalTessellation, FacesAreDividedAlongTheirCurves)
{
    // Level 2 gives 5 points along a curved side. A quad curved only at the bottom then has 5
    // columns and 2 rows, so 10 vertices and 4 * 1 * 2 = 8 triangles. A triangle has 5 + 4 + 3 + 2
    // + 1 = 15 vertices and 4 * 4 = 16 triangles. Level 40 counts as 7, which gives 129 points.
    const struct {
        ECrystalFaceKind Kind;
        u32 Level;
        std::vector<std::pair<u32, u32>> Curves;
        size_t Vertices, Triangles;
        // If this is empty, only the number of triangles is checked. The lists also tell the two
        // ways through the code apart: a flat quad is split between corners 1 and 2, a curved one
        // between 0 and 3.
        CTriangles Exactly = {};
    } cases[] = {
        { Triangle, 3, { { 0, 1 } }, 3, 1, { { 0, 1, 2 } } },
        { Quad, 3, { { 0, 1 } }, 4, 2, { { 0, 1, 2 }, { 1, 3, 2 } } },
        { CurvedQuad, 3, {}, 4, 2, { { 0, 1, 2 }, { 1, 3, 2 } } },
        { CurvedQuad, 0, { { 0, 1 } }, 4, 2, { { 0, 1, 3 }, { 0, 3, 2 } } },
        { CurvedQuad, 2, { { 0, 1 } }, 10, 8 },
        { CurvedQuad, 2, { { 1, 3 } }, 10, 8 },
        { CurvedQuad, 2, { { 2, 3 }, { 0, 2 } }, 25, 32 },
        { CurvedQuad, 40, { { 0, 1 }, { 0, 2 } }, 129 * 129, 2 * 128 * 128 },
        { CurvedTriangle, 3, {}, 3, 1 },
        { CurvedTriangle, 0, { { 0, 1 } }, 3, 1, { { 0, 1, 2 } } },
        { CurvedTriangle, 1, { { 1, 2 } }, 6, 4, { { 0, 1, 3 }, { 3, 1, 4 }, { 1, 2, 4 }, { 3, 4, 5 } } },
        { CurvedTriangle, 2, { { 2, 0 } }, 15, 16 },
        { CurvedTriangle, 2, { { 0, 1 }, { 1, 2 }, { 2, 0 } }, 15, 16 },
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        const auto [vertices, triangles] = TessellateUnitFace(test.Kind, test.Level, test.Curves);
        EXPECT_EQ(vertices.size(), test.Vertices);
        EXPECT_EQ(triangles.size(), test.Triangles);
        EXPECT_TRUE(test.Exactly.empty() || triangles == test.Exactly);
        for (const SCrystalTessVertex& vertex : vertices) {
            ASSERT_NEAR(Distance(vertex.Normal, GmVec3(0, 0, 1)), 0, 1e-5);
            // The texture coordinates at the corners are x and y, so those of each vertex name the
            // place where it would lie on an evenly divided flat face.
            ASSERT_NEAR(Distance(vertex.Position, GmVec3(vertex.Uvs[0].x, vertex.Uvs[0].y, 0)), 0, 0.15);
        }
        // The area is signed, so a triangle that is turned over lowers the sum instead of adding
        // to it.
        float area = 0;
        for (const auto [a, b, c] : triangles)
            area +=
                Cross(vertices[b].Position - vertices[a].Position, vertices[c].Position - vertices[a].Position).z / 2;
        EXPECT_NEAR(area, GetCornerCount(test.Kind) == 4 ? 1 : 0.5, 1e-3);
    }
}

TEST(CrystalTessellation, NeighbouringCurvedFacesMeetWithoutGaps)
{
    constexpr u32 kQuads = 4, kLevel = 3, kSide = SubdivisionCount(kLevel);
    // This is the upper half of a sphere of radius 4 around (2, 2, 0), so the height is 4 in the
    // middle.
    const auto heightAt = [](float x, float y) { return std::sqrt(16 - (x - 2) * (x - 2) - (y - 2) * (y - 2)); };
    CCrystal crystal;
    BuildSheet(crystal, kQuads, kQuads, false, [&](float x, float y) { return GmVec3{ x, y, heightAt(x, y) }; });
    crystal.MakeFacesCurved(crystal.Faces.GetAll());
    // Edges along which x is constant get curve 1 and the others curve 0, so lines that cross
    // never share a curve.
    for (CCrystalEdge* edge : crystal.Edges) edge->CurveId = edge->Vertex0->Position.x == edge->Vertex1->Position.x;
    crystal.Update();

    std::vector<SCrystalFaceTessellation> patches;
    for (SCrystalFace* face : crystal.Faces) TessellateFace(crystal, *face, kLevel, &patches.emplace_back());
    // Vertices are stored row by row. The index holds only because each patch is curved in both
    // directions and so has 9 * 9 vertices.
    const auto at = [&](u32 patch, u32 column, u32 row) {
        return patches[patch].Vertices.at(row * kSide + column).Position;
    };
    for (u32 patch = 0; patch < patches.size(); ++patch)
        for (u32 i = 0; i < kSide; ++i) {
            // The first patch of each row of four has no neighbour on its left. For the others,
            // column 0 has to match column 8 of the patch before.
            if (patch % kQuads > 0) {
                EXPECT_NEARLY(at(patch, 0, i), at(patch - 1, kSide - 1, i));
            }
            if (patch >= kQuads) {
                EXPECT_NEARLY(at(patch, i, 0), at(patch - kQuads, i, kSide - 1));
            }
        }
    // If this patch were flat, its middle would lie more than 0.06 too low.
    const auto [middle, normal, uv] = patches[5].Vertices[kSide * kSide / 2];
    EXPECT_NEAR(middle.z, heightAt(middle.x, middle.y), 0.01);
    // The vector from the centre divided by the radius is the sphere's own normal. A product above
    // 0.99 allows about 8 degrees between the two.
    EXPECT_GT(Dot(normal, (middle - GmVec3(2, 2, 0)) / 4), 0.99f);
}
