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
        float MeanInv = 0; // 1000 / Mean: frames per second from milliseconds
        // Median: the mean without the extreme samples; 0 unless ComputeMedian is set
        float Median = 0, MedianStdDev = 0;
        // the mean of the samples near the mean; 0 unless ComputeDeviatedMean is set
        float DeviatedMean = 0;
        CFastString Summary;
    };

    void AddSample(float x);
    void Clear();
    void SetMaxSamples(u32 count) { m_Samples.SetMaxCount(count); }
    u32 GetMaxSamples() const { return m_Samples.GetMaxCount(); }
    u32 GetSampleCount() const { return u32(m_Samples.size()); }

    // Returns the results. They are computed anew after AddSample and Clear, but not if only settings have changed.
    const SResults& Compute();
    CFastString BuildReport();
    void Log();

    bool ComputeMedian = false;
    u32 ReductionRatio = 10; // percent of the samples that Median leaves out at the low end; twice that at the high end
    bool ComputeDeviatedMean = false;
    float StdDevRatio = 1; // how far samples of DeviatedMean may lie from the mean, as a multiple of StdDev
    bool ComputeBuckets = false;
    // true: there are ten buckets of equal width, from the least to the greatest sample; false: BucketsRanges holds the
    // limits between the buckets
    bool AutoBuckets = true;
    CFastBuffer<float> BucketsRanges;
    // the share of the samples in each bucket, if ComputeBuckets is set; the last bucket has no upper limit
    CFastBuffer<float> BucketsRatio;

private:
    void FillBuckets();

    CFastRingBuffer<float> m_Samples{ 30 };
    SResults m_Results;
    bool m_IsStale = false;
};
