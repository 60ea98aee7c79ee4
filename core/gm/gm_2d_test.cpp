/*
 * Checks the flat geometry with results worked out by hand or reached in a second way, such as
 * applying two places in turn instead of their product. Comparisons that must bear rounding use
 * EXPECT_NEARLY or a tolerance. The others use numbers that binary fractions hold exactly, so they
 * may ask for equality.
 */
#include "core/gm/gm_2d.h"

#include "tests/nearly.h"

static const GmVec2 kPoint2 = { 3, -2 };

TEST(FlatPlaces, ProductEqualsApplyingBothInTurn)
{
    const GmIso3 a = { GmMat2().Rotate(0.4f), { 1, 2 } }, b = { GmMat2().Rotate(-1.1f), { -3, 0.5f } };
    EXPECT_NEARLY(GmVec2(kPoint2).MultIso3(GmIso3().SetMult(a, b)), GmVec2(kPoint2).MultIso3(a).MultIso3(b));
    EXPECT_NEARLY(GmIso3(a).MultInverse(a), GmIso3());
    // The same place taken into space has to act on x and y alone, so the height of 7 must come
    // back exactly.
    const GmVec3 inSpace = GmVec3({ kPoint2.x, kPoint2.y, 7 }).MultIso4(GmIso4().SetFromIso3(a));
    EXPECT_NEARLY(GmVec2({ inSpace.x, inSpace.y }), GmVec2(kPoint2).MultIso3(a));
    EXPECT_EQ(inSpace.z, 7);
    // The two methods turn in opposite senses: a quarter turn takes (1, 0) to (0, 1) with Rotate,
    // but to (0, -1) with SetRotation.
    EXPECT_NEARLY(GmVec2({ 1, 0 }).MultMat2(GmMat2().Rotate(kPi / 2)), GmVec2({ 0, 1 }));
    EXPECT_NEARLY(GmVec2({ 1, 0 }).MultMat2(GmMat2().SetRotation(kPi / 2)), GmVec2({ 0, -1 }));
}

TEST(Rects, MeetSegments)
{
    // Overlapping extents are not enough: the line from (-2, 1) to (1, 4) has reached y = 3 at x =
    // 0, so it passes outside the corner (0, 2). The line from (-1, 1) to (1, 3) runs exactly
    // through that corner and counts as meeting.
    const GmRect rect = { 0, 0, 4, 2 };
    const struct {
        GmVec2 A, B;
        bool Meets;
    } cases[] = {
        { { 1, 1 }, { 9, 9 }, true },   { { -1, 1 }, { 5, 1 }, true },  { { -1, 3 }, { -1, -3 }, false },
        { { -2, 1 }, { 1, 4 }, false }, { { -1, 1 }, { 1, 3 }, true },  { { 4, 2 }, { 5, 3 }, true },
        { { -1, -1 }, { 5, 3 }, true }, { { 3, -2 }, { 6, 1 }, false }, { { 1, 1 }, { 1, 1 }, true },
    };
    for (const auto& [a, b, meets] : cases) {
        SCOPED_TRACE(testing::Message() << a.x << ", " << a.y << " to " << b.x << ", " << b.y);
        EXPECT_EQ(rect.IntersectsSegment(a, b), meets);
        // The order of the ends must not matter.
        EXPECT_EQ(rect.IntersectsSegment(b, a), meets);
    }
}

TEST(Rects, MeetTriangles)
{
    const GmRect rect = { 0, 0, 2, 2 };
    GmRect::STriangleOverlap overlap;
    ASSERT_TRUE(rect.IntersectsTriangle({ 0, 0 }, { 4, 0 }, { 0, 4 }, &overlap));
    EXPECT_TRUE(overlap.IsCenterInside);
    // The centre (1, 1) is (0, 0) + 0.25 * (4, 0) + 0.25 * (0, 4).
    EXPECT_EQ(GmVec2({ overlap.u, overlap.v }), GmVec2({ 0.25f, 0.25f }));
    // only the edge from p0 to p2 meets `rect`
    ASSERT_TRUE(rect.IntersectsTriangle({ 1.5f, 5 }, { 5, 1 }, { 1.5f, -3 }, &overlap));
    EXPECT_FALSE(overlap.IsCenterInside);
    // This edge runs down x = 1.5 from y = 5 to y = -3. Its point nearest to the centre (1, 1) is
    // (1.5, 1), which is 4 of 8 units along, so v = 0.5.
    EXPECT_EQ(GmVec2({ overlap.u, overlap.v }), GmVec2({ 0, 0.5f }));
    EXPECT_FALSE(rect.IntersectsTriangle({ 3, 3 }, { 4, 3 }, { 3, 4 }, &overlap));
}

TEST(Rects, MapOntoEachOther)
{
    const GmRect from = { 1, 2, 3, 6 }, to = { 0, -1, 8, 1 };
    // For x the scale is 8 / 2 = 4 and the offset 0 - 4 * 1 = -4, so 3 goes to 8. For y they are
    // 0.5 and -2, so 6 goes to 1.
    const GmScaleOffset2 map = GmScaleOffset2().SetFromRects(from, to);
    EXPECT_EQ(GmRect(from).Map(map), to);
    EXPECT_EQ(GmRect(to).Map(GmScaleOffset2(map).Invert()), from);
    // PreConcat applies its argument first: the unit square goes onto `from`, and from there onto
    // `to`.
    EXPECT_EQ(GmScaleOffset2(map).PreConcat(GmScaleOffset2().SetFromRect(from)), GmScaleOffset2().SetFromRect(to));
    EXPECT_EQ(GmRect().SetFromUnit(to, { 0, 0, 1, 1 }), GmRect({ 4, 0, 8, 1 }));
}

TEST(FlatFigures, ComputePolygonAreasAndSegmentProjections)
{
    const GmVec2 square[] = { { 0, 0 }, { 1, 0 }, { 1, 1 }, { 0, 1 } };
    EXPECT_EQ(GmPolygonArea2(square), 1);
    float t = 0;
    // Even the short segment of 0.001 must be accepted for a point 5 away.
    for (float size : { 1e-3f, 1.0f, 1e6f }) {
        EXPECT_TRUE(GmProjectOnSegment2({ 0, 0 }, { size, 0 }, { size / 2, 5 }, &t));
        EXPECT_EQ(t, 0.5f);
    }
    EXPECT_FALSE(GmProjectOnSegment2({ 1, 1 }, { 1, 1 }, { 2, 2 }, &t));
}

TEST(FlatFigures, DiskSamplesSpreadEvenlyToTheEdge)
{
    // One point more than the limit, so the whole request is refused.
    std::array<GmVec2, 213> points;
    EXPECT_FALSE(GmDiskSamples(points));
    const std::span samples = std::span(points).first(200);
    ASSERT_TRUE(GmDiskSamples(samples));
    EXPECT_NEAR(Dot(samples.back(), samples.back()), 1, 1e-5);
    GmVec2 sum;
    for (GmVec2 p : samples) sum = sum + p;
    // If the points crowded to one side, the sum of 200 of them would be far longer than 1.
    EXPECT_LT(Dot(sum, sum), 1); // the points lie evenly on all sides
}
