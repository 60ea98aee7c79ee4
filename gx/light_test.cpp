/*
 * Checks how lights react to edits by member name, how attenuation and linear color are computed,
 * and how stored chunks load. Load gets either bytes written out in hex or words that
 * MakeStoredObject turns into an object. Each test makes its own lights, but within a test the
 * steps build on each other.
 */
#include "gx/light_frustum.h"
#include "gx/light_spot.h"

#include "core/engine.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

#include <algorithm>

TEST(GxLight, InversedLightHasNegativeIntensity)
{
    GxLight light;
    light.Intensity = 0.4f;
    light.SetMemberText("IsInversed", u"1");
    EXPECT_EQ(light.Intensity, -1);
    light.SetMemberText("EnableGroup0", u"0"); // has no effect, because a tool cannot leave all four groups off
    EXPECT_TRUE(light.Flags.EnableGroup0);

    // The bytes are little-endian: chunk 04001002, the floats -1, -0.5 and 0, a word of bits, and
    // FACADE01 as the end mark. The color comes back without its signs.
    ASSERT_TRUE(Load(light, R"(02 10 00 04  00 00 80 BF  00 00 00 BF  00 00 00 00  03 00 00 00  01 DE CA FA)"));
    EXPECT_EQ(light.Color, (GmColor{ 1, 0.5f, 0 }));
    EXPECT_EQ(light.Intensity, -1);
    EXPECT_FALSE(light.Flags.LightMapOnly);
    EXPECT_TRUE(light.Flags.EnableGroup0);
}

TEST(GxLight, SettingTheRadiusUpdatesTheOtherRadii)
{
    GxLightBall ball;
    ball.SetMemberText("CustomRadiusSpecular", u"1");
    ball.SetMemberText("RadiusSpecular", u"3");
    EXPECT_EQ(ball.RadiusSpecular, 3);
    // No custom bit is set for the shadow radius, so it falls back to the radius, 10.
    ball.SetMemberText("RadiusShadow", u"3");
    EXPECT_EQ(ball.RadiusShadow, 10);
    // The new radius replaces even the custom specular radius of 3, and the flare radius becomes 4
    // * 5 = 20.
    ball.SetMemberText("Radius", u"5");
    EXPECT_EQ(ball.RadiusSpecular, 5);
    EXPECT_EQ(ball.RadiusFlare, 20);

    // Older files hold the radius, here 4, and two factors of the attenuation, here 2 and 0.5.
    ASSERT_TRUE(Load(ball, "00 20 00 04  00 00 80 40  00 00 00 40  00 00 00 3F  01 DE CA FA"));
    // Both members come out as 8: the first is 4 * 2, the second 4 * 4 * 0.5, with the square of
    // the radius.
    EXPECT_EQ(ball.AttHTnLR, 8);
    EXPECT_EQ(ball.AttHTnLR2, 8);
}

TEST(GxLight, FadesWithTheDistance)
{
    GxLightBall ball;
    EXPECT_NEARLY(ball.ComputeAttenuation(GxLightBall::kDiffuse),
                  (GmVec4{ 0.839933f, 0.105823f, 0.0334923f, -0.190571f }));
    // A radius of 0 must not lead to a division by zero, which would make z infinite or NaN.
    ball.SetRadius(0);
    EXPECT_TRUE(std::isfinite(ball.ComputeAttenuation(GxLightBall::kDiffuse).z));
    ball.SetRadius(2);
    ball.AttHyper2DerivAt0 = -1;
    ball.AttHyper2Tension = 0.5f; // with this tension, g below is 1 - (1 - 0.5) ^ 4
    const GmVec4 hyper = ball.ComputeAttenuation(GxLightBall::kDiffuse);
    const float g = 15.f / 16;
    // The four values fit the curve 1 / (x + y * d + z * d * d) + w over the distance d. At 0 it
    // gives 16/15 - 1/15 = 1. At the radius, 2, the divisor is 15/16 + 225/16 = 15, so the light
    // ends at 1/15 - 1/15 = 0.
    EXPECT_FLOAT_EQ(hyper.x, g);
    EXPECT_FLOAT_EQ(hyper.y, g * g / 2);
    EXPECT_FLOAT_EQ(hyper.z, (g * g * 16 - g * g) / 4);
    EXPECT_FLOAT_EQ(hyper.w, -1.f / 15);
    ball.BallFlags.AttenuationType = GxLightBall::SquaredRatio;
    // The squared ratio is 1 / (2 * 2) for a radius of 2.
    EXPECT_EQ(ball.ComputeAttenuation(GxLightBall::kDiffuse).x, 0.25f);
}

