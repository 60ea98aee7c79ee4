/*
 * Checks that old weather data is read into today's fields and that limits hold when weathers and
 * day times are copied through an archive. Members are mostly set and read by name, as tools do,
 * which also tests the class tables and their setters.
 */
#include "function/weather.h"

#include "core/members/member_path.h"
#include "function/day_time.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

// The oldest weather files hold one fog and one sea, and no clouds.
TEST(FuncWeather, ReadsTheOldestFileFormat)
{
    CFuncWeather weather;
    ASSERT_TRUE(Load(weather, R"(
        00 40 03 05  03 00 00 00  FF FF FF FF               // no name
        FF FF FF FF  FF FF FF FF  FF FF FF FF  FF FF FF FF  // skies
        FF FF FF FF  FF FF FF FF  FF FF FF FF               // sea, lights
        00 00 C0 3F  CD CC 4C BE  00 00 00 3F               // fog: 1.5, -0.2, 0.5
        00 00 80 3F  00 00 00 40  00 00 40 40  FB FF FF FF
        00 00 00 00  00 00 00 00  00 00 00 00  01 DE CA FA)"));
    // The one stored fog must reach both members, with 1.5 limited to 1 and -0.2 raised to 0.
    for (const char* color : { "FogRGB", "DayFogColor" })
        EXPECT_EQ(Member<GmColor>(weather, color), (GmColor{ 1, 0, 0.5f }));
    EXPECT_EQ(Member<float>(weather, "DayFogEnd"), 2);
    EXPECT_EQ(weather.DayFog.Formula, EGxFogFormula::Exp);
    // The data has no clouds, so the weather must still have some after reading.
    EXPECT_TRUE(weather.FuncClouds);
}

TEST(FuncWeather, BothFogsShareOneFormula)
{
    CFuncWeather weather;
    // Set through Fog's name, yet expected in DayFog below. The colour, in contrast, is changed in
    // DayFog alone, so Fog's red must still be 1 in the copy.
    EXPECT_EQ(weather.SetMemberText("FogFormula", u"Exp2"), kParamDone);
    EXPECT_EQ(weather.SetMemberText("DayFogColor.r", u"0.25"), kParamDone);
    CFuncWeather copy;
    copy.CopyFromByArchive(weather);
    EXPECT_EQ(copy.DayFog.Formula, EGxFogFormula::Exp2);
    EXPECT_EQ(copy.DayFog.Color.r, 0.25f);
    EXPECT_EQ(copy.Fog.Color.r, 1);
}

TEST(FuncDayTime, HasThreeFogMattersAtMost)
{
    CFuncDayTime day;
    // The copy is expected to hold the limited values: a count of 7 comes out as 3, and a scale of
    // -2 as 0. Index 2 is thus the last matter.
    day.SetMemberText("FogMatterCount", u"7");
    day.SetMemberText("FogMatterDensity2", u"0.5");
    day.SetMemberText("CloudsX2maxRgbScale", u"-2");
    CFuncDayTime copy;
    copy.CopyFromByArchive(day);
    EXPECT_EQ(copy.FogMatterCount, 3u);
    EXPECT_EQ(copy.FogMatters[2].Density, 0.5f);
    EXPECT_EQ(copy.CloudsX2maxRgbScale, 0);
    const std::string matter = " FF FF FF FF  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00 ";
    // Data with four matters in a row, one too many, must be refused as a whole and not cut down
    // to three.
    EXPECT_FALSE(
        Load(copy, "06 50 04 05  04 00 00 00  03 00 00 00 " + matter + matter + matter + matter + "01 DE CA FA"));
}
