/*
 * Tests the kinds of visual through their public methods: how they turn into triangles, notify a
 * renderer, survive saving and loading, and answer rays. Most expected values are small enough to
 * work out by hand. Two helpers carry the geometric checks: one copies the triangles of a visual,
 * and the other sums them into a signed volume, which shows both the size of a shape and whether
 * its triangles face outwards. A last test covers curves.
 */
#include "core/class_registry.h"
#include "core/gm/gm_curve.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/geometry/visuals/visual_grid.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_strip.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_lines.h"
#include "plug/geometry/visuals/visual_quads.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/geometry/visuals/visual_strip.h"
#include "plug/geometry/visuals/visual_triangles.h"
#include "plug/geometry/visuals/visual_vertexs.h"
#include "tests/fixtures.h"
#include "tests/recording_renderer.h"

#include <gtest/gtest.h>

namespace {

std::vector<u16> Triangles(const CPlugVisual& visual)
{
    // GetTriangles may return a view of the visual's own indices or of `room`, so the result is
    // copied before `room` goes away.
    std::vector<u16> room;
    const auto triangles = visual.GetTriangles(room);
    return { triangles.begin(), triangles.end() };
}

// Returns the volume inside a closed surface, or between an open one and the origin. The volume is negative if the
// triangles face inwards.
float EnclosedVolume(const CPlugVisual3D& visual)
{
    const std::vector<u16> triangles = Triangles(visual);
    float volume = 0;
    for (size_t i = 0; i < triangles.size(); i += 3) {
        const auto corner = [&](u32 k) { return visual.GetVertexArray()[triangles[i + k]].Pos; };
        // This is the signed volume of the tetrahedron between the triangle and the origin. Over a
        // closed surface the parts outside it cancel, so the position of the origin does not
        // matter.
        volume += Dot(corner(0), Cross(corner(1), corner(2))) / 6;
    }
    return volume;
}

template <class T> void SetMember(CMwNod& nod, const char* name, T value)
{
    // Set gets a bare pointer to the value, so T must be the exact type of the member. That is why
    // callers write 3u and 2.f. The name must exist, because the result of FindMember is used
    // without a test.
    nod.GetClassInfo().FindMember(name)->Set.Run(nod, &value);
}

} // namespace

TEST(VisualKinds, AbstractClassesHaveNoFactory)
{
    // Abstract classes can still be found by name; they differ in having no factory.
    for (const char* name : { "CPlugVisual", "CPlugVisual2D", "CPlugTreeViewDep", "CPlugVisual3D", "CPlugVisualIndexed",
                              "CPlugVisualOctree" })
        EXPECT_FALSE(FindClassInfoByName(name)->Factory) << name;
    for (const char* name :
         { "CPlugVisualIndexedTriangles", "CPlugVisualIndexedStrip", "CPlugVisualSprite", "CPlugVisualQuads",
           "CPlugVisualLines", "CPlugVisualIndexedLines", "CPlugVisualLines2D", "CPlugVisualQuads2D",
           "CPlugVisualCelEdge", "CPlugVisualStrip", "CPlugVisualTriangles", "CPlugVisualVertexs", "CPlugVisualGrid",
           "CPlugVisualPath", "CPlugVertexStream", "CPlugIndexBuffer" })
        EXPECT_TRUE(FindClassInfoByName(name)->Factory) << name;
}

TEST(VisualKinds, RepeatedChangesNotifyTheRendererOnce)
{
    CRecordingRenderer renderer;
    CPlugVisualIndexedTriangles visual;
    for (const auto change :
         { &CPlugVisual::MarkChanged, &CPlugVisual::MarkIndexationChanged, &CPlugVisual::MarkStructureChanged }) {
        // Taking the changes first makes the next mark a new one. The second mark in the loop
        // below finds a change still waiting, and must not notify again.
        visual.TakeChanges();
        renderer.Changed.clear();
        for (int i = 0; i < 2; ++i) (visual.*change)();
        EXPECT_EQ(renderer.Changed.size(), 1u);
    }
    // The last round of the loop marked the structure. The first call reports that and clears it,
    // so the second finds nothing.
    EXPECT_TRUE(visual.TakeChanges().OfStructure);
    EXPECT_FALSE(visual.TakeChanges().OfStructure);
}

