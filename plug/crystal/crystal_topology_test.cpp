/*
 * Checks the operations that rebuild a CCrystal: separating, welding, extruding, mirroring,
 * splitting, merging and copying. After a step, ExpectMesh compares the numbers of vertices, edges
 * and faces and the number of faulty sides, which is 0 for a closed mesh. ComputeVolume adds the
 * sense of the faces, as its sign turns when they point inwards. Paint and ExpectPainted work as a
 * pair around an operation, to see whether material, smoothing group and texture coordinates have
 * come along with the right corners.
 */
#include "core/gm/gm_random.h"
#include "plug/shading/material.h"
#include "tests/crystals.h"

#include <gtest/gtest.h>

using enum ECrystalFaceKind;

static void ExpectMesh(const CCrystal& crystal, const FElementCounts& counts, u32 faultySides = 0)
{
    // ASSERT leaves this helper, not the test that called it. The comparisons below are skipped
    // for a broken mesh, but the test goes on.
    ASSERT_EQ(CheckInvariants(crystal), "");
    EXPECT_EQ(CountElements(crystal), counts);
    EXPECT_EQ(CountFaultySides(crystal), faultySides);
}

// Gives the face a material, smoothing group 2, and the x and y of its corners as texture coordinates.
static void Paint(SCrystalFace& face)
{
    face.Material = new CPlugMaterial;
    face.SmoothGroup = 2;
    face.AddDefaultUvLayer();
    // Because the coordinates repeat the position, ExpectPainted can work out the right value for
    // a corner in whichever slot an operation has put it. This holds as long as x and y of the
    // corners do not change in between.
    for (u32 slot = 0; slot < face.CornerCount; ++slot)
        face.UvLayers[0].Uv[slot] = { face.Corners[slot]->Position.x, face.Corners[slot]->Position.y };
}

static void ExpectPainted(const SCrystalFace& face)
{
    EXPECT_TRUE(face.Material);
    EXPECT_EQ(face.SmoothGroup, 2u);
    ASSERT_EQ(face.UvLayerCount, 1u);
    for (u32 slot = 0; slot < face.CornerCount; ++slot)
        EXPECT_EQ(face.UvLayers[0].Uv[slot], GmVec2(face.Corners[slot]->Position.x, face.Corners[slot]->Position.y));
}

TEST(CrystalTopology, WeldFacesRejoinsASeparatedFace)
{
    CCrystal crystal;
    BuildCube(crystal);
    const auto top = FacesById(crystal, { kCubeTop });
    EdgeBetween(crystal, 2, 3)->CurveId = 5;
    EXPECT_EQ(crystal.SeparateFaces(top), 4u);
    // The four corners and four sides of the top are doubled: 8 + 4 vertices and 12 + 4 edges.
    // Each opened edge leaves two sides without a partner, which makes 8.
    ExpectMesh(crystal, { 12, 16, 6 }, 8);
    // The separated face keeps the old vertices, and its neighbours get the copies.
    EXPECT_EQ(EdgeBetween(crystal, 2, 3)->GetSharedFaces().First, top[0]);

    EXPECT_EQ(crystal.WeldFaces(top, 1.5f), 0u) << "that would shrink edges to points";
    // The shift lies between the two distances tried below. It also shows which side moves when
    // they are welded.
    crystal.TranslateVertices(top[0]->GetCorners(), { 0, 0.0005f, 0 });
    EXPECT_EQ(crystal.WeldFaces(top, 0.0004f), 0u);
    ExpectMesh(crystal, { 12, 16, 6 }, 8);
    EXPECT_EQ(crystal.WeldFaces(top, 0.001f), 4u);
    ExpectMesh(crystal, { 8, 12, 6 });
    // A volume of exactly 1 means that the top went back down by 0.0005 and the rest of the cube
    // stayed.
    EXPECT_EQ(ComputeVolume(crystal), 1) << "the selection gives way";
    // Slots 0 and 2 of a quad are the ends of one of its sides. It must have kept its curve
    // through separating and welding.
    EXPECT_EQ(CCrystal::FindEdge(top[0]->Corners[0], top[0]->Corners[2])->CurveId, 5);
}

TEST(CrystalTopology, WeldFacesRejoinsRandomFacesOfATorus)
{
    // Declared outside the loop, so that the rounds draw different faces.
    u32 seed = 1;
    for (u32 round = 0; round < 400; ++round) {
        SCOPED_TRACE(round);
        CCrystal crystal;
        BuildTorus(crystal);
        const auto faces =
            crystal.Faces.Select([&](const auto&) { return GmRandRealSeeded(&seed, 0, 400) < float(round); });
        const u32 border = crystal.SeparateFaces(faces);
        ASSERT_EQ(CheckInvariants(crystal), "");
        EXPECT_EQ(CountFaultySides(crystal), 2 * border);
        EXPECT_EQ(crystal.WeldFaces(faces, 0.001f), border);
        ExpectMesh(crystal, { 20, 40, 20 });
    }
}

