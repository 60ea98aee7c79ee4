#include "hms/lightmap/receivers.h"

#include "hms/corpus.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

// Fills `listCount` lists, and empties them in random order. Returns the processor time that emptying takes for each
// list.
static double Empty(u32 listCount, u32 receiversEach)
{
    std::vector<CHmsLightMapReceivers> lists(listCount);
    std::vector<std::pair<CHmsLightMapReceivers*, CMwNodRef<CHmsCorpus>>> leaving;
    for (u32 i = 0; i < listCount * receiversEach; ++i) {
        CHmsLightMapReceivers& list = lists[i / receiversEach];
        CHmsLightMapReceivers::SReceiver receiver{};
        receiver.Corpus = new CHmsCorpus;
        leaving.emplace_back(&list, receiver.Corpus);
        list.Add(std::move(receiver));
    }
    std::ranges::shuffle(leaving, std::mt19937(1));
    return MeasureProcessorTime([&] {
               for (const auto& [list, corpus] : leaving) list->Remove(*corpus);
           }) /
           listCount;
}

// "growth" is how many times as long a list of 50,000 receivers takes as one of 5,000, which fits into the processor's
// caches. "uncached" compares the long list with the average of ten lists of 5,000, which together do not fit into the
// caches either.
static void EmptyLightMapReceivers(benchmark::State& state)
{
    for (auto _ : state) {
        const double all = Empty(1, 50000);
        state.SetIterationTime(all);
        state.counters["uncached"] = all / Empty(10, 5000);
        state.counters["growth"] = all / Empty(1, 5000);
    }
}
BENCHMARK(EmptyLightMapReceivers)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
