/*
 * Checks the search for mesh errors and the growing of selections on meshes that are built in
 * memory. Some tests place a few known elements and compare exact results, while others draw
 * random meshes from a generator with a fixed seed, so that a failure comes back on the next run.
 * Elements are looked up by id, which relies on ids counting up from 0 in the order of creation.
 * The order in which a test adds its elements is therefore part of its meaning.
 */
#include "game/asset_editors/modeller/mesh_errors.h"
#include "game/asset_editors/modeller/mesh_selection.h"
#include "tests/crystals.h"

#include <gtest/gtest.h>

#include <random>

TEST(MeshErrors, AreFoundAtVerticesEdgesAndFaces)
{
    CCrystal mesh;
    BuildCube(mesh);
    CheckMeshErrors(mesh);
    for (const SCrystalFace* face : mesh.Faces) EXPECT_EQ(face->Errors, 0u);

    CCrystalVertex* const lone = mesh.AddVertex({ 0.5f, 0, 0 }); // a vertex of no face, in the middle of an edge
    // The squared distance to the cube's corner at (1, 1, 1) is 3 * 0.0005 * 0.0005 = 7.5e-7,
    // below the limit of 1e-5. `near` is 0.01 away from a corner, which gives 1e-4 and is too far.
    CCrystalVertex* const twin = mesh.AddVertex({ 1.0005f, 1.0005f, 1.0005f });
    CCrystalVertex* const near = mesh.AddVertex({ 0, 1.01f, 1 });
    // Hangs a third face on the edge between 2 and 3, which the top and the back of the cube
    // already share.
    mesh.AddTriangle(mesh.Vertices.GetById(2), mesh.Vertices.GetById(3), mesh.AddVertex({ 0, 3, 0 }));
    mesh.AddEdge(mesh.Vertices.GetById(0), mesh.Vertices.GetById(1));
    mesh.InvertFaces(FacesById(mesh, { kCubeFront }));
    CheckMeshErrors(mesh);
    EXPECT_EQ(lone->Errors, u32(kVertexWithoutEdge | kVertexOnForeignEdge));
    EXPECT_EQ(twin->Errors, u32(kVertexWithoutEdge | kVertexSuperposed));
    EXPECT_EQ(mesh.Vertices.GetById(7)->Errors, u32(kVertexSuperposed));
    EXPECT_EQ(near->Errors, u32(kVertexWithoutEdge)) << "far enough";
    EXPECT_EQ(EdgeBetween(mesh, 2, 3)->Errors, u32(kEdgeOfManyFaces));
    EXPECT_EQ(EdgeBetween(mesh, 0, 1)->Errors, u32(kEdgeDoubled));
    EXPECT_EQ(EdgeBetween(mesh, 4, 5)->Errors, u32(kEdgeOfOpposedFaces));
    EXPECT_EQ(mesh.Faces.GetById(kCubeTop)->Errors, u32(kFaceAtEdgeOfManyFaces | kFaceOpposed));
    EXPECT_EQ(mesh.Faces.GetById(kCubeBack)->Errors, u32(kFaceAtEdgeOfManyFaces));
    EXPECT_EQ(GetErrorMessage(*lone), u"This vertex has no edge. You should delete it or bind it to another vertex.");
}

// Compares the errors found at vertices with those of a search through all vertices and edges.
TEST(MeshErrors, VertexErrorsMatchAPlainSearch)
{
    std::mt19937 random(1);
    u32 found = 0;
    for (int round = 0; round < 200; ++round) {
        CCrystal mesh;
        // On the coarse grid, only vertices at the same place are superposed. On the fine one,
        // neighbours count too: 0.003 along one axis gives a squared distance of 9e-6, still below
        // 1e-5.
        const float scale = round % 2 ? 1 : 0.001f;
        const auto place = [&] { return float(random() % 4) * scale; };
        for (int i = 0; i < 30; ++i) mesh.AddVertex({ place(), place(), place() });
        for (int i = 0; i < 20; ++i)
            mesh.GetOrCreateEdge(mesh.Vertices.GetById(random() % 30), mesh.Vertices.GetById(random() % 30));
        CheckMeshErrors(mesh);
        std::vector<u32> errors(30);
        const auto isSame = [](const GmVec3& a, const GmVec3& b) { return SquaredLength(a - b) < 1e-10f; };
        for (const CCrystalVertex* vertex : mesh.Vertices) {
            const GmVec3& at = vertex->Position;
            if (vertex->Edges.empty()) errors[vertex->Id] |= kVertexWithoutEdge;
            for (const CCrystalEdge* edge : mesh.Edges) {
                const GmVec3 &a = edge->Vertex0->Position, &b = edge->Vertex1->Position;
                if (edge->Vertex0 == vertex || edge->Vertex1 == vertex || isSame(at, a) || isSame(at, b)) continue;
                // Going from `a` to `b` by way of the vertex is no longer than the edge itself if
                // the vertex lies on it. For an edge from (0, 0, 0) to (2, 0, 0), the vertex (1,
                // 0, 0) gives 1 + 1 - 2 = 0, but (1, 1, 0) gives about 0.83.
                const float detour = Length(at - a) + Length(at - b) - Length(b - a);
                if (detour < 1e-5f && !isSame(a, b)) errors[vertex->Id] |= kVertexOnForeignEdge;
            }
            // A vertex that an earlier one has marked does not look for partners itself, so the
            // order of ids matters. With 0 at (0, 0, 0), 1 at (0.003, 0, 0) and 2 at (0.003,
            // 0.002, 0), vertex 0 marks 1 but not 2, and 1 is then skipped, so these three leave 2
            // unmarked.
            if (errors[vertex->Id] & kVertexSuperposed) continue;
            for (u32 other = vertex->Id + 1; other < 30; ++other)
                if (SquaredLength(mesh.Vertices.GetById(other)->Position - at) < 1e-5f)
                    errors[other] |= kVertexSuperposed, errors[vertex->Id] |= kVertexSuperposed;
        }
        if (round % 2 == 0) // in so small a mesh, rounding decides what lies on an edge
            for (u32& error : errors) error &= ~u32(kVertexOnForeignEdge);
        for (const CCrystalVertex* vertex : mesh.Vertices) {
            const u32 mask = round % 2 ? ~0u : ~u32(kVertexOnForeignEdge);
            ASSERT_EQ(vertex->Errors & mask, errors[vertex->Id]) << round;
            found += (vertex->Errors & kVertexOnForeignEdge) != 0;
        }
    }
    // Without this, the comparison would also pass if neither search ever found a vertex on an
    // edge.
    EXPECT_GT(found, 100u);
}

