/*
 * Checks how curves take keys and what they give between, before and after them, for numbers,
 * rotations and switches.
 */
#include "plug/anim/anim_curve.h"

#include <gtest/gtest.h>

TEST(AnimCurve, InterpolatesBetweenKeys)
{
    CPlugAnimCurveRealTCB curve(7);
    SKeySpan span;
    EXPECT_EQ(curve.Eval(0, 0, &span), 7);
    curve.AddKey(1, 10);
    curve.AddKey(0, 0);
    const struct {
        float Time, Period, Value;
    } cases[] = {
        { 0.5f, 0, 5 },   { -1, 0, 0 },
        { 2, 0, 10 },     { 1.25f, 1.5f, 55 }, // half-way from 10 to the first key of the next period, 0 + 100
        { 3, 1.5f, 100 },
    };
    // Time 3 is exactly two periods and counts as the end of one, 0 + 100, rather than as a start,
    // which would give 0.
    for (const auto& [time, period, value] : cases)
        EXPECT_FLOAT_EQ(curve.Eval(time, period, &span, 100), value) << time;

    // This is 0.0005 s from the key at 1, within the tolerance, so that key changes. 1.002 is too
    // far away and becomes a new key.
    curve.AddKey(1.0005f, 3);
    EXPECT_EQ(curve.Track.GetKeyCount(), 2u);
    EXPECT_EQ(curve.Eval(1, 0, &span), 3);
    curve.AddKey(1.002f, 4);
    EXPECT_EQ(curve.Track.GetKeyCount(), 3u);
}

TEST(AnimCurve, InterpolatesRotationsTheShorterWay)
{
    const GmQuat turn = GmQuat().SetRotX(1);
    CPlugAnimCurveQuatTCB curve;
    curve.AddKey(0, turn);
    curve.AddKey(1, { -turn.w, -turn.x, -turn.y, -turn.z });
    SKeySpan span;
    // If the sign were not turned, the half-way mix of the two would be zero.
    EXPECT_TRUE(curve.Eval(0.5f, 0, &span).IsNearlyEqual(turn));
}

TEST(AnimCurve, BoolCurveSwitchesAtItsKeys)
{
    CPlugAnimCurveBool curve;
    curve.AddKey(0, 1);
    curve.AddKey(1, 0);
    SKeySpan span;
    EXPECT_EQ(curve.Eval(0.5f, 0, &span), 1);
    EXPECT_EQ(curve.Eval(0.9995f, 0, &span), 0);
}
