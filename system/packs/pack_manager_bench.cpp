#include "system/packs/pack_manager.h"
#include "tests/installation.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Measures the time that a finished download costs in a cache of 10,000 files, as a part of the time that looking
// through all of them takes.
static void FinishDownload(benchmark::State& state)
{
    CInstallation files;
    for (u32 i = 0; i < 10'000; ++i) files.Disk.Write("user/Cache/" + std::to_string(i) + ".tga", "1");
    CSystemFids* const cache = files->GetFolderByPath(u":user:\\Cache");
    const CMwNodRef<CSystemPackManager> packs = new CSystemPackManager;
    constexpr u32 kCount = 100;
    for (auto _ : state) {
        packs->SetCacheFolder(cache, 1 << 30);
        const double all = MeasureProcessorTime([&] { packs->TrimCache(); });
        const double one = MeasureProcessorTime([&] {
                               for (u32 i = 0; i < kCount; ++i) {
                                   packs->AddToCacheSize(*cache->Leaves[i]);
                                   packs->TrimCache();
                               }
                           }) /
                           kCount;
        state.counters["milliseconds"] = all * 1000;
        state.counters["part"] = one / all;
    }
}
BENCHMARK(FinishDownload)->Iterations(5);
