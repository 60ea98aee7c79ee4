#pragma once

#include "tests/processor_time.h"

#include <benchmark/benchmark.h>
#include <list>

// Measures how the time grows with the size: "growth" is the time for a case of `size`, divided by the time for a case
// that is `times` times smaller. The large case is compared with `times` small ones, so that both work on the same
// amount of memory. Otherwise only the small case would find all of its memory in the processor's caches. If the work
// goes over the memory of a case several times, the caches still favour the small cases.
template <class Case, class F> void TellGrowth(benchmark::State& state, u32 size, u32 times, const F& run)
{
    const auto measure = [&](u32 count) {
        std::list<Case> cases;
        while (cases.size() < count) cases.emplace_back(size / count);
        return MeasureProcessorTime([&] { run(cases); });
    };
    for (auto _ : state) {
        const double large = measure(1);
        state.SetIterationTime(large);
        state.counters["growth"] = times * large / measure(times);
    }
}
