/*
 * Checks the scalar helpers, half floats, colours, seeded random numbers and counters against
 * values worked out by hand, and the colour conversions also by going there and back. No test
 * depends on another.
 */
#include "core/gm/gm_real.h"

#include "core/gm/gm.h"
#include "core/gm/gm_color.h"
#include "core/gm/gm_random.h"

#include <gtest/gtest.h>
#include <limits>

static const float kNoNumber = std::numeric_limits<float>::quiet_NaN();

TEST(Reals, NearlyEqualToleranceGrowsWithTheNumbers)
{
    // A gap of 0.005 passes at 1000, while one of 0.00002 is already too wide at 0.
    EXPECT_TRUE(RealsAreNearlyEqual(1000, 1000.005f));
    EXPECT_FALSE(RealsAreNearlyEqual(0, 0.00002f));
    EXPECT_FALSE(RealsAreNearlyEqual(0, kNoNumber));
}

TEST(Reals, AreClampedAndWrappedIntoARange)
{
    EXPECT_EQ(ClampReal(kNoNumber, 1, 2), 1);
    EXPECT_EQ(ClampReal(3, 1, 2), 2);
    EXPECT_EQ(WrapRealToRange(-0.5f, 0, 2), 1.5f);
    // The upper end wraps to the lower one, so 2 itself is never a result.
    EXPECT_EQ(WrapRealToRange(2, 0, 2), 0);
    EXPECT_NEAR(AngleLerp(3, -3, 0.25f), 3.0708f, 1e-4); // the shorter way from 3 to -3 leads through pi, not through 0
    // The short way is 2 pi - 6 = 0.2832 long. Three quarters of it lead to 3.2124, which is
    // beyond pi and becomes -3.0708.
    EXPECT_NEAR(AngleLerp(3, -3, 0.75f), -3.0708f, 1e-4);
}

TEST(Reals, SolversReportEquationsWithoutSolution)
{
    float a = 7, b = 8;
    // The smaller root comes first even though the leading factor is negative.
    EXPECT_TRUE(GmSolveQuadratic(&a, &b, -1, 0, 4));
    EXPECT_EQ(a, -2);
    EXPECT_EQ(b, 2);
    EXPECT_FALSE(GmSolveQuadratic(&a, &b, 1, 0, 4));
    EXPECT_FALSE(GmSolveQuadratic(&a, &b, 0, 0, 4));
    EXPECT_FALSE(GmSolve2x2(&a, &b, 1, 2, 3, 2, 4, 5));
    EXPECT_FALSE(SafeDivide(&a, 1, 0));
    // None of the failed calls above has written to `a`.
    EXPECT_EQ(a, -2);
    EXPECT_TRUE(GmSolve2x2(&a, &b, 1, 2, 5, 3, 4, 11));
    EXPECT_EQ(a, 1);
    EXPECT_EQ(b, 2);
}

TEST(Reals, ConvertToHalfFloats)
{
    // 65520 lies halfway between 65504, the largest finite half, and 65536, and rounds to
    // infinity. 6.103e-5 is just below the smallest normal half and rounds up to it.
    const struct {
        float Value;
        u16 Half;
    } cases[] = {
        { 1, 0x3C00 },      { -2, 0xC000 },       { 65504, 0x7BFF },
        { 65520, 0x7C00 },  { 1e9f, 0x7C00 },     { -1e-9f, 0 },
        { 6.1e-5f, 0x3FF }, { 6.103e-5f, 0x400 }, { std::numeric_limits<float>::infinity(), 0x7C00 },
    };
    for (const auto& [value, half] : cases) EXPECT_EQ(FloatToHalf(value), half) << value;
    // Only the lowest mantissa bit is set. Merely cutting off the low bits would turn this NaN
    // into infinity.
    EXPECT_EQ(FloatToHalf(std::bit_cast<float>(0xFF800001)), 0xFC01); // NaN stays NaN
}

TEST(Colors, ConvertToHsvHslAndLinearAndBack)
{
    // Red, green and blue are each the largest channel once, and grey has no hue at all.
    for (const GmColor& color :
         { GmColor{ 0.9f, 0.2f, 0.4f }, { 0.1f, 0.8f, 0.3f }, { 0.3f, 0.2f, 0.7f }, { 0.5f, 0.5f, 0.5f } }) {
        for (const GmColor& same : { GmColor().SetRgbFromHsv(GmVec3().SetHsvFromRgb(color)),
                                     GmColor().SetRgbFromHsl(GmVec3().SetHslFromRgb(color)),
                                     GmColor().SetSrgbFromLinear(GmColor().SetLinearFromSrgb(color)) }) {
            EXPECT_NEAR(same.r, color.r, 1e-5);
            EXPECT_NEAR(same.g, color.g, 1e-5);
            EXPECT_NEAR(same.b, color.b, 1e-5);
        }
    }
    EXPECT_EQ(GmVec3().SetHsvFromRgb({ 0.5f, 0.5f, 0.5f }), GmVec3({ 0.5f, 0, 0.5f }));
    EXPECT_EQ(GmVec3().SetHsvFromRgb({ 0, 1, 0 }).x, 1.0f / 3);
}

TEST(Colors, ConvertToSrgbBytesAndBack)
{
    EXPECT_EQ(LinearToSrgbByte(-1), 0);
    EXPECT_EQ(LinearToSrgbByte(2), 255);
    for (u32 i = 0; i < 256; ++i) EXPECT_NEAR(LinearToSrgbByte(SrgbByteToLinear(u8(i))), i, i < 20 ? 1 : 0) << i;
    EXPECT_EQ(GmColor().SetFromSrgbBytesBgr({ 0, 128, 255 }).GetSrgbBytesBgr(), (std::array<u8, 3>{ 0, 128, 255 }));
}

TEST(Random, SequenceFollowsFromTheState)
{
    u32 state = 1;
    // The number comes from the new state: 1103527590 >> 16 is 16838, and 16838 / 32767 of the
    // range gives about 15.139.
    EXPECT_EQ(GmRandRealSeeded(&state, 10, 20), 10 + 10 * (float(1103527590 >> 16) / 32767));
    EXPECT_EQ(state, 1103527590u);
    u32 seen = 0;
    // A 3 would set bit 4, and the mask would differ from 0xF.
    for (u32 i = 0; i < 1000; ++i) seen |= 1u << (GmRandIntSeeded(&state, -1, 2) + 1);
    EXPECT_EQ(seen, 0xFu); // each of the four numbers from -1 to 2 has occurred
}

TEST(Reals, CountersStopAtZero)
{
    // A negative counter is switched off and does not advance.
    s32 counter = 3, off = -1;
    EXPECT_EQ(AdvanceCounter(&counter, -5), 0);
    EXPECT_EQ(AdvanceCounter(&off, 7), -1);
}