TEST(CrystalTopology, ExtrudedFacesKeepTheMeshClosed)
{
    // For an outline of n edges, extruding adds n vertices, 2n edges and n faces. The top alone
    // has n = 4. Top and front share an edge and have an outline of 6, which gives 8 + 6, 12 + 12
    // and 6 + 6. Top and bottom do not touch and have 4 + 4.
    const struct {
        std::initializer_list<u32> Faces;
        FElementCounts Counts;
    } cases[] = {
        { { kCubeTop }, { 12, 20, 10 } },
        { { kCubeTop, kCubeFront }, { 14, 24, 12 } },
        { { kCubeTop, kCubeBottom }, { 16, 28, 14 } },
    };
    for (const auto& [faces, counts] : cases) {
        CCrystal crystal;
        BuildCube(crystal);
        // Extruding returns the new side faces, which are as many as the mesh has gained over the
        // 6 of the cube.
        EXPECT_EQ(crystal.ExtrudeFaces(false, FacesById(crystal, faces)).size(), counts[2] - 6);
        ExpectMesh(crystal, counts);
    }
}

TEST(CrystalTopology, MirroredFacesStillFaceOutwards)
{
    CCrystal crystal;
    BuildCube(crystal);
    const auto top = FacesById(crystal, { kCubeTop });
    crystal.ExtrudeFaces(false, top);
    // Extruding leaves the new corners where the old ones are. The block gets its height of 2 from
    // this move.
    crystal.TranslateVertices(top[0]->GetCorners(), { 0, 1, 0 });
    EXPECT_EQ(ComputeVolume(crystal), 2);
    // The plane at x = 2 takes the block from 0..1 to 3..4, with its centre at (3.5, 1, 0.5). A
    // reflection alone would turn the faces inside out, so their corners have to be reordered as
    // well.
    crystal.MirrorFaces({ 1, 0, 0 }, { 2, 0, 0 }, crystal.Faces.GetAll());
    ExpectMesh(crystal, { 12, 20, 10 });
    EXPECT_EQ(ComputeVolume(crystal), 2);
    for (const SCrystalFace* face : crystal.Faces)
        EXPECT_GT(Dot(face->Normal, face->GetCentre() - GmVec3(3.5f, 1, 0.5f)), 0);
    crystal.InvertFaces(crystal.Faces.GetAll());
    ExpectMesh(crystal, { 12, 20, 10 });
    EXPECT_EQ(ComputeVolume(crystal), -2);
}

TEST(CrystalTopology, ExtrusionCopiesCurvesAndMarkersOnlyWhenAsked)
{
    for (const bool copies : { false, true }) {
        CCrystal crystal;
        BuildGrid(crystal, 2, 1); // vertices 3, 4 and 5 lie above 0, 1 and 2
        const auto left = FacesById(crystal, { 0 });
        Paint(*left[0]);
        crystal.MakeFacesCurved(left);
        EdgeBetween(crystal, 1, 4)->CurveId = 7;
        // The edge from vertex 1 to 4 is the one that the two squares share, and a side is built
        // there alone. The open sides of the left square get none. The extrusion therefore adds
        // two vertices, 6 and 7, and the next one starts at 8.
        const SCrystalFace& side = *crystal.ExtrudeFaces(copies, left).at(0);
        EXPECT_EQ(side.Kind, copies ? CurvedQuad : Quad);
        EXPECT_EQ(side.Material, left[0]->Material);
        EXPECT_EQ(EdgeBetween(crystal, 6, 7)->CurveId, copies ? 7 : -1);

        EdgeBetween(crystal, 0, 1)->Marker = 9;
        crystal.ExtrudeEdges(copies, std::array{ EdgeBetween(crystal, 0, 3) });
        // Vertex 0 is also an end of the marked edge, so the new edge from 0 to 8 can take over
        // its marker. At vertex 3 there is no marker to copy.
        EXPECT_EQ(EdgeBetween(crystal, 0, 8)->Marker, copies ? 9u : 0u);
        EXPECT_EQ(EdgeBetween(crystal, 3, 9)->Marker, 0u);
    }
}

