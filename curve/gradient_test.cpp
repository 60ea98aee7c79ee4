/*
 * Checks gradients, envelopes and blended colours against numbers worked out beforehand. Within a
 * test, one object is changed step by step, so later expectations rest on earlier assignments.
 */
#include "curve/gradient.h"

#include "core/members/member_path.h"
#include "curve/envelope.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(FuncGradient, ConvertsSrgbColoursOfOlderFiles)
{
    std::string file = "00 80 03 05 ";
    // Four keys of three channels, and two positions, make 14 numbers.
    for (u32 i = 0; i < 14; ++i) file += "00 00 00 3F "; // each number is 0.5
    CFuncColorGradient gradient;
    ASSERT_TRUE(Load(gradient, file + "01 DE CA FA"));
    EXPECT_NEAR(gradient.KeyFrameValue0.r, 0.2140f, 1e-4f);
    EXPECT_EQ(gradient.ColorSpace, EFuncColorSpace::Linear);
    // Setting the member by name runs SetColorSpace, which brings the keys back from linear to
    // 0.5.
    gradient.SetMemberText("ColorSpace", u"sRGB");
    EXPECT_NEAR(gradient.KeyFrameValue3.b, 0.5f, 1e-6f);
}

TEST(FuncGradient, BlendsFromKeyToKey)
{
    CFuncFullColorGradient gradient;
    gradient.KeyFramePos1 = 0.25f;
    gradient.KeyFramePos2 = 0.75f;
    gradient.KeyFrameValue1 = { { 0, 0, 1 }, 0 };
    gradient.KeyFrameValue2 = { { 1, 0, 0 }, 0.5f };
    gradient.KeyFrameValue3 = { { 0, 1, 0 }, 0 };
    // Time 0.5 is halfway from 0.25 to 0.75, so the colour is half blue and half red, and the
    // alpha is halfway from 0 to 0.5.
    const SAlphaColor middle = gradient.Evaluate(0.5f);
    EXPECT_EQ(middle, (GmColor{ 0.5f, 0, 0.5f }));
    EXPECT_EQ(middle.a, 0.25f);
    EXPECT_EQ(gradient.Evaluate(7), (GmColor{ 0, 1, 0 }));
    // The last three keys of a new gradient all stand at 1.
    EXPECT_EQ(CFuncColorGradient().Evaluate(1), (GmColor{ 1, 1, 1 }));
    // Where several keys stand at 1, the first of them gives the colour at time 1.
    gradient.KeyFramePos2 = 1;
    EXPECT_EQ(gradient.Evaluate(1), (GmColor{ 1, 0, 0 }));
    gradient.KeyFramePos1 = 1;
    EXPECT_EQ(gradient.Evaluate(1), (GmColor{ 0, 0, 1 }));
}

TEST(FuncEnvelope, InterpolatesKeysAndAddsModulation)
{
    CFuncEnvelope envelope;
    envelope.KeyFrameValue1 = envelope.KeyFrameValue2 = 1;
    // The keys 0, 1, 1, 0 stand at 0, 0.2, 0.8 and 1, so 0.1 is halfway up and 0.9 halfway down.
    const std::pair<float, float> cases[] = { { -3, 0 }, { 0.1f, 0.5f }, { 0.5f, 1 }, { 0.9f, 0.5f }, { 1, 0 } };
    for (const auto& [time, value] : cases) EXPECT_NEAR(envelope.Evaluate(time), value, 1e-6f) << time;

    envelope.KeyFrameValue1 = envelope.KeyFrameValue2 = 0;
    envelope.Amplitude = 0.5f;
    envelope.Frequency = 1;
    EXPECT_NEAR(envelope.Evaluate(0.25f), 0.5f, 1e-6f);
    envelope.ModFunc = EFuncModulation::Sin;
    EXPECT_NEAR(envelope.Evaluate(0.25f), 0, 1e-6f);
}

TEST(FuncColor, OutColorFollowsBlendAndColors)
{
    CFuncColor func;
    EXPECT_EQ(func.SetMemberText("Blend", u"1.7"), kParamDone);
    // Blend is limited to 1, and there OutColor is expected to follow Color1 alone.
    EXPECT_EQ(func.Blend, 1);
    EXPECT_EQ(func.OutColor, (GmColor{ 1, 1, 1 }));
    func.SetColor1({ 0, 0.5f, 1 });
    EXPECT_EQ(Member<GmColor>(func, "OutColor"), (GmColor{ 0, 0.5f, 1 }));
}
