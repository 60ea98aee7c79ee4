#pragma once

#include "core/buffer.h"
#include "core/nod.h"
#include "core/ring_buffer.h"
#include "core/text/text.h"

// Keeps the last samples of a measured value, such as a frame time, and says on demand how they lie.
class CMwStatsValue : public CMwNod {
    MW_CLASS(CMwStatsValue, CMwNod)

    struct SResults {
        float Min = 0, Max = 0, Latest = 0, Mean = 0, StdDev = 0;
        float MeanInv = 0;                  // 1000 / Mean: frames per second from milliseconds
        float Median = 0, MedianStdDev = 0; // the mean without the extreme samples
        float DeviatedMean = 0;             // the mean of the samples near the mean
        CFastString Summary;
    };

    void AddSample(float x);
    void Clear();
    void SetMaxSamples(u32 count) { m_Samples.SetMaxCount(count); }
    u32 GetMaxSamples() const { return m_Samples.GetMaxCount(); }
    u32 GetSampleCount() const { return u32(m_Samples.size()); }

    const SResults& Compute(); // anew only after new samples
    CFastString BuildReport();
    void Log();

    bool ComputeMedian = false;
    u32 ReductionRatio = 10; // percent left out of the median below, twice as much above
    bool ComputeDeviatedMean = false;
    float StdDevRatio = 1; // how near is near
    bool ComputeBuckets = false;
    bool AutoBuckets = true; // ten alike from the least to the greatest sample
    CFastBuffer<float> BucketsRanges;
    CFastBuffer<float> BucketsRatio; // the share of the samples below each range, then that of the rest

private:
    void FillBuckets();

    CFastRingBuffer<float> m_Samples{ 30 };
    SResults m_Results;
    bool m_IsStale = false;
};