TEST(VisualKinds, StripsBecomeTriangles)
{
    CPlugVisualStrip band;
    band.SetVertexCount(6);
    // Two rails of three vertices, 0 to 2 and 3 to 5. Each step along them gives two triangles:
    // the first step gives (0, 3, 1) and (1, 3, 4).
    band.RailLength = 3;
    band.RailBFirstVertex = 3;
    EXPECT_EQ(Triangles(band), (std::vector<u16>{ 0, 3, 1, 1, 3, 4, 1, 4, 2, 2, 4, 5 }));
    band.RailLength = 0;
    EXPECT_TRUE(Triangles(band).empty());

    CPlugVisualIndexedStrip strip;
    // The repeated 2 makes (1, 2, 2) and (2, 2, 3), which have no area and are dropped. They still
    // count for the direction: (2, 3, 4) is the fourth triangle, so it is turned into (2, 4, 3).
    strip.GetIndices() = { 0, 1, 2, 2, 3, 4 };
    EXPECT_EQ(Triangles(strip), (std::vector<u16>{ 0, 1, 2, 2, 4, 3 }));
    // Without repeats, five indices give three triangles, and the middle one is turned.
    strip.GetIndices() = { 0, 1, 2, 3, 4 };
    EXPECT_EQ(Triangles(strip), (std::vector<u16>{ 0, 1, 2, 1, 3, 2, 2, 3, 4 }));
    EXPECT_EQ(strip.GetTriangleCount(), 3u);
}

TEST(VisualKinds, MeshesBecomeStrips)
{
    CPlugVisualIndexedTriangles box;
    box.AddBox({ {}, { 1, 2, 3 } }, {});
    const CPlugVisualIndexedStrip strip(box);
    EXPECT_EQ(strip.GetTriangleCount(), 12u);
    // The box has sides of 2, 4 and 6, so its volume is 48. A triangle that the strip turned the
    // wrong way would make the sum smaller.
    EXPECT_FLOAT_EQ(EnclosedVolume(strip), 48);
}

TEST(VisualKinds, CopyTexCoordsFromPlacesVerticesByTargets)
{
    CPlugVisualVertexs from, to;
    from.SetVertexCount(3);
    from.AddTexCoordLayer();
    for (u32 i = 0; i < 3; ++i) {
        from.GetVertexArray()[i].Pos.x = float(i + 1);
        from.FindVertexData<GmVec2>(TexCoordUsage(0))[i].x = float(i + 1);
    }
    // Entry i is the place in `to` for vertex i of `from`, and 0xFFFF leaves the vertex out.
    // Vertex 0 goes to place 2 and vertex 2 to place 0. Place 1 gets nothing, so its position
    // stays 0.
    const u16 targets[] = { 2, 0xFFFF, 0 };
    to.CopyTexCoordsFrom(from, targets);
    EXPECT_EQ(to.GetVertexArray()[0].Pos.x, 3);
    EXPECT_EQ(to.GetVertexArray()[1].Pos.x, 0);
    EXPECT_EQ(to.FindVertexData<GmVec2>(TexCoordUsage(0))[2].x, 1);
}

// Turning the triangles inside out twice brings them back. Vertices after the last whole triangle do not change.
TEST(VisualKinds, TrianglesTurnInsideOut)
{
    CPlugVisualTriangles visual;
    // Two whole triangles and one vertex left over. The number of each vertex is stored in its
    // position and in the last component of the layer, so the test can see that both move
    // together.
    visual.SetVertexCount(7);
    visual.AddTexCoordLayer(2);
    for (u32 i = 0; i < 7; ++i) {
        visual.GetVertexArray()[i] = { { float(i), 0, 0 }, { 0, 1, 0 }, {} };
        visual.FindVertexData<GmVec4>(TexCoordUsage(0))[i] = { 0, 0, 0, float(i) };
    }
    const std::string before = ToHex(Save(visual));
    visual.Inverse();
    // The second triangle starts at vertex 3, where vertex 4 must now be.
    EXPECT_EQ(visual.GetVertexArray()[3].Pos.x, 4);
    EXPECT_EQ(visual.GetVertexArray()[3].Normal.y, -1);
    EXPECT_EQ(visual.FindVertexData<GmVec4>(TexCoordUsage(0))[3].w, 4);
    EXPECT_EQ(visual.GetVertexArray()[6].Normal.y, 1);
    visual.Inverse();
    EXPECT_EQ(ToHex(Save(visual)), before);
}

