/*
 * Checks how vertices are rotated, scaled and bent and how polygons are made, on small meshes
 * whose results can be worked out by hand. In the bending and polygon tests, calls that must do
 * nothing share a crystal with one that works, so anything they changed would show in the final
 * comparison.
 */
#include "tests/crystals.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

TEST(CrystalShapes, RotatesVerticesAboutTheFirstNonZeroAxis)
{
    constexpr GmVec3 kPivot = { 1, 1, 1 };
    // Only the first non-zero coordinate of the axis counts, and its sign does not matter: { 1, 1,
    // 0 } turns about x and takes (y, z) = (2, 3) to (-3, 2).
    const std::pair<GmVec3, GmVec3> axesAndOffsets[] = {
        { { 1, 1, 0 }, { 1, -3, 2 } }, { { 0, 1, 0 }, { 3, 2, -1 } }, { { 0, -1, 0 }, { 3, 2, -1 } },
        { { 0, 0, 1 }, { -2, 1, 3 } }, { { 0, 0, 0 }, { 1, 2, 3 } },
    };
    for (const auto& [axis, offset] : axesAndOffsets) {
        CCrystal crystal;
        CCrystalVertex* const vertex = crystal.AddVertex(kPivot + GmVec3(1, 2, 3));
        crystal.RotateVertices(std::array{ vertex }, 90, kPivot, axis);
        EXPECT_NEARLY(vertex->Position, kPivot + offset);
    }
}

TEST(CrystalShapes, VerticesAreScaledAboutACentre)
{
    CCrystal crystal;
    BuildCube(crystal);
    crystal.ScaleVertices(crystal.Vertices.GetAll(), { 2, 1, 3 }, crystal.Vertices.GetById(7)->Position);
    EXPECT_EQ(crystal.Vertices.GetById(0)->Position, GmVec3(-1, 0, -2));
    EXPECT_EQ(ComputeVolume(crystal), 6);
}

TEST(CrystalShapes, AStraightRoadIsBentIntoAnArc)
{
    CCrystal crystal;
    for (const float z : { 6, 3, 0 }) crystal.AddVertex({ 2, z / 10, z });
    const auto road = crystal.Vertices.GetAll();
    // Neither call may move a vertex: the first axis has y = 0, and a lone vertex is both nearest
    // and farthest, which leaves a length of 0.
    crystal.BendVertices(road, 90, {}, { 1, 0, 0 });
    crystal.BendVertices(std::array{ road[1] }, 90, {}, { 0, 1, 0 });
    EXPECT_EQ(road[1]->Position, GmVec3(2, 0.3f, 3));

    // The vertex at z = 0 is nearest and stays. The one at z = 6 turns by 90 degrees, so the one
    // at z = 3 turns by 45, at radius 2.
    crystal.BendVertices(road, 90, {}, { 0, 1, 0 });
    EXPECT_NEARLY(road[2]->Position, GmVec3(2, 0, 0));
    EXPECT_NEARLY(road[1]->Position, GmVec3(std::sqrt(2.f), 0.3f, -std::sqrt(2.f)));
    EXPECT_NEARLY(road[0]->Position, GmVec3(0, 0.6f, -2));
}

TEST(CrystalShapes, PolygonFacesDoNotOverlapAndPointAgainstTheAxis)
{
    constexpr float kRadius = 2;
    for (const GmVec3 axis : { GmVec3(1, 0, 0), GmVec3(0, 1, 0), GmVec3(0, -1, 0), GmVec3(0, 0, 1) })
        for (u32 count = 3; count <= 12; ++count) {
            SCOPED_TRACE(count);
            CCrystal crystal;
            const auto faces = crystal.CreatePolygon({ 1, 2, 3 }, kRadius, count, axis, true);
            ASSERT_EQ(CheckInvariants(crystal), "");
            // Each face after the first needs one inner edge: 7 corners make 2 quads and a
            // triangle, with 7 + 2 edges.
            EXPECT_EQ(CountElements(crystal),
                      (FElementCounts{ count, count + u32(faces.size()) - 1, (count - 1) / 2 }));
            EXPECT_EQ(CountFaultySides(crystal), count);
            float area = 0;
            for (const SCrystalFace* face : faces) {
                EXPECT_NEARLY(face->Normal, -axis);
                const auto at = [&](u32 place) { return face->GetCornerAt(place)->Position; };
                area += Length(Cross(at(2) - at(0), at(3) - at(1))) / 2;
            }
            EXPECT_NEAR(area, float(count) / 2 * kRadius * kRadius * std::sin(2 * kPi / float(count)), 1e-4);
        }
}

TEST(CrystalShapes, APolygonNeedsCornersASizeAndAnAxis)
{
    CCrystal crystal;
    crystal.CreatePolygon({}, 1, 2, { 0, 1, 0 }, true);
    crystal.CreatePolygon({}, 0, 5, { 0, 1, 0 }, true);
    crystal.CreatePolygon({}, 1, 5, {}, true);
    crystal.CreatePolygon({}, 1, 5, { 0, 1, 0 }, false);
    EXPECT_EQ(CountElements(crystal), (FElementCounts{ 5, 5, 0 }));
}