TEST(MeshSelection, GrowsOverWholeObjects)
{
    CCrystal mesh;
    // The grid has to come first, so that the ids used below belong to it.
    BuildGrid(mesh, 200, 200);
    BuildCube(mesh); // an object of its own: its faces must not be added to those of the grid
    const auto grown = GrowFaces(mesh, *mesh.Faces.GetById(17), EMeshGrowth::Object);
    EXPECT_EQ(grown.size(), 40000u);
    EXPECT_EQ(GrowFaces(mesh, *mesh.Faces.GetById(17), EMeshGrowth::Planar).size(), 40000u);
    // Each of the two directions has 201 lines of 200 edges, 80400 in all.
    EXPECT_EQ(GrowEdges(mesh, *mesh.Edges.GetById(17), EMeshGrowth::Object).size(), 2u * 200 * 201);
    EXPECT_EQ(GrowEdges(mesh, *EdgeBetween(mesh, 0, 1), EMeshGrowth::Adjacent).size(), 4u);
}

TEST(MeshSelection, FindsPlacesForFlatFaces)
{
    // Random parallelograms, whose corners lie on the grid that artists work on.
    std::mt19937 random(1);
    const auto place = [&](int reach) { return float(int(random() % u32(reach)) - reach / 2) * 0.05f; };
    for (int i = 0; i < 1000; ++i) {
        const GmVec3 origin{ place(320), place(320), place(320) };
        const GmVec3 u{ place(160), place(160), place(160) }, v{ place(160), place(160), place(160) };
        // The length of the cross product is the area. Corners that nearly share a line span no
        // usable face.
        if (Length(Cross(u, v)) < 0.01f) continue;
        CCrystal mesh;
        const std::array corners = { mesh.AddVertex(origin), mesh.AddVertex(origin + u), mesh.AddVertex(origin + u + v),
                                     mesh.AddVertex(origin + v) };
        for (u32 k = 0; k < 4; ++k) mesh.AddEdge(corners[k], corners[(k + 1) % 4]);
        ASSERT_EQ(FindEmptyFlatLoops(*mesh.Edges.GetById(i % 4)).size(), 1u) << i;
    }

    CCrystal mesh;
    BuildGrid(mesh, 2, 2); // 2 x 2 faces: each inner edge already has a face on both sides
    CCrystalEdge& middle = *EdgeBetween(mesh, 1, 4);
    EXPECT_TRUE(FindEmptyFlatLoops(middle).empty());
    for (SCrystalFace* face : mesh.Faces) mesh.DeleteFace(face);
    // The edges outlive their faces, so the quads 0-1-4-3 and 1-2-5-4 on either side of the middle
    // edge are now empty.
    EXPECT_EQ(FindEmptyFlatLoops(middle).size(), 2u);
    mesh.AddEdge(mesh.Vertices.GetById(0), mesh.Vertices.GetById(4));
    EXPECT_EQ(FindEmptyFlatLoops(middle).size(), 2u) << "the triangle in place of the quad";
    mesh.Vertices.GetById(5)->Position.z = 0.5f;
    EXPECT_EQ(FindEmptyFlatLoops(middle).size(), 1u) << "the other one is not flat any more";
}

TEST(MeshSelection, TwoPairsOfDoubleEdgesAreNoLoop)
{
    CCrystal mesh;
    for (int i = 0; i < 4; ++i) mesh.AddVertex({ float(i), 0, 0 });
    // Gives the edges 0-1, 0-1, 2-3 and 2-3. Each vertex has two edges, as in a real loop, but the
    // two pairs are not connected.
    for (u32 i = 0; i < 4; ++i) mesh.AddEdge(mesh.Vertices.GetById(i / 2 * 2), mesh.Vertices.GetById(i / 2 * 2 + 1));
    EXPECT_TRUE(FindLoopForNewFace(mesh.Edges.GetAll()).empty());
}