TEST(VisualKinds, GridIsRebuiltWhenItsMembersChange)
{
    const CMwNodRef<CPlugVisualGrid> grid(new CPlugVisualGrid);
    SetMember(*grid, "NbPointX", 3u);
    SetMember(*grid, "NbPointZ", 0u); // values below 2 become 2
    SetMember(*grid, "RangeX", 2.f);
    SetMember(*grid, "RangeZ", 4.f);
    // Three points along x and two along z. The ranges are full widths around the origin, so x
    // runs from -1 to 1, and z from 2 down to -2.
    ASSERT_EQ(grid->GetVertexCount(), 6u);
    EXPECT_EQ(grid->GetVertexArray()[0].Pos, GmVec3(-1, 0, 2));
    EXPECT_EQ(grid->GetVertexArray()[5].Pos, GmVec3(1, 0, -2));
    EXPECT_EQ(grid->GetBBox(), GmBoxAligned({ {}, { 1, 0, 2 } }));
    EXPECT_EQ(Triangles(*grid), (std::vector<u16>{ 3, 0, 4, 0, 1, 4, 4, 1, 5, 1, 2, 5 }));

    grid->Courbificateur();
    const std::string bent = ToHex(Save(*grid));
    SetMember(*grid, "NbPointX", 3u); // the grid already has 3 columns of points, so it keeps its waves
    EXPECT_EQ(ToHex(Save(*grid)), bent);
    // A million points are more than 16-bit indices can name.
    EXPECT_FALSE(grid->SetGrid(1000, 1000, 1, 1));

    ASSERT_TRUE(grid->SetGrid(3, 3, 1, 1));
    // Vertex 4 is the middle of the 3 x 3 points. Cells are split along the diagonals 0-4 and 4-8,
    // so 0 and 8 are neighbours, while 2 and 6 are not.
    EXPECT_EQ(grid->GetAdjacentVertices(4), (std::vector<u16>{ 3, 0, 5, 8, 1, 7 }));
    EXPECT_EQ(grid->GetAdjacentVertices(0), (std::vector<u16>{ 1, 4, 3 }));
}

TEST(VisualKinds, SpritesKeepTheirValuesThroughAFile)
{
    const CMwNodRef<CPlugVisualSprite> visual(new CPlugVisualSprite);
    visual->AddSprite({ { 1, 2, 3 }, 5, { 1, 0, 0, 1 }, 1.5f, 2, -1 });
    // A rotation just below zero must come back as exactly 0. The first sprite's rotation is
    // compared with a tolerance, because it need not survive the file exactly.
    visual->AddSprite({ { 1, 2, 3 }, 5, { 1, 0, 0, 1 }, -0.0001f, 2, 77 });
    visual->SetStoredForm(true);
    visual->GetSpriteParam().PivotPoint = { 0.5f, 0 };
    const auto loaded = LoadFile<CPlugVisualSprite>(SaveFile(*visual));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->GetSprite(0).CellIndex, -1);
    EXPECT_NEAR(loaded->GetSprite(0).Rotation, 1.5f, 0.001f);
    EXPECT_EQ(loaded->GetSprite(0).XYRatio, 2);
    EXPECT_EQ(loaded->GetSprite(1).CellIndex, 77);
    EXPECT_EQ(loaded->GetSprite(1).Rotation, 0);
    EXPECT_EQ(loaded->GetSpriteParam().PivotPoint.x, 0.5f);
}

TEST(VisualKinds, AddCellFacesEnclosesTheFullCells)
{
    CPlugVisualQuads visual;
    const u8 cells[] = { 1, 1, 0, 0, 0, 0, 0, 0 }; // two of the 2 x 2 x 2 cells are full: one behind the other along z
    visual.AddCellFaces(cells, { 2, 2, 2 }, { 1, 1, 1 }, {}, { 1, 1, 1, 1 });
    // Two cubes have 12 faces. The two where they touch are left out, which leaves 10 quads of
    // four vertices.
    EXPECT_EQ(visual.GetVertexCount(), 10u * 4);
    visual.ComputeBBox();
    EXPECT_EQ(visual.GetBBox(), GmBoxAligned({ { 0.5f, 0.5f, 1 }, { 0.5f, 0.5f, 1 } }));
    EXPECT_FLOAT_EQ(EnclosedVolume(visual), 2);
}

