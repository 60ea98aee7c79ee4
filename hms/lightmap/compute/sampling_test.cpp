/*
 * Checks the sampling functions against known counts, bounds and values. The suns cover both ways
 * through MakeSunDirections: the grid for a small disc and the stored points for a large one. The
 * jitter test goes back and forth between samples to see that they repeat.
 */
#include "hms/lightmap/compute/sampling.h"

#include "gx/light_ball.h"
#include "plug/geometry/points_in_sphere_opt.h"
#include "tests/nearly.h"

#include <algorithm>

TEST(LightMapSampling, SunDirectionsFillItsDisc)
{
    const CPlugPointsInSphereOpt points;
    const GmMat3 frame = GmMat3().RotateX(1.2f).RotateY(0.4f);
    const float radius = 0.53f * kPi / 180;
    const auto directions = MakeSunDirections(points, 64, frame, 0.53f, false);
    // The grid for 64 samples has 9 by 9 points, of which 77 lie in the disc after the turn.
    EXPECT_EQ(directions.size(), 77u);
    GmVec3 sum;
    for (const GmVec3& direction : directions) {
        EXPECT_NEAR(Length(direction), 1, 1e-6f);
        EXPECT_LE(Length(direction - frame.GetAxisZ()), radius * 1.0001f);
        sum += direction;
    }
    // The points must be balanced around the axis, so their mean lies close to it.
    EXPECT_LT(Length(sum / 77 - frame.GetAxisZ()), radius * 0.05f);

    for (const GmVec3& direction : MakeSunDirections(points, 64, frame, 0.53f, true)) EXPECT_LE(direction.y, 0);
    // Just below the smallest radius, 0.01 degrees. The next line stays below the fewest samples,
    // four.
    EXPECT_TRUE(MakeSunDirections(points, 64, frame, 0.009f, false).empty());
    EXPECT_TRUE(MakeSunDirections(points, 1, frame, 0.53f, false).empty());
}

// A sun that fills a quarter of all directions is sampled by the ready-made points of the sphere.
TEST(LightMapSampling, LargeSunUsesTheStoredPointsOfTheSphere)
{
    CPlugPointsInSphereOpt points;
    for (u32 i = 0; i < 4000; ++i) {
        const float y = 1 - (float(i) + 0.5f) / 2000, angle = float(i) * 2.3999632f, r = std::sqrt(1 - y * y);
        points.Points.push_back({ r * std::cos(angle), y, r * std::sin(angle) });
    }
    points.Sets = { { 4000, 0 } };
    const auto directions = MakeSunDirections(points, 64, {}, 60, false);
    // The disc covers (1 - cos 60) / 2 of the sphere, a quarter, so about 1000 of the 4000 points.
    EXPECT_NEAR(float(directions.size()), 1000, 10);
    for (const GmVec3& direction : directions) {
        EXPECT_GE(direction.z, 0.49999f);
        EXPECT_NE(std::ranges::find(points.Points, direction), points.Points.end());
    }
}

TEST(LightMapSampling, ShapeOfALampDecidesItsSampleGrid)
{
    using SGrid = std::array<u32, 2>;
    GxLightBall lamp;
    lamp.EmittingRadius = 0.009f;
    EXPECT_FALSE(GetAreaGrid(lamp, 25));
    lamp.EmittingRadius = 0.5f;
    EXPECT_EQ(GetAreaGrid(lamp, 25), (SGrid{ 5, 5 }));
    // A square of 2 by 2 would hold only four samples.
    EXPECT_EQ(GetAreaGrid(lamp, 7), (SGrid{ 3, 3 }));
    EXPECT_FALSE(GetAreaGrid(lamp, 1));
    lamp.EmittingCylinderLenZ = 0.6f;
    EXPECT_EQ(GetAreaGrid(lamp, 7), (SGrid{ 1, 7 }));
}

TEST(LightMapSampling, SampleGetsTheSameJitterEachTime)
{
    CHmsSampleJitter jitter;
    const auto get = [&](u32 sample) {
        const auto [offset, direction] = jitter.Get(sample, 9);
        return std::array{ offset, direction };
    };
    const auto first = get(0);
    EXPECT_NEARLY(first[0], (GmVec3{ -0.102985f, 0.435362f, -0.222958f }));
    EXPECT_NEARLY(first[1], (GmVec3{ 0.937315f, 0.230567f, -0.261303f }));
    EXPECT_EQ(get(0), first);
    const auto second = get(1);
    EXPECT_NE(second, first);
    EXPECT_EQ(get(1), second);
    // Index 0 restarts the random numbers, so both samples come out as before.
    EXPECT_EQ(get(0), first);
    EXPECT_EQ(get(1), second);
    EXPECT_EQ(jitter.Get(0, 1).Offset, (GmVec3{ 0, 0, -0.05f }));
}
