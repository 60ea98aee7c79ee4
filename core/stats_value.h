#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "core/ring_buffer.h"
#include "core/text/text.h"

// Keeps the last samples of a measured value, such as a frame time, and computes their statistics on demand.
class CMwStatsValue : public CMwNod {
    MW_CLASS(CMwStatsValue, CMwNod)

    struct SResults {
        float Min = 0, Max = 0, Latest = 0, Mean = 0, StdDev = 0;
        float MeanInv = 0;                  // 1000 / Mean: frames per second from milliseconds
        float Median = 0, MedianStdDev = 0; // Median: the mean without the extreme samples
        float DeviatedMean = 0;             // the mean of the samples near the mean
        CFastString Summary;
    };

    void AddSample(float x);
    void Clear();
    void SetMaxSamples(u32 count) { m_Samples.SetMaxCount(count); }
    u32 GetMaxSamples() const { return m_Samples.GetMaxCount(); }
    u32 GetSampleCount() const { return u32(m_Samples.size()); }

    const SResults& Compute(); // returns the results, which are computed anew if samples have changed
    CFastString BuildReport();
    void Log();

    bool ComputeMedian = false;
    u32 ReductionRatio = 10; // percent of the samples that Median leaves out at the low end; twice that at the high end
    bool ComputeDeviatedMean = false;
    float StdDevRatio = 1; // how far samples of DeviatedMean may lie from the mean, as a multiple of StdDev
    bool ComputeBuckets = false;
    bool AutoBuckets = true; // true: there are ten buckets of equal width, from the least to the greatest sample
    CFastBuffer<float> BucketsRanges;
    CFastBuffer<float> BucketsRatio; // the share of the samples in each bucket; the last one has no upper limit

private:
    void FillBuckets();

    CFastRingBuffer<float> m_Samples{ 30 };
    SResults m_Results;
    bool m_IsStale = false;
};
