/*
 * Checks the points, tangents and guide ranges of crystal edges against values worked out by hand.
 * Each test builds a curve of three edges and looks mainly at the middle one, whose neighbours
 * supply its outer control points. CCrystal::Update links the three and decides which are
 * straight, so the tests run it again after they flatten or delete faces or move an end of the
 * guide.
 */
#include "tests/crystals.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

// Builds three curved quads in a row, and returns the middle one of their lower edges. The lower edges form a curve
// through `points`, the positions of the vertices 0 to 3.
static CCrystalEdge& BuildCurve(CCrystal& crystal, const std::array<GmVec3, 4>& points)
{
    BuildGrid(crystal, 3, 1);
    crystal.MakeFacesCurved(crystal.Faces.GetAll());
    for (u32 i = 0; i < 4; ++i) crystal.Vertices.GetById(i)->Position = points[i];
    for (u32 i = 0; i < 3; ++i) EdgeBetween(crystal, i, i + 1)->CurveId = 1;
    crystal.Update();
    return *EdgeBetween(crystal, 1, 2);
}
constexpr std::array<GmVec3, 4> kArch = { { { 0, 0, -2 }, { 0, 0, 0 }, { 2, 0, 0 }, { 2, 0, -2 } } };

TEST(CrystalEdge, ACurveRunsSmoothlyThroughItsVertices)
{
    CCrystal crystal;
    const CCrystalEdge &middle = BuildCurve(crystal, kArch), &first = *EdgeBetween(crystal, 0, 1);
    // The outer points weigh -1/16 each and the inner ones 9/16 at the middle, so z is (2 + 2) /
    // 16 = 0.25.
    EXPECT_NEARLY(middle.Evaluate(0.5f), SCrystalCurvePoint({ 1, 0, 0.25f }, { 1, 0, 0 }));
    // -3 is clamped to 0, which is vertex 1, where the first edge ends.
    EXPECT_NEARLY(middle.Evaluate(-3), first.Evaluate(1));
    EXPECT_NEARLY(middle.GetEndTangent(middle.Vertex0), GmVec3(2, 0, 2));
    EXPECT_NEARLY(middle.GetEndTangent(middle.Vertex1), GmVec3(2, 0, -2));
    EXPECT_NEARLY(first.GetEndTangent(first.Vertex0), GmVec3(0, 0, 4));
}

TEST(CrystalEdge, OuterControlPointsLieHalfToTwiceItsLengthAway)
{
    CCrystal crystal;
    const CCrystalEdge& middle = BuildCurve(crystal, { { { 0, 0, -50 }, { 0, 0, 0 }, { 2, 0, 0 }, { 2, 0, -0.1f } } });
    // The edge has length 2, so the distances 50 and 0.1 are limited to 4 and 1.
    EXPECT_NEARLY(middle.GetControlPoints()[0], GmVec3(0, 0, -4));
    EXPECT_NEARLY(middle.GetControlPoints()[3], GmVec3(2, 0, -1));
}

TEST(CrystalEdge, IsStraightBesideAFlatFaceOrWithoutFaces)
{
    CCrystal crystal;
    const CCrystalEdge& middle = BuildCurve(crystal, kArch);
    crystal.MakeFacesFlat(FacesById(crystal, { 0 }));
    crystal.DeleteFace(crystal.Faces.GetById(2));
    crystal.Update();
    EXPECT_NEARLY(middle.CurvePrev->Evaluate(0.25f), SCrystalCurvePoint({ 0, 0, -1.5f }, { 0, 0, 2 }));
    EXPECT_TRUE(middle.CurveNext->IsStraight);
    EXPECT_NEARLY(middle.GetEndTangent(middle.Vertex0), GmVec3(0, 0, 4)) << "it goes on as the straight edge arrives";
    // Beside a straight neighbour the point starts as (2, 0, 0) + (0, 0, -1) * 4, which is
    // sqrt(20) from the end and is pulled in to 4.
    EXPECT_NEARLY(middle.GetControlPoints()[0], GmVec3(2, 0, -4) * (4 / std::sqrt(20.f)));
}

TEST(CrystalEdge, GuidedEdgesFollowTheirGuides)
{
    CCrystal crystal;
    CCrystalEdge& guide = BuildCurve(crystal, kArch);
    const auto addGuided = [&](CCrystalEdge& by, float fromX, float toX) -> CCrystalEdge& {
        CCrystalVertex* const from = crystal.AddVertex({ fromX, 5, 0 });
        CCrystalEdge& edge = *crystal.AddEdge(from, crystal.AddVertex({ toX, 5, 0 }));
        EXPECT_TRUE(edge.SetGuide(&by));
        edge.ComputeGuideRange();
        crystal.Update();
        return edge;
    };
    // The first range is 0.75 to 0.25. The second is 0.5 to 1, because -9 lies beyond the end and
    // is clamped.
    CCrystalEdge &backwards = addGuided(guide, 1.5f, 0.5f), &inner = addGuided(backwards, 1, -9);
    crystal.TranslateVertices(std::array{ guide.Vertex1 }, { 1, 0, 0 });
    crystal.Update();
    EXPECT_NEARLY(backwards.Vertex0->Position, guide.Evaluate(0.75f).Point);
    EXPECT_NEARLY(backwards.GetEndTangent(backwards.Vertex1), -guide.Evaluate(0.25f).Tangent);
    // 0.5 becomes 0.75 on `backwards`, then 0.75 - 0.75 * 0.5 = 0.375 on `guide`.
    EXPECT_NEARLY(inner.Evaluate(0.5f).Point, guide.Evaluate(0.375f).Point);

    EXPECT_FALSE(backwards.SetGuide(&inner));
    EXPECT_FALSE(guide.SetGuide(&inner));
    EXPECT_FALSE(guide.SetGuide(&guide));
    crystal.DeleteEdge(&guide);
    EXPECT_EQ(backwards.GetGuide(), nullptr);
    EXPECT_EQ(inner.GetGuide(), &backwards);
    EXPECT_EQ(CheckInvariants(crystal), "");
}

TEST(CrystalEdge, EdgeOfLengthZeroYieldsFiniteValues)
{
    CCrystal crystal;
    CCrystalEdge &point = BuildCurve(crystal, {}), &guided = *EdgeBetween(crystal, 4, 5);
    EXPECT_EQ(point.Evaluate(0.5f).Tangent, GmVec3(0, 1, 0));
    guided.SetGuide(&point);
    // Differs from the default 0, to show that a guide without length leaves the range alone.
    guided.GuideStart = 0.25f;
    guided.ComputeGuideRange();
    guided.SnapToGuide();
    EXPECT_EQ(guided.GuideStart, 0.25f);
    EXPECT_EQ(guided.Vertex1->Position, GmVec3());
}