TEST(CrystalTopology, ExtrudingAnEdgeAddsAQuad)
{
    CCrystal crystal;
    BuildGrid(crystal, 1, 1);
    CCrystalEdge* const edge = EdgeBetween(crystal, 1, 3);
    const auto sides = crystal.ExtrudeEdges(false, std::array{ edge });
    // Two quads have eight sides, and the two that lie on the common edge are matched, which
    // leaves 6.
    ExpectMesh(crystal, { 6, 7, 2 }, 6);
    // `edge` is now the outer side of the new quad, and the square has got a copy. Moving it by 2
    // stretches the quad from x = 1 to 3.
    crystal.TranslateVertices(std::array{ edge->Vertex0, edge->Vertex1 }, { 2, 0, 0 });
    // The quad had no area when it was made, so its normal has to be computed again.
    crystal.Update();
    EXPECT_EQ(sides.at(0)->GetCentre(), GmVec3(2, 0.5f, 0));
    EXPECT_EQ(sides.at(0)->Normal, GmVec3(0, 0, 1));
}

TEST(CrystalTopology, SplittingAnEdgeSplitsItsFaces)
{
    CCrystal crystal;
    BuildCube(crystal);
    CCrystal::CNewFaces made;
    // The point is the position of vertex 7. SplitEdge then returns that vertex and changes
    // nothing.
    EXPECT_EQ(crystal.SplitEdge(EdgeBetween(crystal, 0, 1), { 1, 1, 1 }, &made), crystal.Vertices.GetById(7));
    ExpectMesh(crystal, { 8, 12, 6 });
    EXPECT_EQ(crystal.SplitEdge(EdgeBetween(crystal, 0, 1), { 0.5f, 0, 0 }, &made), nullptr);
    // Each of the two quads at the edge falls into a quad and a triangle: one more vertex, three
    // more edges, two more faces.
    ExpectMesh(crystal, { 9, 15, 8 });

    // Splits an edge between a triangle and a quad.
    crystal.SplitEdge(EdgeBetween(crystal, 8, 5), { 0.75f, 0, 0.5f }, &made);
    ExpectMesh(crystal, { 10, 18, 10 });
    // The triangle gives two triangles, and the quad gives a triangle and a quad. That makes 3, so
    // the list holds the faces of the last split and not those of the one before.
    EXPECT_EQ(std::ranges::count(made, Triangle, &SCrystalFace::Kind), 3);
    EXPECT_EQ(ComputeVolume(crystal), 1);
}

TEST(CrystalTopology, QuadsSurviveConversionToTrianglesAndBack)
{
    CCrystal crystal;
    BuildCube(crystal);
    SCrystalFace& front = *crystal.Faces.GetById(kCubeFront);
    Paint(front);
    front.Kind = CurvedQuad;
    front.PlaneGroupId = 4;
    const auto triangles = crystal.QuadsToTriangles(crystal.Faces.GetAll());
    ExpectMesh(crystal, { 8, 18, 12 });
    // The triangles come in pairs in the order of the quads, so those of the front, the sixth
    // face, are 10 and 11.
    ExpectPainted(*triangles.at(11));
    EXPECT_EQ(triangles.at(11)->Kind, CurvedTriangle);

    crystal.InvertFaces(triangles); // the corners of each triangle now come in another order
    const auto quads = crystal.TrianglesToQuads(triangles);
    // Turns the faces outwards again, so that the volume is 1 and not -1.
    crystal.InvertFaces(quads);
    ExpectMesh(crystal, { 8, 12, 6 });
    EXPECT_EQ(ComputeVolume(crystal), 1);
    ExpectPainted(*quads.at(5));
    EXPECT_EQ(quads.at(5)->Kind, CurvedQuad);
    EXPECT_EQ(quads.at(5)->PlaneGroupId, 4);
}

TEST(CrystalTopology, OnlyFlatConvexPairsOfTrianglesBecomeQuads)
{
    // The outline runs from (0, 0) over (1, 0) and the tip to (0, 1). With the tip at (3, -1), it
    // bends inwards at (1, 0); with (2, 0), it runs straight on there. The last tip lies outside
    // the plane of the others.
    const std::pair<GmVec3, u32> tipsAndFaces[] = {
        { { 2, 2, 0 }, 1 }, { { 3, -1, 0 }, 2 }, { { 2, 0, 0 }, 2 }, { { 1, 1, 0.1f }, 2 }
    };
    for (const auto& [tip, faceCount] : tipsAndFaces) {
        CCrystal crystal;
        BuildGrid(crystal, 1, 1);
        crystal.Vertices.GetById(3)->Position = tip;
        // Triangles that find no partner are returned too, which is why the size is 2 when nothing
        // was joined.
        EXPECT_EQ(crystal.TrianglesToQuads(crystal.QuadsToTriangles(crystal.Faces.GetAll())).size(), faceCount);
        EXPECT_EQ(crystal.Faces.GetCount(), faceCount);
    }
}

