#pragma once

#include "tests/processor_time.h"

#include <benchmark/benchmark.h>
#include <list>

// Tells in "growth" how many times as long a case of that size takes as one that is so many times smaller. It is held
// against as many small ones as make up its size: both work on the same amount of memory, or the small one alone would
// find all of its own in the processor's caches. It still does where the work goes over it several times.
template <class Case, class F> void TellGrowth(benchmark::State& state, u32 size, u32 times, const F& run)
{
    const auto measure = [&](u32 count) {
        std::list<Case> cases;
        while (cases.size() < count) cases.emplace_back(size / count);
        return ProcessorTime([&] { run(cases); });
    };
    for (auto _ : state) {
        const double large = measure(1);
        state.SetIterationTime(large);
        state.counters["growth"] = times * large / measure(times);
    }
}
