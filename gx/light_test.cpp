#include "gx/light_frustum.h"
#include "gx/light_spot.h"

#include "core/members/member_path.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(GxLight, ALightThatTakesLightAwayIsNegative)
{
    GxLight light;
    light.Intensity = 0.4f;
    light.SetMemberText("IsInversed", u"1");
    EXPECT_EQ(light.Intensity, -1);
    light.SetMemberText("EnableGroup0", u"0"); // some group is always on
    EXPECT_TRUE(light.Flags.EnableGroup0);

    ASSERT_TRUE(Load(light, R"(02 10 00 04  00 00 80 BF  00 00 00 BF  00 00 00 00  03 00 00 00  01 DE CA FA)"));
    EXPECT_EQ(light.Color, (GmColor{ 1, 0.5f, 0 }));
    EXPECT_EQ(light.Intensity, -1);
    EXPECT_FALSE(light.Flags.LightMapOnly);
    EXPECT_TRUE(light.Flags.EnableGroup0);
}

TEST(GxLight, RadiiFollowTheFirstOne)
{
    GxLightBall ball;
    ball.SetMemberText("CustomRadiusSpecular", u"1");
    ball.SetMemberText("RadiusSpecular", u"3");
    EXPECT_EQ(ball.RadiusSpecular, 3);
    ball.SetMemberText("RadiusShadow", u"3");
    EXPECT_EQ(ball.RadiusShadow, 10);
    ball.SetMemberText("Radius", u"5");
    EXPECT_EQ(ball.RadiusSpecular, 5);
    EXPECT_EQ(ball.RadiusFlare, 20);

    // Older files hold factors of the radius: 4, 2 and 0.5.
    ASSERT_TRUE(Load(ball, "00 20 00 04  00 00 80 40  00 00 00 40  00 00 00 3F  01 DE CA FA"));
    EXPECT_EQ(ball.AttHTnLR, 8);
    EXPECT_EQ(ball.AttHTnLR2, 8);
}

TEST(GxLight, FadesWithTheDistance)
{
    GxLightBall ball;
    ball.SetRadius(2);
    ball.AttHyper2DerivAt0 = -1;
    ball.AttHyper2Tension = 0.5f; // g = 1 - 1/16
    const GmVec4 hyper = ball.ComputeAttenuation(GxLightBall::kDiffuse);
    const float g = 15.f / 16;
    EXPECT_FLOAT_EQ(hyper.x, g);
    EXPECT_FLOAT_EQ(hyper.y, g * g / 2);
    EXPECT_FLOAT_EQ(hyper.z, (g * g * 16 - g * g) / 4);
    EXPECT_FLOAT_EQ(hyper.w, -1.f / 15);
    ball.BallFlags.AttenuationType = GxLightBall::SquaredRatio;
    EXPECT_EQ(ball.ComputeAttenuation(GxLightBall::kDiffuse).x, 0.25f);
}

TEST(GxLight, ViewsAndAnglesStayInOrder)
{
    GxLightFrustum projector;
    projector.SetMemberText("FarZ", u"0.1");
    EXPECT_FLOAT_EQ(projector.View.ZFar, 0.51f);
    projector.SetMemberText("FovY", u"90");
    EXPECT_NEAR(projector.View.YMax, 1, 1e-6f);
    EXPECT_NEAR(Member<float>(projector, "FovY"), 90, 1e-4f);
    projector.SetMemberText("iShadowGroup", u"99");
    EXPECT_EQ(projector.FrustumFlags.iShadowGroup, 15u);

    GxLightSpot spot;
    spot.SetMemberText("AngleInner", u"80");
    EXPECT_EQ(spot.AngleInner, 45);
    EXPECT_EQ(spot.AngleInnerShadow, 45);
}