TEST(CrystalTopology, MergingVerticesRemovesCollapsedEdgesAndFaces)
{
    CCrystal crystal;
    BuildCube(crystal);
    crystal.QuadsToTriangles(crystal.Faces.GetAll());
    CCrystalVertex *const keep = crystal.Vertices.GetById(1), *const old = crystal.Vertices.GetById(0);
    crystal.MergeVertices(keep, keep);
    ExpectMesh(crystal, { 8, 18, 12 });
    // The edge between the two vertices disappears, and so do the two triangles beside it. In each
    // of these, the other two sides fall together into one, so 1 + 2 = 3 edges go.
    crystal.MergeVertices(keep, old);
    ExpectMesh(crystal, { 7, 15, 10 });
}

TEST(CrystalTopology, EdgeMarkerPointsTheSameWayAfterMergingVertices)
{
    CCrystal crystal;
    BuildGrid(crystal, 1, 1);
    CCrystalEdge& edge = *EdgeBetween(crystal, 0, 1);
    edge.MarkerDirection = 1;
    crystal.MergeVertices(crystal.AddVertex({}), edge.Vertex0);
    // The new vertex has id 4 and the other end has id 1. The ends are swapped so that the smaller
    // id comes first, and the direction has to change from 1 to 2 to mean the same as before.
    EXPECT_EQ(edge.Vertex0->Id, 1u);
    EXPECT_EQ(edge.MarkerDirection, 2u);
}

TEST(CrystalTopology, CopiedElementsShareVerticesOnlyWithEachOther)
{
    CCrystal crystal;
    BuildGrid(crystal, 3, 1);
    Paint(*crystal.Faces.GetById(1));
    EdgeBetween(crystal, 1, 5)->CurveId = 3;
    const auto copies = crystal.CopyFaces(FacesById(crystal, { 0, 1 }));
    // The two copied squares share their middle edge with each other, so they have 6 vertices and
    // 7 edges, and an outline of 6 sides. The outline of the old row has 8.
    ExpectMesh(crystal, { 8 + 6, 10 + 7, 3 + 2 }, 8 + 6);
    ExpectPainted(*copies.at(1));
    EXPECT_EQ(CCrystal::FindEdge(copies[1]->Corners[0], copies[1]->Corners[2])->CurveId, 3);

    const auto edges = crystal.CopyEdges(std::array{ EdgeBetween(crystal, 0, 1), EdgeBetween(crystal, 1, 5) });
    // The two edges meet in vertex 1, which is copied once, so three vertices are added and not
    // four. Loose edges add no faulty sides.
    ExpectMesh(crystal, { 14 + 3, 17 + 2, 5 }, 14);
    EXPECT_EQ(edges.at(1)->CurveId, 3);
}

TEST(CrystalTopology, CopyByVerticesToCopiesAdjacentFacesAndEdges)
{
    CCrystal crystal, part;
    BuildCube(crystal);
    CCrystalVertex* const corner = crystal.Vertices.GetById(7);
    crystal.AddEdge(corner, crystal.AddVertex({ 2, 2, 2 }))->Marker = 4;
    Paint(*crystal.Faces.GetById(kCubeFront));
    crystal.CopyByVerticesTo(part, std::array{ corner });
    // Vertices that were not given come along if an edge or face at the corner needs them. The
    // three faces have 7 vertices, and the far end of the extra edge is the eighth.
    ExpectMesh(part, { 8, 10, 3 }, 6);
    ExpectPainted(*part.Faces.GetById(2));
    EXPECT_EQ(part.Edges.GetById(9)->Marker, 4u);

    crystal.TakeAll(part);
    ExpectMesh(crystal, { 17, 23, 9 }, 6);
    // TakeAll moves the elements, so `part` is empty afterwards.
    ExpectMesh(part, { 0, 0, 0 });
}

TEST(CrystalTopology, CopyByVerticesToHandlesMoreThan65536Vertices)
{
    CCrystal crystal, copy;
    // The grid has 257 * 257 = 66049 vertices, more than a 16-bit index can tell apart.
    BuildGrid(crystal, 256, 256);
    crystal.CopyByVerticesTo(copy, crystal.Vertices.GetAll());
    EXPECT_EQ(CountElements(copy), CountElements(crystal));
    // The last face uses the highest vertices. An index cut to 16 bits would put its centre
    // elsewhere, though the counts would still agree.
    EXPECT_EQ(copy.Faces.GetAll().back()->GetCentre(), GmVec3(255.5f, 255.5f, 0));
}
