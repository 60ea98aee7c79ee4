/*
 * Collects samples, newest first, and turns them into statistics only when somebody asks.
 * AddSample and Clear just mark the results as stale; reading a result member goes through
 * Compute, which recalculates if that mark is set and otherwise returns the stored results.
 * BuildReport sets the mark itself before it calls Compute, and Log writes that report.
 */
#include "core/stats_value.h"

#include "core/log.h"
#include "core/text/format.h"

#include <algorithm>
#include <cmath>

// The getter hands out a pointer into m_Results, so a later computation changes the value behind
// it.
#define RESULT(name)                                                                                                   \
    ROW(name, ParamKind<decltype(SResults::name)>, .Access = kRead,                                                    \
        .Get = { [](CMwNod& nod, SMwParamValue& out) { out.Ptr = &static_cast<Self&>(nod).Compute().name; },           \
                 ParamKind<decltype(SResults::name)> })

MW_CLASS_TABLE(CMwStatsValue) = {
    .ClassId = 0x01029000,
    .Members = {
        VALUE(u32, NbMaxSamples, GET(GetMaxSamples), SET(SetMaxSamples)),
        FIELD(ComputeDeviatedMean),
        FIELD(StdDevRatio),
        FIELD(ComputeMedian),
        FIELD(ReductionRatio),
        FIELD(ComputeBuckets),
        FIELD(AutoBuckets),
        FIELD(BucketsRanges),
        ACTION(Log),
        VALUE(u32, NbSamples, .Access = kRead, GET(GetSampleCount)),
        RESULT(Summary),
        RESULT(MeanInv),
        RESULT(Mean),
        RESULT(StdDev),
        RESULT(Min),
        RESULT(Max),
        RESULT(Latest),
        RESULT(Median),
        RESULT(MedianStdDev),
        RESULT(DeviatedMean),
        FIELD(BucketsRatio, .Access = kRead),
    },
};

void CMwStatsValue::AddSample(float x)
{
    m_Samples.PushFront(x);
    m_IsStale = true;
}

void CMwStatsValue::Clear()
{
    m_Samples.clear();
    m_IsStale = true;
}

struct SSpread {
    float Mean = 0, StdDev = 0;
};
// Gets both values in one pass: the deviation is the root of the mean square minus the squared
// mean. For 1, 2, 3 that is 14/3 - 4 = 0.667, whose root is 0.816.
template <class Samples> static SSpread SpreadOf(const Samples& samples)
{
    if (std::ranges::empty(samples)) return {};
    const float share = 1 / float(std::ranges::size(samples));
    float sum = 0, squares = 0;
    for (float x : samples) {
        sum += x;
        squares += x * x;
    }
    const float mean = sum * share;
    // Rounding can push the difference slightly below 0 for nearly equal samples, and the root
    // would then be NaN.
    return { mean, std::sqrt(std::max(0.0f, squares * share - mean * mean)) };
}

const CMwStatsValue::SResults& CMwStatsValue::Compute()
{
    // Reads and clears the mark in one step. A new object is not stale and returns its initial
    // zeros.
    if (!std::exchange(m_IsStale, false)) return m_Results;
    SResults& r = m_Results = {};
    // The shares lie outside SResults, so the reset above does not reach them.
    BucketsRatio.clear();
    if (m_Samples.empty()) return r;
    const auto [least, greatest] = std::ranges::minmax(m_Samples);
    r.Min = least;
    r.Max = greatest;
    r.Latest = m_Samples.front();
    const SSpread spread = SpreadOf(m_Samples);
    r.Mean = spread.Mean;
    r.StdDev = spread.StdDev;
    // A mean of 2 gives 500; a mean close to 0 gives 0 instead of a huge or infinite value.
    r.MeanInv = std::fabs(r.Mean) > 1e-6f ? 1000 / r.Mean : 0;
    r.Summary = Format("%.3g, [%.3g,%.3g] s=%.3g", r.Mean, r.Min, r.Max, r.StdDev);

    if (ComputeMedian) {
        std::vector<float> sorted(m_Samples.begin(), m_Samples.end());
        std::ranges::sort(sorted);
        // Whole-number division rounds both counts down. With 30 samples and 10 percent, 3 are cut
        // at the low end and 6 at the high end, which leaves 21.
        const u64 count = sorted.size(), from = count * ReductionRatio / 100, above = 2 * count * ReductionRatio / 100;
        // If the cuts meet, as with 10 + 20 of 30 samples at 34 percent, both median values stay
        // 0.
        if (from + above < count) {
            const SSpread kept = SpreadOf(std::span(sorted).subspan(from, count - above - from));
            r.Median = kept.Mean;
            r.MedianStdDev = kept.StdDev;
        }
    }
    if (ComputeDeviatedMean) {
        std::vector<float> near;
        std::ranges::copy_if(m_Samples, std::back_inserter(near),
                             [&](float x) { return std::fabs(x - r.Mean) <= StdDevRatio * r.StdDev; });
        r.DeviatedMean = SpreadOf(near).Mean;
    }
    // Needs Min and Max in m_Results, so it has to come after they are set.
    if (ComputeBuckets) FillBuckets();
    return r;
}

void CMwStatsValue::FillBuckets()
{
    if (AutoBuckets) {
        BucketsRanges.clear();
        // Ten buckets need nine inner limits: samples from 0 to 10 give 1 to 9.
        for (u32 k = 1; k < 10; ++k)
            BucketsRanges.push_back(m_Results.Min + float(k) * (m_Results.Max - m_Results.Min) / 10);
    }
    BucketsRatio.resize(BucketsRanges.size() + 1);
    // Counts each sample in the bucket before the first limit above it. With limits 1 and 5, a
    // sample of 1 goes to [1, 5[, and 9 finds no limit and goes to the last bucket. The limits
    // must ascend for this to work.
    for (float x : m_Samples)
        ++BucketsRatio[size_t(std::ranges::find_if(BucketsRanges, [x](float range) { return x < range; }) -
                              BucketsRanges.begin())];
    for (float& ratio : BucketsRatio) ratio *= 1 / float(m_Samples.size());
}

CFastString CMwStatsValue::BuildReport()
{
    m_IsStale = true; // computes all anew, because the settings may have changed
    const SResults& r = Compute();
    CFastString report = "Count= " + Grouped(GetSampleCount()) + "\r\n";
    report += Format("Avg= %.3g, StdDev= %.3g\r\nMin= %.3g, Max= %.3g\r\n", r.Mean, r.StdDev, r.Min, r.Max);
    if (ComputeMedian) report += Format("Median= %.3g, MedianStdDev= %.3g\r\n", r.Median, r.MedianStdDev);
    if (ComputeDeviatedMean) report += Format("DeviatedMean= %.3g, StdDevRatio= %.3g\r\n", r.DeviatedMean, StdDevRatio);
    // Without ComputeBuckets there are no shares, so nothing is added here.
    for (size_t i = 0; i < BucketsRatio.size(); ++i) {
        report += i == 0 ? " ]-inf, " : Format(" [%.3g, ", BucketsRanges[i - 1]);
        report += i + 1 == BucketsRatio.size() ? "+inf[" : Format("%.3g[", BucketsRanges[i]);
        report += Format(" = %.3g%%\r\n", BucketsRatio[i] * 100);
    }
    return report;
}

// The leading :: picks the global function; a plain Log would mean this method.
void CMwStatsValue::Log() { ::Log(BuildReport()); }
