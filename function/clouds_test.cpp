/*
 * Loads small files written out by hand and checks what the cloud classes do beyond copying
 * values: they drop surplus points, convert old speeds and refuse solids without a file.
 */
#include "function/clouds.h"

#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(FuncClouds, ProfileKeepsItsFirstTwoPoints)
{
    CFuncCloudsParam param;
    ASSERT_TRUE(Load(param, R"(01 60 04 05  03 00 00 00  00 00 80 3F  00 00 00 40
        00 00 40 40  00 00 80 40  00 00 A0 40  00 00 C0 40  01 DE CA FA)"));
    EXPECT_EQ(param.HeightsByDist.size(), 2u);
    EXPECT_EQ(param.SetMemberText("PointHeights[1]", u"7"), 0);
    EXPECT_NE(param.SetMemberText("PointHeights[3]", u"7"), 0);
    EXPECT_EQ(param.HeightsByDist[1].Dist, 3);
    EXPECT_EQ(param.HeightsByDist[1].Height, 7);
}

TEST(FuncClouds, SpeedOfOlderFilesIsConvertedToKnots)
{
    // Both files hold a speed of 50. Chunk 0x001 multiplies it by 1.94384, which gives 97.192, and
    // chunk 0x004 keeps it.
    for (const auto& [chunk, speed] : { std::pair("01", 97.192f), { "04", 50.f } }) {
        CFuncClouds clouds;
        ASSERT_TRUE(Load(clouds, std::string(chunk) + R"( A0 03 05  00 00 00 00  00 00 80 3F  00 00 00 40
            FF FF FF FF  FF FF FF FF  01 00 00 00  00 00 48 42  01 DE CA FA)"));
        EXPECT_FLOAT_EQ(clouds.CloudsParam->SpeedScale, speed);
        EXPECT_EQ(clouds.CloudsParam->BottomFarZ, 2);
        EXPECT_TRUE(clouds.Solids);
    }
}

TEST(FuncClouds, OnlySolidsFromFilesAreListed)
{
    CFuncCloudsSolids solids;
    // AddSolid looks at the Fid and not at the class, so any node made in memory will do.
    const CMwNodRef<CMwNod> solid(new CFuncClouds);
    solids.AddSolid(solid.Get());
    EXPECT_TRUE(solids.SolidFids.empty());
}
