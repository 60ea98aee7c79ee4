/*
 * Measures whether sampling time grows in step with the number of points.
 */
#include "plug/traffic/spline_3d.h"

#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

static double TimeOfSampling(u32 pointCount)
{
    CPlugSpline3D spline;
    for (u32 i = 0; i < pointCount; ++i) spline.AddPoint({ float(i) * 8, 0, float(i % 3) * 4 });
    // AddPoint renumbers all keys each time, so building the spline takes quadratic time and must
    // stay outside the measurement.
    return MeasureProcessorTime([&] { spline.UpdateSamples(); });
}

// "Growth" is how many times as long 40,000 points take as 10,000.
static void SampleSpline(benchmark::State& state)
{
    double small = 0, large = 0;
    for (auto _ : state) {
        small += TimeOfSampling(10000);
        large += TimeOfSampling(40000);
    }
    // Linear work gives about 4, quadratic work about 16.
    state.counters["Growth"] = large / small;
}
BENCHMARK(SampleSpline)->Unit(benchmark::kMillisecond);
