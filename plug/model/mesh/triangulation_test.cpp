/*
 * Checks both ways of splitting a polygon. For TriangulateWithoutOverlaps, convex input must give
 * an exact fan, while concave input is judged by the area and the number of its triangles, which
 * leaves the order of cuts free. Tangled input just has to end with a result or a small error.
 * TriangulatePolygon is held to exact lists, because its order is fixed.
 */
#include "plug/model/mesh/triangulation.h"

#include "core/gm/gm_random.h"

#include <gtest/gtest.h>

namespace {

using Triangles = std::vector<std::array<u32, 3>>;

Triangles Split(const std::vector<GmVec3>& corners)
{
    Triangles triangles;
    TriangulateWithoutOverlaps(corners, &triangles);
    return triangles;
}

// Returns the area of the polygon, and the sum of the areas of its triangles, whichever way they face.
std::pair<float, float> GetAreas(const std::vector<GmVec3>& corners)
{
    GmVec3 normal;
    float covered = 0;
    // Signed parts outside a concave outline cancel out here, whereas the lengths added below
    // cannot cancel. An overlap therefore makes the second area larger than the first.
    for (size_t i = 2; i < corners.size(); ++i) normal += Cross(corners[i - 1] - corners[0], corners[i] - corners[0]);
    for (const auto& [a, b, c] : Split(corners))
        covered += Length(Cross(corners[b] - corners[a], corners[c] - corners[a]));
    return { Length(normal) / 2, covered / 2 };
}

} // namespace

TEST(Triangulation, ConvexPolygonsBecomeFans)
{
    EXPECT_EQ(Split({ { 0, 0, 0 }, { 1, 0, 0 } }), Triangles());
    // This square lies in the xz plane and its normal points along negative y, so it also covers
    // the swap of the two axes.
    EXPECT_EQ(Split({ { 0, 0, 0 }, { 1, 0, 0 }, { 1, 0, 1 }, { 0, 0, 1 } }), (Triangles{ { 0, 1, 2 }, { 0, 2, 3 } }));
    // A polygon with a corner on a straight side becomes a fan, too.
    EXPECT_EQ(Split({ { 0, 0, 0 }, { 1, 0, 0 }, { 2, 0, 0 }, { 2, 2, 0 } }), (Triangles{ { 0, 1, 2 }, { 0, 2, 3 } }));
}

TEST(Triangulation, ConcavePolygonsKeepTheirArea)
{
    std::vector<GmVec3> comb{ { 0, 0, 0 } }, spiral;
    for (int i = 0; i < 1000; ++i) {
        comb.push_back({ float(i), 100, 0 });
        comb.push_back({ float(i) + 0.5f, 1, 0 });
    }
    comb.push_back({ 1000, 0, 0 });
    // The radius grows by about 63 per turn and the way back runs 9 further in, so the band does
    // not touch itself. It has 2 * 380 = 760 corners.
    for (int i = 20; i < 400; ++i) spiral.push_back({ i * std::cos(i * 0.1f), i * std::sin(i * 0.1f), 0 });
    for (int i = 399; i >= 20; --i) spiral.push_back({ (i - 9) * std::cos(i * 0.1f), (i - 9) * std::sin(i * 0.1f), 0 });

    const struct {
        const char* Name;
        std::vector<GmVec3> Corners;
    } cases[] = {
        { "dart", { { 0, 0, 0 }, { 4, 0, 0 }, { 1, 1, 0 }, { 0, 4, 0 } } },
        { "L", { { 0, 0, 0 }, { 0, 0, 3 }, { 1, 0, 3 }, { 1, 0, 1 }, { 3, 0, 1 }, { 3, 0, 0 } } },
        { "frame, cut open at a corner",
          { { 0, 0, 0 },
            { 4, 0, 0 },
            { 4, 4, 0 },
            { 0, 4, 0 },
            { 0, 0, 0 },
            { 1, 1, 0 },
            { 1, 3, 0 },
            { 3, 3, 0 },
            { 3, 1, 0 },
            { 1, 1, 0 } } },
        { "comb", comb },
        { "spiral", spiral },
    };
    // The frame visits (0, 0) and (1, 1) twice. Its 10 corners must still give 8 triangles, with
    // an area of 16 - 4 = 12.
    for (const auto& [name, corners] : cases) {
        const auto [area, covered] = GetAreas(corners);
        EXPECT_NEAR(covered, area, area * 1e-4f) << name;
        EXPECT_EQ(Split(corners).size(), corners.size() - 2) << name;
    }
}

TEST(Triangulation, TerminatesForASelfIntersectingPolygon)
{
    // The fixed seed gives the same polygon on each run. Its 10000 corners allow 10 million tests
    // before the rest becomes a fan.
    u32 state = 1;
    const auto random = [&] { return GmRandRealSeeded(&state, 0, 1); };
    std::vector<GmVec3> corners(10000);
    for (GmVec3& corner : corners) corner = { random(), random(), 0 };
    EXPECT_FALSE(Split(corners).empty());
}

// A star of 200 rays, on one of which two corners have changed places.
TEST(Triangulation, CrossingSidesCauseOnlyALocalError)
{
    std::vector<GmVec3> star;
    for (int i = 0; i < 400; ++i) {
        const float angle = float(i) * kPi / 200, radius = i % 2 ? 1 : 10;
        star.push_back({ radius * std::cos(angle), radius * std::sin(angle), 0 });
    }
    const float whole = GetAreas(star).second;
    // Swaps a tip with the inner corner after it. One ray is 1/200 of the area, so the tolerance
    // of 5% equals ten rays.
    std::swap(star[100], star[101]);
    EXPECT_NEAR(GetAreas(star).second, whole, 0.05f * whole);
}

TEST(Triangulation, TriangulatePolygonCutsOffCornersInAFixedOrder)
{
    const struct {
        std::vector<GmVec3> Corners;
        Triangles Expected;
    } cases[] = {
        { { { 0, 0, 0 }, { 1, 0, 0 }, { 1, 1, 0 }, { 0, 1, 0 } }, { { 0, 1, 2 }, { 0, 2, 3 } } },
        // An L-shape: the corner before the one that points inwards is cut off first.
        { { { 0, 0, 0 }, { 2, 0, 0 }, { 2, 1, 0 }, { 1, 1, 0 }, { 1, 2, 0 }, { 0, 2, 0 } },
          { { 1, 2, 3 }, { 0, 1, 3 }, { 0, 3, 4 }, { 0, 4, 5 } } },
        // An L-shape whose first corner is the one that points inwards.
        { { { 1, 1, 0 }, { 1, 2, 0 }, { 0, 2, 0 }, { 0, 0, 0 }, { 2, 0, 0 }, { 2, 1, 0 } },
          { { 4, 5, 0 }, { 3, 4, 0 }, { 0, 1, 2 }, { 0, 2, 3 } } },
    };
    // In the last case corner 0 disagrees with the other five, so the reference is reversed.
    // Corner 5, then 4, comes before the inward corner 0 and is cut off, after which 0 points
    // outwards and starts the fan.
    for (const auto& [corners, expected] : cases) {
        Triangles triangles;
        TriangulatePolygon(corners, &triangles);
        EXPECT_EQ(triangles, expected);
    }
}
