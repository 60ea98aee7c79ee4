#include "plug/geometry/points_in_sphere_opt.h"

#include "core/log.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

TEST(PointsInSphereOpt, GivesTheNearestSet)
{
    CPlugPointsInSphereOpt sphere;
    EXPECT_TRUE(sphere.GetPoints(16).empty());
    sphere.Sets = { { 16, 0 }, { 64, 16 }, { 256, 80 } };
    sphere.Points.resize(336);
    const struct {
        u32 Wanted, Step, Count;
    } cases[] = { { 10, 1, 16 },   { 100, 1, 64 }, { 160, 1, 64 }, { 161, 1, 256 },
                  { 300, 1, 256 }, { 10, 32, 64 }, { 64, 3, 0 } };
    for (const auto& [wanted, step, count] : cases) EXPECT_EQ(sphere.GetPoints(wanted, step).size(), count) << wanted;
    EXPECT_EQ(sphere.FindSet(64).data(), &sphere.Points[16]);
    EXPECT_TRUE(sphere.FindSet(65).empty());
}

TEST(PointsInSphereOpt, TheSetsOfAFileLieWithinItsPoints)
{
    const CLogCapture quiet;
    for (const u32 first : { 0u, 1u, 0xFFFFFFFFu }) {
        CPlugPointsInSphereOpt sphere;
        EXPECT_EQ(Load(sphere, ChunkOf(0x09066000, { 1, 1, first, 1, 0.f, 1.f, 0.f })), first == 0);
    }
}
