/*
 * Checks the mixers through GetEngineMixer with short synthetic loops. The helper Mix plays a
 * single loop through one round of Reset, AddVoice and Mix, while the loop and the filter state
 * belong to the test and carry over to its next round. The tests cover the filter, the movement of
 * the gains, the limits of the position and the choice of the loudest loops.
 */
#include "audio/mixer/engine_mixer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

// A loop whose last sample is the first one again.
struct SLoop {
    explicit SLoop(std::vector<s16> samples) : Samples(std::move(samples))
    {
        Buffer.Length = u32(Samples.size());
        Samples.push_back(Samples[0]);
        // Points into the vector's memory. A copied SLoop still points to the samples of the
        // original, so the copy has to set this pointer again.
        Buffer.Samples[0] = Samples.data();
        // At pitch 1, the position moves on by one whole sample for each sample of output.
        Buffer.RateFactor = 256;
    }
    std::vector<s16> Samples;
    SEngineLoopBuffer Buffer;
};

// Rises by 500 with each sample: 64 samples run from -16000 to 15500, then the loop jumps back.
SLoop Ramp(u32 length)
{
    std::vector<s16> samples;
    for (u32 i = 0; i < length; ++i) samples.push_back(s16(-16000 + 500 * s32(i)));
    return SLoop(samples);
}

std::vector<s16> Mix(CAudioSoundEngine_Mixer& mixer, SLoop& loop, float volume, float pitch, u32 count,
                     SEngineMixFilterState& filter)
{
    std::vector<s16> out(count);
    mixer.Reset();
    mixer.AddVoice(volume, pitch, loop.Buffer, 0);
    mixer.Mix(out, filter);
    return out;
}

CAudioSoundEngine_Mixer& HighQualityMixer() { return GetEngineMixer(EMixerArithmetic::Integer, true); }

} // namespace

TEST(EngineMixer, FiltersItsOutput)
{
    SLoop loop = Ramp(64);
    SEngineMixFilterState filter;
    const std::vector<s16> out = Mix(HighQualityMixer(), loop, 1, 1, 5, filter);
    // The first value follows from the first gain step, (2048 + 7) / 8 = 256: -16000 * 256 / 2048
    // = -2000, and the filter's scale makes it -974.
    const s16 expected[] = { -974, -3105, -4503, -5389, -6397 };
    for (u32 i = 0; i < 5; ++i) EXPECT_NEAR(out[i], expected[i], 1) << i;
}

TEST(EngineMixer, GainsFollowTheVolume)
{
    SLoop loop = Ramp(64);
    SEngineMixFilterState filter;
    Mix(HighQualityMixer(), loop, 1, 1, 200, filter);
    EXPECT_EQ(loop.Buffer.Gain[0], 2048);
    Mix(HighQualityMixer(), loop, 0, 1, 200, filter);
    // A falling integer gain stops at 14, because (0 - 14 + 7) / 8 is rounded to 0.
    EXPECT_EQ(loop.Buffer.Gain[0], 14);
    Mix(GetEngineMixer(EMixerArithmetic::Real, true), loop, 1, 1, 2000, filter);
    // In real arithmetic the gain approaches 2048 + 7.
    EXPECT_NEAR(loop.Buffer.Gain[0], 2055, 1);
}

// Sines within the band of the filter keep their loudness. Sines of a lower frequency get quieter.
TEST(EngineMixer, FilterWeakensLowFrequencies)
{
    const struct {
        bool IsHighQuality;
        u32 Period;
        double Gain;
    } cases[] = { { true, 100, 1 }, { false, 100, 1 }, { true, 1000, 0.51 }, { false, 1000, 0.18 } };
    for (const auto& [isHighQuality, period, gain] : cases) {
        std::vector<s16> sine;
        for (u32 i = 0; i < period; ++i) sine.push_back(s16(std::lround(10000 * std::sin(i * 2 * M_PI / period))));
        SLoop loop(sine);
        SEngineMixFilterState filter;
        const std::vector<s16> out =
            Mix(GetEngineMixer(EMixerArithmetic::Integer, isHighQuality), loop, 1, 1, 20000, filter);
        double power = 0;
        // Leaves out the first half, in which the gain and the filter still settle. For a sine,
        // the root of twice the mean power is its amplitude.
        for (u32 i = 10000; i < 20000; ++i) power += double(out[i]) * out[i];
        EXPECT_NEAR(std::sqrt(power / 10000 * 2) / 10000, gain, 0.01) << isHighQuality << ' ' << period;
    }
}

TEST(EngineMixer, NeverReadsBeyondTheEndOfALoop)
{
    // With 17 samples the loop is 4352 units long. Pitch 20 asks for steps of 5120, more than the
    // whole loop, and pitch 0 stands still.
    for (const float pitch : { 20.f, 1e9f, 0.f }) {
        SLoop loop = Ramp(17); // the address sanitizer would notice reads far beyond the loop
        SEngineMixFilterState filter;
        Mix(HighQualityMixer(), loop, 1, pitch, 1000, filter);
        EXPECT_LT(loop.Buffer.Position, 17u * 256);
    }
    // 17 samples are the shortest length that AddVoice accepts. The refused loops leave the mixer
    // without voices, so it writes zeros.
    SLoop loop = Ramp(17), tooShort = Ramp(16), open = Ramp(17);
    open.Samples.back() = 1;
    SEngineMixFilterState filter;
    EXPECT_EQ(Mix(HighQualityMixer(), loop, 1, NAN, 3, filter), std::vector<s16>(3));
    EXPECT_EQ(Mix(HighQualityMixer(), tooShort, 1, 1, 3, filter), std::vector<s16>(3));
    EXPECT_EQ(Mix(HighQualityMixer(), open, 1, 1, 3, filter), std::vector<s16>(3));
}

TEST(EngineMixer, PlaysOnlyTheLoudestLoops)
{
    std::vector<SLoop> loops(6, Ramp(64));
    for (SLoop& loop : loops) {
        // The copies still point to the samples of the temporary loop they were made from.
        loop.Buffer.Samples[0] = loop.Samples.data();
        loop.Buffer.Gain[0] = 100;
    }
    HighQualityMixer().Reset();
    const float volumes[] = { 0.9f, 0.8f, 0.7f, 0.6f, 0.5f, 0.95f };
    // The first four loops fill the mixer. The one with 0.5 finds no quieter voice, and the one
    // with 0.95 then pushes out the one with 0.6.
    for (u32 i = 0; i < 6; ++i) HighQualityMixer().AddVoice(volumes[i], 1, loops[i].Buffer, 0);
    EXPECT_EQ(loops[3].Buffer.Gain[0], 0) << "made room for the last one";
    EXPECT_EQ(loops[4].Buffer.Gain[0], 0) << "was never in";
    SEngineMixFilterState filter;
    std::vector<s16> out(200);
    HighQualityMixer().Mix(out, filter);
    for (u32 i : { 0, 1, 2, 5 }) EXPECT_NEAR(loops[i].Buffer.Gain[0], volumes[i] * 2048, 8) << i;
    EXPECT_EQ(loops[3].Buffer.Position, 0u);
}
