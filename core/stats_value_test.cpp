#include "core/stats_value.h"

#include "core/log.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(StatsValue, SummarisesItsSamples)
{
    CMwStatsValue stats;
    EXPECT_EQ(Member<float>(stats, "Mean"), 0);
    EXPECT_EQ(stats.Compute().Summary, "");
    for (float x : { 1.0f, 2.0f, 3.0f }) stats.AddSample(x);
    EXPECT_EQ(Member<CFastString>(stats, "Summary"), "2, [1,3] s=0.816");
    EXPECT_EQ(Member<float>(stats, "MeanInv"), 500);
    EXPECT_EQ(Member<float>(stats, "Latest"), 3);
    EXPECT_EQ(Member<u32>(stats, "NbSamples"), 3u);
    stats.SetMaxSamples(2);
    stats.AddSample(4);
    EXPECT_EQ(Member<float>(stats, "Min"), 3);
    stats.Clear();
    EXPECT_EQ(Member<float>(stats, "Max"), 0);
}

TEST(StatsValue, MedianLeavesOutExtremeSamples)
{
    CMwStatsValue stats;
    stats.ComputeMedian = stats.ComputeDeviatedMean = true;
    // only the last 30 samples count, so that the first one, 30, is dropped
    for (u32 i = 1; i <= 31; ++i) stats.AddSample(float(31 - i));
    EXPECT_EQ(stats.Compute().Median, 13); // the mean of the samples from 3 to 23: the extremes are left out
    EXPECT_EQ(stats.Compute().DeviatedMean, 14.5f);
    stats.ReductionRatio = 34;
    stats.AddSample(0);
    EXPECT_EQ(stats.Compute().Median, 0); // 34% at one end and 68% at the other are left out, so that no sample remains
}

TEST(StatsValue, ReportsItsBuckets)
{
    CMwStatsValue stats;
    stats.ComputeBuckets = true;
    stats.AutoBuckets = false;
    stats.BucketsRanges = { 1, 5 };
    for (float x : { 0.0f, 1.0f, 2.0f, 9.0f }) stats.AddSample(x);
    EXPECT_EQ(stats.BuildReport(), "Count= 4\r\nAvg= 3, StdDev= 3.54\r\nMin= 0, Max= 9\r\n"
                                   " ]-inf, 1[ = 25%\r\n [1, 5[ = 50%\r\n [5, +inf[ = 25%\r\n");
    stats.AutoBuckets = true;
    stats.AddSample(10);
    stats.Compute();
    EXPECT_EQ(stats.BucketsRanges, (CFastBuffer<float>{ 1, 2, 3, 4, 5, 6, 7, 8, 9 }));
    EXPECT_EQ(stats.BucketsRatio.back(), 0.4f);
}
