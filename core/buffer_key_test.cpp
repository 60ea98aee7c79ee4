/*
 * Checks the search for keys around a time, with and without a loop, and the editing of a track.
 * The tracks are small enough to follow by hand, and the values of their keys are their first
 * positions, so a copied or moved key can be recognized.
 */
#include "core/buffer_key.h"

#include <gtest/gtest.h>

static CFastBufferKey<SFastKey<u32>> Track(std::initializer_list<float> times)
{
    CFastBufferKey<SFastKey<u32>> track;
    for (float time : times) track.Keys.push_back({ time, u32(track.Keys.size()) });
    return track;
}

TEST(KeyTimes, FindTheKeysAroundATime)
{
    const auto track = Track({ 0, 1, 2, 2, 5 });
    const struct {
        float Time;
        u32 Hint;
        bool Forward;
        SKeySpan Span;
    } cases[] = {
        { -1, 0, true, { 0, 0, 0 } },
        { 1.5f, 0, true, { 1, 2, 0.5f } },
        { 1.5f, 77, false, { 1, 2, 0.5f } },
        { 9, 0, true, { 4, 4, 0 } },
        { 5.000001f, 0, true, { 4, 4, 0 } },
        { 0.5f, 3, true, { 0, 1, 0.5f } },
        { 3.5f, 0, false, { 3, 4, 0.5f } },
        // If several keys have the same time, the result depends on `hint`, the key where the search begins.
        { 2, 0, true, { 1, 2, 1 } },
        { 2, 2, true, { 2, 3, 0 } },
        { 2, 3, true, { 3, 4, 0 } },
    };
    for (const auto& [time, hint, forward, expected] : cases) {
        SCOPED_TRACE(testing::Message() << time << " from " << hint);
        // The hint goes in through the first field of the span, which the search then overwrites
        // with its result.
        SKeySpan span = { hint };
        ASSERT_TRUE(track.GetInterpolation(time, &span, forward));
        EXPECT_EQ(span.Prev, expected.Prev);
        EXPECT_EQ(span.Next, expected.Next);
        EXPECT_FLOAT_EQ(span.Factor, expected.Factor);
    }
    SKeySpan span;
    EXPECT_FALSE(track.GetInterpolation(1e38f, &span));
    EXPECT_FALSE(Track({}).GetInterpolation(0, &span));
}

TEST(KeyTimes, LoopFromTheLastToTheFirst)
{
    const auto track = Track({ 1, 3 });
    SKeySpan span;
    // The loop lasts 4, so the key at 1 comes again at 5, two after the key at 3. Time 0.5 counts
    // as 4.5, which is 1.5 / 2 = 0.75 of that gap.
    for (const auto& [time, next, factor] : { std::tuple(0.5f, 0u, 0.75f), { 3.5f, 0u, 0.25f }, { 2.0f, 1u, 0.5f } }) {
        ASSERT_TRUE(FindKeyFactorLooped(track.GetKeyTimes(), 4, time, &span));
        EXPECT_EQ(span.Next, next);
        EXPECT_FLOAT_EQ(span.Factor, factor);
    }
}

TEST(BufferKey, KeepsItsKeysInOrder)
{
    auto track = Track({ 0, 1, 2 });
    bool isNew = true;
    EXPECT_EQ(track.InsertKeyAt(1.000001f, 0.001f, &isNew), 1u);
    EXPECT_FALSE(isNew);
    EXPECT_EQ(track.InsertKeyAt(0.5f, 0.001f, &isNew), 1u);
    EXPECT_TRUE(isNew);
    EXPECT_FALSE(track.AppendKeyAt(2));
    EXPECT_TRUE(track.AppendKeyAt(3));
    EXPECT_EQ(track.Keys[4].Value, 2u); // the value is copied from the key before it
    EXPECT_EQ(track.RemoveKeyAt(0, 0.001f), 0);
    EXPECT_EQ(track.RemoveKeyAt(0, 0.001f), -1);
    // The times 0.5, 1, 2, 3 become 0.5, 1, -1, 0, and sorting gives -1, 0, 0.5, 1.
    track.ShiftTimes(2, -3);
    track.SortByTime();
    EXPECT_EQ(track.GetFirstTime(), -1);
    u32 index = 0;
    EXPECT_TRUE(track.FindKeyBefore(0.6f, &index));
    EXPECT_EQ(index, 2u);
    EXPECT_TRUE(track.FindKeyBefore(1.000005f, &index));
    EXPECT_EQ(index, 3u);
    EXPECT_FALSE(track.FindKeyBefore(1.1f, &index));
}