TEST(VisualKinds, ShapesAreSeenFromOutside)
{
    const GmVec4 white = { 1, 1, 1, 1 };
    const auto volumeOf = [](auto add) {
        CPlugVisualIndexedTriangles visual;
        add(visual);
        // Checked for all shapes here, including those that do not normalize their normals after
        // applying a location.
        for (const auto& [position, normal, color] : visual.GetVertexArray()) EXPECT_NEAR(Length(normal), 1, 1e-5f);
        return EnclosedVolume(visual);
    };
    EXPECT_FLOAT_EQ(volumeOf([&](auto& visual) { visual.AddBox({ {}, { 1, 1, 1 } }, white); }), 8);
    EXPECT_NEAR(volumeOf([&](auto& visual) { visual.AddSphere({ .Segments = 100 }); }), 4 * kPi / 3, 0.02f);
    // Half a sphere with its flat disc is closed, so the volume is half of 4/3 pi.
    EXPECT_NEAR(volumeOf([&](auto& visual) { visual.AddSector({ .Segments = 100 }, kPi / 2, {}, true); }), 2 * kPi / 3,
                0.02f);
    // The triangular ends have an area of 2 and lie 2 apart, which gives 4.
    EXPECT_FLOAT_EQ(volumeOf([&](auto& visual) { visual.AddDirectionMarker({}, { 1, 1, 1 }, white); }), 4);
    // The ends are open, so the sum is the volume between the side and the origin. For 16 segments
    // that is about 4.08, and it would be negative if the side faced inwards.
    EXPECT_GT(volumeOf([&](auto& visual) { visual.AddCylinder({}, 2, 1, false); }), 3);
    // The inner side has the same triangles facing the other way, so the two sums cancel.
    EXPECT_NEAR(volumeOf([&](auto& visual) { visual.AddCylinder({}, 2, 3, true); }), 0, 1e-5f);
}

TEST(VisualKinds, ConnectedLinesShareVertices)
{
    const GmVec4 white = { 1, 1, 1, 1 };
    const auto indicesOf = [](auto add) {
        CPlugVisualIndexedLines lines;
        add(lines);
        return std::vector<u16>(lines.GetIndices());
    };
    EXPECT_EQ(indicesOf([&](auto& lines) {
                  // The last segment of the circle returns to vertex 0, so four segments need just
                  // four vertices. The square below ends in a fifth vertex instead.
                  lines.AddCircle(white, {}, { 0, 1, 0 }, 1, 4);
              }),
              (std::vector<u16>{ 0, 1, 1, 2, 2, 3, 3, 0 }));
    EXPECT_EQ(indicesOf([&](auto& lines) { lines.AddSquare(white, {}, 1, 1, 2); }),
              (std::vector<u16>{ 0, 1, 1, 2, 2, 3, 3, 4 }));

    CPlugVisualIndexedLines lines;
    lines.AddAlignedBox({ {}, { 1, 2, 3 } }, {}, white);
    EXPECT_EQ(lines.GetVertexArray()[0].Pos, GmVec3(-1, 2, 3));
    lines.SetBox({ {}, { 1, 2, 3 } }, white);
    EXPECT_EQ(lines.GetVertexArray()[1].Pos, GmVec3(-1, -2, 3));
    // With this many indices AddLine adds nothing, so the 8 vertices of the box remain.
    // ContinueLine still adds its one vertex.
    lines.GetIndices().resize(10001);
    lines.AddLine({}, {}, white);
    EXPECT_EQ(lines.GetVertexCount(), 8u);
    lines.ContinueLine({ {}, white });
    EXPECT_EQ(lines.GetVertexCount(), 9u);
}