TEST(GxLight, FrustumAndSpotValuesAreKeptInRange)
{
    GxLightFrustum projector;
    projector.SetMemberText("FarZ", u"0.1");
    EXPECT_FLOAT_EQ(projector.View.ZFar, 0.51f);
    // YMax is the tangent of half the angle: 90 / 2 = 45 degrees gives 1.
    projector.SetMemberText("FovY", u"90");
    EXPECT_NEAR(projector.View.YMax, 1, 1e-6f);
    EXPECT_NEAR(Member<float>(projector, "FovY"), 90, 1e-4f);
    projector.SetMemberText("SizeX", u"7"); // ignored, because a perspective view has no size
    EXPECT_FALSE(projector.View.IsOrtho);
    projector.SetMemberText("FovY", u"200");
    EXPECT_FLOAT_EQ(Member<float>(projector, "FovY"), 180);
    // The 99 stops at 15, the largest number that four bits hold.
    projector.SetMemberText("iShadowGroup", u"99");
    EXPECT_EQ(projector.FrustumFlags.iShadowGroup, 15u);

    GxLightSpot spot;
    // SetAngleInner stops at the outer angle, 45, and UpdateAngles copies that to the shadow
    // because CustomAngleShadow is off.
    spot.SetMemberText("AngleInner", u"80");
    EXPECT_EQ(spot.AngleInner, 45);
    EXPECT_EQ(spot.AngleInnerShadow, 45);
}

TEST(GxLight, SavesABallLightAndGivesItsLinearColor)
{
    GxLightBall ball;
    const std::vector<u8> saved = Save(ball);
    EXPECT_EQ(saved.size(), 148u);
    // The bytes are chunk 04002008, a word of 0x10 and the float 10, the default radius.
    EXPECT_TRUE(std::ranges::search(saved, Hex("08 20 00 04  10 00 00 00  00 00 20 41")));
    ball.Color = { 0.5f, 0, 1 };
    // The sRGB curve maps 0.5 to ((0.5 + 0.055) / 1.055) ^ 2.4 = 0.214041 and leaves 0 and 1 as
    // they are.
    EXPECT_NEARLY(ball.GetDiffuseColorLinear(), (GmColor{ 0.214041f, 0, 1 }));
}

