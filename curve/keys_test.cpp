/*
 * Tests keyed curves: loading and saving, interpolation, key search, editing and length, and also
 * the cyclic input of CFuncPlug. Curves are built key by key or read from hex text with Load, and
 * the results are compared with fixed values or with a plain search. The tests share no state, so
 * their order does not matter.
 */
#include "curve/keys.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "curve/keys_trans.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(FuncKeys, ACurveIsStoredWithItsKeys)
{
    constexpr const char* kCurve = R"(
        01 20 00 05  02 00 00 00  00 00 00 00  00 00 80 3F
        03 20 00 05  03 00 00 00  FF FF FF FF
        02 A0 01 05  02 00 00 00  00 00 00 00  00 00 20 41  01 00 00 00
        00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  01 DE CA FA)";
    CFuncKeysReal curve;
    ASSERT_TRUE(Load(curve, kCurve));
    EXPECT_EQ(curve.Evaluate(0.5f), 5);
    EXPECT_EQ(ToHex(Save(curve)), ToHex(Hex(kCurve)));

    // `replace` throws if `find` finds nothing, so the searched texts must match kCurve down to
    // the spaces. 11 and 15 are their lengths.
    std::string damaged = kCurve;
    damaged.replace(damaged.find("00 00 80 3F"), 11, "00 00 C0 7F"); // a time that is NaN
    EXPECT_FALSE(Load(curve, damaged));
    damaged = kCurve;
    damaged.replace(damaged.find("02 A0 01 05  02"), 15, "02 A0 01 05  01"); // a key without value
    EXPECT_FALSE(Load(curve, damaged));
}

TEST(FuncKeys, CurvesInterpolate)
{
    using enum EFuncRealInterp;
    const auto ramp = MakeCurve({ { 0, 0 }, { 1, 1 } });
    // Times outside the track give the value of the nearest end. SmoothStep at 0.25 gives 3 *
    // 0.0625 - 2 * 0.015625 = 0.15625.
    const struct {
        EFuncRealInterp Interp;
        float Time, Value;
    } cases[] = { { Linear, -3, 0 },
                  { Linear, 7, 1 },
                  { SmoothStep, 0.25f, 0.15625f },
                  { Hermite, 0.5f, 0.5f },
                  { EFuncRealInterp(7), 0.5f, 0.5f } };
    for (const auto& [interp, time, value] : cases) {
        ramp->RealInterp = interp;
        EXPECT_FLOAT_EQ(ramp->Evaluate(time), value);
    }
    ramp->RealInterp = Hermite;
    ramp->ForceTangentMinX = true;
    // Halfway, a cubic Hermite curve from 0 to 1 gives 0.5 + (start tangent - end tangent) / 8. So
    // 0.375 means that the end tangent is larger by 1, whereas the 0.5 above needs equal tangents.
    EXPECT_FLOAT_EQ(ramp->Evaluate(0.5f), 0.375f);

    // The time of an inner key belongs to two spans: the one that ends there, and the one that begins there. Evaluate
    // searches from `hint` on, and uses the first of the two spans that it finds.
    const auto steps = MakeCurve({ { 0, 0 }, { 1, 10 }, { 2, 0 } }, None);
    for (u32 hint : { 0u, 1u }) {
        const float value = hint ? 10 : 0;
        EXPECT_EQ(steps->Evaluate(1, &hint), value);
    }
    // Two of the spans have no duration, so dividing by it would give infinity or NaN.
    const auto threeAtOnce = MakeCurve({ { 0, 0 }, { 1, 1 }, { 1, 2 }, { 1, 3 }, { 2, 4 } }, Hermite);
    for (u32 hint : { 0u, 1u, 2u }) EXPECT_TRUE(std::isfinite(threeAtOnce->Evaluate(1, &hint)));
    EXPECT_EQ(MakeCurve({})->Evaluate(1), 0);
}

TEST(FuncKeys, FindTheSameSpanAsAPlainSearch)
{
    CFuncKeysReal curve;
    // The integer division gives the times 0, 0, 1, 2, 2, 3 and so on up to 26. The times searched
    // for lie between 0 and 26, so the walk below ends.
    for (u32 i = 0; i < 41; ++i) curve.AppendKey({ float(i * 2 / 3) }); // some keys share their time
    const u32 spanCount = 40;
    for (float time = 0.5f; time < 26; time += 0.5f)
        for (u32 hint = 0; hint < spanCount; ++hint)
            for (const bool isForward : { true, false }) {
                u32 walked = hint;
                // Adding spanCount - 1 steps back by one without going below 0: from span 0 it
                // leads to span 39.
                while (time < curve.GetTimes()[walked] || time > curve.GetTimes()[walked + 1])
                    walked = (walked + (isForward ? 1 : spanCount - 1)) % spanCount;
                // Prev goes in as the span where the search begins, and comes out as the one
                // found.
                SKeySpan span = { hint };
                curve.FindKeyFactor(time, &span, isForward);
                ASSERT_EQ(span.Prev, walked) << time << " from " << hint;
            }
}

TEST(FuncKeys, NewKeysReplaceThoseAtTheirTime)
{
    const struct {
        float Time;
        u32 Count, Index;
    } cases[] = { { 1.000004f, 3, 1 }, { 2.000004f, 4, 3 }, { 2, 3, 2 }, { 0, 3, 0 }, { 0.5f, 4, 1 }, { -1, 4, 0 } };
    // 1.000004 replaces key 1, but 2.000004, which comes after the last key, becomes a fourth key.
    for (const auto& [time, count, index] : cases) {
        SCOPED_TRACE(time);
        const auto curve = MakeCurve({ { 0, 0 }, { 1, 1 }, { 2, 2 } });
        EXPECT_EQ(curve->InsertKey({ time, 7 }), index);
        EXPECT_EQ(curve->GetKeyCount(), count);
        EXPECT_EQ(curve->Track.Keys.at(index).Value, 7);
    }
    const auto single = FlatCurve(1);
    single->InsertKey({ 0, 2 });
    // NaN and infinity are refused as times, so the single key stays as it is.
    single->InsertKey({ NAN, 3 });
    single->AppendKey({ INFINITY, 3 });
    EXPECT_EQ(single->Track.Keys, (CFastBuffer<SCurveKey>{ { 0, 2 } }));
}