TEST(VisualKinds, AddGridLinesAcceptsZeroNegativeAndTinySteps)
{
    // `count` is the number of lines in both directions together, with two vertices for each. A
    // step of 1 over a size of 10 gives 10 lines each way. Zero and negative steps give none, and
    // the tiny step must end after two lines instead of running on.
    for (const auto& [step, size, count] :
         { std::tuple(1.f, 10.f, 20u), { 0.f, 10.f, 0u }, { -1.f, 10.f, 0u }, { 1e-20f, 10.f, 2u } }) {
        CPlugVisualIndexedLines lines;
        lines.AddGridLines({}, 1, { step, 2, 5 }, size);
        EXPECT_EQ(lines.GetVertexCount(), 2 * count) << step;
        if (step == 1) { // the first line lies at -5, a multiple of the largest step, and so has the strongest colour
            EXPECT_EQ(lines.GetVertexArray()[0].Color.w, 0.5f);
        }
    }
}

TEST(VisualKinds, WideLinesCanBeHitAndScaleWithTheirTransform)
{
    CPlugVisualIndexedLines lines;
    lines.AddLine({}, { 1, 0, 0 }, {}, 0.5f);
    EXPECT_FALSE(lines.RayIntersect({ { 0.5f, 3, 0 }, { 1, 0, 0 } }));
    // The line lies along x and reaches 0.5 to each side, so a ray that passes 0.2 from its middle
    // hits it. The ray above passes 3 away.
    EXPECT_EQ(lines.RayIntersect({ { 0.5f, 0.2f, -3 }, { 0, 0, 1 } })->Dist, 3);
    GmIso4 twice;
    twice.RotateY(kPi / 2).Scale(2);
    lines.TransformByLocation(twice);
    // Normal.x holds the width of the line, so scaling by 2 turns 0.5 into 1.
    EXPECT_FLOAT_EQ(lines.GetVertexArray()[1].Normal.x, 1);
    lines.SetIsWorldWidth(true);
    lines.ComputeBBox();
    EXPECT_NEAR(lines.GetBBox().HalfDiag.y, 1, 1e-5f);
    // The turned and scaled line is 2 long along z. Half of that plus the width of 1 gives 2,
    // while y has the width alone.
    EXPECT_NEAR(lines.GetBBox().HalfDiag.z, 2, 1e-5f);
}

TEST(VisualKinds, Quads2DCanBeMovedAndHitByRays)
{
    CPlugVisualQuads2D quads;
    quads.SetQuadCount(2);
    // The centre (1, 2) and the full size (2, 4) make the quad cover 0 to 2 along x and 0 to 4
    // along y.
    quads.SetQuad(1, { 1, 2 }, { 2, 4 }, { 1, 1, 1, 1 });
    quads.ComputeBBox();
    EXPECT_EQ(quads.GetBBox(), GmBoxAligned({ { 1, 2, 0 }, { 1, 2, 0 } }));
    const auto hit = quads.RayIntersect({ { 1.5f, 3, -1 }, { 0, 0, 1 }, true });
    ASSERT_TRUE(hit);
    // Triangles 0 and 1 belong to the first quad, so a hit on the second has index 2 or 3.
    EXPECT_GE(hit->TriangleIndex, 2u);
    GmIso3 place;
    place.Transl.x = 5;
    quads.Transform2D(place);
    EXPECT_FALSE(quads.RayIntersect({ { 1.5f, 3, -1 }, { 0, 0, 1 }, true }));
    const CMwNodRef<CPlugVisualQuads2D> loaded(new CPlugVisualQuads2D);
    ASSERT_TRUE(Load(*loaded, Save(quads)));
    // Vertex 4 is the first of the second quad. It was at (2, 0) before the move by 5.
    EXPECT_EQ(loaded->GetVertexArray()[4].Pos, GmVec2(7, 0));
}

TEST(Curves, TangentsAreDerivatives)
{
    const GmCurveSegment points = { { { 0, 0, 0 }, { 1, 2, 0 }, { 3, 2, 1 }, { 4, 0, 5 } } };
    // The segment runs between the two middle points; the outer two just shape it.
    EXPECT_EQ(CatmullRomPoint(0, points), points[1]);
    EXPECT_EQ(CatmullRomPoint(1, points), points[2]);
    for (float t : { 0.1f, 0.5f, 0.9f }) {
        // The difference spans 0.02 of t, and multiplying by 50 divides by that. The chosen values
        // of t keep both samples between 0 and 1.
        const GmVec3 change = (CatmullRomPoint(t + 0.01f, points) - CatmullRomPoint(t - 0.01f, points)) * 50;
        EXPECT_LT(Length(change - CatmullRomTangent(t, points)), 0.01f);
    }
}
