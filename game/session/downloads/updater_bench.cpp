#include "game/session/downloads/updater_list.h"
#include "tests/installation.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the processor time to compare a list of `count` files with their copies, of which every tenth is missing.
static double CollectAmong(u32 count)
{
    CInstallation files;
    std::string text = "<updater version='1'><group name='Cars'>";
    for (u32 i = 0; i < count; ++i) {
        const std::string name = std::to_string(i) + ".zip";
        text += "<file><filename>" + name + "</filename><checksum>" + std::string(64, 'A') +
                "</checksum><size>1</size><lastupdate>27/12/2012 10:05</lastupdate></file>";
        if (i % 10 != 0) files.Disk.Write("user/PacksCache/" + name, "x");
    }
    CGameUpdaterList list;
    list.LoadReceivedOrKeptList(text + "</group></updater>");
    const CFastString groups[] = { "Cars" };
    return MeasureProcessorTime([&] { list.CollectFilesToUpdate(groups, false); });
}

// "growth" is how many times as long the comparison takes with ten times as many files.
static void CollectFilesToUpdate(benchmark::State& state)
{
    constexpr u32 kCount = 20000;
    for (auto _ : state) {
        const double all = CollectAmong(kCount);
        state.SetIterationTime(all);
        state.counters["growth"] = all / CollectAmong(kCount / 10);
    }
}
BENCHMARK(CollectFilesToUpdate)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