TEST(FuncKeys, ToolsAddAndRemoveWholeKeys)
{
    const auto curve = MakeCurve({ { 0, 1 }, { 1, 2 } });
    SMwMemberPath times, values;
    times.SetFromText(*curve, "Xs");
    values.SetFromText(*curve, "Ys");
    const float time = 2;
    const u32 first = 0, missing = 9;
    EXPECT_NE(curve->ParamAddByPath(values, &time), kParamDone);
    EXPECT_NE(curve->ParamSubByPath(values, &first), kParamDone);
    // The times go from 0, 1 to 0, 1, 2. Removing index 9 changes nothing, and removing index 0
    // leaves 1, 2. The second of these keys is then edited.
    curve->ParamAddByPath(times, &time);
    curve->ParamSubByPath(times, &missing);
    curve->ParamSubByPath(times, &first);
    curve->SetMemberText("Ys[1]", u"5");
    curve->SetMemberText("Xs[1]", u"3");
    EXPECT_EQ(curve->Track.Keys, (CFastBuffer<SCurveKey>{ { 1, 2 }, { 3, 5 } }));
    curve->SetMemberText("Xs[1]", u"1e99"); // 1e99 is too large for a float, so the key gets the time of the key before
    EXPECT_EQ(curve->Track.Keys[1].Time, 1);

    const CLogCapture quiet;
    curve->Track.Keys[1].Time = NAN;
    EXPECT_TRUE(SaveFile(*curve).empty());
}

TEST(FuncKeys, GetLengthMeasuresThePathOfTheKeys)
{
    CFuncKeysTrans way;
    for (u32 i = 0; i < 3; ++i) way.AppendKey({ float(i), { float(i), 0, 0 } });
    EXPECT_EQ(way.Evaluate(0.5f, EFuncTransInterp::Cubic).Position.x, 0.4375f);
    std::vector<CFuncKeysTrans::SSample> samples;
    // The whole chord of 2 is halved into 1 and 1, and these, still not below 0.6, into 0.4375 and
    // 0.5625 or the reverse. Samples mark where chords begin, so the end at 2 is not among them.
    EXPECT_FLOAT_EQ(way.GetLength(EFuncTransInterp::Cubic, 0.6f, &samples), 2);
    const std::pair<float, float> expected[] = { { 0, 0 }, { 0.4375f, 0.5f }, { 1, 1 }, { 1.5625f, 1.5f } };
    ASSERT_EQ(samples.size(), std::size(expected));
    for (u32 i = 0; i < samples.size(); ++i) {
        EXPECT_FLOAT_EQ(samples[i].Distance, expected[i].first);
        EXPECT_FLOAT_EQ(samples[i].Time, expected[i].second);
    }
    EXPECT_NEAR(way.GetLength(EFuncTransInterp::Linear, 0), 2, 1e-3);

    way.Track.Keys[2].Trans.x = 1e12f; // the way is so long now that one sample for each metre would fill the memory
    samples.clear();
    EXPECT_FLOAT_EQ(way.GetLength(EFuncTransInterp::Linear, 1, &samples), 1e12f);
    // The chord limit is raised to 1e12 / 1e6 = 1e6. Twenty halvings bring the long stretch to
    // about 953,674 per chord, which makes about a million samples.
    EXPECT_LT(samples.size(), 2'100'000u);
}

TEST(FuncPlug, CyclesStaySmoothHoweverLongTheProgramRuns)
{
    struct CPlainFunc : CFuncPlug {
    } func;
    // A float near 3,456,000,000 moves in steps of 256, so single milliseconds would be lost if
    // the time became a float before it is reduced to one cycle.
    constexpr u32 kFortyDays = 3'456'000'000;
    for (const u32 ms : { 0u, 250u, 999u }) EXPECT_FLOAT_EQ(func.GetCyclicInput(kFortyDays + ms), float(ms) / 1000);

    const auto withPeriod = [](const std::string& period) { return "00 B0 00 05 " + period + " 01 DE CA FA"; };
    for (const char* period : { "00 00 C0 7F", "CA 02 00 00", "00 00 80 BF" }) { // not a number, 1e-42 and -1
        ASSERT_TRUE(Load(func, withPeriod(period)));
        const float input = func.GetCyclicInput(12345);
        // Comparisons with NaN are false, so this also fails for an input that is NaN.
        EXPECT_TRUE(input >= 0 && input < 1) << period;
    }
}

TEST(FuncKeys, FilesWithTooManyRealsPerKeyFail)
{
    const auto chunks = [](const std::string& count) {
        return "01 20 00 05  00 00 00 00  00 A0 02 05 " + count + " 00 00 00 00  01 DE CA FA";
    };
    CFuncKeysReals keys;
    EXPECT_FALSE(Load(keys, chunks("FF FF FF FF")));
    EXPECT_EQ(keys.RealsPerKey, 0u);
    ASSERT_TRUE(Load(keys, chunks("02 00 00 00")));
    // Without keys, the result still has RealsPerKey entries, each 0.
    EXPECT_EQ(keys.Evaluate(0), std::vector<float>(2));
}
