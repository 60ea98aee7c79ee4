/*
 * Checks that blend values move the right vertices by the right amount, and that shapes survive
 * saving, stay with one visual, are refused when damaged and follow an inverted visual. Most tests
 * start from MakeFace, whose first shape has two keys, so that interpolation and extrapolation can
 * both be seen.
 */
#include "core/log.h"
#include "core/members/member_path.h"
#include "plug/geometry/visuals/blend_shapes.h"
#include "plug/geometry/visuals/visual_triangles.h"
#include "tests/fixtures.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

// A visual of four vertices. One shape lifts the first vertex by 1 at the blend value 0.5 and by 4 at 1, the other
// shape moves the last vertex along x.
CMwNodRef<CPlugVisualIndexedTriangles> MakeFace()
{
    auto visual = MakeSurface(1, 1, [](float u, float v) { return GmVec3{ u, v, 0 }; });
    visual->ComputeNormals();
    CMwNodRef<CPlugBlendShapes> shapes(new CPlugBlendShapes);
    // Apply does nothing unless there are as many rest vertices as vertices in the visual.
    for (const auto& [position, normal, color] : visual->GetVertexArray())
        shapes->RestVertices.push_back({ position, normal });
    shapes->Shapes = {
        { CMwId("Up"), { 0 }, { { 0.5f, { { { 0, 0, 1 }, { 1, 0, 0 } } } }, { 1, { { { 0, 0, 4 }, { 1, 0, 0 } } } } } },
        { CMwId("Side"), { 3 }, { { 1, { { { 2, 0, 0 }, {} } } } } }
    };
    shapes->BlendVals.resize(2);
    visual->SetBlendShapes(shapes.Get());
    return visual;
}

} // namespace

TEST(BlendShapes, MoveVerticesByTheirBlendVals)
{
    // The heights follow from keys of 1 at 0.5 and 4 at 1. 0.25 is half of the first key, 0.75
    // lies midway at 2.5, and 2 extrapolates to -2 * 1 + 3 * 4 = 10. Side adds twice its value to
    // x = 1. The last case is below the limit of 1e-5 and counts as rest.
    const struct {
        float Up, Side, Height, X;
    } cases[] = {
        { 0, 0, 0, 1 },    { 0.25f, 0, 0.5f, 1 }, { 0.75f, 0, 2.5f, 1 }, { 2, 0, 10, 1 },        { -0.5f, 0, -1, 1 },
        { 0, 0.5f, 0, 2 }, { 0, -0.5f, 0, 0 },    { 1, 1, 4, 3 },        { 0.000005f, 0, 0, 1 },
    };
    const auto visual = MakeFace();
    // All cases share one visual, so a result that built on the previous one would fail.
    for (const auto& [up, side, height, x] : cases) {
        visual->GetBlendShapes()->SetBlendVals({ up, side });
        EXPECT_FLOAT_EQ(visual->GetVertexArray()[0].Pos.z, height);
        EXPECT_FLOAT_EQ(visual->GetVertexArray()[3].Pos.x, x);
        const bool isMoved = std::fabs(up) > 1e-5f;
        // The shape's normal along x replaces the rest normal and has length 1 after normalising;
        // it points the other way for a negative value. Vertex 1 belongs to no shape and keeps its
        // normal.
        EXPECT_EQ(std::fabs(visual->GetVertexArray()[0].Normal.x), isMoved ? 1 : 0);
        EXPECT_EQ(visual->GetVertexArray()[1].Normal, GmVec3(0, 0, 1));
    }
}

TEST(BlendShapes, AreSavedWithTheirVisual)
{
    const std::vector<u8> file = SaveFile(*MakeFace());
    const auto loaded = LoadFile<CPlugVisualIndexedTriangles>(file);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(SaveFile(*loaded), file);
    EXPECT_EQ(loaded->GetBlendShapes()->BlendVals, (CFastArray<float>{ 0, 0 }));
    SMwMemberPath path;
    // Setting a single element through the member path must also reach the visual: the value 1
    // selects the second key, thus height 4.
    ASSERT_EQ(path.SetFromText(*loaded, "BlendShapes.BlendVals[0]"), 0);
    const float whole = 1;
    ASSERT_EQ(loaded->ParamSetByPath(path, &whole), kParamDone);
    EXPECT_EQ(loaded->GetVertexArray()[0].Pos.z, 4);
}

TEST(BlendShapes, BelongToOneVisual)
{
    const auto first = MakeFace(), second = MakeFace();
    // The shapes already belong to the first visual, so the call changes nothing.
    second->SetBlendShapes(first->GetBlendShapes());
    EXPECT_NE(second->GetBlendShapes(), first->GetBlendShapes());
}

TEST(BlendShapes, AreRefusedIfDamaged)
{
    const CLogCapture quiet;
    // The damage is done before saving, which does not check it; the refusal comes from loading.
    const auto isLoaded = [](auto damage) {
        const auto visual = MakeFace();
        damage(*visual->GetBlendShapes());
        return bool(LoadFile<CPlugVisualIndexedTriangles>(SaveFile(*visual)));
    };
    // The undamaged visual must load, or the refusals below would prove nothing.
    EXPECT_TRUE(isLoaded([](CPlugBlendShapes&) {}));
    // Four rest vertices allow indices up to 3.
    EXPECT_FALSE(isLoaded([](CPlugBlendShapes& shapes) { shapes.Shapes[0].VertexIndices[0] = 4; }));
    EXPECT_FALSE(isLoaded([](CPlugBlendShapes& shapes) { shapes.Shapes[0].Keys[0].Deltas.clear(); }));
    // The first key now has weight 2 and stands before one of weight 1.
    EXPECT_FALSE(isLoaded([](CPlugBlendShapes& shapes) { shapes.Shapes[0].Keys[0].Weight = 2; }));
}

// CPlugVisualTriangles::Inverse swaps two vertices of each triangle, and the shapes must follow.
TEST(BlendShapes, FollowTheirVerticesWhenTheVisualIsInverted)
{
    CPlugVisualTriangles visual;
    visual.SetVertexArray(
        { { {}, { 0, 0, 1 }, {} }, { { 1, 0, 0 }, { 0, 0, 1 }, {} }, { { 0, 1, 0 }, { 0, 0, 1 }, {} } });
    const CMwNodRef<CPlugBlendShapes> shapes = new CPlugBlendShapes;
    for (const auto& [position, normal, color] : visual.GetVertexArray())
        shapes->RestVertices.push_back({ position, normal });
    shapes->Shapes = { { CMwId("Up"), { 1 }, { { 1, { { { 0, 0, 5 }, {} } } } } } };
    visual.SetBlendShapes(shapes.Get());
    visual.Inverse();
    shapes->SetBlendVals({ 1 });
    // The vertex at (1, 0, 0) has moved from place 1 to place 0 and takes its delta along: (1, 0,
    // 0) + (0, 0, 5).
    EXPECT_EQ(visual.GetVertexArray()[0].Pos, GmVec3(1, 0, 5));
    EXPECT_EQ(visual.GetVertexArray()[1].Pos, GmVec3());
    // Apply has rewritten this normal from RestVertices, so it shows that the rest normals were
    // negated as well.
    EXPECT_EQ(visual.GetVertexArray()[1].Normal, GmVec3(0, 0, -1));
}