TEST(GxLight, EveryOldChunkLoads)
{
    const struct {
        u32 Chunk;
        // Integers and floats mix here, since each takes one word of the chunk.
        std::vector<SWord> Words;
        const char* Members;
    } cases[] = {
        { 0x04001000, {}, "Intensity=1" },
        { 0x04001001, { -1.f, .5f, 0.f, 9.f, 0, 0 }, "Color.r=1 Intensity=-1 DoLighting=0 IsShadowGen=0 DoSpecular=1" },
        { 0x04001002, { -1.f, -.5f, 0.f, 0x381 }, "Color.g=0.5 Intensity=1 EnableGroup0=1 EnableGroup3=0" },
        { 0x04001003, { 1.f, .5f, 0.f, 2.f, 0x382 }, "Intensity=2 LightMapOnly=0 EnableGroup0=1 EnableGroup1=0" },
        { 0x04001004, { 1.f, .5f, 0.f, 2.f, 0x382 }, "Intensity=2 LightMapOnly=1 EnableGroup0=0 EnableGroup1=1" },
        { 0x04001005, { 1.f, .5f, 0.f, 2.f, 0x40, 3.f }, "ShadowIntensity=3" },
        { 0x04001006, { 1.f, .5f, 0.f, 2.f, 0x40, 3.f, 4.f }, "ShadowIntensity=3 FlareIntensity=4" },
        { 0x04001007,
          { 1.f, .5f, 0.f, 2.f, 0x82, 3.f, 4.f, 5.f, 6.f, 7.f },
          "ShadowRGB.b=7 LightMapOnly=1 EnableGroup1=0" },
        { 0x04001008, { 1.f, .5f, 0.f, 2.f, 0x82, 3.f, 4.f, 5.f, 6.f, 7.f }, "ShadowRGB.b=7 EnableGroup1=1" },
        { 0x04003000, { 1.f, 2.f, 3.f }, "FlareSize=5" },
        { 0x04003001, { 2.f }, "FlareSize=2" },
        { 0x04003002, { 1, 2.f, 3.f }, "HasLensFlare=1 FlareSize=2 FlareIntensity=3" },
        { 0x04003003, { 2.f }, "FlareSize=2" },
        { 0x04007000, { 1.f, 2.f, 3.f }, "BoundaryHintPos.z=0" },
        { 0x04007001, { 1, 1.f, 2.f, 3.f }, "UseBoundaryHint=1 BoundaryHintPos.z=3" },
        { 0x04002000, { 4.f, -1.f, -1.f }, "Radius=4 RadiusFlare=16 AttHTnLR=0" },
        { 0x04002001, { 4.f, 2.f, .5f, 3.f }, "AttHTnLR=8 AttHTnLR2=8 EmittingRadius=3" },
        { 0x04002002, { 4.f, 2.f, .5f, 3.f, 5.f, 6.f, 7.f }, "RadiusSpecular=4 AmbientRGB.b=7" },
        { 0x04002003, { 4.f, 9.f, 3.f, 2.f, .5f, 5.f, 6.f, 7.f }, "RadiusSpecular=9 EmittingRadius=3 AttHTnLR=8" },
        { 0x04002004,
          { 0x1F, 4.f, 9.f, 8.f, 3.f, 2.f, .5f, 5.f, 6.f, 7.f },
          "RadiusShadow=8 RadiusFlare=16 AttenuationType=0" },
        { 0x04002005, { 0x1F, 4.f, 9.f, 8.f, 7.f, 3.f, 2.f, .5f, 5.f, 6.f, 7.f }, "RadiusFlare=7 AttenuationType=0" },
        { 0x04002006,
          { 0x9F, 4.f, 9.f, 8.f, 7.f, 3.f, 2.f, .5f, 5.f, 6.f, 7.f },
          "AttenuationType=3 TweakHN2=1 AttHTnLR=8" },
        { 0x04002007,
          { 0x1F, 4.f, 9.f, 8.f, 7.f, 3.f, 2.f, .5f, 5.f, 6.f, 7.f, -2.f, .25f },
          "AttHTnLR=2 AttHyper2Tension=0.25" },
        { 0x0400A000,
          { 0, 0.f, 0.f, 5.f, 1.f, 1.f, 4.f, 1, 1 },
          "IsOrtho=0 NearZ=1 FarZ=9 DoAttenuation=1 UseFaceNegZ=1" },
        { 0x0400A001, { 1, 0.f, 0.f, 5.f, 2.f, 1.f, 4.f, 0x800 }, "IsOrtho=1 SizeX=4 Technique=1" },
        { 0x0400A002,
          { 0, -1.f, -1.f, 2.f, 1.f, 1.f, 7.f, 0x4880 },
          "NearZ=2 FarZ=7 Apply=1 Technique=0 iShadowGroup=1" },
        { 0x0400A003, { 0, -1.f, -1.f, 2.f, 1.f, 1.f, 7.f, 0x4880, 1, 1 }, "Apply=2 Technique=0 iShadowGroup=0" },
        { 0x0400A003, { 0, -1.f, -1.f, 2.f, 1.f, 1.f, 7.f, 0x4880, 5, 5 }, "Apply=0" },
        { 0x0400A004, { 0, -1.f, -1.f, 2.f, 1.f, 1.f, 7.f, 0x4880 }, "Apply=1 Technique=0 iShadowGroup=1" },
        { 0x0400A005, { 0, -1.f, -1.f, 2.f, 1.f, 1.f, 7.f, 0x4880 }, "Technique=1 iShadowGroup=0" },
        { 0x0400B000, { 10.f, 20.f, 9.f }, "AngleInner=10 AngleOuter=20 AngleOuterShadow=20" },
    };
    // The last row gives a spot light 10, 20 and 9. ArchivePlaceholder drops the 9, and
    // UpdateAngles turns the outer shadow angle from 45 into 20.
    for (const auto& [chunk, words, members] : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << chunk);
        // Clearing the low 12 bits, which number the chunk, turns 0x04002007 into 0x04002000, the
        // class to create.
        CMwNodRef<CMwNod> light = CMwEngine(0x04).CreateByClassId(chunk & ~0xFFFu);
        // A failed load ends the whole test, because a fatal assertion returns from the function;
        // the trace tells which chunk it was.
        ASSERT_TRUE(Load(*light, MakeStoredObject(chunk, words)));
        ExpectMembers(*light, members);
    }
}
